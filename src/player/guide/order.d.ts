// The steps of the guided build: their order, which of them a character has, and what each still lacks. Pure.
import type { CharacterRecord } from "../../character/types";
import type { AbilityChoice, BareSheet, BuildStep, Sheet } from "../../rules/types";

/** A step with its name on screen, which is that of `stepLabel` (rules/grants) where an issue names the step. */
export interface StepEntry {
  id: BuildStep;
  label: string;
}

/** All ten, in the order of the 2014 rules. */
export declare const STEPS: readonly StepEntry[];

/** The order of the steps in the 2024 rules. */
export declare const ORDER_2024: readonly BuildStep[];

/** All ten in the order of the character's printing, which a pick can change: hold a step by its id, never by its place. */
export declare function stepList(c: Pick<CharacterRecord, "edition"> | null): StepEntry[];

/** The character's steps in order, without those on which it has nothing to do. Review is always last. */
export declare function activeSteps(s: Sheet | BareSheet): StepEntry[];

/** Whether no issue names the step; for Review, whether there is none at all. */
export declare function stepDone(s: Sheet | BareSheet, id: BuildStep): boolean;

/** The first of the character's steps that is not done, else Review. */
export declare function firstOpenStep(s: Sheet | BareSheet): BuildStep;

/** The increases of this step that are owed on Abilities when that lies behind it; `idx` is its own place in `steps`. */
export declare function carriedAbilityPicks(
  s: Pick<Sheet, "abilityChoices">,
  stepId: BuildStep,
  steps: readonly StepEntry[],
  idx: number,
): AbilityChoice[];

/** How an issue is to be settled, worded for the very step that settles it: "below" for "on the Class step". */
export declare function hereFix(fix: string, label: string): string;
