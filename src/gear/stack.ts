// When things are one stack, and what a stack becomes when more of them come. The Pack, its gifts and the merging of two
// screens' edits all go by this.
import { QUANTITY_MAX } from "../character/gear";
import type { InventoryEntry } from "../character/types";
import { asText } from "../core/read";

/** Characters of an entry's note. */
export const NOTE_MAX = 300;

/** Things of one key are the same, but for those typed by hand: several of them may share a name. */
export function stackKey(e: { name: string; custom?: boolean }): string {
  return `${e.custom === true ? "c:" : ""}${asText(e.name).trim().toLowerCase()}`;
}

/** A new note joined onto an old one, once, within its limit. */
export function joinNotes(old: string, note: string | null | undefined): string {
  const added = asText(note);
  const isKnown = !added || old.includes(added);
  return (isKnown ? old : [old, added].filter(Boolean).join(" · ")).slice(0, NOTE_MAX);
}

/** A stack with more of it: it keeps its name and its place, and its item learns what the newcomer's tells. */
export function stacked(stack: InventoryEntry, more: Partial<InventoryEntry>): InventoryEntry {
  return {
    ...more,
    ...stack,
    qty: Math.min(QUANTITY_MAX, stack.qty + (more.qty ?? 1)),
    equipped: stack.equipped || more.equipped === true,
    attuned: stack.attuned || more.attuned === true,
    note: joinNotes(asText(stack.note), more.note),
    item: { ...stack.item, ...more.item },
  };
}
