// Characters on this device.

import { asText } from "../../core/read";
import { classLevels, levelNum } from "../charmodel";
import { freeCharacterId } from "../ids";
import type { CharacterRecord } from "../types";
import { isRecord } from "../values";
import {
  type CharacterListing,
  type CharacterStore,
  type SaveAnswer,
  type StrictListing,
  takenSentence,
} from "./capabilities";
import { askToKeep, attempt, everything, health, isTaken, onShelf, readEach, type Wording } from "./database";
import { besideCharacters, landBeside, landPartings, type Mender, noteParting, type Parting } from "./parting";
import { fail, ok, type StoreRefusal, type StoreResult, storeErrorText } from "./result";

/** A character as the database holds it. The revision in its record rises with every write, as at a table. */
interface StoredCharacter {
  id: string;
  mtime: number; // written, Unix seconds
  data: CharacterRecord; // a copy through JSON, as a table keeps it
}

const WORDING: Wording = {
  one: "a character",
  many: "characters",
  advice: "Export a character to a file, then remove one you no longer need.",
  keep: "Export your character to a file to keep it.",
};

const PLACE = "this device";

function listing({ id, mtime, data }: StoredCharacter): CharacterListing {
  const c: Record<string, unknown> = isRecord(data) ? data : {};
  const classes = classLevels(c);
  return {
    id,
    mtime,
    name: typeof c.name === "string" ? c.name : "",
    race: asText(c.race),
    subrace: asText(c.subrace),
    cls: asText(c.cls),
    background: asText(c.background),
    level: typeof c.level === "number" && c.level ? c.level : levelNum(c.level),
    portrait: asText(c.portrait),
    bound: true,
    mine: true,
    source: "local",
    ...(classes && { classes }),
  };
}

async function listStrict(): Promise<StrictListing | null> {
  await landPartings(land);
  await landBeside(land);
  const stored = await everything<StoredCharacter>("characters");
  return stored && Object.assign(stored.map(listing), { elsewhere: 0 }); // the database sorts by id, code unit by code unit
}

type Written = StoreResult<SaveAnswer, SaveAnswer>;

/** What is to be stored, or why it cannot be. Later edits of the open record do not reach the copy. */
function packed(record: CharacterRecord): StoredCharacter | StoreRefusal<never> {
  if (!record?.id) return fail(0, "invalid", "a character needs an id before it can be saved");
  try {
    const data = JSON.parse(JSON.stringify(record)) as CharacterRecord;
    return { id: `${record.id}`, mtime: Math.floor(Date.now() / 1000), data };
  } catch (error) {
    return fail(0, "invalid", `this character cannot be written as JSON: ${storeErrorText(error)}`);
  }
}

/** One from before revisions were counted has the first; 0 for none. */
function revisionOf(stored: StoredCharacter | undefined): number {
  const rev = stored?.data?._rev;
  return typeof rev === "number" ? rev : stored ? 1 : 0;
}

/**
 * Writes a record in the place of `old`, which may have another id. When that says on which revision it stands, nothing
 * else is written over: a second window may have saved since.
 */
async function write(record: CharacterRecord, old: CharacterRecord | null, how: "put" | "add"): Promise<Written> {
  const character = packed(record);
  if ("ok" in character) return character;
  const { id, mtime, data } = character;
  const before = `${old?.id ?? id}`;
  const begun = Date.now();
  await landPartings(land);
  return attempt<Written>("save", WORDING, async () => {
    let rev = 0; // written; 0: there is a newer one
    try {
      await onShelf("characters", "readwrite", (store) => {
        const there: IDBRequest<StoredCharacter | undefined> = store.get(before);
        there.onsuccess = () => {
          const now = revisionOf(there.result);
          if (typeof old?._rev === "number" && old._rev !== now) return;
          // From the time on: a character that gets the id of one that has gone is never taken for that one.
          rev = (now || begun) + 1;
          store[how]({ id, mtime, data: { ...data, _rev: rev } });
          if (before !== id) store.delete(before);
        };
        return there;
      });
    } catch (error) {
      if (!isTaken(error)) throw error;
      return fail(409, "collision", takenSentence(id, PLACE));
    }
    if (!rev) return fail(409, "stale", `${id} was changed in another window`);
    tellOthers({ id, rev, was: before });
    return ok({ ok: true as const, id, mtime, rev });
  });
}

let mender: Mender | null = null;

/** To be told by the Player how edits go onto a record that others have changed since. */
export function mendWith(own: Mender): void {
  mender = own;
}

const says = (c: CharacterRecord): string => JSON.stringify({ ...c, _rev: 0 });

/** Where the edits that a page left go; null when there is nothing to write, "later" when only the Player can tell. */
function placeFor(
  left: Parting,
  all: readonly StoredCharacter[],
): { data: CharacterRecord; old?: StoredCharacter } | "later" | null {
  const last = left.sent.at(-1) as CharacterRecord;
  const states = [...(left.base ? [left.base] : []), ...left.sent];
  const ids = new Set(states.map(({ id }) => id));
  const isOf = (one: StoredCharacter) =>
    mender ? mender.isOf(left, one.data) : states.some((state) => says(state) === says(one.data));
  const own = all.filter(isOf);
  const old = own.find(({ id }) => ids.has(id)) ?? own[0];
  if (!old && !mender) return "later";
  if (!old) return left.base ? null : { data: last }; // removed since then, or never stored
  if (says(old.data) === says(last)) return null;
  if (states.some((state) => says(state) === says(old.data))) return { data: last, old };
  const data = mender?.mend(left, old.data);
  return data === undefined ? "later" : data && { data, old };
}

/** Stores what a page had not stored as it was left; false when that has to wait for the Player. */
async function land(left: Parting): Promise<boolean> {
  let news: DeviceSave | null = null;
  let isLater = false;
  await onShelf("characters", "readwrite", (store) =>
    readEach<StoredCharacter>(store, (all) => {
      const place = placeFor(left, all);
      isLater = place === "later";
      if (!place || place === "later") return;
      const { data, old } = place;
      const others = all.filter((one) => one !== old).map((one) => one.id);
      const id = freeCharacterId(mender?.idFor(data, old?.id ?? null) ?? old?.id ?? data.id, new Set(others));
      const rev = (revisionOf(old) || Date.now()) + 1;
      store.put({ id, mtime: Math.floor(Date.now() / 1000), data: { ...data, id, _rev: rev } });
      if (old && old.id !== id) store.delete(old.id);
      news = { id, rev, was: old?.id ?? id };
    }),
  );
  if (news) tellAll(news);
  return !isLater;
}

// ---------------------------------------------------------------- the device's other windows

/** What the other windows hear of each write. */
export interface DeviceSave {
  id: string;
  rev: number;
  was?: string; // the id that it had until now
}

/** Says that a page has left something: it cannot put it into the database itself. */
type News = DeviceSave | "left";

let channel: BroadcastChannel | null = null;
const hearers: ((news: DeviceSave) => void)[] = [];

function otherWindows(): BroadcastChannel | null {
  if (typeof BroadcastChannel === "function") channel ??= new BroadcastChannel("kestrelon-characters");
  return channel;
}

const tellOthers = (news: News): void => otherWindows()?.postMessage(news);

/** The edits of a page that has gone are news here too. */
function tellAll(news: DeviceSave): void {
  tellOthers(news);
  for (const fn of hearers) fn(news);
}

/** Calls `fn` for every character of this device that another window has written. */
export function onDeviceSave(fn: (news: DeviceSave) => void): void {
  hearers.push(fn);
  otherWindows()?.addEventListener("message", ({ data }: MessageEvent<News>) => {
    if (data === "left") void landPartings(land).then(() => landBeside(land));
    else fn(data);
  });
}

/** This device's database, shared by every app of the suite. A write that is reported as done has been committed. */
export const LocalStore: CharacterStore = {
  list: async () => [...((await listStrict()) ?? [])],
  listStrict,
  get: (id) =>
    attempt<StoreResult<CharacterRecord>>("read", WORDING, async () => {
      await landPartings(land);
      const read = () =>
        onShelf("characters", "readonly", (store) => {
          const [asked, notes] = [store.get(`${id}`), store.count(besideCharacters())];
          return {
            get result() {
              return { stored: asked.result as StoredCharacter | undefined, isNoted: notes.result > 0 };
            },
          };
        });
      let { stored, isNoted } = await read();
      if (isNoted) {
        await landBeside(land);
        ({ stored } = await read());
      }
      return stored
        ? ok({ ...stored.data, _rev: revisionOf(stored) })
        : fail(404, "missing", `no character called "${id}" is stored on this device`);
    }),
  save: (record) => write(record, record, "put"),
  create(record, old = null) {
    askToKeep();
    return write(record, old, "add");
  },
  saveBeacon(record, left = { base: record, sent: [record] }) {
    if (!record?.id) return false;
    noteParting(left, () => tellOthers("left"));
    return true;
  },
  claim: async () => ({ ok: false, status: 0, data: { error: "nothing to claim without a DM" } }),
  remove: (id, rev) =>
    attempt<StoreResult<{ ok: true; id: string }>>("remove", WORDING, async () => {
      await landPartings(land);
      const there = await onShelf<StoredCharacter | undefined>("characters", "readwrite", (store) => {
        const asked = store.get(`${id}`);
        asked.onsuccess = () => {
          if (rev === undefined || rev === revisionOf(asked.result)) store.delete(`${id}`);
        };
        return asked;
      });
      if (there && rev !== undefined && rev !== revisionOf(there))
        return fail(409, "stale", `${id} was changed in another window`);
      return ok({ ok: true as const, id: `${id}` });
    }),
  capabilities: () => ({
    id: "local",
    label: PLACE,
    network: false,
    list: true,
    read: true,
    write: true,
    remove: true,
    claim: false,
    board: false,
    relayedRolls: false,
    exportFile: true,
    importFile: true,
    packs: true,
    ...health,
  }),
};
