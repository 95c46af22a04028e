import { expect, test } from "vitest";
import type { ItemRow, KitEntry } from "../../../../catalogue/rows";
import { blankCharacter } from "../../../../character/record";
import { chooseOptions, type GearSource, type StartPicks, settleItems } from "../startkit";
import { dropStartGear, grantPackage, startGearStale } from "./package";

const item = (name: string, type: string, more: Partial<ItemRow> = {}): ItemRow => ({
  name,
  type,
  source: "SRD51",
  edition: "classic",
  ...more,
});

const ITEMS: ItemRow[] = [
  item("Chain Mail", "Heavy Armor"),
  item("Leather Armor", "Light Armor"),
  item("Shield", "Shield"),
  item("Longsword", "Melee Weapon", { weapon_category: "martial", dmg1: "1d8" }),
  item("Longsword", "Melee Weapon", { weapon_category: "martial", dmg1: "1d8", source: "SRD52", edition: "one" }),
  item("Musket", "Ranged Weapon", { weapon_category: "martial", dmg1: "1d12", properties: ["Reload"] }),
  item("Pistol", "Ranged Weapon", { weapon_category: "martial", properties: ["Loading"], tags: ["firearm"] }),
  item("Longsword +1", "Melee Weapon", { weapon_category: "martial", magic: true }),
  item("Longbow", "Ranged Weapon", { weapon_category: "martial", dmg1: "1d8" }),
  item("Arrows (20)", "Ammunition"),
  item("Playing Cards", "Gaming Set", { source: "PHB" }),
  item("Playing Card Set", "Gaming Set", { source: "SRD52", edition: "one" }),
  item("Gaming Set", "Gaming Set", { tags: ["group"] }),
];

const kit = (...groups: Record<string, KitEntry[]>[]) => groups.map((options) => ({ options }));

const FIGHTER: GearSource = {
  key: "cls",
  label: "Fighter",
  kit: {
    gold: "5d4*10",
    text: "Chain Mail, a quiver",
    groups: kit(
      { A: [{ item: "Chain Mail" }, { item: "Leather Armor" }], B: [{ gp: 75 }] },
      { _: [{ choose: "weaponMartial", qty: 2 }, { item: "Arrows (20)" }, { special: "letter from home", gp: 10 }] },
    ),
  },
};

const fighter = () => ({
  ...blankCharacter("Ilse"),
  edition: "classic" as const,
  cls: "Fighter",
  background: "Acolyte",
});

test("what may be chosen are plain things, each once, of the character's printing", () => {
  const namesOf = (code: string) => chooseOptions(ITEMS, code, "one").map(({ name, source }) => `${name} ${source}`);
  expect(namesOf("weaponMartial")).toEqual(["Longbow SRD51", "Longsword SRD52"]);
  expect(namesOf("setGaming")).toEqual(["Playing Card Set SRD52"]);
  expect(namesOf("anything else")).toEqual([]);
});

test("a package is granted, worn and handed back exactly", () => {
  const c = fighter();
  const picks: StartPicks = { "cls:1:_:0:1": "Longbow" };
  settleItems(ITEMS, [FIGHTER], picks, { toolProf: {}, char: c });
  expect(grantPackage(c, ITEMS, [FIGHTER], picks, null)).toEqual({ gp: 10, things: 7 });
  const worn = c.inventory.filter(({ equipped }) => equipped).map(({ name }) => name);
  expect([worn, c.armor, c.coins.gp]).toEqual([["Chain Mail", "Longbow"], "chainmail", 10]);
  expect(c.inventory.map(({ name }) => name)).toContain("Quiver");
  expect(c.startGear).toMatchObject({ summary: "the Fighter equipment, with 10 GP", boughtWithGold: false });
  expect(startGearStale(c)).toBe(false);
  c.background = "Sage";
  expect(startGearStale(c)).toBe(true);

  c.inventory.find(({ name }) => name === "Longbow")!.qty += 1; // another one, found since
  c.coins.gp = 4;
  expect([dropStartGear(c), dropStartGear(c)]).toEqual([true, false]);
  expect(c.inventory.map(({ name, qty }) => [name, qty])).toEqual([["Longbow", 1]]);
  expect([c.coins.gp, c.armor]).toEqual([0, "none"]);
});

test("gold stands in for a package, and without either there is no receipt", () => {
  const rich = fighter();
  expect(grantPackage(rich, ITEMS, [FIGHTER], { "cls:gold": true }, 120)).toEqual({ gp: 120, things: 0 });
  expect(rich.startGear).toMatchObject({ summary: "120 GP instead of the Fighter equipment", boughtWithGold: true });

  const unlucky = fighter();
  expect(grantPackage(unlucky, ITEMS, [FIGHTER], { "cls:gold": true }, null)).toEqual({ gp: 0, things: 0 });
  expect(unlucky.startGear).toBeUndefined();
});
