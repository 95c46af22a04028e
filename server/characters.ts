// The characters of a table: a file each, with its revision and the device that holds it.
import { createHash } from "node:crypto";
import { mkdir, readdir } from "node:fs/promises";
import { join } from "node:path";
import { classLevels } from "../src/character/charmodel";
import type { CharacterListing } from "../src/character/store";
import { record, text } from "../src/core/board/read";
import { inTurn, readWhole, writeWhole } from "./disk";

const ID_MAX = 200;

/** A stored character. Its record stays text: the server only reads what a list shows. */
interface Sheet {
  rev: number; // grows with every write
  device: string | null; // who holds it; null when nobody has claimed it
  mtime: number; // last written, Unix seconds
  body: string; // the record as JSON
  row: Omit<CharacterListing, "id" | "mtime" | "bound" | "mine">;
}

/** A refusal as it is sent: the status, a word for the program and a sentence for the player. */
export interface Refused {
  ok: false;
  status: 400 | 403 | 404 | 409 | 503;
  code?: string;
  error: string;
}

type Answer<Gain> = ({ ok: true } & Gain) | Refused;

export interface Characters {
  list: (device: string) => { characters: CharacterListing[]; elsewhere: number };
  /** The record as JSON text. */
  read: (id: string, device: string) => Answer<{ body: string }>;
  /** Writes a record; a free id becomes this device's. `create` refuses an id that is taken. */
  save: (id: unknown, data: unknown, device: string, create: boolean) => Promise<Answer<{ rev: number }>>;
  claim: (id: unknown, device: string) => Promise<Answer<object>>;
  /** Hands a character to a device, or to nobody; answers who had it. */
  assign: (id: unknown, device: string | null) => Promise<Answer<{ before: string | null }>>;
  /** Changes the stored record for the DM, as a gift does: the next save from a phone then has to take it in. */
  change: (id: string, edit: (data: Record<string, unknown>) => void) => Promise<Answer<{ rev: number }>>;
  holder: (id: string) => string | null;
  heldBy: (device: string) => string[];
  name: (id: string) => string;
}

const refuse = (status: Refused["status"], code: string, error: string): Refused => ({
  ok: false,
  status,
  code,
  error,
});

const NOT_HERE = refuse(404, "missing", "no such character on this table");
const ANOTHERS = refuse(403, "forbidden", "this sheet belongs to another player");
const UNCLAIMED = refuse(409, "unclaimed", "this sheet has not been claimed yet, claim it to open it");
/** The phones know this sentence and stop trying. */
const DAMAGED = refuse(503, "registry", "character registry corrupted");

/** A name that a person finds again and that no other id shares, whatever the disk thinks of capitals. */
function fileOf(folder: string, id: string): string {
  const words = id
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .slice(0, 40);
  return join(folder, `${words}-${createHash("sha256").update(id).digest("hex").slice(0, 12)}.json`);
}

function rowOf(data: Readonly<Record<string, unknown>>): Sheet["row"] {
  const classes = classLevels(data);
  const line = (value: unknown) => text(value, 200);
  return {
    name: line(data.name),
    race: line(data.race),
    subrace: line(data.subrace),
    cls: line(data.cls),
    background: line(data.background),
    level: typeof data.level === "number" && data.level > 0 ? data.level : 1,
    portrait: text(data.portrait, 1_000_000),
    ...(classes && { classes }),
  };
}

export async function openCharacters(tableFolder: string, now: () => number = Date.now): Promise<Characters> {
  const folder = join(tableFolder, "characters");
  const sheets = new Map<string, Sheet>();
  const damaged = new Set<string>(); // files that are there and cannot be read: nothing is written over them
  const write = inTurn();

  await mkdir(folder, { recursive: true });
  for (const name of await readdir(folder)) {
    if (!name.endsWith(".json")) continue;
    const path = join(folder, name);
    try {
      const { id, rev, device, mtime, data } = JSON.parse((await readWhole(path)) ?? "");
      if (typeof id !== "string" || typeof rev !== "number" || path !== fileOf(folder, id)) throw new Error("no sheet");
      sheets.set(id, { rev, device: device ?? null, mtime, body: JSON.stringify(data), row: rowOf(record(data)) });
    } catch (failure) {
      damaged.add(path);
      console.warn(`[kestrelon] ${path} cannot be read and is left as it is:`, failure);
    }
  }

  const isDamaged = (id: string) => damaged.has(fileOf(folder, id));

  const put = async (id: string, sheet: Sheet) => {
    const { rev, device, mtime, body } = sheet;
    const head = JSON.stringify({ id, rev, device, mtime });
    await writeWhole(fileOf(folder, id), `${head.slice(0, -1)},"data":${body}}`);
    sheets.set(id, sheet);
  };

  /** Why this device may not touch a sheet that is there; null when it may. */
  const barrier = (sheet: Sheet, device: string) =>
    sheet.device === device ? null : sheet.device === null ? UNCLAIMED : ANOTHERS;

  const newer = (data: Readonly<Record<string, unknown>>, rev: number, device: string | null): Sheet => ({
    rev,
    device,
    mtime: Math.floor(now() / 1000),
    body: JSON.stringify(data),
    row: rowOf(data),
  });

  return {
    list: (device) => {
      const listed = [...sheets].filter(([, sheet]) => sheet.device === null || sheet.device === device);
      return {
        characters: listed.map(([id, { mtime, row, device: holder }]) => ({
          id,
          mtime,
          ...row,
          bound: holder !== null,
          mine: holder === device,
        })),
        elsewhere: sheets.size - listed.length,
      };
    },

    read: (id, device) => {
      if (isDamaged(id)) return DAMAGED;
      const sheet = sheets.get(id);
      if (!sheet) return NOT_HERE;
      return barrier(sheet, device) ?? { ok: true, body: sheet.body };
    },

    save: (id, data, device, create) =>
      write(async () => {
        const given = record(data);
        if (typeof id !== "string" || !id.trim() || id.length > ID_MAX || given !== data)
          return refuse(400, "invalid", "this is no character");
        if (isDamaged(id)) return DAMAGED;
        const sheet = sheets.get(id);
        const barred = sheet && barrier(sheet, device);
        if (sheet && create) return refuse(409, "collision", "a character with this id is on the table already");
        if (barred) return barred;
        // A number too large to count on, as a damaged file may hold, would make the stored sheet unreadable.
        const base = Number.isSafeInteger(given._rev) ? Number(given._rev) : null;
        if (sheet && base !== null && base < sheet.rev)
          return refuse(409, "stale", "this sheet was changed from another screen");
        const rev = Math.max(sheet?.rev ?? 0, base ?? 0) + 1;
        await put(id, newer({ ...given, _rev: rev }, rev, device));
        return { ok: true, rev };
      }),

    claim: (id, device) =>
      write(async () => {
        const sheet = typeof id === "string" ? sheets.get(id) : undefined;
        if (typeof id !== "string" || !sheet) return NOT_HERE;
        if (sheet.device !== null && sheet.device !== device)
          return refuse(409, "taken", "another player has this character");
        if (sheet.device === null) await put(id, { ...sheet, device });
        return { ok: true };
      }),

    assign: (id, device) =>
      write(async () => {
        const sheet = typeof id === "string" ? sheets.get(id) : undefined;
        if (typeof id !== "string" || !sheet) return NOT_HERE;
        if (sheet.device !== device) await put(id, { ...sheet, device });
        return { ok: true, before: sheet.device };
      }),

    change: (id, edit) =>
      write(async () => {
        const sheet = sheets.get(id);
        if (!sheet) return NOT_HERE;
        const data = JSON.parse(sheet.body);
        edit(data);
        const rev = sheet.rev + 1;
        await put(id, newer({ ...data, _rev: rev }, rev, sheet.device));
        return { ok: true, rev };
      }),

    heldBy: (device) => [...sheets].filter(([, sheet]) => sheet.device === device).map(([id]) => id),
    holder: (id) => sheets.get(id)?.device ?? null,
    name: (id) => sheets.get(id)?.row.name ?? "",
  };
}
