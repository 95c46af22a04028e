// The Vite plugin for the entry pages. A page is plain HTML that names its modules and style sheets by their sources and
// takes what it shares with other pages from pages/parts/: `<part src="boot" hint="opening the map…"></part>`, where the
// part says `{hint}`. The build writes the pages to the root of dist/, the development server puts them together when asked.
import { execFileSync } from "node:child_process";
import { cpSync, existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Plugin, Rolldown } from "vite";
import type { BuildStamp } from "../src/core/settings";
import { offlineCopy } from "./offline.ts";
import { clearSite } from "./version.ts";

const ROOT = resolve(import.meta.dirname, "..");

/** What lies beside the pages as it is here: the files that they fetch and nothing imports, and the licences' notice. */
const COPIED = ["data", "assets/adventures", "assets/maps", "assets/oracle.json", "styles/fonts", "NOTICE"];

const inProject = (path: string) => existsSync(join(ROOT, path));

/** What makes a page keep an offline copy; sources that change all the time want none. */
const OFFLINE = /<script>[^<]*serviceWorker[^<]*<\/script>\n/;

/** Fills in the parts of a text, and the parts of those. */
function fillParts(html: string): string {
  return html.replace(/<part ([^>]*)><\/part>\n?/g, (_, written: string) => {
    const given = new Map([...written.matchAll(/(\w+)="([^"]*)"/g)].map((m) => [m[1], m[2] ?? ""]));
    const part = readFileSync(join(ROOT, "pages/parts", `${given.get("src")}.html`), "utf8");
    return fillParts(part.replace(/\{(\w+)\}/g, (braces, name) => given.get(name) ?? braces));
  });
}

/** A page with all its parts. */
const assemblePage = (folder: string, name: string): string =>
  fillParts(readFileSync(join(ROOT, folder, `${name}.html`), "utf8"));

const pagesIn = (folder: string) =>
  readdirSync(join(ROOT, folder))
    .filter((file) => file.endsWith(".html"))
    .map((file) => file.slice(0, -5));

/** The modules and style sheets that pages name, by the path that each gets in dist/, without its ending. */
export function entriesOf(folder: string): Record<string, string> {
  const entries: Record<string, string> = {};
  for (const name of pagesIn(folder)) {
    for (const [, path = ""] of assemblePage(folder, name).matchAll(/(?:src|href)="\/([^"]+\.(?:ts|css))"/g)) {
      entries[path.replace(/^src\//, "js/").replace(/\.\w+$/, "")] = join(ROOT, path);
    }
  }
  return entries;
}

/** Version and revision of this build; null outside a git checkout, where nobody could say. */
function buildStamp(): BuildStamp | null {
  const { version } = JSON.parse(readFileSync(join(ROOT, "package.json"), "utf8")) as { version: string };
  const [major = 0, minor = 0, patch = 0] = version.split(".").map(Number);
  const git = (...args: string[]) =>
    execFileSync("git", args, { cwd: ROOT, encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] }).trim();
  try {
    return {
      versionName: version,
      versionCode: major * 10000 + minor * 100 + patch,
      commit: git("rev-parse", "HEAD").slice(0, 8),
      dirty: git("status", "--porcelain") !== "",
      built: new Date().toISOString(),
      tool: "tools/pages.ts",
    };
  } catch {
    return null;
  }
}

/** The files that a chunk loads as it starts, itself first. */
function filesOf(chunk: Rolldown.OutputChunk, bundle: Rolldown.OutputBundle): string[] {
  const files = new Set([chunk.fileName]);
  for (const file of files) {
    const next = bundle[file];
    if (next?.type === "chunk") for (const imported of next.imports) files.add(imported);
  }
  return [...files];
}

/** `folder` holds the pages: those of the suite, or those of the tests. */
export function pages(folder = "pages"): Plugin {
  let outDir = "";
  return {
    name: "pages",
    config: ({ build }) => ({
      build: { emptyOutDir: build?.emptyOutDir ?? false, rolldownOptions: { input: entriesOf(folder) } },
    }),
    configResolved(config) {
      outDir = resolve(config.root, config.build.outDir);
    },

    configureServer(server) {
      server.watcher.add([join(ROOT, folder), join(ROOT, "data")]);
      server.watcher.on("change", (file) => {
        if (file.startsWith(join(ROOT, folder))) server.ws.send({ type: "full-reload" });
      });
      server.middlewares.use(async (request, response, next) => {
        const file = (request.url ?? "/").replace(/[?#].*$/, "").slice(1);
        const name = file === "" ? "index" : file.replace(/\.html$/, "");
        // An address with a key is for the table, which lets the player in.
        if (file.includes("/") || /[?&]key=/.test(request.url ?? "")) return next();
        if (pagesIn(folder).includes(name)) {
          response.setHeader("Content-Type", "text/html; charset=utf-8");
          const page = assemblePage(folder, name).replace(OFFLINE, "");
          response.end(await server.transformIndexHtml(request.url ?? "/", page));
        } else {
          if (file && inProject(`${folder}/${file}`)) request.url = `/${folder}/${file}`;
          next();
        }
      });
    },

    /**
     * Pages name their style sheets behind the boot screen. What a module brings along comes after them, or the page's own
     * rules would win over its.
     */
    transform(code, id) {
      if (!id.endsWith("vite/preload-helper.js")) return null;
      const [added, behind] = [
        "document.head.appendChild(link)",
        "(isCss ? document.body : document.head).appendChild(link)",
      ];
      if (!code.includes(added))
        this.error("Vite adds style sheets in another way now: see that late ones still come last.");
      return { code: code.replace(added, behind), map: null };
    },

    buildStart() {
      if (folder === "pages" && !this.meta.watchMode) clearSite(outDir);
    },

    generateBundle(_, bundle) {
      const chunks = Object.values(bundle).filter((file) => file.type === "chunk");
      const builtFrom = (path: string) => chunks.find((chunk) => chunk.facadeModuleId === join(ROOT, path));
      const sheets = new Map<string, string>();
      for (const file of Object.values(bundle)) {
        if (file.type === "asset") for (const from of file.originalFileNames) sheets.set(from, file.fileName);
      }
      for (const name of pagesIn(folder)) {
        const preloaded = new Set<string>();
        const source = assemblePage(folder, name).replace(
          /<script ([^>]*)src="\/((?:src|tests)\/[^"]+)"><\/script>/g,
          (tag, attributes, path) => {
            const chunk = builtFrom(path);
            if (!chunk) return tag;
            const [own, ...others] = filesOf(chunk, bundle);
            const ahead = others
              .filter((file) => !preloaded.has(file))
              .map((file) => `<link rel="modulepreload" href="/${file}">\n`)
              .join("");
            for (const file of others) preloaded.add(file);
            return `${ahead}<script ${attributes}src="/${own}"></script>`;
          },
        );
        const styled = source.replace(/href="\/(styles\/[^"]+\.css)"/g, (tag, path) => {
          const file = sheets.get(path);
          return file ? `href="/${file}"` : tag;
        });
        this.emitFile({ type: "asset", fileName: `${name}.html`, source: styled });
      }
      if (folder !== "pages") return;
      const manifest = "manifest.webmanifest";
      this.emitFile({ type: "asset", fileName: manifest, source: readFileSync(join(ROOT, "pages", manifest)) });
      const stamp = buildStamp();
      if (stamp) this.emitFile({ type: "asset", fileName: "build.json", source: JSON.stringify(stamp, null, 2) });
    },

    writeBundle(_, bundle) {
      if (folder !== "pages") return;
      for (const path of COPIED) {
        if (inProject(path)) cpSync(join(ROOT, path), join(outDir, path), { recursive: true });
      }
      const source = readFileSync(join(ROOT, "pages/offline.js"), "utf8");
      const { version, script } = offlineCopy(source, outDir, bundle);
      for (const name of pagesIn(folder)) {
        const page = join(outDir, `${name}.html`);
        writeFileSync(page, readFileSync(page, "utf8").replace("{version}", version));
      }
      // Last: a browser that finds it changed fetches all the others.
      writeFileSync(join(outDir, "offline.js"), script);
    },
  };
}
