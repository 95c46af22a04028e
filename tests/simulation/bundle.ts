// The real modules as one function each, to be run as often as there are windows: every call has a state of its own.
import { createRequire } from "node:module";
import { resolve } from "node:path";
import { build, type Plugin } from "vite";

const ROOT = resolve(import.meta.dirname, "../..");

/** A disk that keeps nothing: the table's memory is all that a run needs. */
export const NO_DISK = `
const file = { writeFile: async () => {}, appendFile: async () => {}, datasync: async () => {}, sync: async () => {}, close: async () => {} };
export const mkdir = async () => {};
export const readdir = async () => [];
export const stat = async () => { throw Object.assign(new Error("no file"), { code: "ENOENT" }); };
export const open = async () => file;
export const rename = async () => {};
export const rm = async () => {};
export const readFile = async () => { throw Object.assign(new Error("no file"), { code: "ENOENT" }); };
`;

/** Puts other code in the place of modules, by the end of their path. */
function standIns(code: Readonly<Record<string, string>>): Plugin {
  const MARK = "\0stand-in:";
  return {
    name: "stand-ins",
    enforce: "pre",
    async resolveId(id, from) {
      const path = id.startsWith("node:") ? id : (await this.resolve(id, from, { skipSelf: true }))?.id;
      const end = Object.keys(code).find((one) => path?.replace(/\.ts$/, "").endsWith(one));
      return end && MARK + end;
    },
    load: (id) => (id.startsWith(MARK) ? code[id.slice(MARK.length)] : undefined),
  };
}

/** Bundles a module into a function of its globals that answers its exports. */
export async function bundle<Exports>(
  entry: string,
  globals: readonly string[],
  code: Readonly<Record<string, string>>,
): Promise<(given: object) => Exports> {
  const built = await build({
    root: ROOT,
    configFile: false,
    logLevel: "error",
    plugins: [standIns(code)],
    build: {
      ssr: resolve(ROOT, entry),
      write: false,
      minify: false,
      target: "es2022",
      rolldownOptions: { output: { format: "cjs", codeSplitting: false } },
    },
  });
  const { output } = (Array.isArray(built) ? built[0] : built) as { output: { code: string }[] };
  const run = new Function("exports", "require", `{${globals.join(",")}}`, output[0]!.code);
  const require = createRequire(import.meta.url);
  return (given) => {
    const exports = {} as Exports;
    run(exports, require, given);
    return exports;
  };
}
