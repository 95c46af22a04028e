// A table server with the wire to its windows, which loses, repeats, delays and reorders, and breaks for a while. Both ends
// are the project's own; only what lies between them is made up.
import type { ServerResponse } from "node:http";
import type { Guest } from "../../../server/keys";
import type { Listener } from "../../../server/relay";
import type { CharacterRecord } from "../../../src/character/types";
import type { Stream } from "../../../src/core/bus/bridge/world";
import type { Bus, BusMessage, TableRole } from "../../../src/core/bus/types";
import { bundle, NO_DISK } from "../bundle";
import { chanceOf, makeClock, START } from "../time";

export type Modules = typeof import("./modules");

const GLOBALS = ["Math", "Date", "console", "setTimeout", "clearTimeout", "setInterval", "clearInterval"] as const;

const openModules = await bundle<Modules>("tests/simulation/fight/modules.ts", GLOBALS, {
  "node:fs/promises": NO_DISK,
  "core/patience": "export const giveUpAfter = () => undefined; export const fetchLong = async () => null;",
});

/** Types that no window misses for long, since they are sent again. On the way to one they may get lost, repeated or late. */
const LOSSY = /"t":"(?:act:\w+|turn:end|react:ask|roll:ask[\w-]*|hit:note|hello|dm:here|aim:\w+)"/;

/** How bad the wire is: shares of what gets lost, and how slow it can be. */
export interface Wire {
  lost: number;
  slowMs: number;
}

/** A device with what it stores. */
export interface Device {
  name: string;
  role: TableRole;
  texts: Map<string, string>;
}

/** A page with its end of the wire. */
export interface Page {
  cid: string;
  bus: Bus;
  ask: typeof fetch; // the page's `fetch`
  later: (ms: number, fn: () => void) => () => void; // a timer that ends with the page
  breakOff: (ms: number) => void; // its link is gone for so long
  leave: () => void; // the page says that it goes
  close: () => void; // it is gone
  onLeave: (fn: () => void) => void;
}

export interface Office {
  modules: Modules;
  chance: ReturnType<typeof chanceOf>;
  now: () => number;
  pass: (ms: number) => Promise<void>;
  later: (ms: number, fn: () => void) => void; // whatever becomes of any page
  note: (what: string) => void;
  wire: Wire;
  board: Awaited<ReturnType<Modules["openBoard"]>>["board"];
  open: (device: Device) => Page;
  readSheet: (id: string) => Promise<CharacterRecord>; // as the table has it
  saveSheet: (id: string, data: object, device: Device) => Promise<boolean>; // true once the table has it
  close: () => void;
}

/** A body as the relay answers it, whole or in pieces. */
async function textOf(body: BodyInit): Promise<string> {
  if (body instanceof Uint8Array) return Buffer.from(body).toString();
  const pieces: Uint8Array[] = [];
  const reader = (body as ReadableStream<Uint8Array>).getReader();
  for (let next = await reader.read(); !next.done; next = await reader.read()) pieces.push(next.value);
  return Buffer.concat(pieces).toString();
}

interface Answer {
  status: number;
  body: unknown;
}

export async function openOffice(seed: number, log?: string[]): Promise<Office> {
  const chance = chanceOf(seed);
  const clock = makeClock();
  const loops = new Set<() => void>();
  const modules = openModules({
    Math: Object.assign(Object.create(Math), { random: chance }),
    Date: Object.assign(
      class extends Date {
        constructor(at?: number) {
          super(at ?? clock.now());
        }
      },
      { now: clock.now },
    ),
    console: { ...console, warn: () => {} },
    setTimeout: (fn: () => void, ms = 0) => clock.after(ms, fn),
    clearTimeout: (stop?: () => void) => stop?.(),
    setInterval: (fn: () => void, ms: number) => {
      let stop = () => {};
      const loop = () => {
        fn();
        stop = clock.after(ms, loop);
      };
      stop = clock.after(ms, loop);
      const timer = Object.assign(() => stop(), { unref: () => {} });
      loops.add(timer);
      return timer;
    },
    clearInterval: (stop: () => void) => stop(),
  });
  const { openBoard, openCharacters, openPost, openRelay, openSession, createLink, openBus } = modules;

  const kept = await openBoard("");
  const characters = await openCharacters("", clock.now);
  const session = await openSession("");
  const kinds = {
    pictures: { folder: "", take: async (msg: BusMessage) => msg },
    handouts: { hear: async () => {}, onTable: () => null, list: () => ({ campaign: "", handouts: [] }) },
  };
  const relay = openRelay((to) => post.wholeBoard(to), clock.now);
  const post = openPost(kept, characters, kinds, () => relay);
  const wire: Wire = { lost: 0, slowMs: 50 };
  const delay = () => 2 + chance.below(chance.is(0.1) ? wire.slowMs * 5 : wire.slowMs);
  const note = (what: string) => void log?.push(`${((clock.now() - START) / 1000).toFixed(3)} ${what}`);

  async function answer(guest: Guest, url: URL, body: string | undefined): Promise<Answer> {
    const given = body === undefined ? null : JSON.parse(body);
    const done = (said: object): Answer => ({ status: 200, body: said });
    switch (url.pathname) {
      case "/api/whoami":
        return done({ role: guest.role });
      case "/api/alive":
        return done({});
      case "/api/session": {
        if (given === null) return done(JSON.parse(session.read(guest.role, () => null)));
        const written = await session.write(given);
        const { saved } = written;
        if (saved) post.tell({ t: "session:updated", ...saved }, ({ cid }) => cid !== given.cid);
        return { status: written.status, body: JSON.parse(written.body) };
      }
      case "/api/characters": {
        const found = await characters.read(url.searchParams.get("id") ?? "", null);
        return found.ok ? done(JSON.parse(found.body)) : { status: found.status, body: found };
      }
      case "/api/poll": {
        const { searchParams: asked } = url;
        const read = Number(asked.get("read")) || 0;
        const listener = relay.listener(asked.get("cid") ?? "", guest);
        if (!listener) return { status: 400, body: {} };
        const gone = new AbortController().signal;
        return done(
          JSON.parse(await textOf(await relay.poll(listener, { read, resync: asked.has("resync"), wait: true, gone }))),
        );
      }
      case "/api/bus": {
        const { src, msgs, ...single } = given as { src: string; msgs?: { msg: BusMessage; read: number }[] };
        const listener = relay.listener(src, guest);
        if (!listener) return { status: 400, body: {} };
        const refused: { at: number; error: string }[] = [];
        for (const [at, { msg, read }] of (msgs ?? [single as { msg: BusMessage; read: number }]).entries()) {
          if (log) note(`  ${guest.device} posts ${JSON.stringify(msg).slice(0, 900)}`);
          const taken = await post.take(listener, msg, read);
          if (taken.refused !== null) refused.push({ at, error: taken.refused });
          if (taken.refused !== null) note(`  refused: ${taken.refused}`);
        }
        return refused[0] && !msgs ? { status: 403, body: refused[0] } : done({ ok: true, refused });
      }
      default:
        throw new Error(`nobody answers ${url}`);
    }
  }

  function open(device: Device): Page {
    const cid = modules.newClientId();
    const guest: Guest = { device: device.name, role: device.role };
    const leaving: (() => void)[] = [];
    let isOpen = true;
    let isBroken = false;
    let out: { close: () => void } | null = null;
    const later = (ms: number, fn: () => void) => clock.after(ms, () => isOpen && fn());

    const ask = ((path: string, { body }: { body?: string } = {}) =>
      new Promise((resolve, reject) => {
        const fail = () => later(delay(), () => reject(new Error("no answer")));
        if (isBroken || chance.is(wire.lost)) {
          fail();
          return;
        }
        const isTwice = body !== undefined && path === "/api/bus" && chance.is(wire.lost / 2);
        if (isTwice) clock.after(delay() * 3, () => answer(guest, new URL(path, "http://table"), body));
        clock.after(delay(), async () => {
          const { status, body: said } = await answer(guest, new URL(path, "http://table"), body);
          if (isBroken || chance.is(wire.lost)) fail();
          else
            later(delay(), () =>
              resolve({ ok: status < 300, status, json: async () => said, text: async () => JSON.stringify(said) }),
            );
        });
      })) as unknown as typeof fetch;

    const openStream = (url: string): Stream => {
      const stream: Stream = { readyState: 0, onopen: null, onmessage: null, onerror: null, close: () => drop() };
      let isWanted = true;
      let read = Number(new URL(url, "http://table").searchParams.get("read")) || 0;
      let drop = () => {};
      const connect = () => {
        if (!isWanted || !isOpen) return;
        if (isBroken) {
          clock.after(500, connect);
          return;
        }
        const listener = relay.listener(cid, guest);
        if (!listener) throw new Error("no place at the table");
        const ends: (() => void)[] = [];
        let isLive = true;
        let last = clock.now();
        let waiting = "";
        const arrive = (data: string, id: string | undefined) => {
          if (!isLive || !isOpen) return;
          if (id) read = Math.max(read, Number(id));
          stream.onmessage?.({ data });
        };
        const write = (piece: string | Buffer) => {
          waiting += piece;
          if (!waiting.endsWith("\n\n")) return true;
          const [, id, data] = /^(?:id: (\d+)\n)?data: (.*)\n\n$/s.exec(waiting.replace(/^retry: \d+\n/, "")) ?? [];
          waiting = "";
          const isLossy = LOSSY.test(data?.slice(0, 90) ?? "");
          if (isLossy && chance.is(wire.lost)) return true;
          if (isLossy && chance.is(wire.lost)) clock.after(delay() * 4, () => arrive(data ?? "", id));
          if (isLossy && chance.is(wire.lost)) clock.after(delay() * 4, () => arrive(data ?? "", id));
          else {
            last = Math.max(last, clock.now() + delay());
            clock.after(last - clock.now(), () => arrive(data ?? "", id));
          }
          return true;
        };
        const end = () => {
          if (!isLive) return;
          isLive = false;
          for (const fn of ends) fn();
        };
        out = {
          close: () => {
            end();
            if (isWanted && isOpen) {
              stream.onerror?.();
              clock.after(500, connect);
            }
          },
        };
        drop = () => {
          isWanted = false;
          end();
        };
        const response = {
          writeHead: () => {},
          on: (_: string, fn: () => void) => ends.push(fn),
          write,
          end,
          destroy: end,
        };
        stream.readyState = 1;
        stream.onopen?.();
        relay.stream(listener as Listener, { ...response, writableLength: 0 } as unknown as ServerResponse, read);
      };
      drop = () => {
        isWanted = false;
      };
      clock.after(delay(), connect);
      return stream;
    };

    const link = createLink({
      cid,
      isServed: true,
      fetch: ask,
      openStream,
      after: later,
      now: clock.now,
      isHidden: () => false,
      on: (event, fn) => {
        if (event === "pagehide") leaving.push(fn);
      },
    });
    const bus = openBus(device.role === "dm" ? "dm" : "player", link, null);
    return {
      cid,
      bus,
      ask,
      later,
      breakOff: (ms) => {
        if (isBroken) return;
        isBroken = true;
        out?.close();
        clock.after(ms, () => {
          isBroken = false;
        });
      },
      onLeave: (fn) => void leaving.push(fn),
      leave: () => {
        for (const fn of leaving) fn();
      },
      close: () => {
        isOpen = false;
        out?.close();
      },
    };
  }

  return {
    modules,
    chance,
    now: clock.now,
    pass: clock.pass,
    later: (ms, fn) => void clock.after(ms, fn),
    note,
    wire,
    board: kept.board,
    open,
    readSheet: async (id) => {
      const found = await characters.read(id, null);
      if (!found.ok) throw new Error(found.error);
      return JSON.parse(found.body);
    },
    saveSheet: async (id, data, device) => {
      if (chance.is(wire.lost)) return false;
      const isNew = characters.holder(id) === null;
      const saved = isNew
        ? await characters.save(id, data, device.name, true)
        : await characters.change(id, (stored) => void Object.assign(stored, data));
      if (saved.ok) post.tell({ t: "char:saved", id, rev: saved.rev });
      return saved.ok && !chance.is(wire.lost);
    },
    close: () => {
      for (const stop of loops) stop();
    },
  };
}
