// Reads what species traits grant in prose. Every pattern hangs on a verb that grants, and only the sentence that grants is
// weighed: one about resting, or one with an "if", grants nothing while a character is made.

import { parseSkillChoice } from "../../catalogue/data";
import type { AbilityKey, RaceRow, SkillId, SubraceRow, TraitRow } from "../../catalogue/rows";
import { allSkills, leadingInt, nameKey, READ_MAX } from "../grants";
import { perRow } from "../tables";

// ---------------------------------------------------------------- sentences and lists

/** The match of a pattern in the first sentence that has it, if that sentence grants when a character is made. */
function grantIn(text: string, pattern: RegExp): RegExpExecArray | null {
  for (const sentence of sentencesOf(text)) {
    const match = pattern.exec(sentence);
    if (match) return isForCreation(sentence) ? match : null;
  }
  return null;
}

const sentencesOf = (text: string) => text.slice(0, READ_MAX).split(/[.\n\r]+/);

const isForCreation = (sentence: string) =>
  !/\b(?:rests?|whenever|if)\b/i.test(sentence) || /character creation/i.test(sentence);

const COUNT_WORDS = ["one", "two", "three", "four"];

/** A count in words or digits; 1 for any other. */
export function countOf(word = ""): number {
  return COUNT_WORDS.indexOf(word.toLowerCase()) + 1 || leadingInt(word) || 1;
}

/** The skills that a list names, each once: "the Insight, Perception, or Survival skill". */
export function skillsIn(list: string): SkillId[] {
  const names = list.split(/,|\b(?:or|and)\b/i).map((name) =>
    nameKey(name)
      .replace(/^the /, "")
      .replace(/ skills?$/, ""),
  );
  return [...new Set(names)].filter((name): name is SkillId => (allSkills() as string[]).includes(name));
}

const SMALL_WORDS = ["the", "of", "and", "a", "an", "or", "to", "from"];

/** The spells that a list names, each once, as the catalogue writes them: "Toll the Dead". */
function spellsIn(list: string): string[] {
  const raised = (word: string, i: number) =>
    i > 0 && SMALL_WORDS.includes(word) ? word : word.charAt(0).toUpperCase() + word.slice(1);
  const names = list.split(/,|\bor\b/i).map((name) => nameKey(name).split(/\s+/).map(raised).join(" "));
  return [...new Set(names)].filter(Boolean);
}

/** The casting abilities that a trait names. The sentence about casting counts, so that no other ability slips in. */
function castingAbilities(text: string): AbilityKey[] {
  const about = sentencesOf(text).find((sentence) => /spellcasting ability/i.test(sentence)) ?? text;
  const words = about.match(/\b(?:strength|dexterity|constitution|intelligence|wisdom|charisma)\b/gi) ?? [];
  return [...new Set(words.map((word) => word.slice(0, 3).toLowerCase() as AbilityKey))];
}

// ---------------------------------------------------------------- traits

type Species = RaceRow | SubraceRow | null | undefined;

interface Trait {
  name: string;
  text: string;
}

const readTraits = perRow((row: RaceRow | SubraceRow) => {
  const read = (trait: TraitRow | string): Trait =>
    typeof trait === "string" ? { name: "", text: trait } : { name: trait?.name ?? "", text: trait?.text ?? "" };
  return (row.traits ?? []).map(read);
});

const traitsOf = (row: Species): Trait[] => (row ? readTraits(row) : []);

/**
 * A race's traits without its menus: a trait "Legacy" of a race whose subraces each have a "Legacy (Option)" lists all that
 * they offer, and would hand out every option at once.
 */
const withoutMenus = perRow((race: RaceRow) => {
  const options = (race.subraces ?? []).flatMap(traitsOf).map((trait) => nameKey(trait.name));
  const isMenu = (name: string) => name !== "" && options.some((option) => option !== name && option.startsWith(name));
  return traitsOf(race).filter((trait) => !isMenu(nameKey(trait.name)));
});

const raceTraits = (race: RaceRow | null | undefined): Trait[] => (race ? withoutMenus(race) : []);

/**
 * What the traits of a species grant, by the reader given. Where race and subrace both print such a grant, the subrace's
 * takes the place of the race's.
 */
export function speciesGrants<Grant>(
  race: RaceRow | null | undefined,
  subrace: SubraceRow | null | undefined,
  read: (trait: Trait) => Grant | null,
): { slot: "race" | "subrace"; grants: Grant[] } {
  const all = (traits: Trait[]) => traits.map(read).filter((grant) => grant !== null);
  const own = all(traitsOf(subrace));
  return own.length ? { slot: "subrace", grants: own } : { slot: "race", grants: all(raceTraits(race)) };
}

// ---------------------------------------------------------------- skills

const PROFICIENT = String.raw`(?:gains?|have|has|are|is)\s+(?:proficiency|proficiencies|proficient)\s+(?:in|with)\s+`;
const COUNT = `(${COUNT_WORDS.join("|")}|\\d+)`;
const SKILL_LIST = new RegExp(
  String.raw`${PROFICIENT}${COUNT}\s+of\s+the\s+following\s+skills\s+of\s+your\s+choice:?(.+)`,
  "i",
);
const SKILL_ANY = new RegExp(String.raw`${PROFICIENT}${COUNT}\s+skills?\s+of\s+your\s+choice`, "i");
const SKILL_FIXED =
  /(?:(?:gains?|have|has)\s+proficiency\s+(?:in|with)|(?:are|is)\s+proficient\s+in)\s+the\s+([a-z'’\s,]+?)\s+skills?\b/i;

/** Skills to choose that one trait grants. */
export interface SkillGrant {
  n: number;
  pool: SkillId[];
  trait: string;
}

export const skillGrantOf = perRow(({ name, text }: Trait): SkillGrant | null => {
  const match = grantIn(text, SKILL_LIST) ?? grantIn(text, SKILL_ANY);
  if (!match) return null;
  const listed = skillsIn(match[2] ?? "");
  return { n: countOf(match[1]), pool: listed.length ? listed : allSkills(), trait: name };
});

/** Skills that one row of a species gives. */
export interface SkillSplit {
  fixed: SkillId[]; // outright
  choices: { n: 1; pool: SkillId[]; trait: string }[]; // one of each pool
}

/** The skills that a species and its subrace give; the fixed ones of both apply. */
export function raceSkillGrants(
  race: RaceRow | null | undefined,
  subrace: SubraceRow | null | undefined,
): { race: SkillSplit; subrace: SkillSplit } {
  const printed = traitsOf(race);
  const isRestated = ({ name, text }: Trait) =>
    printed.some((trait) => nameKey(trait.name) === nameKey(name) && trait.text === text);
  return {
    race: splitSkills(race, raceTraits(race)),
    subrace: splitSkills(
      subrace,
      traitsOf(subrace).filter((trait) => !isRestated(trait)),
    ),
  };
}

function splitSkills(row: Species, traits: readonly Trait[]): SkillSplit {
  // Only the names of the row's own list: its choices stand in the traits too, and are read there.
  const fixed = new Set(parseSkillChoice(row?.skills).fixed);
  const choices: SkillSplit["choices"] = [];
  for (const trait of traits) {
    const { pool, isChoice } = namedSkills(trait);
    if (isChoice) choices.push({ n: 1, pool, trait: trait.name });
    else for (const skill of pool) fixed.add(skill);
  }
  return { fixed: [...fixed], choices };
}

/** The skills that a trait gives by name, and whether one of them has to be chosen. */
const namedSkills = perRow(({ text }: Trait) => {
  const match = grantIn(text, SKILL_FIXED);
  const list = match && !/of\s+your\s+choice/i.test(match.input) ? (match[1] ?? "") : "";
  const pool = skillsIn(list);
  return { pool, isChoice: pool.length > 1 && /\bor\b/i.test(list) };
});

// ---------------------------------------------------------------- cantrips

const CANTRIP_OF_LIST = /know\s+(one|two|\d+)\s+cantrips?\s+of\s+your\s+choice\s+from\s+the\s+([a-z]+)\s+spell\s+list/i;
const CANTRIP_NAMED = /know\s+(one|two|\d+)\s+of\s+the\s+following\s+cantrips?\s+of\s+your\s+choice:?(.+)/i;

/** Cantrips to choose that one trait grants. */
export interface TraitCantrips {
  n: number;
  list: string; // class spell list in lower case, or empty
  pool: string[] | null; // null: the whole list
  abilities: AbilityKey[];
  trait: string;
}

export const cantripGrantOf = perRow(({ name, text }: Trait): TraitCantrips | null => {
  const ofList = grantIn(text, CANTRIP_OF_LIST);
  const match = ofList ?? grantIn(text, CANTRIP_NAMED);
  if (!match) return null;
  const names = match[2] ?? "";
  const pool = ofList ? null : spellsIn(names);
  if (pool && !pool.length) return null;
  const list = ofList ? names.toLowerCase() : "";
  return { n: countOf(match[1]), list, pool, abilities: castingAbilities(text), trait: name };
});
