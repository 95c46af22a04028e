import { expect, test } from "vitest";
import type { CharacterRecord } from "../character/types";
import type { BoardCombat, CombatRow } from "../core/board/types";
import { mini, option } from "./combat.fixture";
import { deathCauseText, downBarText, downOf } from "./down";
import { diceText, type Option } from "./options";
import {
  attackExpr,
  creatureFor,
  damageExpr,
  downConds,
  inSlot,
  needsTarget,
  optDetail,
  ownDamageText,
  resultWords,
  ringsFor,
  rowsFor,
  type SlotGroup,
  sheetSpend,
  turnFor,
} from "./rules";
import { currentRow, myTurn } from "./seat";
import { STANDARD } from "./standard";
import { newTurn } from "./turn";

const hero = (given: object = {}) =>
  ({ id: "a1", name: "Ansa", hp: { cur: 10 }, res: {}, slots: [], ...given }) as unknown as CharacterRecord;
const fight = (rows: Partial<CombatRow>[], given: Partial<BoardCombat> = {}): BoardCombat => ({
  active: true,
  round: 1,
  turnIdx: 0,
  order: rows.map((row) => ({ miniId: null, name: "x", init: 1, ...row })),
  ...given,
});

test("options by group", () => {
  const groups: SlotGroup[] = ["action", "free", "move", "reaction"];
  const of = (opt: Partial<Option>) => groups.filter((group) => inSlot(option(opt), group));
  expect([of({ slot: "free" }), of({ slot: "free", kind: "move" }), of({ slot: "reaction" })]).toEqual([
    ["action", "free"],
    ["free", "move"],
    ["reaction"],
  ]);
});

test.each<[string, Partial<Option>, boolean]>([
  ["Attack", STANDARD[0]!, true],
  ["Help", STANDARD[4]!, false],
  ["a feature that acts on its user", { kind: "heal", scripted: "second-wind" }, false],
  ["an attack", { kind: "attack", range: { reach: 5 } }, true],
  ["a breath", { kind: "save", range: { self: true, area: { shape: "cone", ft: 15 } } }, true],
  ["a heal on oneself", { kind: "heal", range: { self: true } }, false],
  ["a blessing", { targets: 3, range: { normal: 30, long: 30 } }, true],
])("needs a target: %s", (_, opt, expected) => {
  expect(needsTarget(option(opt))).toBe(expected);
});

test.each<[Partial<Option>, string]>([
  [
    { kind: "attack", hit: 0, dmg: [{ dice: "1+3", type: "bludgeoning" }], range: { reach: 5, normal: 20, long: 60 } },
    "+0 to hit · 4 bludgeoning · reach 5 ft or 20/60 ft",
  ],
  [
    {
      dc: 13,
      ability: "dex",
      dmg: [
        { dice: "2d6", type: "fire" },
        { dice: "1d4", type: null },
      ],
      halfOnSave: true,
      range: { self: true, area: { shape: "cone", ft: 15 } },
    },
    "DC 13 DEX · 2d6 fire + 1d4, half on save · self (15-ft cone)",
  ],
  [{ cost: { la: 2 }, targets: 2 }, "costs 2 · 2 targets"],
  [{ cost: { res: "ki", n: 1, max: 3, name: "" } }, "uses ki"],
  [
    { cost: { slot: true, level: 3, slots: [], pools: [] }, autoHit: true, targets: 5 },
    "level 3 slot · 5 darts, each hits",
  ],
  [{ cost: { day: "Level 3 slots", max: 2 } }, "Level 3 slot (2 a day)"],
  [{ cost: { day: "Web", max: 3 } }, "3/day"],
  [{ cost: { la: 1 } }, ""],
  [{ hit: 5, dmg: undefined, cost: {} as never }, "+5 to hit"],
])("the line of %j", (opt, line) => {
  expect(optDetail(option(opt))).toBe(line);
});

test("dice as shown and as rolled", () => {
  expect(["1 + 3", "1-3", "1d8 + 2", null].map(diceText)).toEqual(["4", "0", "1d8 + 2", ""]);
  const groups = (...dice: string[]) => dice.map((d) => ({ dice: d, type: null }));
  expect(damageExpr(groups("1d8+3"), true)).toBe("2d8+3");
  expect(damageExpr(groups("2d6", "1d4+1+level"))).toBe("2d6+1d4+1");
  expect(damageExpr(groups("1+3"), true)).toBe("1+3");
  expect([5, 0, -1, undefined].map((hit) => attackExpr(option({ hit })))).toEqual(["1d20+5", "1d20+0", "1d20-1", ""]);
  expect(ringsFor(option({ range: { reach: 5, normal: 20, long: 60 } }))).toEqual([
    { ft: 20, dashed: false },
    { ft: 60, dashed: true },
  ]);
});

test("whose turn it is", () => {
  const named = fight([{ name: " ANSA " }]);
  expect(myTurn(named, hero())).toBe(true);
  expect(myTurn(fight([{ name: "Ansa", miniId: "wolf" }]), hero())).toBe(false);
  expect(myTurn(fight([{ name: "" }]), hero({ name: " " }))).toBe(false);
  expect(currentRow(fight([{ name: "one" }, { name: "two" }], { turnIdx: 7 }))?.name).toBe("two");
  expect(currentRow(fight([{}], { active: false }))).toBeNull();
  const turn = newTurn({ id: "pc:a1" });
  expect(turnFor({ ...named, turn }, hero())).toEqual(turn);
  expect(turnFor({ ...named, turn }, hero())).not.toBe(turn);
  expect(turnFor(fight([{ miniId: "wolf" }], { turn }), hero())).toBeNull();
});

test("rows off turn, on turn and without an attack bonus", () => {
  const list = [option({ kind: "attack" }), option({ kind: "attack", autoHit: true }), option({ slot: "reaction" })];
  const reasons = (group: SlotGroup, mine: boolean) =>
    rowsFor(list, newTurn(mini()), mini(), group, mine).map((row) => row.reason);
  expect(reasons("action", true)).toEqual(["no attack bonus on your sheet for it", ""]);
  expect(reasons("action", false)).toEqual(["not your turn", "not your turn"]);
  expect(reasons("reaction", false)).toEqual([""]);
});

test("what an accepted act spends on the sheet", () => {
  const spell = option({ concentration: true });
  expect(sheetSpend({ action: 1, slot: 3, store: "slots" }, spell)).toEqual({ slot: 3, res: "", n: 0, conc: true });
  expect(sheetSpend({ res: "ki" }, option())).toEqual({ slot: 0, res: "ki", n: 1, conc: false });
});

test("a character with the fight's tally, and down at 0 hit points", () => {
  const ch = hero({ hp: { cur: -3 }, res: { ki: 1 }, slots: [0, 0, 1] });
  const tally = { a1: { "slot:3": 2, "pact:1": 1, ki: 1, rage: 1 }, b2: { ki: 9 } };
  const creature = creatureFor(null, ch, tally);
  expect(creature).toMatchObject({ id: "pc:a1", slots: [0, 0, 3], pactSlots: [1] });
  expect({ ...creature.res }).toEqual({ ki: 2, rage: 1 });
  expect(creature.conds?.map((c) => c.id)).toEqual(["unconscious", "prone"]);
  expect(downConds(["prone"] as never)).toMatchObject(["prone", { id: "unconscious", note: "0 HP" }]);
  expect(ch.slots).toEqual([0, 0, 1]);
});

test.each([
  [{ hp: { cur: 4 } }, null, ""],
  [{ hp: { cur: null } }, null, ""],
  [{ hp: { cur: 0, deathSaves: { s: 1, f: 2 } } }, "DOWN (0 HP) · saves 1/3 · fails 2/3 · YOUR TURN", ""],
  [{ hp: { cur: -2, deathSaves: { s: 3, f: 0 } } }, "STABLE (0 HP) · YOUR TURN: end it", ""],
  [{ hp: { cur: 0, deathSaves: { s: 0, f: 3 } } }, "DEAD", "Three failed death saves."],
  [{ hp: { cur: 9 }, exhaustion: 6 }, "DEAD", "Exhaustion level 6."],
])("down: %j", (ch, bar, cause) => {
  const down = downOf(hero(ch));
  expect(downBarText(down, true)?.text ?? null).toBe(bar);
  expect(deathCauseText(down)).toBe(cause);
});

test("results in words never tell what the defences left", () => {
  const opt = option({ dmg: [{ dice: "1d6", type: "Fire" }], halfOnSave: true });
  const roll = {
    atk: [],
    dmg: [
      { total: 7, faces: [] },
      { total: 4, faces: [] },
    ],
    src: "digital",
  } as const;
  const said = (kind: string, hit?: boolean, index = 1) => {
    const result = { target: "t", crit: false, ...(hit !== undefined && { hit }) };
    return resultWords(kind, result) + ownDamageText(opt, roll as never, index, kind, result);
  };
  expect(said("attack", true)).toBe("Hit! — 4 fire");
  expect(said("save", true)).toBe("failed its save — 7 fire");
  expect(said("save", false)).toBe("saved — 3 fire (half)");
  expect([said("attack", false), said("attack"), said("heal", true)]).toEqual(["Miss", "the DM judges it", "done"]);
});
