// The Sheet tab's cards below the attacks, some of which need the Pack or the guided build's pickers. They come once the tab
// stands.
import { charOptionsNow } from "../../../catalogue/data";
import { keepDrawn } from "../../../core/repaint";
import type { Sheet } from "../../../rules/types";
import { levelCard } from "../levels/levelcard";
import { payMode } from "../pack/buy";
import { spellSummaryCard } from "./castingcard";
import { charOptionsCard } from "./charoptions";
import { defenseCard } from "./defensecard";
import { featsCard } from "./featscard";
import { restCard } from "./restcard";

const keptSpells = keepDrawn<HTMLElement | null>();
const keptLevel = keepDrawn<HTMLElement>();
const keptDefense = keepDrawn<HTMLElement>();
const keptFeats = keepDrawn<HTMLElement>();
const keptGifts = keepDrawn<HTMLElement>();

/** The cards, by where they stand on the tab. */
export interface LateCards {
  spells: HTMLElement | null; // null for a character that does not cast
  rest: HTMLElement;
  level: HTMLElement;
  defense: HTMLElement;
  feats: HTMLElement;
  gifts: HTMLElement;
}

/** Draws them, or gives those again that would be the same. */
export function lateCards(s: Sheet): LateCards {
  const { charOptions, coins } = s.char;
  return {
    spells: keptSpells([s], () => spellSummaryCard(s)),
    rest: restCard(s),
    level: keptLevel([s], () => levelCard(s)),
    feats: keptFeats([s], () => featsCard(s)),
    defense: keptDefense([s, payMode(), ...Object.values(coins)], () => defenseCard(s)),
    gifts: keptGifts([s.char, charOptions, charOptionsNow()], () => charOptionsCard(false)),
  };
}
