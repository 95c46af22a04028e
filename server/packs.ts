// Content packs that the DM shares with the table: pack files, as the Player app exports them, in the folder "packs".
import { readdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { record } from "../src/core/read";
import { inTurn } from "./disk";

const FILE_MAX = 24 * 1024 * 1024;

/** The lists of rows that a pack may hold. */
const TYPES = ["spells", "items", "monsters", "classes", "races", "backgrounds", "feats"] as const;

export interface Packs {
  list: () => Promise<{ id: string; name: string; unreadable?: true }[]>;
  /** A pack's id, name and entries, as JSON. */
  read: (id: string) => Promise<Buffer | null>;
}

/** A pack file as it was read, until it changes: every phone asks for it at the start of an evening. */
interface Pack {
  stamp: string;
  name: string;
  text: Buffer; // for the phones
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

  const known = new Map<string, Pack>();
  const inLine = inTurn(); // taken apart, a large pack fills a good part of the memory

  /** Only ever given an id that the folder listed. */
  const open = (id: string) =>
    inLine(async (): Promise<Pack> => {
      const path = join(folder, `${id}.json`);
      const { size, mtimeMs } = await stat(path);
      const stamp = `${size}-${mtimeMs}`;
      const before = known.get(id);
      if (before?.stamp === stamp) return before;
      if (size > FILE_MAX) throw new Error("too large");
      const file = record(JSON.parse(await readFile(path, "utf8")));
      const entries = Object.fromEntries(TYPES.filter((type) => file[type]).map((type) => [type, file[type]]));
      const name = typeof file.name === "string" && file.name ? file.name : id;
      const pack = { stamp, name, text: Buffer.from(JSON.stringify({ id, name, entries })) };
      known.set(id, pack);
      return pack;
    });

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
    read: async (id) => {
      if (!(await ids()).includes(id)) return null;
      return open(id).then(
        ({ text }) => text,
        () => null,
      );
    },
  };
}
