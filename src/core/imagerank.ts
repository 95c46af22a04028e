// Ranks pictures against a typed word so that the thing itself comes first: an English name puts its noun last.
import { asText } from "./read";

/** A picture as the search sees it. */
export interface NamedPicture {
  name?: string | null; // file name with its extension
  path?: string | null; // where it lies
}

/**
 * How well a picture matches: 0 the whole name, 1 its end, 2 whole words in it, 3 the start of a word, 4 anywhere, 5 only
 * the path, -1 nowhere.
 */
export type ImageRank = 0 | 1 | 2 | 3 | 4 | 5 | -1;

/** Text as lower-case words of a to z and 0 to 9, single spaces between them. */
export function nameWords(s: unknown): string {
  return asText(s || "")
    .toLowerCase()
    .replace(/[^a-z\d]+/g, " ")
    .trim();
}

/** How well a picture matches what was typed; 5 when nothing was. */
export function imageRank(asset: NamedPicture, q: string): ImageRank {
  const words = nameWords(q);
  if (!words) return 5;
  const name = nameWords(asset.name);
  const bare = name.replace(/ (?:png|jpe?g|webp|gif)$/, "");
  if (bare === words) return 0;
  const padded = ` ${bare} `;
  if (padded.endsWith(` ${words} `)) return 1;
  if (padded.includes(` ${words} `)) return 2;
  if (padded.includes(` ${words}`)) return 3;
  const typed = q.trim().toLowerCase();
  const holds = (text: unknown) =>
    nameWords(text).includes(words) ||
    asText(text || "")
      .toLowerCase()
      .includes(typed);
  if (holds(asset.name)) return 4;
  return holds(asset.path) ? 5 : -1;
}

/** The pictures that match, best first and else in the given order; at most `max`, or 24. */
export function rankImages<P extends NamedPicture>(assets: readonly P[], q: string, max?: number): P[] {
  const all = Array.isArray(assets) ? (assets as readonly P[]) : [];
  const cap = max && max > 0 ? max : 24;
  if (!nameWords(q)) return all.slice(0, cap);
  return all
    .map((asset) => ({ asset, rank: imageRank(asset, q) }))
    .filter(({ rank }) => rank >= 0)
    .sort((a, b) => a.rank - b.rank)
    .slice(0, cap)
    .map(({ asset }) => asset);
}
