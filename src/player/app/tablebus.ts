// The table's side of the page: the bus, and the board that its messages change. It comes beside the first screen.
import { applyMessage } from "../../core/board/reduce";
import type { BoardState, DirtyTag } from "../../core/board/types";
import { createBus } from "../../core/bus/bus";
import type { Bus, BusMessage, MessageHandler } from "../../core/bus/types";

/** Who hears of each message before anybody else: `heard` before the board takes it, `changed` once it has. */
export interface FirstEars {
  heard: MessageHandler;
  changed: (dirty: DirtyTag, msg: BusMessage) => void;
}

/** Joins the table that serves the page. The board is changed in place. */
export function joinTableBus(board: BoardState, { heard, changed }: FirstEars): Bus {
  const bus = createBus("player");
  bus.on((msg, meta) => {
    heard(msg, meta);
    const dirty = applyMessage(board, msg);
    if (dirty) changed(dirty, msg);
  });
  return bus;
}
