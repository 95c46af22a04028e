// How the rows of the data files become entries. A name of one kind is one entry, however many printings have it.
import { fold, foldedWords, formOf, tokens } from "../../../core/fold";
import { isRecord, record } from "../../../core/read";
import { listOf, numberOf, textOf } from "../../../reading/fields";
import type { KindId } from "../../../reading/links";
import type { CorpusEntry, CorpusRecord, EntryRow, SearchTier } from "../corpus";
import { scrubRecord } from "../scrub";
import { groupOf, KINDS } from "../vocabulary";
import { metaLine, searchText } from "./describe";
import { facetsOf } from "./facets";
import { addWords, createWords, type WordIndex } from "./words";

/** Everything that the engine knows. */
export interface Entries {
  all: CorpusEntry[]; // by id
  byKind: ReadonlyMap<string, CorpusEntry[]>; // in the order they came
  byKey: Map<string, CorpusEntry>; // by kind, group and name
  byName: Map<string, CorpusEntry>; // by kind and name: the first of those that differ by group
  byForm: Map<string, number[]>; // ids by the roots of a whole name: "grapple" and "Grappled" are one
  names: WordIndex; // stemmed words of names
  unspaced: WordIndex; // whole names written as one word
  lines: WordIndex; // stemmed words of names, kinds and the lines about them
  texts: WordIndex; // words of names, lines and texts
  ranked: CorpusEntry[] | null; // the shortest name first; made by the first search after a change
}

export function createEntries(): Entries {
  return {
    all: [],
    byKind: new Map(KINDS.map(({ id }) => [id, []])),
    byKey: new Map(),
    byName: new Map(),
    byForm: new Map(),
    names: createWords(),
    unspaced: createWords(),
    lines: createWords(),
    texts: createWords(),
    ranked: null,
  };
}

/** What an entry is found by. Only subclasses and features have a group. */
export function keyOf(kind: string, name: unknown, group: unknown = ""): string {
  const owner = fold(group);
  return owner ? `${kind}|${owner}|${fold(name)}` : `${kind}|${fold(name)}`;
}

/** An entry as a row of a list. */
export function rowOf({ id, kind, name, meta, src }: CorpusEntry, tier: SearchTier | null = null): EntryRow {
  return { id, kind, name, meta, src, tier };
}

// ---------------------------------------------------------------- files

/** The lists of each file and what their rows become. Classes hold rows of three kinds. */
const FILE_LISTS: ReadonlyMap<string, readonly (readonly [list: string, kind: KindId])[]> = new Map([
  ["spells", [["spells", "spell"]]],
  ["monsters", [["monsters", "monster"]]],
  ["items", [["items", "item"]]],
  [
    "rules",
    [
      ["conditions", "condition"],
      ["diseases", "disease"],
      ["actions", "action"],
      ["variant_rules", "rule"],
      ["reference", "rule"],
    ],
  ],
  [
    "glossary",
    [
      ["senses", "rule"],
      ["skills", "rule"],
      ["monster_features", "rule"],
    ],
  ],
  ["classes", [["classes", "class"]]],
  ["races", [["races", "species"]]],
  ["backgrounds", [["backgrounds", "background"]]],
  ["feats", [["feats", "feat"]]],
  ["optionalfeatures", [["features", "option"]]],
  ["tables", [["tables", "table"]]],
]);

/** Takes in a parsed data file. Gives the kinds that it had rows for. */
export function addFile(entries: Entries, file: string, document: unknown): KindId[] {
  const touched = new Set<CorpusEntry>();
  const add = (kind: KindId, row: unknown) => {
    const entry = addRow(entries, kind, row);
    if (entry) touched.add(entry);
  };
  const lists = record(document);
  for (const [list, kind] of FILE_LISTS.get(file) ?? []) {
    for (const row of listOf(lists[list])) {
      add(kind, row);
      if (kind === "class") addClassParts(record(row), add);
    }
  }
  for (const entry of touched) finish(entries, entry);
  entries.ranked = null;
  return [...new Set([...touched].map((entry) => entry.kind))];
}

/** Adds a row to its entry; nothing for a row that is none, that has no name or that is not from the SRD. */
function addRow(entries: Entries, kind: KindId, row: unknown): CorpusEntry | null {
  if (!isRecord(row) || row.srd === false || row.ua === true) return null;
  if (textOf(row.name).trimEnd().endsWith("(*)")) return null; // stands for a group of rows
  const clean: CorpusRecord = scrubRecord(row);
  const name = textOf(clean.name);
  if (!name) return null;
  const group = groupOf(clean);
  const key = keyOf(kind, name, group);
  const entry = entries.byKey.get(key) ?? createEntry(entries, kind, name, group, key);
  entry.recs.push(clean);
  return entry;
}

function createEntry(entries: Entries, kind: KindId, name: string, group: string, key: string): CorpusEntry {
  const bare = withoutBrackets(name);
  const alias = bare === name ? "" : bare;
  const title = tokens(name).join(" ");
  const entry: CorpusEntry = {
    ...{ id: entries.all.length, kind, name, group, alias },
    called: [title, tokens(alias).join(" "), ...(SPOKEN_NAMES.get(title) ?? [])].filter(Boolean),
    ...{ recs: [], src: [], meta: "", facets: null },
  };
  entries.all.push(entry);
  entries.byKind.get(kind)?.push(entry);
  entries.byKey.set(key, entry);
  const plain = keyOf(kind, name);
  if (!entries.byName.has(plain)) entries.byName.set(plain, entry);
  for (const called of entry.called) {
    addWords(entries.names, called.split(" "), entry.id);
    addWords(entries.unspaced, [called.replaceAll(" ", "")], entry.id);
    const form = formOf(called);
    entries.byForm.set(form, [...(entries.byForm.get(form) ?? []), entry.id]);
  }
  return entry;
}

/** What players say for the name in the book, both as queries are compared. */
const SPOKEN_NAMES: ReadonlyMap<string, readonly string[]> = new Map([
  ["area of effect", ["aoe"]],
  ["armor class", ["ac"]],
  ["carrying capacity", ["encumbrance"]],
  ["challenge rating", ["cr"]],
  ["critical hit", ["crit", "critical", "nat 20", "natural 20"]],
  ["death saving throw", ["dying", "death save", "0 hp"]],
  ["dehydration", ["thirst"]],
  ["difficulty class", ["dc"]],
  ["experience point", ["xp"]],
  ["hide", ["stealth", "hidden"]],
  ["hit point", ["hp"]],
  ["malnutrition", ["hunger", "starvation", "starving"]],
  ["opportunity attack", ["aoo"]],
  ["potion of healing", ["health potion"]],
  ["prone", ["stand up", "get up", "knocked down"]],
  ["suffocation", ["drowning", "suffocating"]],
  ["temporary hit point", ["temp hp"]],
  ["two weapon fighting", ["dual wielding", "off hand attack"]],
]);

/** "Cone [Area of Effect]" is a cone. */
export function withoutBrackets(name: string): string {
  if (!name.includes("[")) return name;
  const [first = "", ...others] = name.split("[");
  const rest = others.flatMap((part) => (part.includes("]") ? part.slice(part.indexOf("]") + 1) : `[${part}`));
  return [first, ...rest]
    .map((part) => part.trim())
    .filter(Boolean)
    .join(" ");
}

/** What each kind is called in a query: "feature" for a class feature. */
export const KIND_TOKENS: ReadonlyMap<KindId, string> = new Map(
  KINDS.map(({ id, one }) => [id, tokens(one).at(-1) ?? ""]),
);

const isNewer = (row: CorpusRecord): number => (row.source === "SRD52" ? 1 : 0);

/** Works out what follows from an entry's rows. */
function finish(entries: Entries, entry: CorpusEntry): void {
  entry.recs.sort((a, b) => isNewer(b) - isNewer(a));
  const [leading = {}] = entry.recs;
  const levels = levelsOf(entry.recs.flatMap((row) => listOf(row.__levels))).sort((a, b) => a - b);
  entry.src = entry.recs.map((row) => textOf(row.source));
  entry.meta = metaLine(entry.kind, leading, levels);
  entry.facets = facetsOf(entry.kind, leading, levels);
  addWords(entries.lines, tokens(`${entry.name} ${KIND_TOKENS.get(entry.kind)} ${entry.meta}`), entry.id);
  const texts = [entry.name, entry.meta, ...entry.recs.map((row) => searchText(entry.kind, row))];
  addWords(entries.texts, foldedWords(texts.join(" ")), entry.id);
}

/** Each level once. */
const levelsOf = (values: readonly unknown[]): number[] => [
  ...new Set(values.flatMap((value) => numberOf(value) ?? [])),
];

// ---------------------------------------------------------------- classes

type Add = (kind: KindId, row: unknown) => void;

/** Features that only say that there is something to choose. */
const isPlaceholder = (name: string): boolean =>
  /^(?:subclass feature|ability score improvement|epic boon)$|. subclass$/i.test(name);

function addClassParts(cls: CorpusRecord, add: Add): void {
  const name = textOf(cls.name);
  if (!name) return;
  for (const feature of mergeLevels(cls, name)) add("feature", feature);
  for (const subclass of listOf(cls.subclasses)) {
    if (isRecord(subclass) && textOf(subclass.name)) addSubclass(subclass, name, add);
  }
}

/** A class's own features, one of each name, with every level at which it comes. */
function mergeLevels(cls: CorpusRecord, __class: string): CorpusRecord[] {
  const merged = new Map<string, CorpusRecord & { __levels: number[] }>();
  for (const row of listOf(cls.features)) {
    const name = isRecord(row) ? textOf(row.name) : "";
    if (!isRecord(row) || !name || isPlaceholder(name)) continue;
    const key = fold(name);
    const known = merged.get(key);
    const __levels = levelsOf([...(known?.__levels ?? []), row.level]);
    merged.set(key, known ? { ...known, __levels } : { ...row, __class, __levels, source: row.source || cls.source });
  }
  return [...merged.values()];
}

function addSubclass(subclass: CorpusRecord, __class: string, add: Add): void {
  add("subclass", { ...subclass, __class });
  const __subclass = textOf(subclass.short_name) || textOf(subclass.name);
  listOf(subclass.features).forEach((feature, at) => {
    if (!isRecord(feature)) return;
    if (at === 0 && fold(feature.name) === fold(__subclass)) return; // introduces the subclass
    const source = feature.source || subclass.source;
    add("feature", { ...feature, __class, __subclass, __levels: levelsOf([feature.level]), source });
  });
}
