// Works out what the offline copy holds: whatever the Player page needs, found by following it from file to file.
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Rolldown } from "vite";

/** The page that a table serves, as browsers ask for it. */
const START = "/";

/** What the Player reads of the rules at any table; the two largest files only once somebody opened them. */
const RULES = ["backgrounds", "charoptions", "classes", "feats", "optionalfeatures", "races", "spells"];
const LARGE_RULES = ["items", "monsters"];

const rules = (names: readonly string[]) => names.map((name) => `/data/${name}.json`);

/** Where each kind of file names others: by their paths from the site's root, or relative to itself. */
const NAMES: readonly (readonly [ending: RegExp, names: RegExp])[] = [
  [/\.html$/, /\b(?:src|href)="([^"]+)"/g],
  [/\.css$/, /\burl\(["']?([^"')]+)["']?\)/g],
  [/\.webmanifest$/, /"src": *"([^"]+)"/g],
];

function namedIn(path: string, text: string): string[] {
  const [, names] = NAMES.find(([ending]) => ending.test(path)) ?? [];
  return names ? [...text.matchAll(names)].map(([, name = ""]) => new URL(name, `http://site${path}`).pathname) : [];
}

/** The style sheets that a module brings along. */
const sheetsOf = (chunk: Rolldown.OutputChunk) => chunk.viteMetadata?.importedCss ?? [];

/** The offline copy's version for a site that is built, and its script with that and the list of its files in front. */
export function offlineCopy(script: string, site: string, bundle: Rolldown.OutputBundle) {
  const digest = createHash("sha256").update(script);
  const shell = new Set([START]);
  for (const path of shell) {
    const file = path === START ? "/index.html" : path;
    const content = readFileSync(join(site, file));
    digest.update(path).update(content);
    const chunk = bundle[file.slice(1)];
    const next =
      chunk?.type === "chunk"
        ? [...chunk.imports, ...chunk.dynamicImports, ...sheetsOf(chunk)].map((name) => `/${name}`)
        : namedIn(file, content.toString("utf8"));
    for (const name of next) shell.add(name);
  }
  const build = {
    version: digest.digest("hex").slice(0, 16),
    shell: [...shell, ...rules(RULES)],
    onUse: rules(LARGE_RULES),
  };
  return { version: build.version, script: `const BUILD = ${JSON.stringify(build, null, 2)};\n\n${script}` };
}
