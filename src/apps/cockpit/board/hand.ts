// What the DM has in hand.
import type { Cockpit, InHand } from "../types";

/** Takes something in hand, in place of what was there; null lays it down. An aim shows on the table as players may see it. */
export function take(w: Cockpit, hand: InHand | null): void {
  w.hand = hand;
  if (hand) w.cover(null);
  w.paint();
}
