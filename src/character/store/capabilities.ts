// What both stores of characters offer, and what they answer.
import type { ClassLevel } from "../charmodel";
import type { CharacterRecord } from "../types";
import type { Parting } from "./parting";
import type { StoreResult } from "./result";

/** What to do when an id is taken: write over what is there, or keep both. */
export type OnCollision = "replace" | "copy";

/** One row of a list of characters. A table's rows may lack members: read that as not known. */
export interface CharacterListing {
  id: string;
  mtime: number; // last written, Unix seconds
  name: string; // empty for none, like the next four
  race: string;
  subrace: string;
  cls: string;
  background: string;
  level: number; // total
  portrait: string; // data URL, or empty
  bound: boolean; // claimed by some device
  mine: boolean; // claimed by this one
  source?: string; // "local" for this device's own
  classes?: ClassLevel[]; // only with two or more named classes
}

/** A list that was certainly read. */
export type StrictListing = CharacterListing[] & {
  elsewhere: number; // sheets at this table that belong to other devices and are not listed
};

export interface StoreCapabilities {
  id: "hosted" | "local";
  label: string; // the place as sentences name it: "the DM's table", "this device"
  network: boolean;
  list: boolean;
  read: boolean;
  write: boolean;
  remove: boolean; // at a table, deleting a sheet is the DM's
  claim: boolean; // sheets must be claimed before they open
  board: boolean; // there is a live table
  relayedRolls: boolean;
  exportFile: boolean;
  importFile: boolean; // a sheet reaches a table only by an upload that claims it
  packs: boolean;
  available: boolean | null; // the last outcome on the device, null before any; a full device still works
  error: string | null; // why it does not
}

/** What a save gives back. */
export interface SaveAnswer {
  rev?: number; // the new revision, for the record's `_rev`
  id?: string; // device
  mtime?: number; // device: Unix seconds
  error?: string; // table: its own words on a refusal
}

export interface ClaimAnswer {
  ok: boolean; // the sheet is now this device's
  status: number; // 409: another device holds it; 404: no such sheet; 0: no answer
  data: { error?: string };
}

export interface CharacterStore {
  /** All that can be listed, or an empty list on any failure. Never pick a free id from it. */
  list(): Promise<CharacterListing[]>;
  /** The same, but null when it could not be read, so that a failure never looks like an empty store. */
  listStrict(): Promise<StrictListing | null>;
  /** The whole record, or which case stands in the way: "unclaimed", "forbidden", "missing", "offline" … Never rejects. */
  get(id: string): Promise<StoreResult<CharacterRecord>>;
  /**
   * Writes the whole record over the one with its id; refused as "stale" when that has another revision than the record
   * says. Rejects only when the table gave no answer at all: try again.
   */
  save(record: CharacterRecord): Promise<StoreResult<SaveAnswer, SaveAnswer>>;
  /**
   * Writes a new record. Refused, with nothing written, when its id is taken ("collision") or that cannot be known. Rejects
   * as `save` does. On the device it takes the place of `old`, under which the character was stored until now.
   */
  create(record: CharacterRecord, old?: CharacterRecord | null): Promise<StoreResult<SaveAnswer, SaveAnswer>>;
  /**
   * A last attempt while the page goes away; false when it was not handed off, as with records above some 64 KB at a table.
   * The device notes what the edits began from, since another window may have saved meanwhile.
   */
  saveBeacon(record: CharacterRecord, left?: Parting): boolean;
  /** Ties a sheet of the table to this device. Never rejects; on the device itself there is nothing to claim. */
  claim(id: string): Promise<ClaimAnswer>;
  /** Deletes a character, with `rev` only at that revision; one that is not there counts as deleted. Always refused at a table. */
  remove(id: string, rev?: number): Promise<StoreResult<{ ok: true; id: string }>>;
  /** Answers at once and probes nothing. */
  capabilities(): StoreCapabilities;
}

/** The refusal of a new character whose id is taken. */
export const takenSentence = (id: string, place: string): string =>
  `a character called "${id.replaceAll("_", " ")}" is already on ${place}. Nothing has been written.`;
