// Works out what the offline copy holds: whatever a page needs, found by following it from file to file.
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Rolldown } from "vite";

/** The page that a table serves, as browsers ask for it. */
const START = "/";

/** What the Player reads of the rules at any table; the two largest files only once somebody opened them. */
const RULES = ["backgrounds", "charoptions", "classes", "feats", "optionalfeatures", "races", "spells"];
const LARGE_RULES = ["items", "monsters"];

/** The other apps' pages, and what each fetches besides its code: files, or folders with all that is in them. */
const APPS: Readonly<Record<string, readonly string[]>> = {
  "/codex.html": ["/data"],
  "/dm.html": ["/data"],
  "/solo.html": ["/data", "/assets/adventures", "/assets/oracle.json"],
  "/map.html": ["/assets/maps"],
};

/** The pictures of the switcher, which every app shows; the Player's lies in its own copy. */
const LOGOS = Object.keys(APPS).map((page) => `/apps${page.replace(".html", "/icon-192.png")}`);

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

/** What a module loads at once or later: other modules, the style sheets that they bring along, and workers. */
function loadedBy(chunk: Rolldown.OutputChunk, workers: readonly string[]): string[] {
  const sheets = chunk.viteMetadata?.importedCss ?? [];
  const started = workers.filter((path) => chunk.code.includes(path));
  return [...chunk.imports, ...chunk.dynamicImports, ...sheets, ...started].map((name) => `/${name}`);
}

const fileOf = (path: string) => (path === START ? "/index.html" : path);

/** All files below a path of the site, or the file itself; none where nothing lies. */
function filesBelow(site: string, path: string): string[] {
  if (!existsSync(join(site, path))) return [];
  if (/\.\w+$/.test(path)) return [path];
  return readdirSync(join(site, path), { recursive: true, withFileTypes: true })
    .filter((found) => found.isFile())
    .map((found) => join(found.parentPath, found.name).slice(site.length))
    .sort();
}

/** The offline copy's version for a site that is built, and its script with that and the lists of its files in front. */
export function offlineCopy(script: string, site: string, bundle: Rolldown.OutputBundle) {
  const workers = Object.keys(bundle).filter((name) => name.endsWith(".worker.js"));
  const digest = createHash("sha256").update(script);

  /** A page and everything that it needs. */
  const follow = (page: string): string[] => {
    const found = new Set([page]);
    for (const path of found) {
      const file = fileOf(path);
      const content = readFileSync(join(site, file));
      digest.update(path).update(content);
      const chunk = bundle[file.slice(1)];
      const next = chunk?.type === "chunk" ? loadedBy(chunk, workers) : namedIn(file, content.toString("utf8"));
      for (const name of next) found.add(name);
    }
    return [...found];
  };

  const shell = [...follow(START), ...rules(RULES)];
  const onUse = rules(LARGE_RULES);
  const apps = Object.entries(APPS).map(([page, besides]) => {
    const paths = [...new Set([...follow(page), ...LOGOS, ...besides.flatMap((path) => filesBelow(site, path))])];
    return [page, paths.filter((path) => !shell.includes(path))] as const;
  });
  const version = digest.digest("hex").slice(0, 16);
  const build = { version, shell, onUse, apps: Object.fromEntries(apps) };
  return { version, script: `const BUILD = ${JSON.stringify(build, null, 2)};\n\n${script}` };
}
