// The table's own copy of the board: what a window gets that comes late. On disk it is the last whole board and the
// changes since, a line each, so that a restart loses none.
import { type FileHandle, open } from "node:fs/promises";
import { join } from "node:path";
import { defaultState } from "../src/core/board/empty";
import { applyMessage } from "../src/core/board/reduce";
import type { BoardState, DirtyTag } from "../src/core/board/types";
import { isMessage } from "../src/core/bus/messages";
import type { BusMessage, MessageOf, TableView } from "../src/core/bus/types";
import { isNumber } from "../src/core/read";
import { inTurn, PRIVATE_FILE, readWhole, setAside, writeWhole } from "./disk";

/** Changes after which the file is written anew from the board that they led to. */
const LINES_MAX = 2000;

export interface KeptBoard {
  board: BoardState; // changed in place
  /** Whether a window ever gave the whole board; until then the changes say too little to pass on as one. */
  isKnown: () => boolean;
  /** What was put on the board before the last start, while no window had given the whole one. */
  early: readonly BusMessage[];
  /** The table display's size, as it last told. */
  view: () => TableView | undefined;
  /** Changes the board; `kept` is over once the change is on the disk. */
  apply: (msg: BusMessage) => { tag: DirtyTag | null; kept: Promise<void> };
  /** Answers once everything is on the disk. Nothing changes afterwards. */
  close: () => Promise<void>;
}

/** What players have placed, as they placed it. */
const placedOn = ({ minis, fx }: BoardState): BusMessage[] => [
  ...minis.map((mini) => ({ t: "mini:add" as const, mini })),
  ...fx.map((area) => ({ t: "fx:add" as const, fx: area })),
];

export async function openBoard(folder: string): Promise<KeptBoard> {
  const path = join(folder, "board.jsonl");
  const board = defaultState();
  const inLine = inTurn();
  let known = false;
  let view: TableView | undefined;
  let lines = 0;

  const take = (msg: BusMessage): DirtyTag | null => {
    if (msg.t === "state:full") {
      known = true;
      view = msg.view ?? view;
    }
    if (msg.t === "view" && isNumber(msg.w) && isNumber(msg.h)) view = { w: msg.w, h: msg.h };
    return applyMessage(board, msg);
  };

  const kept = ((await readWhole(path)) ?? "").split("\n").filter(Boolean);
  const early: BusMessage[] = [];
  const broken = kept.filter((line) => {
    try {
      const msg: unknown = JSON.parse(line);
      if (!isMessage(msg)) return true;
      if (take(msg) && !known) early.push(msg);
      lines++;
      return false;
    } catch {
      return true;
    }
  });
  // The last change may be torn, by a program that was killed before it answered. Anything else is damage.
  const isTorn = broken.length === 1 && lines > 0 && broken[0] === kept.at(-1);
  if (broken.length > 0 && !isTorn) await setAside(path, "the table goes on with what could be read of it");

  const whole = (): MessageOf<"state:full"> => ({ t: "state:full", s: board, ...(view && { view }) });

  let file: FileHandle | null = null; // takes further changes
  let isBehind = false; // a write failed, so the file is no ground for further changes
  let batch: { lines: string[]; written: Promise<void> } | null = null; // waits for the disk

  const keep = async (write: () => Promise<void>) => {
    try {
      await inLine(write);
    } catch (failure) {
      isBehind = true;
      throw failure;
    }
  };

  const replace = async (text: string) => {
    await file?.close();
    file = null;
    await writeWhole(path, text);
    isBehind = false;
  };

  const boardText = () => (known ? [whole()] : placedOn(board)).map((msg) => `${JSON.stringify(msg)}\n`).join("");

  const rewrite = () => {
    lines = 1;
    batch = null; // what comes now belongs behind this
    const text = boardText();
    return keep(() => replace(text));
  };

  /** Changes that come while the disk is busy go to it together. */
  const append = (line: string): Promise<void> => {
    if (!batch) {
      const own = { lines: [] as string[], written: Promise.resolve() };
      own.written = keep(async () => {
        if (batch === own) batch = null;
        if (isBehind) return replace(boardText()); // a change that is in there already does no harm behind it
        file ??= await open(path, "as", PRIVATE_FILE); // what is written is on the disk
        await file.appendFile(own.lines.join(""));
      });
      batch = own;
    }
    batch.lines.push(line);
    return batch.written;
  };

  if ((known && lines > 1) || broken.length > 0) await rewrite();

  return {
    board,
    isKnown: () => known,
    early: known ? [] : early,
    view: () => view,
    apply: (msg) => {
      const tag = take(msg);
      if (tag === null && msg.t !== "view") return { tag, kept: Promise.resolve() };
      if (msg.t === "state:full" || lines >= LINES_MAX) return { tag, kept: rewrite() };
      lines++;
      return { tag, kept: append(`${JSON.stringify(msg)}\n`) };
    },
    close: () => inLine(async () => file?.close()),
  };
}
