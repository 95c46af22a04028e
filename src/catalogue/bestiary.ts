// Finding monsters: one row a name, by name or by challenge rating. Pure.
import { isNumber } from "../core/read";
import { byName } from "./byname";
import { catalogue, preferNewest } from "./data/printings";
import { foldSearch } from "./data/search";
import type { MonsterRow } from "./rows";

/** The fourteen types of creatures, in the order of a filter. */
export const CREATURE_TYPES = [
  "Aberration",
  "Beast",
  "Celestial",
  "Construct",
  "Dragon",
  "Elemental",
  "Fey",
  "Fiend",
  "Giant",
  "Humanoid",
  "Monstrosity",
  "Ooze",
  "Plant",
  "Undead",
] as const;

/** A monster as the search sees it. */
export interface SearchableMonster {
  m: MonsterRow;
  hay: string; // its folded name
  cr: number | null; // challenge rating
}

const byText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

/** The bestiary by name, one row a name. `ua`: playtest rows too. */
export function bestiaryRows(list: readonly MonsterRow[], ua: boolean): SearchableMonster[] {
  const named = new Map<string, MonsterRow[]>();
  for (const m of catalogue(list, { ua })) {
    if (typeof m.name !== "string" || !m.name) continue;
    const hay = foldSearch(m.name);
    const same = named.get(hay);
    if (same) same.push(m);
    else named.set(hay, [m]);
  }
  return [...named]
    .map(([hay, rows]) => {
      const m = preferNewest(rows) ?? rows[0]!;
      return { m, hay, cr: isNumber(m.cr) ? m.cr : null };
    })
    .sort((a, b) => byText(a.hay, b.hay));
}

const RATING = /\bcr *:? *(?:(\d+) *\/ *(\d+)|(\d+(?:\.\d+)?))(?![\w.])/;

/** A search taken apart: "cr 1/2 goblin" asks for a rating and a name. */
export function parseQuery(q: string): { text: string; cr: number | null } {
  const folded = foldSearch(q).trim();
  const found = RATING.exec(folded);
  if (!found) return { text: folded, cr: null };
  const [all, over, under, plain] = found;
  return {
    text: foldSearch(folded.replace(all, " ")).trim(),
    cr: plain === undefined ? Number(over) / Math.max(1, Number(under)) : Number(plain),
  };
}

const RESULTS_MAX = 30;
const SAME_CR = 0.000001;

/** Whether a monster has the challenge rating that a search asks for; null asks for none. */
export function isRated(cr: unknown, asked: number | null): boolean {
  return asked === null || (isNumber(cr) && Math.abs(cr - asked) < SAME_CR);
}

/** The rows that answer a search, the nearest names first, at most 30. None for an empty search. */
export function searchMonsters(rows: readonly SearchableMonster[], q: string): SearchableMonster[] {
  const { text, cr } = parseQuery(q);
  if (!text && cr === null) return [];
  const rated = rows.filter((one) => isRated(one.cr, cr));
  return byName(rated, text, ({ hay }) => hay).slice(0, RESULTS_MAX);
}
