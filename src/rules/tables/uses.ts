// Words of the limits of species traits, and damage types.
import { DAMAGE_TYPES } from "../../catalogue/damage";
import type { DamageType } from "../types";

/** Matches a sentence about a spell that a species trait casts: its limit belongs to the spell, not to the trait. */
export const SPECIES_SPELL =
  /\bcast\b[^.]*?(?:with this trait|\bspell)|\bspells? (?:with|from) this trait|\bcast (?:it|the spell|each spell|this spell)\b/i;

const DAMAGE_WORD = new RegExp(`\\b(?:${DAMAGE_TYPES.join("|")})\\b`, "gi");

/** The damage types that a text names, each once, in order. */
export function damageTypesIn(text: string): DamageType[] {
  const words = text.match(DAMAGE_WORD) ?? [];
  return [...new Set(words.map((word) => word.toLowerCase() as DamageType))];
}
