// Seeded chance. A play-through and an oracle journal each carry the state of their own stream and are saved with it, so
// that nothing is ever rolled a second time. The order of the draws is part of every rule that draws.
// Numbers get their sign from `fmtMod` (catalogue/data), and a critical hit its dice from `critDice` (combat/attack).
import { fmtMod } from "../../catalogue/data";
import { critDice } from "../../combat/attack";
import { mulberry } from "../../core/chance";

/** Whatever carries a stream. */
export interface DiceStream {
  rng: number; // state, an unsigned 32-bit whole number; every draw moves it on
}

/** Two d20s, of which the higher or the lower counts; null for one. */
export type D20Mode = "adv" | "dis" | null;

/** Dice rolled. */
export interface DiceOutcome {
  expr: string; // as shown: no blanks, a critical hit's dice doubled
  rolls: number[]; // every face in the order drawn
  mod: number; // sum of the plain numbers
  total: number; // faces and numbers together
  bad?: true; // the text was no dice: nothing was drawn and all is 0
}

/** A d20 rolled. What a 20 or a 1 on the die is worth, the caller knows. */
export interface D20Outcome {
  expr: string; // "1d20+5"
  rolls: number[]; // one face, or two
  keep: number; // the face that counts
  mode: D20Mode; // which of two faces that is
  mod: number; // added
  total: number; // `keep` and `mod`
}

/** A term of an expression: dice, or a number with its sign. */
export type ExprTerm = { n: number; sides: number; sign: 1 | -1 } | { k: number };

const MAX_COUNT = 100;
const MAX_SIDES = 1000;
/** What a seed of 0 stands for: a stream must not begin there. */
const NO_SEED = 0x9e3779b9;
/** How far the generator's state moves with each draw. */
const STEP = 0x6d2b79f5;

/** The stream's state for a seed; never 0. */
export function seedFrom(n: unknown): number {
  return Number(n) >>> 0 || NO_SEED;
}

/** The next number, from 0 up to 1. */
export function rand(owner: DiceStream): number {
  const next = mulberry(owner.rng)();
  owner.rng = (owner.rng + STEP) >>> 0;
  return next;
}

/** The next face, 1 to `sides`. */
export function die(owner: DiceStream, sides: number): number {
  return 1 + Math.floor(rand(owner) * sides);
}

/** One of a list that is not empty. */
export function pick<T>(owner: DiceStream, list: readonly T[]): T {
  return list[Math.floor(rand(owner) * list.length)]!;
}

const tight = (text: string) => text.replace(/\s/g, "");

/** Reads "2d6 + 1d4 - 1"; null for anything else. Too many dice or faces are cut down, not refused. */
export function parseExpr(text: string): ExprTerm[] | null {
  const written = tight(text);
  const signed = /^[+-]/.test(written) ? written : `+${written}`;
  const term = /([+-])(?:(\d*)d(\d+)|(\d+))/iy;
  const terms: ExprTerm[] = [];
  while (term.lastIndex < signed.length) {
    const found = term.exec(signed);
    if (!found) return null;
    const sign = found[1] === "-" ? -1 : 1;
    if (found[4]) terms.push({ k: sign * Number(found[4]) + 0 });
    else {
      const n = Math.min(MAX_COUNT, Number(found[2] || 1));
      terms.push({ n, sides: Math.min(MAX_SIDES, Number(found[3])), sign });
    }
  }
  return terms;
}

/** Rolls an expression; `crit` doubles its dice. */
export function roll(owner: DiceStream, expr: string, opts: { crit?: boolean } = {}): DiceOutcome {
  const terms = parseExpr(expr);
  if (!terms) return { expr, rolls: [], mod: 0, total: 0, bad: true };
  const outcome: DiceOutcome = { expr: opts.crit ? critDice(tight(expr)) : tight(expr), rolls: [], mod: 0, total: 0 };
  for (const term of terms) {
    if ("k" in term) {
      outcome.mod += term.k;
      outcome.total += term.k;
      continue;
    }
    for (let left = opts.crit ? 2 * term.n : term.n; left > 0; left--) {
      const face = die(owner, term.sides);
      outcome.rolls.push(face);
      outcome.total += term.sign * face;
    }
  }
  return outcome;
}

/** What an expression comes to on average, a fraction perhaps; 0 when it is no dice. */
export function average(expr: string): number {
  const terms = parseExpr(expr) ?? [];
  return terms.reduce((sum, term) => sum + ("k" in term ? term.k : (term.sign * term.n * (term.sides + 1)) / 2), 0);
}

/** Rolls a d20. */
export function d20(owner: DiceStream, mod: number, mode: D20Mode = null): D20Outcome {
  const rolls = mode ? [die(owner, 20), die(owner, 20)] : [die(owner, 20)];
  const keep = mode === "dis" ? Math.min(...rolls) : Math.max(...rolls);
  return { expr: `1d20${mod ? fmtMod(mod) : ""}`, rolls, keep, mode, mod, total: keep + mod };
}

/** Advantage and disadvantage together; both cancel. */
export function combine(adv: boolean, dis: boolean): D20Mode {
  if (adv === dis) return null;
  return adv ? "adv" : "dis";
}
