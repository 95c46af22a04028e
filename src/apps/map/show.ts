// The table view: one map on the whole screen, an inch a square.
import type { Outcome } from "../../core/outcome";
import { toast } from "../shared/shell";
import { current } from "./calib";
import { cover } from "./cover";
import { type HeldPicture, loadPicture } from "./picture";
import { savePrefsNow } from "./prefs";
import { readout } from "./scale";
import { ownScreen } from "./screen";
import { type RailButton, showElements } from "./show/elements";
import { handle } from "./show/hands";
import { makeLightning } from "./show/lightning";
import { makeLock } from "./show/lock";
import { makeRail } from "./show/rail";
import { showLayers } from "./showdraw";
import { fit, type PanelName, type ShowOptions, type ShowState, type ShowView, trueScale } from "./showgeo";
import { measureState } from "./showmeasure";
import { closePanel, pressRail, togglePanel } from "./showpanels";
import { map, scene } from "./store";
import type { MapRecord, SceneStep } from "./types";

/** Locked, Back takes an entry of the page's history each time, and must never come to the last one. */
const STEPS_LOCKED = 30;

/** The open view; there is at most one. */
let open: ShowView | null = null;

/** Counts the requests: whoever is overtaken by a later one, or by the lock, opens nothing. */
let asked = 0;

/** Opens a map in place of the one that shows. On a failure nothing changes. */
export async function openShow(rec: MapRecord, opts: ShowOptions = {}): Promise<Outcome> {
  asked += 1;
  const mine = asked;
  const held = await loadPicture(rec);
  if (mine !== asked) {
    if (held.ok) held.done();
    return { ok: true };
  }
  if (!held.ok) return held;
  open?.exit(true);
  open = build(rec, held, opts);
  return { ok: true };
}

/** Back: closes a panel, leaves the view, or says that it is locked. False when no map shows. */
export function back(): boolean {
  if (!open) return false;
  if (open.s.locked) toast("The map is locked. Hold the lock in the corner for one second to unlock.");
  else if (open.s.panel) closePanel(open);
  else open.exit();
  return true;
}

/** How many such steps there are now; 0 when no map shows. A locked map has 30: each takes one entry of the page's history. */
export function steps(): number {
  if (!open) return 0;
  if (open.s.locked) return STEPS_LOCKED;
  return open.s.panel ? 2 : 1;
}

// ---------------------------------------------------------------- scenes

/** The next map of a scene in that direction that is still in the library. */
function neighbour(at: SceneStep | null | undefined, by: -1 | 1): { rec: MapRecord; scene: SceneStep } | null {
  const items = (at && scene(at.id)?.items) ?? [];
  for (let index = at ? at.index + by : -1; index >= 0 && index < items.length; index += by) {
    const rec = map(items[index]!);
    if (at && rec) return { rec, scene: { id: at.id, index } };
  }
  return null;
}

async function step(v: ShowView, by: -1 | 1): Promise<void> {
  const next = neighbour(v.opts.scene, by);
  if (!next) return v.say(by < 0 ? "This is the first map of the scene." : "This is the last map of the scene.");
  const atKeyboard = v.root.querySelector(":focus-visible")?.id;
  const { error } = await openShow(next.rec, { ...v.opts, scene: next.scene });
  if (error) toast(error, { kind: "warn" });
  else if (atKeyboard) document.getElementById(atKeyboard)?.focus({ preventScroll: true });
}

// ---------------------------------------------------------------- a view

function firstState(rec: MapRecord, pic: HeldPicture["pic"]): ShowState {
  return {
    ...measureState(rec.id),
    ...{ rec, pic, calib: current(), W: 0, H: 0, z: 1, tx: 0, ty: 0, cell: 100, offX: 0, offY: 0 },
    ...{ aligned: false, locked: false, moving: false, panel: null, tint: rec.tint, flash: 0 },
  };
}

/** The buttons of the rail, in order. Those of a scene come only with one. */
function railButtons(v: () => ShowView, opts: ShowOptions, lock: () => void): RailButton[] {
  const { scene } = opts;
  const scaled = (to: (s: ShowState) => void) => () => {
    const { s, layers, say } = v();
    to(s);
    layers.redraw();
    say(readout(s.z, s.calib.calibrated));
  };
  const walk = (id: string, label: string, short: string, icon: string, by: -1 | 1) => {
    const onTap = () => void step(v(), by);
    return { id, label, short, icon, onTap, isOff: !neighbour(scene, by) };
  };
  const panel = (id: string, label: string, icon: string, name: PanelName) => {
    return { id, label, icon, onTap: () => togglePanel(v(), name) };
  };
  return [
    { id: "mpExit", label: "Exit", icon: "exit", onTap: () => v().exit() },
    ...(scene
      ? [walk("mpPrev", "Previous map", "Prev", "prev", -1), walk("mpNext", "Next map", "Next", "next", 1)]
      : []),
    { id: "mpLock", label: "Lock", icon: "claim", onTap: lock },
    panel("mpGridBtn", "Grid", "board", "grid"),
    panel("mpLightBtn", "Light", "light", "light"),
    panel("mpMeasureBtn", "Measure", "measure", "measure"),
    { id: "mpTrue", label: "True scale", short: "1:1", icon: "truescale", onTap: scaled(trueScale) },
    { id: "mpFit", label: "Fit", icon: "fit", onTap: scaled(fit) },
  ];
}

/** Puts a view onto the page and brings it to life. */
function build(rec: MapRecord, held: HeldPicture, opts: ShowOptions): ShowView {
  const s = firstState(rec, held.pic);
  const close = () => {
    asked += 1; // a map that is still on its way stays away
    closePanel(v);
    lock.close();
  };
  const root = showElements(
    rec.name,
    railButtons(() => v, opts, close),
  );
  const find = (id: string) => root.querySelector<HTMLElement>(`#${id}`)!;
  const uncover = cover(root);

  const layers = showLayers({ s, root });
  const said = find("mpSay");
  const say = (text: string) => {
    said.textContent = text;
  };
  const ended = new AbortController();
  const exit = (silent = false) => {
    if (ended.signal.aborted) return;
    ended.abort();
    open = null;
    asked += 1;
    for (const part of [lightning, lock, rail, layers]) part.stop();
    savePrefsNow();
    uncover();
    held.done();
    if (silent) return;
    ownScreen();
    opts.onExit?.();
  };
  const v: ShowView = {
    ...{ s, opts, root, layers, say, exit },
    showRail: () => rail.show(),
    lightning: () => lightning.strike(),
  };
  const rail = makeRail(v);
  const lightning = makeLightning(v);
  const lock = makeLock(v, () => {
    find("mpLock").setAttribute("aria-pressed", `${s.locked}`);
    find("mpEdge").hidden = s.locked;
    if (s.locked) return rail.hide();
    rail.show();
    find("mpLock").focus({ preventScroll: true });
  });

  layers.applyImage();
  layers.resize();
  pressRail(v);
  handle(v, rail, ended.signal);
  rail.show();
  root.focus({ preventScroll: true });
  const shown = s.aligned
    ? `Showing ${rec.name}. ${readout(1, s.calib.calibrated)}.`
    : "This map's own grid is not aligned yet. Grid, then Align, makes its squares one inch.";
  // Once the place for it is known to a screen reader, and unless a quick tap had its answer there before.
  setTimeout(() => said.textContent || say(shown));
  return v;
}
