// Spells from a feat, a species or the Pact of the Tome: what is given, and what the player picks. Drawing stores nothing; a
// store is made by the first tap.
import type { GrantPicks } from "../../character/types";
import type { CantripGrant } from "../../rules/skillgrants";
import type { FeatGrantChoice, FeatSpellsChoice, Sheet, SheetCasting, SpellGrant } from "../../rules/types";

export interface GrantPickerOptions {
  blockWord?: string; // label of the choice among several options; "Option" when absent
  s?: Sheet; // marks the spells that the character has already
  after?: () => void; // runs after each change; nothing is then reported or saved here
}

/** The controls of one grant. `getStore` finds the picks, or makes them, at every tap. */
export declare function grantPickerBox(
  g: SpellGrant,
  getStore: () => GrantPicks,
  opts?: GrantPickerOptions,
): HTMLElement;

/** The controls of a feat's grant. */
export declare function featGrantPicker(s: Sheet, fc: FeatGrantChoice): HTMLElement;

/** The controls of a feat that teaches from a class's list, or a college's. */
export declare function featSpellPicker(s: Sheet, fc: FeatSpellsChoice): HTMLElement;

/** The controls of the species' grant; ask for them only where the sheet has one. */
export declare function raceGrantPicker(s: Sheet): HTMLElement;

/** The card for the Pact of the Tome's book; null without one. */
export declare function tomeCard(s: Sheet, opts?: GrantPickerOptions): HTMLElement | null;

// ---------------------------------------------------------------- a species' cantrip from a class list

/** The species' cantrip, when it is chosen on this step from a whole list; else null. */
export declare function bonusCantripFor(s: Sheet, step: CantripGrant["step"]): CantripGrant | null;

/**
 * The block that chooses the species' cantrip, which never counts against the class's. `C`: the class's spellcasting, or
 * null without one.
 */
export declare function bonusCantripCard(s: Sheet, g: CantripGrant, C: SheetCasting | null): HTMLElement;

/** Where the character already has a spell, by its bare name. `classLists`: count the class's own lists too. */
export declare function heldSpellLabels(s: Sheet, classLists: boolean): Map<string, string>;
