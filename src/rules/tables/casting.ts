// Spells and slots that stand in no class table.
import type { GrantedSpell } from "../types";

// ---------------------------------------------------------------- classes that cast through a subclass

/** Slots by class level, from the 1st spell level up, without trailing zeros. */
export const THIRD_SLOTS: readonly (readonly number[])[] = [
  [],
  [],
  [2],
  [3],
  [3],
  [3],
  [4, 2],
  [4, 2],
  [4, 2],
  [4, 3],
  [4, 3],
  [4, 3],
  [4, 3, 2],
  [4, 3, 2],
  [4, 3, 2],
  [4, 3, 3],
  [4, 3, 3],
  [4, 3, 3],
  [4, 3, 3, 1],
  [4, 3, 3, 1],
];

/** Spells known (2014) or prepared (2024) by class level. */
export const THIRD_SPELLS: readonly number[] = [0, 0, 3, 4, 4, 4, 5, 6, 6, 7, 8, 8, 9, 10, 10, 11, 11, 11, 12, 13];

/** Cantrips by class level; an Arcane Trickster knows one more. */
export function thirdCantrips(trickster: boolean): number[] {
  const first = trickster ? 3 : 2;
  return THIRD_SPELLS.map((_, i) => (i < 2 ? 0 : i < 9 ? first : first + 1));
}

// ---------------------------------------------------------------- spells that a class feature keeps prepared

/** One such feature. Its own text must name the spell, which sets the 2024 features apart from older ones of that name. */
export interface ClassSpellGrant {
  cls: string;
  feature: string;
  spell: string;
  free: number | { column: string }; // casts per long rest, or the class table's column that tells
}

/** All class features that keep a spell prepared. */
export const CLASS_SPELL_GRANTS: readonly ClassSpellGrant[] = [
  { cls: "Paladin", feature: "Paladin's Smite", spell: "Divine Smite", free: 1 },
  { cls: "Paladin", feature: "Faithful Steed", spell: "Find Steed", free: 1 },
  { cls: "Ranger", feature: "Favored Enemy", spell: "Hunter's Mark", free: { column: "Favored Enemy" } },
  { cls: "Druid", feature: "Druidic", spell: "Speak with Animals", free: 0 },
  { cls: "Warlock", feature: "Contact Patron", spell: "Contact Other Plane", free: 1 },
  { cls: "Bard", feature: "Words of Creation", spell: "Power Word Heal", free: 0 },
  { cls: "Bard", feature: "Words of Creation", spell: "Power Word Kill", free: 0 },
];

/** Who keeps these spells prepared, each source once: the class feature, or else the subclass, by `subName` where it has no name. */
export function grantSourceNames(granted: readonly GrantedSpell[], subName: string): string[] {
  return [...new Set(granted.map((g) => (g.classGrant ? g.from : g.subclass || subName || "your subclass")))];
}
