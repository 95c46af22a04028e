// What fingers, mouse and wheel do on the board.
import type { GridPoint, Mini, PixelPoint } from "../../../core/board/types";
import { clamp, miniSnapG, pxToGrid } from "../../../core/geo";
import { findById } from "../../../core/read";
import { board, bus, onBoard } from "../app/app";
import { getArmedSummon } from "../app/hooks";
import { toast } from "../app/sheets";
import { walkIfAble } from "../fight/combat/walk";
import { aimTap } from "./aiming";
import { endSteering, openOwnZone, steerTemplate, syncTemplate, tplMovesOrigin } from "./areas";
import { breakOffDrag, putToken } from "./drag";
import { fightOn, onTable, ownSummon, selfTokenId } from "./own";
import { type TokenDrag, tab } from "./state";
import { openMini, pickSelfSpot, place, sendMove } from "./tokens";
import { geo, localPt, miniAt, ownZoneAt, zoomAt } from "./view";

/** A press that moved no further, across and down together, is a tap. */
const SLOP_PX = 6;

/** A drag tells the table at most once in this time. */
const PACE_MS = 60;

/** Fingers closer together pan, but their distance says nothing about a zoom. */
const PINCH_MIN_PX = 4;

/** One notch of a wheel: 100 pixels. Browsers also count in lines and pages. */
const NOTCH = { factor: 1.1, px: 100 };
const WHEEL_UNIT_PX = [1, 33, 400];

const CONTROLS = "button, input, select, a, #tvZoom, #tvSelf, #tvPlaceBar";

const onControl = ({ target }: Event) => target instanceof Element && target.closest(CONTROLS) !== null;

const pointOnBoard = ({ x, y }: PixelPoint) => pxToGrid(geo(), x, y);

/**
 * Reads fingers, mouse and wheel on the board: pan, pinch, drag, steer or tap. A press on a control in `box` stays the
 * control's, its release too. Also puts an own token back that the table refuses to move. Once, when the board is mounted.
 */
export function wireInput(box: HTMLElement): void {
  const note = () => {
    tab.lastInputTs = performance.now();
  };
  for (const name of ["pointerdown", "pointermove", "pointerup", "wheel"]) {
    box.addEventListener(name, note, { capture: true, passive: true });
  }
  // A browser takes a swift drag for a fling, and the next tap, on a button for instance, for its end.
  const noFling = (ev: TouchEvent) => {
    if (ev.cancelable && !onControl(ev)) ev.preventDefault();
  };
  box.addEventListener("touchstart", noFling, { passive: false });
  box.addEventListener("pointerdown", (ev) => {
    if (onControl(ev)) return;
    // The first finger finds no other there: one whose lifting was never heard of would make every tap half a pinch.
    if (ev.isPrimary) dropFingers();
    try {
      box.setPointerCapture(ev.pointerId);
    } catch {
      // The finger has gone again already. Its release comes all the same.
    }
    press(ev.pointerId, localPt(ev));
  });
  box.addEventListener("pointermove", (ev) => {
    if (tab.pointers.has(ev.pointerId)) slide(ev.pointerId, localPt(ev));
    else hover(ev);
  });
  box.addEventListener("pointerup", (ev) => release(ev.pointerId));
  box.addEventListener("pointercancel", (ev) => cancel(ev.pointerId));
  box.addEventListener("pointerleave", () => {
    if (!tab.ghost) return;
    tab.ghost = null;
    tab.dirty = true;
  });
  box.addEventListener("wheel", turnWheel, { passive: false });
  bus.onBridgeError((_type, why, msg) => {
    // It may come from within the send, before the phone's own copy of the board has moved the token.
    if (msg.t === "mini:move") setTimeout(() => takeBack(msg.id, why));
  });
  onBoard((_dirty, msg) => {
    const { drag } = tab;
    if (!drag) return;
    if (fightOn()) breakOffDrag();
    // The DM may move it too, under the finger: then the table knows it on that square.
    else if (msg.t === "mini:move" && msg.id === drag.mini.id) Object.assign(drag, { sentGx: msg.gx, sentGy: msg.gy });
  });
}

// ---------------------------------------------------------------- a press

function press(id: number, p: PixelPoint): void {
  tab.pointers.set(id, p);
  tab.dirty = true;
  if (tab.pointers.size > 2) return;
  if (tab.pointers.size === 2) {
    settleDrag();
    endPress();
    tab.moved = true;
    startPinch();
    return;
  }
  Object.assign(tab, { pressPt: p, moved: false, pressed: null, drag: null, dragRefused: false, tplPress: null });
  const tpl = syncTemplate();
  if (tpl) {
    tpl.held = true;
    tab.tplPress = { moveOrigin: tplMovesOrigin() };
    steerTemplate(p, tab.tplPress.moveOrigin);
  } else if (!tab.selfSpot) pressToken(p);
}

function pressToken(p: PixelPoint): void {
  const mini = miniAt(p);
  tab.pressed = mini;
  if (!mini || tab.aimCtrl || !ownSummon(mini)) return;
  tab.dragRefused = fightOn();
  if (tab.dragRefused) return;
  const grip = pointOnBoard(p);
  const { gx, gy } = mini;
  tab.drag = { mini, offX: grip.gx - gx, offY: grip.gy - gy, last: 0, sentGx: gx, sentGy: gy };
  tab.dragOrigins.set(mini.id, { gx, gy, told: false });
}

/** Forgets what the press was about. */
function endPress(): void {
  Object.assign(tab, { pressed: null, drag: null, dragRefused: false, tplPress: null });
}

// ---------------------------------------------------------------- moving

function slide(id: number, p: PixelPoint): void {
  tab.pointers.set(id, p);
  if (tab.pinch) {
    movePinch();
    return;
  }
  const { pressPt } = tab;
  if (!pressPt) return;
  const [dx, dy] = [p.x - pressPt.x, p.y - pressPt.y];
  if (!tab.moved && Math.abs(dx) + Math.abs(dy) > SLOP_PX) {
    tab.moved = true;
    if (tab.dragRefused) toast("Use Move on your turn - in a fight a token moves by Move");
  }
  if (tab.tplPress) steerTemplate(p, tab.tplPress.moveOrigin);
  if (!tab.moved) return;
  tab.pressPt = p; // from here a drag that breaks off goes on as a pan
  if (tab.tplPress) return;
  if (tab.drag) {
    dragTo(tab.drag, p);
    return;
  }
  tab.panX += dx;
  tab.panY += dy;
  Object.assign(tab, { framed: true, dirty: true });
}

function hover(ev: PointerEvent): void {
  if (getArmedSummon()) {
    tab.ghost = localPt(ev);
    tab.dirty = true;
    return;
  }
  if (ev.pointerType !== "mouse" || onControl(ev)) return;
  const tpl = syncTemplate();
  if (tpl && !tpl.held) steerTemplate(localPt(ev), tplMovesOrigin());
}

/** Measures from where the first two fingers are now; ends the pinch when there are fewer. */
function startPinch(): void {
  const [a, b] = tab.pointers.values();
  tab.pinch = a && b ? { d: Math.hypot(a.x - b.x, a.y - b.y), cx: (a.x + b.x) / 2, cy: (a.y + b.y) / 2 } : null;
}

function movePinch(): void {
  const before = tab.pinch;
  startPinch();
  const now = tab.pinch;
  if (!before || !now) return;
  if (before.d > PINCH_MIN_PX) zoomAt(before.cx, before.cy, now.d / before.d);
  tab.panX += now.cx - before.cx;
  tab.panY += now.cy - before.cy;
  Object.assign(tab, { framed: true, dirty: true });
}

function turnWheel(ev: WheelEvent): void {
  ev.preventDefault();
  const notches = clamp((ev.deltaY * (WHEEL_UNIT_PX[ev.deltaMode] ?? 1)) / NOTCH.px, -1, 1);
  if (!notches) return;
  const { x, y } = localPt(ev);
  zoomAt(x, y, NOTCH.factor ** -notches);
}

// ---------------------------------------------------------------- the end of a press

function release(id: number): void {
  const p = letGo(id);
  if (!p) return;
  const { tplPress, drag, pressed, moved } = tab;
  const isTap = !moved && tab.pointers.size === 0;
  const wantsToWalk = tab.dragRefused && moved && pressed?.id === selfTokenId();
  if (tplPress) endSteering(p, tplPress.moveOrigin);
  else if (drag && moved) {
    dragTo(drag, p);
    settleDrag();
  }
  endPress();
  if (wantsToWalk) walkIfAble();
  if (!isTap || tplPress) return;
  if (tab.aimCtrl) aimTap({ ...pointOnBoard(p), id: pressed?.id ?? null, pointer: true });
  else tap(p, pressed && onTable(pressed) ? pressed : null);
}

/** A finger is gone: the others go on from where they are. Answers where it was; null for a press that is not the board's. */
function letGo(id: number): PixelPoint | null {
  const p = tab.pointers.get(id);
  if (!p) return null;
  tab.pointers.delete(id);
  startPinch();
  const [left] = tab.pointers.values();
  if (left) tab.pressPt = left;
  tab.dirty = true;
  return p;
}

function cancel(id: number): void {
  if (!letGo(id)) return;
  settleDrag();
  endPress();
}

/** Ends every press: the tab is hidden, and a finger that lifts elsewhere is not heard of. */
export function dropFingers(): void {
  for (const id of [...tab.pointers.keys()]) cancel(id);
}

function tap(p: PixelPoint, pressed: Mini | null): void {
  const armed = getArmedSummon();
  if (tab.selfSpot) pickSelfSpot(p);
  else if (armed && !ownSummon(pressed)) place(armed, p);
  else if (pressed) openMini(pressed);
  else openOwnZone(ownZoneAt(p));
}

// ---------------------------------------------------------------- dragging a token

/** Moves a dragged token so that its grip is at a point. */
function dragTo(drag: TokenDrag, p: PixelPoint): void {
  const { mini, offX, offY } = drag;
  if (fightOn() || !ownSummon(mini) || !onTable(mini)) {
    breakOffDrag();
    return;
  }
  const { gx, gy } = pointOnBoard(p);
  const square = miniSnapG(gx - offX, gy - offY, mini.cells);
  putToken(mini.id, square);
  if (performance.now() - drag.last > PACE_MS) sendDrag(drag, square);
}

/** Tells the table where a dragged token is, unless it knows. */
function sendDrag(drag: TokenDrag, { gx, gy }: GridPoint): void {
  if ((gx === drag.sentGx && gy === drag.sentGy) || !sendMove(drag.mini, { gx, gy })) return;
  Object.assign(drag, { last: performance.now(), sentGx: gx, sentGy: gy });
}

/** Ends a drag where the token is: the table hears of its last square. */
function settleDrag(): void {
  const { drag, moved } = tab;
  const there = drag && moved && findById(board.minis, drag.mini.id);
  if (there) sendDrag(drag, there);
  breakOffDrag();
}

/** The table refused a move: the token goes back to where its drag began, and the player is told once. */
function takeBack(id: string, why: string): void {
  const origin = tab.dragOrigins.get(id);
  if (!origin || !onTable({ id })) return;
  if (tab.drag?.mini.id === id) breakOffDrag();
  putToken(id, origin);
  if (origin.told) return;
  origin.told = true;
  toast(`that move did not reach the table — ${why}`);
  bus.send({ t: "state:req" });
}
