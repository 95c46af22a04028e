// The ability scores that a mix of classes asks for. A first class is never held back; with a second one, the minimum of
// every class counts, the first included.

import { ABILS } from "../../catalogue/data";
import type { AbilityKey, AbilityMap, ClassRow } from "../../catalogue/rows";
import { classList, levelNum } from "../../character/charmodel";
import type { CharacterRecord } from "../../character/types";
import { nameKey, plainName } from "../grants";
import type { SheetClassEntry } from "../types";

/** The scores a class asks for. */
export interface PrereqSpec {
  mode: "all" | "any"; // every ability must reach the minimum, or one of them
  abils: AbilityKey[];
  min: number;
}

/** How a character stands against the minimum of one of its classes. */
export interface PrereqRow extends PrereqSpec {
  index: number; // place in the class list
  first: boolean;
  cls: string;
  level: number; // levels in that class
  text: string; // the minimum in words: "STR 13 and CHA 13"
  met: boolean;
  short: AbilityKey[]; // abilities that are missing or too low
  have: Partial<AbilityMap<number | null>>; // the character's scores in the abilities named; null for none
  haveText: string; // those in words: "DEX 16, WIS 9"
  shortText: string; // only the short ones
}

/** What the printed rules ask for, where a row names no other score. */
const MULTICLASS_MIN = 13;

/** The same in both printings. */
const BUILT_IN: ReadonlyMap<string, Omit<PrereqSpec, "min">> = new Map([
  ["barbarian", { mode: "all", abils: ["str"] }],
  ["bard", { mode: "all", abils: ["cha"] }],
  ["cleric", { mode: "all", abils: ["wis"] }],
  ["druid", { mode: "all", abils: ["wis"] }],
  ["fighter", { mode: "any", abils: ["str", "dex"] }],
  ["monk", { mode: "all", abils: ["dex", "wis"] }],
  ["paladin", { mode: "all", abils: ["str", "cha"] }],
  ["ranger", { mode: "all", abils: ["dex", "wis"] }],
  ["rogue", { mode: "all", abils: ["dex"] }],
  ["sorcerer", { mode: "all", abils: ["cha"] }],
  ["warlock", { mode: "all", abils: ["cha"] }],
  ["wizard", { mode: "all", abils: ["int"] }],
  ["artificer", { mode: "all", abils: ["int"] }],
]);

/** The minimum by class name, from the built-in table; null for a class it does not know. */
export function multiclassPrereq(name: string | null | undefined): PrereqSpec | null {
  const row = BUILT_IN.get(nameKey(plainName(name)));
  return row ? { mode: row.mode, abils: [...row.abils], min: MULTICLASS_MIN } : null;
}

/** The minimum that a class row states itself; null when it states none that can be read. */
export function prereqFromClassRow(def: ClassRow | null | undefined): PrereqSpec | null {
  return fromMinimumScores(def?.multiclassing) ?? fromPrimaryAbility(def?.primary_ability);
}

/** 2014 rows: scores that are all required, or under `or` the alternatives. A row with both is left to the table. */
function fromMinimumScores(stated: ClassRow["multiclassing"]): PrereqSpec | null {
  if (!stated) return null;
  const all = scoresIn([stated]);
  const any = scoresIn("or" in stated && Array.isArray(stated.or) ? stated.or : []);
  if (Boolean(all.length) === Boolean(any.length)) return null;
  const scores = [...all, ...any];
  const stating = scores.map(([, score]) => Number(score)).filter(Number.isFinite);
  return {
    mode: all.length ? "all" : "any",
    abils: abilitiesOf(scores.map(([abil]) => abil)),
    min: Math.max(0, ...stating) || MULTICLASS_MIN,
  };
}

function scoresIn(groups: readonly object[]): [abil: string, score: unknown][] {
  return groups.flatMap((group) => Object.entries(group ?? {})).filter(([key]) => isAbility(key));
}

/** 2024 rows: one group of abilities, or several of one ability each. */
function fromPrimaryAbility(stated: ClassRow["primary_ability"]): PrereqSpec | null {
  const groups = (stated ?? []).map(abilitiesOf).filter((group) => group.length);
  const [only] = groups;
  if (!only) return null;
  if (groups.length === 1) return { mode: "all", abils: only, min: MULTICLASS_MIN };
  if (groups.some((group) => group.length > 1)) return null;
  return { mode: "any", abils: abilitiesOf(groups.flat()), min: MULTICLASS_MIN };
}

/** The ability keys among these texts, each once. */
function abilitiesOf(keys: readonly string[]): AbilityKey[] {
  return [...new Set(keys)].filter(isAbility);
}

function isAbility(key: string): key is AbilityKey {
  return (ABILS as readonly string[]).includes(key);
}

/** The minimum to go by: the row's own, else the table's; null when the class asks for nothing. */
export function multiclassPrereqFor(def: ClassRow | null | undefined, name?: string): PrereqSpec | null {
  return prereqFromClassRow(def) ?? multiclassPrereq(def?.name) ?? multiclassPrereq(name);
}

/** "STR 13 or DEX 13"; empty for no minimum. */
export function prereqText(spec: PrereqSpec | null | undefined): string {
  if (!spec) return "";
  return spec.abils.map((abil) => `${abil.toUpperCase()} ${spec.min}`).join(spec.mode === "any" ? " or " : " and ");
}

/**
 * One row for each class held that has a minimum, met or not. `defs` are the sheet's class entries, or class rows in the
 * same order; without them the built-in table answers.
 */
export function multiclassPrereqRows(
  c: CharacterRecord,
  scores: Partial<AbilityMap<number>>,
  defs?: readonly (SheetClassEntry | ClassRow | null)[],
): PrereqRow[] {
  return classList(c).flatMap((entry, index) => {
    const cls = entry.cls.trim();
    const spec = multiclassPrereqFor(rowNamed(defs?.[index], cls), cls);
    return spec ? [{ index, first: index === 0, cls, level: levelNum(entry.level), ...judge(spec, scores) }] : [];
  });
}

/** The class row at a place of `defs`, if it is that of the class there. */
function rowNamed(at: SheetClassEntry | ClassRow | null | undefined, cls: string): ClassRow | null {
  const row = at && "def" in at ? at.def : (at as ClassRow | null | undefined);
  return row && nameKey(row.name) === nameKey(cls) ? row : null;
}

function judge(spec: PrereqSpec, scores: Partial<AbilityMap<number>>) {
  const scoreOf = (abil: AbilityKey) => {
    const score = Number(scores[abil] ?? Number.NaN);
    return Number.isFinite(score) ? score : null;
  };
  const inWords = (abils: readonly AbilityKey[]) =>
    abils.map((abil) => `${abil.toUpperCase()} ${scoreOf(abil) ?? "-"}`).join(", ");
  const short = spec.abils.filter((abil) => (scoreOf(abil) ?? Number.NEGATIVE_INFINITY) < spec.min);
  return {
    ...spec,
    text: prereqText(spec),
    met: spec.mode === "any" ? short.length < spec.abils.length : !short.length,
    short,
    have: Object.fromEntries(spec.abils.map((abil) => [abil, scoreOf(abil)])),
    haveText: inWords(spec.abils),
    shortText: inWords(short),
  };
}

/** The ability minimums that are not met. A character of one class is never held back. */
export function multiclassIssues(
  c: CharacterRecord,
  scores: Partial<AbilityMap<number>>,
  defs?: readonly (SheetClassEntry | ClassRow | null)[],
): PrereqRow[] {
  return classList(c).length < 2 ? [] : multiclassPrereqRows(c, scores, defs).filter((row) => !row.met);
}
