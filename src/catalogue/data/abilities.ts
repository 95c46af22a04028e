// Abilities, skills, and the short texts in which rows grant or ask for them.
import type { AbilityKey, AbilityMap, FeatRow, SkillId } from "../rows";

/** The six abilities in the order of the sheet. */
export const ABILS: readonly AbilityKey[] = ["str", "dex", "con", "int", "wis", "cha"];

/** "Strength" and so on. */
export const ABIL_NAMES: Readonly<AbilityMap<string>> = {
  str: "Strength",
  dex: "Dexterity",
  con: "Constitution",
  int: "Intelligence",
  wis: "Wisdom",
  cha: "Charisma",
};

export interface Skill {
  id: SkillId; // the stored form
  name: string; // "Sleight of Hand"
  abil: AbilityKey;
}

/** All eighteen, in the order of the sheet. */
export const SKILLS: readonly Skill[] = [
  { id: "athletics", name: "Athletics", abil: "str" },
  { id: "acrobatics", name: "Acrobatics", abil: "dex" },
  { id: "sleight of hand", name: "Sleight of Hand", abil: "dex" },
  { id: "stealth", name: "Stealth", abil: "dex" },
  { id: "arcana", name: "Arcana", abil: "int" },
  { id: "history", name: "History", abil: "int" },
  { id: "investigation", name: "Investigation", abil: "int" },
  { id: "nature", name: "Nature", abil: "int" },
  { id: "religion", name: "Religion", abil: "int" },
  { id: "animal handling", name: "Animal Handling", abil: "wis" },
  { id: "insight", name: "Insight", abil: "wis" },
  { id: "medicine", name: "Medicine", abil: "wis" },
  { id: "perception", name: "Perception", abil: "wis" },
  { id: "survival", name: "Survival", abil: "wis" },
  { id: "deception", name: "Deception", abil: "cha" },
  { id: "intimidation", name: "Intimidation", abil: "cha" },
  { id: "performance", name: "Performance", abil: "cha" },
  { id: "persuasion", name: "Persuasion", abil: "cha" },
];

const ALL_SKILLS: readonly SkillId[] = SKILLS.map((skill) => skill.id);
const skillIn = (text: string): SkillId | undefined => ALL_SKILLS.find((id) => id === text);

// ---------------------------------------------------------------- arithmetic

/** The modifier of an ability score. */
export function mod(score: number): number {
  return Math.floor((score - 10) / 2);
}

/** Proficiency bonus at a total level. */
export function profBonus(level: number): number {
  return 2 + Math.floor((level - 1) / 4);
}

/** A modifier with its sign: "+0", "-1". */
export function fmtMod(m: number): string {
  return m >= 0 ? `+${m}` : `${m}`;
}

// ---------------------------------------------------------------- grants

export interface SkillChoice {
  n: number; // skills to choose
  from: SkillId[]; // among these
  fixed: SkillId[]; // given outright
}

const NUMBERS = new Map([
  ["one", 1],
  ["two", 2],
  ["three", 3],
  ["four", 4],
]);

/** Reads grants such as "choose 2 from history, insight", "any 3" and "perception"; what it cannot read it leaves out. */
export function parseSkillChoice(grants: readonly string[] | null | undefined): SkillChoice {
  let n = 0;
  let from = new Set<SkillId>();
  const fixed = new Set<SkillId>();
  const chooseAny = (count: number) => {
    n += count;
    from = new Set(ALL_SKILLS);
  };
  for (const stored of Array.isArray(grants) ? grants : []) {
    if (typeof stored !== "string") continue;
    const grant = stored.trim().toLowerCase();
    const listed = /choose\s+(\d+)\s+from\s+(.+)/s.exec(grant);
    const free = /\bany\s+(\d+|one|two|three|four)\b/.exec(grant);
    if (listed) {
      n += Number(listed[1]);
      for (const piece of listed[2]!.split(",").map((name) => name.trim().replace(/\.$/, ""))) {
        const skill = skillIn(piece);
        if (skill) from.add(skill);
        else if (/\bany(?:\s|$)/.test(piece)) from = new Set(ALL_SKILLS);
      }
    } else if (free) chooseAny(NUMBERS.get(free[1]!) ?? Number(free[1]));
    else if (/choose|any/.test(grant)) chooseAny(1);
    else if (skillIn(grant)) fixed.add(skillIn(grant)!);
  }
  return { n: Math.min(n, ALL_SKILLS.length), from: [...from], fixed: [...fixed] };
}

/** The fixed increases of an ability text: "+2 STR; +1 CHA". Increases to be placed are not among them. */
export function parseAbilityString(text: unknown): Partial<AbilityMap<number>> {
  const increases: Partial<AbilityMap<number>> = {};
  if (typeof text !== "string") return increases;
  for (const [, amount, code] of text.matchAll(/([+-]\d{1,3})\s*(str|dex|con|int|wis|cha)/gi)) {
    const key = code!.toLowerCase() as AbilityKey;
    increases[key] = (increases[key] ?? 0) + Number(amount);
  }
  return increases;
}

// ---------------------------------------------------------------- feats

const MINIMUM =
  /\b(strength|dexterity|constitution|intelligence|wisdom|charisma|str|dex|con|int|wis|cha)\s*(\d{1,2})\b/gi;

/**
 * Whether a character meets a feat's prerequisite, and if not, what it needs. Of alternatives one is enough. Only ability
 * scores and levels are tested: what cannot be read counts as met.
 */
export function featEligible(
  feat: FeatRow,
  sheet: { ok: boolean; level: number; scores: Partial<AbilityMap<number>> } | null | undefined,
): { ok: boolean; why: string } {
  const asked = feat?.prerequisite;
  if (typeof asked !== "string" || !sheet?.ok) return { ok: true, why: "" };
  const lacking = alternativesIn(asked).map((alternative) => lacks(alternative, sheet));
  if (lacking.some((needs) => !needs.length)) return { ok: true, why: "" };
  return { ok: false, why: `needs ${needsInWords(lacking)}` };
}

/** "level 4+; STR 13+; level 4+; DEX 13+": a level named again begins another way to qualify. */
function alternativesIn(prerequisite: string): string[] {
  const starts = [...prerequisite.matchAll(/level\s*\d/gi)].map((found) => found.index);
  return [0, ...starts.slice(1)].map((start, i) => prerequisite.slice(start, starts[i + 1]));
}

function lacks(prerequisite: string, sheet: { level: number; scores: Partial<AbilityMap<number>> }): string[] {
  const needs: string[] = [];
  for (const [, word, minimum] of prerequisite.matchAll(MINIMUM)) {
    const score = sheet.scores[word!.slice(0, 3).toLowerCase() as AbilityKey] ?? 0;
    if (score < Number(minimum)) needs.push(`${word!.toUpperCase()} ${minimum}`);
  }
  const level = /level\s*(\d{1,2})/i.exec(prerequisite)?.[1];
  if (level && sheet.level < Number(level)) needs.push(`level ${level}`);
  return needs;
}

/** "STR 13 or DEX 13, level 4": what every alternative asks for is said once. */
function needsInWords(alternatives: readonly string[][]): string {
  const common = alternatives[0]!.filter((need) => alternatives.every((needs) => needs.includes(need)));
  const own = alternatives.map((needs) => needs.filter((need) => !common.includes(need)).join(" and "));
  return [...(own.every(Boolean) ? [own.join(" or ")] : []), ...common].join(", ");
}

/** Ability codes in a text as their names: "STR 13+" is "Strength 13+". */
export const abilityNamesIn = (text: string): string =>
  text.replace(/\b(?:STR|DEX|CON|INT|WIS|CHA)\b/g, (code) => ABIL_NAMES[code.toLowerCase() as AbilityKey]);

/** What a feat or option asks for, in words. A level that is said again begins an alternative. */
export function prerequisiteWords(shorthand: string): string {
  const [first = "", ...rest] = abilityNamesIn(shorthand).split("; ");
  const ways = rest.join(", ").split(`, ${first}, `);
  return [first, ways.join(" or ")].filter(Boolean).join(", ");
}
