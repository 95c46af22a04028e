// The Sheet tab's cards that need the Pack or the guided build's pickers: they come once the tab stands.
import { charOptionsNow } from "../../catalogue/data";
import { keepDrawn } from "../../core/repaint";
import type { Sheet } from "../../rules/types";
import { payMode } from "../pack/buy";
import { spellSummaryCard } from "./castingcard";
import { charOptionsCard } from "./charoptions";
import { defenseCard } from "./defensecard";

const keptSpells = keepDrawn<HTMLElement | null>();
const keptDefense = keepDrawn<HTMLElement>();
const keptGifts = keepDrawn<HTMLElement>();

/** The cards, by where they stand on the tab. */
export interface LateCards {
  spells: HTMLElement | null; // null for a character that does not cast
  defense: HTMLElement;
  gifts: HTMLElement;
}

/** Draws them, or gives those again that would be the same. */
export function lateCards(s: Sheet): LateCards {
  const { charOptions, coins } = s.char;
  return {
    spells: keptSpells([s], () => spellSummaryCard(s)),
    defense: keptDefense([s, payMode(), ...Object.values(coins)], () => defenseCard(s)),
    gifts: keptGifts([s.char, charOptions, charOptionsNow()], () => charOptionsCard(false)),
  };
}
