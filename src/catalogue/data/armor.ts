// The armour table, and the armour class that it gives.
import type { AbilityMap } from "../rows";

export interface ArmorMeta {
  id: string; // what a character's `armor` holds
  name: string;
  base?: number; // armour class; absent on the two Unarmored Defenses
  dex?: boolean; // the Dexterity modifier adds
  cap?: number; // the most it adds
  ud?: "con" | "wis"; // an Unarmored Defense, with its second ability
}

const NO_ARMOR: ArmorMeta = { id: "none", name: "No armor", base: 10, dex: true };

/** "No armor" first. */
export const ARMORS: readonly ArmorMeta[] = [
  NO_ARMOR,
  { id: "padded", name: "Padded", base: 11, dex: true },
  { id: "leather", name: "Leather", base: 11, dex: true },
  { id: "studded", name: "Studded leather", base: 12, dex: true },
  { id: "hide", name: "Hide", base: 12, dex: true, cap: 2 },
  { id: "chainshirt", name: "Chain shirt", base: 13, dex: true, cap: 2 },
  { id: "scale", name: "Scale mail", base: 14, dex: true, cap: 2 },
  { id: "breastplate", name: "Breastplate", base: 14, dex: true, cap: 2 },
  { id: "halfplate", name: "Half plate", base: 15, dex: true, cap: 2 },
  { id: "ring", name: "Ring mail", base: 14, dex: false },
  { id: "chainmail", name: "Chain mail", base: 16, dex: false },
  { id: "splint", name: "Splint", base: 17, dex: false },
  { id: "plate", name: "Plate", base: 18, dex: false },
  { id: "ud-barb", name: "Unarmored Defense (10+DEX+CON)", ud: "con" },
  { id: "ud-monk", name: "Unarmored Defense (10+DEX+WIS)", ud: "wis" },
];

/** The row of an id; "No armor" when it is unknown. */
export function armorMeta(id: string | null | undefined): ArmorMeta {
  return ARMORS.find((armor) => armor.id === id) ?? NO_ARMOR;
}

type Mods = Partial<AbilityMap<number>>;
type Classes = string | readonly string[] | null | undefined;

const isUnarmored = (armor: ArmorMeta): boolean => armor === NO_ARMOR || armor.ud !== undefined;

/**
 * Armour class without the character's own bonus. `classes` says whose Unarmored Defense counts; only when it is left out
 * does the armour id decide.
 */
export function computeAC(armorId: string, shield: boolean, mods: Mods, classes?: Classes): number {
  const armor = armorMeta(armorId);
  const dex = armor.dex ? Math.min(mods.dex ?? 0, armor.cap ?? Number.POSITIVE_INFINITY) : 0;
  const base = isUnarmored(armor) ? bestUnarmored(armor, shield, mods, classes).ac : (armor.base ?? 10) + dex;
  return base + (shield ? 2 : 0);
}

/** The Unarmored Defense that `computeAC` used, by its second ability, or null. */
export function unarmoredDefenseUsed(
  armorId: string,
  shield: boolean,
  mods: Mods,
  classes?: Classes,
): "con" | "wis" | null {
  const armor = armorMeta(armorId);
  return classes == null || !isUnarmored(armor) ? null : bestUnarmored(armor, shield, mods, classes).used;
}

/** Of plain skin and the defences that the classes own; a Monk's needs the shield arm free, and a tie keeps the Barbarian's. */
function bestUnarmored(
  armor: ArmorMeta,
  shield: boolean,
  mods: Mods,
  classes: Classes,
): { ac: number; used: "con" | "wis" | null } {
  const names = (typeof classes === "string" ? [classes] : (classes ?? [])).map((name) => name.toLowerCase());
  const owns = (cls: string, ability: "con" | "wis") => (classes == null ? armor.ud === ability : names.includes(cls));
  const skin = 10 + (mods.dex ?? 0);
  let best: { ac: number; used: "con" | "wis" | null } = { ac: skin, used: null };
  const offer = (ability: "con" | "wis") => {
    const ac = skin + (mods[ability] ?? 0);
    if (ac > best.ac) best = { ac, used: ability };
  };
  if (owns("barbarian", "con")) offer("con");
  if (owns("monk", "wis") && !shield) offer("wis");
  return best;
}
