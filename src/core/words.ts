// Small things that every screen does to words.
import { asText } from "./read";

/** With its first letter a capital. */
export function capital(words: string): string {
  return words.charAt(0).toUpperCase() + words.slice(1);
}

/** A count with its word: "1 hero", "3 heroes". */
export function counted(n: number, one: string, many = `${one}s`): string {
  return `${n} ${n === 1 ? one : many}`;
}

const ENTITIES = new Map([
  ["&", "&amp;"],
  ["<", "&lt;"],
  [">", "&gt;"],
  ['"', "&quot;"],
  ["'", "&#39;"],
]);

/** Text made safe for markup and quoted attributes; null and undefined give "". */
export function esc(s: unknown): string {
  return asText(s).replace(/[&<>"']/g, (char) => ENTITIES.get(char) ?? char);
}
