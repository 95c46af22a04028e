// What a finished roll looks like on the table: which dice, on which faces.
import type { RollMode } from "../../combat/modes";
import type { SolidSides, TrayDie } from "../solids";

/** As much of a roll's result as the tray reads; each app may throw its own kind of result. */
export interface ThrownRoll {
  expr: string; // its dice terms name the dice, in order
  rolls: readonly number[]; // the faces in that order; both d20s of a pair
  mode?: RollMode | null; // "adv" or "dis" for a pair of d20s
  keep?: number | null; // the d20 of a pair that counts
  total?: number | null; // written above the dice; none for null
  phys?: boolean; // typed from real dice, which are not thrown again
}

/** The solid for each size of die, by the largest size that it serves. The d20 takes the rest. */
const DRAWN_ON: readonly (readonly [upTo: number, sides: SolidSides])[] = [
  [3, 6],
  [4, 4],
  [6, 6],
  [8, 8],
  [10, 10],
  [15, 12],
];

const solidFor = (size: number): SolidSides => DRAWN_ON.find(([upTo]) => size <= upTo)?.[1] ?? 20;

const isPair = ({ mode, rolls }: ThrownRoll) => (mode === "adv" || mode === "dis") && rolls.length === 2;

/** Whether an expression begins with one single d20. */
const startsWithD20 = (expr: string) => /^1?d20(?!\d)/i.test(expr);

function diceOf(size: number, face: number): TrayDie[] {
  if (size === 100) {
    const tens = Math.floor((face % 100) / 10);
    const units = face % 10;
    return [
      { sides: 10, value: tens + 1, label: tens ? String(tens * 10) : "00", pct: "tens" },
      { sides: 10, value: units + 1, label: String(units), pct: "units" },
    ];
  }
  const sides = solidFor(size);
  return [{ sides, value: sides === size ? face : null, label: String(face), real: size }];
}

/** The dice of a result; null when the faces do not fit its dice. */
export function diceFor(res: ThrownRoll | null): TrayDie[] | null {
  if (!res?.rolls?.length) return null;
  const terms = [...res.expr.matchAll(/(\d*)d(\d+)/gi)].map(([, n, size]) => ({
    n: n ? Number(n) : 1,
    size: Number(size),
  }));
  const only = terms[0];
  if (only?.n === 1 && terms.length === 1 && isPair(res)) {
    const dropped = res.rolls[0] === res.keep ? 1 : 0;
    return res.rolls.flatMap((face, i) =>
      diceOf(only.size, face).map((die) => (i === dropped ? { ...die, dropped: true } : die)),
    );
  }
  if (terms.reduce((sum, { n }) => sum + n, 0) !== res.rolls.length) return null;
  const sizes = terms.flatMap(({ n, size }) => Array<number>(n).fill(size));
  return res.rolls.flatMap((face, i) => diceOf(sizes[i]!, face));
}

/** The natural d20 of a roll that begins with a single one, or the one that counts of a pair; else null. */
export function naturalD20(res: ThrownRoll | null): number | null {
  if (!res?.rolls?.length) return null;
  if (isPair(res)) return res.keep ?? null;
  const face = res.rolls[0]!;
  return startsWithD20(res.expr.replace(/\s/g, "")) && face >= 1 && face <= 20 ? face : null;
}

/** The kinds of roll in which a natural 20 or 1 means something. */
const D20_TESTS: ReadonlySet<string> = new Set([
  "attack",
  "save",
  "check",
  "initiative",
  "death save",
  "death",
  "dice",
]);

/** The natural 20 or 1 that a throw of this kind marks, else null. */
export function markedNatural(res: ThrownRoll, kind: string): 20 | 1 | null {
  if (!startsWithD20(res.expr) || !(D20_TESTS.has(kind) || res.mode)) return null;
  const natural = naturalD20(res);
  return natural === 20 || natural === 1 ? natural : null;
}
