// Taking things out of the open character's Pack, with a few seconds in which a mis-tap can be undone.
import { attunementCap } from "../../../character/charmodel";
import { QUANTITY_MAX } from "../../../character/gear";
import type { CharacterRecord, InventoryEntry } from "../../../character/types";
import { applyArmorEquip, applyWeaponEquip } from "../../../gear/equip";
import { attunedCount, ensure, removeEntry } from "../../../gear/inventory";
import { stackKey } from "../../../gear/stack";
import { char } from "../app/app";
import { markDirty } from "../app/save";
import { toast } from "../app/sheets";
import { hideUndoBar, showUndoBar } from "./undobar";

/** How long an Undo is offered, ms. */
const UNDO_MS = 8000;

/** What can be undone: the last removal alone. */
interface Removal {
  entry: InventoryEntry; // the very object, which still has its note and its charges
  at: number; // its place in the Pack
  was: Pick<InventoryEntry, "equipped" | "attuned"> | null; // null: one of a stack was used
  who: CharacterRecord;
}

let last: Removal | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

function offer(removal: Removal, label: string): void {
  last = removal;
  showUndoBar(label, undoRemoval);
  clearTimeout(timer);
  timer = setTimeout(forget, UNDO_MS);
}

function forget(): void {
  last = null;
  clearTimeout(timer);
  hideUndoBar();
}

/** Takes an entry out of the open character's Pack and offers to undo it, under `label`. False when it is not there. */
export function removeWithUndo(e: InventoryEntry, label = `removed ${e.name}`): boolean {
  if (!char) return false;
  const [at, was] = [char.inventory.indexOf(e), { equipped: e.equipped, attuned: e.attuned }];
  if (!removeEntry(char, e)) return false;
  e.attuned = false;
  markDirty();
  offer({ entry: e, at, was, who: char }, label);
  return true;
}

/** Uses up one of an entry, and offers to undo that. False when it is not there. */
export function takeOne(e: InventoryEntry): boolean {
  if (e.qty <= 1) return removeWithUndo(e, `used the last ${e.name}`);
  const at = char?.inventory.indexOf(e) ?? -1;
  if (!char || at < 0) return false;
  e.qty -= 1;
  markDirty();
  offer({ entry: e, at, was: null, who: char }, `used one ${e.name} (${e.qty} left)`);
  return true;
}

/** Brings back what was taken out last. Nothing once the time has run out or another character is open. */
export function undoRemoval(): void {
  const removal = last;
  forget();
  if (!removal || !char || removal.who !== char) return;
  const { entry, was } = removal;
  ensure(char);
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
