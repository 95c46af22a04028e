// What a class prepares and casts from, subclasses that cast for it included.
import { ABILS, editionOf } from "../../catalogue/data";
import type {
  AbilityMap,
  ClassRow,
  ClassSpellcasting,
  Edition,
  FeatureRow,
  RaceRow,
  SubclassRow,
} from "../../catalogue/rows";
import { findSubclass } from "../classes";
import { classLevel, THIRD_SLOTS, THIRD_SPELLS, thirdCantrips } from "../tables";
import type { Savant, Sheet } from "../types";

/** Spells prepared by a formula such as "level / 2 + cha mod", at least 1; null when there is no formula. */
export function preparedFromFormula(
  formula: string | null | undefined,
  level: number,
  mods: Partial<AbilityMap<number>>,
  halfUp: boolean,
): number | null {
  if (typeof formula !== "string") return null;
  const half = halfUp ? Math.ceil(level / 2) : Math.floor(level / 2);
  const levels = /level\s*\/\s*2/i.test(formula) ? half : /\blevel\b/i.test(formula) ? level : 0;
  const ability = /(str|dex|con|int|wis|cha)\s*mod/i.exec(formula)?.[1]?.toLowerCase();
  const abil = ABILS.find((key) => key === ability);
  return Math.max(1, levels + ((abil && mods[abil]) ?? 0));
}

/** A class row as the sheet casts from it. */
export interface CasterRow extends ClassRow {
  spellcasting?: CasterSpellcasting | null;
}

/** The last three are there only when the subclass casts. */
export interface CasterSpellcasting extends ClassSpellcasting {
  list?: string; // class whose spell list it learns from
  subclass?: string;
  schools?: string[] | null; // 2014: the schools it learns from
}

/** Whether a class that does not cast does so through this subclass. */
export function isThirdCaster(def: ClassRow | null | undefined, subclass: SubclassRow | null | undefined): boolean {
  if (!def || def.spellcasting?.ability || !subclass) return false;
  if (/^(?:eldritch knight|arcane trickster)$/i.test(subclass.name)) return true;
  return (subclass.features ?? []).some((f) => /^spellcasting$/i.test(f.name));
}

// The sheet is built for every repaint, its casters mostly from the same two rows.
const thirdCasters = new WeakMap<SubclassRow, { def: ClassRow; row: CasterRow }>();

/** The row with the subclass's spellcasting and slots written into a copy; any other row comes back as it is. */
export function thirdCasterDef(def: ClassRow, subclass: SubclassRow | null | undefined): CasterRow;
export function thirdCasterDef(def: ClassRow | null, subclass: SubclassRow | null | undefined): CasterRow | null;
export function thirdCasterDef(def: ClassRow | null, subclass: SubclassRow | null | undefined): CasterRow | null {
  if (!def || !subclass || !isThirdCaster(def, subclass)) return def;
  const before = thirdCasters.get(subclass);
  if (before?.def === def) return before.row;

  const one = editionOf(subclass) === "one";
  const trickster = /trickster/i.test(subclass.name);
  const schools = trickster ? ["Enchantment", "Illusion"] : ["Abjuration", "Evocation"];
  const row: CasterRow = {
    ...def,
    spellcasting: {
      ability: "int",
      progression: "third",
      model: one ? "prepared" : "known",
      cantrips_known: thirdCantrips(trickster),
      spells_known: one ? null : [...THIRD_SPELLS],
      prepared_formula: null,
      prepared_progression: one ? [...THIRD_SPELLS] : null,
      list: "Wizard",
      subclass: subclass.name,
      schools: one ? null : schools,
    },
    table: { ...def.table, spell_slots: THIRD_SLOTS.map((slots) => [...slots, ...Array(9 - slots.length).fill(0)]) },
  };
  thirdCasters.set(subclass, { def, row });
  return row;
}

/** "You learn two spells from any class's spell list", on top of those that the class's table gives. */
const LEARNS_TWO = /\blearn two spells from (?:any class's spell list|the [a-z, ]+ spell lists)\b/i;

/** What a class learns from further classes' spell lists. */
export interface SpellSecrets {
  levels: number[]; // of the class, at which it does so, up to the present one
  more: number; // such spells that its table does not count
  from: string; // the subclass's feature that gives those; "" for none
}

/** "Choose two wizard spells of the Evocation school": a Savant's, free for the spellbook. */
const SAVANT = /\bchoose two wizard spells of the (\w+) school\b/i;

/** Spells that a subclass adds to the spellbook for free: two, and one for each new level of slots after that. */
export function savantSpells(
  subclass: Pick<SubclassRow, "features"> | null,
  level: number,
  highest: (level: number) => number, // spell level that the class has slots for
): Savant {
  for (const { level: from, text } of subclass?.features ?? []) {
    const school = from && from <= level ? SAVANT.exec(text ?? "")?.[1] : null;
    if (from && school) return { more: 2 + highest(level) - highest(from), school };
  }
  return { more: 0, school: "" };
}

/** Whether the places left in a book of so many spells are for a Savant's school, which `wanted` is not. */
export const isKeptFree = (
  { more, school }: Savant,
  places: number,
  held: readonly (string | null | undefined)[],
  wanted: string | null | undefined,
): boolean => more > 0 && wanted !== school && held.filter((one) => one !== school).length >= places - more;

/** The same in a sentence that follows others; "" for none. */
export const savantWords = ({ more, school }: Savant): string =>
  more > 0 ? ` ${more} of them ${more > 1 ? "are" : "is"} of the ${school} school.` : "";

/** How many of a class's spells its table does not count, in a sentence; "" for none. */
export const secretsWords = ({ more, from }: SpellSecrets): string =>
  more
    ? `${more} of them come from ${from}: they may be of other classes, and stand beside the class's own number.`
    : "";

/** Magical Secrets: a Bard's own, which its table counts, and those of its college. */
export function spellSecrets(
  def: Pick<ClassRow, "features">,
  subclass: Pick<SubclassRow, "features"> | null,
  level: number,
): SpellSecrets {
  const reached = (features: readonly FeatureRow[] | null | undefined, isMeant: (one: FeatureRow) => boolean) =>
    (features ?? []).flatMap((one) => (one.level && one.level <= level && isMeant(one) ? [[one.level, one.name]] : []));
  const own = reached(def.features, ({ name }) => /^\s*magical secrets\s*$/i.test(name));
  const further = reached(subclass?.features, ({ text }) => LEARNS_TWO.test(text ?? ""));
  return {
    levels: [...own, ...further].map(([at]) => Number(at)),
    more: 2 * further.length,
    from: further.map(([, name]) => name).join(", "),
  };
}

/** How a prepared caster may change its list, in a sentence. */
export function prepChangeWords(className: string, edition: Edition): string {
  const key = className.trim().toLowerCase();
  const another = `you may replace one of these spells with another ${className} spell.`;
  if (edition === "one" && ["bard", "sorcerer", "warlock"].includes(key)) return `When you gain a level ${another}`;
  if (edition === "one" && ["paladin", "ranger"].includes(key)) return `After a long rest ${another}`;
  return "Re-prepare freely after a long rest.";
}

/** The subclass, of any class held, that gives Draconic Resilience at the present Sorcerer level; else null. */
export function draconicResilience(
  s: Pick<Sheet, "classEntries" | "oneSources">,
  subclass: SubclassRow | null,
): SubclassRow | null {
  const level = classLevel(s, "Sorcerer");
  const gives = (sub: SubclassRow | null) =>
    !!sub?.features?.some((f) => /^draconic resilience$/i.test(f.name) && (f.level ?? 1) <= level);
  if (gives(subclass)) return subclass;
  for (const { def, subclass: name, subSource } of s.classEntries.slice(1)) {
    const sub = findSubclass(def, name, subSource, s.oneSources);
    if (gives(sub)) return sub;
  }
  return null;
}

const SUBRACE_WORDS = [
  { one: "lineage", many: "lineages", title: "Lineage" },
  { one: "legacy", many: "legacies", title: "Legacy" },
  { one: "ancestry", many: "ancestries", title: "Ancestry" },
] as const;

/** What a species calls its subraces: "lineage", "lineages", "Lineage". */
export function subraceWord(race: RaceRow | null | undefined): { one: string; many: string; title: string } {
  if (!race || editionOf(race) !== "one") return { one: "subrace", many: "subraces", title: "Subrace" };
  const last = new Set((race.subraces ?? []).map((sub) => sub.name.trim().toLowerCase().split(/\s+/).at(-1)));
  return SUBRACE_WORDS.find((word) => last.has(word.one)) ?? SUBRACE_WORDS[0];
}
