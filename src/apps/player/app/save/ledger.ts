// What is known of a character's way into the store, and why no edit is lost and none counts twice.
//
// The edits form a chain: the record that the store holds (`base`), the states that have left this page since then (`sent`),
// and the open record. Each link holds the edits made since the one before it.
//
// Every state that leaves the page has a mark, and a record names in `_writes` the last mark of each hand that has written
// in it. So any record from the table tells which links it has, whatever became of the answers; `carry` puts the others
// onto it, each once. And since a table takes a write only on the revision that it was made on, a state that was written on
// an older one can no longer arrive: its edits go on with those after it.
//
// That covers every case alike: a write refused as stale, a lost or late answer, a last write of a page that has gone, a
// copy kept on the device, and another window of the device that took up this window's copy.

import type { CharacterRecord } from "../../../../character/types";
import { newId } from "../../../../core/chance";
import { copyOf, isEdited, mergeEdits } from "../merge";

/** A state that has left the page, so that the table may come to hold it without this page hearing of it. */
export interface Link {
  data: CharacterRecord;
  on: number | null; // the revision that it was written on; null: another window has it, and may write it at any time
}

export interface Chain {
  base: CharacterRecord | null; // the store's record as last seen; null when it has none
  sent: Link[]; // oldest first
}

/** The table's revision of a record; 0 before its first. */
export function revisionOf(c: CharacterRecord | null): number {
  return typeof c?._rev === "number" ? c._rev : 0;
}

// ---------------------------------------------------------------- marks

/** Hands that a record names. One that has written nothing for so long waits for no answer any more. */
const HANDS_MAX = 50;

/** A hand is one opening of one character in one window. Its marks are counted. */
export function firstMark(): string {
  return `${newId()}.1`;
}

/** The next mark of the same hand. */
export function nextMark(mark: string): string {
  return `${handOf(mark)}.${countOf(mark) + 1}`;
}

export const handOf = (mark: string): string => mark.slice(0, mark.lastIndexOf("."));
const countOf = (mark: string): number => Number(mark.slice(mark.lastIndexOf(".") + 1));

const withMark = (marks: readonly string[], mark: string): string[] =>
  [...marks.filter((one) => handOf(one) !== handOf(mark)), mark].slice(-HANDS_MAX);

/** The mark of a state: the last that it names. "" for a record that nobody has written since there are marks. */
export function markOf(state: CharacterRecord | null): string {
  return state?._writes?.at(-1) ?? "";
}

/** Whether a record holds the edits of a state. */
export function holds(c: CharacterRecord, state: CharacterRecord): boolean {
  const mark = markOf(state);
  return !!mark && !!c._writes?.some((one) => handOf(one) === handOf(mark) && countOf(one) >= countOf(mark));
}

/** Whether a record holds every edit of a chain. */
export function holdsAll(c: CharacterRecord, { base, sent }: Chain): boolean {
  let from = base;
  return sent.every(({ data }) => {
    const isIn = holds(c, data) || (!!from && !isEdited(from, data));
    from = data;
    return isIn;
  });
}

/** A record as the next link of its chain. It shares everything but its marks with that record: copy it to keep it. */
export function asLink({ base, sent }: Chain, record: CharacterRecord, mark: string): CharacterRecord {
  const before = sent.at(-1)?.data ?? base;
  return { ...record, _rev: base?._rev, _writes: withMark(before?._writes ?? [], mark) };
}

/**
 * Whether a state can no longer arrive and need not be told from the one after it, whose mark is `next`. A hand's mark
 * stands for all that it did before, but for nothing that another hand did.
 */
export function isOver({ data, on }: Link, next: string, revision: number): boolean {
  return on !== null && on < revision && handOf(markOf(data)) === handOf(next);
}

// ---------------------------------------------------------------- onto a newer record

/**
 * Puts the links that `fresh` does not hold onto a copy of it. Answers that copy, and the links as they are on it. `note`
 * takes what the merge has to tell the player.
 */
export function carry(
  { base, sent }: Chain,
  fresh: CharacterRecord,
  note?: (text: string) => void,
): { record: CharacterRecord; sent: Link[] } {
  const record = copyOf(fresh);
  const left: Link[] = [];
  let from = base ?? fresh;
  for (const [i, { data, on }] of sent.entries()) {
    if (!holds(fresh, data)) {
      if (isOver({ data, on }, markOf(sent[i + 1]?.data ?? null), revisionOf(fresh))) continue; // its edits go with the next
      // A state that says nothing new still has to be known, after others: its mark stands for theirs as well.
      if (mergeEdits(from, data, record, note).length || left.length)
        left.push({ on, data: copyOf(asLink({ base: fresh, sent: left }, record, markOf(data))) });
    }
    from = data;
  }
  return { record, sent: left };
}
