import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import type { ItemRow } from "../catalogue/rows";
import { blankCharacter } from "../character/record";
import type { CharacterRecord, InventoryEntry, ItemSnapshot } from "../character/types";
import { applyArmorEquip, applyWeaponEquip, armorIdOf, catalogueArmor, putInside, syncArmorToSheet } from "./equip";
import { addEntry } from "./inventory";

const HEAVY = { type: "Heavy Armor" };

test.each<[string, ItemSnapshot, string | null]>([
  ["Plate Armor +1", HEAVY, "plate"],
  ["Mithral Half Plate", HEAVY, "halfplate"],
  ["Glamoured Studded Leather", { type: "Light Armour" }, "studded"],
  ["Elven Chain", { type: "Medium Armor", base_item: "Chain Shirt" }, "chainshirt"],
  ["+1 Shield", {}, "shield"],
  ["Sentinel", { type: "Shield" }, "shield"],
  ["Leather", { type: "Adventuring Gear" }, null],
  ["Dragon Scale", HEAVY, null],
])("%s %j is worn as %s", (name, item, id) => {
  expect(armorIdOf({ name, item })).toBe(id);
});

const add = (c: CharacterRecord, name: string, item: ItemSnapshot) => addEntry(c, { name, item }, 1) as InventoryEntry;
const turn = (c: CharacterRecord, e: InventoryEntry, on: boolean) => {
  e.equipped = on;
  return applyArmorEquip(c, e) || applyWeaponEquip(c, e);
};

test("one suit is worn at a time, and an Unarmored Defense comes back when the last is off", () => {
  const c = Object.assign(blankCharacter("Ana"), { armor: "ud-monk" });
  const [mail, leather] = [add(c, "Chain Mail", HEAVY), add(c, "Leather Armor", { type: "Light Armor" })];
  turn(c, mail, true);
  expect(c.armor).toBe("chainmail");
  turn(c, leather, true);
  expect([c.armor, mail.equipped]).toEqual(["leather", false]);
  turn(c, leather, false);
  expect(c).toMatchObject({ armor: "ud-monk" });
  expect(c).not.toHaveProperty("_armorBefore");
  const odd = add(c, "Dragon Scale", HEAVY);
  expect(turn(c, odd, true)).toBe(
    "Dragon Scale is on, but its armour type is not known - pick the armour on the Sheet tab",
  );
});

test("worn armour lies in no bag", () => {
  const c = blankCharacter("Ana");
  const [bag, mail, rope] = [add(c, "Backpack", {}), add(c, "Chain Mail", HEAVY), add(c, "Rope", {})];
  turn(c, mail, true);
  expect([putInside(c, mail, bag), putInside(c, rope, bag)]).toEqual([true, false]);
  expect([c.armor, mail.equipped, mail.inside]).toEqual(["none", false, "backpack"]);
  turn(c, mail, true);
  expect([c.armor, mail.inside]).toEqual(["chainmail", undefined]);
});

test("a shield sets the sheet's, and what the sheet takes off is off in the Pack", () => {
  const c = blankCharacter("Ana");
  const [shield, other, mail] = [add(c, "Shield", {}), add(c, "+1 Shield", {}), add(c, "Chain Mail", HEAVY)];
  for (const e of [shield, other, mail]) turn(c, e, true);
  expect([c.shield, shield.equipped, other.equipped]).toEqual([true, false, true]);
  Object.assign(c, { shield: false, armor: "plate" });
  expect(syncArmorToSheet(c)).toEqual([other, mail]);
  expect([other.equipped, mail.equipped]).toEqual([false, false]);
});

test("a weapon brings its attack row and takes it away again, never one of the player's own", () => {
  const c = blankCharacter("Ana");
  const item = { name: "+1 Longsword", type: "Melee Weapon", weapon_category: "martial", dmg1: "1d8" } as const;
  const sword = add(c, "+1 Longsword", item);
  expect(turn(c, sword, true)).toBe("+1 Longsword is on the Attacks card");
  expect(c.weapons).toMatchObject([{ name: "+1 Longsword", atkBonus: 1, fromPack: true }]);
  const twin = addEntry(c, { name: "+1 longsword", item, custom: true }, 1) as InventoryEntry;
  expect(turn(c, twin, true)).toBe("");
  turn(c, sword, false);
  expect(c.weapons.length).toBe(1);
  turn(c, twin, false);
  expect(c.weapons).toEqual([]);
  c.weapons.push({ name: "+1 LONGSWORD" } as never);
  turn(c, sword, true);
  turn(c, sword, false);
  expect(c.weapons.length).toBe(1);
  expect(turn(c, add(c, "Arrow", { type: "Ammunition", dmg1: "1d4" }), true)).toBe("");
});

test("the shop has the plain suit of each printing", () => {
  const { items } = JSON.parse(readFileSync("data/items.json", "utf8")) as { items: ItemRow[] };
  const found = (id: Parameters<typeof catalogueArmor>[1], ed: "one" | "classic") => {
    const row = catalogueArmor(items, id, ed);
    return `${row?.name} ${row?.source}`;
  };
  expect([found("chainmail", "one"), found("plate", "classic"), found("shield", "one")]).toEqual([
    "Chain Mail SRD52",
    "Plate Armor SRD51",
    "Shield SRD52",
  ]);
  expect(catalogueArmor([], "plate", "one")).toBeNull();
});
