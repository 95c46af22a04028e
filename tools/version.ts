// Scripts and style sheets lie in a folder named by what the pages are made of. A page that stands open goes on with the
// version that it began with, since no later build writes over its files.
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync } from "node:fs";
import { join, resolve } from "node:path";

const ROOT = resolve(import.meta.dirname, "..");

/** The folder of all versions' code, below the site's root. */
export const CODE = "code";

/** All that a file of the code could come out differently for: browsers keep one for good under its path. */
const MADE_OF = [
  ...["src", "styles", "pages"],
  ...["package-lock.json", "package.json", "tsconfig.json", "vite.config.ts", "tools/pages.ts", "tools/chunks.ts"],
];

/** How long the code of a version stays after the next one took its place, in ms. */
const KEPT = 7 * 24 * 3600_000;

function* filesIn(path: string): Generator<string> {
  if (statSync(path).isFile()) return yield path;
  for (const name of readdirSync(path).sort()) yield* filesIn(join(path, name));
}

/** Where this version's code lies: "code/1f0c2a77d9". */
export function codeFolder(): string {
  const digest = createHash("sha256");
  for (const part of MADE_OF) {
    for (const file of filesIn(join(ROOT, part))) digest.update(file.slice(ROOT.length)).update(readFileSync(file));
  }
  return `${CODE}/${digest.digest("hex").slice(0, 10)}`;
}

/** Empties a site for the next build, but for the code that open pages may still ask for. */
export function clearSite(site: string): void {
  if (!existsSync(site)) return;
  const now = Date.now();
  const index = join(site, "index.html");
  const [last] = (existsSync(index) && readFileSync(index, "utf8").match(/code\/\w+/)) || [];
  // From now on it is an older one.
  if (last && existsSync(join(site, last))) utimesSync(join(site, last), now / 1000, now / 1000);
  for (const name of readdirSync(site)) if (name !== CODE) rmSync(join(site, name), { recursive: true });
  if (!existsSync(join(site, CODE))) return;
  for (const name of readdirSync(join(site, CODE))) {
    const version = join(site, CODE, name);
    if (now - statSync(version).mtimeMs > KEPT) rmSync(version, { recursive: true });
  }
}
