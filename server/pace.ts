// How much the table takes in a second. A phone that sends without end would freeze the DM's window, which has to show it all.
import type { BusMessage, MessageType } from "../src/core/bus/types";

/** What a finger causes while it drags: many in a second, and cheap. */
const DRAGGED: ReadonlySet<string> = new Set<MessageType>(["mini:move", "aim:pc"]);

/** The weight of any other message, and what each share may send at once and in a second. */
const WEIGHT = 6;
const AT_ONCE = 240;
const A_SECOND = 60;

/** Messages of players, after which everybody else is served before the next. */
const IN_A_ROW = 32;

export interface Pace {
  /** Whether a share may send one more message now. */
  takes: (share: string, msg: BusMessage) => boolean;
  /** Waits until it is a message's turn. */
  turn: () => Promise<void>;
}

export function openPace(now: () => number = Date.now): Pace {
  const shares = new Map<string, { left: number; at: number }>();
  let row = 0;
  return {
    takes: (share, { t }) => {
      const at = now();
      const known = shares.get(share) ?? { left: AT_ONCE, at };
      const left = Math.min(AT_ONCE, known.left + (Math.max(0, at - known.at) / 1000) * A_SECOND);
      const weight = DRAGGED.has(t) ? 1 : WEIGHT;
      const isTaken = left >= weight;
      shares.set(share, { left: isTaken ? left - weight : left, at });
      return isTaken;
    },
    turn: async () => {
      while (row >= IN_A_ROW) await new Promise((done) => setImmediate(done));
      if (row === 0)
        setImmediate(() => {
          row = 0;
        });
      row++;
    },
  };
}
