// The project's own files in the place of a server, for code of the apps that runs in a terminal.
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";

export const ROOT = join(import.meta.dirname, "../..");

/** Whether the rules data has been built: a fresh copy of the project has none. */
export const hasData = (): boolean => existsSync(join(ROOT, "data/monsters.json"));

/** Lets the apps fetch their data by the paths that they know. */
export function fetchFromDisk(): void {
  globalThis.fetch = async (path) => new Response(readFileSync(join(ROOT, String(path))));
}
