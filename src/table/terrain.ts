import type { BoardTerrain, Geo, Square } from "../core/board/types";
import { gridToPx } from "../core/geo";
import { alpha } from "../core/palette";
import { isInView, viewOf } from "./ink";
import { traceSquares } from "./squares";

const ROUGH = "#d6a83c";
const STONE = "#16181a";
const CHALK = "#e8eae6";

/** How to draw the terrain. */
export interface TerrainPaint {
  alpha?: number; // factor on every opacity; 1
  solid?: boolean; // false leaves the solid squares out, as the players' phones do
}

/** Draws the marked squares; nothing without any. */
export function drawTerrain(
  ctx: CanvasRenderingContext2D,
  terrain: BoardTerrain | null | undefined,
  geo: Geo,
  opts: TerrainPaint = {},
): void {
  if (!(geo?.cell > 0)) return;
  const { alpha: k = 1, solid = true } = opts;
  if (terrain?.d?.length) drawRough(ctx, terrain.d, geo, k);
  if (solid && terrain?.s?.length) drawSolid(ctx, terrain.s, geo, k);
}

/** Difficult squares: hatched, three lines to a square that run on from one to the next. */
function drawRough(ctx: CanvasRenderingContext2D, squares: readonly Square[], geo: Geo, k: number): void {
  const area = traceSquares(ctx, squares, geo);
  if (!area) return;
  ctx.save();
  ctx.fillStyle = alpha(ROUGH, 0.22 * k);
  ctx.fill();
  ctx.clip();
  const gap = geo.cell / 3;
  const start = geo.ox + geo.oy; // every line is where x + y is this and some gaps
  const height = area.y1 - area.y0;
  const first = start + gap * Math.ceil((area.x0 + area.y0 - start) / gap);
  ctx.beginPath();
  for (let sum = first; sum < area.x1 + area.y1; sum += gap) {
    ctx.moveTo(sum - area.y1, area.y1);
    ctx.lineTo(sum - area.y1 + height, area.y0);
  }
  ctx.strokeStyle = alpha(ROUGH, 0.85 * k);
  ctx.lineWidth = Math.max(1, geo.cell / 22);
  ctx.stroke();
  ctx.restore();
}

/** Solid squares: dark slabs with an edge and a cross. */
function drawSolid(ctx: CanvasRenderingContext2D, squares: readonly Square[], geo: Geo, k: number): void {
  if (!traceSquares(ctx, squares, geo)) return;
  const view = viewOf(ctx);
  ctx.save();
  ctx.fillStyle = alpha(STONE, 0.7 * k);
  ctx.fill();
  ctx.beginPath();
  const { cell } = geo;
  for (const [gx, gy] of squares) {
    const { x, y } = gridToPx(geo, gx, gy);
    if (!isInView(view, x, y, cell, cell)) continue;
    ctx.rect(x + 1, y + 1, cell - 2, cell - 2);
    ctx.moveTo(x + cell / 4, y + cell / 4);
    ctx.lineTo(x + (3 * cell) / 4, y + (3 * cell) / 4);
    ctx.moveTo(x + (3 * cell) / 4, y + cell / 4);
    ctx.lineTo(x + cell / 4, y + (3 * cell) / 4);
  }
  ctx.strokeStyle = alpha(CHALK, 0.75 * k);
  ctx.lineWidth = Math.max(1, cell / 28);
  ctx.stroke();
  ctx.restore();
}
