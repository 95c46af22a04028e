// The way from this page to the DM's table, and the rules by which its messages change the board. Only a phone at a table loads
// them, beside its first screen.

import { applyMessage } from "../../../core/board/reduce";
import type { BoardState, DirtyTag } from "../../../core/board/types";
import { createBus } from "../../../core/bus/bus";
import type { Bus, BusMessage, MessageHandler } from "../../../core/bus/types";

/** Joins the table's bus. Whoever hears of changes sees the board already changed. */
export function joinTable(
  board: BoardState,
  heard: MessageHandler,
  changed: (dirty: DirtyTag, msg: BusMessage) => void,
): Bus {
  const bus = createBus("player");
  bus.on((msg, meta) => {
    heard(msg, meta);
    const dirty = applyMessage(board, msg);
    if (dirty) changed(dirty, msg);
  });
  return bus;
}
