// Which rows of a list a search finds first, and which of them are one line. Pure.
import { byName } from "../../../../catalogue/byname";
import { printingRank } from "../../../../catalogue/data";
import type { CatalogueRow } from "../../../../catalogue/rows";

/**
 * The list by how well each name answers a search; those that only their text answers come last. Equal matches keep their
 * order, and an empty search gives the list itself.
 */
export function rankByName<Item>(list: readonly Item[], q: string, nameOf: (item: Item) => string): readonly Item[] {
  const wanted = q.trim().toLowerCase();
  if (!wanted) return list;
  const named = byName(list, wanted, (item) => nameOf(item).toLowerCase());
  const isNamed = new Set(named);
  return [...named, ...list.filter((item) => !isNamed.has(item))];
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
