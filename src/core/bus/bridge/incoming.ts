// Brings in what the table sends: over an event stream, or by polling for the rest of the page's life where a stream
// delivers nothing, as behind some tunnels.
import { giveUpAfter } from "../../patience";
import type { PollAnswer, RelayEnvelope, Transport } from "../types";
import type { Outgoing } from "./outgoing";
import type { Signals } from "./signals";
import type { Stream, World } from "./world";

/** A stream that works delivers within this time. */
const PROOF_MS = 8000;

/** A stream or a poll this silent is dead; the table sends something every 15 s, and answers a poll after 20 s. */
const DEAD_MS = 40_000;
const WATCH_MS = 5000;

const POLL_GAP_MS = 250;
const POLL_FIRST_MS = 1500;
const POLL_MAX_MS = 30_000;

const CLOSED = 2;

export interface Incoming {
  open: () => void;
  close: () => void;
  transport: () => Transport;
}

/** `readMark` answers the number of the last message that came in. */
export function createIncoming(
  world: World,
  signals: Signals,
  outgoing: Outgoing,
  deliver: (envelope: unknown) => void,
  readMark: () => number,
): Incoming {
  let isPolling = world.openStream === null; // once true, it stays: to go back and forth is worse than either
  let isLeaving = false;
  let stream: Stream | null = null;
  let heardAt = 0; // last sign of life of the stream
  let hasDelivered = false; // the page got something from a stream
  let isWatched = false;
  let endProof = () => {}; // the stream delivers, or is given up
  let round = 0; // raised to end a poll loop
  let pollDelay = 0;
  let resync = false;
  let wakePoll: (() => void) | null = null; // ends the wait after a failed poll

  const address = (path: string, more = "") =>
    `/api/${path}cid=${world.cid}${more}${readMark() ? `&read=${readMark()}` : ""}`;

  const dropStream = () => {
    const old = stream;
    stream = null;
    old?.close();
  };

  const startPolling = (reason: string) => {
    if (isPolling) return;
    isPolling = true;
    console.warn(
      `[kestrelon] bus: ${reason}; this page falls back to polling. That is normal behind a tunnel that carries no event streams.`,
    );
    endProof();
    dropStream();
    void poll();
  };

  const openStream = () => {
    const opened = world.openStream?.(address("events?"));
    if (!opened) return;
    stream = opened;
    heardAt = world.now();
    opened.onopen = () => {
      heardAt = world.now();
      outgoing.heard();
      signals.back();
    };
    opened.onmessage = ({ data }) => {
      if (stream !== opened) return;
      hasDelivered = true;
      endProof();
      heardAt = world.now();
      outgoing.heard();
      let envelope: unknown;
      try {
        envelope = JSON.parse(data);
      } catch {
        return; // a sign of life all the same
      }
      deliver(envelope);
    };
    opened.onerror = () => {
      if (stream !== opened) return;
      signals.lost();
      if (opened.readyState === CLOSED && !isLeaving) startPolling("the stream closed for good");
    };
  };

  const watch = () => {
    world.after(WATCH_MS, watch);
    if (!stream || !hasDelivered || world.isHidden() || world.now() - heardAt < DEAD_MS) return;
    dropStream();
    signals.lost();
    openStream();
  };

  /** One poll; answers how long to wait before the next. */
  const pollOnce = async (isCurrent: () => boolean): Promise<number> => {
    try {
      const asked = { cache: "no-store", signal: giveUpAfter(DEAD_MS) } as const;
      const answer = await world.fetch(address("poll?wait=1&", resync ? "&resync=1" : ""), asked);
      if (!isCurrent()) return 0;
      if (answer.status === 401 || answer.status === 403) signals.set("refused");
      if (!answer.ok) throw new Error(String(answer.status));
      const { events, more } = (await answer.json()) as PollAnswer;
      if (!isCurrent()) return 0;
      if (signals.state() === "refused") signals.set("up");
      for (const envelope of events) deliver(envelope as RelayEnvelope);
      outgoing.heard();
      pollDelay = 0;
      resync = false;
      signals.back();
      return more ? 0 : POLL_GAP_MS;
    } catch {
      if (!isCurrent()) return 0;
      outgoing.missed();
      resync = true; // what the lost answer held is gone
      signals.lost();
      pollDelay = Math.min(POLL_MAX_MS, (pollDelay || POLL_FIRST_MS) * 2);
      return pollDelay;
    }
  };

  const poll = async () => {
    const own = ++round;
    const isCurrent = () => own === round;
    while (isCurrent()) {
      const wait = await pollOnce(isCurrent);
      if (wait && isCurrent())
        await new Promise<void>((done) => {
          const callOff = world.after(wait, done);
          if (pollDelay)
            wakePoll = () => {
              callOff();
              done();
            };
        });
      wakePoll = null;
    }
  };

  world.on("pagehide", () => {
    isLeaving = true;
  });
  world.on("pageshow", () => {
    isLeaving = false;
  });
  world.on("online", () => {
    if (!wakePoll) return;
    pollDelay = 0;
    wakePoll();
  });

  return {
    transport: () => (isPolling ? "polling" : "stream"),
    open: () => {
      if (isPolling) return void poll();
      openStream();
      endProof = world.after(PROOF_MS, () => startPolling(`nothing arrived in ${PROOF_MS} ms`));
      if (isWatched) return;
      isWatched = true;
      world.after(WATCH_MS, watch);
    },
    close: () => {
      round++;
      endProof();
      wakePoll?.();
      dropStream();
    },
  };
}
