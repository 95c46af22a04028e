// The suite's one dice grammar.

/** Dice in one term. */
export const DICE_TERM_MAX = 40;
/** Dice in a whole expression, those that a keep rule drops included. */
export const DICE_MAX = 60;
/** Fewest faces of a die. */
export const DICE_SIDES_MIN = 2;
/** Most faces of a die. */
export const DICE_SIDES_MAX = 100;
/** Largest whole number in an expression. */
export const DICE_MOD_MAX = 999;
/** Largest multiplier. */
export const DICE_MULT_MAX = 100000;

const TEXT_MAX = 200;

/** Dice of one kind, such as 2d6 or 4d6kh3. */
export interface DiceTerm {
  n: number; // dice rolled, 1 to 40
  sides: number; // faces, 2 to 100
  sign: 1 | -1; // adds or takes away
  keep?: number; // how many of them count, 1 to n
  high?: boolean; // with `keep`: the highest count, else the lowest
}

/** An expression that was read. It stands for (signed dice + mod) × mult + add, and each name's value with its sign. */
export interface DiceExpr {
  terms: DiceTerm[]; // as written, never empty
  mod: number; // sum of the whole numbers
  extra: { name: string; sign: 1 | -1 }[]; // names whose value the caller knows; only with allowNames
  mult: number; // 1 without a multiplier
  add: number; // numbers written after the multiplier
  text: string; // respelled: no blanks, "1d6" for "d6"
}

/** What the grammar takes beyond dice and whole numbers. */
export interface DiceOptions {
  allowKeep?: boolean; // "4d6kh3", "2d20kl1"
  allowMult?: boolean; // "8d6*1000", "2d6x10+5"
  allowNames?: boolean; // "1d10+summonSpellLevel"
}

const MULTIPLIED = /^(.+)[*xX×](\d+)((?:[+-]\d+)*)$/;

const within = (n: number, low: number, high: number) => n >= low && n <= high;

/** Reads a dice expression; null when it is not one or breaks a limit. Rolls nothing. */
export function parseDiceExpr(expr: unknown, opts?: DiceOptions | null): DiceExpr | null {
  if (typeof expr !== "string") return null;
  const { allowKeep, allowMult, allowNames } = opts ?? {};
  const written = expr.replace(/\s+/g, "");
  if (!within(written.length, 1, TEXT_MAX)) return null;

  const multiplied = allowMult ? MULTIPLIED.exec(written) : null;
  const [, before = written, factor = "1", after = ""] = multiplied ?? [];
  const mult = Number(factor);
  const added = (after.match(/[+-]\d+/g) ?? []).map(Number);
  if (!within(mult, 1, DICE_MULT_MAX) || added.some((n) => Math.abs(n) > DICE_MOD_MAX)) return null;
  const add = added.reduce((sum, n) => sum + n, 0);

  const read: DiceExpr = { terms: [], mod: 0, extra: [], mult, add, text: "" };
  const item = /([+-]?)(?:(\d*)d(\d+)(?:k([hl])(\d+))?|(\d+)|([a-z]+))/iy;
  let dice = 0;
  while (item.lastIndex < before.length) {
    const isFirst = item.lastIndex === 0;
    const found = item.exec(before);
    if (!found) return null;
    const [, signText, count, sidesText, keepEnd, keepCount, whole, name] = found;
    if (!isFirst && !signText) return null;
    const sign = signText === "-" ? -1 : 1;
    let spelled = "";

    if (sidesText) {
      const term: DiceTerm = { n: Number(count || 1), sides: Number(sidesText), sign };
      dice += term.n;
      if (!within(term.n, 1, DICE_TERM_MAX) || dice > DICE_MAX) return null;
      if (!within(term.sides, DICE_SIDES_MIN, DICE_SIDES_MAX)) return null;
      spelled = `${term.n}d${term.sides}`;
      if (keepEnd) {
        term.keep = Number(keepCount);
        term.high = keepEnd.toLowerCase() === "h";
        if (!allowKeep || multiplied || !within(term.keep, 1, term.n)) return null;
        spelled += `k${term.high ? "h" : "l"}${term.keep}`;
      }
      read.terms.push(term);
    } else if (whole) {
      const n = Number(whole);
      if (n > DICE_MOD_MAX) return null;
      read.mod += sign * n;
      spelled = String(n);
    } else if (name) {
      if (!allowNames || multiplied || !within(name.length, 2, 40)) return null;
      read.extra.push({ name, sign });
      spelled = name;
    }
    read.text += (sign < 0 ? "-" : isFirst ? "" : "+") + spelled;
  }
  if (!read.terms.length) return null;
  if (multiplied) read.text += `*${mult}${add > 0 ? "+" : ""}${add || ""}`;
  return read;
}
