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
  /** Closes the server and starts it again, with the same address, keys and data. */
  restart: () => Promise<void>;
}

export async function startTable(): Promise<Table> {
  const dataDir = await mkdtemp(join(tmpdir(), "kestrelon-table-"));
  let hook: Hook | null = null;
  const start = (port: number) => startServer({ port, dataDir, pages: SITE, hook: (seen) => hook?.(seen) });
  let server = await start(0);
  const table: Table = {
    ...server,
    intercept: (next) => {
      hook = next;
    },
    restart: async () => {
      await server.close();
      server = await start(table.port);
      const { close, ...fresh } = server;
      Object.assign(table, fresh);
    },
    close: async () => {
      await server.close();
      await rm(dataDir, { recursive: true, force: true });
    },
  };
  return table;
}
