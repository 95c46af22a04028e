// Several rows may bear one name: two printings, playtest versions, books, packs. The one set of rules that chooses.
import { packOf } from "../packs/marks";
import type { CatalogueRow, Edition, ProvenanceStamp, SpellRow } from "../rows";

/** The row's printing; the 2014 one when it names none. */
export function editionOf(row: { edition?: Edition | null } | null | undefined): Edition {
  return row?.edition || "classic";
}

/** "2024" or "2014". */
export function editionLabel(ed: Edition | null | undefined): "2024" | "2014" {
  return ed === "one" ? "2024" : "2014";
}

/** The stamp that a pick of this row keeps; null without a row. */
export function provenance(row: CatalogueRow): ProvenanceStamp;
export function provenance(row: CatalogueRow | null | undefined): ProvenanceStamp | null;
export function provenance(row: CatalogueRow | null | undefined): ProvenanceStamp | null {
  return row ? { ed: editionOf(row), source: row.source || "" } : null;
}

/** Where a row comes from. */
export interface EntryOrigin {
  kind: "pack" | "bundled";
  id: string | null; // the pack's
  name: string | null; // the pack's
  label: string; // the pack's name, or "bundled" with the source code
}

/** The origin of a row. */
export function originOf(row: CatalogueRow): EntryOrigin {
  const pack = packOf(row);
  if (pack) return { kind: "pack", id: pack.id, name: pack.name, label: pack.name };
  return { kind: "bundled", id: null, name: null, label: row?.source ? `bundled · ${row.source}` : "bundled" };
}

/** Whether a row comes from a content pack. */
export function isPackEntry(row: CatalogueRow | null | undefined): boolean {
  return packOf(row) !== null;
}

// ---------------------------------------------------------------- one row of a name

const CORE_BOOKS: readonly unknown[] = ["PHB", "XPHB"];

const points = (row: CatalogueRow, shipped: number, newest: number, released: number): number =>
  (isPackEntry(row) ? 0 : shipped) + (editionOf(row) === "one" ? newest : 0) + (row.ua === true ? 0 : released);

/** The row to take of several of one name when nobody chose: shipped before a pack's, then 2024, then released. Null for none. */
export function preferNewest<Row extends CatalogueRow>(rows: readonly Row[]): Row | null {
  let best: Row | null = null;
  let most = -1;
  for (const row of rows) {
    const score = row ? points(row, 8, 4, 2) : -1;
    if (score > most) [best, most] = [row, score];
  }
  return best;
}

/** Order of rows of one name that a picker folds into one; the highest is shown. -1 without a row. */
export function printingRank(row: CatalogueRow | null | undefined): number {
  return row ? points(row, 16, 8, 2) + (CORE_BOOKS.includes(row.source) ? 4 : 0) : -1;
}

/** Of two spells of one name: the wanted printing, then the one its file prefers, then the shipped one, then the first. */
export function betterSpell(a: SpellRow, b: SpellRow, ed?: Edition | null): SpellRow {
  const tests: ((row: SpellRow) => boolean)[] = [
    (row) => !!ed && editionOf(row) === ed,
    (row) => row.preferred === true,
    (row) => !isPackEntry(row),
  ];
  const telling = tests.find((test) => test(a) !== test(b));
  return telling?.(b) ? b : a;
}

/** Every row of exactly this name. */
export function allNamed<Row extends CatalogueRow>(list: readonly Row[] | null | undefined, name: string): Row[] {
  return (list ?? []).filter((row) => row?.name === name);
}

function exact<Row extends CatalogueRow>(named: readonly Row[], ed: string | null, source: string | null): Row | null {
  return preferNewest(named.filter((row) => (!ed || editionOf(row) === ed) && (!source || row.source === source)));
}

/**
 * The row that a stored pick means: by its stamp as far as that goes, then by the character's printing, then the newest.
 * `pref` may be the printing alone, as old characters have it. Names compare exactly. Null when no row bears the name.
 */
export function findEntry<Row extends CatalogueRow>(
  list: readonly Row[] | null | undefined,
  name: string | null | undefined,
  pref?: ProvenanceStamp | Edition | null,
  charEd?: Edition | null,
): Row | null {
  if (!name) return null;
  const named = allNamed(list, name);
  const stamp = typeof pref === "string" ? { ed: pref, source: null } : pref;
  const [ed, source] = [stamp?.ed || null, stamp?.source || null];
  return (
    (ed && source && exact(named, ed, source)) ||
    (ed && exact(named, ed, null)) ||
    (source && exact(named, null, source)) ||
    (charEd && exact(named, charEd, null)) ||
    preferNewest(named)
  );
}

/** The first row of the name in that printing, else in any, else null. */
export function findByName<Row extends CatalogueRow>(
  list: readonly Row[],
  name: string,
  edition?: Edition,
): Row | null {
  const named = allNamed(list, name);
  return named.find((row) => edition && editionOf(row) === edition) ?? named[0] ?? null;
}

/** True when both printings have a row of the name. */
export function nameInBothEditions(list: readonly CatalogueRow[], name: string): boolean {
  return new Set(allNamed(list, name).map(editionOf)).size > 1;
}

/** Every row of the name, in any case, with its origin. */
export function resolveAll<Row extends CatalogueRow>(
  list: readonly Row[] | null | undefined,
  name: string,
): { entry: Row; origin: EntryOrigin }[] {
  const wanted = (name || "").toLowerCase();
  return (list ?? [])
    .filter((row) => row && (row.name || "").toLowerCase() === wanted)
    .map((entry) => ({ entry, origin: originOf(entry) }));
}

/** The first row of the name that is shipped, else the first of any, else null. */
export function resolvePreferred<Row extends CatalogueRow>(
  list: readonly Row[] | null | undefined,
  name: string,
): { entry: Row; origin: EntryOrigin } | null {
  const all = resolveAll(list, name);
  return all.find(({ origin }) => origin.kind === "bundled") ?? all[0] ?? null;
}

// ---------------------------------------------------------------- what pickers show

const SHOW_UA = "jwp_show_ua";

/** The device's switch for playtest rows; off when it cannot be read. */
export function showUA(): boolean {
  try {
    return localStorage.getItem(SHOW_UA) === "1";
  } catch {
    return false; // storage may be blocked: playtest rows are an extra
  }
}

/** Turns playtest rows on or off; a device that refuses to store that keeps the old setting. */
export function setShowUA(on: boolean): void {
  try {
    localStorage.setItem(SHOW_UA, on ? "1" : "0");
  } catch {
    // the switch springs back, which says it all
  }
}

/** The rows that a picker may show, as a new list. Playtest rows follow the device's switch unless `ua` says otherwise. */
export function catalogue<Row extends CatalogueRow>(
  list: readonly Row[] | null | undefined,
  opts?: { edition?: Edition | "all"; ua?: boolean | null },
): Row[] {
  const edition = opts?.edition ?? "all";
  const playtest = opts?.ua ?? showUA();
  return (list ?? []).filter(
    (row) => row && (edition === "all" || editionOf(row) === edition) && (playtest || row.ua !== true),
  );
}

/** How many playtest rows a list holds. */
export function uaCount(list: readonly CatalogueRow[] | null | undefined): number {
  return (list ?? []).filter((row) => row?.ua === true).length;
}
