// Who joins the Kit's fight: finding monsters, and making the entries. Pure but for the dice.
import { catalogue, foldSearch, mod, preferNewest } from "../../catalogue/data";
import type { MonsterRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { clamp } from "../../core/geo";
import type { Sheet } from "../../rules/types";
import { roll } from "../rolls/rolls";
import { int } from "./common";
import { type KitEncounter, type KitEntry, normEntry } from "./encounter";

/** A monster as the search sees it. */
export interface SearchableMonster {
  m: MonsterRow;
  hay: string; // its folded name
  cr: number | null; // challenge rating
}

const isNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);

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

/** The rows that answer a search, names that begin with it first, at most 30. None for an empty search. */
export function searchMonsters(rows: readonly SearchableMonster[], q: string): SearchableMonster[] {
  const { text, cr } = parseQuery(q);
  if (!text && cr === null) return [];
  const rated = rows.filter((one) => isRated(one.cr, cr));
  const begins = rated.filter(({ hay }) => hay.startsWith(text));
  const holds = rated.filter(({ hay }) => !hay.startsWith(text) && hay.includes(text));
  return [...begins, ...holds].slice(0, RESULTS_MAX);
}

/** A monster's hit points: the average, or rolled where asked for or where there is no average. */
export function monsterHp(m: MonsterRow, rollIt: boolean): number {
  const average = isNumber(m.hp) ? Math.max(0, Math.round(m.hp)) : 0;
  const rolled = (rollIt || !average) && m.hp_formula ? roll(m.hp_formula) : null;
  return rolled ? Math.max(1, rolled.total) : average;
}

/** The most copies of a monster that join at once. */
export const QTY_MAX = 12;

/** Entries for 1 to 12 of a monster, numbered on from those in the fight; one that comes alone keeps its plain name. */
export function monsterEntries(fight: KitEncounter, m: MonsterRow, qty: number, rollIt: boolean): KitEntry[] {
  const count = clamp(Math.trunc(qty), 1, QTY_MAX);
  const have = fight.entries.filter(({ mon }) => mon === m.name).length;
  return Array.from({ length: count }, (_, i) => {
    const hp = monsterHp(m, rollIt);
    return normEntry({
      name: count > 1 || have ? `${m.name} ${have + i + 1}` : m.name,
      kind: "monster",
      mon: m.name,
      initBonus: isNumber(m.init_bonus) ? m.init_bonus : mod(isNumber(m.dex) ? m.dex : 10),
      hp,
      maxHp: hp,
      ac: m.ac,
    })!;
  });
}

/** A character's entry, with its numbers as they are now. Without a sheet it still joins, with untracked hit points. */
export function pcEntry(c: CharacterRecord, s: Sheet | null): KitEntry {
  const dex = int(c.base?.dex, 10) + int(c.asi?.dex, 0);
  const maxHp = isNumber(s?.hpMax) && s.hpMax > 0 ? s.hpMax : 0;
  return normEntry({
    name: c.name || "Unnamed character",
    kind: "pc",
    charId: `${c.id}`,
    initBonus: isNumber(s?.init) ? s.init : mod(dex),
    maxHp,
    hp: maxHp && isNumber(s?.hpCur) ? s.hpCur : maxHp,
    ac: s?.ac,
  })!;
}
