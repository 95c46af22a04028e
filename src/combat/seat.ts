// Whose turn it is in a fight, as the board tells it.

import type { CharacterRecord } from "../character/types";
import type { BoardCombat, CombatRow } from "../core/board/types";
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
