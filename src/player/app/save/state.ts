// The characters whose saving this page looks after: the open one, and any that was left before all of it was stored.
import type { CharacterRecord } from "../../character/types";
import { $, char, playerMode, store } from "../app";
import {
  type DeviceCopy,
  deviceCopiesOf,
  dropKeptCopy,
  isUntouched,
  type KeptCopy,
  keepDeviceCopy,
  keptState,
} from "../devicecopy";
import { copyOf } from "../merge";
import { asLink, type Chain, firstMark, holds, nextMark } from "./ledger";

/** Where the saving of one character stands. In memory only. It goes on when another one opens, until all is stored. */
export interface SaveLifecycle extends Chain {
  record: CharacterRecord; // the screens edit it in place
  mark: string; // of the edits since the last state that left the page
  edited: boolean; // there are such edits
  failed: boolean; // the last save did not land
  refused: boolean; // the store would only refuse again: the next edit tries anew
  isBlind: boolean; // the device had no room for its base, so nobody can tell its unsaved edits from the rest
  writing: Promise<void> | null; // the save that is out
  timer: ReturnType<typeof setTimeout> | null; // the next save or retry
  retryMs: number; // delay of the next retry, 4000 doubling to 60000
  kept: KeptCopy | null; // this window's copy on the device
  taken: Set<string>; // ids that a new character did not get, because others have them
}

export const RETRY_FIRST = 4000;

/** Whether characters live at a table, which may be out of reach and where others write too. */
export const isJoined = playerMode() === "hosted";

const all = new Map<CharacterRecord, SaveLifecycle>();

/** The saving of the open character. */
export function open(): SaveLifecycle | null {
  return char && (all.get(char) ?? null);
}

/** Everything that this page looks after. */
export function lifecycles(): SaveLifecycle[] {
  return [...all.values()];
}

/** Begins to look after a record; `base` is what the store has of it. */
export function lookAfter(record: CharacterRecord, base: CharacterRecord | null): SaveLifecycle {
  const life: SaveLifecycle = {
    record,
    base: copyOf(base),
    sent: [],
    mark: firstMark(),
    edited: false,
    failed: false,
    refused: false,
    isBlind: false,
    writing: null,
    timer: null,
    retryMs: RETRY_FIRST,
    kept: null,
    taken: new Set(),
  };
  all.set(record, life);
  return life;
}

/** Lets go of a character, its unsaved edits included. */
export function forget(life: SaveLifecycle): void {
  if (life.timer) clearTimeout(life.timer);
  all.delete(life.record);
  // The device may have refused to note that everything is stored.
  if (life.kept?.dirty && !isUnsaved(life)) dropKeptCopy(life.kept);
}

/** False once it was let go of: an answer that comes then belongs to nobody. */
export function isLookedAfter(life: SaveLifecycle): boolean {
  return all.get(life.record) === life;
}

/** Whether the store may lack something of it. */
export function isUnsaved(life: SaveLifecycle): boolean {
  return life.edited || life.sent.length > 0;
}

// ---------------------------------------------------------------- who may write

const readOnly = new Set<string>();
let held: string | null = null;

/** Whether this page has stopped saving that sheet, because it belongs to another device. Edits of it are not taken. */
export function isReadOnly(id: string): boolean {
  return readOnly.has(id);
}

/** Stops saving a sheet, for the page's life or until this device gets it back. */
export function markReadOnly(id: string): void {
  if (id) readOnly.add(id);
}

/** Lets a sheet be saved again. */
export function clearReadOnly(id: string): void {
  readOnly.delete(id);
}

/** Holds back saves under this id while something else is written there; null ends it. */
export function holdSaves(id: string | null): void {
  held = id;
}

/** Whether it can be written now. A table takes no character without a name: nobody there could delete it. */
export function isWritable({ record }: SaveLifecycle): boolean {
  const { id, name } = record;
  return !readOnly.has(id) && id !== held && (name.trim() !== "" || store.capabilities().remove);
}

// ---------------------------------------------------------------- what a reload finds

/** Closes the state that another window of this device has taken up: it may write it at any time. */
export function heedOtherWindows(life: SaveLifecycle): void {
  const { kept } = life;
  if (!kept?.dirty || isUntouched(kept)) return;
  const taken = keptState(kept);
  if (taken) life.sent.push({ data: taken, on: null });
  life.mark = nextMark(life.mark);
  life.kept = null;
}

/** Writes down what a reload needs to go on from here. To be done before anything is sent. */
export function keepCopy(life: SaveLifecycle): void {
  if (!isJoined) return;
  heedOtherWindows(life);
  const { base, sent, record, mark } = life;
  const data = asLink(life, record, mark);
  const copy: DeviceCopy = { dirty: isUnsaved(life), at: Date.now(), base, data, sent };
  life.kept = keepDeviceCopy(copy, life.kept, (other) => holds(data, other.data)) ?? life.kept;
}

/**
 * After the store took something in: the copies whose edits it holds have done their work, also those under the id that the
 * character had before. The open one's stays, clean.
 */
export function settleCopies(life: SaveLifecycle, ...before: string[]): void {
  const { base } = life;
  if (!isJoined || !base) return;
  for (const kept of [base.id, ...before].flatMap(deviceCopiesOf)) {
    if (!kept.dirty || !holds(base, kept.copy.data)) continue;
    dropKeptCopy(kept);
    if (life.kept?.key === kept.key) life.kept = null;
  }
  if (life === open() || isUnsaved(life)) keepCopy(life);
  else if (life.kept) dropKeptCopy(life.kept);
}

/** The mark beside the open character's name that stands for a change not saved yet. */
export function paintUnsaved(): void {
  const life = open();
  $("charName")?.classList.toggle("dirty", !!life && isUnsaved(life));
}
