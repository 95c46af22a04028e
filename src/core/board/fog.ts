// The fog of war: while it is on, the whole board is covered except what the DM opened.
import { clamp, gridToPx } from "../geo";
import { looseWhole, record } from "../read";
import { surfaceFrom } from "../surface";
import type { BoardFog, FogOp, Geo, Mini } from "./types";

/** Painted rectangles that a fog keeps, the newest. */
export const FOG_OPS_MAX = 400;

/** A clean fog from anything; off and empty at worst. */
export function sanitizeFog(raw: unknown): BoardFog {
  const { on, ops } = record(raw);
  const painted = Array.isArray(ops) ? ops.slice(-FOG_OPS_MAX) : [];
  return { on: on === true, ops: painted.map(readOp).filter((op) => op !== null) };
}

function readOp(raw: unknown): FogOp | null {
  const op = record(raw);
  const m = op.m;
  const [x, y, w, h] = [looseWhole(op.x), looseWhole(op.y), looseWhole(op.w), looseWhole(op.h)];
  if ((m !== "r" && m !== "c") || Number.isNaN(x + y + w + h)) return null;
  return { m, x: clamp(x, -500, 2000), y: clamp(y, -500, 2000), w: clamp(w, 1, 2000), h: clamp(h, 1, 2000) };
}

/** Whether a board position lies under the fog. */
export function fogCovers(fog: BoardFog | null | undefined, gx: number, gy: number): boolean {
  if (!fog?.on) return false;
  for (let i = fog.ops.length - 1; i >= 0; i--) {
    const op = fog.ops[i];
    if (op && gx >= op.x && gx < op.x + op.w && gy >= op.y && gy < op.y + op.h) return op.m === "c";
  }
  return true;
}

/** The tokens that a player's view draws: those outside the fog and the viewer's own. The same list while the fog is off. */
export function unfogged(minis: Mini[], fog: BoardFog | null | undefined, isOwn?: (mini: Mini) => boolean): Mini[] {
  return fog?.on ? minis.filter((mini) => isOwn?.(mini) || !fogCovers(fog, mini.gx, mini.gy)) : minis;
}

/** How to lay the fog. */
export interface FogPaint {
  dpr?: number; // device pixels for each layout pixel; 1
  color?: string; // black
  alpha?: number; // opacity of the whole fog; 1, which hides everything beneath
}

// One surface a page: the holes are cut into one layer, so that its opacity applies once.
let layer: HTMLCanvasElement | undefined;

/** Paints the fog over a surface of w by h layout pixels; nothing while the fog is off. */
export function drawFog(
  ctx: CanvasRenderingContext2D,
  fog: BoardFog | null | undefined,
  geo: Geo,
  w: number,
  h: number,
  opts?: FogPaint | null,
): void {
  if (!fog?.on) return;
  const dpr = opts?.dpr || 1;
  const width = Math.max(1, Math.round(w * dpr));
  const height = Math.max(1, Math.round(h * dpr));
  layer = surfaceFrom(layer);
  if (layer.width !== width) layer.width = width;
  if (layer.height !== height) layer.height = height;
  const fogCtx = layer.getContext("2d");
  if (!fogCtx) {
    // A device out of drawing memory covers everything until the next paint.
    ctx.save();
    ctx.globalAlpha = opts?.alpha ?? 1;
    ctx.fillStyle = opts?.color || "#000";
    ctx.fillRect(0, 0, w, h);
    ctx.restore();
    return;
  }

  fogCtx.setTransform(1, 0, 0, 1, 0, 0);
  fogCtx.fillStyle = opts?.color || "#000";
  fogCtx.clearRect(0, 0, width, height);
  fogCtx.fillRect(0, 0, width, height);
  for (const op of fog.ops) {
    // Edges on whole pixels: two rectangles side by side leave no seam.
    const from = gridToPx(geo, op.x, op.y);
    const to = gridToPx(geo, op.x + op.w, op.y + op.h);
    const [left, top, right, bottom] = [from.x, from.y, to.x, to.y].map((at) => Math.round(at * dpr)) as [
      number,
      number,
      number,
      number,
    ];
    if (op.m === "r") fogCtx.clearRect(left, top, right - left, bottom - top);
    else fogCtx.fillRect(left, top, right - left, bottom - top);
  }

  ctx.save();
  ctx.setTransform(1, 0, 0, 1, 0, 0);
  ctx.globalAlpha = opts?.alpha ?? 1;
  ctx.drawImage(layer, 0, 0, ctx.canvas.width, ctx.canvas.height);
  ctx.restore();
}
