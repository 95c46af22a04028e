// The rules of the Abilities step. Pure: they work on the record they are given, and the caller reports the edit. The
// standard array and the costs of point buy are in rules/abilities.

import type { AbilityKey, ClassRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import type { RulesRefs, Sheet } from "../../rules/types";

// ---------------------------------------------------------------- four ways of setting the scores

export type ScoreMode = CharacterRecord["scoreMode"];

/** Changes the way and gives up the scores that it does not allow. Answers a sentence when point buy had to begin again, else "". */
export declare function setScoreMode(c: CharacterRecord, mode: ScoreMode): string;

/** Sets one score; null empties it. Answers why it was refused, and then nothing changed; else "". */
export declare function setScore(c: CharacterRecord, abil: AbilityKey, value: number | null): string;

// ---------------------------------------------------------------- filling in for the player

/** The abilities as a class needs them, most needed first, as a new list. */
export declare function suggestOrder(cls: ClassRow | null | undefined): AbilityKey[];

/**
 * Makes every choice that is still empty and can be made for anyone: an untouched standard array, increases, class skills,
 * choices with a list, the species' feat. Answers how many picks that were. What the player chose stays.
 */
export declare function fillRest(c: CharacterRecord, s: Sheet, refs: RulesRefs): number;
