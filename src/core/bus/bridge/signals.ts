// Who hears of the link: its state, its return after a loss, and messages that did not get through.
import type { BusMessage, LinkState, SendErrorHandler } from "../types";

/** From the link's return to those who wait for it. */
const RECONNECT_MS = 300;

export interface Signals {
  state: () => LinkState | null;
  set: (next: LinkState) => void;
  /** The link works. */
  back: () => void;
  /** What this window sends arrives again, though the link never seemed lost. */
  renewed: () => void;
  /** The link was lost; nothing before it ever worked. */
  lost: () => void;
  /** A message did not reach the table. */
  failed: (msg: BusMessage, why: string) => void;
  onBridgeError: (fn: SendErrorHandler) => () => void;
  onLinkChange: (fn: (state: LinkState) => void) => () => void;
  onReconnect: (fn: () => void) => () => void;
}

/** A list of listeners. One that throws is logged and stops nobody else. */
function listeners<Told extends unknown[]>(what: string) {
  const all = new Set<(...told: Told) => void>();
  return {
    add: (fn: (...told: Told) => void) => {
      all.add(fn);
      return () => {
        all.delete(fn);
      };
    },
    tell: (...told: Told) => {
      for (const fn of [...all])
        try {
          fn(...told);
        } catch (failure) {
          console.error(`[kestrelon] ${what} handler failed`, failure);
        }
    },
  };
}

export function createSignals(after: (ms: number, fn: () => void) => unknown): Signals {
  const errors = listeners<Parameters<SendErrorHandler>>("bus error");
  const changes = listeners<[LinkState]>("link");
  const returns = listeners<[]>("reconnection");
  let state: LinkState | null = null;
  let wasUp = false;
  let isLost = false;

  const set = (next: LinkState) => {
    if (next === state) return;
    state = next;
    changes.tell(next);
  };

  return {
    state: () => state,
    set,
    back: () => {
      wasUp = true;
      if (state !== "refused") set("up");
      if (!isLost) return;
      isLost = false;
      after(RECONNECT_MS, returns.tell);
    },
    renewed: () => {
      if (!isLost) after(RECONNECT_MS, returns.tell); // else its return tells
    },
    lost: () => {
      if (!wasUp) return;
      isLost = true;
      if (state !== "refused") set("lost");
    },
    failed: (msg, why) => errors.tell(msg.t, why, msg),
    onBridgeError: errors.add,
    onLinkChange: changes.add,
    onReconnect: returns.add,
  };
}
