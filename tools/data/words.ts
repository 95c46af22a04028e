// The vocabulary of the rules that several kinds of rows share, and how figures are worded.

export const SIZES = ["Tiny", "Small", "Medium", "Large", "Huge", "Gargantuan"] as const;
export const CLASSES = [
  "Barbarian",
  "Bard",
  "Cleric",
  "Druid",
  "Fighter",
  "Monk",
  "Paladin",
  "Ranger",
  "Rogue",
  "Sorcerer",
  "Warlock",
  "Wizard",
] as const;

/** 1 to "1st". */
export function ordinal(n: number): string {
  const tens = n % 100;
  const ending = tens > 10 && tens < 14 ? "th" : (["th", "st", "nd", "rd"][n % 10] ?? "th");
  return `${n}${ending}`;
}

export const signed = (n: number): string => (n < 0 ? String(n) : `+${n}`);
export const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);
export const modifier = (score: number): number => Math.floor((score - 10) / 2);

/** The average of dice such as "2d6+3", rounded down. A plain number is its own average. */
export function average(dice: string): number {
  let total = 0;
  for (const [, sign, count, faces, flat] of dice.replace(/\s/g, "").matchAll(/([+-]?)(?:(\d*)d(\d+)|(\d+))/g)) {
    const value = faces ? (Number(count || 1) * (Number(faces) + 1)) / 2 : Number(flat);
    total += sign === "-" ? -value : value;
  }
  return Math.floor(total);
}

/** "2d6+3" as the books print it: "2d6 + 3". */
export const spacedDice = (dice: string): string => dice.replace(/\s/g, "").replace(/[+-]/g, " $& ");

/** "2d6+3" with its average: "10 (2d6 + 3)"; a plain number alone. */
export const diceWithAverage = (dice: string): string =>
  dice.includes("d") ? `${Math.max(1, average(dice))} (${spacedDice(dice)})` : dice;

/** "a, b, and c" */
export const listed = (parts: readonly string[], word = "and"): string =>
  parts.length < 3 ? parts.join(` ${word} `) : `${parts.slice(0, -1).join(", ")}, ${word} ${parts.at(-1)}`;

export const NUMBER_WORDS = ["no", "one", "two", "three", "four", "five", "six", "seven", "eight", "nine", "ten"];

/** By character codes, so that every machine sorts alike. */
export const compareNames = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);
