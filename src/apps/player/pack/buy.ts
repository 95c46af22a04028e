// Getting things: from the item list or the sheet, free or paid from the purse. Nobody pays for what does not arrive.

import { loadItems } from "../../../catalogue/data";
import type { ItemRow } from "../../../catalogue/rows";
import type { InventoryEntry, ItemSnapshot } from "../../../character/types";
import { toCp } from "../../../core/coins";
import { check } from "../../../core/fields";
import { type ArmorId, applyArmorEquip, armorIdOf, catalogueArmor } from "../../../gear/equip";
import { addEntry, ensure, hasRoom, PACK_MAX } from "../../../gear/inventory";
import { fmtGp, payGp } from "../../../gear/purse";
import { entryKey } from "../../../rules/tables/carrying";
import { snapshot } from "../../../rules/tables/items";
import { char } from "../app/app";
import { markDirty } from "../app/save";
import { toast } from "../app/sheets";
import { forSameCharacter } from "../rolls/report";

/** An item's price in gold; null for none. */
export function priceOf(item: ItemRow | ItemSnapshot): number | null {
  const { value_gp, value } = item as { value_gp?: unknown; value?: unknown }; // older rows say "value"
  return [value_gp, value].find((price) => typeof price === "number") ?? null;
}

/** The price in words, "" for a free item. */
export function priceWords(item: ItemRow | ItemSnapshot): string {
  const price = priceOf(item) ?? 0;
  return price > 0 ? fmtGp(price) : "";
}

// ---------------------------------------------------------------- the buy switch

const switched = new Map<string, boolean>(); // by character id

/**
 * Whether the open character pays for what it adds. Kept for each character while the page lives; at first on only for an
 * unfinished build that took gold in place of its equipment.
 */
export function payMode(): boolean {
  const { id = "", startGear, build } = char ?? {};
  const tookGold = !!startGear && startGear.gp > 0 && (startGear.boughtWithGold || !startGear.items?.length);
  return switched.get(id) ?? (tookGold && !build?.done);
}

/** The switch, wherever things can be added. `onChange` runs after a change. */
export function payToggle(onChange?: () => void): HTMLElement {
  return check(`Pay from my purse (${purseWorth()})`, payMode(), (isOn) => {
    switched.set(char?.id ?? "", isOn);
    onChange?.();
  });
}

const purseWorth = (): string => fmtGp(toCp(char?.coins) / 100);

// ---------------------------------------------------------------- buying

/**
 * Buys or takes one of a row: the new entry, "full" for a Pack without room, or null when the purse refused; it says why. With
 * `isWorn` it is equipped. All of it is one edit, so that nothing can keep the payment without the thing.
 */
export function acquire(row: ItemRow, isWorn = false): InventoryEntry | "full" | null {
  if (!char) return null;
  const { name } = row;
  const seed = { name, item: snapshot(row) };
  if (!hasRoom(char, [seed])) {
    tellFull();
    return "full";
  }
  const price = payMode() ? Math.max(0, priceOf(row) ?? 0) : 0;
  if (price && !payGp(char, price)) {
    toast(
      `${name} costs ${fmtGp(price)} and your purse holds ${purseWorth()}. Turn off "Pay from my purse" to add it without paying.`,
      "bad",
    );
    return null;
  }
  const entry = addEntry(char, seed, 1, price ? "bought" : "");
  if (entry && isWorn) {
    entry.equipped = true;
    applyArmorEquip(char, entry);
  }
  markDirty();
  if (price) toast(`Paid ${fmtGp(price)} for ${name}.`);
  return entry;
}

/** Says that nothing new fits into the Pack. */
export function tellFull(): void {
  toast(`pack is full (${PACK_MAX} entries)`);
}

/**
 * Wears the armour or "shield" that was chosen on the sheet: from the Pack, else bought or added. False only when the purse
 * refused. True also for what is no armour or in no list, where the sheet's choice stands alone, and once another character
 * is open.
 */
export async function packArmor(id: string): Promise<boolean> {
  if (!char || !id || id === "none" || id.startsWith("ud-")) return true;
  const own = ensure(char).inventory.find((e) => !e.custom && armorIdOf(e) === id);
  if (own) {
    if (!own.equipped) equip(own);
    return true;
  }
  const items = await forSameCharacter(loadItems());
  const row = items && char && catalogueArmor(items, id as ArmorId | "shield", char.edition);
  const isStillWorn = id === "shield" ? char?.shield : char?.armor === id; // the player may have chosen again meanwhile
  if (!row || !isStillWorn) return true;
  return acquire(row, true) !== null;
}

function equip(e: InventoryEntry): void {
  if (!char) return;
  e.equipped = true;
  applyArmorEquip(char, e);
  markDirty();
}

/**
 * Wields a weapon of the item list: from the Pack, else bought or added. False when the purse refused; its attack row is the
 * caller's.
 */
export function packWeapon(it: ItemRow): boolean {
  if (!char || !it?.name) return true;
  const own = ensure(char).inventory.find((e) => entryKey(e) === entryKey(it));
  if (!own) return acquire(it, true) !== null;
  if (!own.equipped) equip(own);
  return true;
}
