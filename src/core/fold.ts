// How names and queries are made comparable.
import { asText } from "./read";

/** The words of a text without case, accents, apostrophes and punctuation. */
export function foldedWords(text: unknown): string[] {
  const letters = asText(text).normalize("NFD").toLowerCase();
  return letters.replace(/[\u0300-\u036f'‘’ʼ`]+/g, "").match(/[a-z0-9]+/g) ?? [];
}

/** The same, parted by one blank. */
export function fold(text: unknown): string {
  return foldedWords(text).join(" ");
}

/** A folded word without its plain plural ending. */
export function stem(word: string): string {
  if (word.length <= 3) return word;
  if (word.endsWith("ies") && word.length > 4) return `${word.slice(0, -3)}y`;
  if (/(?:ss|us|is)$/.test(word)) return word;
  if (/(?:xes|ches|shes|sses|zes)$/.test(word)) return word.slice(0, -2);
  return word.endsWith("s") ? word.slice(0, -1) : word;
}

/** The stemmed words of a text. */
export function tokens(text: unknown): string[] {
  return foldedWords(text).map(stem);
}

/** What several forms of a word have in common: "grappling", "grappled" and "grapple" are one. */
export function rootOf(word: string): string {
  return word.replace(/(...)(?:ing|ed|e)$/, "$1");
}

/** The same for each of the words. */
export function formOf(words: string): string {
  return words.split(" ").map(rootOf).join(" ");
}

/** The words of the same root: for "resting" also "rest". */
export function formsOf(word: string): string[] {
  const root = rootOf(word);
  return [root, `${root}e`, `${root}ed`, `${root}ing`];
}
