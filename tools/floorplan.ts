// Checks the house rules that no compiler knows: which folder may import from which, and no cycles of code.
// `import type` may reach anywhere.
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";

const SRC = resolve(import.meta.dirname, "../src");

/** Each library and the others that it may import from, besides core/. What stands in apps/ may import from all of them. */
const LIBRARIES: Readonly<Record<string, readonly string[]>> = {
  core: [],
  link: [],
  feel: [],
  combat: [],
  table: [],
  worldmap: [],
  character: [],
  catalogue: ["character"],
  reading: ["catalogue"],
  rules: ["catalogue", "character", "combat"],
  gear: ["catalogue", "character", "rules"],
};

/** The libraries that the table server may import from, besides core/: nothing that draws, plays or asks the page. */
const SERVER = ["catalogue", "character", "combat", "gear", "link", "table", "worldmap"];

/** The library or the app that a path below src/ belongs to. */
const houseOf = (path: string) => path.match(/^(apps\/)?[^/]+(?=\/)/)?.[0] ?? "";

const isApp = (house: string) => house.startsWith("apps/");

/** Whether one may import from the other. An app never imports from another one, only from what they share. */
function mayImport(house: string, other: string): boolean {
  if (house === other || other === "core") return true;
  if (isApp(house)) return other === "apps/shared" || other in LIBRARIES;
  return LIBRARIES[house]?.includes(other) === true;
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

/** What the table server loads of src/ that is not for it. */
function serverFaults(): string[] {
  const folder = resolve(SRC, "../server");
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter(
    (file) => file.endsWith(".ts") && !file.endsWith(".test.ts"),
  );
  return files.flatMap((file) => {
    const { now, later } = importsOf(readFileSync(join(folder, file), "utf8"));
    const loaded = [...now, ...later].map((id) => relative(SRC, resolve(folder, dirname(file), id)));
    return loaded
      .filter((path) => !path.startsWith("..") && !["core", ...SERVER].includes(houseOf(path)))
      .map((path) => `server/${file}: server/ may not import ${path}`);
  });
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
    if (!isApp(house) && !(house in LIBRARIES)) faults.push(`src/${file}: stands outside the floor plan`);
    for (const to of [...now, ...later].map(target)) {
      if (!mayImport(house, houseOf(to))) faults.push(`src/${file}: ${house}/ may not import ${to}`);
    }
  }
  return [...faults, ...serverFaults(), ...cyclesOf(graph)];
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

if (process.argv[1] && resolve(process.argv[1]) === import.meta.filename) {
  const faults = check();
  for (const fault of faults) console.error(fault);
  process.exit(faults.length ? 1 : 0);
}
