// The options of a class feature, and always-prepared spells that the player picked as well.
import type { ClassRow, FeatureRow } from "../../catalogue/rows";
import { classOptionSets, optionEffect } from "../classoptions";
import { own, perRow } from "../tables";
import type { GrantedSpell, Sheet } from "../types";

const optionSets = perRow((classRow: ClassRow) => classOptionSets(classRow));

/**
 * How a class feature stands among its class's fixed options: "unchosen" for an option that is not held, a note for the
 * feature that offers them, null for any other.
 */
export function optionState(
  s: Pick<Sheet, "featureOptions">,
  classRow: ClassRow,
  feature: FeatureRow,
): { note: string } | "unchosen" | null {
  for (const set of optionSets(classRow)) {
    if (set.level !== feature.level) continue;
    const pick = own(s.featureOptions, set.id)?.option;
    if (feature.name === set.feature) return { note: pick ? `Your choice: ${pick}.` : notChosen(set.options) };
    if (set.options.includes(feature.name)) return feature.name === pick ? null : "unchosen";
  }
  return null;
}

const notChosen = (options: readonly string[]): string =>
  `Not chosen yet - choose ${options.join(" or ")} on the Class step of the guided build (name menu → Modify character), or when you next level up.`;

/** Cantrips that the chosen options add to a class's allowance. */
export function optionCantrips(s: Pick<Sheet, "featureOptions">, className: string): number {
  let cantrips = 0;
  for (const { cls, feature, option } of Object.values(s.featureOptions ?? {}))
    if (cls === className) cantrips += optionEffect(cls, feature, option)?.cantrips ?? 0;
  return cantrips;
}

/** What the chosen options add to checks of a skill; of several the largest. */
export function optionCheckBonus(s: Pick<Sheet, "featureOptions" | "mods">, skillId: string): number {
  let bonus = 0;
  for (const { cls, feature, option } of Object.values(s.featureOptions ?? {})) {
    const effect = optionEffect(cls, feature, option);
    if (effect?.bonusAbil && effect.checkBonus?.some((skill) => skill === skillId))
      bonus = Math.max(bonus, 1, s.mods[effect.bonusAbil]);
  }
  return bonus;
}

/** Always-prepared spells, held above `minLevel`, that also take up room on the player's own list. */
export function grantedOverlap(
  granted: readonly Pick<GrantedSpell, "name" | "atLevel">[],
  picked: readonly string[],
  minLevel = 0,
): string[] {
  const key = (name: string) => name.trim().toLowerCase();
  const doubled = new Set(picked.map(key));
  return granted
    .filter(({ name, atLevel }) => (atLevel ?? 0) > minLevel && doubled.delete(key(name)))
    .map(({ name }) => name);
}
