// What feature texts add to their dice, and the save DCs that they state as sums.
import { fmtMod } from "../../../../catalogue/data";
import type { AbilityKey, ClassRow } from "../../../../catalogue/rows";
import { classLevel } from "../../../../rules/tables";
import type { Sheet } from "../../../../rules/types";

/** Whose feature is read. */
export interface Reader {
  s: Sheet;
  level: number; // of the class that gives the feature, else the character's
  cls: ClassRow | null; // whose table the feature's dice may stand in
}

const ABILITY = "strength|dexterity|constitution|intelligence|wisdom|charisma";

export const abilityOf = (word: string): AbilityKey => word.slice(0, 3).toLowerCase() as AbilityKey;

/** The level that "your … level" means: that class's where the character holds it, else the feature's own. */
export function levelOf(word: string, { s, level }: Reader): number {
  return classLevel(s, word) || level;
}

// ---------------------------------------------------------------- modifiers

/** How far behind a die its modifiers may stand. */
const REACH = 120;

const TERM = new RegExp(
  `^\\s*(\\+|plus\\b|and add\\b|and\\b)\\s*(?:your\\s+)?(?:(half\\s+)?(?:your\\s+)?(?:(level in this class)|([a-z]+)\\s+level\\b)|(${ABILITY})\\s+(?:modifier|bonus)\\b|proficiency bonus\\b)`,
  "i",
);
const ADD_NEXT = new RegExp(
  `^([^.\\n]*)\\.\\s+Add your (${ABILITY}) modifier to the (?:number rolled|roll|total)\\b`,
  "i",
);

/** Levels that are not the character's: "plus your spell level". */
const OTHER_LEVELS = /^(?:spell|slot|a|the|each|any|same|higher|lower|its)$/i;

/** The sum of "+ your Dexterity modifier and monk level" at the start of a text; null when it adds nothing. */
export function chainBonus(after: string, reader: Reader): number | null {
  let sum: number | null = null;
  for (let rest = after; ; ) {
    const term = TERM.exec(rest);
    if (!term) return sum;
    const [all, joint = "", half, ownLevel, word, ability] = term;
    if (joint.toLowerCase() === "and" && sum === null) return null; // it goes on with something else
    if (word && OTHER_LEVELS.test(word)) return sum;
    const level = ownLevel ? reader.level : word ? levelOf(word, reader) : 0;
    sum ??= 0;
    if (ability) sum += reader.s.mods[abilityOf(ability)] ?? 0;
    else if (level) sum += half ? Math.floor(level / 2) : level;
    else sum += reader.s.prof;
    rest = rest.slice(all.length);
  }
}

/** What a text adds to the dice that end at `at`, there or in a sentence of its own; null for nothing. */
export function bonusAt(text: string, at: number, reader: Reader): number | null {
  const after = text.slice(at, at + REACH);
  const sum = chainBonus(after, reader);
  const [, rest = "", ability] = ADD_NEXT.exec(after) ?? [];
  if (!ability || /d\d/.test(rest)) return sum;
  return (sum ?? 0) + (reader.s.mods[abilityOf(ability)] ?? 0);
}

/** Dice with what is added to them: "1d12-1", and only the dice for 0. */
export const withBonus = (dice: string, bonus: number): string => `${dice}${bonus ? fmtMod(bonus) : ""}`;

// ---------------------------------------------------------------- save DCs

const AND = "\\s*(?:\\+|plus\\b|and\\b)\\s*(?:your\\s+)?";
const OF_ABILITY = `(${ABILITY})\\s+(?:modifier|bonus)\\b`;
const DC = new RegExp(
  `\\b8\\s*(?:\\+|plus\\b)\\s*(?:your\\s+)?(?:proficiency bonus${AND}${OF_ABILITY}|${OF_ABILITY}${AND}proficiency bonus\\b)`,
  "gi",
);
const SAVE = new RegExp(`\\b(${ABILITY}) saving throw`, "gi");

/** How far around a DC its saving throw may be named. */
const NEAR = 250;

/** The DCs that a text states as "8 + your proficiency bonus + your Wisdom modifier", worked out: "DC 13 (CON save)". */
export function dcBadges(text: string, { mods, prof }: Pick<Sheet, "mods" | "prof">): string[] {
  const badges = new Set<string>();
  for (const found of text.matchAll(DC)) {
    const ability = abilityOf(found[1] ?? found[2] ?? "");
    const end = found.index + found[0].length;
    const before = [...text.slice(Math.max(0, found.index - NEAR), found.index).matchAll(SAVE)].at(-1);
    const sentence = text.slice(end, end + NEAR).split(/[.\n]/, 1)[0] ?? "";
    const save = before ?? [...sentence.matchAll(SAVE)][0];
    const named = save?.[1] ? ` (${abilityOf(save[1]).toUpperCase()} save)` : "";
    badges.add(`DC ${8 + prof + (mods[ability] ?? 0)}${named}`);
  }
  return [...badges];
}
