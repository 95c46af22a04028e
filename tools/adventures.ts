// Reads adventures as the Solo app does, and says what is wrong with them.
//   npx tsx tools/adventures.ts FILE...    each file's problems; without files, those of all shipped adventures
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { stats } from "../src/apps/solo/lint";
import { problemText, readAdventureText, whenMonsters } from "../src/apps/solo/reading";

const ROOT = join(import.meta.dirname, "..");
const SHIPPED = join(ROOT, "assets/adventures");

/** The app fetches its data by paths that lead to the project's own files. */
globalThis.fetch = async (path) => new Response(readFileSync(join(ROOT, String(path))));

/** Prints what the reader and the linter find; false for an adventure that the app would not take. */
function check(file: string): boolean {
  const result = readAdventureText(readFileSync(file, "utf8"));
  console.log(`\n${file}`);
  for (const problem of result.problems) {
    console.log(`  ${problem.level === "error" ? "ERROR  " : "warning"}  ${problemText(problem)}`);
  }
  if (result.adventure) {
    const { scenes, endings, checks, fights, words } = stats(result.adventure);
    console.log(`  ${scenes} scenes, ${endings} endings, ${checks} checks, ${fights} fights, ${words} words`);
  }
  console.log(`  ${result.kind === "adventure" ? "The app takes it." : result.error}`);
  return result.kind === "adventure";
}

const given = process.argv.slice(2);
const shipped = () =>
  readdirSync(SHIPPED)
    .filter((name) => name.endsWith(".md"))
    .map((name) => join(SHIPPED, name));

await whenMonsters();
const sound = (given.length ? given : shipped()).map(check);
if (sound.includes(false)) process.exitCode = 1;
