// A Vite plugin for the time when modules are built side by side: an import that finds only a `.d.ts` gets functions that
// throw "not built yet: NAME" when they are used, so that tests and pages run before every module exists.
// Use: import { unbuilt } from "…/unbuilt.mjs" in the Vite and Vitest configuration.
import { existsSync, readFileSync } from "node:fs";
import { dirname, resolve } from "node:path";

const MARK = "\0unbuilt:";

/** What a declaration file promises to export at run time. */
const promised = (text) => {
  const own = [...text.matchAll(/^export declare (?:async )?(?:function|const|let) (\w+)/gm)].map((m) => m[1]);
  const passedOn = [...text.matchAll(/^export \{([^}]*)\} from/gm)].flatMap((m) =>
    m[1]
      .split(",")
      .map((name) => name.trim())
      .filter(Boolean),
  );
  return [...new Set([...own, ...passedOn])];
};

export const unbuilt = {
  name: "unbuilt",
  enforce: "pre",
  resolveId(id, from) {
    if (!from || !id.startsWith(".")) return;
    const path = resolve(dirname(from.replace(MARK, "").replace(/\?.*$/, "")), id);
    if (!existsSync(`${path}.ts`) && existsSync(`${path}.d.ts`)) return `${MARK}${path}.d.ts`;
  },
  load(id) {
    if (!id.startsWith(MARK)) return;
    const names = promised(readFileSync(id.slice(MARK.length), "utf8"));
    return `const missing = (name) => {
  const stop = () => { throw new Error("not built yet: " + name); };
  return new Proxy(() => {}, { apply: stop, get: stop, has: stop, ownKeys: stop });
};
${names.map((name) => `export const ${name} = missing("${name}");`).join("\n")}`;
  },
};
