// What the DM sees of the work on the fog: the shapes to select, and what is being drawn.
import { TAU } from "../../core/geo";
import { activeShapes, type RevealShape } from "../document";
import type { MapMount } from "../mount";
import {
  WM_BRUSH_HIDE,
  WM_CURSOR_HIDE,
  WM_CURSOR_REVEAL,
  WM_HIDE,
  WM_REVEAL,
  WM_SELECT,
  WM_SHAPE_IDLE,
} from "./colours";
import { outlineOf } from "./fog";
import { hasPicture, toScr } from "./place";

const BRUSH_FRAC = { s: 0.012, m: 0.025, l: 0.05 }; // of the picture's width

/** The brush's radius in pixels of the picture. */
export function brushRadius(m: MapMount): number {
  return Math.max(8, Math.round((m.img?.w ?? 0) * BRUSH_FRAC[m.brushSize]));
}

/** Strokes something given in the picture's own pixels with lines as wide as the stage counts them. */
function strokeOnPicture(
  m: MapMount,
  ctx: CanvasRenderingContext2D,
  width: number,
  dash: readonly number[],
  path: Path2D,
) {
  const { s, ox, oy } = m.view;
  ctx.save();
  ctx.translate(ox, oy);
  ctx.scale(s, s);
  ctx.lineWidth = width / s;
  ctx.setLineDash(dash.map((length) => length / s));
  ctx.stroke(path);
  ctx.restore();
}

const circles = new WeakMap<RevealShape, Path2D>();

/** A brush stroke's width, as a circle round its beginning. */
function circleOf(shape: RevealShape): Path2D | null {
  if (shape.t !== "brush" || !shape.pts[0]) return null;
  let path = circles.get(shape);
  if (!path) {
    path = new Path2D();
    path.arc(...shape.pts[0], shape.r, 0, TAU);
    circles.set(shape, path);
  }
  return path;
}

function strokeShapeOutline(m: MapMount, ctx: CanvasRenderingContext2D, shape: RevealShape): void {
  const isChosen = m.selection.has(shape.id);
  const width = isChosen ? 2.5 : 1.25;
  const dash = shape.m ? [5, 4] : [];
  ctx.strokeStyle = isChosen ? WM_SELECT : WM_SHAPE_IDLE;
  strokeOnPicture(m, ctx, width, dash, outlineOf(shape));
  const circle = circleOf(shape);
  if (circle) strokeOnPicture(m, ctx, width, dash, circle);
}

/** Draws all of it. */
export function drawDmOverlays(m: MapMount, ctx: CanvasRenderingContext2D): void {
  if (!hasPicture(m)) return;
  const { drag, polyPts, cursor, hideMode, view } = m;
  const colour = hideMode ? WM_HIDE : WM_REVEAL;
  if (m.tool === "select") for (const shape of activeShapes(m.state)) strokeShapeOutline(m, ctx, shape);

  ctx.lineWidth = 2;
  ctx.strokeStyle = colour;
  if (drag?.kind === "rect") {
    const [a, b] = [toScr(m, ...drag.a), toScr(m, ...drag.b)];
    ctx.setLineDash([6, 4]);
    ctx.strokeRect(a.x, a.y, b.x - a.x, b.y - a.y);
    ctx.setLineDash([]);
  }
  if (polyPts) {
    const corners = polyPts.map((point) => toScr(m, ...point));
    ctx.beginPath();
    for (const { x, y } of cursor ? [...corners, cursor] : corners) ctx.lineTo(x, y);
    ctx.stroke();
    ctx.fillStyle = WM_SELECT;
    for (const { x, y } of corners) ctx.fillRect(x - 3, y - 3, 6, 6);
  }
  if (drag?.kind === "brush" && hideMode) {
    ctx.beginPath();
    for (const point of drag.shape.pts) {
      const { x, y } = toScr(m, ...point);
      ctx.lineTo(x, y);
      if (drag.shape.pts.length === 1) ctx.lineTo(x + 0.01, y); // a line of no length may draw nothing
    }
    ctx.lineCap = "round";
    ctx.lineJoin = "round";
    ctx.lineWidth = 2 * drag.shape.r * view.s;
    ctx.strokeStyle = WM_BRUSH_HIDE;
    ctx.stroke();
    ctx.lineCap = "butt";
  }
  if (m.tool === "brush" && cursor) {
    ctx.beginPath();
    ctx.arc(cursor.x, cursor.y, brushRadius(m) * view.s, 0, TAU);
    ctx.lineWidth = 1.5;
    ctx.strokeStyle = hideMode ? WM_CURSOR_HIDE : WM_CURSOR_REVEAL;
    ctx.stroke();
  }
}
