// Painting the measuring aids.
import type { PixelPoint } from "../../../core/board/types";
import { clamp, gridToPx, TAU } from "../../../core/geo";
import { MEASURE } from "../pigments";
import { squaresMoved, templateHandle, templateLabel, templateShape } from "../scale";
import { geoOf, type ShowState } from "../showgeo";
import type { MeasureTemplate, RulerLine } from "../showmeasure";
import { prefs } from "../store";

const FONT = '600 15px "IBM Plex Sans", system-ui, sans-serif';
const LABEL_H = 28; // px
const EDGE = 4; // px that a label keeps from the view's edge
const RING = 16; // px around the origin of the chosen area

/** How long a ruler is: "15 ft (3 squares)". */
export function rulerText({ a, b }: RulerLine): string {
  const n = squaresMoved(b.gx - a.gx, b.gy - a.gy, prefs().diagonal);
  return `${n * 5} ft (${n} square${n === 1 ? "" : "s"})`;
}

/** A line over its own dark edge, so that it shows on every map. */
function stroke(ctx: CanvasRenderingContext2D, ink: string, width: number, halo: number): void {
  for (const [style, w] of [
    [MEASURE.halo, halo],
    [ink, width],
  ] as const) {
    ctx.strokeStyle = style;
    ctx.lineWidth = w;
    ctx.stroke();
  }
}

function dot(ctx: CanvasRenderingContext2D, { x, y }: PixelPoint, radius: number, ink: string): void {
  ctx.beginPath();
  ctx.arc(x, y, radius, 0, TAU);
  ctx.fillStyle = ink;
  ctx.fill();
  ctx.strokeStyle = MEASURE.halo;
  ctx.lineWidth = 2;
  ctx.stroke();
}

function label(ctx: CanvasRenderingContext2D, s: ShowState, text: string, { x, y }: PixelPoint): void {
  ctx.font = FONT;
  const w = ctx.measureText(text).width + 16;
  const left = clamp(x - w / 2, EDGE, s.W - w - EDGE);
  const top = clamp(y - LABEL_H / 2, EDGE, s.H - LABEL_H - EDGE);
  ctx.fillStyle = MEASURE.labelGround;
  ctx.fillRect(left, top, w, LABEL_H);
  ctx.fillStyle = MEASURE.label;
  ctx.textBaseline = "middle";
  ctx.fillText(text, left + 8, top + LABEL_H / 2);
}

/** Where an area's label stands: midway to its handle, or under both where it would cover one. */
function besides(ctx: CanvasRenderingContext2D, words: string, at: PixelPoint, handle: PixelPoint): PixelPoint {
  ctx.font = FONT;
  const [x, y] = [(at.x + handle.x) / 2, (at.y + handle.y) / 2];
  const covers =
    Math.abs(at.x - x) < ctx.measureText(words).width / 2 + 8 + RING && Math.abs(at.y - y) < LABEL_H / 2 + RING;
  return covers ? { x, y: Math.max(at.y, handle.y) + RING + 4 + LABEL_H / 2 } : { x, y };
}

function drawTemplate(ctx: CanvasRenderingContext2D, s: ShowState, t: MeasureTemplate): void {
  const geo = geoOf(s);
  const at = gridToPx(geo, t.gx, t.gy);
  const { circle, poly } = templateShape(t);
  ctx.beginPath();
  if (poly) {
    for (const [x, y] of poly) ctx.lineTo(at.x + x * geo.cell, at.y + y * geo.cell);
    ctx.closePath();
  } else {
    ctx.arc(at.x, at.y, circle * geo.cell, 0, TAU);
    // A cylinder shows as a ring.
    const inner = 0.82 * circle * geo.cell;
    ctx.moveTo(at.x + inner, at.y);
    if (t.type === "cylinder") ctx.arc(at.x, at.y, inner, 0, TAU);
  }
  ctx.fillStyle = MEASURE.fill;
  ctx.fill("evenodd");
  stroke(ctx, MEASURE.stroke, 2.5, 5);

  const [hx, hy] = templateHandle(t);
  const handle = { x: at.x + hx * geo.cell, y: at.y + hy * geo.cell };
  dot(ctx, at, 4, MEASURE.stroke);
  dot(ctx, handle, 10, MEASURE.handle);
  const words = templateLabel(t);
  label(ctx, s, words, besides(ctx, words, at, handle));
  if (t.id !== s.sel && t !== s.aim) return;
  ctx.beginPath();
  ctx.arc(at.x, at.y, RING, 0, TAU);
  ctx.setLineDash([6, 5]);
  ctx.strokeStyle = MEASURE.label;
  ctx.lineWidth = 1.5;
  ctx.stroke();
  ctx.setLineDash([]);
}

function drawRuler(ctx: CanvasRenderingContext2D, s: ShowState, ruler: RulerLine): void {
  const geo = geoOf(s);
  const [a, b] = [gridToPx(geo, ruler.a.gx, ruler.a.gy), gridToPx(geo, ruler.b.gx, ruler.b.gy)];
  ctx.beginPath();
  ctx.moveTo(a.x, a.y);
  ctx.lineTo(b.x, b.y);
  ctx.lineCap = "round";
  stroke(ctx, MEASURE.ruler, 3.5, 7);
  dot(ctx, a, 6, MEASURE.ruler);
  dot(ctx, b, 6, MEASURE.ruler);
  label(ctx, s, rulerText(ruler), { x: b.x, y: b.y - 26 });
}

/** Paints the measuring layer, already cleared and scaled to px. */
export function drawMeasure(s: ShowState, ctx: CanvasRenderingContext2D): void {
  for (const template of s.templates) drawTemplate(ctx, s, template);
  if (s.aim) drawTemplate(ctx, s, s.aim);
  if (s.ruler) drawRuler(ctx, s, s.ruler);
}
