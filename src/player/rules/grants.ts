// What every reader of "choose N of X" shares. A reader takes the sheet as it stands before any pick is folded in and says
// what one kind of source owes; `choices.ts` runs them all. A missed grant is bearable, a false one blocks the build.

import type { CharacterRecord } from "../character/types";
import type { RaceRow, SubclassRow, SubraceRow } from "../data/rows";
import type { BuildStep, ChoiceKind, ChoiceRecord, Sheet } from "./types";

/** As much of the sheet as is worked out when choices are gathered; proficiencies hold the fixed grants only. */
export type SheetBeforeChoices = Pick<
  Sheet,
  | "char"
  | "race"
  | "subrace"
  | "cls"
  | "subclass"
  | "bg"
  | "level"
  | "classEntries"
  | "featList"
  | "skillProf"
  | "toolProf"
  | "langProf"
  | "armorProf"
  | "weaponProf"
  | "profFromLabel"
  | "fixedDup"
  | "featCatalogue"
  | "classCatalogue"
  | "optFeatureCatalogue"
>;

/** The one argument of every reader. */
export interface GrantContext extends Pick<Sheet, "race" | "subrace" | "cls" | "subclass" | "bg" | "featList"> {
  ch: CharacterRecord;
  s: SheetBeforeChoices;
}

/** A choice as a reader states it: without the player's picks, and with the label and note that it wants worded its own way. */
export type OwedChoice = Omit<ChoiceRecord, "chosen" | "missing" | "label" | "poolNote"> &
  Partial<Pick<ChoiceRecord, "label" | "poolNote">>;

/**
 * Lists what is owed, nothing by default. Ids are built from the slot, the kind and names, never from a place in a list.
 * A choice with an empty pool is left out, since no card could settle it.
 */
export type GrantReader = (ctx: GrantContext) => OwedChoice[];

/** A class entry's own level, at which its features arrive. At least 1; the fallback counts where the entry tells none. */
export function entryLevel(ctx: GrantContext, i: number, fallback = 1): number {
  return Math.max(1, leadingInt(ctx.s.classEntries[i]?.level) || fallback);
}

/** The subclass row of a class entry, or null. */
export function subclassDefOf(ctx: GrantContext, i: number): SubclassRow | null {
  if (i === 0 && ctx.subclass) return ctx.subclass;
  const entry = ctx.s.classEntries[i];
  const wanted = nameKey(entry?.subclass);
  if (!wanted) return null;
  const isWanted = (x: SubclassRow) => nameKey(x.name) === wanted || nameKey(x.short_name) === wanted;
  return entry?.def?.subclasses?.find(isWanted) ?? null;
}

/** The species as a grant names it: "High Elf" for the subrace's own, else "Elf". */
export function grantSourceName(race: RaceRow | null, subrace: SubraceRow | null, slot: "race" | "subrace"): string {
  if (slot === "subrace" && subrace) return `${subrace.name} ${race?.name ?? ""}`.trim();
  return race?.name || "your species";
}

// ---------------------------------------------------------------- words

const KIND_WORDS: ReadonlyMap<ChoiceKind, readonly [one: string, many: string]> = new Map([
  ["skill", ["skill proficiency", "skill proficiencies"]],
  ["tool", ["tool proficiency", "tool proficiencies"]],
  ["language", ["language", "languages"]],
  ["instrument", ["musical instrument", "musical instruments"]],
  ["cantrip", ["cantrip", "cantrips"]],
  ["spell", ["spell", "spells"]],
  ["expertise", ["expertise skill", "expertise skills"]],
  ["fightingStyle", ["fighting style", "fighting styles"]],
  ["ability", ["ability bonus", "ability bonuses"]],
  ["feat", ["feat", "feats"]],
  ["featureOption", ["class feature option", "class feature options"]],
  ["optionalFeature", ["class option", "class options"]],
  ["weaponMastery", ["weapon mastery", "weapon masteries"]],
  ["favoredEnemy", ["favored enemy", "favored enemies"]],
  ["favoredTerrain", ["favored terrain", "favored terrains"]],
  ["dragonAncestor", ["dragon ancestor", "dragon ancestors"]],
]);

/** The kinds of choice, in order. The KINDS of link/link are what the apps send each other. */
export const KINDS: readonly ChoiceKind[] = [...KIND_WORDS.keys()];

/** "skill proficiency" for 1, "skill proficiencies" for any other number. */
export function kindWord(kind: ChoiceKind, n: number): string {
  const [one, many] = KIND_WORDS.get(kind) ?? ["choice", "choices"];
  return n === 1 ? one : many;
}

const STEP_LABELS: Partial<Record<BuildStep, string>> = {
  race: "Race",
  class: "Class",
  abilities: "Abilities",
  background: "Background",
  feats: "Feats",
  skills: "Skills",
  spells: "Spells",
};

/** A build step as its chip names it. */
export function stepLabel(step: BuildStep): string {
  return STEP_LABELS[step] ?? step;
}

/** A name from the data in the form that sheets store: "Calligrapher's Supplies". */
export function titleWords(text: string): string {
  return text
    .trim()
    .toLowerCase()
    .replace(/(^|[\s(/-])(\p{L})/gu, (_, before: string, letter: string) => before + letter.toUpperCase());
}

/** "A, B and C". */
export function andList(names: readonly string[]): string {
  return names.length < 2 ? names.join() : `${names.slice(0, -1).join(", ")} and ${names.at(-1)}`;
}

// ---------------------------------------------------------------- reading values

/** A name as two spellings of it are compared. */
export function nameKey(name: string | null | undefined): string {
  return (name ?? "").trim().toLowerCase();
}

/** The whole number that a value begins with ("7th" is 7, 2.9 is 2); 0 when it begins with none. */
export function leadingInt(value: unknown): number {
  return Number.parseInt(String(value), 10) || 0;
}
