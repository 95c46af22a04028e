// Posts messages to the table. Changes of the board go one after the other, because requests that are out together have no
// order; a waiting move gives way to a newer one of the same thing.
import { BOARD_TYPES, subjectOf } from "../messages";
import type { BusMessage, MessageType, Refusal } from "../types";
import type { Signals } from "./signals";
import type { World } from "./world";

/** Failures in a row after which nothing is posted until the table is heard again. */
const FAILURES_MAX = 20;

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

export const NOT_JOINED = "this window is not joined to a table";
const UNREACHED = "the table could not be reached";
const STOPPED = "the table stopped answering";

/** Greetings and questions: when one gets lost, nobody is told. */
const QUIET: ReadonlySet<string> = new Set<MessageType>(["hello", "state:req"]);

interface Waiting {
  msg: BusMessage;
  body: string; // as it was when it was sent: the caller may go on changing the message
  subject: string; // what it is about
}

export interface Outgoing {
  send: (msg: BusMessage) => void;
  /** The table was heard. */
  heard: () => void;
  /** A request of another kind got no answer. */
  missed: () => void;
}

export function createOutgoing(
  world: World,
  signals: Signals,
  isJoined: () => boolean,
  readMark: () => number,
): Outgoing {
  const lanes = new Map<string, Waiting[]>(); // the first of each is out
  let failures = 0;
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

  const refused = async (msg: BusMessage, answer: Response) => {
    const { error } = (await answer.json().catch(() => ({}))) as Refusal;
    const why = typeof error === "string" && error ? error : "the table refused it";
    if (why.includes("key required")) signals.set("refused");
    console.warn("[kestrelon] bus: server refused", msg.t, why);
    report(msg, why);
  };

  const post = async ({ msg, body }: Waiting) => {
    const gaveUp = new AbortController();
    const callOff = world.after(ANSWER_MS, () => gaveUp.abort());
    try {
      const answer = await world.fetch("/api/bus", {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body,
        signal: gaveUp.signal,
      });
      if (answer.ok) {
        if (signals.state() === "refused") signals.set("up");
        heard();
      } else if (answer.status === 403) await refused(msg, answer);
      else report(msg, `the table did not accept it (${answer.status})`);
    } catch {
      if (CHANGES.has(msg.t) || msg.t === "state:req") owesBoard = true;
      missed();
      report(msg, UNREACHED);
    } finally {
      callOff();
    }
  };

  const run = async (name: string, lane: Waiting[]) => {
    for (let next = lane[0]; next; next = lane[0]) {
      await post(next);
      lane.shift();
    }
    lanes.delete(name);
  };

  const send = (msg: BusMessage) => {
    if (!isJoined() || failures >= FAILURES_MAX) {
      return report(msg, isJoined() ? STOPPED : NOT_JOINED);
    }
    let body: string;
    try {
      body = JSON.stringify({ src: world.cid, msg, read: readMark() });
    } catch {
      return report(msg, UNREACHED);
    }
    const subject = `${msg.t} ${subjectOf(msg)}`;
    const name = CHANGES.has(msg.t) ? "board" : subject;
    const lane = lanes.get(name);
    if (!lane) {
      const opened = [{ msg, body, subject }];
      lanes.set(name, opened);
      void run(name, opened);
      return;
    }
    const older = REPLACED.has(msg.t) ? lane.findIndex((one, at) => at > 0 && one.subject === subject) : -1;
    if (older > 0) lane.splice(older, 1);
    lane.push({ msg, body, subject });
  };

  return { send, heard, missed };
}
