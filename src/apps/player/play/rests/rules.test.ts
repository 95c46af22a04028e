import { describe, expect, test } from "vitest";
import type { CharacterRecord } from "../../../../character/types";
import { type Someone, scores, sheetOf } from "../../../../rules/sheet.fixture";
import type { Sheet } from "../../../../rules/types";
import { countFor, diceLeft, restLong, restShort, spendDie } from "./rules";

const hp = (given: Partial<CharacterRecord["hp"]> = {}) => ({
  cur: null,
  temp: 0,
  rolls: [],
  bonusPerLevel: 0,
  ...given,
});
const tough = scores(10, 10, 16, 10, 10, 10);
const mix: Someone = {
  classes: [
    ["Cleric", 3],
    ["Wizard", 2],
  ],
  base: tough,
};

/** A sheet whose resources are these, as the Traits tab lists them. */
const withPools = (
  who: Someone,
  ...pools: [key: string, max: number, rest: "short" | "short1" | "long", pool?: true][]
) => {
  const s = sheetOf(who);
  s.resources = pools.map(([key, max, rest, pool]) => ({ key, name: key, max, rest, ...(pool && { pool }) }));
  return s;
};

describe("Hit Dice", () => {
  test.each<[string, Someone, Partial<CharacterRecord["hp"]>, number]>([
    ["2014, of level 5", { classes: [["Fighter", 5]] }, { hdSpent: 4 }, 2],
    ["2014, of level 1", {}, { hdSpent: 1 }, 0],
    ["2024", { classes: [["Fighter", 5]], edition: "one" }, { hdSpent: 4 }, 0],
    ["a total above the level", { classes: [["Fighter", 4]] }, { hdSpent: 9, hdSpentBy: { 10: 9 } }, 2],
    ["none spent", {}, {}, 0],
  ])("come back on a long rest: %s", (_, who, spent, left) => {
    const s = sheetOf({ ...who, hp: hp(spent) });
    expect(restLong(s.char, s)).toBe(true);
    expect(s.char.hp.hdSpent).toBe(left);
    expect(s.char.hp.hdSpentBy).toEqual(left ? { 10: left } : {});
  });

  test("are spent from the record as it is now, and the largest come back first", () => {
    const s = sheetOf({ ...mix, hp: hp({ cur: 0, hdSpent: 3, deathSaves: { s: 1, f: 2 } }) }); // a total that no size accounts for
    expect([diceLeft(s.char, s, 8), diceLeft(s.char, s, 6)]).toEqual([0, 2]);
    spendDie(s.char, s, 6, 0); // a 1 with a low Constitution heals nothing, and is spent
    expect(s.char.hp).toMatchObject({ cur: 0, hdSpent: 4, hdSpentBy: { 8: 3, 6: 1 }, deathSaves: { s: 1, f: 2 } });
    spendDie(s.char, s, 6, 5);
    expect(s.char.hp).toMatchObject({ cur: 5, hdSpent: 5, hdSpentBy: { 8: 3, 6: 2 }, deathSaves: { s: 0, f: 0 } });
    expect(spendDie(s.char, s, 6, 999)).toBe(s.hpMax - 5); // no more than was missing
    expect(s.char.hp).toMatchObject({ cur: s.hpMax, hdSpent: 5 });
    restLong(s.char, s);
    expect(s.char.hp).toMatchObject({ hdSpent: 3, hdSpentBy: { 8: 1, 6: 2 } });
  });
});

describe("a short rest", () => {
  test("brings back what its tag says", () => {
    const res = { rage: 3, ki: 2, luck: 0, points: 7, foreign: 1 };
    const s = withPools(
      { res },
      ["rage", 2, "short1"],
      ["ki", 5, "short"],
      ["luck", 3, "short1"],
      ["points", 9, "long"],
    );
    restShort(s.char, s);
    expect(s.char.res).toEqual({ rage: 1, luck: 0, points: 7, foreign: 1 });
  });

  test.each<[string, Someone, object]>([
    ["of a Warlock alone", { classes: [["Warlock", 3]] }, { slots: Array(9).fill(0), pactSlots: [0, 1] }],
    [
      "beside shared ones",
      {
        classes: [
          ["Warlock", 3],
          ["Wizard", 2],
        ],
      },
      { slots: [2, 1], pactSlots: Array(9).fill(0) },
    ],
    ["never of a Wizard", { classes: [["Wizard", 2]] }, { slots: [2, 1], pactSlots: [0, 1] }],
  ])("brings back the pact slots: %s", (_, who, left) => {
    const s = sheetOf({ ...who, slots: [2, 1], pactSlots: [0, 1] });
    restShort(s.char, s);
    expect(s.char).toMatchObject(left);
  });

  test.each<[classes: Someone["classes"], spent: number, back: number]>([
    [[["Sorcerer", 20]], 6, 4],
    [[["Sorcerer", 20]], 3, 3],
    [[["Sorcerer", 20]], 99, 4], // never more than there are
    [
      [
        ["Sorcerer", 12],
        ["Wizard", 8],
      ],
      6,
      0,
    ],
  ])("restores sorcery by the Sorcerer's own level: %j", (classes, sorcery_points, back) => {
    const s = withPools({ classes, res: { sorcery_points } }, ["sorcery_points", 20, "long"]);
    expect(restShort(s.char, s)).toBe(back);
    expect(s.char.res.sorcery_points).toBe(back ? Math.min(20, sorcery_points) - back : sorcery_points);
  });
});

test("a long rest brings everything back, but not the dead", () => {
  const worn: Someone = {
    ...mix,
    hp: hp({ cur: 2, temp: 5, deathSaves: { s: 0, f: 1 } }),
    exhaustion: 2,
    concentration: "Bless",
    slots: [4, 2, 0, 0, 0, 0, 0, 0, 0],
    res: { channel_divinity: 1 },
  };
  const s = sheetOf(worn);
  restLong(s.char, s);
  expect(s.char).toMatchObject({
    hp: { cur: s.hpMax, temp: 0, deathSaves: { s: 0, f: 0 } },
    exhaustion: 1,
    slots: Array(9).fill(0),
    res: {},
  });
  expect(s.char).not.toHaveProperty("concentration");

  const dead = sheetOf({ ...worn, exhaustion: 6 });
  const before = structuredClone(dead.char);
  expect(restLong(dead.char, dead)).toBe(false);
  expect(dead.char).toEqual(before);
});

test("the count before a rest takes a pool of points as one use", () => {
  const who: Someone = {
    hp: hp({ cur: 5, hdSpent: 1 }),
    slots: [2, 1],
    pactSlots: [1],
    res: { heal: 20, rage: 2, odd: "x" as never },
  };
  const s: Sheet = withPools(who, ["heal", 25, "long", true], ["rage", 3, "long"]);
  expect(countFor(s.char, s)).toEqual({ hp: 5, hd: -1, slots: -4, uses: -3 });
  expect(countFor({ ...s.char, hp: hp() }, s).hp).toBe(s.hpMax);
});
