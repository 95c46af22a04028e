// Backgrounds, species and what a first class already gives.

import type { AbilityKey, BackgroundRow, RaceRow, SubraceRow } from "../../catalogue/rows";
import type { Story } from "../../character/types";
import type { Sheet } from "../types";

/** Words in the heading of a background's table, in the order tried, and the part of the story that it suggests. */
export const TABLE_FIELD: readonly (readonly [word: string, field: Exclude<keyof Story, "backstory">])[] = [
  ["personality", "personality"],
  ["ideal", "ideals"],
  ["bond", "bonds"],
  ["flaw", "flaws"],
];

/** The feature of a 2014 background, or null. */
export function backgroundFeature(bg: BackgroundRow | null | undefined): { name: string; text: string } | null {
  const found = /^[^\S\r\n]*Feature:[^\S\r\n]*([^.\r\n]{2,60})\.(.*)$/m.exec(bg?.text ?? "");
  return found ? { name: found[1]!.trim(), text: found[2]!.trim() } : null;
}

/** How a species is called with its subrace: "High Elf", never "High Elf Elf". */
export function raceTitle(race: Pick<RaceRow, "name"> | null, subrace: Pick<SubraceRow, "name"> | null): string {
  const name = (race?.name ?? "").trim();
  const sub = (subrace?.name ?? "").trim();
  if (!sub) return name;
  return sub.toLowerCase().includes(name.toLowerCase()) ? sub : `${sub} ${name}`;
}

/** Whether a subrace is a variant that may be left out. */
export function optionalSubrace(race: RaceRow, sub: SubraceRow): boolean {
  if (!sub || typeof sub !== "object") return true;
  if (/^\s*variant\b/i.test(sub.name)) return true;
  return !!sub.source && !!race.source && sub.source !== race.source;
}

/** Whether the species is unfinished without a subrace. */
export function subraceRequired(race: RaceRow | null | undefined): boolean {
  return Array.isArray(race?.subraces) && race.subraces.some((sub) => !optionalSubrace(race, sub));
}

/** Of the abilities picked for the feat Resilient, those whose save the first class grants anyway; none for another feat. */
export function resilientRedundant(
  s: Pick<Sheet, "saveClass">,
  featName: string,
  abilities: readonly AbilityKey[],
): AbilityKey[] {
  if (featName.trim().toLowerCase() !== "resilient") return [];
  const given = new Set((s.saveClass?.saves ?? []).map((save) => save.toLowerCase()));
  return abilities.filter((ability) => given.has(ability));
}
