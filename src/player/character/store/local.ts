// Characters on this device.

import { asText } from "../../../core/geo";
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
import { attempt, everything, health, isTaken, onShelf, type Wording } from "./database";
import { fail, ok, type StoreRefusal, type StoreResult, storeErrorText } from "./result";

/** A character as the database holds it. */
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

async function write(record: CharacterRecord, how: "put" | "add"): Promise<Written> {
  const character = packed(record);
  if ("ok" in character) return character;
  const { id, mtime } = character;
  return attempt<Written>("save", WORDING, async () => {
    try {
      await onShelf("characters", "readwrite", (store) => store[how](character));
    } catch (error) {
      if (isTaken(error)) return fail(409, "collision", takenSentence(id, PLACE));
      throw error;
    }
    return ok({ ok: true as const, id, mtime });
  });
}

/** This device's database, shared by every app of the suite. A write that is reported as done has been committed. */
export const LocalStore: CharacterStore = {
  list: async () => [...((await listStrict()) ?? [])],
  listStrict,
  get: (id) =>
    attempt<StoreResult<CharacterRecord>>("read", WORDING, async () => {
      const stored = await onShelf<StoredCharacter | undefined>("characters", "readonly", (store) =>
        store.get(`${id}`),
      );
      return stored ? ok(stored.data) : fail(404, "missing", `no character called "${id}" is stored on this device`);
    }),
  save: (record) => write(record, "put"),
  create: (record) => write(record, "add"),
  saveBeacon(record) {
    if (!record?.id) return false;
    void write(record, "put"); // never rejects, and nobody is left to hear how it went
    return true;
  },
  claim: async () => ({ ok: false, status: 0, data: { error: "nothing to claim without a DM" } }),
  remove: (id) =>
    attempt<StoreResult<{ ok: true; id: string }>>("remove", WORDING, async () => {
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
