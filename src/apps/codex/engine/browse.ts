// Lists of a kind, narrowed and in order, and single entries.
import { tokens } from "../../../core/fold";
import { isNumber, isRecord, record } from "../../../core/read";
import { recordsOf, textOf } from "../../../reading/fields";
import type { KindId } from "../../../reading/links";
import type {
  BrowseFilters,
  ClassExtra,
  CorpusEntry,
  CorpusRecord,
  EntryRef,
  EntryRow,
  EntryView,
  FacetValues,
  FeatureFacets,
  ItemFacets,
  ListResult,
  ListRow,
  MonsterFacets,
  OwnerExtra,
  SortId,
  SpellFacets,
} from "../corpus";
import { RARITY } from "../vocabulary";
import { type Entries, keyOf, rowOf } from "./entries";

// ---------------------------------------------------------------- filters

/** Whether one of the values is wanted. Everything is when nothing was picked. */
const picked = (wanted: unknown, ...values: unknown[]): boolean =>
  !Array.isArray(wanted) || !wanted.length || values.some((value) => wanted.includes(value));

const answers = (wanted: unknown, value: boolean): boolean => wanted !== (value ? "no" : "yes");

/** Whether a number lies between two others; without a number, only where neither is set. */
function between(value: number | null, min: number | undefined, max: number | undefined): boolean {
  if (min == null && max == null) return true;
  return value !== null && value >= (min ?? value) && value <= (max ?? value);
}

function passesSpell(spell: SpellFacets, f: BrowseFilters): boolean {
  const has = { V: spell.v, S: spell.s, M: spell.m, noM: !spell.m };
  return (
    picked(f.level, spell.level) &&
    picked(f.school, spell.school) &&
    picked(f.cls, ...spell.classes) &&
    picked(f.cast, spell.cast) &&
    picked(f.range, spell.range) &&
    answers(f.conc, spell.conc) &&
    answers(f.ritual, spell.ritual) &&
    (!Array.isArray(f.comp) || f.comp.every((part) => has[part] ?? true)) &&
    picked(f.dmg, ...spell.dmg) &&
    picked(f.save, ...spell.saves)
  );
}

function passesMonster(monster: MonsterFacets, f: BrowseFilters): boolean {
  return (
    between(monster.cr, f.crMin, f.crMax) &&
    picked(f.type, monster.type) &&
    picked(f.size, ...monster.sizes) &&
    picked(f.align, monster.align) &&
    answers(f.legendary, monster.legendary)
  );
}

function passesItem(item: ItemFacets, f: BrowseFilters): boolean {
  return (
    (f.variants === true || !item.variant) &&
    picked(f.cat, item.cat) &&
    picked(f.rarity, item.rarity) &&
    answers(f.attune, item.attune) &&
    between(item.cost, f.costMin, f.costMax) &&
    between(item.weight, f.weightMin, f.weightMax)
  );
}

/** The test that the filters make of a kind's entries. */
function filterOf(kind: KindId, filters: BrowseFilters | null | undefined): (entry: CorpusEntry) => boolean {
  if (!filters) return () => true;
  const words = tokens(filters.name);
  return ({ called, facets }) =>
    (!words.length || called.some((name) => words.every((word) => name.includes(word)))) &&
    (kind !== "spell" || passesSpell(facets as SpellFacets, filters)) &&
    (kind !== "monster" || passesMonster(facets as MonsterFacets, filters)) &&
    (kind !== "item" || passesItem(facets as ItemFacets, filters)) &&
    (kind !== "feature" || picked(filters.cls, (facets as FeatureFacets).cls));
}

// ---------------------------------------------------------------- lists

const ofKind = (entries: Entries, kind: string): readonly CorpusEntry[] => entries.byKind.get(kind) ?? [];

/** Every entry of a kind that passes the filters. */
export function listEntries(entries: Entries, kind: KindId, filters?: BrowseFilters | null, sort?: SortId): ListResult {
  const rows = ofKind(entries, kind)
    .filter(filterOf(kind, filters))
    .map((entry) => ({ entry, place: placeOf(entry, sort), name: entry.name.toLowerCase() }))
    .sort((a, b) => a.place - b.place || (a.name < b.name ? -1 : a.name > b.name ? 1 : 0))
    .map(({ entry }) => listRow(entry));
  return { kind, count: rows.length, rows };
}

/** What a kind is ordered by before the name. What has no rating or no price comes last. */
function placeOf({ kind, facets }: CorpusEntry, sort: SortId | undefined): number {
  if (kind === "spell" && sort === "level") return (facets as SpellFacets).level;
  if (kind === "monster" && sort === "cr") return (facets as MonsterFacets).cr ?? Number.MAX_VALUE;
  if (kind === "item" && sort === "rarity") return RARITY.indexOf((facets as ItemFacets).rarity);
  if (kind === "item" && sort === "cost") return (facets as ItemFacets).cost ?? Number.MAX_VALUE;
  return 0;
}

function listRow(entry: CorpusEntry): ListRow {
  const { kind, recs } = entry;
  const row: ListRow = rowOf(entry);
  if (kind === "spell") {
    const { level, classes } = entry.facets as SpellFacets;
    return { ...row, level, classes };
  }
  if (kind === "monster") {
    const { cr, type } = entry.facets as MonsterFacets;
    return { ...row, cr, type };
  }
  if (kind === "item") {
    const { rarity, cost, cat } = entry.facets as ItemFacets;
    return { ...row, rarity, cost, cat };
  }
  if (kind === "feature" || kind === "subclass") return { ...row, group: textOf(recs[0]?.__class) };
  return kind === "option" ? { ...row, group: textOf(recs[0]?.type_label) } : row;
}

/** What an entry can be filtered by. */
function valuesOf({ kind, facets }: CorpusEntry): Record<string, readonly string[]> {
  if (kind === "spell") {
    const { school, classes } = facets as SpellFacets;
    return { school: [school], cls: classes };
  }
  if (kind === "monster") {
    const { type, align, sizes } = facets as MonsterFacets;
    return { type: [type], align: [align], size: sizes };
  }
  if (kind !== "item") return {};
  const { cat, rarity } = facets as ItemFacets;
  return { cat: [cat], rarity: [rarity] };
}

/** The values that a kind's entries hold, sorted. */
export function facetValues(entries: Entries, kind: KindId): FacetValues {
  const found = new Map<string, Set<string>>();
  for (const entry of ofKind(entries, kind)) {
    for (const [key, values] of Object.entries(valuesOf(entry))) {
      for (const value of values) if (value) found.set(key, (found.get(key) ?? new Set()).add(value));
    }
  }
  return Object.fromEntries(Array.from(found, ([key, values]) => [key, [...values].sort()]));
}

/** The id of any entry that passes, -1 for none; `r`, from 0 up to 1, decides which. */
export function randomEntry(
  entries: Entries,
  kind: KindId,
  filters?: BrowseFilters | null,
  r: number = Math.random(),
): number {
  const { rows } = listEntries(entries, kind, filters);
  return rows[Math.min(Math.floor(r * rows.length), rows.length - 1)]?.id ?? -1;
}

// ---------------------------------------------------------------- one entry

/** An entry in the printing asked for by its code or as "classic", else in the newest it has; null for an unknown id. */
export function viewEntry(entries: Entries, id: number, printing?: string | null): EntryView | null {
  const entry = isNumber(id) ? entries.all[id] : null;
  if (!entry) return null;
  const { kind, name, meta, recs, src } = entry;
  const code = printing === "classic" ? "SRD51" : printing;
  const shown = (code && recs.find((row) => row.source === code)) || recs[0] || {};
  return { id, kind, name, meta, record: shown, printings: src, extra: extraOf(entries, kind, shown) };
}

function extraOf(entries: Entries, kind: KindId, row: CorpusRecord): ClassExtra | OwnerExtra | null {
  if (kind === "subclass" || kind === "feature")
    return { classId: entries.byKey.get(keyOf("class", row.__class))?.id ?? -1 };
  if (kind !== "class") return null;
  const subclasses = recordsOf(row.subclasses).flatMap(({ name, source }) => {
    const entry = entries.byKey.get(keyOf("subclass", name, row.name));
    return entry ? { id: entry.id, name: entry.name, src: textOf(source) } : [];
  });
  return { subclasses };
}

/** The entry of a kind and name; of several, the one of the group or else the first. */
function findEntry(entries: Entries, kind: unknown, name: unknown, group?: unknown): CorpusEntry | undefined {
  const isGrouped = kind === "feature" || kind === "subclass";
  if (isGrouped && textOf(group)) return entries.byKey.get(keyOf(kind, name, group));
  return entries.byName.get(keyOf(textOf(kind), name));
}

/** The id of an entry, -1 for none. */
export function findId(entries: Entries, kind: string, name: string, group?: string): number {
  return findEntry(entries, kind, name, group)?.id ?? -1;
}

/** Rows for references, in their order; null for each that is unknown. */
export function lookUp(
  entries: Entries,
  refs: readonly Pick<EntryRef, "kind" | "name" | "group">[],
): (EntryRow | null)[] {
  if (!Array.isArray(refs)) return [];
  return refs.map((ref: unknown) => {
    const { kind, name, group } = record(ref);
    const entry = isRecord(ref) ? findEntry(entries, kind, name, group) : undefined;
    return entry ? rowOf(entry) : null;
  });
}
