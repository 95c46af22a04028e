// Carries messages to the windows of a table, over an event stream or by answering their polls.
//
// Messages are numbered, and a window says with each request up to which number it has read. So what got lost with a
// connection is sent again, and the server knows when a window changed something before it had heard of another's change.
import type { ServerResponse } from "node:http";
import { subjectOf } from "../src/core/bus/messages";
import type { BusMessage, MessageType, RelayEnvelope } from "../src/core/bus/types";
import { bodyOf, LARGE, once } from "./bytes";
import type { Guest } from "./keys";
import { byClock, type Numbers, numbersFrom } from "./numbers";
import { ROOM } from "./seats";

const HEARTBEAT_MS = 15_000;
const POLL_MS = 20_000;

/** A window without a stream or a poll for this long has gone. One that comes back gets the board and the news. */
const FORGET_MS = 60_000;

/** News of one type that are remembered for the windows that were away: phones sleep in pockets while others roll. */
const NEWS_MAX = 300;

/** Parcels of one answer to a poll, and those that wait for a window at most. */
const BATCH = 200;
const OUTBOX_MAX = 1000;

/** Windows of a share that fell asleep, and whose owner is remembered. */
const ASLEEP_MAX = 500;

/** When a share has no room for another window, one that has been silent for this long gives way. */
const SILENT_MS = 10_000;

/** A stream that leaves this many bytes unread is cut: the window comes back for the whole board. */
const UNREAD_MAX = 16_000_000;

/**
 * What a window would miss for good if it got lost on the way. The board comes whole with every connection, gestures are
 * soon over, and the DM's window repeats its prompts by itself.
 */
const KEPT: ReadonlySet<string> = new Set<MessageType>([
  "roll:report",
  "rest:taken",
  "rest:call",
  "note:dm",
  "hit:ack",
  "react:ans",
  "insp:give",
  "item:grant",
  "char:saved",
  "char:assigned",
  "char:moved",
  "worldmap:updated",
  "assets:updated",
  "cc:rec",
  "cc:shared",
  "handout:show",
  "handout:clear",
  "handout:revoke",
]);

/** What stands around the messages in the answer to a poll. */
const [FIRST, COMMA, LAST, LAST_OF_MORE] = ['{"events":[', ",", '],"more":false}', '],"more":true}'].map((text) =>
  Buffer.from(text),
) as [Buffer, Buffer, Buffer, Buffer];

/** Sender of the server's own messages. */
export const SERVER = "server";

/**
 * A message on its way, as text: the board that it may hold goes on changing. A large text stands in a piece of its own, which
 * all windows share that get the same: a thousand that wait for a board wait for one.
 */
interface Parcel {
  n: number;
  isKept: boolean;
  json: () => readonly Buffer[]; // a RelayEnvelope
  event: () => readonly Buffer[]; // the same as an event of a stream
}

/** A message that no window may miss that it is for. */
interface News {
  type: MessageType;
  parcel: Parcel;
  about: string; // its type and its subject; "" when it does not replace an older one
  isFor: (to: Listener) => boolean;
}

/** One window at the table. */
export interface Listener {
  cid: string; // the page's client id
  since: number; // number of the last message before it came
  guest: Guest;
  isDisplay: boolean; // a table display, which sees gestures also with the players' key
  stream: ServerResponse | null; // its open event stream
  wake: (() => void) | null; // ends the wait of its open poll
  isPolling: boolean;
  outbox: Parcel[]; // for a window that polls: sent, and not known to have been read
  wantsBoard: boolean; // the next answer begins with the whole board
  boardAt: number | null; // number of the last whole board that it was sent; null before the first
  answered: number; // the last parcel that a poll was answered with
  heardAt: number; // when it last asked for something
}

/** What the relay knows of the table. */
export interface Office {
  shareOf: (guest: Guest) => string | null; // of the room for windows; null for the DM's, who always has some
  numbers: Numbers;
}

export interface PollRequest {
  read: number | null; // the number of the last message that the window has read; null when it does not say
  resync: boolean; // an answer got lost: begin with the whole board
  wait: boolean;
  gone: AbortSignal; // the window hung up
}

export interface Relay {
  /** The window of a request; null when another device uses its id, or there is no room for one more. */
  listener: (cid: string, guest: Guest) => Listener | null;
  listeners: () => Iterable<Listener>;
  stream: (to: Listener, out: ServerResponse, read: number) => void;
  /** Answers a PollAnswer as JSON, after a while when there is nothing to say. */
  poll: (to: Listener, asked: PollRequest) => Promise<BodyInit>;
  /** A number for the next message. */
  next: () => number;
  send: (to: Listener, n: number, src: string, msg: BusMessage) => void;
  /** Sends a message that is no change of the board to all these windows, and later to those that are away. */
  tell: (src: string, msg: BusMessage, isFor: News["isFor"]) => void;
  /** Sends the whole board. */
  catchUp: (to: Listener) => void;
  close: () => void;
}

/** `wholeBoard` answers the board as this window may see it, once one is known, and what lies on the table. */
export function openRelay(
  wholeBoard: (to: Listener) => BusMessage[],
  now: () => number = Date.now,
  {
    shareOf = ({ device, role }) => (role === "dm" ? null : device),
    numbers = numbersFrom(byClock(now)),
  }: Partial<Office> = {},
): Relay {
  const windows = new Map<string, Listener>();
  // By their ids, which every message tells to all. Each share has its own list, so that nobody's windows push out another's.
  const asleep = new Map<string | null, Map<string, Guest>>();

  let news: News[] = [];
  const texts = new WeakMap<BusMessage, Buffer>();
  const parcels = new WeakMap<BusMessage, Parcel>();

  /** The same text for every window that gets the same message. */
  const wrap = (n: number, src: string, msg: BusMessage): Parcel => {
    const known = parcels.get(msg);
    if (known?.n === n) return known;
    const text = texts.get(msg) ?? Buffer.from(JSON.stringify(msg));
    texts.set(msg, text);
    const head = JSON.stringify({ n, src } satisfies Omit<RelayEnvelope, "msg">).slice(0, -1);
    const join = (...pieces: (string | Buffer)[]) => {
      const bytes = pieces.map((piece) => (typeof piece === "string" ? Buffer.from(piece) : piece));
      return text.length < LARGE ? [Buffer.concat(bytes)] : bytes;
    };
    const parcel: Parcel = {
      n,
      isKept: KEPT.has(msg.t),
      json: once(() => join(`${head},"msg":`, text, "}")),
      event: once(() => join(`id: ${n}\ndata: ${head},"msg":`, text, "}\n\n")),
    };
    parcels.set(msg, parcel);
    return parcel;
  };

  const write = (to: Listener, { event }: Parcel) => {
    for (const piece of event()) to.stream?.write(piece);
    if (to.stream && to.stream.writableLength > UNREAD_MAX) to.stream.destroy();
  };

  const send: Relay["send"] = (to, n, src, msg) => {
    const parcel = wrap(n, src, msg);
    if (msg.t === "state:full") to.boardAt = n;
    if (to.stream) write(to, parcel);
    if (to.isPolling && !to.stream) to.outbox.push(parcel);
    if (to.outbox.length > OUTBOX_MAX) {
      to.outbox = to.outbox.filter((one) => one.isKept).slice(-OUTBOX_MAX / 2);
      to.wantsBoard = true;
    }
    to.wake?.();
  };

  const tell: Relay["tell"] = (src, msg, isFor) => {
    const n = numbers.next();
    for (const to of windows.values()) if (isFor(to)) send(to, n, src, msg);
    if (!KEPT.has(msg.t)) return;
    const subject = subjectOf(msg);
    const about = subject && `${msg.t} ${subject}`;
    news = news.filter((old) => !about || old.about !== about);
    const alike = news.filter(({ type }) => type === msg.t);
    if (alike.length >= NEWS_MAX) news.splice(news.indexOf(alike[0] as News), 1);
    news.push({ type: msg.t, parcel: wrap(n, src, msg), about, isFor });
  };

  /** The news that a window has not read. */
  const newsFor = (to: Listener, read: number) =>
    news.filter(({ parcel, isFor }) => parcel.n > (read || to.since) && isFor(to)).map(({ parcel }) => parcel);

  /** Sends the whole board now. Changes that still wait are in it. */
  const sendBoard = (to: Listener) => {
    to.wantsBoard = false;
    const all = wholeBoard(to);
    if (all.length) to.outbox = to.outbox.filter((one) => one.isKept);
    for (const msg of all) send(to, numbers.next(), SERVER, msg);
  };

  const catchUp = (to: Listener) => {
    if (to.stream) return sendBoard(to);
    to.wantsBoard = true;
    to.wake?.();
  };

  /** Forgets a window, but not whose it is. */
  const forget = (one: Listener) => {
    const { cid, guest } = one;
    windows.delete(cid);
    one.stream?.end();
    one.stream = null;
    one.wake?.();
    const share = shareOf(guest);
    const own = asleep.get(share) ?? new Map<string, Guest>();
    asleep.set(share, own);
    own.delete(cid);
    own.set(cid, guest);
    const oldest = own.keys().next();
    if (own.size > ASLEEP_MAX && !oldest.done) own.delete(oldest.value);
  };

  const isSilent = (one: Listener, ms: number) => !one.stream && !one.wake && now() - one.heardAt > ms;

  const beat = setInterval(() => {
    for (const one of windows.values()) {
      one.stream?.write("data: {}\n\n");
      if (isSilent(one, FORGET_MS)) forget(one);
    }
  }, HEARTBEAT_MS);
  beat.unref();

  /** Whether one more window of a guest may come. */
  const makeRoom = (guest: Guest): boolean => {
    const share = shareOf(guest);
    if (share === null) return true;
    let count = 0;
    let silent: Listener | null = null;
    for (const one of windows.values()) {
      if (shareOf(one.guest) !== share) continue;
      count++;
      if (!silent && isSilent(one, SILENT_MS)) silent = one;
    }
    if (count < ROOM.windows) return true;
    if (silent) forget(silent);
    return silent !== null;
  };

  const ownerOf = (cid: string): Guest | undefined => {
    const awake = windows.get(cid)?.guest;
    return awake ?? asleep.get(null)?.get(cid) ?? [...asleep.values()].find((own) => own.has(cid))?.get(cid);
  };

  /** What a window has read; null when it does not say, or names a number that no message has had. */
  const readBy = (read: number | null) => (read !== null && read <= numbers.last() ? read : null);

  return {
    listener: (cid, guest) => {
      const owner = ownerOf(cid);
      const isTheirs = owner !== undefined && owner.device !== guest.device;
      // Nobody takes another's id, but the DM gets back what a player took after a restart.
      if (isTheirs && (guest.role !== "dm" || owner.role === "dm")) return null;
      const known = windows.get(cid);
      if (known && !isTheirs && known.guest.role === guest.role) {
        known.heardAt = now();
        return known;
      }
      // With another key it is another window: what was opened with the old one must not hear what the new one may.
      if (known) forget(known);
      if (!makeRoom(guest)) return null;
      const one: Listener = {
        cid,
        since: numbers.last(),
        guest,
        isDisplay: false,
        stream: null,
        wake: null,
        isPolling: false,
        outbox: [],
        wantsBoard: true,
        boardAt: null,
        answered: 0,
        heardAt: now(),
      };
      windows.set(cid, one);
      return one;
    },
    listeners: () => windows.values(),

    stream: (to, out, read) => {
      to.stream?.end();
      to.isPolling = false;
      out.writeHead(200, {
        "Cache-Control": "no-store",
        "Content-Type": "text/event-stream",
        "X-Accel-Buffering": "no", // a proxy that collects the stream would hold everything back
      });
      out.on("close", () => {
        to.heardAt = now();
        if (to.stream === out) to.stream = null;
      });
      // The first event shows the window at once that the stream delivers.
      out.write("retry: 1000\ndata: {}\n\n");
      to.stream = out;
      to.outbox = [];
      // In the order of their numbers: a window that is cut off in between says up to where it got.
      for (const parcel of newsFor(to, readBy(read) ?? 0)) write(to, parcel);
      sendBoard(to);
    },

    poll: async (to, { read: said, resync, wait, gone }) => {
      const read = readBy(said);
      to.wake?.();
      if (!to.isPolling) to.outbox = newsFor(to, read ?? 0);
      to.isPolling = true;
      if (resync) to.wantsBoard = true;
      const got = read ?? (resync ? 0 : to.answered);
      to.outbox = to.outbox.filter(({ n }) => n > got);
      if (wait && !to.wantsBoard && to.outbox.length === 0) {
        await new Promise<void>((done) => {
          const wake = () => {
            clearTimeout(end);
            if (to.wake === wake) to.wake = null; // another poll of this window may wait by now
            done();
          };
          const end = setTimeout(wake, POLL_MS);
          to.wake = wake;
          gone.addEventListener("abort", wake);
        });
      }
      to.heardAt = now();
      if (to.wantsBoard) sendBoard(to);
      const batch = to.outbox.slice(0, BATCH);
      to.answered = batch.at(-1)?.n ?? to.answered;
      const events = batch.flatMap(({ json }, i) => (i ? [COMMA, ...json()] : json()));
      return bodyOf([FIRST, ...events, to.outbox.length > BATCH ? LAST_OF_MORE : LAST]);
    },

    next: numbers.next,
    send,
    tell,
    catchUp,
    close: () => {
      clearInterval(beat);
      for (const one of windows.values()) {
        one.stream?.end();
        one.stream = null; // a message that still comes must not be written behind the end
        one.wake?.();
      }
    },
  };
}
