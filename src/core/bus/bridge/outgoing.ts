// Posts messages to the table. Changes of the board keep their order: while some are out the next ones wait, and then go
// together. A waiting move gives way to a newer one of the same thing.
import { BOARD_TYPES, subjectOf } from "../messages";
import type { BusAnswer, BusMessage, MessageType, Refusal } from "../types";
import type { Signals } from "./signals";
import type { World } from "./world";

/** Failures in a row after which nothing is posted until the table is heard again. */
const FAILURES_MAX = 20;

/** The lane of the board's changes. */
const BOARD = "board";

/** Changes of one post, and letters after which it takes no more. */
const TOGETHER_MAX = 100;
const LETTERS_MAX = 1_000_000;

/** A post without an answer for this long counts as lost, so that those behind it go on. */
const ANSWER_MS = 15_000;

const CHANGES: ReadonlySet<string> = new Set<MessageType>([...BOARD_TYPES, "state:full"]);

/** Types whose newest message says all: an older one that still waits is not sent. */
const REPLACED: ReadonlySet<string> = new Set<MessageType>([
  "mini:move",
  "fx:move",
  "fx:rot",
  "light:move",
  "output",
  "aim:set",
  "aim:pc",
]);

/** Nothing that the window sent arrived for so long: it counts as cut off, whatever it heard meanwhile. */
const CUT_OFF_MS = 10_000;

export const NOT_JOINED = "this window is not joined to a table";
export const UNREACHED = "the table could not be reached";
export const STOPPED = "the table stopped answering";

/** Greetings and questions: when one gets lost, nobody is told. */
const QUIET: ReadonlySet<string> = new Set<MessageType>(["hello", "state:req"]);

interface Waiting {
  msg: BusMessage;
  body: string; // the message and how far the window had read, as they were: the caller may go on changing the message
  subject: string; // what it is about
}

export interface Outgoing {
  send: (msg: BusMessage) => void;
  /** The table was heard. */
  heard: () => void;
  /** A request of another kind got no answer. */
  missed: () => void;
  /** What the window sends arrives. */
  reached: () => void;
}

/** Takes from a lane what goes next: one message, and those behind it that fit into the same post. */
function takeNext(lane: Waiting[]): Waiting[] {
  let letters = 0;
  let end = 0;
  for (const { body } of lane.slice(0, TOGETHER_MAX)) {
    letters += body.length;
    if (end > 0 && letters > LETTERS_MAX) break;
    end++;
  }
  return lane.splice(0, end);
}

export function createOutgoing(
  world: World,
  signals: Signals,
  isJoined: () => boolean,
  readMark: () => number,
): Outgoing {
  const lanes = new Map<string, Waiting[]>(); // a lane is there while something of it is out
  let failures = 0;
  let cutAt = 0; // when the first post of late did not arrive; 0 while they do
  let owesBoard = false; // this window's board may differ from the table's

  const report = (msg: BusMessage, why: string) => {
    if (!QUIET.has(msg.t)) signals.failed(msg, why);
  };

  const heard = () => {
    failures = 0;
    if (!owesBoard || !isJoined()) return;
    owesBoard = false;
    send({ t: "state:req" });
  };

  const missed = () => {
    failures++;
    if (failures === FAILURES_MAX)
      console.warn("[kestrelon] bus: server relay unreachable — staying in local (same-browser) mode");
  };

  const reached = () => {
    const isBack = cutAt > 0 && world.now() - cutAt >= CUT_OFF_MS;
    cutAt = 0;
    if (isBack) signals.renewed();
  };

  const refused = (msg: BusMessage, error: unknown) => {
    const why = typeof error === "string" && error ? error : "the table refused it";
    if (why.includes("key required")) signals.set("refused");
    console.warn("[kestrelon] bus: server refused", msg.t, why);
    report(msg, why);
  };

  /** Some messages as one body; a single one stands in it by itself. */
  const bodyOf = (batch: readonly Waiting[]) => {
    const src = `{"src":${JSON.stringify(world.cid)},`;
    const [first] = batch;
    return batch.length === 1 && first
      ? src + first.body.slice(1)
      : `${src}"msgs":[${batch.map(({ body }) => body).join(",")}]}`;
  };

  const post = async (batch: readonly Waiting[]) => {
    const each = (tell: (msg: BusMessage) => void) => {
      for (const { msg } of batch) tell(msg);
    };
    const gaveUp = new AbortController();
    const callOff = world.after(ANSWER_MS, () => gaveUp.abort());
    try {
      const answer = await world.fetch("/api/bus", {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: bodyOf(batch),
        signal: gaveUp.signal,
      });
      reached();
      if (answer.ok) {
        if (signals.state() === "refused") signals.set("up");
        heard();
        if (batch.length === 1) return;
        const { refused: some } = (await answer.json().catch(() => ({}))) as BusAnswer;
        for (const { at, error } of some ?? []) if (batch[at]) refused(batch[at].msg, error);
      } else if (answer.status === 403) {
        const { error } = (await answer.json().catch(() => ({}))) as Refusal;
        each((msg) => refused(msg, error));
      } else each((msg) => report(msg, `the table did not accept it (${answer.status})`));
    } catch {
      if (batch.some(({ msg }) => CHANGES.has(msg.t) || msg.t === "state:req")) owesBoard = true;
      missed();
      cutAt ||= world.now();
      each((msg) => report(msg, UNREACHED));
    } finally {
      callOff();
    }
  };

  const run = async (name: string, lane: Waiting[]) => {
    while (lane.length > 0) await post(name === BOARD ? takeNext(lane) : lane.splice(0, 1));
    lanes.delete(name);
  };

  const send = (msg: BusMessage) => {
    if (!isJoined() || failures >= FAILURES_MAX) {
      return report(msg, isJoined() ? STOPPED : NOT_JOINED);
    }
    let body: string;
    try {
      body = JSON.stringify({ msg, read: readMark() });
    } catch {
      return report(msg, UNREACHED);
    }
    const subject = `${msg.t} ${subjectOf(msg)}`;
    const name = CHANGES.has(msg.t) ? BOARD : subject;
    const lane = lanes.get(name);
    if (!lane) {
      const opened = [{ msg, body, subject }];
      lanes.set(name, opened);
      void run(name, opened);
      return;
    }
    const older = REPLACED.has(msg.t) ? lane.findIndex((one) => one.subject === subject) : -1;
    if (older >= 0) lane.splice(older, 1);
    lane.push({ msg, body, subject });
  };

  return { send, heard, missed, reached };
}
