// What every reader of "choose N of X" shares. A reader takes the sheet as it stands before any pick is folded in and says
// what one kind of source owes; `choices.ts` runs them all. A missed grant is bearable, a false one blocks the build.

import { parseSkillChoice, SKILLS } from "../catalogue/data";
import type { ClassRow, RaceRow, SkillId, SubclassRow, SubraceRow } from "../catalogue/rows";
import type { CharacterRecord } from "../character/types";
import { raceTitle } from "./tables";
import type { BuildStep, ChoiceKind, ChoiceRecord, Sheet, SheetClassEntry } from "./types";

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

/** What a sheet lacks holds nothing yet. */
const NOTHING_YET: Omit<SheetBeforeChoices, "char"> = {
  race: null,
  subrace: null,
  cls: null,
  subclass: null,
  bg: null,
  level: 1,
  classEntries: [],
  featList: [],
  skillProf: {},
  toolProf: {},
  langProf: {},
  armorProf: [],
  weaponProf: [],
  profFromLabel: {},
  fixedDup: [],
  featCatalogue: [],
  classCatalogue: [],
  optFeatureCatalogue: [],
};

/** What readers are given for a character and its sheet, which may be as little as one origin or class. */
export function grantContext(ch: CharacterRecord, sheet: Partial<SheetBeforeChoices> | null): GrantContext {
  const s: SheetBeforeChoices = { char: ch, ...NOTHING_YET, ...sheet };
  const { race, subrace, cls, subclass, bg, featList, level } = s;
  if (cls && !s.classEntries.length)
    s.classEntries = [{ name: cls.name, cls: cls.name, def: cls, level, subclass: "", first: true } as SheetClassEntry];
  return { ch, s, race, subrace, cls, subclass, bg, featList };
}

/** A class entry's own level, at which its features arrive. At least 1; where it tells none, the first entry has the total. */
export function entryLevel(ctx: GrantContext, i: number): number {
  return Math.max(1, leadingInt(ctx.s.classEntries[i]?.level) || (i === 0 ? ctx.s.level : 1));
}

/** The subclass row of a class entry, or null. */
export function subclassDefOf(
  ctx: { subclass: SubclassRow | null; s: Pick<Sheet, "classEntries"> },
  i: number,
): SubclassRow | null {
  if (i === 0 && ctx.subclass) return ctx.subclass;
  const entry = ctx.s.classEntries[i];
  const wanted = nameKey(entry?.subclass);
  if (!wanted) return null;
  const isWanted = (x: SubclassRow) => nameKey(x.name) === wanted || nameKey(x.short_name) === wanted;
  return entry?.def?.subclasses?.find(isWanted) ?? null;
}

/** The species as a grant names it: "High Elf" for the subrace's own, else "Elf". */
export function grantSourceName(race: RaceRow | null, subrace: SubraceRow | null, slot: "race" | "subrace"): string {
  return (slot === "subrace" && subrace ? raceTitle(race, subrace) : race?.name) || "your species";
}

/** What is stored as a choice's picks, in the order picked. */
export function storedPicks(ch: CharacterRecord, id: string): string[] {
  const stored = ch.choices?.[id];
  return Array.isArray(stored) ? stored : [];
}

/** The stored picks that count: those that the pool allows, each once, and no more than are due. */
export function countedPicks(ch: CharacterRecord, choice: Pick<OwedChoice, "id" | "pool" | "count">): string[] {
  const { id, pool, count } = choice;
  const allowed = storedPicks(ch, id).filter((value) => value != null && (!pool || pool.includes(value)));
  return [...new Set(allowed)].slice(0, count);
}

/** Of choices that share an id only the first: they share their picks, so the others would ask again for the same. */
export function eachIdOnce<Choice extends OwedChoice>(owed: readonly Choice[]): Choice[] {
  const met = new Set<string>();
  return owed.filter(({ id }) => !met.has(id) && met.add(id));
}

/** The skills that a class lets a character of that first class choose from; every skill when it names none. */
export function classSkillPool(def: ClassRow | null | undefined): SkillId[] {
  const { from } = parseSkillChoice(def?.proficiencies?.skills);
  return from.length ? from : allSkills();
}

/** Every skill, as a new list. */
export function allSkills(): SkillId[] {
  return SKILLS.map((skill) => skill.id);
}

/** A skill as sheets show it; the id itself when there is no such skill. */
export function skillName(id: string): string {
  return SKILLS.find((skill) => skill.id === id)?.name ?? id;
}

/** Whether a class row is that book's own, or the SRD's of the same rules, which prints the same classes. */
export function isFromBook(def: ClassRow, book: string): boolean {
  const source = (def.source ?? "").toUpperCase();
  return (source === "SRD52" ? "XPHB" : source) === book.toUpperCase();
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

/** What is read of one rules text. None is as long; a stranger's pack may hold one that would take minutes. */
export const READ_MAX = 20_000;

/** A name as two spellings of it are compared. */
export function nameKey(name: string | null | undefined): string {
  return String(name ?? "")
    .trim()
    .toLowerCase();
}

/** A name without the brackets that close it: "Ranger" for "Ranger (Revised)". */
export function plainName(name: string | null | undefined): string {
  return (name ?? "").replace(/\s*\([^()]*\)\s*$/, "").trim();
}

/** The whole number that a value begins with ("7th" is 7, 2.9 is 2); 0 when it begins with none. */
export function leadingInt(value: unknown): number {
  return Number.parseInt(String(value), 10) || 0;
}
