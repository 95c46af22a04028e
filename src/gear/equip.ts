// What wearing and wielding a Pack entry changes on the sheet: armour, shield and attack rows. Pure: everything works on the
// record it is given, and the caller reports the edit.

import { ARMORS } from "../catalogue/data/armor";
import type { Edition, ItemRow } from "../catalogue/rows";
import type { CharacterRecord, InventoryEntry, ItemSnapshot } from "../character/types";
import { asText } from "../core/read";
import { entryKey } from "../rules/tables/carrying";
import { isWeapon } from "../rules/tables/items";
import { weaponFromItem } from "./weaponrow";

/** The armour that a character's `armor` can name, besides "none" and the Unarmored Defenses. */
export type ArmorId =
  | "padded"
  | "leather"
  | "studded"
  | "hide"
  | "chainshirt"
  | "scale"
  | "breastplate"
  | "halfplate"
  | "ring"
  | "chainmail"
  | "splint"
  | "plate";

interface Suit {
  id: ArmorId;
  name: string; // as `plainName` leaves it
}

const SUITS: readonly Suit[] = ARMORS.filter(({ id, base }) => base && id !== "none").map(({ id, name }) => ({
  id: id as ArmorId,
  name: name.toLowerCase(),
}));
/** "half plate" is looked for before "plate". */
const LONGEST_FIRST = SUITS.toSorted((a, b) => b.name.length - a.name.length);

const isSuit = (id: string | null): id is ArmorId => SUITS.some((suit) => suit.id === id);

/** An armour's name without its bonus and the word "armor": "+1 Plate Armor" is "plate". */
function plainName(name: unknown): string {
  const bare = asText(name)
    .toLowerCase()
    .replace(/[+-]\d+|\barmou?r\b/g, " ");
  return bare.replace(/\s+/g, " ").trim();
}

const isArmorType = (it: Pick<ItemSnapshot, "type">): boolean => /armou?r/i.test(it.type ?? "");

/** Which armour an entry is, by its type and name; "shield" for a shield; null for neither, and for armour of no known kind. */
export function armorIdOf(e: Pick<InventoryEntry, "name" | "item">): ArmorId | "shield" | null {
  const item: ItemSnapshot = e.item ?? {};
  const name = plainName(e.name || item.name);
  if (/^shield$/i.test(item.type ?? "") || name === "shield") return "shield";
  if (!isArmorType(item)) return null;
  const base = plainName(item.base_item);
  const named = SUITS.find((suit) => suit.name === name) ?? SUITS.find((suit) => suit.name === base);
  const words = ` ${name} | ${base} `;
  return (named ?? LONGEST_FIRST.find((suit) => words.includes(` ${suit.name} `)))?.id ?? null;
}

/**
 * Lets armour and shield follow an entry whose `equipped` has just changed. One suit and one shield are worn at a time; an
 * Unarmored Defense comes back when the armour comes off. Answers a sentence when the player must choose the armour, else
 * "".
 */
export function applyArmorEquip(c: CharacterRecord, e: InventoryEntry): string {
  const id = armorIdOf(e);
  if (!id) {
    if (!e.equipped || !isArmorType(e.item)) return "";
    return `${e.name} is on, but its armour type is not known - pick the armour on the Sheet tab`;
  }
  const isShield = id === "shield";
  if (e.equipped) {
    delete e.inside; // what is worn lies in no bag
    for (const other of c.inventory) {
      if (other === e || !other.equipped) continue;
      const worn = armorIdOf(other);
      if (isShield ? worn === "shield" : isSuit(worn)) other.equipped = false;
    }
  }
  if (isShield) {
    c.shield = c.inventory.some((one) => one.equipped && armorIdOf(one) === "shield");
  } else if (e.equipped) {
    const before = c.armor || "none";
    if (!isSuit(before)) c._armorBefore = before;
    c.armor = id;
  } else if (c.armor === id) {
    c.armor = c._armorBefore || "none";
    delete c._armorBefore;
  }
  return "";
}

/** Puts an entry into a container, or with null out of it. Armour that is worn comes off for that: true when it did. */
export function putInside(c: CharacterRecord, e: InventoryEntry, box: InventoryEntry | null): boolean {
  if (box) e.inside = entryKey(box);
  else delete e.inside;
  if (!box || !e.equipped || !armorIdOf(e)) return false;
  e.equipped = false;
  applyArmorEquip(c, e);
  return true;
}

/** Whether an item gives an attack row. */
export function isPackWeapon(it: ItemSnapshot): boolean {
  return isWeapon(it) && !!(it.dmg1 || it.weapon_category); // not ammunition, nor "+1 Weapon" in general
}

/**
 * Adds or removes the attack row of an entry whose `equipped` has just changed, never a row that the player added. Answers
 * what to tell, else "".
 */
export function applyWeaponEquip(c: CharacterRecord, e: InventoryEntry): string {
  if (!isPackWeapon(e.item)) return "";
  c.weapons ??= [];
  const name = e.name || e.item.name || "";
  const isNamed = (one: { name: string }) => one.name?.toLowerCase() === name.toLowerCase();
  if (e.equipped) {
    if (c.weapons.some(isNamed)) return "";
    c.weapons.push({ ...weaponFromItem(e.item), name, fromPack: true });
    return `${name} is on the Attacks card`;
  }
  if (c.inventory.some((other) => other !== e && other.equipped && isNamed(other))) return "";
  const at = c.weapons.findIndex((row) => row.fromPack && isNamed(row));
  if (at >= 0) c.weapons.splice(at, 1);
  return "";
}

/**
 * Takes off what the sheet does not wear, and a second suit or shield: after its armour was changed there, and in records
 * that do not agree with themselves. Answers those entries, to undo it.
 */
export function syncArmorToSheet(c: CharacterRecord): InventoryEntry[] {
  const worn = new Set<string>();
  const off = c.inventory.filter((e) => {
    const id = e.equipped ? armorIdOf(e) : null;
    if (!id) return false;
    const isOff = worn.has(id) || (id === "shield" ? !c.shield : id !== c.armor);
    if (!isOff) worn.add(id);
    return isOff;
  });
  for (const e of off) e.equipped = false;
  return off;
}

/** The plain row of an armour or a shield, of the printing preferred; null for none. */
export function catalogueArmor(items: readonly ItemRow[], id: ArmorId | "shield", ed: Edition): ItemRow | null {
  const suit = SUITS.find((one) => one.id === id);
  const plain = items.filter(
    (row) =>
      !row.magic &&
      !row.generic_variant &&
      !row.ua &&
      armorIdOf({ name: row.name, item: row }) === id &&
      (!suit || plainName(row.name) === suit.name),
  );
  return plain.find((row) => (row.edition || "classic") === ed) ?? plain[0] ?? null;
}
