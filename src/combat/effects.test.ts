import { expect, test } from "vitest";
import { mini, option } from "./combat.fixture";
import {
  activeGroups,
  areaStyle,
  type Effect,
  effectOf,
  effectsFor,
  parseEffect,
  type RiderContext,
  riderHolds,
  riderText,
  splitDamage,
  whenOf,
} from "./effects";

test.each([
  ["The target has the Poisoned condition for 1 minute.", { conds: ["poisoned"], rounds: 10 }],
  [
    "It must be either Blinded or Deafened for 10 minutes.",
    { conds: ["blinded", "deafened"], choose: true, rounds: 99 },
  ],
  [
    "If the target is a Large or smaller creature, it has the Grappled condition (escape DC 14).",
    { conds: ["grappled"], esc: 14, cells: 2 },
  ],
  [
    "or be paralyzed for 1 minute. The target can repeat the saving throw at the end of each of its turns",
    { conds: ["paralyzed"], rounds: 10, repeat: true },
  ],
  [
    "The target has the Blinded and Deafened conditions until the end of its turn.",
    { conds: ["blinded", "deafened"], rounds: 1 },
  ],
  ["or take 15 (2d8 + 6) bludgeoning damage and be knocked prone.", { conds: ["prone"] }],
  [
    "Creatures that can't be charmed are safe. Others fall unconscious for 10 minutes.",
    { conds: ["unconscious"], rounds: 99 },
  ],
  ["The target has the Prone condition until the start of the old giant's next turn.", { conds: ["prone"], rounds: 1 }],
])("effect of: %s", (text, effect) => {
  expect(parseEffect(text, "Concentration, up to 1 minute")).toEqual(effectOf(effect as Partial<Effect>));
});

test("a second failure has its own condition, for what is left of the time", () => {
  const text =
    "The target has the Incapacitated condition until the end of its next turn, at which point it repeats the save. If it fails its second save, it has the Unconscious condition for the duration.";
  const effect = parseEffect(text, "Concentration, up to 1 minute");
  expect(effect).toMatchObject({ conds: ["incapacitated"], rounds: 1, repeat: true });
  expect(effect?.then).toEqual({ id: "unconscious", rounds: 9 });
});

test("a condition that the text only asks for is no effect", () => {
  expect(parseEffect("Deals 3 more damage if the target is prone.")).toBeNull();
});

test("hits and failed saves read their own part of the text", () => {
  const text = "The target is poisoned already? Hit: 5 damage, and the target is prone.";
  expect(effectsFor(option({ kind: "attack", text })).onHit?.conds).toEqual(["prone"]);
  const ghoul =
    "Hit: 9 damage. The target must succeed on a DC 10 Constitution saving throw or be paralyzed for 1 minute.";
  expect(effectsFor(option({ kind: "attack", text: ghoul }))).toEqual({
    onHit: effectOf({ conds: ["paralyzed"], rounds: 10, save: { ability: "con", dc: 10 }, saved: true }),
  });
  const save = "Failure: 10 damage. Success: Half damage. The target is deafened.";
  expect(effectsFor(option({ kind: "save", text: save }))).toEqual({});
  expect(effectsFor(option({ kind: "save", name: "Faerie Fire" })).onFail).toMatchObject({
    mark: "Faerie Fire",
    reveal: true,
  });
  expect(effectsFor(option({ text }))).toEqual({});
});

test("the look of an area", () => {
  const dealing = (type: string) => areaStyle(option({ dmg: [{ dice: "1d6", type }], areaStyle: "ice" }));
  expect([
    dealing("Acid"),
    dealing("force"),
    areaStyle(option()),
    areaStyle(option({ name: "Faerie Fire", areaStyle: "ice" })),
  ]).toEqual(["poison", "ice", "fey", "fey"]);
  expect(areaStyle(option({ dmg: [{ dice: "1d8", type: "healing" }] }))).toBe("fog");
});

test.each([
  [
    "Hit: 7 (1d8 + 3) slashing damage, or 8 (1d10 + 3) slashing damage if used with two hands.",
    ["1d8+3 slashing", "1d10+3 slashing"],
    1,
    " (or 1d10+3 slashing if used with two hands)",
    "hands",
  ],
  [
    "Hit: 5 (1d6 + 2) Piercing damage, plus 3 (1d6) Piercing damage if the attack roll had Advantage.",
    ["1d6+2 piercing", "1d6 piercing"],
    1,
    " (+1d6 piercing if the attack roll had Advantage)",
    "adv",
  ],
  ["Hit: 5 (1d6 + 2) piercing damage plus 7 (2d6) poison damage.", ["1d6+2 piercing", "2d6 poison"], 2, "", undefined],
  [
    "Hit: 1d8 slashing, or 1d10 with two hands.",
    ["1d8 slashing", "1d10 slashing"],
    1,
    " (or 1d10 slashing with two hands)",
    "hands",
  ],
  [
    "Hit: 7 (2d6) piercing damage, or 3 (1d6) piercing damage if the swarm has half of its hit points or fewer. The target must make a Constitution saving throw, taking 14 (4d6) poison damage on a failure.",
    ["2d6 piercing", "1d6 piercing"],
    1,
    " (or 1d6 piercing if the swarm has half of its hit points or fewer)",
    "self:bloodied",
  ],
  ["Hit: 1d8 slashing, or 1d10 fire with two hands.", ["1d8 slashing", "1d10 fire"], 2, "", undefined],
])("damage of: %s", (text, dice, dealt, words, when) => {
  const groups = dice.map((group) => ({ dice: group.split(" ")[0]!, type: group.split(" ")[1]! }));
  const { dmg, alts, riders } = splitDamage(text, groups);
  expect(dmg).toEqual(groups.slice(0, dealt));
  expect(dmg[0]).toBe(groups[0]);
  expect(riderText(option({ alts, riders }))).toBe(words);
  expect((alts[0] ?? riders[0])?.when).toBe(when);
});

test("conditions of a rider, as words and as a verdict", () => {
  const cases: [string, string, Partial<RiderContext>, boolean | null][] = [
    ["if the target doesn’t have all its hit points", "target:hurt", { target: mini({ hp: 5, maxHp: 5 }) }, false],
    [
      "if the target is missing any of its Hit Points",
      "target:hurt",
      { target: mini({ hp: 4, maxHp: 5 }), targetPc: true },
      null,
    ],
    ["if the target is Bloodied", "target:bloodied", { target: mini({ hp: 5, maxHp: 10 }) }, true],
    ["if the target is prone", "target:prone", { target: mini({ conds: ["prone"] }) }, true],
    ["if the swarm has half of its hit points or fewer", "self:bloodied", { actor: mini({ hp: 6, maxHp: 10 }) }, false],
    ["if the giant has more than half of its total hit points", "self:healthy", { actor: mini() }, null],
    ["if the moon is full", "ask", {}, null],
  ];
  for (const [label, when, ctx, holds] of cases) {
    expect(whenOf(label)).toBe(when);
    expect(riderHolds(whenOf(label), { mode: "", actor: null, target: null, targetPc: false, alt: null, ...ctx })).toBe(
      holds,
    );
  }
});

test("a mark counts for whoever laid it", () => {
  const cursed = mini({ id: "orc", marks: ["Hex"], markBy: { Hex: "pc:a" } });
  const holds = (actor: string, target = cursed) =>
    riderHolds("target:mark:Hex", { mode: "", actor: mini({ id: actor }), target, targetPc: false, alt: null });
  expect([holds("pc:a"), holds("pc:b"), holds("pc:a", mini()), holds("pc:b", mini({ marks: ["hex"] }))]).toEqual([
    true,
    false,
    false,
    true,
  ]);
});

test("what a hit rolls", () => {
  const sword = option({
    dmg: [
      { dice: "1d8", type: "slashing" },
      { dice: "1d4", type: "fire" },
    ],
    alts: [{ dice: "1d10", type: "slashing", label: "two hands", when: "hands", swap: 0 }],
    riders: [{ dice: "2d6", type: null, label: "Sneak Attack", when: "sneak" }],
  });
  const keys = (alt: number, on: boolean[]) => activeGroups(sword, alt, on).map((g) => `${g.key} ${g.dice}`);
  expect(keys(-1, [])).toEqual(["b0 1d8", "b1 1d4"]);
  expect(keys(0, [true])).toEqual(["a0 1d10", "b1 1d4", "r0 2d6"]);
});
