// The Abilities step. Rolled scores are reported to the table, each as a roll of its own.
import type { Sheet } from "../../rules/types";

/** The card that sets the six scores and places the increases. */
export declare function abilityCard(s: Sheet): HTMLElement;
