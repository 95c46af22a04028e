// Backgrounds that only say "as that one", which some importers leave unresolved.
import type { BackgroundRow } from "../rows";
import { isPackEntry } from "./printings";

/** Copying row to copied row, each as its name and source. */
const COPIES = new Map([
  ["Augen Trust (Spy)|EGW", "Variant Criminal (Spy)|PHB"],
  ["Baldur's Gate Acolyte|BGDIA", "Acolyte|PHB"],
  ["Baldur's Gate Charlatan|BGDIA", "Charlatan|PHB"],
  ["Baldur's Gate Criminal|BGDIA", "Criminal|PHB"],
  ["Baldur's Gate Entertainer|BGDIA", "Entertainer|PHB"],
  ["Baldur's Gate Folk Hero|BGDIA", "Folk Hero|PHB"],
  ["Baldur's Gate Guild Artisan|BGDIA", "Guild Artisan|PHB"],
  ["Baldur's Gate Hermit|BGDIA", "Hermit|PHB"],
  ["Baldur's Gate Noble|BGDIA", "Noble|PHB"],
  ["Baldur's Gate Outlander|BGDIA", "Outlander|PHB"],
  ["Baldur's Gate Sage|BGDIA", "Sage|PHB"],
  ["Baldur's Gate Sailor|BGDIA", "Sailor|PHB"],
  ["Baldur's Gate Soldier|BGDIA", "Soldier|PHB"],
  ["Baldur's Gate Urchin|BGDIA", "Urchin|PHB"],
  ["Cobalt Scholar (Sage)|EGW", "Sage|PHB"],
  ["Initiate (Dissenter)|PSA", "Initiate|PSA"],
  ["Luxonborn (Acolyte)|EGW", "Acolyte|PHB"],
  ["Myriad Operative (Criminal)|EGW", "Criminal|PHB"],
  ["Revelry Pirate (Sailor)|EGW", "Sailor|PHB"],
  ["Variant Criminal (Spy)|PHB", "Criminal|PHB"],
  ["Variant Entertainer (Gladiator)|PHB", "Entertainer|PHB"],
  ["Variant Noble (Knight)|PHB", "Noble|PHB"],
  ["Variant Noble (Retainers)|PHB", "Noble|PHB"],
  ["Variant Sailor (Pirate)|PHB", "Sailor|PHB"],
  ["Vizier (Dissenter)|PSA", "Vizier|PSA"],
]);
const LONGEST_CHAIN = 3;

const FILLED = ["skills", "tools", "languages", "feats", "ability", "equipment", "text"] as const;
const GRANTS = ["skills", "tools", "languages", "feats"] as const;

const isEmpty = (value: unknown): boolean => !value || (Array.isArray(value) && !value.length);
const grantsNothing = (row: BackgroundRow): boolean => GRANTS.every((field) => isEmpty(row[field]));
const keyOf = (row: BackgroundRow): string => `${row.name}|${row.source}`;

const repaired = new WeakMap<readonly BackgroundRow[], BackgroundRow[]>();

/** Fills in the shipped rows that copy another, and puts those that still grant nothing last. One answer a list. */
export function resolveBackgroundCopies(list: BackgroundRow[]): BackgroundRow[] {
  const known = repaired.get(list);
  if (known) return known;
  const shipped = new Map(list.filter((row) => row && !isPackEntry(row)).map((row) => [keyOf(row), row]));
  const rows = list.map((row) => (row && !isPackEntry(row) && grantsNothing(row) ? filledIn(row, shipped) : row));
  const isBare = (row: BackgroundRow): boolean => !!row && grantsNothing(row);
  const result = [...rows.filter((row) => !isBare(row)), ...rows.filter(isBare)];
  repaired.set(list, result);
  return result;
}

function filledIn(row: BackgroundRow, shipped: ReadonlyMap<string, BackgroundRow>): BackgroundRow {
  let key = keyOf(row);
  for (let step = 0; step < LONGEST_CHAIN; step++) {
    key = COPIES.get(key) ?? "";
    const source = shipped.get(key);
    if (source && !grantsNothing(source)) {
      const missing = FILLED.filter((field) => isEmpty(row[field]) && !isEmpty(source[field]));
      return { ...row, ...Object.fromEntries(missing.map((field) => [field, source[field]])) };
    }
  }
  return row;
}
