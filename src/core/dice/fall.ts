// Dice that fall now: the faces of an expression, and what they come to. Shows nothing and asks nobody.
import { die } from "../chance";
import type { DiceExpr, DiceTerm } from "../dice";

/** Throws one die, 1 to `sides`. */
export type ThrowDie = (sides: number) => number;

/** A roll of an expression. */
export interface FallenDice {
  faces: number[][]; // one list a term, in rolling order; dropped ones and both d20s of a pair too
  keep: number | null; // the d20 that counts of a pair
  total: number; // with numbers and multiplier
}

const sum = (faces: readonly number[]) => faces.reduce((total, face) => total + face, 0);

/** The faces that count towards a term's sum. */
function counted({ keep, high }: DiceTerm, faces: readonly number[]): readonly number[] {
  if (keep === undefined) return faces;
  const rising = [...faces].sort((a, b) => a - b);
  return high ? rising.slice(-keep) : rising.slice(0, keep);
}

/** Rolls what was read. With a mode each single d20 falls twice, and the better or the worse of both counts. */
export function rollDice(read: DiceExpr, mode: "adv" | "dis" | "" = "", throwDie: ThrowDie = die): FallenDice {
  let total = read.mod;
  let keep: number | null = null;
  const faces = read.terms.map((term) => {
    const isPair = mode !== "" && term.sides === 20 && term.n === 1;
    const fallen = Array.from({ length: isPair ? 2 : term.n }, () => throwDie(term.sides));
    if (isPair) keep = Math[mode === "adv" ? "max" : "min"](...fallen);
    total += term.sign * (isPair ? (keep ?? 0) : sum(counted(term, fallen)));
    return fallen;
  });
  return { faces, keep, total: total * read.mult + read.add };
}
