// The ids that characters and their files go by.
import { asText } from "../core/read";

const MAX_ID = 64;

/** Letters, digits, "_" and "-" of a text, at most 64, never beginning with "_"; may come out empty. */
export function idStem(text: string): string {
  return asText(text)
    .replace(/[^A-Za-z0-9 _-]/g, "")
    .trim()
    .replace(/ +/g, "_")
    .replace(/^_+/, "")
    .slice(0, MAX_ID);
}

/** A character's id for its name: the stem, or "unnamed". */
export function slug(text: string): string {
  return idStem(text) || "unnamed";
}

/**
 * The id itself when it is free, else the first free one of "id_2", "id_3" …, still at most 64 characters. `taken` must
 * come from a list that was certainly read.
 */
export function freeCharacterId(id: string, taken: ReadonlySet<string>): string {
  const base = id || "character";
  if (!taken.has(base)) return base;
  const withEnding = (ending: string | number) => `${base.slice(0, MAX_ID - 1 - `${ending}`.length)}_${ending}`;
  for (let n = 2; n < 500; n++) if (!taken.has(withEnding(n))) return withEnding(n);
  return withEnding(Date.now());
}
