// The session document as one page holds it: reads it once, sends changed sections in batches, and settles with what other
// windows wrote.
import { isRecord } from "../../read";
import type { SectionOptions, SessionAnswer, SessionDoc, SessionSection } from "../session";
import type { TableRole } from "../types";
import type { Mirror } from "./mirror";
import { type Fate, readDoc, writeDoc } from "./requests";
import { createHealth, type Outlook, type SaveHealth } from "./savehealth";

const FLUSH_MS = 700;
const RETRY_FIRST_MS = 2000;
const RETRY_MAX_MS = 30_000;

/** How often a batch is put on a newer document before it waits. */
const CONFLICTS_MAX = 5;

/** What the client needs of its page. */
export interface SessionWorld {
  isServed: boolean; // the page came from a web server
  fetch: typeof fetch;
  after: (ms: number, fn: () => void) => () => void; // answers how to call it off
  onHide: (fn: () => void) => void;
  mirror: Mirror;
  paintBar: (why: string | null, outlook?: Outlook) => void;
}

interface Registered {
  key: string; // of the mirror
  merge: SectionOptions["merge"];
  listeners: Set<(value: unknown) => void>;
}

type Values = Map<string, unknown>;

export interface SessionClient {
  section: (name: string, lsKey: string, opts?: SectionOptions) => SessionSection;
  boot: () => Promise<boolean>;
  expectWrites: () => void;
  setCid: (id: string) => void;
  online: () => boolean;
  writable: () => boolean;
  rev: () => number;
  scoped: () => boolean;
  noteRev: (rev: unknown, sections: unknown) => Promise<boolean>;
  refresh: () => Promise<boolean>;
  flushNow: () => void;
  health: () => SaveHealth;
}

const textOf = (value: unknown) => JSON.stringify(value) ?? "null";

export function createSession(world: SessionWorld): SessionClient {
  const { mirror } = world;
  const sections = new Map<string, Registered>();
  const data: Values = new Map(); // as the server last had it
  const lastSeen = new Map<string, string>(); // the same as text
  const queue: Values = new Map(); // waits for the next write
  let inFlight: Values | null = null; // the write that is out
  let rev: SessionDoc["rev"] = 0;
  let isOnline = false;
  let role: TableRole | null = null;
  let isDm = false; // had the DM's key, also when it was refused since
  let isScoped = true;
  let cid = "";
  let booting: Promise<boolean> | null = null;
  let isWriter = false;
  const oversized = new Set<string>();
  let callOffFlush: (() => void) | null = null;
  let retryDelay = RETRY_FIRST_MS;
  let bootDelay = RETRY_FIRST_MS;
  let isBootRetrying = false;
  let hasWarned = false;

  const isWritable = () => isOnline && role === "dm";

  const warnOnce = (...words: unknown[]) => {
    if (!hasWarned) console.warn("[kestrelon]", ...words);
    hasWarned = true;
  };

  // The bar is for whoever writes the document.
  const health = createHealth(world.paintBar, () => role === "dm" || (isWriter && !isOnline));

  const tell = (name: string, value: unknown) => {
    for (const fn of [...(sections.get(name)?.listeners ?? [])])
      try {
        fn(value);
      } catch (failure) {
        console.error("[kestrelon] session handler failed", name, failure);
      }
  };

  /** Puts the revision that this window has reached beside every mirror. */
  const markAll = () => {
    if (isScoped) return;
    for (const { key } of sections.values()) mirror.setMark(key, { rev, isUnsent: mirror.mark(key).isUnsent });
  };

  const settle = (name: string) => {
    const section = sections.get(name);
    if (section) mirror.setMark(section.key, { rev, isUnsent: false });
  };

  const see = (name: string, value: unknown, text = textOf(value)) => {
    data.set(name, value);
    lastSeen.set(name, text);
  };

  const scheduleFlush = (ms = FLUSH_MS) => {
    if (callOffFlush || inFlight) return;
    callOffFlush = world.after(ms, () => {
      callOffFlush = null;
      void flush();
    });
  };

  const enqueue = (name: string, text: string) => {
    queue.set(name, JSON.parse(text)); // a copy: the page goes on changing its own
    const section = sections.get(name);
    if (section) mirror.setMark(section.key, { rev, isUnsent: true });
    scheduleFlush();
  };

  /**
   * Takes the document from the server during play. What this window has changed itself stays, united with the server's
   * where the section can be united.
   */
  const adopt = (answer: Partial<SessionDoc>) => {
    if (typeof answer.rev === "number") rev = answer.rev;
    for (const [name, theirs] of Object.entries(isRecord(answer.data) ? answer.data : {})) {
      const section = sections.get(name);
      const before = lastSeen.get(name);
      const isOut = inFlight?.has(name) === true;
      const isOwn = isOut || queue.has(name);
      if (!section?.merge) {
        if (isOwn) continue;
        see(name, theirs);
        if (!section) continue;
        if (!isScoped) {
          mirror.write(section.key, textOf(theirs));
          settle(name);
        }
        if (textOf(theirs) !== before) tell(name, theirs);
        continue;
      }
      const out = inFlight?.get(name);
      const mine = queue.has(name) ? queue.get(name) : isOut ? out : data.get(name);
      const union = mine === undefined ? theirs : section.merge(mine, theirs);
      const [theirText, text] = [textOf(theirs), textOf(union)];
      const isNews = mine === undefined || text !== ((mine === data.get(name) && before) || textOf(mine));
      see(name, theirs, theirText);
      mirror.write(section.key, text);
      if (isOut) inFlight?.set(name, section.merge(out, theirs));
      if (queue.has(name) || (!isOut && text !== theirText)) enqueue(name, text);
      else if (!isOut) settle(name);
      if (isNews) tell(name, union);
    }
    markAll();
  };

  /**
   * Takes the first document of this page. A mirror with changes that never reached the server is newer than the server's
   * copy when nobody wrote since. `isLate`: the page has been working from its mirrors until now.
   */
  const adoptFirst = (answer: SessionAnswer, isLate: boolean) => {
    const mirrors = [...sections].map(
      ([name, section]) => [name, section, mirror.read(section.key), mirror.mark(section.key)] as const,
    );
    isOnline = true;
    role = answer.role === "dm" || answer.role === "player" ? answer.role : null;
    isDm = role === "dm";
    isScoped = answer.scoped === true;
    rev = answer.rev;
    const theirs = isRecord(answer.data) ? answer.data : {};
    for (const [name, value] of Object.entries(theirs)) see(name, value);
    // What the players may see must not take the place of a whole copy that the DM left on this device.
    if (isScoped) return;
    for (const [name, { key, merge }, mine, mark] of mirrors) {
      const isThere = Object.hasOwn(theirs, name);
      const isOurs = isWritable() && mine !== null && (mark.isUnsent || isLate);
      const isNewest = mark.isUnsent && mark.rev === rev;
      let value = isThere ? theirs[name] : mine;
      if (isOurs && isThere && isNewest) value = mine;
      else if (isOurs && isThere && merge) value = merge(mine, theirs[name]);
      if (isOurs || isThere) mirror.write(key, textOf(value));
      if (isOurs && textOf(value) !== lastSeen.get(name)) {
        enqueue(name, textOf(value));
        if (isLate && merge) tell(name, value);
      } else if (isThere) settle(name);
    }
    markAll();
  };

  const retryBoot = () => {
    if (!isWriter || isOnline || isBootRetrying || !world.isServed) return;
    isBootRetrying = true;
    health.set("the session could not be loaded from the server");
    world.after(bootDelay, async () => {
      const answer = await readDoc(world.fetch);
      isBootRetrying = false;
      if (!answer) {
        bootDelay = Math.min(RETRY_MAX_MS, bootDelay * 2);
        return retryBoot();
      }
      adoptFirst(answer, true);
      world.paintBar(null);
      health.set(null);
    });
  };

  const boot = () => {
    booting ??= (async () => {
      const answer = world.isServed ? await readDoc(world.fetch) : null;
      if (answer) adoptFirst(answer, false);
      else retryBoot();
      return answer !== null;
    })();
    return booting;
  };

  /** Puts a batch back behind what was saved since, and tries again later. */
  const putBack = (batch: Values) => {
    for (const [name, value] of batch) if (!queue.has(name)) queue.set(name, value);
    if (callOffFlush || queue.size === 0) return;
    scheduleFlush(retryDelay);
    retryDelay = Math.min(RETRY_MAX_MS, retryDelay * 2);
  };

  const tooLarge = (name: string) => `the ${name} section is too large for the server to keep`;

  const landed = (batch: Values, newRev: number) => {
    rev = newRev;
    for (const [name, value] of batch) {
      see(name, value);
      oversized.delete(name);
      if (!queue.has(name)) settle(name);
    }
    markAll();
    retryDelay = RETRY_FIRST_MS;
    const [largest] = oversized;
    health.set(largest === undefined ? null : tooLarge(largest));
    if (queue.size > 0) scheduleFlush();
  };

  /** A batch did not land; some noes are worth another try. */
  const failed = (batch: Values, fate: Exclude<Fate, { is: "saved" }>) => {
    if (fate.is === "unreached") {
      warnOnce("session store unreachable — will keep trying");
      health.set("the server cannot be reached", { isWide: true });
      return putBack(batch);
    }
    if (fate.is === "barred") {
      warnOnce("the table server refused this window's key: from now on saves stay on this device");
      if (role === "dm") health.set("this window's DM key was refused", { isFinal: true });
      role = null;
      queue.clear(); // the mirrors keep it, marked as unsent
      return;
    }
    if (fate.is === "too large") {
      oversized.add(fate.section);
      batch.delete(fate.section);
      if (queue.size > 0) scheduleFlush(); // the rest of the batch goes with it
      putBack(batch);
      console.warn("[kestrelon]", tooLarge(fate.section));
      return health.set(tooLarge(fate.section));
    }
    warnOnce("session save failed", fate.status, fate.error);
    health.set(fate.why);
    if (fate.isPassing) putBack(batch);
    else if (queue.size > 0) scheduleFlush();
  };

  const write = async (batch: Values, isLeaving: boolean) => {
    for (let attempt = 1; ; attempt++) {
      const fate = await writeDoc(world.fetch, { cid, rev, patch: Object.fromEntries(batch) }, isLeaving);
      if (fate.is === "refused" && fate.newer && attempt < CONFLICTS_MAX) {
        adopt(fate.newer); // unites what is in the batch
        continue;
      }
      inFlight = null;
      return fate.is === "saved" ? landed(batch, fate.rev) : failed(batch, fate);
    }
  };

  const flush = async (isLeaving = false) => {
    if (inFlight || queue.size === 0 || !isWritable()) return;
    const batch: Values = new Map(queue);
    queue.clear();
    inFlight = batch;
    await write(batch, isLeaving);
  };

  const flushNow = () => {
    callOffFlush?.();
    callOffFlush = null;
    void flush(true);
  };
  world.onHide(flushNow);

  const refresh = async () => {
    const answer = isOnline ? await readDoc(world.fetch) : null;
    if (answer) adopt(answer);
    return answer !== null;
  };

  const save = (name: string, value: unknown) => {
    const section = sections.get(name);
    if (!section) return;
    const text = textOf(value);
    mirror.write(section.key, text);
    if (!isOnline || (isDm && !isWritable()))
      mirror.setMark(section.key, { ...mirror.mark(section.key), isUnsent: true });
    if (!isWritable()) return;
    // The other windows save nearly the same: what the server has already is not sent again.
    if (text === lastSeen.get(name) && !queue.has(name) && !inFlight?.has(name)) return;
    enqueue(name, text);
  };

  return {
    section: (name, lsKey, opts = {}) => {
      const section = sections.get(name) ?? { key: lsKey, merge: undefined, listeners: new Set() };
      section.key = lsKey;
      if (typeof opts.merge === "function") section.merge = opts.merge;
      sections.set(name, section);
      const local = () => mirror.read(lsKey);
      const server = () => {
        if (!isOnline) return null;
        const newest = [queue, inFlight, data].find((values) => values?.has(name));
        return newest?.get(name) ?? null;
      };
      return {
        name,
        lsKey,
        ready: boot,
        local,
        server,
        value: () => server() ?? local(),
        writable: isWritable,
        save: (value) => save(name, value),
        onChange: (fn) => {
          section.listeners.add(fn);
          return () => {
            section.listeners.delete(fn);
          };
        },
      };
    },
    boot,
    expectWrites: () => {
      isWriter = true;
      void booting?.then((isThere) => {
        if (!isThere) retryBoot();
      });
    },
    setCid: (id) => {
      cid = id;
    },
    online: () => isOnline,
    writable: isWritable,
    rev: () => rev,
    scoped: () => isScoped,
    noteRev: async (theirs, names) => {
      if (!isOnline || typeof theirs !== "number" || theirs <= rev) return false;
      const isPlain = (name: unknown) => {
        const section = sections.get(String(name));
        return !section || (!section.merge && section.listeners.size === 0 && !mirror.mark(section.key).isUnsent);
      };
      if (theirs === rev + 1 && Array.isArray(names) && names.length > 0 && names.every(isPlain)) {
        rev = theirs;
        for (const name of names) lastSeen.delete(name); // another value is there now
        markAll();
        return false;
      }
      return refresh();
    },
    refresh,
    flushNow,
    health: health.read,
  };
}
