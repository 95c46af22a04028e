import { expect, test } from "vitest";
import { acBonus, buffFor, endsAtStart, markDice, parseTargets, turnMarksEnding } from "./buffs";
import { mini } from "./combat.fixture";

test.each([
  [
    "You bless up to three creatures. You can target one additional creature for each spell slot level above 1.",
    3,
    1,
    1,
  ],
  ["You can target one additional humanoid for each slot level above 2nd.", 1, 1, 2],
  ["Choose up to 12 willing creatures.", 12, 0, 0],
])("targets of: %s", (text, targets, perLevel, from) => {
  expect(parseTargets(text)).toEqual({ targets, perLevel, from });
});

test("marks of a spell", () => {
  expect(buffFor("Hunter’s Mark (ritual)")).toMatchObject({ mark: "Hunter's Mark", failMark: "", targets: 1 });
  expect(buffFor("Bane", { description: "Up to three creatures of your choice must save." })).toMatchObject({
    mark: "",
    failMark: "Bane",
    targets: 3,
  });
  expect(buffFor("Fireball", { description: "A bright streak." })).toBeNull();
});

test("what marks add", () => {
  const shielded = mini({ marks: ["Shield of Faith", "haste", "Bane", "Prayed", "BLESS"] });
  expect(acBonus(shielded)).toBe(4);
  expect(acBonus(mini({ marks: ["Shield"] }))).toBe(5);
  expect(["Shield", "Dodge", "Ready: Longbow", "Shield of Faith"].map(endsAtStart)).toEqual([true, true, true, false]);
  expect(markDice(shielded)).toEqual([
    { sign: -1, name: "Bane" },
    { sign: 1, name: "Bless" },
  ]);
});

test("a turn mark ends with its setter's turn, and nothing else does", () => {
  const tokens = [
    mini({
      id: "a",
      marks: ["Shimmering Shield", "Bless"],
      markBy: { "Shimmering Shield": "unicorn", Bless: "unicorn" },
    }),
    mini({ id: "b", marks: ["Shimmering Shield"], markBy: { "Shimmering Shield": "unicorn" } }),
    mini({ id: "c", marks: ["Shimmering Shield"], markBy: { "Shimmering Shield": "other" } }),
  ];
  expect(turnMarksEnding(tokens, "unicorn")).toEqual([
    { id: "a", name: "Goblin", marks: ["Bless"], markBy: { Bless: "unicorn" }, ended: ["Shimmering Shield"] },
    { id: "b", name: "Goblin", marks: null, markBy: null, ended: ["Shimmering Shield"] },
  ]);
  expect(turnMarksEnding(tokens, null)).toEqual([]);
});
