// The Feats step: where each feat comes from, and all that it asks the player for.
import type { RaceRow, SubraceRow } from "../../catalogue/rows";
import type { RulesRefs, Sheet } from "../../rules/types";
import type { FeatFilter } from "./featpicker";

/** Fills the page. */
export declare function paintFeatStep(pane: HTMLElement, refs: RulesRefs, s: Sheet): void;

/** The trait by which a species or subrace grants a feat. */
export interface FeatGrant {
  from: string; // who grants it
  trait: string; // the trait's name
  text: string;
  cat: FeatFilter | null; // null for any feat
}

/** The trait by which a species or subrace grants a feat, or null. */
export declare function featGrant(entry: RaceRow | SubraceRow | null | undefined): FeatGrant | null;

/** The card that offers a species' feat. Another answer takes the old feat away, with its picks. */
export declare function featGrantRow(refs: RulesRefs, s: Sheet, grant: FeatGrant): HTMLElement;
