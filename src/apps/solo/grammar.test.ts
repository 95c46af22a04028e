import { expect, test } from "vitest";
import { emptyAdventure } from "./format";
import {
  checkCheck,
  checkEffect,
  checkRequire,
  checkText,
  effectsText,
  monstersText,
  parseCheck,
  parseEffects,
  parseMonsters,
  parseRequires,
  requireAtoms,
  requiresText,
  requireWords,
} from "./grammar";

test.each([
  ["item +Key; FLAG -open ; gold 5;xp -3", [{ item: "+key" }, { flag: "-open" }, { gold: 5 }, { xp: -3 }]],
  ["hp -4 (cold); hp + 1d4 ; hp -0", [{ hp: -4, why: "cold" }, { hp: "+1d4" }, { hp: 0 }]],
  ["cond +sleepy", [{ cond: "+sleepy" }]],
])("effects: %s", (text, effects) => {
  expect(parseEffects(text)).toEqual({ effects, errors: [] });
  expect(parseEffects(effectsText(effects as never)).effects).toEqual(effects);
});

test("each effect that cannot be read is named, and the others count", () => {
  expect(parseEffects("gold much (luck); hp 1d6; gold 12345678; item key; dance; xp +1")).toEqual({
    effects: [{ xp: 1 }],
    errors: [
      '"gold much (luck)": gold takes a whole number',
      '"hp 1d6": hp takes +N, -N or dice like -1d6',
      '"gold 12345678": gold takes a whole number',
      '"item key": write item +name or item -name',
      '"dance" is not an effect (try "item +key", "gold +10", "hp -1d4")',
    ],
  });
});

test.each([
  ["item key", { item: "key" }],
  [
    "( item key OR flag bell ) & !flag open",
    { all: [{ any: [{ item: "key" }, { flag: "bell" }] }, { notFlag: "open" }] },
  ],
  ["skill sleight of hand -2", { skill: "Sleight of Hand", min: -2 }],
  ["ability Wisdom +2 & gold 0", { all: [{ ability: "wis", min: 2 }, { gold: 0 }] }],
  ["((!item key))", { notItem: "key" }],
])("requirement: %s", (text, req) => {
  expect(parseRequires(text)).toEqual({ req, error: null });
  expect(parseRequires(requiresText(req as never)).req).toEqual(req);
  expect(checkRequire(req)).toBeNull();
});

test.each([
  ["", null],
  ["key", 'cannot read "key" (try "item key", "!flag alarm", "gold 5")'],
  ["item a item b", '"item b": join requirements with & or "or"'],
  ["item a or item b & item c", 'mixing & and "or" needs parentheses'],
  ["item a &", "the requirement ends too soon"],
  ["(item a", 'a "(" is not closed'],
  ["item a)", 'a ")" has no "("'],
  ["& item a", '"&" is in the wrong place'],
  ["skill juggling 2", '"juggling" is not a skill'],
  ["ability luck 2", '"luck" is not an ability'],
  [`${"(item a & ".repeat(14)}item a${")".repeat(14)}`, "a requirement is nested too deeply"],
  ["(".repeat(1e5), "a requirement is nested too deeply"],
])("requirement refused: %.30s", (text, error) => {
  expect(parseRequires(text)).toEqual({ req: null, error });
});

test("an unmet requirement is told in words", () => {
  const adventure = emptyAdventure();
  adventure.items.key = { name: "brass key", text: "" };
  adventure.flags.bell = "the bell has rung";
  const { req } = parseRequires("(item key or flag bell or item constructor) & !flag bell & gold 5 & skill stealth 2");
  expect(requireWords(req!, adventure)).toBe(
    "Needs one of: the brass key, or Needs: the bell has rung, or the constructor; Not now: the bell has rung; Needs 5 gold; Needs Stealth +2",
  );
  expect(requireAtoms(req!)).toHaveLength(6);
});

test.each([
  ["Perception DC 12", { dc: 12, skill: "Perception" }, "Wisdom (Perception) DC 12"],
  ["Charisma (perception) dc12", { dc: 12, skill: "Perception", ability: "cha" }, "Charisma (Perception) DC 12"],
  ["dex saving throw DC 9", { dc: 9, save: "dex" }, "Dexterity save DC 9"],
  ["Strength DC 15", { dc: 15, ability: "str" }, "Strength DC 15"],
])("check: %s", (text, check, written) => {
  expect(parseCheck(text)).toEqual({ check, error: null });
  expect(checkText(check as never)).toBe(written);
  expect(parseCheck(written).check).toEqual(check);
});

test.each([
  ["DC 12", 'a check needs a DC: "Wisdom (Perception) DC 12"'],
  ["Luck (Perception) DC 12", '"Luck" is not an ability'],
  ["Wisdom (Luck) DC 12", '"Luck" is not a skill'],
  ["luck save DC 12", '"luck" is not an ability'],
  ["Luck DC 12", '"Luck" is not a skill, an ability or a save'],
])("check refused: %s", (text, error) => {
  expect(parseCheck(text)).toEqual({ check: null, error });
});

test("foes are named and counted", () => {
  const { monsters } = parseMonsters("Goblin X 2 + Dire Wolf + Rat x123");
  expect(monsters).toEqual([
    { name: "Goblin", count: 2 },
    { name: "Dire Wolf", count: 1 },
    { name: "Rat x123", count: 1 },
  ]);
  expect(monstersText(monsters)).toBe("Goblin x2 + Dire Wolf x1 + Rat x123 x1");
  expect([parseMonsters("Goblin x0").error, parseMonsters(" + ").error]).toEqual([
    "between 1 and 12 of each monster",
    'name the monsters: "Goblin x2 + Wolf"',
  ]);
});

test("records from outside are judged", () => {
  expect(
    [{ gold: 1, xp: 1 }, { cond: "+sleepy" }, { hp: "1d6" }, { gold: 1.5 }, { item: "+A" }, []].map(checkEffect),
  ).toEqual([
    "an effect must be exactly one of item, flag, cond, gold, xp, hp",
    '"sleepy" is not a condition',
    null,
    "gold must be a whole number",
    'item must be "+name" or "-name"',
    "an effect is not an object",
  ]);
  expect(
    [{ dc: 45, skill: "stealth" }, { dc: 12 }, { dc: 12, save: "luck" }, { dc: 12, skill: "stealth" }].map(checkCheck),
  ).toEqual([
    "a check needs a DC from 1 to 40",
    "a check needs a skill, an ability or a save",
    '"luck" is not an ability to save with',
    null,
  ]);
  expect(
    [{ any: [] }, { all: [{ item: "Bad Id" }] }, { skill: "Stealth", min: 1 }].map((value) => checkRequire(value)),
  ).toEqual([
    "all/any must be a non-empty list",
    "a requirement must be item, notItem, flag, notFlag, gold, skill+min, ability+min, all or any",
    null,
  ]);
});
