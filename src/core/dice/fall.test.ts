import { expect, test } from "vitest";
import { type DiceExpr, parseDiceExpr } from "../dice";
import { rollDice } from "./fall";

test.each([
  ["2d6+3", "", [4, 2], 9, null],
  ["d20+5", "adv", [7, 15], 20, 15],
  ["d20+5+1d4", "dis", [7, 15, 3], 15, 7],
  ["2d20", "adv", [7, 15], 22, null],
  ["4d6kh3", "", [6, 3, 2, 5], 14, null],
  ["2d20kl1-1", "", [6, 3], 2, null],
  ["2d6*100", "", [3, 4], 700, null],
  ["2d6x10+5", "", [3, 4], 75, null],
  ["1d8-1d4", "", [5, 2], 3, null],
] as const)("%s %s of %j comes to %i", (written, mode, fallen, total, keep) => {
  const left: number[] = [...fallen];
  const read = parseDiceExpr(written, { allowKeep: true, allowMult: true }) as DiceExpr;
  const roll = rollDice(read, mode, () => left.shift() ?? 0);
  expect(roll).toMatchObject({ total, keep });
  expect(roll.faces.flat()).toEqual(fallen);
});
