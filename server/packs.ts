// Content packs that the DM shares with the table: pack files, as the Player app exports them, in the folder "packs".
import { readdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { record } from "../src/core/board/read";

const FILE_MAX = 24 * 1024 * 1024;

/** The lists of rows that a pack may hold. */
const TYPES = ["spells", "items", "monsters", "classes", "races", "backgrounds", "feats"] as const;

export interface Packs {
  list: () => Promise<{ id: string; name: string; unreadable?: true }[]>;
  read: (id: string) => Promise<{ id: string; name: string; entries: Record<string, unknown> } | null>;
}

export function openPacks(tableFolder: string): Packs {
  const folder = join(tableFolder, "packs");

  const ids = async () => {
    const names = await readdir(folder).catch((failure) => {
      if (failure.code === "ENOENT") return []; // no folder, no packs
      throw failure;
    });
    return names.filter((name) => /^[^.].*\.json$/i.test(name)).map((name) => name.slice(0, -".json".length));
  };

  /** Only ever given an id that the folder listed. */
  const open = async (id: string) => {
    const path = join(folder, `${id}.json`);
    if ((await stat(path)).size > FILE_MAX) throw new Error("too large");
    const file = record(JSON.parse(await readFile(path, "utf8")));
    const entries = Object.fromEntries(TYPES.filter((type) => file[type]).map((type) => [type, file[type]]));
    return { id, name: typeof file.name === "string" && file.name ? file.name : id, entries };
  };

  return {
    list: async () =>
      Promise.all(
        (await ids()).sort().map((id) =>
          open(id).then(
            ({ name }) => ({ id, name }),
            () => ({ id, name: id, unreadable: true as const }),
          ),
        ),
      ),
    read: async (id) => ((await ids()).includes(id) ? open(id).catch(() => null) : null),
  };
}
