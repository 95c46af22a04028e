// A roll: what an expression says, which faces fell, and the finished roll in figures and in words.
// Nothing here reports a roll or shows it. Advantage and disadvantage touch only a roll of one single d20.
import type { RollMode } from "../../combat/modes";
import { parseDiceExpr } from "../dice";
import { getFaces, type PairOptions, pairApplies, randomFaces } from "../physdice";
import { asText } from "../read";

/** Dice of one kind. */
export interface RollTerm {
  n: number; // dice, 1 to 40
  faces: number; // of the die, 2 to 100
  sign: 1 | -1; // adds or takes away
}

/** An expression that was read. */
export interface ParsedRoll {
  terms: RollTerm[]; // as written, never empty
  bonus: number; // sum of the whole numbers
  n: number; // dice and faces of the first term
  faces: number;
}

/** One finished roll. Until it is reported, whoever has it may change `total` and `note`. */
export interface RollResult {
  total: number; // what counts in the end
  rolls: number[]; // every face, in the order of the dice; both d20s of a pair; none for a flat amount
  expr: string; // as it was asked for
  note: string; // "adv" or "dis" for a pair, then remarks; "" for none
  keep: number; // the d20 that counts of a pair, else the sum of the faces with their signs
  bonus: number; // the flat part
  mode?: RollMode; // of a pair; absent or "" for any other roll
  phys?: true; // typed from real dice
}

/** What a roll is for. The kinds named here have rules of their own; any other text is as good. */
export type RollKind =
  | "attack"
  | "save"
  | "check"
  | "initiative" // Lucky may roll a 1 again
  | "damage" // never below 0, nor is a hit die
  | "hit die"
  | "death save"
  | "Second Wind"
  | "gold"
  | "potion"
  | "recharge" // take effect at once: never typed in again
  | "dice" // the dice drawer's, which shows them itself
  | (string & {});

// ---------------------------------------------------------------- rolling

/** Reads signed dice and whole numbers, such as "2d6+1d4-1"; null for anything else. Too large is refused, never clamped. */
export function parseDice(expr: unknown): ParsedRoll | null {
  const read = parseDiceExpr(asText(expr));
  if (!read) return null;
  const terms = read.terms.map(({ n, sides, sign }): RollTerm => ({ n, faces: sides, sign }));
  const [{ n, faces }] = terms as [RollTerm];
  return { terms, bonus: read.mod, n, faces };
}

const sum = (faces: readonly number[]) => faces.reduce((total, face) => total + face, 0);

/** The d20 that counts of a pair. */
const better = (mode: "adv" | "dis", pair: readonly number[]) => Math[mode === "adv" ? "max" : "min"](...pair);

/** The result of given faces: one list a term, or both d20s of a pair in one list. */
export function rollWith(
  expr: string,
  parsed: ParsedRoll,
  faces: readonly (readonly number[])[],
  opts: PairOptions = {},
): RollResult {
  const rolls = faces.flat();
  const mode: RollMode = pairApplies(parsed, opts) ? (opts.adv ? "adv" : "dis") : "";
  const keep = mode ? better(mode, rolls) : sum(parsed.terms.map(({ sign }, i) => sign * sum(faces[i] ?? [])));
  return { total: keep + parsed.bonus, rolls, expr, note: mode, keep, bonus: parsed.bonus, mode };
}

/** A random roll at once; null for an expression that cannot be read. */
export function roll(expr: string, opts: PairOptions = {}): RollResult | null {
  const parsed = parseDice(expr);
  return parsed && rollWith(expr, parsed, randomFaces(parsed, opts), opts);
}

/** Adds a remark to a roll's note. */
export function remark(res: RollResult, words: string): void {
  res.note = res.note ? `${res.note} ${words}` : words;
}

/**
 * A roll with random or typed faces, as the device's switch says; `ask` has them typed in any case. Null when the expression
 * cannot be read or the player closed the box. Never rejects.
 */
export async function rollAsk(
  expr: string,
  opts: PairOptions = {},
  meta: { label?: string; ask?: boolean } = {},
): Promise<RollResult | null> {
  const parsed = parseDice(expr);
  if (!parsed) return null;
  const { label = "", ask = false } = meta;
  const got = await getFaces(parsed, { adv: !!opts.adv, dis: !!opts.dis, label, expr, ask, noDigital: ask });
  if (!got) return null;
  const res = rollWith(expr, parsed, got.faces, opts);
  if (got.phys) res.phys = true;
  const summed = got.summed.flatMap((i) => parsed.terms[i] ?? []).map(({ n, faces }) => `${n}d${faces}`);
  if (summed.length) remark(res, `(${summed.join(", ")} typed as a sum)`);
  return res;
}

/** Brings damage and hit dice below 0 up to 0, in place, and notes it. Gives the same result back. */
export function floorDamage(res: RollResult, kind: RollKind): RollResult {
  if ((kind === "damage" || kind === "hit die") && res.total < 0) {
    res.total = 0;
    remark(res, "(minimum 0)");
  }
  return res;
}

/** A new result in which the d20 that counted is rolled again and shows `face`; the other die of a pair still stands. */
export function rerollD20({ expr, bonus, mode = "", keep, rolls }: RollResult, face: number): RollResult {
  const counted = mode ? rolls.indexOf(keep) : 0;
  const now = rolls.map((old, i) => (i === counted ? face : old));
  const kept = mode ? better(mode, now) : keep - rolls[0]! + face;
  return { total: kept + bonus, rolls: now, expr, note: mode, keep: kept, bonus, mode };
}

/** Effects that stand as soon as they are rolled: a second roll could not take them back. */
const TAKES_EFFECT: readonly RollKind[] = ["hit die", "death save", "Second Wind", "gold", "potion", "recharge"];

/** Whether the player may type a random roll in again from real dice. */
export function canReenter(res: RollResult | null, kind: RollKind): boolean {
  if (!res || res.phys || !res.rolls.length || kind === "dice") return false;
  return !TAKES_EFFECT.includes(kind) && parseDice(res.expr) !== null;
}

// ---------------------------------------------------------------- in words

/** The player's own choice: disadvantage, neither, advantage. */
export type ModeChoice = -1 | 0 | 1;

/** The three choices, in the order of their buttons. */
export const ROLL_MODES: readonly (readonly [value: ModeChoice, long: string, short: string])[] = [
  [-1, "Disadvantage", "Dis"],
  [0, "Normal", "Normal"],
  [1, "Advantage", "Adv"],
];

/** "Advantage" or "Disadvantage"; "" for any other roll. */
export function rollModeWord(res: RollResult): string {
  return res.mode === "adv" ? "Advantage" : res.mode === "dis" ? "Disadvantage" : "";
}

/** Faces named in a line. */
const FACES_SHOWN = 12;

function diceWords(expr: string): string {
  const words = parseDice(expr)?.terms.map(({ n, faces, sign }, i) => {
    const joint = sign < 0 ? "-" : i ? "+" : "";
    return `${joint}${n === 1 ? "" : n}d${faces}`;
  });
  return words?.join("") ?? expr;
}

/** A roll in one line: "d20 (15, 8 → 15) +1 = 16 · Advantage"; "" without one. */
export function rollLine(res: RollResult | null): string {
  if (!res) return "";
  const { rolls, keep, bonus, total } = res;
  const mode = rollModeWord(res);
  const more = rolls.length > FACES_SHOWN ? ", …" : "";
  const kept = mode && rolls.length === 2 ? ` → ${keep}` : "";
  const faces = rolls.length ? ` (${rolls.slice(0, FACES_SHOWN).join(", ")}${more}${kept})` : "";
  const flat = bonus ? ` ${bonus < 0 ? "-" : "+"}${Math.abs(bonus)}` : "";
  return `${diceWords(res.expr)}${faces}${flat} = ${total}${mode && ` · ${mode}`}`;
}

/** A roll's note without the mode, which its line tells already. */
export function rollNote(res: RollResult): string {
  return res.note.replace(/^(?:adv|dis)\b\s*/, "").trim();
}

/** A label and a roll's note in one; a note that the label already holds, word for word, is not said twice. */
export function mergeNote(label: string, note: string): string {
  const words = (text: string) =>
    ` ${
      text
        .toLowerCase()
        .match(/[\p{L}\p{N}]+/gu)
        ?.join(" ") ?? ""
    } `;
  const said = label.trim();
  if (!said || !note) return said || note;
  return words(said).includes(words(note)) ? said : `${said} · ${note}`;
}

/** Whether a text tells a roll ("2d6+3 = 10") rather than a sentence. */
export function isRollLine(text: unknown): boolean {
  return /(?:^|[^a-z\d])\d*d\d+(?!\w)[^=]*=\s*[-−]?\d/i.test(asText(text));
}
