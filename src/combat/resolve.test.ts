import { expect, test } from "vitest";
import { attack, concDC, damage, diceCount, save, withRage } from "./resolve";

test.each([
  ["a 20 always hits and crits", { hit: 5 }, { ac: 30 }, 20, "", { hit: true, crit: true, total: 25 }],
  ["a 1 always misses", { hit: 15 }, { ac: 10 }, 1, "", { hit: false, crit: false }],
  ["a wider crit", { hit: 0, critMin: 19 }, { ac: 30 }, 19, "", { hit: true, crit: true }],
  ["cover counts", { hit: 5 }, { ac: 15, acBonus: 5 }, 14, "", { hit: false }],
  ["no armour class known", { hit: 5 }, {}, 14, "", { hit: null, total: 19 }],
  ["the higher of two", { hit: 0 }, { ac: 15 }, [7, 15], "adv", { nat: 15, hit: true }],
  ["the lower of two", { hit: 0 }, { ac: 15 }, [7, 15], -1, { nat: 7 }],
  ["the first die, and no odd faces", { hit: 0 }, { ac: 15 }, [0, 25, 7, 15], "", { nat: 7 }],
] as const)("%s", (_, opt, target, faces, mode, expected) => {
  expect(attack(opt, target, faces, mode)).toMatchObject(expected);
});

test("exhaustion takes 2 a level, and a roll needs a die", () => {
  expect([attack({ hit: 5 }, {}, 10, "", 3).total, attack({ hit: 5 }, {}, 10, "", 9).total]).toEqual([9, 3]);
  expect(() => attack({ hit: 5 }, {}, [0, 25])).toThrow("no d20 face");
  expect(attack({ hit: 5 }, { ac: 16 }, 10, "", 0, 18)).toMatchObject({ hit: true, total: 18, nat: 10 });
});

const slashing = (dice: string, label?: string) => ({ dice, type: "Slashing", ...(label && { label }) });

test("a critical hit doubles the dice and nothing else", () => {
  expect(diceCount([slashing("1d10+8"), slashing("1+3")], true)).toEqual([2, 0]);
  expect(damage([slashing("1d10+8"), slashing("1+3", "fist")], [[3, 4], []], true)).toEqual({
    total: 19,
    byType: { slashing: 19 },
    lines: ["slashing 19"],
    dice: ["2d10[3,4]+8 slashing", "4 slashing (fist)"],
  });
  // A phone may have rolled before anybody knew whether the hit is critical.
  expect(damage([slashing("1d10+8")], [[3]], true).total).toBe(11);
  expect(damage([slashing("1d10+8")], [[3, 4]]).total).toBe(15);
  expect(() => damage([slashing("2d6")], [[3]])).toThrow("damage group 0 needs 2 faces and got 1");
  expect(damage([slashing("1d4-3")], [[1]]).total).toBe(0);
});

test.each([
  [
    "resistance, then vulnerability",
    "fire",
    { resist: { fire: "" }, vuln: { fire: "" } },
    false,
    10,
    "fire 11 (resistant, vulnerable) -> 10",
  ],
  ["the save's half comes first", "fire", { resist: { fire: "" } }, true, 2, "fire 11 (half, resistant) -> 2"],
  ["immunity", "fire", { immune: { fire: "" }, vuln: { fire: "" } }, false, 0, "fire 11 (immune, vulnerable) -> 0"],
  [
    "a qualified defence is the DM's",
    "fire",
    { resist: { fire: "from spells" } },
    false,
    11,
    "fire 11 (resistant from spells - not applied)",
  ],
  ["every type at once", "fire", { resist: { all: "", fire: "from spells" } }, false, 5, "fire 11 (resistant) -> 5"],
  ["nothing resists healing", "healing", { immune: { healing: "" } }, true, 5, "healing 11 (half) -> 5"],
])("%s", (_, type, defences, half, total, line) => {
  const dealt = damage(
    [
      { dice: "1d6", type },
      { dice: "1d8", type },
    ],
    [[4], [7]],
    false,
    defences,
    half,
  );
  expect([dealt.total, dealt.lines]).toEqual([total, [line]]);
});

test("saves go by their total alone", () => {
  const fireball = { dc: 15, halfOnSave: true };
  expect(save(fireball, 2, 13, "", 27)).toEqual({ ok: true, total: 15, dmg: 13, half: true });
  expect(save({ dc: 25 }, 2, 20, "", 27)).toMatchObject({ ok: false, dmg: 27 });
  expect(save({ dc: 5 }, 9, 1, "", 27)).toMatchObject({ ok: true, dmg: 0 });
});

test("rage wins over a qualified resistance", () => {
  expect(withRage({ resist: { piercing: "from nonmagical attacks", fire: "" } }).resist).toEqual({
    piercing: "",
    fire: "",
    bludgeoning: "",
    slashing: "",
  });
  expect([0, 19, 45, 100].map(concDC)).toEqual([10, 10, 22, 30]);
});
