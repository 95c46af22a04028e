import type { DamageType } from "../rules/types";

/** All damage types, in the order offered. */
export const DAMAGE_TYPES: readonly DamageType[] = [
  "acid",
  "bludgeoning",
  "cold",
  "fire",
  "force",
  "lightning",
  "necrotic",
  "piercing",
  "poison",
  "psychic",
  "radiant",
  "slashing",
  "thunder",
];
