// The project's own files in the place of a server, for code of the apps that runs in a terminal.
import { readFileSync } from "node:fs";
import { join } from "node:path";

export const ROOT = join(import.meta.dirname, "../..");

/** Lets the apps fetch their data by the paths that they know. */
export function fetchFromDisk(): void {
  globalThis.fetch = async (path) => new Response(readFileSync(join(ROOT, String(path))));
}
