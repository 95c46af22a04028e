// The class list of a character. `cls`, `subclass` and `level` are views of it: enumerable members that read and write
// the list, so that a reader of the stored form that knows only those three still sees the right character.
// Names of classes are compared trimmed and without regard to case. Nothing here throws.

import type { Edition, ProvenanceStamp } from "../catalogue/rows";
import { asText } from "../core/read";
import type { CharacterRecord, ClassEntry } from "./types";
import { isRecord, wholeNumber } from "./values";

/** A class and the levels held in it. */
export interface ClassLevel {
  cls: string;
  level: number;
}

const fold = (name: unknown): string => asText(name).trim().toLowerCase();

const blankEntry = (): ClassEntry => ({ cls: "", subclass: "", level: 1, source: null });

// ---------------------------------------------------------------- levels

/** A stored level as a whole number of at least 1: the integer that its text begins with. */
export function levelNum(value: unknown): number {
  return wholeNumber(value, 1);
}

const isMissing = (level: unknown): boolean => level == null || level === "";

/** A usable level stays, fractions included. The first class may keep an odd value, which the sheet reads its own way. */
function repairLevel(level: unknown, isFirst: boolean): number {
  if (typeof level === "number" && Number.isFinite(level) && level >= 1) return level;
  const whole = Number.parseInt(asText(level), 10);
  if (whole >= 1) return whole;
  return isFirst && !isMissing(level) ? (level as number) : 1;
}

// ---------------------------------------------------------------- the three views

type Viewed = Pick<CharacterRecord, "classes">;

/** The first entry for writing, made when the list is empty. */
function firstEntry(c: Viewed): ClassEntry {
  if (!c.classes?.[0]) c.classes = [blankEntry()];
  return c.classes[0]!;
}

function writeLevel(c: Viewed, value: unknown): void {
  const first = firstEntry(c);
  const others = c.classes.slice(1).reduce((sum, entry) => sum + levelNum(entry.level), 0);
  first.level = c.classes.length === 1 ? (value as number) : Math.max(1, levelNum(value) - others);
}

const VIEWS: Record<"cls" | "subclass" | "level", PropertyDescriptor & ThisType<Viewed>> = {
  cls: {
    get() {
      return this.classes?.[0]?.cls ?? "";
    },
    set(value: unknown) {
      firstEntry(this).cls = asText(value);
    },
  },
  subclass: {
    get() {
      return this.classes?.[0]?.subclass ?? "";
    },
    set(value: unknown) {
      firstEntry(this).subclass = asText(value);
    },
  },
  level: {
    get() {
      return levelOfList(this.classes ?? []);
    },
    set(value: unknown) {
      writeLevel(this, value);
    },
  },
};

const VIEW_NAMES = ["cls", "subclass", "level"] as const;

/** Redefining a member keeps its place among the others, and with it the order of a character file. */
function makeViews(c: object): void {
  for (const name of VIEW_NAMES)
    Object.defineProperty(c, name, { ...VIEWS[name], enumerable: true, configurable: true });
}

/** What a file, a copy or a merge wrote in place of a view; undefined for a view and for nothing. */
const plainValue = (c: object, name: string): unknown => Object.getOwnPropertyDescriptor(c, name)?.value;

// ---------------------------------------------------------------- the list

/**
 * Repairs the class list in place and makes the three views again; plain values that a file, a copy or a merge left
 * behind are folded in first. Gives the same record back, and anything that is not a record untouched.
 */
export function normalizeCharacterClasses<Value>(c: Value): Value {
  if (!isRecord(c)) return c;
  const [cls, subclass, level] = VIEW_NAMES.map((name) => plainValue(c, name));
  const entries = Array.isArray(c.classes) ? (c.classes as unknown[]).filter(isRecord) : [];
  const list = entries.map(repairEntry);
  const first = list[0] ?? blankEntry();
  if (!list.length) list.push(first);

  if (typeof cls === "string") first.cls = cls;
  if (typeof subclass === "string") first.subclass = subclass;
  if (list.length === 1 && !isMissing(level)) first.level = repairLevel(level, true);
  const stamp = isRecord(c.pickEd) ? c.pickEd.cls : null;
  if (isRecord(stamp)) first.source = stamp as unknown as ProvenanceStamp;

  (c as Record<string, unknown>).classes = list;
  makeViews(c);
  return c;
}

function repairEntry(stored: Record<string, unknown>, index: number): ClassEntry {
  const entry = stored as unknown as ClassEntry;
  entry.cls = asText(stored.cls);
  entry.subclass = asText(stored.subclass);
  entry.level = repairLevel(stored.level, index === 0);
  entry.source ??= null;
  return entry;
}

/** The record's own list, for reading and for changing entries in place; empty without a record. */
export function classList(c: CharacterRecord | null | undefined): ClassEntry[] {
  if (!isRecord(c)) return [];
  if (!Array.isArray(c.classes) || !c.classes.length) normalizeCharacterClasses(c);
  return c.classes;
}

/** One entry, the first unless told otherwise; null when there is none. */
export function classEntry(c: CharacterRecord | null | undefined, i = 0): ClassEntry | null {
  return classList(c)[i] ?? null;
}

const sumOfLevels = (entries: readonly ClassEntry[]): number =>
  entries.reduce((sum, entry) => sum + levelNum(entry.level), 0);

const levelOfList = (list: readonly ClassEntry[]): number => (list.length === 1 ? list[0]!.level : sumOfLevels(list));

/** All levels together; 0 without a record. A single entry's odd stored level comes back as it is. */
export function totalLevel(c: CharacterRecord | null | undefined): number {
  return levelOfList(classList(c));
}

/** Levels held in the named class, wherever it stands; 0 for none. */
export function classLevelOf(c: CharacterRecord | null | undefined, name: string): number {
  const wanted = fold(name);
  return wanted ? sumOfLevels(classList(c).filter((entry) => fold(entry.cls) === wanted)) : 0;
}

// ---------------------------------------------------------------- levels up and down

/**
 * Adds one level, to the first class when the name is blank, and gives its entry. The stamp is kept only when the class
 * is new to the character.
 */
export function addClassLevel(c: CharacterRecord, clsName: string, source?: ProvenanceStamp | null): ClassEntry {
  normalizeCharacterClasses(c); // a copy's plain level would otherwise come back over the new one
  const wanted = fold(clsName);
  const held = wanted ? c.classes.find((entry) => fold(entry.cls) === wanted) : c.classes[0];
  if (held) {
    held.level = levelNum(held.level) + 1;
    return held;
  }
  const taken: ClassEntry = { cls: clsName.trim(), subclass: "", level: 1, source: source ?? null };
  c.classes.push(taken);
  return taken;
}

/**
 * Takes one level away, from the first class when the name is blank or not held. The last level of the only class stays.
 * When the first class goes, the next one's own stamps move into `pickEd`, so that it keeps its printing.
 */
export function unwindClassLevel(c: CharacterRecord, clsName: string): CharacterRecord {
  normalizeCharacterClasses(c);
  const wanted = fold(clsName);
  const index = Math.max(0, wanted ? c.classes.findIndex((entry) => fold(entry.cls) === wanted) : 0);
  const entry = c.classes[index]!;
  const left = levelNum(entry.level) - 1;
  if (left >= 1 || c.classes.length === 1) {
    entry.level = Math.max(1, left);
    return c;
  }
  c.classes.splice(index, 1);
  if (index === 0) becomeFirst(c, c.classes[0]!);
  return c;
}

/** The stamps of the first class live in `pickEd`; whatever stands there belongs to the class that has gone. */
function becomeFirst(c: CharacterRecord, entry: ClassEntry): void {
  if (!isRecord(c.pickEd)) c.pickEd = {};
  if (entry.source) c.pickEd.cls = entry.source;
  else delete c.pickEd.cls;
  if (entry.subSource) c.pickEd.subclass = entry.subSource;
  else delete c.pickEd.subclass;
  delete entry.subSource;
}

/** Replaces the whole list by a copy of the entries and repairs the record. */
export function setClassEntries(c: CharacterRecord, entries: readonly ClassEntry[]): CharacterRecord {
  c.classes = Array.isArray(entries) ? entries.map((entry) => (isRecord(entry) ? { ...entry } : entry)) : [];
  makeViews(c); // plain values of a copy tell of the list that has just been replaced
  return normalizeCharacterClasses(c);
}

// ---------------------------------------------------------------- in words

const isNamed = (entry: unknown): boolean => isRecord(entry) && asText(entry.cls).trim() !== "";

/** "Fighter 3 / Wizard 2"; `more` adds words behind a class. Blank entries are left out. */
export function classLevelsLabel<Entry extends ClassLevel>(
  entries: readonly Entry[],
  more?: (entry: Entry) => string | null | undefined,
): string {
  return entries
    .filter(isNamed)
    .map((entry) => `${asText(entry.cls).trim()} ${levelNum(entry.level)}${more?.(entry) ?? ""}`)
    .join(" / ");
}

/** The levels by class as `classLevelsLabel` has them for two or more named classes, else empty. */
export function multiclassLabel<Entry extends ClassLevel>(
  entries: readonly Entry[],
  more?: (entry: Entry) => string | null | undefined,
): string {
  return entries.filter(isNamed).length > 1 ? classLevelsLabel(entries, more) : "";
}

const LISTED_CLASSES = 20;
const LISTED_NAME = 64;

/** What a list of characters shows of a stored record: its named classes, at most 20, or null when it has fewer than two. */
export function classLevels(record: unknown): ClassLevel[] | null {
  const stored: unknown = isRecord(record) ? record.classes : null;
  if (!Array.isArray(stored)) return null;
  const named = (stored.slice(0, LISTED_CLASSES) as unknown[])
    .filter(isRecord)
    .flatMap(({ cls, level }) =>
      typeof cls === "string" && cls.trim()
        ? [{ cls: cls.trim().slice(0, LISTED_NAME), level: Math.min(20, levelNum(level)) }]
        : [],
    );
  return named.length > 1 ? named : null;
}

// ---------------------------------------------------------------- what classes imply

/** How many magic items the character may attune to: more than 3 only with ten or more levels of Artificer. */
export function attunementCap(c: CharacterRecord | null | undefined): 3 | 4 | 5 | 6 {
  const level = classLevelOf(c, "Artificer");
  if (level >= 18) return 6;
  if (level >= 14) return 5;
  return level >= 10 ? 4 : 3;
}

/** The printing that a record's `pickEd` implies, the class's before the origin's; null when it says nothing. */
export function editionFromPicks(pickEd: unknown): Edition | null {
  const edOf = (pick: string): Edition | null => {
    const stamp = isRecord(pickEd) ? pickEd[pick] : null;
    const ed = isRecord(stamp) ? stamp.ed : null;
    return ed === "one" || ed === "classic" ? ed : null;
  };
  const [race, background] = [edOf("race"), edOf("background")];
  return edOf("cls") ?? (race === "one" || background === "one" ? "one" : (race ?? background));
}
