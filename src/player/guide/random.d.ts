// A species, a class and a background at random; scores, skills, spells and the name stay the player's.
import type { CatalogueRow, Edition } from "../../catalogue/rows";
import type { RulesRefs, Sheet } from "../../rules/types";

/** Adds the card that offers a random build to a step's page. */
export declare function paintRandom(pane: HTMLElement, refs: RulesRefs, s: Sheet): void;

/** Takes all three for the open character, with a subrace where one is needed; the starting equipment goes back. Never rejects. */
export declare function randomBuild(refs: RulesRefs): Promise<void>;

/** What a roll draws from: the picker's rows for that printing, of its core books alone unless `allBooks` or there are none. */
export declare function rollRows<Row extends CatalogueRow>(
  list: readonly Row[],
  printing: Edition,
  allBooks: boolean,
): Row[];
