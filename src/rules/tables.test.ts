import { expect, test } from "vitest";
import type { ClassRow } from "../catalogue/rows";
import type { InventoryEntry, ItemSnapshot } from "../character/types";
import * as t from "./tables";
import { itemBonuses, itemScoreSets } from "./tables/items";

const column = (label: string, ...values: (string | null)[]) => ({ label, values });
const cls = (row: Partial<ClassRow>): ClassRow => ({ name: "Test", ...row });

test("a class table's column is found in any case and held to its twenty levels", () => {
  const row = cls({
    table: { columns: [null!, column("Rages", "2", "3", ...Array(17).fill("6"), "Unlimited"), column("Die", "1d4")] },
  });
  expect([0, 1, 2, 19, 20, 25].map((level) => t.tableCol(row, "rages", level))).toEqual([
    "2",
    "2",
    "3",
    "6",
    "Unlimited",
    "Unlimited",
  ]);
  expect([1, 20].map((level) => t.tableNum(row, "Rages", level))).toEqual([2, null]);
  expect(t.tableNum(row, "Die", 1)).toBe(1);
  expect(t.tableNum(row, "Ki", 1)).toBe(null);
  const dice = { type: "dice" as const, toRoll: [{ number: 3, faces: 6 }] };
  expect(
    ["3rd", "+2", "-1", 4, dice].map((v) =>
      t.tableNum(cls({ table: { columns: [{ label: "x", values: [v] }] } }), "x", 1),
    ),
  ).toEqual([3, 2, -1, 4, 3]);
});

test("small readings of a class row", () => {
  expect(["d12", "1d6", null, "", "x"].map(t.dieFaces)).toEqual([12, 6, 8, 8, 8]);
  const sub = (...levels: number[]) => ({ name: "S", features: levels.map((level) => ({ name: "F", level })) });
  expect(t.subclassLevel(cls({ subclasses: [sub(6, 2), sub(3)] }))).toBe(2);
  expect([t.subclassLevel(cls({ subclasses: [sub()] })), t.subclassLevel(null)]).toEqual([3, 3]);
  const asi = [19, 4, 4, 8].map((level) => ({ name: level === 19 ? "Epic Boon" : "Ability Score Improvement", level }));
  expect(t.asiLevels(cls({ features: asi }))).toEqual([4, 8, 19]);
  expect([0, 1, 3, 20].map(t.spellbookSize)).toEqual([6, 6, 10, 44]);
  expect([t.maxSpellLevel([0, 0, 2]), t.maxSpellLevel([4, null]), t.maxSpellLevel([0, 0])]).toEqual([3, 1, 0]);
  expect(
    [cls({ name: "Wizard" }), cls({ features: [{ name: "Your Spellbook" }] }), cls({})].map(t.usesSpellbook),
  ).toEqual([true, true, false]);
  expect(t.thirdCantrips(true)).toEqual([0, 0, 3, 3, 3, 3, 3, 3, 3, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4]);
});

test("levels in a class go by the resolved row's name", () => {
  const entry = (name: string, level: number, found = true) => ({ name, level, def: found ? cls({ name }) : null });
  const s = { classEntries: [entry("Fighter", 3), entry("Wizard", 2), entry("Rogue", 4, false)] } as never;
  expect(["wizard", " Wizard ", "Rogue", "constructor"].map((name) => t.classLevel(s, name))).toEqual([2, 2, 0, 0]);
});

test("species and their subraces", () => {
  const race = (...subs: [name: string, source?: string][]) => ({
    name: "Elf",
    source: "A",
    subraces: subs.map(([name, source]) => ({ name, source })),
  });
  expect(t.subraceRequired(race(["High Elf", "A"], ["Variant Elf", "A"]))).toBe(true);
  expect(t.subraceRequired(race(["Homebrew"]))).toBe(true);
  expect(t.subraceRequired(race(["Variant Elf", "A"], ["Sea Elf", "B"]))).toBe(false);
  expect(t.subraceRequired({ name: "Human" })).toBe(false);
  expect(t.raceTitle({ name: "Elf" }, { name: "High Elf" })).toBe("High Elf");
  expect(t.raceTitle({ name: "Dragonborn" }, { name: "Gold" })).toBe("Gold Dragonborn");
  expect(t.raceTitle({ name: "Elf" }, null)).toBe("Elf");
});

test("a background's feature is one line of its text", () => {
  const text = "Skills: two.\n Feature: Shelter of the Faithful. As an acolyte, you may ask. And more.\nThe end.";
  expect(t.backgroundFeature({ name: "Acolyte", text })).toEqual({
    name: "Shelter of the Faithful",
    text: "As an acolyte, you may ask. And more.",
  });
  expect(t.backgroundFeature({ name: "Sage", text: "Ability Scores: all." })).toBe(null);
});

test("Resilient is wasted on a save that the first class gives", () => {
  const s = { saveClass: cls({ saves: ["CON", "WIS"] }) };
  expect(t.resilientRedundant(s, " resilient", ["str", "con"])).toEqual(["con"]);
  expect(t.resilientRedundant(s, "Tough", ["con"])).toEqual([]);
});

test("feature texts", () => {
  expect(t.splitFeatureText("3rd-level Champion feature\n\nYour strikes.\nMore.")).toEqual({
    meta: "3rd-level Champion feature",
    body: "Your strikes.\nMore.",
  });
  for (const whole of ["3rd-level Champion feature", "A 3rd-level feature\nx", "3rd-level spells\nx"])
    expect(t.splitFeatureText(whole)).toEqual({ meta: "", body: whole });
  expect(t.STYLE_OPTION.exec("Great Weapon Fighting. When you")?.[1]).toBe("Great Weapon Fighting");
  expect(t.STYLE_OPTION.test("At 10th level, you")).toBe(false);
  expect(
    ["Additional Fighting Style", "Fighting Styles", "fighting style"].map((n) => t.STYLE_FEATURE_NAME.test(n)),
  ).toEqual([true, false, true]);
  expect(t.styleSourceLabel({ from: "Champion" })).toBe("Champion fighting style");
  expect(t.styleSourceLabel({ from: "feat" })).toBe("Fighting Style feat");
  expect(t.damageTypesIn("Poison, then psychic; poisonous Poison")).toEqual(["poison", "psychic"]);
});

test("containers are known by their own names", () => {
  const kind = (name: string) => [t.isContainer({ name }), t.isWeightless({ name })];
  for (const name of ["Component Pouch", "Backpack", "Map or Scroll Case", "Quiver", "Boxes"])
    expect(kind(name), name).toEqual([true, false]);
  for (const name of ["Bag of Holding", "Handy Haversack", "Portable Hole"])
    expect(kind(name), name).toEqual([true, true]);
  for (const name of ["Bag of Tricks", "Bag of Beans", "Grandfather's Kit", "Baggage", ""])
    expect(kind(name), name).toEqual([false, false]);
  const cap = (size: string, ...names: string[]) =>
    t.carryCapMul({ size, features: names.map((name) => ({ name })) } as never);
  expect([cap("Tiny"), cap("Small"), cap("Large"), cap(""), cap("Gargantuan", "Powerful Build")]).toEqual([
    0.5, 1, 2, 1, 16,
  ]);
});

// ---------------------------------------------------------------- items

const entry = (name: string, item: ItemSnapshot | null, use: Partial<InventoryEntry> = {}): InventoryEntry =>
  ({ name, qty: 1, equipped: true, attuned: false, note: "", item, ...use }) as InventoryEntry;
const does = (name: string, type: string | null, text: string, more: ItemSnapshot = {}) => {
  const { parts, setScore, ...numbers } = t.itemEffect(entry(name, { type, text, ...more }));
  return [Object.fromEntries(Object.entries(numbers).filter(([, n]) => n)), ...parts];
};

test("what an item's text does to a sheet", () => {
  const cases: [got: unknown, want: unknown][] = [
    [does("+1 Chain Mail", "Heavy Armor", "You have a +1 bonus to AC while wearing this armor."), [{ ac: 1 }, "+1 AC"]],
    [does("+1 Shield", "Shield", "you have a +1 bonus to Armor Class, in addition to"), [{ ac: 1 }, "+1 AC"]],
    [does("Plate Armor +2", "Heavy Armor", ""), [{ ac: 2 }, "+2 AC"]],
    [does("Arrow-Catching Shield", "Shield", "you gain a +2 bonus to AC against ranged attack rolls"), [{}]],
    [does("+1 Armor", null, "You have a +1 bonus to AC."), [{}]],
    [does("+1 Longsword", "Melee Weapon", "+1 bonus to Armor Class and saving throws"), [{}]],
    [
      does("Luck Blade", "Melee Weapon", "You also have a +1 bonus to saving throws."),
      [{ saves: 1 }, "+1 saving throws"],
    ],
    [does("Ioun Stone", "Wondrous Item", "You have a +1 bonus to AC."), [{ ac: 1 }, "+1 AC"]],
    [
      does(
        "Ring of Protection",
        "Ring",
        "a +1 bonus to Armor Class and saving throws. Also +1 bonus to saving throws.",
      ),
      [{ ac: 1, saves: 1 }, "+1 AC and saving throws"],
    ],
    [
      does("Bracers", "Wondrous", "a +2 bonus to AC if you are wearing no armor and using no Shield"),
      [{ acNoArmor: 2 }, "+2 AC with no armor or shield"],
    ],
    [
      does("Luckstone", "Wondrous", "a +1 bonus to ability checks and saving throws"),
      [{ checks: 1, saves: 1 }, "+1 ability checks and saving throws"],
    ],
    [does("Cloak", "Wondrous", "a +1 bonus to all saving throws"), [{ saves: 1 }, "+1 saving throws"]],
    [does("Wand", "Wand", "you gain a +1 bonus to spell attack rolls."), [{ spellAtk: 1 }, "+1 spell attack"]],
    [
      does("Rod", "Rod", "a +2 bonus to spell attack rolls and to the saving throw DCs of your warlock spells"),
      [{ spellAtk: 2, spellDc: 2 }, "+2 spell attack and spell save DC"],
    ],
    [does("Belt", "Wondrous", "your Strength score changes to 35"), [{}, "Strength 35 (when yours is lower)"]],
    [does("Potion of Giant Strength", "Potion", "your Strength score becomes 21"), [{}]],
  ];
  for (const [got, want] of cases) expect(got).toEqual(want);
  expect(t.itemEffect(null).parts).toEqual([]);
  expect(t.itemEffect(entry("Relic", { text: {} as never })).parts).toEqual([]);
  const ring = { type: "Ring", text: "+1 bonus to AC and saving throws", attunement: "by a spellcaster" };
  expect(t.itemEffectText(entry("Ring", ring))).toBe("+1 AC and saving throws while attuned");
  ring.text = "+2 bonus to AC and saving throws";
  expect(t.itemEffectText(entry("Ring", ring))).toBe("+2 AC and saving throws while attuned");
});

test("only items in use count, and armour only while it is worn", () => {
  const bonus = { text: "+1 bonus to AC and saving throws" };
  const armor = { type: "Shield", text: "+2 bonus to AC", attunement: true };
  const ac = (item: ItemSnapshot, equipped: boolean, attuned: boolean) =>
    itemBonuses({ inventory: [entry("x", item, { equipped, attuned }), entry("torch", null)] }).ac;
  expect([ac(bonus, true, false), ac(bonus, false, true)]).toEqual([1, 0]);
  expect([ac({ ...bonus, attunement: true }, true, false), ac({ ...bonus, attunement: true }, false, true)]).toEqual([
    0, 1,
  ]);
  expect([ac(armor, true, false), ac(armor, false, true), ac(armor, true, true)]).toEqual([0, 0, 2]);
  const belt = (name: string, n: number) => entry(name, { text: `Your Strength score is ${n}` });
  const two = [belt("Ogre", 19), belt("Giant", 21)];
  for (const inventory of [two, two.toReversed()])
    expect(itemScoreSets({ inventory })).toEqual({ str: { score: 21, from: "Giant" } });
  expect([itemBonuses(null).ac, itemScoreSets(null)]).toEqual([0, {}]);
});

test("healing and recharging", () => {
  expect(t.itemHealDice({ text: "You regain 2d4 + 2 Hit Points when" })).toBe("2d4+2");
  expect(t.itemHealDice({ text: "You regain 10 hit points" })).toBe("");
  const charges = (text: string) => t.itemRechargeDice({ text });
  expect(charges("regains 1d6 + 1 expended charges daily at dawn")).toBe("1d6+1");
  expect(charges("regains 3 charges")).toBe("3");
  expect(charges("regains all expended charges")).toBe("all");
  expect(charges("It hums.")).toBe("");
});
