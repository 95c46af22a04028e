// Which rows of a list a search finds first, and which of them are one line. Pure.
import { printingRank } from "../../../../catalogue/data";
import type { CatalogueRow } from "../../../../catalogue/rows";

/** How well a name matches: the same, its beginning, the beginning of a word, within one, not at all. */
function scoreOf(name: string, wanted: string): number {
  const at = name.indexOf(wanted);
  if (at < 0) return 4;
  if (at === 0) return name === wanted ? 0 : 1;
  return /[a-z0-9]/.test(name[at - 1]!) ? 3 : 2;
}

/**
 * The list by how well each name matches a search: the same, its beginning, the beginning of a word, within one, not at all.
 * Equal matches keep their order, and an empty search gives the list itself.
 */
export function rankByName<Item>(list: readonly Item[], q: string, nameOf: (item: Item) => string): readonly Item[] {
  const wanted = q.trim().toLowerCase();
  if (!wanted) return list;
  const scored = list.map((item) => ({ item, score: scoreOf(nameOf(item).toLowerCase(), wanted) }));
  return scored.sort((a, b) => a.score - b.score).map(({ item }) => item);
}

/** One line of the list: every printing of a name. */
export interface PickerSlot<Row extends CatalogueRow> {
  group: string; // its heading, "" for none
  rows: Row[]; // best printing first
  head: Row; // the one shown: the character's own, else the best
}

/** Folds rows of one name and group into one line each; those without a group come first. */
export function foldPrintings<Row extends CatalogueRow>(
  list: readonly Row[],
  groupOf?: (row: Row) => string,
  isChosen?: (row: Row) => boolean,
): PickerSlot<Row>[] {
  const slots = new Map<string, PickerSlot<Row>>();
  for (const row of list) {
    const group = groupOf?.(row) || "";
    const key = `${group}\0${row.name}`;
    const slot = slots.get(key);
    if (slot) slot.rows.push(row);
    else slots.set(key, { group, rows: [row], head: row });
  }
  const folded = [...slots.values()];
  for (const slot of folded) {
    slot.rows.sort((a, b) => printingRank(b) - printingRank(a));
    slot.head = (isChosen && slot.rows.find(isChosen)) || slot.rows[0]!;
  }
  return groupOf ? folded.sort((a, b) => Number(!!a.group) - Number(!!b.group)) : folded;
}
