// The Spells step: each casting class fills its own lists.
import type { Sheet } from "../../rules/types";

/** Fills the page; what needs the spell list follows once that is there. */
export declare function paintSpellStep(pane: HTMLElement, s: Sheet): void;
