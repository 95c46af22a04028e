// What a roll throws, and faces at random.
import type { DiceExpr } from "../dice";

/** A dice term of any of the suite's parsers. Its die stands in `sides`, or else in `faces`. */
export interface LooseTerm {
  n: number; // dice
  sides?: number; // faces of the die
  faces?: number; // the same
  sign?: number; // below 0 takes away
  keep?: number; // how many dice count
  high?: boolean; // the highest count, else the lowest
}

/** What may be rolled. */
export type DiceSource = DiceExpr | { terms: readonly LooseTerm[] } | readonly LooseTerm[];

/** A dice term in the one form that this module works with. */
export interface PhysTerm {
  n: number; // dice, 0 or more
  sides: number; // faces of the die
  sign: 1 | -1; // adds or takes away
  keep?: number; // only with a keep rule
  high?: boolean; // the highest count, else the lowest
}

/** How one d20 becomes two. */
export interface PairOptions {
  adv?: boolean; // advantage
  dis?: boolean; // `adv` wins when both are set
}

const wholeNumber = (value: unknown) => Math.trunc(Number(value)) || 0;

/** The dice terms of a roll; none for anything else. */
export function termsOf(parsed: unknown): PhysTerm[] {
  const terms = Array.isArray(parsed) ? parsed : (parsed as { terms?: unknown } | null | undefined)?.terms;
  if (!Array.isArray(terms)) return [];
  return (terms as (LooseTerm | null)[]).map((given) => {
    const term: PhysTerm = {
      n: Math.max(0, wholeNumber(given?.n)),
      sides: wholeNumber(given?.sides ?? given?.faces),
      sign: Number(given?.sign) < 0 ? -1 : 1,
    };
    const keep = wholeNumber(given?.keep);
    return keep ? { ...term, keep, high: !!given?.high } : term;
  });
}

/** Whether advantage or disadvantage makes this roll two d20s: it has one term, a single d20 that adds. */
export function pairApplies(parsed: DiceSource, opts?: PairOptions | null): boolean {
  const [term, ...more] = termsOf(parsed);
  return !!(opts?.adv || opts?.dis) && !more.length && term?.n === 1 && term.sides === 20 && term.sign === 1;
}

/** Random faces, one list a term. `rnd` gives numbers from 0 up to 1. */
export function randomFaces(parsed: DiceSource, opts?: PairOptions | null, rnd?: () => number): number[][] {
  const face = (sides: number) => 1 + Math.floor((rnd ?? Math.random)() * sides);
  if (pairApplies(parsed, opts)) return [[face(20), face(20)]];
  return termsOf(parsed).map(({ n, sides }) => Array.from({ length: n }, () => face(sides)));
}
