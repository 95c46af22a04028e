// Reads adventures as the Solo app does, says what is wrong with them, and plays them.
//   npx tsx tools/adventures.ts [FILE...]               every problem of these files, or of all that ship
//   npx tsx tools/adventures.ts --play [N] [FILE...]    also plays each N times (300) with every quick class, carefully and not
//   --level L takes heroes of that level instead of the adventure's lowest
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { monster, monsterNames } from "../src/apps/solo/content";
import { stats } from "../src/apps/solo/lint";
import { problemText, readAdventureText, whenMonsters } from "../src/apps/solo/reading";
import { fetchFromDisk, hasData, ROOT } from "./adventures/files";
import { hintsFor } from "./adventures/hints";
import { playAll, report } from "./adventures/play";

const SHIPPED = join(ROOT, "assets/adventures");

/** Prints what the reader and the linter find, with hints for newcomers. The adventure, or null for one that the app would not take. */
function check(file: string) {
  const text = readFileSync(file, "utf8");
  const result = readAdventureText(text);
  console.log(`\n${file}`);
  for (const problem of result.problems) {
    console.log(`  ${problem.level === "error" ? "ERROR  " : "warning"}  ${problemText(problem)}`);
  }
  const foes = [...Object.keys(result.adventure?.monsters ?? {}), ...monsterNames()];
  for (const hint of hintsFor(text, foes)) console.log(`  hint     line ${hint.line}: ${hint.text}`);
  if (result.adventure) {
    const { scenes, endings, checks, fights, words } = stats(result.adventure);
    console.log(`  ${scenes} scenes, ${endings} endings, ${checks} checks, ${fights} fights, ${words} words`);
  }
  console.log(`  ${result.kind === "adventure" ? "The app takes it." : result.error}`);
  return result.kind === "adventure" ? result.adventure : null;
}

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { play: { type: "boolean" }, level: { type: "string" } },
});
const runs = Number(positionals.find((word) => /^\d+$/.test(word)) ?? 300);
const files = positionals.filter((word) => !/^\d+$/.test(word));
if (!files.length) {
  files.push(...readdirSync(SHIPPED).flatMap((name) => (name.endsWith(".md") ? [join(SHIPPED, name)] : [])));
}

if (!hasData()) {
  console.error('The rules data is missing, and with it every creature. Make it with "npm run data", then try again.');
  process.exit(1);
}
fetchFromDisk();
await whenMonsters();
for (const file of files) {
  const adventure = check(file);
  if (!adventure) process.exitCode = 1;
  else if (values.play) {
    const level = values.level ? Number(values.level) : undefined;
    const isSound = report(adventure, await playAll({ adventure, lookup: monster }, runs, level));
    if (!isSound) process.exitCode = 1;
  }
}
