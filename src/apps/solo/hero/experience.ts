// What a hero's experience points are worth. Solo counts them for a sheet that does not.
import type { CharacterRecord } from "../../../character/types";

/** Points that each level takes, the first one first. */
const LEVELS = [
  ...[0, 300, 900, 2700, 6500, 14000, 23000, 34000, 48000, 64000],
  ...[85000, 100000, 120000, 140000, 165000, 195000, 225000, 265000, 305000, 355000],
];

/** All that a hero has earned: `counted` by Solo, and no less than the hero's level takes. */
export function experienceOf({ xp, level }: Pick<CharacterRecord, "xp" | "level">, counted = 0): number {
  return xp ?? Math.max(counted, LEVELS[(level || 1) - 1] ?? 0);
}

/** What so many points are enough for, in a sentence; empty at the last level. */
export function levelWords(total: number, level: number): string {
  const next = LEVELS[level || 1];
  if (next === undefined) return "";
  const reached = LEVELS.filter((points) => points <= total).length;
  const worth = reached > level ? `enough for level ${reached}` : `level ${level + 1} takes ${next}`;
  return `That makes ${total} XP in all: ${worth}.`;
}
