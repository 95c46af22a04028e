import { expect, test } from "vitest";
import {
  gp,
  itemLine,
  kindWord,
  monsterLegendary,
  rarityOf,
  sourceLabel,
  sourceYear,
  spellLevelLine,
} from "./vocabulary";

test("prices are told in the coin that fits", () => {
  expect([1500, 2.5, 1, 0.5, 0.05, 0, -1, "5", null].map(gp)).toEqual([
    "1,500 gp",
    "2.5 gp",
    "1 gp",
    "5 sp",
    "5 cp",
    "",
    "",
    "",
    "",
  ]);
});

test("the lines say what a thing is", () => {
  const spells = [{ level: 0, school: "Evocation" }, { level: 0 }, { level: 3, school: "Evocation" }, { level: 3 }];
  expect(spells.map(spellLevelLine)).toEqual(["Evocation cantrip", "Cantrip", "Level 3 Evocation", "Level 3"]);
  const items = [
    { rarity: "Rare", tags: ["wondrous"], attunement: true, attunement_note: "by a wizard" },
    { magic: true, type: "Wand", attunement: true },
    { rarity: "uncommon" },
    { type: "Melee Weapon", weapon_category: "simple" },
    { type: "Adventuring Gear" },
    {},
  ];
  expect(items.map(itemLine)).toEqual([
    "Rare wondrous item, requires attunement by a wizard",
    "Wand, rarity varies, requires attunement",
    "Uncommon magic item",
    "Simple melee weapon",
    "Adventuring Gear",
    "Item",
  ]);
  expect([rarityOf({ rarity: "constructor" }), rarityOf({ rarity: 3, magic: true })]).toEqual(["none", "varies"]);
  expect(
    [{ legendary_uses: { n: 3 } }, { attacks: [{ name: "legendary : Bite" }] }, { attacks: [{ name: "Bite" }] }].map(
      monsterLegendary,
    ),
  ).toEqual([true, true, false]);
  expect([kindWord("rule", 2), kindWord("rule", 1), kindWord("toString", 1)]).toEqual([
    "Rules glossary",
    "Rule",
    "toString",
  ]);
  expect([sourceLabel("SRD52"), sourceYear("SRD51"), sourceLabel("valueOf"), sourceYear(null)]).toEqual([
    "SRD 5.2.1",
    "2014",
    "SRD",
    "",
  ]);
});
