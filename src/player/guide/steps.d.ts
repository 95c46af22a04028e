// What each step of the build shows, and the summary of everything a character is.
import type { BuildStep, RulesRefs, Sheet } from "../../rules/types";

/** Fills `pane` with a step's page. `first`: it opens the character's order and so offers a random build too. */
export declare function paintStep(pane: HTMLElement, refs: RulesRefs, s: Sheet, id: BuildStep, first: boolean): void;

/** The whole character, a line for each thing chosen or worked out. */
export declare function detailsBlock(s: Sheet): HTMLElement;

/** Opens the summary of the whole character as a sheet of its own; says itself why it could not. */
export declare function openCharacterDetails(): Promise<void>;

/** Opens the level-up window; refuses at level 20, and says itself why it could not. */
export declare function openLevelUp(): Promise<void>;
