// The characters whose saving this page looks after: the open one, and any that was left before all of it was stored.

import { PROVISIONAL_RE } from "../../../../character/record";
import type { CharacterRecord } from "../../../../character/types";
import { $ } from "../../../../core/elements";
import { soon } from "../../../../core/repaint";
import { char, playerMode, store } from "../app";
import {
  type DeviceCopy,
  deviceCopiesOf,
  dropKeptCopy,
  isUntouched,
  type KeptCopy,
  keepDeviceCopy,
  keptState,
  linksOf,
  unsentIds,
} from "../devicecopy";
import { copyOf, isEdited } from "../merge";
import { asLink, type Chain, firstMark, holds, holdsAll, isOver, type Link, markOf, nextMark } from "./ledger";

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

/** Closes the edits since the last link as one more. `on`: the revision that it is written on, null for another window. */
export function seal(life: SaveLifecycle, on: number | null, id = life.record.id): Link {
  const link = { data: { ...copyOf(asLink(life, life.record, life.mark)), id }, on };
  life.sent.push(link);
  life.mark = nextMark(life.mark);
  life.edited = false;
  return link;
}

/** Drops the states that can no longer arrive now that the table is at `revision`: their edits go with what follows. */
export function dropOver(life: SaveLifecycle, revision: number): void {
  const marks = [...life.sent.map(({ data }) => markOf(data)), life.mark];
  const left = life.sent.filter((link, i) => !isOver(link, marks[i + 1]!, revision));
  if (left.at(-1) !== life.sent.at(-1)) life.edited = true;
  life.sent = left;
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

/**
 * Counts this window's copy on the device as a state that has left the page. To be done whenever another window has taken it
 * up, or it cannot follow what happens here: from then on it may come to the table by itself.
 */
export function letCopyGo(life: SaveLifecycle): void {
  const state = life.kept?.dirty ? keptState(life.kept) : null;
  life.kept = null;
  if (!state) return;
  const { sent, base } = life;
  const known = sent.find(({ data }) => markOf(data) === markOf(state));
  if (known) known.on = null;
  else if (sent.length || !base || (!holds(base, state) && isEdited(base, state))) sent.push({ data: state, on: null });
  life.mark = nextMark(life.mark);
}

/** Notices when another window of this device has taken up this window's copy. */
export function heedOtherWindows(life: SaveLifecycle): void {
  if (life.kept && !isUntouched(life.kept)) letCopyGo(life);
}

/** Writes down what a reload needs to go on from here. To be done before anything is sent. */
export function keepCopy(life: SaveLifecycle): void {
  if (!isJoined) return;
  heedOtherWindows(life);
  const { base, record, mark, isBlind } = life;
  // A mark goes out only with edits: another window may start from this copy, and write the mark to the table before them.
  const data = isUnsaved(life) ? asLink(life, record, mark) : record;
  const sent = isBlind && base ? [{ data: base, on: null }, ...life.sent] : life.sent;
  const copy: DeviceCopy = { dirty: isUnsaved(life), at: Date.now(), base: isBlind ? null : base, data, sent };
  const kept = keepDeviceCopy(copy, life.kept, mark, (other) => holds(data, other.data));
  if (kept) life.kept = kept;
  else letCopyGo(life);
}

/**
 * After the store took something in: the copies whose edits it holds have done their work, also those from before the
 * character had a name. The open one's stays, clean.
 */
export function settleCopies(life: SaveLifecycle): void {
  const { base } = life;
  if (!isJoined || !base) return;
  const unnamed = [...unsentIds()].filter((id) => PROVISIONAL_RE.test(id));
  for (const kept of [base.id, ...unnamed].flatMap((id) => deviceCopiesOf(id, life.kept)))
    if (kept.dirty && holdsAll(base, { base: kept.copy.base, sent: linksOf(kept.copy) })) dropKeptCopy(kept);
  if (life === open() || isUnsaved(life)) keepCopy(life);
  else if (life.kept) dropKeptCopy(life.kept);
}

/** The mark beside the open character's name that stands for a change not saved yet. */
export const paintUnsaved = soon(() => {
  const life = open();
  $("charName")?.classList.toggle("dirty", !!life && isUnsaved(life));
});
