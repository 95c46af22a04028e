// The table's own copy of the board: what a window gets that comes late. On disk it is the last whole board and the
// changes since, a line each, so that a restart loses none.
import { appendFile } from "node:fs/promises";
import { join } from "node:path";
import { applyMessage } from "../src/core/board/reduce";
import { defaultState } from "../src/core/board/state";
import type { BoardState, DirtyTag } from "../src/core/board/types";
import { isMessage } from "../src/core/bus/messages";
import type { BusMessage, MessageOf, TableView } from "../src/core/bus/types";
import { inTurn, readWhole, writeWhole } from "./disk";

/** Changes after which the file is written anew from the board that they led to. */
const LINES_MAX = 2000;

export interface KeptBoard {
  board: BoardState; // changed in place
  /** Whether a window ever gave the whole board; until then the changes say too little to pass on as one. */
  isKnown: () => boolean;
  /** The table display's size, as it last told. */
  view: () => TableView | undefined;
  /** Changes the board; answers once the change would survive the end of this program. */
  apply: (msg: BusMessage) => { tag: DirtyTag | null; kept: Promise<void> };
  /** Answers once everything is on the disk. */
  settled: () => Promise<void>;
}

export async function openBoard(folder: string): Promise<KeptBoard> {
  const path = join(folder, "board.jsonl");
  const board = defaultState();
  const inLine = inTurn();
  let known = false;
  let view: TableView | undefined;
  let lines = 0;
  let isTorn = false; // a change was written only in part

  const take = (msg: BusMessage): DirtyTag | null => {
    if (msg.t === "state:full") {
      known = true;
      view = msg.view ?? view;
    }
    return applyMessage(board, msg);
  };

  for (const line of (await readWhole(path))?.split("\n") ?? []) {
    if (!line) continue;
    try {
      const msg: unknown = JSON.parse(line);
      if (isMessage(msg)) take(msg);
      lines++;
    } catch {
      isTorn = true; // by a program that was ended while it wrote, or by a full disk
    }
  }

  const whole = (): MessageOf<"state:full"> => ({ t: "state:full", s: board, ...(view && { view }) });

  /** What a failed write leaves behind is no ground for further changes: the next one writes the file anew. */
  const keep = async (write: () => Promise<void>) => {
    try {
      await inLine(write);
    } catch (failure) {
      lines = LINES_MAX;
      throw failure;
    }
  };

  const rewrite = () => {
    lines = 1;
    const text = `${JSON.stringify(whole())}\n`;
    return keep(() => writeWhole(path, text));
  };
  if (known && (lines > 1 || isTorn)) await rewrite();

  return {
    board,
    isKnown: () => known,
    view: () => view,
    apply: (msg) => {
      const tag = take(msg);
      if (!known || tag === null) return { tag, kept: Promise.resolve() };
      if (msg.t === "state:full" || lines >= LINES_MAX) return { tag, kept: rewrite() };
      lines++;
      const text = `${JSON.stringify(msg)}\n`;
      return { tag, kept: keep(() => appendFile(path, text)) };
    },
    settled: () => inLine(async () => {}),
  };
}
