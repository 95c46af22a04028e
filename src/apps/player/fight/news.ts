// What came to the open character and left it nothing to do, such as a miss. A toast tells it, and for a round the Fight tab: not
// everybody looks at the phone while others act.
import type { BoardCombat } from "../../../core/board/types";
import { board, char } from "../app/app";

/** One line. */
export interface News {
  id: string; // of the note that it tells
  charId: string; // whose
  text: string;
  at: number; // when it came, ms since the epoch
  turn: number; // the turn that ran then, counted from the beginning of the fight
}

const LISTED = 3;

let kept: News[] = [];
const listeners = new Set<() => void>();

/** Calls `fn` whenever a line comes. */
export function onNews(fn: () => void): void {
  listeners.add(fn);
}

const turnOf = ({ round, turnIdx, order }: BoardCombat) => round * order.length + turnIdx;

/** Keeps a line; nothing outside a fight. */
export function keepNews(id: string, text: string): void {
  if (!board.combat?.active || !char) return;
  kept = [...kept, { id, charId: char.id, text, at: Date.now(), turn: turnOf(board.combat) }].slice(-LISTED);
  for (const fn of listeners) fn();
}

/** Drops the line of a note that the DM has taken back. */
export function dropNews(id: string): void {
  if (!kept.some((one) => one.id === id)) return;
  kept = kept.filter((one) => one.id !== id);
  for (const fn of listeners) fn();
}

/** The lines of the last round, newest first. */
export function newsNow(): News[] {
  const { combat } = board;
  if (!combat?.active) return [];
  const now = turnOf(combat);
  const isNew = ({ turn }: News) => turn <= now && turn > now - combat.order.length;
  return kept.filter((one) => one.charId === char?.id && isNew(one)).reverse();
}
