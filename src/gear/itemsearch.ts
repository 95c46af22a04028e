// Finding things by name in the item list, best first. Runs on every pause in typing, over thousands of rows.
import { foldSearch } from "../catalogue/data";
import type { ItemRow } from "../catalogue/rows";
import { normRarity } from "./inventory";

/** Most rows that a search gives. */
export const FOUND_MAX = 60;

interface Ware {
  row: ItemRow;
  name: string; // as `foldSearch` leaves it
  isMagic: boolean;
}

/** What is worked out once a row, beside the list that it is in. */
const shelves = new WeakMap<readonly ItemRow[], Ware[]>();

function shelfOf(items: readonly ItemRow[]): Ware[] {
  const known = shelves.get(items);
  if (known) return known;
  const shelf = items.map((row) => ({ row, name: foldSearch(row.name).trim(), isMagic: normRarity(row) !== "" }));
  shelves.set(items, shelf);
  return shelf;
}

/** How well a name fits, by where the query first stands in it: 0 is the name itself, 3 the middle of a word. */
function rankOf(name: string, query: string, at: number): 0 | 1 | 2 | 3 {
  if (name === query) return 0;
  if (at === 0) return 1;
  return /[a-z0-9]/.test(name[at - 1]!) ? 3 : 2;
}

/** The things whose name holds what was typed: the plain before the magic ones at each rank, and how many there are in all. */
export function findItems(items: readonly ItemRow[], typed: string): { found: ItemRow[]; total: number } {
  const query = foldSearch(typed).trim();
  if (query.length < 2) return { found: [], total: 0 };
  const ranked: ItemRow[][] = Array.from({ length: 8 }, () => []);
  let total = 0;
  for (const { row, name, isMagic } of shelfOf(items)) {
    const at = name.indexOf(query);
    if (at < 0) continue;
    total += 1;
    const rank = ranked[rankOf(name, query, at) * 2 + Number(isMagic)]!;
    if (rank.length < FOUND_MAX) rank.push(row);
  }
  return { found: ranked.flat().slice(0, FOUND_MAX), total };
}
