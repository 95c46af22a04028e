// Mouse, fingers and keys on the board. One finger taps, carries or paints, two move the view.
import type { GridPoint, PixelPoint } from "../../../core/board/types";
import { ZOOM_STEP } from "../../../core/camera";
import { gridToPx, pxToGrid } from "../../../core/geo";
import { endStroke, stroke } from "../ground";
import { turnOf } from "../people";
import { placed } from "./aim";
import { take } from "./hand";
import { type Stage, type Thing, thingUnder } from "./stage";
import { drop, tap } from "./taps";

/** A press that stays within this many pixels is a tap. */
const STILL_PX = 6;

/** How often the table sees where something is being carried, in ms. */
const CARRY_MS = 100;

interface Press extends PixelPoint {
  id: number; // the pointer
  thing: Thing | null; // what lies there, as it lay when the press began
  moved: boolean; // it is no tap any more
  does: "tap" | "carry" | "paint" | "aim"; // once it moves; a tap then moves the view
  last: GridPoint; // where it was
  told: number; // when the table last heard where the thing is; 0 before that
}

const MOVES = { mini: "mini:move", fx: "fx:move", light: "light:move" } as const;

/** The message that has something lie there. */
const carrying = ({ kind, one }: Thing, { gx, gy }: GridPoint) => ({ t: MOVES[kind], id: one.id, gx, gy });

/** Whether the tool in use paints with a brush. */
const paints = ({ w }: Stage) => !w.hand && (w.tool === "fog" || w.tool === "ground");

/** Reads the canvas's input. `ask` asks for a frame. The camera's own listeners come after these. */
export function readInput(stage: Stage, ask: () => void): { canPan: (press: PointerEvent) => boolean } {
  const { canvas, w } = stage;
  const fingers = new Map<number, PixelPoint>();
  let press: Press | null = null;

  const local = ({ clientX, clientY }: MouseEvent): PixelPoint => {
    const { left, top } = canvas.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };
  const pointOf = ({ x, y }: PixelPoint) => pxToGrid(stage.camera.geo(), x, y);

  const giveUp = () => {
    if (press?.does === "paint") endStroke(w);
    if (press?.told && press.thing) w.desk.commit({ board: [carrying(press.thing, press.thing.one)] });
    press = null;
    stage.carried = null;
  };

  const begin = (event: PointerEvent) => {
    const at = local(event);
    fingers.set(event.pointerId, at);
    stage.cursor = null;
    if (fingers.size > 1 || event.button !== 0) {
      giveUp();
      return;
    }
    canvas.setPointerCapture(event.pointerId);
    const { hand } = w;
    const found = thingUnder(stage, at.x, at.y, event.pointerType === "touch");
    const thing = found && ({ ...found, one: { ...found.one } } as Thing);
    const isAiming = hand?.does === "aim" && hand.area !== null;
    const does = paints(stage) ? "paint" : isAiming ? "aim" : !hand && thing && w.tool !== "point" ? "carry" : "tap";
    press = { ...at, id: event.pointerId, thing, moved: false, does, last: pointOf(at), told: 0 };
    stage.pointer = press.last;
    ask();
  };

  const follow = (event: PointerEvent) => {
    const at = local(event);
    const before = fingers.get(event.pointerId);
    if (before && fingers.size === 2) {
      pinch(event.pointerId, before, at);
      event.stopImmediatePropagation(); // the camera would follow one finger only
      return;
    }
    const point = pointOf(at);
    stage.pointer = event.pointerType === "touch" && !press ? null : point;
    if (press?.id === event.pointerId) {
      press.moved ||= Math.hypot(at.x - press.x, at.y - press.y) > STILL_PX;
      if (!press.moved) event.stopImmediatePropagation();
      else move(press, point);
    }
    if (w.hand || press || w.tool !== "tokens") ask();
  };

  const move = (on: Press, point: GridPoint) => {
    if (on.does === "paint") stroke(w, w.tool === "fog" ? stage.fog : stage.ground, on.last, point);
    if (on.does === "carry" && on.thing) {
      const { gx, gy } = on.thing.one;
      const from = pointOf(on);
      const at = { gx: gx + point.gx - from.gx, gy: gy + point.gy - from.gy };
      stage.carried = { id: on.thing.one.id, at };
      // Whoever has a turn walks by its feet, from where it stands until then.
      const isFree = on.thing.kind !== "mini" || !turnOf(on.thing.one, w.desk.scene());
      if (isFree && Date.now() - on.told >= CARRY_MS) {
        on.told = Date.now();
        w.desk.drag(carrying(on.thing, at));
      }
    }
    if (on.does === "aim" && w.hand?.does === "aim") take(w, placed(w.hand, point, w.desk.scene()));
    on.last = point;
  };

  const pinch = (id: number, from: PixelPoint, to: PixelPoint) => {
    const [other] = [...fingers].filter(([finger]) => finger !== id).map(([, at]) => at);
    if (!other) return;
    const apart = (a: PixelPoint) => Math.max(1, Math.hypot(a.x - other.x, a.y - other.y));
    stage.camera.zoomAt((to.x + other.x) / 2, (to.y + other.y) / 2, apart(to) / apart(from));
    stage.camera.panBy((to.x - from.x) / 2, (to.y - from.y) / 2);
    fingers.set(id, to);
  };

  const end = (event: PointerEvent) => {
    fingers.delete(event.pointerId);
    const done = press?.id === event.pointerId ? press : null;
    const { carried } = stage;
    if (!done) return;
    const point = pointOf(local(event));
    press = null;
    stage.carried = null;
    if (done.does === "paint") {
      if (!done.moved) stroke(w, w.tool === "fog" ? stage.fog : stage.ground, point, point);
      endStroke(w);
    } else if (!done.moved) tap(stage, point, done.thing);
    else if (carried && done.thing) drop(stage, done.thing, carried.at);
    if (event.pointerType === "touch") stage.pointer = null;
    ask();
  };

  canvas.addEventListener("pointerdown", begin);
  canvas.addEventListener("pointermove", follow);
  canvas.addEventListener("pointerup", end);
  canvas.addEventListener("pointercancel", ({ pointerId }) => {
    fingers.delete(pointerId);
    giveUp();
    ask();
  });
  canvas.addEventListener("pointerleave", () => {
    stage.pointer = null;
    ask();
  });
  canvas.addEventListener("keydown", (event) => {
    if (event.ctrlKey || event.metaKey || event.altKey || !pressKey(stage, event.key)) return;
    event.preventDefault();
    ask();
  });
  return { canPan: () => press?.does === "tap" };
}

const ARROWS = new Map([
  ["ArrowLeft", [-1, 0]],
  ["ArrowRight", [1, 0]],
  ["ArrowUp", [0, -1]],
  ["ArrowDown", [0, 1]],
] as const);

/** The arrow keys go from square to square, Enter taps the one that they have come to. False for a key without a use here. */
function pressKey(stage: Stage, key: string): boolean {
  const { camera, cssW, cssH } = stage;
  const step = ARROWS.get(key as "ArrowUp");
  if (step) {
    const middle = pxToGrid(camera.geo(), cssW / 2, cssH / 2);
    const [x, y] = stage.cursor ?? [Math.floor(middle.gx), Math.floor(middle.gy)];
    stage.cursor = stage.cursor ? [x + step[0], y + step[1]] : [x, y];
    stage.pointer = null;
    const { hand } = stage.w;
    const at = { gx: stage.cursor[0] + 0.5, gy: stage.cursor[1] + 0.5 };
    if (hand?.does === "aim" && hand.area) take(stage.w, placed(hand, at, stage.w.desk.scene()));
    return true;
  }
  if (key === "+" || key === "=") camera.zoomBy(ZOOM_STEP);
  else if (key === "-") camera.zoomBy(1 / ZOOM_STEP);
  else if (key === "0") camera.fit();
  else if ((key === "Enter" || key === " ") && stage.cursor) {
    const at = { gx: stage.cursor[0] + 0.5, gy: stage.cursor[1] + 0.5 };
    const { x, y } = gridToPx(camera.geo(), at.gx, at.gy);
    tap(stage, at, thingUnder(stage, x, y, false));
  } else return false;
  return true;
}
