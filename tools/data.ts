// Assembles the rules data in data/ from the texts and figures in content/, and checks every row.
//   npm run data                           builds everything
//   npm run data -- content/spells/3.md    checks one file or folder and writes nothing
//   npm run data -- --show "Fireball"      prints the rows of a name as the apps will get them
//   npm run data -- --strict               takes a missing text for a fault
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { type Fault, findings } from "./data/cards";
import { assemble } from "./data/files";

const ROOT = resolve(import.meta.dirname, "..");

const args = process.argv.slice(2);
const strict = args.includes("--strict");
const show = args.includes("--show") ? args[args.indexOf("--show") + 1] : undefined;
const only = args
  .filter((arg, i) => !arg.startsWith("--") && args[i - 1] !== "--show")
  .map((path) => relative(ROOT, resolve(path)));

const files = assemble(join(ROOT, "content"));
const asked = (f: Fault) => only.length === 0 || only.some((path) => f.file === path || f.file.startsWith(`${path}/`));
const faults = findings.faults.filter(asked);
const missing = findings.missing.filter(asked);

for (const f of faults) console.error(`${f.file}:${f.line}  ${f.name}: ${f.reason}`);

if (show) {
  for (const [file, content] of files) {
    for (const row of rowsIn(content)) {
      if (String(row.name).toLowerCase() === show.toLowerCase())
        console.log(`${file}\n${JSON.stringify(row, null, 2)}`);
    }
  }
} else if (only.length) {
  for (const m of missing) console.log(`${m.file}:${m.line}  ${m.name}: ${m.reason}`);
} else if (faults.length === 0 && !(strict && missing.length)) {
  for (const [file, content] of files) {
    const path = join(ROOT, "data", file);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
  }
  console.log(`data/: ${files.size} files written`);
}

if (missing.length && !show) {
  const byFile = new Map<string, number>();
  for (const m of missing) byFile.set(m.file, (byFile.get(m.file) ?? 0) + 1);
  if (!only.length)
    for (const [file, count] of byFile) console.log(`  ${String(count).padStart(4)} texts to write in ${file}`);
  console.log(`${missing.length} texts still to write`);
} else if (only.length && !faults.length) console.log("complete, and nothing wrong");
if (faults.length)
  console.error(
    `${faults.length} things to mend; ${only.length ? "nothing is written when checking a file" : "data/ was not written"}`,
  );
if (faults.length || (strict && missing.length)) process.exitCode = 1;

function rowsIn(content: string): { name: string }[] {
  const lists = Object.values(JSON.parse(content) as Record<string, unknown>).filter(Array.isArray);
  return lists.flat().filter((row): row is { name: string } => typeof row?.name === "string");
}
