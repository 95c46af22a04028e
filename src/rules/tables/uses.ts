// Limited uses and the rests that bring them back; damage types.
import { DAMAGE_TYPES } from "../../catalogue/damage";
import type { DamageType, NameMap } from "../types";
import { nameMap } from "./namemap";

/** Class table columns, by label in lower case, that count the uses of a resource: its name. */
export const TABLE_RES: NameMap<string> = nameMap([
  ["rages", "Rage"],
  ["ki points", "Ki"],
  ["focus points", "Focus"],
  ["sorcery points", "Sorcery Points"],
  ["channel divinity", "Channel Divinity"],
  ["wild shape", "Wild Shape"],
  ["second wind", "Second Wind"],
]);

/** Resources that come back whole on a short rest. */
export const SHORT_REST: ReadonlySet<string> = new Set([
  "Ki",
  "Focus",
  "Channel Divinity",
  "Wild Shape",
  "Second Wind",
]);

/** Resources of which a 2024 class gets one use back on a short rest; this wins over the set above. */
export const ONE_ON_SHORT_2024: ReadonlySet<string> = new Set([
  "Channel Divinity",
  "Wild Shape",
  "Second Wind",
  "Rage",
]);

/** Matches a sentence about a spell that a species trait casts: its limit belongs to the spell, not to the trait. */
export const SPECIES_SPELL =
  /\bcast\b[^.]*?(?:with this trait|\bspell)|\bspells? (?:with|from) this trait|\bcast (?:it|the spell|each spell|this spell)\b/i;

const DAMAGE_WORD = new RegExp(`\\b(?:${DAMAGE_TYPES.join("|")})\\b`, "gi");

/** The damage types that a text names, each once, in order. */
export function damageTypesIn(text: string): DamageType[] {
  const words = text.match(DAMAGE_WORD) ?? [];
  return [...new Set(words.map((word) => word.toLowerCase() as DamageType))];
}
