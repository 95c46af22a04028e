// What happens to the hero: "item +key; hp -1d4 (cold water)".
import { fmtMod } from "../../../catalogue/data";
import { isNumber, isRecord } from "../../../core/read";
import { type AdventureEffect, CONDITIONS, isDice, MAX_AMOUNT } from "../format";

type EffectKind = "item" | "flag" | "cond" | "gold" | "xp" | "hp";

const KINDS: readonly EffectKind[] = ["item", "flag", "cond", "gold", "xp", "hp"];
const SIGNED_NAME = /^[+-][a-z0-9][a-z0-9-]*$/;

/** Reads "item +key; hp -1d4 (cold water)". Each piece that it cannot read adds a message, and the others count. */
export function parseEffects(text: string): { effects: AdventureEffect[]; errors: string[] } {
  const effects: AdventureEffect[] = [];
  const errors: string[] = [];
  for (const piece of text.split(";").map((part) => part.trim())) {
    if (!piece) continue;
    const { rest, why } = splitReason(piece);
    const read = parseEffect(rest);
    if (typeof read === "string") errors.push(`"${piece}"${read}`);
    else effects.push(why ? { ...read, why } : read);
  }
  return { effects, errors };
}

/** Takes the reason in parentheses off the end. */
function splitReason(piece: string): { rest: string; why: string } {
  const open = piece.lastIndexOf("(");
  if (open < 0 || piece.indexOf(")", open) !== piece.length - 1) return { rest: piece, why: "" };
  return { rest: piece.slice(0, open).trim(), why: piece.slice(open + 1, -1).trim() };
}

/** One effect, or what follows the quoted piece in the message about it. */
function parseEffect(text: string): AdventureEffect | string {
  const [, word = "", given = ""] = /^(item|flag|cond|gold|xp|hp)\s(.*)$/is.exec(text) ?? [];
  const kind = word.toLowerCase() as EffectKind;
  const value = given.replace(/\s/g, "");
  if (!value) return ' is not an effect (try "item +key", "gold +10", "hp -1d4")';
  // A whole number may be written "-0": adding 0 takes the sign off.
  if (kind === "gold" || kind === "xp") {
    if (!/^[+-]?\d{1,7}$/.test(value)) return `: ${kind} takes a whole number`;
    return kind === "gold" ? { gold: Number(value) + 0 } : { xp: Number(value) + 0 };
  }
  if (kind === "hp") {
    if (/^[+-]?\d{1,4}$/.test(value)) return { hp: Number(value) + 0 };
    return /^[+-]/.test(value) && isDice(value) ? { hp: value } : ": hp takes +N, -N or dice like -1d6";
  }
  const name = value.toLowerCase();
  if (!SIGNED_NAME.test(name)) return `: write ${kind} +name or ${kind} -name`;
  return { [kind]: name } as unknown as AdventureEffect;
}

/** One effect as text. */
export function effectText(effect: AdventureEffect): string {
  const kind = KINDS.find((key) => key in effect);
  const value = kind && (effect as Record<EffectKind, string | number>)[kind];
  const why = effect.why ? ` (${effect.why})` : "";
  return `${kind} ${typeof value === "number" ? fmtMod(value) : value}${why}`;
}

/** A list of effects as text, parted by semicolons. */
export function effectsText(list: readonly AdventureEffect[]): string {
  return list.map(effectText).join("; ");
}

/** What is wrong with a received effect, or null. */
export function checkEffect(value: unknown): string | null {
  if (!isRecord(value)) return "an effect is not an object";
  const kinds = KINDS.filter((key) => Object.hasOwn(value, key));
  const [kind] = kinds;
  if (!kind || kinds.length > 1) return "an effect must be exactly one of item, flag, cond, gold, xp, hp";
  const given = value[kind];
  if (kind === "gold" || kind === "xp") {
    const isAmount = Number.isInteger(given) && Math.abs(given as number) <= MAX_AMOUNT;
    if (!isAmount) return `${kind} must be a whole number`;
  } else if (kind === "hp") {
    const isPoints = isNumber(given) && Math.abs(given) < 10_000;
    if (!isPoints && !isDice(given)) return 'hp must be a number or dice like "-1d6"';
  } else {
    if (typeof given !== "string" || !SIGNED_NAME.test(given)) return `${kind} must be "+name" or "-name"`;
    const name = given.slice(1);
    if (kind === "cond" && !CONDITIONS.some((cond) => cond === name)) return `"${name}" is not a condition`;
  }
  return value.why === undefined || typeof value.why === "string" ? null : "why must be text";
}
