import type { Edition } from "../../../../catalogue/rows";

/** The 2014 rules: each level brings its effect on top of the lower ones'. */
const CLASSIC_LEVELS = [
  "Disadvantage on ability checks.",
  "Speed halved.",
  "Disadvantage on attack rolls and saving throws.",
  "Hit point maximum halved.",
  "Speed reduced to 0.",
  "Death.",
];

/** A stored level as 0 to 6. */
export const levelOf = (level: unknown): number => Math.min(6, Math.max(0, Math.trunc(Number(level)) || 0));

/** What a level of exhaustion does, in words. */
export function exhaustionEffect(level: number, edition: Edition): string {
  const n = levelOf(level);
  if (n === 0) return "Not exhausted. A long rest removes one level.";
  if (n === 6) return "Level 6: death.";
  if (edition === "one") {
    return `−${2 * n} to every D20 Test (attacks, checks, saves); speed −${5 * n} ft. A long rest removes one level.`;
  }
  return `${CLASSIC_LEVELS.slice(0, n).join(" ")} A long rest (with food and drink) removes one level.`;
}
