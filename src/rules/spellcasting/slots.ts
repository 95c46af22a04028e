// The caster level of a class mix, and the slots that its casters share. Pact magic stays outside both.
import { editionOf } from "../../catalogue/data";
import type { ClassRow } from "../../catalogue/rows";
import { leadingInt } from "../grants";
import { maxSpellLevel } from "../tables";

/** A class with the levels held in it. */
export interface CasterEntry {
  def: ClassRow | null;
  level: number;
  cls?: string; // name to show when the row has none
}

/** What one class adds to the combined caster level. */
export interface CasterPart {
  name: string;
  level: number;
  progression: string; // "full", "half", "third", "pact", "none", or a pack's own word
  pact: boolean;
  adds: number; // caster levels; 0 for pact magic
}

const progressionOf = (def: ClassRow | null | undefined): string => def?.spellcasting?.progression?.toLowerCase() ?? "";

const isArtificer = (def: ClassRow): boolean => /^\s*artificer\s*(?:\([^()]*\)\s*)?$/i.test(def.name ?? "");

/** Caster levels that a class adds. Half casters round down in the 2014 rules and up in those of 2024; an Artificer always up. */
export function casterLevelContribution(def: ClassRow | null | undefined, level: number): number {
  const levels = Math.max(0, leadingInt(level));
  if (!def) return 0;
  switch (progressionOf(def)) {
    case "full":
      return levels;
    case "half":
      return editionOf(def) === "one" || isArtificer(def) ? Math.ceil(levels / 2) : Math.floor(levels / 2);
    case "third":
      return Math.floor(levels / 3);
    default:
      return 0;
  }
}

/** Whether a class casts by pact magic. */
export function isPact(def: ClassRow | null | undefined): boolean {
  return progressionOf(def) === "pact";
}

/** The sum over all classes but the pact casters. */
export function combinedCasterLevel(entries: readonly CasterEntry[]): number {
  return entries.reduce((sum, { def, level }) => sum + casterLevelContribution(def, level), 0);
}

/** Casters that share slots, and pact casters, which keep their own. Entries without a row are left out. */
export function splitCasters<Entry extends CasterEntry>(entries: readonly Entry[]): { table: Entry[]; pact: Entry[] } {
  const known = entries.filter((entry) => entry.def);
  return { table: known.filter((entry) => !isPact(entry.def)), pact: known.filter((entry) => isPact(entry.def)) };
}

/** The addends that a screen shows beside the caster level. */
export function casterLevelParts(entries: readonly CasterEntry[]): CasterPart[] {
  return entries
    .filter((entry) => entry.def)
    .map(({ def, level, cls }) => ({
      name: def?.name || cls || "",
      level,
      progression: progressionOf(def) || "none",
      pact: isPact(def),
      adds: casterLevelContribution(def, level),
    }));
}

/** Slots of spell levels 1 to 9, for caster levels 1 to 20. */
export const MULTICLASS_SLOTS: readonly (readonly number[])[] = [
  [2, 0, 0, 0, 0, 0, 0, 0, 0],
  [3, 0, 0, 0, 0, 0, 0, 0, 0],
  [4, 2, 0, 0, 0, 0, 0, 0, 0],
  [4, 3, 0, 0, 0, 0, 0, 0, 0],
  [4, 3, 2, 0, 0, 0, 0, 0, 0],
  [4, 3, 3, 0, 0, 0, 0, 0, 0],
  [4, 3, 3, 1, 0, 0, 0, 0, 0],
  [4, 3, 3, 2, 0, 0, 0, 0, 0],
  [4, 3, 3, 3, 1, 0, 0, 0, 0],
  [4, 3, 3, 3, 2, 0, 0, 0, 0],
  [4, 3, 3, 3, 2, 1, 0, 0, 0],
  [4, 3, 3, 3, 2, 1, 0, 0, 0],
  [4, 3, 3, 3, 2, 1, 1, 0, 0],
  [4, 3, 3, 3, 2, 1, 1, 0, 0],
  [4, 3, 3, 3, 2, 1, 1, 1, 0],
  [4, 3, 3, 3, 2, 1, 1, 1, 0],
  [4, 3, 3, 3, 2, 1, 1, 1, 1],
  [4, 3, 3, 3, 3, 1, 1, 1, 1],
  [4, 3, 3, 3, 3, 2, 1, 1, 1],
  [4, 3, 3, 3, 3, 2, 2, 1, 1],
];

/** Slots of spell levels 1 to 9 at a combined caster level, as a new list. */
export function multiclassSlots(casterLevel: number): number[] {
  const level = leadingInt(casterLevel);
  return level < 1 ? Array(9).fill(0) : [...MULTICLASS_SLOTS[Math.min(20, level) - 1]!];
}

/**
 * The slots that casters share. A class that has none yet does not cast yet, and one alone keeps the slots of its own table.
 * Pact casters are not among them.
 */
export function sharedSlots(casters: readonly { adds: number; ownSlots: number[] }[]): number[] {
  const [first, ...more] = casters.filter(({ ownSlots }) => maxSpellLevel(ownSlots) > 0);
  if (!first) return Array(9).fill(0);
  return more.length ? multiclassSlots(more.reduce((sum, { adds }) => sum + adds, first.adds)) : first.ownSlots;
}
