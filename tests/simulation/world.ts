// A world without waiting: a clock that jumps from event to event, a wire that loses and delays, the table's own character
// logic behind it, and phones with their storage. Everything that happens by chance comes from one seed.

import type { Characters, Refused } from "../../server/characters";
import type { Gifts } from "../../server/gifts";
import type { Listener } from "../../server/relay";
import type { CharacterRecord } from "../../src/character/types";
import type { BusMessage, LinkState, MessageHandler } from "../../src/core/bus/types";
import { bundle, NO_DISK } from "./bundle";
import { databaseOf } from "./database";
import { type Chance, chanceOf, makeClock, START } from "./time";

type Window = typeof import("./window");

const GLOBALS = [
  "globalThis",
  "window",
  "document",
  "localStorage",
  "indexedDB",
  "IDBKeyRange",
  "BroadcastChannel",
  "navigator",
  "location",
  "history",
  "fetch",
  "setTimeout",
  "clearTimeout",
  "addEventListener",
  "confirm",
  "console",
  "Date",
  "Math",
  "HTMLElement",
  "Blob",
  "getComputedStyle",
  "ResizeObserver",
] as const;

const openWindow = await bundle<Window>("tests/simulation/window.ts", GLOBALS, {
  "core/bus/bus": "export const createBus = () => globalThis.bus;",
  "app/tabs/rooms": "export const ROOMS = new Map(); export const loadRoom = async () => ({});",
  "apps/player/pack/arrival": "export const showArrival = () => {};",
  "apps/player/pack/undobar": "export const showUndoBar = () => {};",
});
const disk = { "node:fs/promises": NO_DISK };
const { openCharacters } = (await bundle<typeof import("../../server/characters")>("server/characters.ts", [], disk))(
  {},
);
const { openGifts } = (await bundle<typeof import("../../server/gifts")>("server/gifts.ts", [], disk))({});

// ---------------------------------------------------------------- phones

/** How a device's storage feels. */
export type Mood = "well" | "short" | "full" | "refusing"; // short: of room for a copy with its base

function makeStorage(mood: () => Mood) {
  const texts = new Map<string, string>();
  const tryIt = () => {
    if (mood() === "refusing") throw new Error("denied");
  };
  return {
    texts,
    getItem: (key: string) => {
      tryIt();
      return texts.get(key) ?? null;
    },
    setItem: (key: string, text: string) => {
      tryIt();
      if (mood() === "short" && text.includes('"base":{"v"')) throw new Error("quota");
      if (mood() === "full" && text.length > (texts.get(key)?.length ?? 0)) throw new Error("quota");
      texts.set(key, text);
    },
    removeItem: (key: string) => {
      tryIt();
      texts.delete(key);
    },
    key: (i: number) => [...texts.keys()][i] ?? null,
    get length() {
      tryIt();
      return texts.size;
    },
  };
}

export interface Device {
  id: string;
  mood: Mood;
  isLinked: boolean;
  storage: ReturnType<typeof makeStorage>;
  notes: Parameters<typeof databaseOf>[1]["notes"]; // in its database
  screens: Screen[]; // those that live
}

/** One window of a device, with modules of its own. */
export interface Screen extends Window {
  device: Device;
  name: string;
  isFrozen: boolean; // in the background, where nothing runs
  heard: Map<string, number>; // by character: the newest revision that it was told of
  enter: (run: () => void) => void; // does something there, once it can
  happen: (type: string, target?: "document") => void;
  freeze: (on: boolean) => void;
  leave: () => void; // for another page; once it runs again, it has come back as it was
  close: () => void; // without another word, as when the phone ends the browser
}

// ---------------------------------------------------------------- the world

/** What becomes of the requests of a linked device. */
export type Wire = "good" | "poor" | "no saves";

export interface World {
  chance: Chance;
  characters: Characters;
  sheets: Map<string, CharacterRecord>; // what the table holds, whoever it belongs to; alone, what the device does
  devices: Device[];
  wire: Wire;
  gifts: Gifts; // the table's own
  onGift: (before: CharacterRecord, after: CharacterRecord) => void; // the table changes a stored character
  leaving: number; // how often players leave a character that is not saved when they are asked
  note: (what: string) => void; // for whoever reads how a run went
  onSave: (screen: Screen, record: CharacterRecord, isLast: boolean) => void; // a window sends one to the table
  now: () => number;
  pass: (ms: number) => Promise<void>;
  open: (device: Device, rescue: (why: string, record: CharacterRecord) => void) => Screen;
  link: (device: Device, on: boolean) => void;
  tell: (msg: BusMessage, to?: (device: Device) => boolean) => void;
}

/** A request or an answer in a few words. */
function briefly(text: string | undefined): string {
  const marks = /"_writes":(\[[^\]]*\])/.exec(text ?? "")?.[1] ?? "";
  const rest = /"(?:error|rev|_rev|gp)":[^,}]*/g;
  return [/"id":"[^"]*"/.exec(text ?? "")?.[0], ...new Set(text?.match(rest)), marks].filter(Boolean).join(" ");
}

export async function makeWorld(seed: number, deviceCount: number, log?: string[]): Promise<World> {
  const chance = chanceOf(seed);
  const clock = makeClock();
  const characters = await openCharacters("", clock.now);
  const buses = new Map<
    Screen,
    { hear: MessageHandler[]; links: ((state: LinkState) => void)[]; back: (() => void)[] }
  >();

  const devices = Array.from({ length: deviceCount }, (_, i) => {
    const device: Device = {
      id: `device ${i}`,
      mood: "well",
      isLinked: true,
      storage: makeStorage(() => device.mood),
      notes: new Map(),
      screens: [],
    };
    return device;
  });

  const channels = new Set<{
    screen: () => Screen;
    isLeft: () => boolean;
    hear: ((event: { data: unknown }) => void)[];
  }>();
  let windows = 0;
  let free = 0; // when the device's database has done what was asked of it
  const delay = () => (chance.is(0.05) && world.wire === "poor" ? chance.below(30_000) : 5 + chance.below(200));

  const refusal = ({ status, code, error }: Refused) => ({ status, body: JSON.stringify({ ok: false, code, error }) });

  /** The table's answer, as server/api.ts gives it. */
  async function answer(
    device: string,
    url: string,
    body: string | undefined,
  ): Promise<{ status: number; body: string }> {
    const given = body ? JSON.parse(body) : {};
    if (url === "/api/claim-character") {
      const claimed = await characters.claim(given.id, device);
      return claimed.ok ? { status: 200, body: "{}" } : refusal(claimed);
    }
    if (url === "/api/transfer") {
      const moved = await world.gifts.transfer(given, device);
      return moved.ok ? { status: 200, body: JSON.stringify(moved) } : refusal(moved);
    }
    if (body) {
      const saved = await characters.save(given.id, given.data, device, given.create === true);
      if (!saved.ok) return refusal(saved);
      world.sheets.set(given.id, { ...given.data, _rev: saved.rev });
      tell({ t: "char:saved", id: given.id, rev: saved.rev });
      return { status: 200, body: JSON.stringify(saved) };
    }
    const id = new URL(url, "http://table").searchParams.get("id");
    if (id === null) return { status: 200, body: JSON.stringify(characters.list(device)) };
    const found = await characters.read(id, device);
    return found.ok ? { status: 200, body: found.body } : refusal(found);
  }

  const tell: World["tell"] = (msg, to = () => true) => {
    for (const [screen, { hear }] of buses)
      if (to(screen.device) && screen.device.isLinked)
        clock.after(delay(), () => {
          if (screen.device.isLinked) for (const fn of hear) fn(msg, { local: false, remote: true });
        });
  };

  /** Runs a change of stored characters, and tells what became of them. */
  const noted = (sheets: object[], change: () => Refused | void): Refused | void => {
    const before = structuredClone(sheets) as CharacterRecord[];
    const refused = change();
    if (refused) return refused;
    for (const [i, after] of (sheets as CharacterRecord[]).entries()) {
      world.sheets.set(after.id, { ...after, _rev: (before[i]?._rev ?? 0) + 1 });
      world.onGift(before[i]!, after);
    }
  };

  const world: World = {
    chance,
    characters,
    sheets: new Map(),
    devices,
    wire: "good",
    gifts: openGifts(
      {
        ...characters,
        change: (id, edit) => characters.change(id, (data) => noted([data], () => edit(data))),
        changeBoth: (ids, edit) =>
          characters.changeBoth(ids, (one, other) => noted([one, other], () => edit(one, other))),
      },
      (msg, to) => tell(msg, ({ id }) => !to || to({ guest: { device: id, role: "player" } } as Listener)),
    ),
    onGift: () => {},
    leaving: 0.8,
    onSave: () => {},
    note: (what) => log?.push(`${((clock.now() - START) / 1000).toFixed(3)} ${what}`),
    now: clock.now,
    pass: clock.pass,
    tell,
    link(device, on) {
      if (device.isLinked === on) return;
      device.isLinked = on;
      for (const [screen, { links, back }] of buses) {
        if (screen.device !== device) continue;
        for (const fn of links) fn(on ? "up" : "lost");
        if (on) clock.after(300, () => device.isLinked && back.forEach((fn) => void fn()));
      }
    },
    open(device, rescue) {
      windows += 1;
      const number = windows;
      world.note(`${device.id}/${number} opens`);
      let isAlive = true;
      let isLeft = false;
      const held: (() => void)[] = []; // what waits for a frozen window
      const listeners = new Map<string, ((event?: object) => void)[]>();
      const listen = (type: string, fn: (event?: object) => void) =>
        listeners.set(type, [...(listeners.get(type) ?? []), fn]);
      /** Runs something in the window, unless it has gone. */
      const enter = (run: () => void) => () => {
        if (!isAlive) return;
        if (screen?.isFrozen) held.push(run);
        else run();
      };

      const send = (
        url: string,
        body: string | undefined,
        settle: (given: { status: number; body: string } | null) => void,
        isLast = false,
      ) => {
        const isSave = body !== undefined;
        const { data } = isSave ? JSON.parse(body) : {};
        if (data) world.onSave(screen, data, isLast);
        const { wire } = world;
        const isLost = !device.isLinked || (wire === "poor" && chance.is(0.1));
        const isRefused = (wire === "no saves" && isSave) || (wire === "poor" && chance.is(0.1));
        const isUnheard = wire === "poor" && chance.is(0.15);
        clock.after(delay(), async () => {
          const given = isLost
            ? null
            : isRefused
              ? { status: 503, body: '{"error":"busy"}' }
              : await answer(device.id, url, body);
          world.note(
            `  ${device.id}/${number} ${url} ${briefly(body)} -> ${given ? given.status : "lost"} ${briefly(given?.body)}${isUnheard ? " (unheard)" : ""}`,
          );
          if (!given) return settle(null);
          clock.after(delay(), () => settle(isUnheard || !device.isLinked ? null : given));
        });
      };

      const mine = {
        hear: [] as MessageHandler[],
        links: [] as ((state: LinkState) => void)[],
        back: [] as (() => void)[],
      };
      const subscribe = <Fn>(list: Fn[], fn: Fn) => {
        list.push(fn);
        return () => {};
      };
      const hidden = { hidden: false };
      const page: Record<string, unknown> = {
        bus: {
          role: "player",
          cid: "",
          send: () => {},
          on: (fn: MessageHandler) => subscribe(mine.hear, (msg, meta) => enter(() => fn(msg, meta))()),
          onLinkChange: (fn: (state: LinkState) => void) => subscribe(mine.links, (state) => enter(() => fn(state))()),
          onReconnect: (fn: () => void) => subscribe(mine.back, () => enter(fn)()),
          onBridgeError: () => () => {},
        },
        document: Object.assign(hidden, {
          addEventListener: (type: string, fn: () => void) => listen(`document ${type}`, fn),
          getElementById: () => null,
          documentElement: { dataset: {}, style: { setProperty() {} }, classList: { toggle() {} } },
        }),
        localStorage: device.storage,
        navigator: {
          onLine: true,
          webdriver: true,
          sendBeacon: (url: string, body: { text: string }) => {
            if (chance.is(0.2)) return false; // too large
            send(url, body.text, () => {}, true);
            return true;
          },
        },
        location: { hash: "", pathname: "/", search: "" },
        history: { state: null },
        fetch: (url: string, { body, signal }: { body?: string; signal?: AbortSignal } = {}) =>
          new Promise((resolve, reject) => {
            signal?.addEventListener("abort", () => reject(signal.reason));
            send(url, body, (given) =>
              enter(() => {
                if (!given) reject(new Error("no answer"));
                else
                  resolve({ ok: given.status < 300, status: given.status, json: async () => JSON.parse(given.body) });
              })(),
            );
          }),
        setTimeout: (run: () => void, ms = 0) => clock.after(ms, enter(run)),
        clearTimeout: (cancel: (() => void) | undefined) => cancel?.(),
        addEventListener: listen,
        confirm: () => chance.is(world.leaving),
        console: { ...console, warn: () => {} },
        Date: Object.assign(function SimulatedDate() {}, { now: clock.now }),
        Math: Object.assign(Object.create(Math), { random: chance }),
        HTMLElement: class {},
        getComputedStyle: () => ({ getPropertyValue: () => "" }),
        ResizeObserver: function Observer() {
          return { observe: () => {} };
        },
        Blob: class {
          text: string;
          constructor([text]: [string]) {
            this.text = text;
          }
        },
      };
      page.IDBKeyRange = { bound: () => null };
      page.indexedDB = databaseOf(world.sheets, {
        notes: device.notes,
        later: (run) => {
          // A device takes its time now and then. One window's saves are then still out when the next edit comes.
          free = Math.max(free, clock.now() + (device.screens.length < 2 && chance.is(0.2) ? 400 : 2));
          clock.after(free - clock.now(), run);
        },
        isAlive: () => isAlive,
        keepsLast: seed % 2 === 0,
        tell: (run) => clock.after(1, () => isAlive && run()), // no window freezes with the database in its hands
        trouble: ({ id, data }) => {
          world.note(`  ${device.id}/${number} stores ${briefly(JSON.stringify({ ...data, id }))}`);
          if (device.mood === "refusing") return "UnknownError";
          return device.mood === "full" && chance.is(0.5) ? "QuotaExceededError" : null;
        },
      });
      page.BroadcastChannel = function Channel() {
        const own = { screen: () => screen, isLeft: () => isLeft, hear: [] as ((event: { data: unknown }) => void)[] };
        channels.add(own);
        return {
          addEventListener: (_: string, fn: (event: { data: unknown }) => void) => own.hear.push(fn),
          postMessage: (data: unknown) => {
            for (const other of channels)
              if (other !== own && other.screen().device === device && !other.isLeft())
                clock.after(1, () => other.screen().enter(() => other.hear.forEach((fn) => void fn({ data }))));
          },
        };
      };
      page.window = page;
      page.globalThis = page;

      const screen: Screen = Object.create(openWindow(page), {
        device: { value: device },
        name: { value: `${device.id}/${number}` },
        isFrozen: { value: false, writable: true },
        heard: { value: new Map() },
        enter: { value: (run: () => void) => enter(run)() },
        happen: {
          value: (type: string, target?: "document") => {
            if (type === "visibilitychange") hidden.hidden = !hidden.hidden;
            for (const fn of listeners.get(target ? `${target} ${type}` : type) ?? []) fn();
          },
        },
        freeze: {
          value: (on: boolean) => {
            screen.isFrozen = on;
            if (on) return;
            for (const run of held.splice(0)) run();
            if (isLeft) for (const fn of listeners.get("pageshow") ?? []) fn({ persisted: true });
            isLeft = false;
          },
        },
        leave: {
          value: () => {
            screen.happen("pagehide");
            screen.freeze(true);
            isLeft = true;
          },
        },
        close: {
          value: () => {
            isAlive = false;
            buses.delete(screen);
            device.screens = device.screens.filter((one) => one !== screen);
          },
        },
      });
      screen.hooks.fileRescue = rescue;
      buses.set(screen, mine);
      device.screens.push(screen);
      clock.after(100, () => device.isLinked && mine.links.forEach((fn) => void fn("up")));
      return screen;
    },
  };
  return world;
}
