// Two DMs work on one world map while two players look on, over a network that loses, delays and turns over what it carries.
// When all is quiet again, the table has every stroke, pin and group that nobody deleted, and all see the same map.
import { expect, test } from "vitest";
import type { BusMessage, MessageHandler } from "../../src/core/bus/types";
import { activeShapes, type MapPin, type RevealShape, type WorldMapState } from "../../src/worldmap/document";
import type { MapMount } from "../../src/worldmap/mount";
import { bundle, NO_DISK } from "./bundle";
import { type Chance, chanceOf, makeClock } from "./time";

const SIZE = { w: 5000, h: 3000 };
const GLOBALS = [
  ...["globalThis", "window", "document", "fetch", "setTimeout", "clearTimeout", "requestAnimationFrame"],
  ...["Date", "console", "getComputedStyle"],
];
const openModules = await bundle<typeof import("./mapwindow")>("tests/simulation/mapwindow.ts", GLOBALS, {
  "worldmap/view/fog": `
    export const setupFog = function* (m) { m.lifted = { addEventListener() {} }; return true; };
    export const rebuildFog = () => {}, fogEraseSegment = rebuildFog, clipTo = rebuildFog;
    export const surface = () => null, makeFogTexture = surface, outlineOf = surface;
    export const CANVAS_AREA = 0;`,
  "worldmap/view/picture": `
    export const readPicture = async () => ({ src: {}, w: ${SIZE.w}, h: ${SIZE.h} });
    export const buildMips = function* () {};
    export const pickMip = () => undefined;
    export const dropPicture = (m) => Object.assign(m, { img: null, imgPath: "", loading: null, mips: [] });`,
});
const { openWorldMap } = (
  await bundle<typeof import("../../server/worldmap")>("server/worldmap.ts", [], { "node:fs/promises": NO_DISK })
)({});

type Item = RevealShape | MapPin | WorldMapState["groups"][number];
type Window = ReturnType<Awaited<ReturnType<typeof makeTable>>["open"]>;

let made = 0;
const newId = (prefix: "r" | "p" | "g") => `${prefix}${made++}`;

/** A record in words, whatever the order of its fields. A group that was deleted lets its shapes go. */
const wordsOf = ({ g: _, ...item }: Item & { g?: string }) => JSON.stringify(item, Object.keys(item).sort());

const itemsOf = ({ reveals, pins, groups }: WorldMapState) =>
  new Map<string, Item>([...reveals, ...pins, ...groups].map((item) => [item.id, item]));

/** What a player may know of a map. */
const shownOf = (state: WorldMapState) => ({
  shapes: activeShapes(state).map(({ id }) => id),
  pins: state.pins.filter(({ revealed }) => revealed).map(({ id, x, name }) => [id, x, name]),
});

const listen = <Fn>(list: Fn[], fn: Fn) => {
  list.push(fn);
  return () => {};
};

async function makeTable(chance: Chance, note: (what: string) => void) {
  const clock = makeClock();
  const stored = await openWorldMap("", clock.now);
  await stored.save({ v: 1, image: "worldmap/isles.jpg", ...SIZE });
  const buses = new Set<{ isLinked: boolean; hear: MessageHandler[]; back: (() => void)[] }>();
  const table = { ...clock, stored, wire: "poor" as "poor" | "good", told: [] as WorldMapState[], open };
  const delay = () => (table.wire === "poor" && chance.is(0.05) ? chance.below(20_000) : 5 + chance.below(300));

  async function answer(isDM: boolean, body: string | undefined) {
    const { rev = "", body: text = "" } = (body === undefined && stored.read(!isDM)) || {};
    if (body === undefined) return { status: 200, text, rev };
    const saved = await stored.save(JSON.parse(body));
    if (saved === null) return { status: 409, text: '{"error":"stale"}', rev: "" };
    const msg: BusMessage = { t: "worldmap:updated", rev: Number(saved) };
    for (const bus of buses)
      clock.after(delay(), () => bus.isLinked && bus.hear.forEach((fn) => void fn(msg, { local: false })));
    return { status: 200, text: JSON.stringify({ rev: saved }), rev: "" };
  }

  function open(name: string, isDM: boolean) {
    const bus = { isLinked: true, hear: [] as MessageHandler[], back: [] as (() => void)[] };
    buses.add(bus);
    const listeners = new Map<string, Set<() => void>>();
    const addEventListener = (type: string, fn: () => void, { signal }: { signal?: AbortSignal } = {}) => {
      const all = listeners.get(type) ?? new Set();
      listeners.set(type, all.add(fn));
      signal?.addEventListener("abort", () => all.delete(fn));
    };
    const document = { hidden: false, activeElement: null, addEventListener };
    const page: Record<string, unknown> = {
      document,
      addEventListener,
      fetch: (_: string, { body }: { body?: string } = {}) =>
        new Promise((resolve, reject) => {
          const { wire } = table;
          const fate = wire === "good" || !bus.isLinked ? 1 : chance();
          const isLost = !bus.isLinked || fate < 0.1;
          clock.after(delay(), async () => {
            const given = isLost ? null : fate < 0.2 ? { status: 503, text: "{}", rev: "" } : await answer(isDM, body);
            note(`  ${name} ${body === undefined ? "reads" : "saves"}: ${given ? given.status : "lost"} ${fate < 0.3}`);
            if (given && !isDM && given.status === 200) table.told.push(JSON.parse(given.text));
            clock.after(delay(), () => {
              if (!given || fate < 0.3 || !bus.isLinked) return reject(new Error("no answer"));
              const { status, text, rev } = given;
              const headers = { get: () => rev };
              resolve({ ok: status < 300, status, headers, json: async () => JSON.parse(text) });
            });
          });
        }),
      setTimeout: (run: () => void, ms = 0) => clock.after(ms, run),
      clearTimeout: (cancel: (() => void) | undefined) => cancel?.(),
      requestAnimationFrame: () => 1,
      Date: Object.assign(function SimulatedDate() {}, { now: clock.now }),
      console: { ...console, warn: () => {} },
      getComputedStyle: () => ({ getPropertyValue: () => "" }),
    };
    page.window = page;
    page.globalThis = page;

    const modules = openModules(page);
    const classList = { add() {}, remove() {}, toggle() {} };
    const element = { classList, replaceChildren() {}, clientWidth: 800, clientHeight: 600 } as unknown as HTMLElement;
    const canvas = element as HTMLCanvasElement;
    const els = { root: element, stage: element, canvas, empty: element, card: element, tip: element };
    const m: MapMount = modules.newMount({
      isDM,
      src: "/api/worldmap",
      bus: {
        on: (fn) => listen(bus.hear, fn),
        onReconnect: (fn) => listen(bus.back, fn),
      },
      els: { ...els, bar: null, status: null, pinEdit: null, groups: null },
    });
    m.ui.document = () => modules.showDocument(m);
    if (!isDM) Object.assign(page, { document: { ...document, createElement: () => ({}) } });
    const end = modules.followTable(m);
    void modules.loadState(m);
    return {
      ...modules,
      name,
      m,
      link: (on: boolean) => {
        if (on && !bus.isLinked) for (const fn of bus.back) clock.after(300, fn);
        bus.isLinked = on;
      },
      hide: (on: boolean) => {
        document.hidden = on;
        for (const fn of listeners.get("visibilitychange") ?? []) fn();
      },
      destroy: () => {
        m.destroyed = true;
        end();
      },
    };
  }
  return table;
}

/** One thing that a DM does. Answers what is left to do when the hand comes off the map. */
function work(chance: Chance, dm: Window): (() => void) | null {
  const { m } = dm;
  const { reveals, pins, groups } = m.state;
  const at = () => chance.below(SIZE.h);
  const kind = chance.below(12);
  const pin = chance.of(pins);
  if (kind < 4) {
    m.hideMode = chance.is(0.3);
    dm.addShape(m, { id: newId("r"), t: "brush", r: 50, pts: [[at(), at()]] });
  } else if (kind < 6) {
    const fresh = { id: newId("p"), x: at(), y: at(), name: dm.name, note: "secret", pnote: "", color: "#e05548" };
    dm.edit(m, { pins: [...pins, { ...fresh, revealed: chance.is(0.5) }] });
  } else if (kind === 6 && reveals.length) {
    const id = newId("g");
    const shape = chance.of(reveals);
    const grouped = reveals.map((one) => (one === shape ? { ...one, g: id } : one));
    dm.edit(m, { groups: [...groups, { id, name: dm.name, on: chance.is(0.5) }], reveals: grouped });
  } else if (kind === 7 && pin) dm.edit(m, { pins: pins.filter((one) => one !== pin) });
  else if (kind === 8) dm.undo(m);
  else if (kind === 9 && pin) {
    // A pin is pulled for a while, whatever comes in meanwhile.
    dm.snapshot(m);
    m.drag = { kind: "tap-pin", x: 0, y: 0, pinId: pin.id, moved: true };
    return () => {
      const x = at();
      m.state.pins = m.state.pins.map((one) => (one.id === pin.id ? { ...one, x } : one));
      m.drag = null;
      dm.markDirty(m);
    };
  } else if (kind === 10) {
    // A new pin whose form is closed without a word.
    const blank = { id: newId("p"), x: 1, y: 1, name: "", note: "", pnote: "", color: "#e05548", revealed: false };
    m.state.pins = [...pins, blank];
    m.blankPinId = blank.id;
    m.editingPinId = blank.id;
    return () => dm.closePinEdit(m);
  }
  return null;
}

async function play(seed: number, log?: string[]): Promise<string[]> {
  const chance = chanceOf(seed);
  const wrong: string[] = [];
  const note = (what: string) => log?.push(what);
  const table = await makeTable(chance, note);
  let dms = [table.open("Ana", true), table.open("Ben", true)];
  const players = [table.open("Cy", false), table.open("Di", false)];
  const windows = [...dms, ...players]; // also those that a DM has left: their last edits are still out
  const touched = new Map<string, Map<string, string | null>>(); // by id: each DM's last word on it, null for deleted

  /** Does something as a DM and notes what it came to. */
  const as = (dm: Window, run: () => void, isUndo = false) => {
    const before = itemsOf(dm.m.state);
    run();
    const after = itemsOf(dm.m.state);
    for (const id of new Set([...before.keys(), ...after.keys()])) {
      const [was, is] = [before.get(id), after.get(id)];
      if (was === is || JSON.stringify(was) === JSON.stringify(is)) continue;
      const words = touched.get(id) ?? new Map<string, string | null>();
      if (isUndo && !words.has(dm.name)) wrong.push(`${dm.name} undoes another's ${id}`);
      touched.set(id, words.set(dm.name, is ? wordsOf(is) : null));
      note(`${dm.name}${isUndo ? " undoes" : ""} ${id} ${is ? JSON.stringify(is).slice(0, 120) : "deleted"}`);
    }
  };

  await table.pass(5000);
  for (let step = 0; step < 60; step++) {
    const at = chance.below(2);
    const dm = dms[at]!;
    const someone = chance.of([...dms, ...players]);
    if (dm.m.baseDoc && dm.hasPicture(dm.m)) {
      let ends: (() => void) | null = null;
      const { length } = dm.m.undoStack;
      as(dm, () => (ends = work(chance, dm)), false);
      if (dm.m.undoStack.length < length) note("  (one step back)");
      if (ends) {
        await table.pass(chance.below(6000));
        as(dm, ends);
      }
    }
    if (chance.is(0.1)) someone.link(false);
    if (chance.is(0.3)) for (const one of windows) one.link(true);
    if (chance.is(0.1)) {
      someone.hide(true);
      await table.pass(chance.below(3000));
      someone.hide(false);
    }
    if (chance.is(0.04)) {
      dm.destroy();
      const next = table.open(`${dm.name}'`, true);
      windows.push(next);
      dms = dms.with(at, next);
    }
    await table.pass(chance.of([0, 50, 400, 900, 3000, 12_000]));
  }

  table.wire = "good";
  for (const one of windows) one.link(true);
  await table.pass(120_000);
  // A DM hears of what was missed with the next save.
  for (const dm of dms) {
    as(dm, () => dm.addShape(dm.m, { id: newId("r"), t: "rect", x: 0, y: 0, w: 1, h: 1 }));
    await table.pass(60_000);
  }

  const final = JSON.parse(table.stored.read(false)!.body) as WorldMapState;
  const there = itemsOf(final);
  for (const dm of dms) {
    if (dm.m.unsaved) wrong.push(`${dm.name} has something unsaved`);
    if (JSON.stringify([...itemsOf(dm.m.state).keys()]) !== JSON.stringify([...there.keys()]))
      wrong.push(`${dm.name} sees another map than the table has`);
  }
  for (const { name, m } of players)
    if (JSON.stringify(shownOf(m.state)) !== JSON.stringify(shownOf(final))) wrong.push(`${name} sees an old map`);
  for (const [id, words] of touched) {
    const said = [...words.values()];
    const is = there.get(id);
    if (!is && !said.includes(null)) wrong.push(`${id} is lost`);
    const kept = is ? wordsOf(is) : null;
    if (said.length === 1 && kept !== said[0]) wrong.push(`${id} is ${kept} and not ${said[0]}`);
  }
  if (final.pins.some(({ name }) => !name)) wrong.push("a pin without a name stays");
  for (const seen of table.told) {
    const hasSecrets = seen.groups.length || seen.pins.some(({ revealed, note }) => !revealed || note);
    if (hasSecrets || seen.reveals.some(({ g }) => g)) wrong.push("a player was sent what is hidden");
  }
  return wrong;
}

// SEED=n runs that one alone, and tells its story if it went wrong.
const only = Number(process.env.SEED);
const seeds = only ? [only] : Array.from({ length: 100 }, (_, i) => i + 1);

test.each(seeds)(
  "no stroke, pin or group of two DMs is lost, and players see what is theirs: seed %i",
  async (seed) => {
    const log: string[] | undefined = only ? [] : undefined;
    const wrong = await play(seed, log);
    if (wrong.length && log) console.log(log.join("\n"));
    expect(wrong).toEqual([]);
  },
);
