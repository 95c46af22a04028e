import { expect, test } from "vitest";
import type { PairOptions } from "../physdice";
import {
  canReenter,
  floorDamage,
  isRollLine,
  mergeNote,
  parseDice,
  type RollResult,
  rerollD20,
  rollLine,
  rollNote,
  rollWith,
} from "./rolls";

/** The result of given faces, a list a term. */
const made = (expr: string, faces: number[][], opts?: PairOptions): RollResult =>
  rollWith(expr, parseDice(expr)!, faces, opts);

test.each([
  ["2d6+3", [[2, 6, 1]], 3],
  ["d20", [[1, 20, 1]], 0],
  [" 1D20 + 5", [[1, 20, 1]], 5],
  ["-1d4+3", [[1, 4, -1]], 3],
  ["1d20+999+999", [[1, 20, 1]], 1998], // the limit is one number's
  [
    "40d6+20d4-1",
    [
      [40, 6, 1],
      [20, 4, 1],
    ],
    -1,
  ],
])("%s is read", (expr, terms, bonus) => {
  const read = parseDice(expr);
  expect(read?.terms.map(({ n, faces, sign }) => [n, faces, sign])).toEqual(terms);
  expect([read?.n, read?.faces, read?.bonus]).toEqual([...terms[0]!.slice(0, 2), bonus]);
});

test.each([
  null,
  "",
  "5",
  "1d1000",
  "0d6",
  "41d6",
  "1d1",
  "1d101",
  "1d20+1000",
  "40d6+21d4",
  "4d6kh3",
  "2d6*10",
  "1d6 fire",
])("%s is refused", (expr) => expect(parseDice(expr)).toBe(null));

test.each([
  ["1d20+5", [[14, 20]], { adv: true }, 25, "d20 (14, 20 → 20) +5 = 25 · Advantage"],
  ["1d20+5", [[14, 20]], { dis: true }, 19, "d20 (14, 20 → 14) +5 = 19 · Disadvantage"],
  ["1d20+5", [[14, 20]], { adv: true, dis: true }, 25, "d20 (14, 20 → 20) +5 = 25 · Advantage"],
  ["1d20+1d4", [[17], [3]], { adv: true }, 20, "d20+d4 (17, 3) = 20"], // no single d20: rolled as it is
  ["1d20+2", [[4]], {}, 6, "d20 (4) +2 = 6"],
  ["-1d4+3", [[4]], {}, -1, "-d4 (4) +3 = -1"],
  [
    "2d8+4d6-3",
    [
      [8, 1],
      [1, 2, 3, 4],
    ],
    {},
    16,
    "2d8+4d6 (8, 1, 1, 2, 3, 4) -3 = 16",
  ],
  ["13d6", [Array(13).fill(2)], {}, 26, "13d6 (2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, …) = 26"],
])("%s with %j and %j", (expr, faces, opts, total, line) => {
  const res = made(expr, faces, opts);
  expect(res.total).toBe(total);
  expect(rollLine(res)).toBe(line);
  expect(rollNote(res)).toBe("");
});

test("damage never falls below 0, and says so", () => {
  const res = made("-1d4+3", [[4]]);
  expect(floorDamage({ ...res }, "check").total).toBe(-1);
  expect(floorDamage(res, "damage")).toMatchObject({ total: 0, note: "(minimum 0)", rolls: [4], keep: -4 });
});

test.each([
  ["the other die may still be worse", "1d20+7", [[1, 3]], { dis: true }, 17, 10, [17, 3]],
  ["or the new one", "1d20+7", [[3, 1]], { dis: true }, 2, 9, [3, 2]],
  ["or better", "1d20", [[1, 1]], { adv: true }, 15, 15, [15, 1]],
  ["dice beside it stand", "1d20+1d4+2", [[1], [3]], {}, 17, 22, [17, 3]],
] as const)("a d20 rolled again: %s", (_, expr, faces, opts, face, total, rolls) => {
  const first = made(expr, faces as unknown as number[][], opts);
  first.total = 99; // whatever was done to the first roll is gone
  expect(rerollD20(first, face)).toEqual({ ...first, total, rolls, keep: expect.any(Number), note: first.mode });
});

test("a roll can be typed in again unless it was, or has taken effect", () => {
  const res = made("1d20", [[4]]);
  expect(["initiative", "damage", "roll"].every((kind) => canReenter(res, kind))).toBe(true);
  expect(
    ["dice", "hit die", "death save", "Second Wind", "gold", "potion", "recharge"].some((k) => canReenter(res, k)),
  ).toBe(false);
  expect(canReenter({ ...res, phys: true }, "check")).toBe(false);
  expect(canReenter({ ...res, rolls: [] }, "check")).toBe(false);
  expect(canReenter({ ...res, expr: "5d4*10" }, "check")).toBe(false);
});

test.each([
  ["Dispel Magic", "dis", "Dispel Magic · dis"],
  ["Stealth (Advantage, adv)", "adv", "Stealth (Advantage, adv)"],
  ["", "adv", "adv"],
  ["Fist", "", "Fist"],
])("%j with the note %j", (label, note, both) => expect(mergeNote(label, note)).toBe(both));

test.each([
  ["Athletics: d20 (4) +2 = 6", true],
  ["2d6+3 = 10", true],
  ["1d4 - 3 = -1", true],
  ["d20x = 5", false],
  ["Wood10d6 = 3", false],
  ["roll 2d6 for damage", false],
])("%s: a roll line is %s", (text, is) => {
  expect(isRollLine(text)).toBe(is);
});
