// A page's link to the table server: finds out whether there is a table, and then carries messages both ways.
import { giveUpAfter } from "../../patience";
import { BOARD_TYPES, HELD_TYPES, isMessage } from "../messages";
import type {
  BusMessage,
  BusRole,
  LinkState,
  MessageType,
  SendErrorHandler,
  TableRole,
  Transport,
  WhoAmI,
} from "../types";
import { createIncoming } from "./incoming";
import { createOutgoing, NOT_JOINED } from "./outgoing";
import { createSignals } from "./signals";
import type { World } from "./world";

/** Messages that wait while the page finds out whether there is a table. */
const HELD_MAX = 20;

/** The wait before a failed probe is repeated, doubled each time, and what is added so that phones do not ask at once. */
const PROBE_FIRST_MS = 1000;
const PROBE_MAX_MS = 30_000;
const PROBE_SPREAD_MS = 500;

/** A probe without an answer for this long has failed. */
const PROBE_ANSWER_MS = 15_000;

/** How often a phone says that it is there. */
const ALIVE_MS = 5000;

const TOO_MANY = 429;
const SERVER = "server";

/** A bus that hears what the table server relays. `catchup` marks a replayed board and the changes after it. */
export type Receiver = (msg: BusMessage, from: { catchup: boolean }) => void;

export interface Link {
  cid: string;
  /** An id for a message, different from that of every other message of the page. */
  newId: (role: BusRole) => string;
  start: () => void;
  addReceiver: (fn: Receiver) => () => void;
  send: (msg: BusMessage) => void;
  role: () => TableRole | null;
  transport: () => Transport | null;
  state: () => LinkState | null;
  markRefused: () => void;
  onBridgeError: (fn: SendErrorHandler) => () => void;
  onLinkChange: (fn: (state: LinkState) => void) => () => void;
  onReconnect: (fn: () => void) => () => void;
}

export function createLink(world: World): Link {
  const receivers = new Set<Receiver>();
  const signals = createSignals(world.after);
  let role: TableRole | null = null; // set while joined
  let isStarted = false;
  let isProbing = false;
  let attempt = 0; // raised when the last bus closes, so that an answer from before is dropped
  let probeDelay = 0;
  let held: BusMessage[] = [];
  let read = 0; // number of the last message that came in
  let isCatchUp = false;
  let isLeaving = false;
  let isPinging = false;
  let sent = 0;

  const outgoing = createOutgoing(
    world,
    signals,
    () => role !== null,
    () => read,
  );

  const deliver = (raw: unknown) => {
    const { src, msg, n } = (raw ?? {}) as { src?: unknown; msg?: unknown; n?: unknown };
    if (typeof n === "number") read = Math.max(read, n);
    if (src === world.cid || !isMessage(msg)) return;
    const isFromServer = src === SERVER;
    if (isFromServer && msg.t === "state:full") isCatchUp = true;
    else if (!isFromServer || !(BOARD_TYPES as readonly MessageType[]).includes(msg.t)) isCatchUp = false;
    for (const receive of [...receivers])
      try {
        receive(msg, { catchup: isCatchUp });
      } catch (failure) {
        console.error("[kestrelon] bus bridge handler failed", msg.t, failure);
      }
  };

  const incoming = createIncoming(world, signals, outgoing, deliver, () => read);

  const ping = async () => {
    if (role !== "player" || isLeaving) return;
    try {
      // A browser keeps few connections to a table: pings that wait on a dead network would hold up every save.
      const answer = await world.fetch(`/api/alive?vis=${world.isHidden() ? "hidden" : "visible"}`, {
        cache: "no-store",
        signal: giveUpAfter(ALIVE_MS),
      });
      await answer.text(); // a body left unread keeps the request open
      outgoing.reached();
    } catch {
      // the next ping tells again
    }
  };

  const keepPinging = () => {
    void ping();
    world.after(ALIVE_MS, keepPinging);
  };

  const join = (as: TableRole) => {
    role = as;
    // A table display with the players' key only looks on: the table would refuse what it says of itself.
    const waiting = held.filter((msg) => as === "dm" || msg.t !== "view");
    held = [];
    for (const msg of waiting) outgoing.send(msg);
    if (role === "player" && !isPinging) {
      isPinging = true;
      keepPinging();
    }
    incoming.open();
  };

  /** The page is at no table, for as long as it keeps a bus open. */
  const stayAlone = () => {
    const waiting = held;
    held = [];
    for (const msg of waiting) if (msg.t === "roll:report") signals.failed(msg, NOT_JOINED);
  };

  const probe = async () => {
    const own = attempt;
    isProbing = true;
    let answered: WhoAmI | null = null;
    try {
      const answer = await world.fetch("/api/whoami", { cache: "no-store", signal: giveUpAfter(PROBE_ANSWER_MS) });
      if (answer.ok) answered = (await answer.json()) as WhoAmI;
      else if (answer.status < 500 && answer.status !== TOO_MANY) answered = {};
    } catch {
      // nobody answered, or not this interface: asked again below
    }
    if (own !== attempt) return;
    isProbing = false;
    if (answered) {
      probeDelay = 0;
      return answered.role ? join(answered.role) : stayAlone();
    }
    isStarted = false;
    probeDelay = Math.min(PROBE_MAX_MS, (probeDelay || PROBE_FIRST_MS) * 2);
    world.after(probeDelay + Math.floor(Math.random() * PROBE_SPREAD_MS), () => {
      if (own === attempt) start();
    });
  };

  const start = () => {
    if (isStarted) return;
    isStarted = true;
    if (world.isServed) void probe();
  };

  /** The last bus of the page was closed. */
  const stop = () => {
    attempt++;
    isStarted = false;
    isProbing = false;
    held = [];
    role = null;
    incoming.close();
  };

  world.on("pagehide", () => {
    isLeaving = true;
  });
  world.on("pageshow", () => {
    isLeaving = false;
  });
  world.on("visibilitychange", () => void ping());
  signals.onReconnect(() => void ping()); // the DM sees at once who is back

  return {
    cid: world.cid,
    newId: (as) => `${world.cid}:${as}:${++sent}`,
    start,
    addReceiver: (fn) => {
      receivers.add(fn);
      return () => {
        if (receivers.delete(fn) && receivers.size === 0) stop();
      };
    },
    send: (msg) => {
      if (!isProbing) return outgoing.send(msg);
      if (HELD_TYPES.includes(msg.t) && held.length < HELD_MAX) held.push(msg);
    },
    role: () => role,
    transport: () => (role ? incoming.transport() : null),
    state: signals.state,
    markRefused: () => signals.set("refused"),
    onBridgeError: signals.onBridgeError,
    onLinkChange: signals.onLinkChange,
    onReconnect: signals.onReconnect,
  };
}
