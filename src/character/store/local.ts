// Characters on this device.

import { asText } from "../../core/read";
import { classLevels, levelNum } from "../charmodel";
import type { CharacterRecord } from "../types";
import { isRecord } from "../values";
import {
  type CharacterListing,
  type CharacterStore,
  type SaveAnswer,
  type StrictListing,
  takenSentence,
} from "./capabilities";
import { attempt, CUT_SHORT, cutShort, everything, health, isTaken, onShelf, type Wording } from "./database";
import { landPartings, noteParting, type Parting } from "./parting";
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
      if (isTaken(error)) return fail(409, "collision", takenSentence(id, PLACE));
      if (error !== CUT_SHORT) throw error;
      rev = 0; // the last write has made a newer one
    }
    if (!rev) return fail(409, "stale", `${id} was changed in another window`);
    tellOthers({ id, rev, was: before });
    return ok({ ok: true as const, id, mtime, rev });
  });
}

/** What a page leaves behind as it goes, each with the id that it had until now; null while it stays. */
let lastWrites: (readonly [StoredCharacter, was: string])[] | null = null;

/** A write that holds although the page is going away, where nothing can be read any more. */
function writeLast(record: CharacterRecord, old: CharacterRecord): void {
  const character = packed(record);
  if ("ok" in character) return;
  character.data._rev = (character.data._rev || Date.now()) + 2; // a save that is still out may have the next
  noteParting({ was: old.id, character });
  if (!lastWrites) {
    lastWrites = [];
    queueMicrotask(() => void makeLastWrites());
  }
  lastWrites.push([character, old.id]);
}

/** All in one transaction: a second one would wait for the first, and be dropped with the page. */
async function makeLastWrites(): Promise<void> {
  const all = lastWrites ?? [];
  lastWrites = null;
  await attempt<unknown>("save", WORDING, () =>
    onShelf("characters", "readwrite", (store) => {
      cutShort(); // not before: what was asked for earlier may only just have begun
      const written = all.map(([character, was]) => {
        if (was !== character.id) store.delete(was);
        tellOthers({ id: character.id, rev: revisionOf(character), was });
        return store.put(character);
      });
      store.transaction.commit?.();
      return written[0] as IDBRequest;
    }),
  );
}

/** Stores what a page wrote as it was left, unless that is there, or something newer. */
async function land({ was, character }: Parting): Promise<void> {
  const { id } = character;
  const rev = revisionOf(character);
  let isLate = false;
  await onShelf("characters", "readwrite", (store) => {
    const there: IDBRequest<StoredCharacter | undefined> = store.get(id);
    there.onsuccess = () => {
      isLate = revisionOf(there.result) < rev;
      if (!isLate) return;
      store.put(character);
      if (was !== id) store.delete(was);
    };
    return there;
  });
  if (isLate) tellOthers({ id, rev, was });
}

// ---------------------------------------------------------------- the device's other windows

/** What the other windows hear of each write. */
export interface DeviceSave {
  id: string;
  rev: number;
  was?: string; // the id that it had until now
}

let channel: BroadcastChannel | null = null;

function otherWindows(): BroadcastChannel | null {
  if (typeof BroadcastChannel === "function") channel ??= new BroadcastChannel("kestrelon-characters");
  return channel;
}

const tellOthers = (news: DeviceSave): void => otherWindows()?.postMessage(news);

/** Calls `fn` for every character of this device that another window has written. */
export function onDeviceSave(fn: (news: DeviceSave) => void): void {
  otherWindows()?.addEventListener("message", ({ data }: MessageEvent<DeviceSave>) => fn(data));
}

/** This device's database, shared by every app of the suite. A write that is reported as done has been committed. */
export const LocalStore: CharacterStore = {
  list: async () => [...((await listStrict()) ?? [])],
  listStrict,
  get: (id) =>
    attempt<StoreResult<CharacterRecord>>("read", WORDING, async () => {
      await landPartings(land);
      const stored = await onShelf<StoredCharacter | undefined>("characters", "readonly", (store) =>
        store.get(`${id}`),
      );
      return stored
        ? ok({ ...stored.data, _rev: revisionOf(stored) })
        : fail(404, "missing", `no character called "${id}" is stored on this device`);
    }),
  save: (record) => write(record, record, "put"),
  create: (record, old = null) => write(record, old, "add"),
  saveBeacon(record, old = record) {
    if (!record?.id) return false;
    writeLast(record, old); // nobody is left to hear how it went
    return true;
  },
  claim: async () => ({ ok: false, status: 0, data: { error: "nothing to claim without a DM" } }),
  remove: (id) =>
    attempt<StoreResult<{ ok: true; id: string }>>("remove", WORDING, async () => {
      await landPartings(land);
      await onShelf("characters", "readwrite", (store) => store.delete(`${id}`));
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
