// Checks the house rules that no compiler knows: which folder may import from which, and no cycles of code.
// `import type` may reach anywhere. Also names the modules that have only their signatures yet.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";

const SRC = resolve(import.meta.dirname, "../src");

const LIBRARIES = ["character", "catalogue", "rules", "feel", "reading"];

/** Folder to the folders it may import from, itself included. The longest matching folder counts. */
const MAY_IMPORT: Readonly<Record<string, readonly string[]>> = {
  core: ["core"],
  link: ["link", "core"],
  combat: ["combat", "core"],
  character: ["character", "core", "link", "combat"],
  catalogue: ["catalogue", "character", "core", "link", "combat"],
  rules: ["rules", "catalogue", "character", "core", "link", "combat"],
  feel: ["feel", "rules", "catalogue", "character", "core", "link", "combat"],
  reading: ["reading", "catalogue", "core"],
  table: ["table", "worldmap", "core"],
  worldmap: ["worldmap", "core"],
  player: ["player", "table", "worldmap", "core", "link", "combat", ...LIBRARIES],
  cockpit: ["cockpit", "apps/shared", "table", "worldmap", "core", "link", "combat", ...LIBRARIES],
  pages: ["pages", "core", "link"],
  "apps/shared": ["apps/shared", "core", "link", "character", "feel"],
  "apps/dm": ["apps/dm", "apps/shared", "core", "link", "combat", ...LIBRARIES],
  "apps/map": ["apps/map", "apps/shared", "core", "link", "combat", ...LIBRARIES],
  "apps/solo": ["apps/solo", "apps/shared", "core", "link", "combat", ...LIBRARIES],
  "apps/codex": ["apps/codex", "apps/shared", "core", "link", "combat", ...LIBRARIES],
};

const isIn = (path: string, folder: string) => path === folder || path.startsWith(`${folder}/`);

function houseOf(path: string): string | undefined {
  return Object.keys(MAY_IMPORT)
    .filter((folder) => isIn(path, folder))
    .sort((a, b) => b.length - a.length)[0];
}

/** The modules that a source text loads as it starts, and those that it loads on demand. */
export function importsOf(source: string): { now: string[]; later: string[] } {
  const code = source.replace(/^\s*(\/\/|\*|\/\*).*$/gm, "");
  const now = [...code.matchAll(/^(?:import|export)\b(?!\s+type\b)(?:[^;"'(]*?\bfrom)?\s*["'](\.[^"']+)["']/gm)]
    .filter((found) => !onlyTypes(found[0]))
    .map((found) => found[1] ?? "");
  const later = [...code.matchAll(/\bimport\(\s*["'](\.[^"']+)["']\s*\)(?!\.\w+\s*[;,)>|&\]])/g)].map(
    (found) => found[1] ?? "",
  );
  return { now, later };
}

/** `import { type A, type B }` loads nothing that a rule here would mind. */
function onlyTypes(statement: string): boolean {
  const names = statement.match(/^\w+\s*\{([^}]*)\}/)?.[1];
  if (names === undefined) return false;
  const list = names
    .split(",")
    .map((name) => name.trim())
    .filter(Boolean);
  return list.length > 0 && list.every((name) => name.startsWith("type "));
}

function check(): string[] {
  const files = readdirSync(SRC, { recursive: true, encoding: "utf8" }).filter(
    (file) => file.endsWith(".ts") && !file.endsWith(".test.ts") && !file.endsWith(".d.ts"),
  );
  const faults: string[] = [];
  const graph = new Map<string, string[]>();
  for (const file of files) {
    const path = file.replace(/\.ts$/, "");
    const { now, later } = importsOf(readFileSync(join(SRC, file), "utf8"));
    const target = (id: string) => relative(SRC, resolve(SRC, dirname(file), id)).replace(/\.ts$/, "");
    graph.set(path, now.map(target));
    const house = houseOf(path);
    if (!house) {
      faults.push(`src/${file}: stands outside the floor plan`);
      continue;
    }
    for (const to of [...now, ...later].map(target)) {
      if (!MAY_IMPORT[house]?.some((folder) => isIn(to, folder)))
        faults.push(`src/${file}: ${house}/ may not import ${to}`);
    }
  }
  return [...faults, ...cyclesOf(graph)];
}

/** Every cycle that a walk from each module in turn comes upon, once. */
export function cyclesOf(graph: ReadonlyMap<string, readonly string[]>): string[] {
  const found: string[] = [];
  const finished = new Set<string>();
  const walk = (path: string, trail: readonly string[]) => {
    const at = trail.indexOf(path);
    if (at >= 0) found.push(`modules import each other: ${[...trail.slice(at), path].join(" → ")}`);
    if (at >= 0 || finished.has(path)) return;
    for (const next of graph.get(path) ?? []) walk(next, [...trail, path]);
    finished.add(path);
  };
  for (const path of graph.keys()) walk(path, []);
  return found;
}

function unbuiltModules(): string[] {
  return readdirSync(SRC, { recursive: true, encoding: "utf8" })
    .filter((file) => file.endsWith(".d.ts") && !existsSync(join(SRC, file.replace(/\.d\.ts$/, ".ts"))))
    .map((file) => file.replace(/\.d\.ts$/, ""))
    .sort();
}

if (process.argv[1] && resolve(process.argv[1]) === import.meta.filename) {
  const faults = check();
  for (const fault of faults) console.error(fault);
  const left = unbuiltModules();
  if (left.length) console.log(`${left.length} modules have only their signatures yet: ${left.join(", ")}`);
  process.exit(faults.length ? 1 : 0);
}
