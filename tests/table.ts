// A table of its own for every flow: the real server on a free port, with an empty folder for its data.
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import type { Hook } from "../server/hook";
import { startServer, type TableServer } from "../server/server";

/** Where the pages are built for the flows. */
export const SITE = resolve(import.meta.dirname, "../test-results/site");

export interface Table extends TableServer {
  /** What happens to requests for the table's data from now on; null for nothing. */
  intercept: (hook: Hook | null) => void;
}

export async function startTable(): Promise<Table> {
  const dataDir = await mkdtemp(join(tmpdir(), "kestrelon-table-"));
  let hook: Hook | null = null;
  const server = await startServer({ port: 0, dataDir, pages: SITE, hook: (seen) => hook?.(seen) });
  return {
    ...server,
    intercept: (next) => {
      hook = next;
    },
    close: async () => {
      await server.close();
      await rm(dataDir, { recursive: true, force: true });
    },
  };
}
