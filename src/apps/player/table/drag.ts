// The own token under the finger: the phone shows it there ahead of the table.
import type { GridPoint } from "../../../core/board/types";
import { findById } from "../../../core/read";
import { board } from "../app/app";
import { tab } from "./state";

/** Moves a token on the phone's own copy of the board. */
export function putToken(id: string, { gx, gy }: GridPoint): void {
  const mini = findById(board.minis, id);
  if (!mini) return;
  Object.assign(mini, { gx, gy });
  tab.dirty = true;
}

/** Ends a drag before the finger lifts. The token goes back to the square that the table knows. */
export function breakOffDrag(): void {
  const { drag } = tab;
  tab.drag = null;
  if (drag && tab.moved) putToken(drag.mini.id, { gx: drag.sentGx, gy: drag.sentGy });
}
