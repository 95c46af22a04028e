// The starting equipment, taken into the Pack once and handed back when it no longer fits. The receipt on the character
// tells exactly what was granted.
import type { Sheet } from "../../rules/types";
import type { GearSource, StartPicks } from "./startkit";

/** The card of the Gear step. */
export declare function startGearCard(s: Sheet): HTMLElement;

/**
 * Puts what was chosen in the Pack and its gold in the purse, wears what can be worn and writes the receipt. Nothing happens
 * when there is one already. Without the item list, or with nothing to grant, it refuses and says so.
 */
export declare function takeStartGear(sources: readonly GearSource[], picks: StartPicks): Promise<void>;

/** Takes back what the open character's receipt lists, as far as it is still there, and removes the receipt. False without one. */
export declare function dropStartGear(): boolean;
