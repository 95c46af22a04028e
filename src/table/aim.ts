// What a creature is about to do, drawn over the tokens: its reach, where it can go, whom it picked. It holds positions
// only, never a name, so that the table display gives nothing away.
import type { Geo, Square } from "../core/board/types";
import type { AimBody, AimDrawing, AimMark, AimRing } from "../core/bus/types";
import { gridToPx } from "../core/geo";
import { AIM_PIGMENTS, alpha } from "../core/palette";
import { cleanList, isNumber, record } from "../core/read";
import { traceSquares } from "./squares";

/** An aim as it is drawn: clean, with every list present. */
export interface AimOverlay extends Required<AimDrawing> {
  at: AimBody; // who aims
}

/** Rings in one aim. */
export const AIM_RINGS_MAX = 4;
/** Squares to move to: all that a search for them finds. */
export const AIM_CELLS_MAX = 2601;
/** Picked targets. */
export const AIM_MARKS_MAX = 24;
/** The thinnest outline, in pixels. */
export const AIM_LINE_MIN = 3;

const MOVE = alpha(AIM_PIGMENTS.move, 0.25);

const isWithin = (value: unknown, low: number, high: number): value is number =>
  isNumber(value) && value >= low && value <= high;
const isPlace = (value: unknown): value is number => isWithin(value, -1000, 2000);

/** The aim of an "aim:set" message; null for any other value and without a usable `at`. */
export function sanitizeAim(msg: unknown): AimOverlay | null {
  const { t, at, rings, cells, marks } = record(msg);
  const body = readBody(at);
  if (t !== "aim:set" || !body) return null;
  return {
    at: body,
    rings: cleanList(rings, AIM_RINGS_MAX, readRing),
    cells: cleanList(cells, AIM_CELLS_MAX, readSquare),
    marks: cleanList(marks, AIM_MARKS_MAX, readMark),
  };
}

function readBody(raw: unknown): AimBody | null {
  const { gx, gy, cells } = record(raw);
  if (!isPlace(gx) || !isPlace(gy)) return null;
  return { gx, gy, cells: isWithin(cells, 1, 10) ? Math.round(cells) : 1 };
}

function readRing(raw: unknown): AimRing | null {
  const { ft, dashed } = record(raw);
  return isWithin(ft, 1, 1000) ? { ft: Math.round(ft), dashed: !!dashed } : null;
}

function readSquare(raw: unknown): Square | null {
  const [x, y] = Array.isArray(raw) ? raw : [];
  return isPlace(x) && isPlace(y) && Number.isInteger(x) && Number.isInteger(y) ? [x, y] : null;
}

function readMark(raw: unknown): AimMark | null {
  const body = readBody(raw);
  const { kind } = record(raw);
  return body && (kind === "ok" || kind === "long") ? { ...body, kind } : null;
}

/** Draws an aim; nothing without one. */
export function drawAim(ctx: CanvasRenderingContext2D, geo: Geo, aim: AimOverlay | null | undefined): void {
  if (!aim || !(geo?.cell > 0)) return;
  ctx.save();
  if (traceSquares(ctx, aim.cells, geo)) {
    ctx.fillStyle = MOVE;
    ctx.fill();
  }
  for (const { ft, dashed } of aim.rings) outline(ctx, geo, aim.at, ft / 5, dashed ? "long" : "ring");
  for (const mark of aim.marks) outline(ctx, geo, mark, 0.08, mark.kind === "ok" ? "target" : "long");
  ctx.restore();
}

/** A square around a body, `grown` by so many squares on each side. A diagonal step counts 5 feet, so a reach is square. */
function outline(
  ctx: CanvasRenderingContext2D,
  geo: Geo,
  body: AimBody,
  grown: number,
  ink: "ring" | "long" | "target",
): void {
  const { cell } = geo;
  const half = body.cells / 2 + grown;
  const { x, y } = gridToPx(geo, body.gx - half, body.gy - half);
  const line = Math.max(AIM_LINE_MIN, 0.08 * cell);
  ctx.setLineDash(ink === "long" ? [0.35 * cell, 0.25 * cell] : []);
  for (const [colour, width] of [
    [AIM_PIGMENTS.halo, line + 4],
    [AIM_PIGMENTS[ink], line],
  ] as const) {
    ctx.strokeStyle = colour;
    ctx.lineWidth = width;
    ctx.strokeRect(x, y, 2 * half * cell, 2 * half * cell);
  }
}
