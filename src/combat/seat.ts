// Whose turn it is in a fight, as the board tells it.

import type { CharacterRecord } from "../character/types";
import type { BoardCombat, CombatRow, Mini } from "../core/board/types";
import { ownerTag } from "../core/read";

/** The row whose turn it is; null without a running fight. */
export function currentRow(combat: BoardCombat | null | undefined): CombatRow | null {
  if (!combat?.active || !combat.order?.length) return null;
  const at = Math.min(combat.order.length - 1, Math.max(0, Math.trunc(combat.turnIdx) || 0));
  return combat.order[at] ?? null;
}

const sameName = (text: string | null | undefined) => (text ?? "").trim().toLowerCase();

/** What tells a character in the order of a fight. */
type Named = Pick<CharacterRecord, "id" | "name">;

/** Whether a row of the order is this character's. */
export function isCharacterRow(row: CombatRow | null | undefined, ch: Named | null | undefined): boolean {
  if (!row || !ch?.id) return false;
  if (row.charId === ownerTag(ch.id)) return true;
  if (row.miniId) return row.miniId === `pc:${ch.id}`;
  return sameName(ch.name) !== "" && sameName(ch.name) === sameName(row.name);
}

/** Whether it is this character's turn. While a creature acts that the players cannot see, the turn on show is over. */
export function myTurn(combat: BoardCombat | null | undefined, ch: Named | null | undefined): boolean {
  return !combat?.gap && isCharacterRow(currentRow(combat), ch);
}

/** Whether the turn of a row will come: nobody waits for the dead. */
function hasTurn({ skip, miniId }: CombatRow, minis: readonly Mini[]): boolean {
  const mini = minis.find(({ id }) => id === miniId);
  return !skip && !mini?.defeated && (mini?.ds?.f ?? 0) < 3;
}

/** Turns until the next one for which `isOwn` holds, 1 for the very next; 0 in an order of one, and where none will come. */
export function turnsUntil(
  { order, turnIdx }: Pick<BoardCombat, "order" | "turnIdx">,
  minis: readonly Mini[],
  isOwn: (row: CombatRow) => boolean,
): number {
  const at = Math.min(order.length - 1, Math.max(0, Math.trunc(turnIdx) || 0));
  const ahead = [...order.slice(at + 1), ...order.slice(0, at + 1)];
  const coming = ahead.filter((row) => isOwn(row) || hasTurn(row, minis));
  return order.length > 1 ? coming.findIndex(isOwn) + 1 : 0;
}
