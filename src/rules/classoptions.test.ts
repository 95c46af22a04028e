import { expect, test } from "vitest";
import type { ClassRow, OptionalFeatureRow } from "../catalogue/rows";
import {
  classFeatureOptions,
  dragonAncestorChoice,
  masteryLabel,
  optionalFeatureChoices,
  optionEffect,
  rangerFavoredChoices,
  weaponMasteryChoice,
} from "./classoptions";
import { owedBy, type Someone } from "./grants.fixture";

const features = (level: number, ...names: string[]) => names.map((name) => ({ name, level, text: `About ${name}.` }));
const perLevel = (count: (level: number) => number) => Array.from({ length: 20 }, (_, i) => count(i + 1));

test("a 2024 Cleric chooses an order wherever it stands in the mix", () => {
  const cleric: ClassRow = {
    name: "Cleric",
    source: "SRD52",
    features: [
      ...features(1, "Spellcasting", "Divine Order", "Thaumaturge", "Protector"),
      ...features(7, "Blessed Strikes", "Divine Strike", "Potent Spellcasting"),
    ],
  };
  const order = "class:option:cleric:divine order";
  const owed = owedBy(classFeatureOptions, {
    classes: [
      [{ name: "Wizard" }, 6],
      [cleric, 1],
    ],
  });
  expect(Object.keys(owed)).toEqual([order]);
  expect(owed[order]).toMatchObject({
    pool: ["Protector", "Thaumaturge"],
    label: "Cleric: Divine Order - choose one",
    poolNote: "About Divine Order.",
    details: { Protector: "About Protector." },
  });
  expect(Object.keys(owedBy(classFeatureOptions, { classes: [[cleric, 7]] }))).toHaveLength(2);
  const older = { ...cleric, source: "SRD51" };
  const lacking = { ...cleric, features: features(1, "Divine Order", "Protector") };
  for (const def of [older, lacking]) expect(owedBy(classFeatureOptions, { classes: [[def, 7]] })).toEqual({});
  expect(optionEffect("Cleric", "Divine Order", "Protector")).toEqual({ armor: ["heavy"], weapons: ["martial"] });
  expect(optionEffect("", "", "constructor")).toBeNull();
});

const warlock: ClassRow = {
  name: "Warlock",
  optional_progression: [
    {
      name: "Eldritch Invocations",
      type: "EI",
      level_counts: perLevel((level) => (level < 2 ? 0 : level < 5 ? 2 : 3)),
    },
    { name: "Pact Boon", types: ["PB"], level_counts: perLevel((level) => (level < 3 ? 0 : 1)) },
    { name: "Fighting Style", types: ["FS:B"], level_counts: perLevel(() => 1) },
  ],
};
const options: OptionalFeatureRow[] = [
  { name: "Devil's Sight", type: "EI", text: "2014" },
  { name: "Devil's Sight", type: "EI", text: "2024", edition: "one" },
  {
    name: "Book of Secrets",
    types: ["EI"],
    prereq: { pact: "Tome" },
    prerequisite: "Warlock level 3+; Pact of the Tome",
  },
  { name: "Armor of Shadows", type: "EI" },
  { name: "Ascendant Step", type: "EI", prereq: { level: 9 } },
  { name: "Playtest", type: "EI", ua: true },
  { name: "Pact of the Tome", type: "PB" },
];
const invocations = (choices: Record<string, string[]>, level = 3) =>
  owedBy(optionalFeatureChoices, { classes: [[warlock, level]], options, ch: { choices } })["class:optfeat:warlock:ei"];

test("a Warlock chooses invocations that it can take, in its own printing", () => {
  expect(Object.keys(owedBy(optionalFeatureChoices, { classes: [[warlock, 3]], options }))).toEqual([
    "class:optfeat:warlock:ei",
    "class:optfeat:warlock:pb",
  ]);
  expect(invocations({})).toMatchObject({
    count: 2,
    pool: ["Armor of Shadows", "Devil's Sight"],
    details: { "Devil's Sight": "2014" },
    label: "Warlock: Eldritch Invocations - choose 2",
  });
  expect(invocations({ "class:optfeat:warlock:pb": ["Pact of the Tome"] })?.details).toMatchObject({
    "Book of Secrets": "Needs Pact of the Tome. ",
  });
  // What was picked stays on offer when the boon is changed.
  expect(invocations({ "class:optfeat:warlock:ei": ["Book of Secrets"] })?.pool).toContain("Book of Secrets");
  // Too few for the count: no more can be owed than there are.
  expect(invocations({}, 5)).toMatchObject({ count: 2, label: "Warlock: Eldritch Invocations - choose 3" });
  expect(owedBy(optionalFeatureChoices, { classes: [[warlock, 3]] })).toEqual({});
});

test("2024 classes master as many kinds of weapon as their table says", () => {
  const master = (name: string, values?: string[]): ClassRow => ({
    name,
    edition: "one",
    features: features(1, "Weapon Mastery"),
    table: values && { columns: [{ label: "Weapon Mastery", values }] },
  });
  const who: Someone = {
    classes: [
      [master("Fighter", ["3", "3", "3", "4"]), 4],
      [master("Rogue"), 1],
    ],
  };
  const owed = owedBy(weaponMasteryChoice, who);
  expect(Object.values(owed).map(({ id, count, pool }) => [id, count, pool?.length])).toEqual([
    ["class:mastery:fighter", 4, 38],
    ["class:mastery:rogue", 2, 19],
  ]);
  expect(owedBy(weaponMasteryChoice, { classes: [[{ ...master("Fighter"), edition: "classic" }, 1]] })).toEqual({});
  expect([masteryLabel("Dagger"), masteryLabel("Spoon")]).toEqual(["Dagger (Nick)", "Spoon"]);
});

test("a 2014 Ranger names enemies, their languages and terrains", () => {
  const ranger: ClassRow = { name: "Ranger", features: features(1, "Favored Enemy", "Natural Explorer") };
  const choices = { "class:favored:ranger": ["Two humanoid races"] };
  const counts = (who: Someone) => Object.values(owedBy(rangerFavoredChoices, who)).map(({ id, count }) => [id, count]);
  expect(counts({ classes: [[ranger, 10]], ch: { choices } })).toEqual([
    ["class:favored:ranger", 2],
    ["class:favored-humanoids:ranger", 2],
    ["class:favored-language:ranger", 2],
    ["class:terrain:ranger", 3],
  ]);
  expect(counts({ classes: [[{ ...ranger, edition: "one" }, 10]] })).toEqual([]);
});

test("only a 2014 Draconic Bloodline has a dragon ancestor", () => {
  const subclasses = [{ name: "Draconic Bloodline" }];
  const sorcerer: ClassRow = { name: "Sorcerer", subclasses };
  const owed = (def: ClassRow, subclass: string) =>
    Object.keys(
      owedBy(dragonAncestorChoice, {
        classes: [
          [{ name: "Bard" }, 1],
          [def, 1, subclass],
        ],
      }),
    );
  expect(owed(sorcerer, "Draconic Bloodline")).toEqual(["class:ancestor:sorcerer"]);
  expect(owed(sorcerer, "Wild Magic")).toEqual([]);
  expect(owed({ ...sorcerer, edition: "one" }, "Draconic Bloodline")).toEqual([]);
});
