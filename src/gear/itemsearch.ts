// Finding things by name in the item list, best first. Runs on every pause in typing, over thousands of rows.
import { nameRank } from "../catalogue/byname";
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

/** The things whose name holds what was typed: the plain before the magic ones at each rank, and how many there are in all. */
export function findItems(items: readonly ItemRow[], typed: string): { found: ItemRow[]; total: number } {
  const query = foldSearch(typed).trim();
  if (query.length < 2) return { found: [], total: 0 };
  const ranked: ItemRow[][] = Array.from({ length: 10 }, () => []);
  let total = 0;
  for (const { row, name, isMagic } of shelfOf(items)) {
    const nearness = nameRank(name, query);
    if (nearness === null) continue;
    total += 1;
    const rank = ranked[nearness * 2 + Number(isMagic)]!;
    if (rank.length < FOUND_MAX) rank.push(row);
  }
  return { found: ranked.flat().slice(0, FOUND_MAX), total };
}
