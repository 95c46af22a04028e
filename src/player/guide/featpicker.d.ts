// Taking a feat, and the ability increase that comes with it: the same for the build, the Sheet tab and a new level.
import type { AbilityKey, ProvenanceStamp } from "../../catalogue/rows";
import type { AbilityChoice, RulesRefs, Sheet } from "../../rules/types";

/** A category that a grant limits the player to. */
export interface FeatFilter {
  category: string; // its code: "O"
  word: string; // as a title: "Origin"
}

/**
 * Opens the catalogue of feats; those out of reach can still be read. `onPick` gets the feat and its stamp and stores both.
 * Without it the open character takes the feat, and its increase is asked for at once.
 */
export declare function featPicker(
  refs: RulesRefs,
  s: Sheet,
  onPick?: ((name: string, stamp: ProvenanceStamp) => void) | null,
  filter?: FeatFilter | null,
): void;

// ---------------------------------------------------------------- the increase of a feat

/** The increases that feats leave to the player. */
export declare function featAbilityChoices(s: Pick<Sheet, "abilityChoices">): AbilityChoice[];

/** Opens a sheet that places a feat's increase. */
export declare function featAbilitySheet(c: AbilityChoice, s: Sheet): void;

/** What to add to an ability offered by the feat Resilient when its save is proficient already, else "". */
export declare function resilientMark(s: Pick<Sheet, "saveClass">, featName: string, a: AbilityKey): string;

/** A warning that the feat Resilient went to an ability whose save is proficient already, else "". */
export declare function resilientWarn(
  s: Pick<Sheet, "saveClass">,
  featName: string,
  chosen: readonly AbilityKey[],
): string;

/** The score before items, which increases and minimums go by; 10 without one. */
export declare function ownScore(s: Pick<Sheet, "ownScores" | "scores">, a: AbilityKey): number;
