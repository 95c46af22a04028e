// The ability increases that feats leave to the player. Pure.
import { ABIL_NAMES } from "../../../catalogue/data";
import type { AbilityKey } from "../../../catalogue/rows";
import type { AbilityPick } from "../../../character/types";
import { andList } from "../../../rules/grants";
import { resilientRedundant } from "../../../rules/tables";
import type { AbilityChoice, AbilityChoiceSpec, PickedIncrease, Sheet } from "../../../rules/types";

/** The increases that feats leave to the player. */
export function featAbilityChoices(s: Pick<Sheet, "abilityChoices">): AbilityChoice[] {
  return s.abilityChoices.filter(({ source }) => source.startsWith("feat:"));
}

/** An increase as feats have it: the same amount to each of several abilities. */
export const isPicked = (spec: AbilityChoiceSpec): spec is PickedIncrease => spec.kind === "pick";

/** The abilities that a stored pick went to, in its order, as far as they are offered. */
export function pickedAbilities(spec: PickedIncrease, pick: AbilityPick | undefined): AbilityKey[] {
  const offered = (key: string): key is AbilityKey => spec.from.some((abil) => abil === key);
  return Object.keys(pick ?? {}).filter(offered);
}

/** A pick of these abilities, as it is stored. */
export function pickOf(spec: PickedIncrease, chosen: readonly (AbilityKey | null)[]): AbilityPick {
  return Object.fromEntries(chosen.filter(Boolean).map((abil) => [abil, spec.amount]));
}

/** What to add to an ability offered by the feat Resilient when its save is proficient already, else "". */
export function resilientMark(s: Pick<Sheet, "saveClass">, featName: string, a: AbilityKey): string {
  return resilientRedundant(s, featName, [a]).length ? " (save already proficient)" : "";
}

/** A warning that the feat Resilient went to an ability whose save is proficient already, else "". */
export function resilientWarn(s: Pick<Sheet, "saveClass">, featName: string, chosen: readonly AbilityKey[]): string {
  const known = resilientRedundant(s, featName, chosen).map((abil) => ABIL_NAMES[abil]);
  if (!known.length) return "";
  return `You are already proficient in ${andList(known)} saving throws - Resilient would give only the +1. Pick an ability whose save you lack.`;
}

/** The score before items, which increases and minimums go by; 10 without one. */
export function ownScore(s: Pick<Sheet, "ownScores" | "scores">, a: AbilityKey): number {
  return s.ownScores?.[a] ?? s.scores?.[a] ?? 10;
}
