// The table display's entry: draws the board for everyone at the table and follows the bus. Nothing imports it.
// Its page must hold, bottom first: the videos `vid` and `vid2`; the canvases `map`, `amb`, `lights`, `fog`, `grid`, `fxa`
// and `fx`; `toast`, `calReadout` and `hint`; and, for the recording badge, `ccRecBadge`.
import type { BoardState } from "../../core/board/types";
import { createBus } from "../../core/bus/bus";
import { sessionFlushNow, sessionSection, sessionSetCid } from "../../core/bus/session";
import { isStranger } from "../../core/bus/stranger";
import type { Bus } from "../../core/bus/types";
import { h } from "../../core/elements";
import { fitHandout } from "../../core/handout";
import type { AimOverlay } from "../../table/aim";
import * as ambiance from "../../table/ambiance";
import { createFxLayer, type FxLayer } from "../../table/effects";
import * as lights from "../../table/lights";
import { createMapLayer, type MapLayer } from "../../table/maplayer";
import { createPerfMon, type PerfStats } from "../../table/perf";
import { createAuthority } from "./authority";
import type { Display, LayerId } from "./display";
import { followLosses, frame, renderFrame, resize } from "./frames";
import { hear, remindOfCalib, showMap } from "./messages";
import { applyOutputFilter, requestWake, sayWhenCutOff, toast, updateCalReadout, wake, wireControls } from "./output";

/** A hold on the window for the console and for tests in a browser. */
export interface TableHandle {
  readonly state: BoardState; // the board
  readonly calib: boolean; // calibration is on
  readonly aim: AimOverlay | null; // what is drawn over the tokens
  readonly wake: {
    held: boolean; // the screen is kept on
    requests: number; // times it was asked for
    warned: boolean; // it could not be had
  };
  toast: (text: string) => void; // shows a line
  bus: Bus; // this window's
  frameOnce: () => void; // paints one frame now
  perfStats: () => PerfStats; // what the frames cost
  mods: {
    // to ask what moves
    ambiance: typeof import("../../table/ambiance");
    lights: typeof import("../../table/lights");
    fx: FxLayer;
    map: MapLayer;
  };
}

declare global {
  /** Set when the window has started. */
  var __jw: TableHandle | undefined;
}

/** Where every device keeps its copy of the board. */
const LSKEY = "kestrelon_v1";

/** On the address of whoever came with a key. */
const ARRIVAL_MARK = "#jw-joined";

const CALIB_BEAT_MS = 3000;

/** An element that the page must hold. */
function part<Kind extends HTMLElement>(id: string, kind: new () => Kind): Kind {
  const el = document.getElementById(id);
  if (el instanceof kind) return el;
  throw new Error(`the table's page has no "${id}"`);
}

function contextOf(id: LayerId): CanvasRenderingContext2D {
  const ctx = part(id, HTMLCanvasElement).getContext("2d");
  if (!ctx) throw new Error("this device cannot draw");
  return ctx;
}

/** Says what to do on a screen that has nothing to show, and never ends: nothing else starts there. */
function showWay(): Promise<never> {
  part("hint", HTMLElement).hidden = true;
  const box = h("div", { class: "ho-box" }, [
    h("h1", { class: "ho-title" }, ["This screen shows the table's board"]),
    h("p", { class: "ho-text" }, ["Open it with the address that Kestrelon prints for this screen when it starts."]),
  ]);
  document.body.append(h("main", { class: "ho-table" }, [box]));
  return new Promise(() => {});
}

const section = sessionSection("board", LSKEY);
const isNew = section.local() === null && location.hash !== ARRIVAL_MARK;
if (isNew && (await isStranger())) await showWay();

const bus = createBus("table");
const authority = createAuthority({
  bus,
  section,
  view: () => ({ w: d.cssW, h: d.cssH }),
  onAdopt: () => {
    d.changes++;
    showMap(d);
    Object.assign(d, { gridDirty: true, ambDirty: true, lightsDirty: true, fxDirty: true });
    applyOutputFilter(d);
    updateCalReadout(d);
  },
});

const d: Display = {
  state: authority.board,
  changes: 0,
  bus,
  announceView: authority.announceView,
  ctx: {
    map: contextOf("map"),
    amb: contextOf("amb"),
    lights: contextOf("lights"),
    fog: contextOf("fog"),
    grid: contextOf("grid"),
    fxa: contextOf("fxa"),
    fx: contextOf("fx"),
  },
  calib: false,
  aim: null,
  cssW: 0,
  cssH: 0,
  dpr: 1,
  mapDirty: true,
  gridDirty: true,
  ambDirty: true,
  lightsDirty: true,
  fxDirty: true,
  ambiance: ambiance.createAmbiance(),
  fx: createFxLayer(),
  map: createMapLayer({
    video: part("vid", HTMLVideoElement),
    video2: part("vid2", HTMLVideoElement),
    onDirty: () => {
      d.mapDirty = true;
    },
  }),
  perf: createPerfMon("table"),
};

async function mountBadge(): Promise<void> {
  const slot = document.getElementById("ccRecBadge");
  try {
    const { mount } = await import("./recbadge");
    if (slot) mount(slot, bus);
  } catch (failure) {
    console.warn("[table] recording badge unavailable", failure);
  }
}

function wirePage(): void {
  let isSizing = false;
  addEventListener("resize", () => {
    const card = document.querySelector(".ho-table");
    if (card) fitHandout(card);
    if (isSizing) return;
    isSizing = true;
    requestAnimationFrame(() => {
      isSizing = false;
      resize(d);
    });
  });
  addEventListener("jw:mini-image", () => {
    d.fxDirty = true;
  });
  addEventListener("pagehide", () => {
    authority.flush();
    sessionFlushNow();
  });
  setInterval(() => remindOfCalib(d), CALIB_BEAT_MS);
}

showMap(d);
void mountBadge();
bus.on((msg, meta) => hear(d, authority, msg, meta));
sessionSetCid(bus.cid);
resize(d);
followLosses(d);
applyOutputFilter(d);
wireControls(d);
wirePage();
void requestWake();
sayWhenCutOff(bus);
authority.start();
requestAnimationFrame((time) => frame(d, time));

globalThis.__jw = {
  get state() {
    return d.state;
  },
  get calib() {
    return d.calib;
  },
  get aim() {
    return d.aim;
  },
  wake,
  toast,
  bus,
  frameOnce: () => renderFrame(d, performance.now()),
  perfStats: d.perf.stats,
  mods: { ambiance, lights, fx: d.fx, map: d.map },
};
