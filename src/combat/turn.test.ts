import { expect, test } from "vitest";
import type { Turn } from "../core/board/types";
import { mini, option } from "./combat.fixture";
import type { Option } from "./options";
import { STANDARD } from "./standard";
import { type CreatureState, canUse, moveCost, moveCostFt, newTurn, provokesOA, spend, withSpeed } from "./turn";

const std = (key: string) => STANDARD.find((opt) => opt.std === key)!;
const weapon = option({ id: "w:0", kind: "attack", hit: 5 });
const turn = (given: Partial<Turn> = {}): Turn => ({ ...newTurn(mini()), ...given });

test("a turn begins with what the creature's state leaves it", () => {
  expect(newTurn(mini({ exh: 2 }), { speed: 30, features: [{ name: "Extra Attack" }] } as never)).toEqual({
    miniId: "goblin",
    action: 1,
    bonus: 1,
    extra: 0,
    attacks: 0,
    perAction: 2,
    move: { speed: 20, used: 0, dash: 0 },
    interact: 1,
    slotSpell: false,
    laMax: 0,
    flags: {},
  });
  const dragon = newTurn(mini({ conds: ["stunned"] }), {
    speed: "10 ft., fly 80 ft.",
    attacks: [{ name: "Legendary: Tail" }],
  });
  expect([dragon.action, dragon.interact, dragon.move.speed, dragon.laMax]).toEqual([0, 0, 10, 3]);
  const speeds = ["0 ft., fly 40 ft. (hover)", "0 ft.", "as its rider"].map(
    (speed) => newTurn(mini(), { speed }).move.speed,
  );
  expect(speeds).toEqual([40, 0, 30]);
  expect(newTurn(mini({ exh: 7 as never })).move.speed).toBe(0);
  const in2014 = (exh: number) =>
    newTurn(mini({ exh }), { speed: 30, features: [], char: { edition: "classic" } } as never).move.speed;
  expect([1, 2, 5].map(in2014)).toEqual([30, 15, 0]);
  expect(newTurn(mini({ conds: ["grappled"] })).move.speed).toBe(0);
});

const spell = (level: number, slots: number[], pact?: number[]) =>
  option({
    id: "s:bolt",
    cost: {
      slot: true,
      level,
      slots,
      pools: [{ slots, store: "slots" }, ...(pact ? [{ slots: pact, store: "pactSlots", pact: true } as const] : [])],
    },
  });

const second = (secondOf: string) => option({ slot: "bonus", kind: "attack", light: true, secondOf });

test.each<[string, Option, Partial<Turn>, CreatureState, unknown]>([
  ["passive", option({ slot: "passive" }), {}, mini(), "always on - not something to use"],
  ["incapacitated", std("dash"), {}, mini({ conds: ["paralyzed"] }), "incapacitated"],
  ["no grapple to escape", std("escape-grapple"), {}, mini(), "not grappled"],
  ["blinded", option({ sight: true }), {}, mini({ conds: ["blinded"] }), "you can't see (Blinded)"],
  ["not prone", std("stand"), {}, mini(), "not prone"],
  [
    "half the speed, rounded up",
    std("stand"),
    { move: { speed: 25, used: 13, dash: 0 } },
    mini({ conds: ["prone"] }),
    "not enough movement to stand",
  ],
  ["standing up", std("stand"), { move: { speed: 25, used: 12, dash: 0 } }, mini({ conds: ["prone"] }), { move: 13 }],
  ["an attack left", weapon, { action: 0, attacks: 1 }, mini(), { attack: 1 }],
  ["a second weapon at once", second("w:1"), {}, mini(), "attack with another light weapon first"],
  ["after another", second("w:1"), { action: 0, flags: { light: "w:0" } }, mini(), { bonus: 1 }],
  ["not the same again", second("w:0"), { flags: { light: "w:0" } }, mini(), "attack with another light weapon first"],
  ["but one of a pair", second(""), { flags: { light: "w:0" } }, mini(), { bonus: 1 }],
  ["once a turn", second("w:1"), { flags: { light: "w:0", second: true } }, mini(), "already made this turn"],
  ["what adds to a hit", option({ slot: "free", once: true }), {}, mini(), {}],
  [
    "only once",
    option({ slot: "free", once: true }),
    { flags: { added: ["m:test"] } },
    mini(),
    "already used this turn",
  ],
  ["no attack and no action left", weapon, { action: 0 }, mini(), "no action left"],
  [
    "a spell is no attack of the action",
    option({ id: "s:ray", kind: "attack" }),
    { action: 0, attacks: 1 },
    mini(),
    "no action left",
  ],
  [
    "unless the Multiattack names it",
    option({ id: "s:ray", kind: "attack", inMulti: true }),
    { action: 0, attacks: 1 },
    mini(),
    { attack: 1 },
  ],
  ["a reaction on anyone's turn", option({ slot: "reaction" }), { action: 0, bonus: 0 }, mini(), { reaction: 1 }],
  ["reaction used", option({ slot: "reaction" }), {}, mini({ react: true }), "reaction used"],
  ["legendary, counted by the turn", option({ slot: "legendary", cost: { la: 2 } }), { laMax: 3 }, mini(), { la: 2 }],
  [
    "legendary, counted by the token",
    option({ slot: "legendary", cost: { la: 2 } }),
    { laMax: 3 },
    mini({ uses: { la: 1 } }),
    "not enough legendary actions",
  ],
  [
    "a resource",
    option({ slot: "free", cost: { res: "rage", n: 1, max: 2, name: "Rage" } }),
    {},
    { id: "pc:a", res: { rage: 2 } },
    "Rage used up",
  ],
  [
    "a resource named like a member of every object",
    option({ slot: "free", cost: { res: "constructor", n: 1, max: 1, name: "" } }),
    {},
    { id: "pc:a", res: {} },
    { res: "constructor", n: 1 },
  ],
  [
    "the lowest slot left",
    spell(1, [2, 1, 1]),
    {},
    { id: "pc:a", slots: [2, 1] },
    { action: 1, slot: 3, store: "slots" },
  ],
  [
    "the table's slot before the pact's",
    spell(1, [1], [1]),
    {},
    { id: "pc:a" },
    { action: 1, slot: 1, store: "slots" },
  ],
  [
    "the pact's when that is spent",
    spell(1, [1], [1]),
    {},
    { id: "pc:a", slots: [1] },
    { action: 1, slot: 1, store: "pactSlots" },
  ],
  ["no slot", spell(4, [2, 2, 2]), {}, { id: "pc:a" }, "no spell slot left"],
  ["a daily use", option({ cost: { day: "Web", max: 1 } }), {}, mini({ uses: { day: { Web: 1 } } }), "used up today"],
  ["recharging", option({ rechargeKey: "Breath|5" }), {}, mini({ spent: ["Breath|5"] }), "recharging"],
])("%s", (_, opt, left, creature, expected) => {
  const check = canUse(turn(left), opt, creature);
  expect(check.ok ? check.cost : check.reason).toEqual(expected);
});

test("what the rules only advise against is warned about", () => {
  const check = canUse(turn({ slotSpell: true }), spell(1, [1]), mini());
  expect([check.ok, check.warn]).toEqual([true, "a spell with a slot was already cast this turn (2024: one per turn)"]);
  const old = { ...mini(), is2014: true as const };
  const bonus = { ...spell(1, [1]), slot: "bonus" as const };
  const warned = (left: object, opt = spell(1, [1])) => canUse(turn({ slotSpell: true, ...left }), opt, old).warn;
  expect(
    [warned({ bonus: 1 }), warned({ bonus: 0 }), warned({ bonus: 1 }, bonus)].map((warn) => warn.slice(-6)),
  ).toEqual(["", "(2014)", "(2014)"]);
  const rage = option({ scripted: "rage" });
  expect([mini(), mini({ marks: ["Rage"] })].map((one) => canUse(turn(), rage, one).warn)).toEqual([
    "",
    "already raging",
  ]);
});

test("spending leaves what the rules leave, and the old record as it was", () => {
  const start = turn({ perAction: 2 });
  const kept = structuredClone(start);
  const after = (...opts: Option[]) => opts.reduce((left, opt) => spend(left, opt, mini({ conds: ["prone"] })), start);
  expect(after(weapon)).toMatchObject({ action: 0, attacks: 1 });
  expect(after(std("attack"), weapon)).toMatchObject({ action: 0, attacks: 1 });
  expect(after(weapon, weapon, weapon)).toMatchObject({ action: 0, attacks: 0 });
  expect(after(spell(1, [1]))).toMatchObject({ action: 0, attacks: 0, slotSpell: true });
  expect(after(option({ kind: "save", inMulti: true, multiN: 3 }))).toMatchObject({ action: 0, attacks: 2 });
  expect(after(option({ scripted: "multiattack", n: 3 }))).toMatchObject({ action: 0, attacks: 3 });
  expect(after(option({ slot: "free", scripted: "action-surge" }))).toMatchObject({ action: 2, extra: 1 });
  const surge = option({ slot: "free", scripted: "action-surge" });
  expect(after(surge, std("attack"), weapon, std("attack"))).toMatchObject({ action: 0, attacks: 3 });
  const presence = option({ kind: "save", inMulti: true, multiN: 3, leads: true });
  expect(after(option({ scripted: "multiattack", n: 3 }), presence)).toMatchObject({ action: 0, attacks: 3 });
  expect(after(std("stand"), std("dash"))).toMatchObject({
    move: { speed: 30, used: 15, dash: 30 },
    flags: { stood: true },
  });
  expect(after(option({ slot: "bonus", scripted: "misty-step", ft: 30 })).flags).toEqual({ teleport: 30 });
  const light = { ...weapon, light: true } as const;
  expect(after(light, { ...light, id: "w:0:thrown" }, second("w:1")).flags).toEqual({ light: "w:0", second: true });
  expect(after(light, { ...light, id: "w:1" }).flags).toEqual({ light: "*" });
  expect(start).toEqual(kept);
});

test("moves cost feet, and safe ones provoke nobody", () => {
  expect(moveCost(turn(), 3, true)).toMatchObject({ ok: true, ft: 30, turn: { move: { used: 30 } } });
  expect(moveCostFt(turn(), 35)).toMatchObject({ ok: false, ft: 35, turn: { move: { used: 0 } } });
  expect(
    [null, turn(), turn({ flags: { disengage: true } }), turn({ flags: { teleport: 30 } })].map(provokesOA),
  ).toEqual([true, true, false, false]);
});

test("whoever escapes a grapple can walk again", () => {
  const held = newTurn(mini({ conds: ["grappled"] }), { speed: "40 ft." });
  expect([held, withSpeed(held, mini(), { speed: "40 ft." })].map((t) => t.move.speed)).toEqual([0, 40]);
});
