// What the layers of a board have in common: strokes, marks, and how they remember what was costly to make.
import type { Geo } from "../core/board/types";
import { TAU } from "../core/geo";
import { alpha, BOARD_THEME } from "../core/palette";
import type { LabelBox } from "./labelslots";

/** Marks that belong to no creature and no spell: whose turn it is, what the pointer is on. */
export const HIGHLIGHT = BOARD_THEME.ink;
const ANCHOR = alpha(HIGHLIGHT, 0.8);
const ANCHOR_ARM = 6;

/** What line widths are multiplied by. Lines thin out with the view, but never to nothing. */
export function lineScale(geo: Geo): number {
  return Math.max(0.4, geo.scale);
}

/** What can be seen of the surface, in the units that are drawn in; null when its transform cannot be read. */
export function viewOf(ctx: CanvasRenderingContext2D): LabelBox | null {
  const { a, d, e, f } = ctx.getTransform?.() ?? { a: 0, d: 0, e: 0, f: 0 };
  if (!a || !d) return null;
  return { x0: -e / a, y0: -f / d, x1: (ctx.canvas.width - e) / a, y1: (ctx.canvas.height - f) / d };
}

/** Strokes the current path at an opacity, and leaves the surface at full opacity. */
export function strokePath(c: CanvasRenderingContext2D, color: string, width: number, A: number): void {
  c.globalAlpha = A;
  c.strokeStyle = color;
  c.lineWidth = width;
  c.stroke();
  c.globalAlpha = 1;
}

/** Starts a path that is a circle. */
export function circle(c: CanvasRenderingContext2D, x: number, y: number, r: number): void {
  c.beginPath();
  c.arc(x, y, r, 0, TAU);
}

/** Whether something of a box can be seen; yes where nobody knows what can. */
export function isInView(view: LabelBox | null, x: number, y: number, w: number, h: number): boolean {
  return !view || (x < view.x1 && y < view.y1 && x + w > view.x0 && y + h > view.y0);
}

/** Draws the small cross on the spot where something is about to be placed. */
export function drawAnchor(ctx: CanvasRenderingContext2D, x: number, y: number): void {
  ctx.strokeStyle = ANCHOR;
  ctx.lineWidth = 1;
  ctx.beginPath();
  ctx.moveTo(x - ANCHOR_ARM, y);
  ctx.lineTo(x + ANCHOR_ARM, y);
  ctx.moveTo(x, y - ANCHOR_ARM);
  ctx.lineTo(x, y + ANCHOR_ARM);
  ctx.stroke();
}

/** Stores an entry in a map of at most `max`, and drops the oldest one of a full map. */
export function keepNewest<Key, Value>(map: Map<Key, Value>, key: Key, value: Value, max: number): Value {
  if (map.size >= max) map.delete(map.keys().next().value as Key);
  map.set(key, value);
  return value;
}
