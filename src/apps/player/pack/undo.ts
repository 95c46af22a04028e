// Taking things out of the open character's Pack, with a few seconds in which a mis-tap can be undone.
import { attunementCap } from "../../../character/charmodel";
import { QUANTITY_MAX } from "../../../character/gear";
import type { CharacterRecord, InventoryEntry } from "../../../character/types";
import { piecesOf } from "../../../gear/bundle";
import { applyArmorEquip, applyWeaponEquip } from "../../../gear/equip";
import { attunedCount, dropStartingEntries, ensure, putEntry, removeEntry } from "../../../gear/inventory";
import { stackKey } from "../../../gear/stack";
import { char } from "../app/app";
import { markDirty } from "../app/save";
import { toast } from "../app/sheets";
import { showUndoBar } from "./undobar";

/** What can be undone: the last removal alone. */
interface Removal {
  entry: InventoryEntry; // the very object, which still has its note and its charges
  at: number; // its place in the Pack
  was: Pick<InventoryEntry, "equipped" | "attuned"> | null; // null: one of a stack was used
  who: CharacterRecord;
  opened?: { name: string; left: number }; // it was a bundle, and this is what lies loose of it
}

let last: Removal | null = null;

function offer(removal: Removal, label: string): void {
  last = removal;
  showUndoBar(label, undoRemoval);
}

/** Takes an entry out of the open character's Pack and offers to undo it, under `label`. False when it is not there. */
export function removeWithUndo(e: InventoryEntry, label = `removed ${e.name}`, opened?: Removal["opened"]): boolean {
  if (!char) return false;
  const [at, was] = [char.inventory.indexOf(e), { equipped: e.equipped, attuned: e.attuned }];
  if (!removeEntry(char, e)) return false;
  e.attuned = false;
  markDirty();
  offer({ entry: e, at, was, who: char, opened }, label);
  return true;
}

/** Uses up one of an entry, and offers to undo that. The first of a bundle opens it. False when it is not there. */
export function takeOne(e: InventoryEntry): boolean {
  const pieces = piecesOf(e);
  if (!pieces) return takeAway(e);
  const { name, count } = pieces;
  const c = char;
  const { inside } = e;
  const opened = { name, left: count - 1 };
  if (!c || !takeAway(e, `used one ${name} (${opened.left} left)`, opened)) return false;
  const isNew = !c.inventory.some((other) => stackKey(other) === stackKey(pieces));
  const loose = putEntry(c, pieces, opened.left);
  if (inside && isNew) loose.inside = inside;
  markDirty();
  return true;
}

function takeAway(e: InventoryEntry, label?: string, opened?: Removal["opened"]): boolean {
  if (e.qty <= 1) return removeWithUndo(e, label ?? `used the last ${e.name}`, opened);
  const at = char?.inventory.indexOf(e) ?? -1;
  if (!char || at < 0) return false;
  e.qty -= 1;
  markDirty();
  offer({ entry: e, at, was: null, who: char, opened }, label ?? `used one ${e.name} (${e.qty} left)`);
  return true;
}

/** Brings back what was taken out last, once. Nothing when another character is open. */
export function undoRemoval(): void {
  const removal = last;
  last = null;
  if (!removal || !char || removal.who !== char) return;
  const { entry, was, opened } = removal;
  ensure(char);
  if (opened) dropStartingEntries(char, [{ name: opened.name, qty: opened.left, custom: false }]);
  const told = was ? bringBack(char, removal, was) : bringBackOne(char, removal);
  markDirty();
  toast(`back in your pack: ${was ? "" : "one "}${entry.name}${told}`);
}

/** Where more of it has come meanwhile; what was typed by hand joins nothing. */
const arrivedSince = (c: CharacterRecord, entry: InventoryEntry): InventoryEntry | undefined =>
  entry.custom ? undefined : c.inventory.find((e) => stackKey(e) === stackKey(entry));

function bringBackOne(c: CharacterRecord, { entry, at }: Removal): string {
  const stack = c.inventory.includes(entry) ? entry : arrivedSince(c, entry);
  if (stack) stack.qty = Math.min(QUANTITY_MAX, stack.qty + 1);
  else c.inventory.splice(at, 0, Object.assign(entry, { qty: 1, equipped: false, attuned: false }));
  return "";
}

function bringBack(c: CharacterRecord, { entry, at }: Removal, was: NonNullable<Removal["was"]>): string {
  const stack = arrivedSince(c, entry);
  if (stack) {
    stack.qty = Math.min(QUANTITY_MAX, stack.qty + entry.qty);
    return "";
  }
  const isFree = attunedCount(c) < attunementCap(c);
  c.inventory.splice(at, 0, Object.assign(entry, { equipped: was.equipped, attuned: was.attuned && isFree }));
  if (was.equipped) {
    applyArmorEquip(c, entry);
    applyWeaponEquip(c, entry);
  }
  return was.attuned && !isFree ? " (attunement slots full - attune it again)" : "";
}
