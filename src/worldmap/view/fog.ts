// The fog: a surface of its own making, and where the document's shapes have lifted it. Both are at most 2048 pixels wide.
// The map shows only where "lifted" says so: should a device lose that canvas, it shows nothing.
import { rnd } from "../../core/chance";
import { clamp, TAU } from "../../core/geo";
import { alpha, MASK_STENCIL, TRANSPARENT, WORLDMAP_FOG } from "../../core/palette";
import type { Picture } from "../../core/picture";
import { activeShapes, type MapPoint, type RevealShape } from "../document";
import type { MapMount } from "../mount";
import type { Steps } from "../slices";
import { hasPicture } from "./place";

const FOG_MAX = 2048;
/** Some phones draw nothing at all on a larger canvas. */
export const CANVAS_AREA = 4096 * 4096; // px
const CANVAS_SIDE = 16_384; // px
/** Edges of the fog are soft. A web view that cannot blur gets hard ones. */
const SOFT = "blur(2px)";
/** Fog that is laid back covers the soft edge of what had lifted it too, or a thin line of the map would stay. */
const EDGE = 3; // px of the fog
/** Beyond this nothing of a shape's soft edge can be seen. */
const REACH = 12; // px of the fog

/** A canvas with its context; null where the device has no room for it. */
export function surface(w: number, h: number): CanvasRenderingContext2D | null {
  const canvas = document.createElement("canvas");
  canvas.width = w;
  canvas.height = h;
  return canvas.getContext("2d");
}

const contextOf = (canvas: HTMLCanvasElement) => canvas.getContext("2d")!; // the same as when it was made

// ---------------------------------------------------------------- its surface

/** Unbroken fog of that size, a little different each time; null where the device has no room for it. */
export function makeFogTexture(w: number, h: number): HTMLCanvasElement | null {
  const ctx = surface(w, h);
  if (!ctx) return null;
  const { base, blotchDark, blotchLight, speckleDark, speckleLight, streak, vignette } = WORLDMAP_FOG;
  const fade = (x: number, y: number, from: number, to: number, stops: readonly [string, string]) => {
    const gradient = ctx.createRadialGradient(x, y, from, x, y, to);
    gradient.addColorStop(0, stops[0]);
    gradient.addColorStop(1, stops[1]);
    return gradient;
  };
  ctx.fillStyle = base;
  ctx.fillRect(0, 0, w, h);

  for (let n = Math.max(8, Math.round((w * h) / 90_000)); n > 0; n--) {
    const [x, y, r] = [rnd(0, w), rnd(0, h), rnd(0.06, 0.22) * Math.max(w, h)];
    const pigment = Math.random() < 0.55 ? alpha(blotchDark, 0.28) : alpha(blotchLight, 0.2);
    ctx.fillStyle = fade(x, y, 0, r, [pigment, TRANSPARENT]);
    ctx.fillRect(x - r, y - r, 2 * r, 2 * r);
  }
  const [dark, light] = [alpha(speckleDark, 0.16), alpha(speckleLight, 0.1)];
  for (let n = Math.round((w * h) / 420); n > 0; n--) {
    ctx.fillStyle = Math.random() < 0.5 ? dark : light;
    ctx.fillRect(rnd(0, w), rnd(0, h), rnd(1, 2.6), rnd(1, 2.6));
  }
  ctx.strokeStyle = alpha(streak, 0.06);
  ctx.lineWidth = 1;
  for (let n = Math.round(w / 22); n > 0; n--) {
    const y = rnd(0, h);
    const near = () => y + rnd(-20, 20);
    ctx.beginPath();
    ctx.moveTo(rnd(0, 0.3 * w), y);
    ctx.bezierCurveTo(0.4 * w, near(), 0.6 * w, near(), rnd(0.7, 1) * w, y + rnd(-10, 10));
    ctx.stroke();
  }
  const stops = [TRANSPARENT, alpha(vignette, 0.55)] as const;
  ctx.fillStyle = fade(w / 2, h / 2, 0.25 * Math.min(w, h), 0.72 * Math.max(w, h), stops);
  ctx.fillRect(0, 0, w, h);
  return ctx.canvas;
}

/**
 * Makes the fog for a new picture, a step at a time. Answers false where the device has no room for it, and the map cannot be
 * shown.
 */
export function* setupFog(m: MapMount, { w, h }: Picture): Steps<boolean> {
  m.fogScale = Math.min(1, FOG_MAX / w, CANVAS_SIDE / h, Math.sqrt(CANVAS_AREA / (w * h)));
  const side = (length: number) => Math.max(1, Math.round(length * m.fogScale));
  m.fogTex = makeFogTexture(side(w), side(h));
  yield "pause";
  m.lifted = surface(side(w), side(h))?.canvas ?? null;
  m.scratch = surface(side(w), side(h))?.canvas ?? null;
  if (!m.fogTex || !m.lifted || !m.scratch) return false;
  yield* composeFog(m, activeShapes(m.state));
  return true;
}

// ---------------------------------------------------------------- what the shapes make of it

const outlines = new WeakMap<RevealShape, Path2D>();

/** A shape's line on the picture: a polygon's and a rectangle's is closed. Shapes never change, so each is traced once. */
export function outlineOf(shape: RevealShape): Path2D {
  const known = outlines.get(shape);
  if (known) return known;
  const path = new Path2D();
  if (shape.t === "rect") path.rect(shape.x, shape.y, shape.w, shape.h);
  else for (const point of shape.pts) path.lineTo(...point); // the first begins the line
  if (shape.t === "poly") path.closePath();
  outlines.set(shape, path);
  return path;
}

/** Covers a shape, and `grow` pixels of the picture round it. */
function paintShape(ctx: CanvasRenderingContext2D, shape: RevealShape, grow: number): void {
  const outline = outlineOf(shape);
  ctx.lineCap = "round";
  ctx.lineJoin = "round";
  if (shape.t === "brush") {
    const [[x, y] = [0, 0]] = shape.pts;
    if (shape.pts.every((point) => point[0] === x && point[1] === y)) {
      // A line of no length may draw nothing.
      ctx.beginPath();
      ctx.arc(x, y, shape.r + grow, 0, TAU);
      ctx.fill();
      return;
    }
    ctx.lineWidth = 2 * (shape.r + grow);
    ctx.stroke(outline);
    return;
  }
  ctx.fill(outline);
  ctx.lineWidth = 2 * grow;
  if (grow) ctx.stroke(outline);
}

/** The shapes that count, as runs that do the same: one after another they come to one area. */
function runsOf(shapes: readonly RevealShape[]): RevealShape[][] {
  const runs: RevealShape[][] = [];
  for (const shape of shapes) {
    const last = runs.at(-1);
    if (last && last[0]?.m === shape.m) last.push(shape);
    else runs.push([shape]);
  }
  return runs;
}

interface Area {
  x: number; // fog pixels, whole
  y: number;
  w: number;
  h: number;
}

/** What a run can change of the fog, with its soft edge. */
function areaOf(run: readonly RevealShape[], { lifted, fogScale }: MapMount): Area {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const shape of run) {
    const r = shape.t === "brush" ? shape.r : 0;
    const points: readonly MapPoint[] =
      shape.t === "rect"
        ? [
            [shape.x, shape.y],
            [shape.x + shape.w, shape.y + shape.h],
          ]
        : shape.pts;
    for (const [x, y] of points) {
      left = Math.min(left, x - r);
      top = Math.min(top, y - r);
      right = Math.max(right, x + r);
      bottom = Math.max(bottom, y + r);
    }
  }
  const { width = 0, height = 0 } = lifted ?? {};
  const x = clamp(Math.floor(left * fogScale) - REACH, 0, width);
  const y = clamp(Math.floor(top * fogScale) - REACH, 0, height);
  const w = clamp(Math.ceil(right * fogScale) + REACH, 0, width) - x;
  return { x, y, w, h: clamp(Math.ceil(bottom * fogScale) + REACH, 0, height) - y };
}

/** Keeps what is drawn to an area. Without it a browser blurs and composes all of the canvas for the smallest stroke. */
export function clipTo(ctx: CanvasRenderingContext2D, { x, y, w, h }: Area): void {
  ctx.beginPath();
  ctx.rect(x, y, w, h);
  ctx.clip();
}

/** Draws an area of one canvas to the same place on another. */
function copyArea(
  to: CanvasRenderingContext2D,
  from: HTMLCanvasElement,
  area: Area,
  how: GlobalCompositeOperation,
  filter = "none",
): void {
  const { x, y, w, h } = area;
  to.save();
  clipTo(to, area);
  to.globalCompositeOperation = how;
  to.filter = filter;
  to.drawImage(from, x, y, w, h, x, y, w, h);
  to.restore();
}

/** Composes the fog from the document's shapes and the stroke under way. Does nothing while there is none. */
export function rebuildFog(m: MapMount): void {
  if (!hasPicture(m)) return;
  const shapes = activeShapes(m.state);
  if (m.drag?.kind === "brush" && !m.hideMode) shapes.push(m.drag.shape);
  const steps = composeFog(m, shapes);
  while (!steps.next().done);
}

/** Lifts the fog where the shapes do, a step at a time. Until the last one it may be lifted where it should not be. */
function* composeFog(m: MapMount, shapes: readonly RevealShape[]): Steps {
  const { lifted, scratch, fogScale } = m;
  if (!lifted || !scratch) return;
  const [ctx, stencil] = [contextOf(lifted), contextOf(scratch)];
  ctx.clearRect(0, 0, lifted.width, lifted.height);
  for (const run of runsOf(shapes)) {
    const area = areaOf(run, m);
    const { x, y, w, h } = area;
    if (!w || !h) continue;
    stencil.clearRect(x, y, w, h);
    for (const shape of run) {
      stencil.save();
      stencil.scale(fogScale, fogScale);
      stencil.fillStyle = MASK_STENCIL;
      stencil.strokeStyle = MASK_STENCIL;
      paintShape(stencil, shape, shape.m ? EDGE / fogScale : 0);
      stencil.restore();
      yield undefined;
    }
    if (run[0]?.m) {
      // Soft outward only: nothing within the area may shine through.
      copyArea(stencil, scratch, area, "source-over", SOFT);
      copyArea(ctx, scratch, area, "destination-out");
    } else copyArea(ctx, scratch, area, "source-over", SOFT);
    yield "pause";
  }
}

/** Lifts the fog along a line of the picture at once, while a stroke is drawn; only `rebuildFog` takes it back. */
export function fogEraseSegment(m: MapMount, from: MapPoint, to: MapPoint, r: number): void {
  if (!m.lifted) return;
  const ctx = contextOf(m.lifted);
  const line: RevealShape = { id: "", t: "brush", r, pts: [from, to] };
  ctx.save();
  clipTo(ctx, areaOf([line], m));
  ctx.scale(m.fogScale, m.fogScale);
  ctx.filter = SOFT;
  ctx.fillStyle = MASK_STENCIL;
  ctx.strokeStyle = MASK_STENCIL;
  paintShape(ctx, line, 0);
  ctx.restore();
}
