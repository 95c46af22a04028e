// The map under fingers, mouse, wheel and keys. In a viewer a press can only pan, zoom and show a pin's words.
import type { PixelPoint } from "../core/board/types";
import { clamp } from "../core/geo";
import { PIN_PIGMENTS } from "../core/palette";
import { activeShapes, type MapPin, type MapPoint, PIN_CAP, STROKE_PT_CAP, shapeAt, uid } from "./document";
import type { MapDrag, MapMount } from "./mount";
import { closePinEdit, hideTip, openPinEdit, showTip } from "./panels";
import { edit, markDirty, snapshot } from "./sync";
import { makeBar } from "./tools/bar";
import { addShape, closePoly, dropPoly, isFull, refuse } from "./tools/shapes";
import {
  brushRadius,
  clampView,
  drawStatus,
  fogEraseSegment,
  hasPicture,
  isDMView,
  rebuildFog,
  requestRender,
  toImg,
  toScr,
  visiblePins,
  zoomAt,
  zoomTo,
} from "./view";

// In CSS pixels.
const TAP = 6; // a press that stays within this is a tap, and a pin that is pulled further moves
const FINGER_SLIP = 12; // a finger's tap may slip this far
const MOUSE_SLIP = 3; // a mouse's click this far, both ways together
const PIN_REACH = 22; // a tap this near means the pin
const PIN_DOT = 14; // with the Select tool, which means the shapes beside it too
const RECT_MIN = 4; // a rectangle no larger was a slip
const WHEEL = 0.0015; // zoom for one unit of the wheel

/** What lies over the stage takes its own presses. */
const OVERLAYS = ".wm-empty, .wm-groups, .wm-pinedit";
const isInOverlay = ({ target }: Event) => target instanceof Element && target.closest(OVERLAYS) !== null;

const rounded = ([x, y]: MapPoint): MapPoint => [Math.round(x), Math.round(y)];

/** Where a pointer is on the stage. */
function localPt(m: MapMount, { clientX, clientY }: Pick<MouseEvent, "clientX" | "clientY">): PixelPoint {
  const { left, top } = m.els.stage.getBoundingClientRect();
  const by = m.enlarged();
  return { x: (clientX - left) / by, y: (clientY - top) / by };
}

/** The pin nearest to a point of the stage, the upper one of two; null when none is in reach. */
function pinAt(m: MapMount, { x, y }: PixelPoint, reach = PIN_REACH): MapPin | null {
  let best: MapPin | null = null;
  let nearest = reach + 0.001;
  for (const pin of visiblePins(m)) {
    const at = toScr(m, pin.x, pin.y);
    const away = Math.hypot(at.x - x, at.y - y);
    if (away <= nearest) [best, nearest] = [pin, away];
  }
  return best;
}

// ---------------------------------------------------------------- pressing

function onDown(m: MapMount, event: PointerEvent): void {
  if (event.button === 2 || isInOverlay(event)) return;
  if (m.editingPinId) closePinEdit(m);
  if (m.capNotice) {
    m.capNotice = "";
    drawStatus(m);
  }
  try {
    m.els.stage.setPointerCapture(event.pointerId);
  } catch {
    // The pointer has gone already; its release ends the gesture.
  }
  if (event.isPrimary) {
    m.pointers.clear(); // one whose release was never told
    m.pinch = null;
  }
  m.pointers.set(event.pointerId, { x: event.clientX, y: event.clientY });
  hideTip(m);
  if (m.pointers.size === 2) startPinch(m);
  if (m.pointers.size > 1 || m.pinch) return;
  m.cursor = localPt(m, event);
  m.drag = begin(m, event, m.cursor);
  requestRender(m);
}

/** The gesture that a press on the stage begins; a corner of a polygon is set at once. */
function begin(m: MapMount, event: PointerEvent, { x, y }: PixelPoint): MapDrag | null {
  const tool = isDMView(m) && event.button !== 1 ? m.tool : "pan";
  if (tool === "pan") {
    const { ox: ox0, oy: oy0 } = m.view;
    return { kind: "pan", x, y, ox0, oy0, moved: false, touch: event.pointerType === "touch" };
  }
  if (!hasPicture(m)) return null;
  const at = toImg(m, x, y);
  if (tool === "brush") {
    const shape = { id: uid("r"), t: "brush" as const, r: brushRadius(m), pts: [rounded(at)] };
    if (!m.hideMode) fogEraseSegment(m, at, at, shape.r);
    return { kind: "brush", shape };
  }
  if (tool === "rect") return { kind: "rect", a: at, b: at };
  if (tool === "select") return { kind: "tap-select", x, y };
  if (tool === "pin") return { kind: "tap-pin", x, y, pinId: pinAt(m, { x, y })?.id ?? null, moved: false };
  const corners = m.polyPts ?? [];
  if (corners.length < STROKE_PT_CAP) {
    m.polyPts = [...corners, rounded(at)];
    m.cornerBy = event.pointerId;
  }
  return null;
}

/** Two fingers zoom and pan. What the first one had begun is taken back, but for a pin, which stays where it lies. */
function startPinch(m: MapMount): void {
  const { drag } = m;
  m.drag = null;
  if (drag?.kind === "brush") rebuildFog(m);
  if (drag?.kind === "tap-pin" && drag.moved) markDirty(m);
  if (m.polyPts && m.cornerBy !== null && m.pointers.has(m.cornerBy)) {
    const corners = m.polyPts.slice(0, -1);
    m.polyPts = corners.length ? corners : null;
  }
  const { middle, apart } = fingers(m);
  m.pinch = { d: apart, s: m.view.s, at: toImg(m, middle.x, middle.y) };
  requestRender(m);
}

/** The point between the first two pointers on the stage, and how far they are apart. */
function fingers(m: MapMount): { middle: PixelPoint; apart: number } {
  const [a, b] = [...m.pointers.values()];
  if (!a || !b) return { middle: { x: 0, y: 0 }, apart: 1 };
  const middle = localPt(m, { clientX: (a.x + b.x) / 2, clientY: (a.y + b.y) / 2 });
  return { middle, apart: Math.hypot(a.x - b.x, a.y - b.y) || 1 };
}

// ---------------------------------------------------------------- moving

function onMove(m: MapMount, event: PointerEvent): void {
  if (m.pointers.has(event.pointerId)) m.pointers.set(event.pointerId, { x: event.clientX, y: event.clientY });
  m.cursor = localPt(m, event);
  const { pinch, drag, cursor } = m;
  if (pinch) {
    if (m.pointers.size < 2) return;
    const { middle, apart } = fingers(m);
    zoomTo(m, (pinch.s * apart) / pinch.d, pinch.at, middle.x, middle.y);
  } else if (drag) moveDrag(m, drag, cursor);
  else if (m.tool !== "brush" && !m.polyPts) return; // nothing follows the pointer
  requestRender(m);
}

function moveDrag(m: MapMount, drag: MapDrag, { x, y }: PixelPoint): void {
  const at = toImg(m, x, y);
  if (drag.kind === "pan") {
    const [dx, dy] = [x - drag.x, y - drag.y];
    drag.moved ||= drag.touch ? Math.hypot(dx, dy) > FINGER_SLIP : Math.abs(dx) + Math.abs(dy) > MOUSE_SLIP;
    m.view.ox = drag.ox0 + dx;
    m.view.oy = drag.oy0 + dy;
    clampView(m);
  } else if (drag.kind === "brush") {
    const { r, pts } = drag.shape;
    const last = pts.at(-1)!;
    const isFar = Math.hypot(at[0] - last[0], at[1] - last[1]) >= r / 3;
    if (!isFar || pts.length >= STROKE_PT_CAP) return;
    if (!m.hideMode) fogEraseSegment(m, last, at, r);
    drag.shape = { ...drag.shape, pts: [...pts, rounded(at)] };
  } else if (drag.kind === "rect") {
    drag.b = at;
  } else if (drag.kind === "tap-pin" && drag.pinId) {
    if (!drag.moved && Math.hypot(x - drag.x, y - drag.y) < TAP) return;
    if (!drag.moved) snapshot(m);
    drag.moved = true;
    const [px, py] = rounded([clamp(at[0], 0, m.state.w), clamp(at[1], 0, m.state.h)]);
    // By its id: a merge may have put another list in place.
    m.state.pins = m.state.pins.map((pin) => (pin.id === drag.pinId ? { ...pin, x: px, y: py } : pin));
  }
}

// ---------------------------------------------------------------- letting go

function onUp(m: MapMount, event: PointerEvent): void {
  m.pointers.delete(event.pointerId);
  if (m.cornerBy === event.pointerId) m.cornerBy = null;
  if (m.pinch) {
    if (m.pointers.size < 2) m.pinch = null;
    requestRender(m); // sharp again
    return;
  }
  const { drag } = m;
  m.drag = null;
  if (!drag) return;
  const p = localPt(m, event);
  const isTap = "x" in drag && Math.hypot(p.x - drag.x, p.y - drag.y) < TAP;
  if (drag.kind === "pan") {
    const pin = drag.moved ? null : pinAt(m, p);
    if (pin) showTip(m, pin);
  } else if (drag.kind === "brush") endStroke(m, drag);
  else if (drag.kind === "rect") endRect(m, drag);
  else if (drag.kind === "tap-pin" && drag.moved) markDirty(m);
  else if (isTap && drag.kind === "tap-pin") pickPin(m, p);
  else if (isTap) pickShape(m, p);
  requestRender(m);
}

/** The fog shows a stroke that lifts it already. */
function endStroke(m: MapMount, { shape }: MapDrag & { kind: "brush" }): void {
  if (m.hideMode) addShape(m, shape);
  else if (isFull(m)) {
    refuse(m);
    rebuildFog(m);
  } else edit(m, { reveals: [...m.state.reveals, shape] });
}

function endRect(m: MapMount, { a, b }: MapDrag & { kind: "rect" }): void {
  const [x, y] = rounded([Math.min(a[0], b[0]), Math.min(a[1], b[1])]);
  const [w, h] = rounded([Math.abs(a[0] - b[0]), Math.abs(a[1] - b[1])]);
  if (Math.min(w, h) * m.view.s > RECT_MIN) addShape(m, { id: uid("r"), t: "rect", x, y, w, h });
}

/** Opens the pin's form, or selects the shape there; one that was selected is let go. */
function pickShape(m: MapMount, p: PixelPoint): void {
  const pin = pinAt(m, p, PIN_DOT);
  if (pin) {
    openPinEdit(m, pin);
    return;
  }
  const shape = shapeAt(activeShapes(m.state), ...toImg(m, p.x, p.y), TAP / m.view.s);
  if (!shape) return;
  if (!m.selection.delete(shape.id)) m.selection.add(shape.id);
  m.ui.groups();
}

/** Opens the form of the pin there, or of a new one. */
function pickPin(m: MapMount, p: PixelPoint): void {
  const pin = pinAt(m, p) ?? placePin(m, toImg(m, p.x, p.y));
  if (pin) openPinEdit(m, pin);
}

/** Puts a pin without a name on the map; null when there is no room for one. */
function placePin(m: MapMount, at: MapPoint): MapPin | null {
  if (m.state.pins.length >= PIN_CAP) return null;
  const [x, y] = rounded(at);
  const pin: MapPin = { id: uid("p"), x, y, name: "", note: "", pnote: "", color: PIN_PIGMENTS[0], revealed: false };
  m.state.pins = [...m.state.pins, pin];
  m.blankPinId = pin.id;
  return pin;
}

// ---------------------------------------------------------------- wheel and keys

function onWheel(m: MapMount, event: WheelEvent): void {
  if (isInOverlay(event)) return;
  event.preventDefault();
  if (!m.img) return;
  const { x, y } = localPt(m, event);
  zoomAt(m, x, y, Math.exp(-event.deltaY * WHEEL));
  hideTip(m);
  requestRender(m);
}

function onKey(m: MapMount, { key }: KeyboardEvent): void {
  const { root } = m.els;
  if (!root.getClientRects().length && !root.classList.contains("on")) return; // another room shows
  if (key === "Escape") {
    dropPoly(m);
    if (m.editingPinId) closePinEdit(m);
    hideTip(m);
  } else if (key === "Enter" && m.tool === "poly" && m.polyPts) closePoly(m);
}

/** Gives the map to its users, and the DM's editor its bar of tools. Answers the function that ends it. */
export function wireTools(m: MapMount): () => void {
  const { stage } = m.els;
  const stop = new AbortController();
  const { signal } = stop;
  stage.addEventListener("pointerdown", (event) => onDown(m, event), { signal });
  stage.addEventListener("pointermove", (event) => onMove(m, event), { signal });
  for (const end of ["pointerup", "pointercancel"] as const)
    stage.addEventListener(end, (event) => onUp(m, event), { signal });
  const onLeave = () => {
    m.cursor = null;
    if (m.tool === "brush" || m.polyPts) requestRender(m);
  };
  stage.addEventListener("pointerleave", onLeave, { signal });
  stage.addEventListener("wheel", (event) => onWheel(m, event), { signal, passive: false });
  stage.addEventListener("contextmenu", (event) => isInOverlay(event) || event.preventDefault(), { signal });
  if (!m.isDM) return () => stop.abort();

  makeBar(m);
  // A press on the map leaves the name of a group that is being typed in peace.
  stage.addEventListener("mousedown", (event) => isInOverlay(event) || event.preventDefault(), { signal });
  const onDouble = (event: MouseEvent) => {
    if (isInOverlay(event)) return;
    event.preventDefault();
    if (m.tool === "poly" && m.polyPts) closePoly(m);
  };
  stage.addEventListener("dblclick", onDouble, { signal });
  document.addEventListener("keydown", (event) => onKey(m, event), { signal });
  return () => stop.abort();
}
