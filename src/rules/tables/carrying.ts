// What the character wears and carries, by names alone: the item data knows no containers.

import { armorMeta } from "../../catalogue/data";
import type { CharacterRecord, InventoryEntry } from "../../character/types";
import type { Sheet } from "../types";

/** Whether real armour is worn; an unarmoured defence is none. */
export function wearingArmor(ch: Pick<CharacterRecord, "armor">): boolean {
  const id = ch?.armor || "none";
  const meta = armorMeta(id);
  return id !== "none" && meta.id === id && !!meta.base; // an unknown id answers the row of no armour
}

/** An entry's name as equal entries share it, and as what lies inside a container names that: trimmed, in lower case. */
export function entryKey(e: Pick<InventoryEntry, "name">): string {
  return String(e?.name ?? "")
    .trim()
    .toLowerCase();
}

const CONTAINER =
  /\b(?:(?:backpack|bag|sack|chest|haversack|quiver|case|basket|satchel|coffer)s?|pouch(?:es)?|box(?:es)?|portable hole)\b/i;
const NO_CONTAINER = /\bbag of (?:tricks|beans)\b/i;
const WEIGHTLESS = /\b(?:bag of holding|handy haversack|portable hole)\b/i;

/** Whether things can be put into a Pack entry; its own name decides. */
export function isContainer(e: Pick<InventoryEntry, "name"> | null): boolean {
  const name = e?.name ?? "";
  return CONTAINER.test(name) && !NO_CONTAINER.test(name);
}

/** Whether what is inside weighs nothing. */
export function isWeightless(e: Pick<InventoryEntry, "name"> | null): boolean {
  return isContainer(e) && WEIGHTLESS.test(e?.name ?? "");
}

const SIZE_CARRIES: ReadonlyMap<string, number> = new Map([
  ["T", 0.5],
  ["L", 2],
  ["H", 4],
  ["G", 8],
]);

/** By how much size and build multiply what the character can carry. */
export function carryCapMul(s: Pick<Sheet, "size" | "features">): number {
  const bySize = SIZE_CARRIES.get((s?.size || "M").charAt(0).toUpperCase()) ?? 1;
  return s?.features?.some((f) => /powerful build/i.test(f.name)) ? bySize * 2 : bySize;
}
