// A module as browsers get it, for measuring: a runner that compiles on the fly names every function anew, which costs a
// third more.
import { resolve } from "node:path";
import { build } from "vite";

/** Bundles a module by its path below src/ and loads it. */
export async function shipped<Module>(path: string): Promise<Module> {
  const ssr = resolve(import.meta.dirname, "../src", path);
  const built = await build({ configFile: false, logLevel: "silent", build: { ssr, write: false } });
  const { output } = built as Extract<typeof built, { output: unknown }>;
  return import(`data:text/javascript;base64,${Buffer.from(output[0].code).toString("base64")}`);
}
