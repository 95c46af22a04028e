// Where the open character is on the board and in the fight.
import { isCharacterRow } from "../../../../combat/seat";
import type { BoardCombat, CombatRow, Mini } from "../../../../core/board/types";
import { ownerTag } from "../../../../core/read";
import { board, char } from "../app";

/** The open character's own token. */
export function ownToken(): Mini | undefined {
  return char ? board.minis.findLast(({ id }) => id === `pc:${char?.id}`) : undefined;
}

/** Whether a row's turn is the open character's: its own, or that of a creature it summoned. */
export function isMyTurn(row: CombatRow): boolean {
  if (isCharacterRow(row, char)) return true;
  return !!char && board.minis.some(({ id, owner }) => id === row.miniId && owner === ownerTag(char?.id));
}

/** Whether the open character has a place in the order; a summoned creature's does not seat it. */
export function isSeated({ order }: Pick<BoardCombat, "order">): boolean {
  return order.some((row) => isCharacterRow(row, char));
}
