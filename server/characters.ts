// The characters of a table: a file each, with its revision and the device that holds it. Only what a list shows is always
// in memory; of the records themselves as many as were used last.
import { createHash } from "node:crypto";
import { mkdir, readdir, rename } from "node:fs/promises";
import { basename, join } from "node:path";
import { classLevels } from "../src/character/charmodel";
import { isPicture } from "../src/character/file";
import type { CharacterListing } from "../src/character/store";
import { record, text } from "../src/core/read";
import { type Kept, keptText } from "./bytes";
import { clearUnfinished, inTurn, readWhole, writeTogether, writeWhole } from "./disk";
import { BY_DM, type Held, OTHERS, ROOM, seatedOf, seatOf } from "./seats";

const ID_MAX = 200;

/** Letters of a record after a gift: well below what a phone may save, or its player could not save any more. */
const GIFTED_MAX = 3_000_000;

/** Letters of the records that stay in memory, and of a portrait in a list. */
const RECORDS_MAX = 32_000_000;
const PORTRAIT_MAX = 230_000;

/** What is known of a stored character without its record. */
interface Sheet extends Held {
  rev: number; // grows with every write
  mtime: number; // last written, Unix seconds
  row: Omit<CharacterListing, "id" | "mtime" | "bound" | "mine">;
}

type Fields = Record<string, unknown>;

/** A refusal as it is sent: the status, a word for the program and a sentence for the player. */
export interface Refused {
  ok: false;
  status: 400 | 403 | 404 | 409 | 503;
  code?: string;
  error: string;
}

export type Answer<Gain> = ({ ok: true } & Gain) | Refused;

export interface Characters {
  /** Those that a device may open or claim; with `isAll`, for the DM, also those of others. */
  list: (device: string, isAll?: boolean) => { characters: CharacterListing[]; elsewhere: number };
  /** The same as JSON. */
  listText: (device: string, isAll: boolean) => Buffer;
  /** The record as JSON text; null for the DM, who reads every one. */
  read: (id: string, device: string | null) => Promise<Answer<Kept>>;
  /** Writes a record; a free id becomes this device's. `create` refuses an id that is taken. The DM always has room. */
  save: (
    id: unknown,
    data: unknown,
    device: string,
    create: boolean,
    isDm?: boolean,
  ) => Promise<Answer<{ rev: number }>>;
  claim: (id: unknown, device: string) => Promise<Answer<object>>;
  /** Hands a character to a device, or to nobody; answers who had it. */
  assign: (id: unknown, device: string | null) => Promise<Answer<{ before: string | null }>>;
  /**
   * Changes a stored record for the DM, as a gift does: the next save from a phone then has to take it in. What `edit`
   * answers is a refusal, and nothing has changed.
   */
  change: (id: string, edit: (data: Fields) => Refused | void) => Promise<Answer<{ rev: number }>>;
  /** The same for two records at once: whatever happens, both are changed or neither is. */
  changeBoth: (
    ids: readonly [string, string],
    edit: (one: Fields, other: Fields) => Refused | void,
  ) => Promise<Answer<{ revs: [number, number] }>>;
  /** Takes a character that no device holds off the table. Its file stays, under another name. */
  remove: (id: unknown) => Promise<Answer<object>>;
  /** How often phones have saved a character since the table was opened. */
  saves: (id: string) => number;
  all: () => { id: string; name: string; device: string | null }[];
  holder: (id: string) => string | null;
  heldBy: (device: string) => string[];
  name: (id: string) => string;
  /** Devices with a share of their own of what the table has room for. */
  seated: () => ReadonlySet<string>;
}

export const refuse = (status: Refused["status"], code: string, error: string): Refused => ({
  ok: false,
  status,
  code,
  error,
});

const NOT_HERE = refuse(404, "missing", "no such character on this table");
const ANOTHERS = refuse(403, "forbidden", "this sheet belongs to another player");
const UNCLAIMED = refuse(409, "unclaimed", "this sheet has not been claimed yet, claim it to open it");
const NO_ROOM = refuse(409, "full", "the table has no room for another character: ask your DM to remove some");
const TOO_LARGE = refuse(409, "full", "there is no room for it on that sheet");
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
    portrait: isPicture(data.portrait) && data.portrait.length <= PORTRAIT_MAX ? data.portrait : "",
    ...(classes && { classes }),
  };
}

/** The records that were used last, as JSON. */
function recentRecords() {
  const texts = new Map<string, Kept>();
  let size = 0;
  const drop = (id: string) => {
    size -= texts.get(id)?.body.length ?? 0;
    texts.delete(id);
  };
  return {
    drop,
    get: (id: string) => texts.get(id),
    set: (id: string, kept: Kept) => {
      drop(id);
      texts.set(id, kept);
      size += kept.body.length;
      for (const oldest of texts.keys()) {
        if (size <= RECORDS_MAX) return;
        drop(oldest);
      }
    },
  };
}

const DATA = ',"data":';

/** The record in a file's text, which is not taken apart for it: a large one would keep everybody waiting. */
function bodyIn(text: string | null): string {
  const at = text?.indexOf(DATA) ?? -1; // in an id before it, the quotes would be escaped
  if (!text || at < 0) throw new Error("no sheet");
  return text.slice(at + DATA.length, text.lastIndexOf("}"));
}

/** A file's text taken apart; throws for one that is no character. */
function readFile(text: string | null): { id: string; body: string; data: Fields } & Omit<Sheet, "row"> {
  const { id, rev, device, seat = 1, mtime, data } = JSON.parse(text ?? "");
  if (typeof id !== "string" || typeof rev !== "number") throw new Error("no sheet");
  return { id, rev, device: device ?? null, seat, mtime, data: record(data) as Fields, body: JSON.stringify(data) };
}

export async function openCharacters(tableFolder: string, now: () => number = Date.now): Promise<Characters> {
  const folder = join(tableFolder, "characters");
  const sheets = new Map<string, Sheet>();
  const records = recentRecords();
  const saves = new Map<string, number>();
  const damaged = new Set<string>(); // files that are there and cannot be read: nothing is written over them
  const write = inTurn();

  await mkdir(folder, { recursive: true });
  await clearUnfinished(folder);
  for (const name of await readdir(folder)) {
    if (!name.endsWith(".json")) continue;
    const path = join(folder, name);
    try {
      const { id, data, body, ...about } = readFile(await readWhole(path));
      if (path !== fileOf(folder, id)) throw new Error("no sheet");
      sheets.set(id, { ...about, row: rowOf(data) });
    } catch (failure) {
      damaged.add(path);
      console.warn(`[kestrelon] ${path} cannot be read and is left as it is:`, failure);
    }
  }

  const isDamaged = (id: string) => damaged.has(fileOf(folder, id));

  const load = inTurn(); // of many at once, each would be taken apart at the same time

  const textOf = async (id: string): Promise<Kept> => {
    const found =
      records.get(id) ??
      (await load(async () => records.get(id) ?? keptText(bodyIn(await readWhole(fileOf(folder, id))))));
    records.set(id, found);
    return found;
  };

  const bodyOf = async (id: string): Promise<string> => (await textOf(id)).body;

  const fileText = (id: string, { row, ...about }: Sheet, body: string) =>
    `${JSON.stringify({ id, ...about }).slice(0, -1)}${DATA}${body}}`;

  let lists = new Map<string, Buffer>(); // as JSON, for each device, until anything changes
  let seated = seatedOf(sheets.values());

  const keep = (id: string, sheet: Sheet, body: string) => {
    lists = new Map();
    sheets.set(id, sheet);
    seated = seatedOf(sheets.values());
    records.set(id, keptText(body));
  };

  const put = async (id: string, sheet: Sheet, body: string) => {
    await writeWhole(fileOf(folder, id), fileText(id, sheet, body));
    keep(id, sheet, body);
  };

  /** Why this device may not touch a sheet that is there; null when it may. */
  const barrier = (sheet: Sheet, device: string) =>
    sheet.device === device ? null : sheet.device === null ? UNCLAIMED : ANOTHERS;

  const newer = (data: Readonly<Fields>, rev: number, { device, seat }: Held): Sheet => ({
    rev,
    device,
    seat,
    mtime: Math.floor(now() / 1000),
    row: rowOf(data),
  });

  const heldBy = (device: string) => [...sheets].filter(([, sheet]) => sheet.device === device).map(([id]) => id);

  /** Whether a device may hold one more character. */
  const hasRoom = (device: string) => {
    const all = [...sheets.values()];
    const then = seatedOf([...all, { device, seat: seatOf(all, device) }]);
    const shareOf = (one: string | null) => (one === null || then.has(one) ? one : OTHERS);
    return all.filter((sheet) => shareOf(sheet.device) === shareOf(device)).length < ROOM.characters;
  };

  /** Whether a change from outside would leave a player without room for their own. */
  const isTooLarge = (body: string, before: string) => body.length > GIFTED_MAX && body.length > before.length + 100;

  /** The changed record of a character, ready to be written. */
  const changed = (id: string, data: Fields, sheet: Sheet) => {
    const { rev } = sheet;
    const next = { ...data, _rev: rev + 1 };
    return { id, sheet: newer(next, rev + 1, sheet), body: JSON.stringify(next) };
  };

  const list: Characters["list"] = (device, isAll = false) => {
    const isOpen = (sheet: Sheet) => sheet.device === null || sheet.device === device;
    const listed = [...sheets].filter(([, sheet]) => isAll || isOpen(sheet));
    return {
      characters: listed.map(([id, sheet]) => ({
        id,
        mtime: sheet.mtime,
        ...sheet.row,
        ...(!isOpen(sheet) && { portrait: "" }), // the DM asks every few seconds
        bound: sheet.device !== null,
        mine: sheet.device === device,
      })),
      elsewhere: [...sheets.values()].filter((sheet) => !isOpen(sheet)).length,
    };
  };

  return {
    list,
    listText: (device, isAll) => {
      const key = isAll ? `${device} all` : device;
      const text = lists.get(key) ?? Buffer.from(JSON.stringify(list(device, isAll)));
      lists.set(key, text);
      return text;
    },

    read: async (id, device) => {
      if (isDamaged(id)) return DAMAGED;
      const sheet = sheets.get(id);
      if (!sheet) return NOT_HERE;
      return (device !== null && barrier(sheet, device)) || { ok: true, ...(await textOf(id)) };
    },

    save: (id, data, device, create, isDm = false) =>
      write(async () => {
        const given = record(data);
        if (typeof id !== "string" || !id.trim() || id.length > ID_MAX || given !== data)
          return refuse(400, "invalid", "this is no character");
        if (isDamaged(id)) return DAMAGED;
        const sheet = sheets.get(id);
        const barred = sheet && barrier(sheet, device);
        if (sheet && create) return refuse(409, "collision", "a character with this id is on the table already");
        if (barred) return barred;
        if (!sheet && !isDm && !hasRoom(device)) return NO_ROOM;
        // A number too large to count on, as a damaged file may hold, would make the stored sheet unreadable.
        const base = Number.isSafeInteger(given._rev) ? Number(given._rev) : null;
        if (sheet && base !== null && base < sheet.rev)
          return refuse(409, "stale", "this sheet was changed from another screen");
        const rev = Math.max(sheet?.rev ?? 0, base ?? 0) + 1;
        const { portrait, ...rest } = given;
        // A web address there would make every phone that lists the character ask a stranger for it.
        const next = { ...(portrait === "" || isPicture(portrait) ? given : rest), _rev: rev };
        const held = sheet ?? { device, seat: seatOf(sheets.values(), device) };
        await put(id, newer(next, rev, held), JSON.stringify(next));
        saves.set(id, (saves.get(id) ?? 0) + 1);
        return { ok: true, rev };
      }),

    claim: (id, device) =>
      write(async () => {
        const sheet = typeof id === "string" ? sheets.get(id) : undefined;
        if (typeof id !== "string" || !sheet) return NOT_HERE;
        if (sheet.device !== null && sheet.device !== device)
          return refuse(409, "taken", "another player has this character");
        if (sheet.device === null) {
          if (!hasRoom(device)) return { ...NO_ROOM, status: 403 }; // 409 is another player's
          await put(id, { ...sheet, device, seat: seatOf(sheets.values(), device) }, await bodyOf(id));
        }
        return { ok: true };
      }),

    assign: (id, device) =>
      write(async () => {
        const sheet = typeof id === "string" ? sheets.get(id) : undefined;
        if (typeof id !== "string" || !sheet) return NOT_HERE;
        if (sheet.device !== device) await put(id, { ...sheet, device, seat: BY_DM }, await bodyOf(id));
        return { ok: true, before: sheet.device };
      }),

    change: (id, edit) =>
      write(async () => {
        const sheet = sheets.get(id);
        if (!sheet) return NOT_HERE;
        const before = await bodyOf(id);
        const data = JSON.parse(before);
        const refused = edit(data);
        if (refused) return refused;
        const next = changed(id, data, sheet);
        if (isTooLarge(next.body, before)) return TOO_LARGE;
        await put(id, next.sheet, next.body);
        return { ok: true, rev: next.sheet.rev };
      }),

    changeBoth: ([one, other], edit) =>
      write(async () => {
        const [a, b] = [sheets.get(one), sheets.get(other)];
        if (!a || !b || one === other) return NOT_HERE;
        const before = [await bodyOf(one), await bodyOf(other)] as const;
        const [from, to]: [Fields, Fields] = [JSON.parse(before[0]), JSON.parse(before[1])];
        const refused = edit(from, to);
        if (refused) return refused;
        const next = [changed(one, from, a), changed(other, to, b)] as const;
        if (next.some(({ body }, i) => isTooLarge(body, before[i] as string))) return TOO_LARGE;
        await writeTogether(
          folder,
          next.map(({ id, sheet, body }) => [basename(fileOf(folder, id)), fileText(id, sheet, body)] as const),
        );
        for (const { id, sheet, body } of next) keep(id, sheet, body);
        return { ok: true, revs: [a.rev + 1, b.rev + 1] };
      }),

    remove: (id) =>
      write(async () => {
        const sheet = typeof id === "string" ? sheets.get(id) : undefined;
        if (typeof id !== "string" || !sheet) return NOT_HERE;
        if (sheet.device !== null)
          return refuse(409, "taken", "a phone still has this character: take it back from there first");
        const path = fileOf(folder, id);
        await rename(path, `${path}.removed-${now()}`);
        sheets.delete(id);
        lists = new Map(); // and no seat changes: nobody held it
        records.drop(id);
        return { ok: true };
      }),

    saves: (id) => saves.get(id) ?? 0,
    all: () => [...sheets].map(([id, { row, device }]) => ({ id, name: row.name ?? "", device })),
    heldBy,
    holder: (id) => sheets.get(id)?.device ?? null,
    name: (id) => sheets.get(id)?.row.name ?? "",
    seated: () => seated,
  };
}
