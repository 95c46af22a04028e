import { describe, expect, it } from "vitest";
import { upcastDamage, upcastDice, upcastHealing, upcastSummary, upcastTargets } from "./upcast";

/** A spell with a higher-level paragraph and its damage, such as "8d6 fire". */
function spell(level: number, higher: string, ...damage: string[]) {
  const dmg = damage.map((group) => ({ dice: group.split(" ")[0], type: group.split(" ")[1] }));
  return { level, description: `It happens. At once.\nUsing a Higher-Level Spell Slot. ${higher}`, cast: { dmg } };
}

const FIREBALL = spell(3, "The damage increases by 1d6 for each spell slot level above 3.", "8d6 fire");
const EVERY_TWO =
  "When you cast this spell using a spell slot of 3rd level or higher, the damage increases by 1d8 for every two slot levels above the 2nd.";
const PER_5 = "1d6 for each spell slot level above 5.";
const CAPPED = "The damage increases by 1d6 for each slot level above 1st, to a maximum of 5d6.";
const DARTS = "The spell creates one more dart for each spell slot level above 1.";
const HEALS = "The healing increases by 2d4 for each spell slot level above 1.";

describe("damage", () => {
  it.each([
    [FIREBALL, 5, "10d6"],
    [FIREBALL, 3, null],
    [FIREBALL, 10, null],
    [spell(0, "The damage increases by 1d6 for each spell slot level above 0.", "1d6"), 3, null],
    [spell(2, EVERY_TWO, "1d8 force"), 3, null],
    [spell(2, EVERY_TWO, "1d8 force"), 5, "2d8"],
    [spell(2, EVERY_TWO, "1d8 force"), 6, "3d8"],
    [spell(1, CAPPED, "2d6+3 fire"), 2, "3d6+3"],
    [spell(1, CAPPED, "2d6+3 fire"), 9, "5d6+3"],
    [spell(1, "The damage increases by 1d8 for each slot level above 1st.", "3d6 fire"), 2, null],
    [
      spell(
        3,
        "The Fire damage and the Radiant damage both increase by 1d6 for each slot level above 3rd.",
        "4d6 fire",
        "4d6 radiant",
      ),
      4,
      "5d6+5d6",
    ],
    [spell(5, `The Fire damage and the Radiant damage increase by ${PER_5}`, "5d6 fire", "5d6 radiant"), 6, "6d6+6d6"],
    [spell(5, `The fire damage or the radiant damage increases by ${PER_5}`, "4d6 fire", "4d6 radiant"), 6, "5d6+4d6"],
    [spell(2, "The damage increases by 1d8 for every slot level above 2.", "1d8 force"), 3, "2d8"],
    [spell(3, "The cold damage increases by 1d6 for each slot level above 3rd.", "2d6 fire", "2d6 cold"), 4, "2d6+3d6"],
    [
      spell(3, "You increase the cold damage by 1d6 for each slot level above 3rd.", "2d6 fire", "2d6 cold"),
      5,
      "2d6+4d6",
    ],
    [spell(3, "The damage increases by 1d6 for each slot level above 3rd.", "2d6 fire", "2d6 cold"), 4, "3d6+2d6"],
    [
      spell(
        6,
        "The damage the wall deals when it appears increases by 2d6, and the damage from passing through it by an additional 1d6, for each slot level above 6th.",
        "10d6 cold",
        "5d6 cold",
      ),
      7,
      "12d6+6d6",
    ],
  ])("%# at level %d: %s", (row, level, dice) => {
    expect(upcastDice(row, level)).toBe(dice);
  });

  it("tells what a step adds, once for all groups", () => {
    const both = spell(3, "Both types of damage increase by 1d6 for each slot level above 3rd.", "4d6 fire", "4d6");
    expect(upcastDamage(both, 5)).toEqual({
      dmg: [
        { dice: "6d6", type: "fire" },
        { dice: "6d6", type: null },
      ],
      level: 5,
      added: ["1d6"],
    });
    expect(upcastDamage(null, 5)).toBe(null);
  });
});

it("raises targets, missiles and healing", () => {
  const targets = spell(1, "You can target one additional willing creature for each spell slot level above 1.");
  expect(upcastTargets(targets, 3)).toEqual({ n: 2, what: "target" });
  expect(upcastTargets(spell(1, DARTS, "1d4+1 force"), 3)).toEqual({ n: 2, what: "dart" });
  expect(upcastTargets(spell(1, "You can target one additional Beast for each spell slot level above 1."), 2)).toBe(
    null,
  );
  expect([upcastHealing(spell(1, HEALS), 3, "2d4+3"), upcastHealing(spell(1, HEALS), 3, "2d8")]).toEqual([
    "6d4+3",
    null,
  ]);
});

it.each([
  [FIREBALL, 5, "10d6 fire"],
  [FIREBALL, 3, ""],
  [spell(1, DARTS, "1d4+1 force"), 2, "+1 dart"],
  [spell(1, DARTS, "1d4+1 force"), 3, "+2 darts"],
  [spell(1, HEALS), 3, "+4d4 healing"],
  [spell(2, EVERY_TWO, "1d8 force"), 3, "The damage increases by 1d8 for every two slot levels…"],
  [
    spell(1, "roll an additional 2d10 for each slot level above 1st. More."),
    2,
    "Roll an additional 2d10 for each slot level above 1st",
  ],
  [spell(1, "x".repeat(60)), 2, `X${"x".repeat(59)}`],
  [{ level: 1, description: "Nothing more." }, 2, ""],
])("a level picker's line, %#: %d %s", (row, level, line) => {
  expect(upcastSummary(row, level)).toBe(line);
});
