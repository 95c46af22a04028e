import type { BoardGrid, Geo } from "../core/board/types";
import { alpha, BOARD_THEME } from "../core/palette";

const { warn, accent, ink } = BOARD_THEME;
const WASH = alpha(warn, 0.1);
const EDGE = alpha(accent, 0.95);
const TICK = alpha(ink, 0.9);

const CALIB_SQUARES = 10;

/**
 * Draws the grid over a surface of w by h. `calib` adds the box of ten squares that is held against a ruler, and the lines
 * with it. `noClear` keeps what the surface already shows.
 */
export function drawGridLayer(
  ctx: CanvasRenderingContext2D,
  w: number,
  h: number,
  grid: BoardGrid,
  geo: Geo,
  calib: boolean,
  noClear?: boolean,
): void {
  if (!noClear) ctx.clearRect(0, 0, w, h);
  if (!grid.on && !calib) return;
  const step = Math.max(3, geo.cell); // closer lines would only cover the board
  const firstLine = (origin: number) => (((origin % step) + step) % step) - step;
  ctx.beginPath();
  for (let x = firstLine(geo.ox); x <= w + step; x += step) {
    ctx.moveTo(x, 0);
    ctx.lineTo(x, h);
  }
  for (let y = firstLine(geo.oy); y <= h + step; y += step) {
    ctx.moveTo(0, y);
    ctx.lineTo(w, y);
  }
  ctx.globalAlpha = grid.alpha;
  ctx.strokeStyle = grid.color;
  ctx.lineWidth = Math.max(0.5, grid.lw * geo.scale);
  ctx.stroke();
  ctx.globalAlpha = 1;
  if (calib) drawRuler(ctx, w, h, geo, step);
}

/** The box near the surface's middle, on the grid, with a tick at both ends to read the ruler by. */
function drawRuler(ctx: CanvasRenderingContext2D, w: number, h: number, geo: Geo, step: number): void {
  const snap = (middle: number, origin: number) =>
    origin + step * Math.round((middle - origin) / step - CALIB_SQUARES / 2);
  const [x, y, side] = [snap(w / 2, geo.ox), snap(h / 2, geo.oy), CALIB_SQUARES * step];
  ctx.fillStyle = WASH;
  ctx.fillRect(x, y, side, side);
  ctx.strokeStyle = EDGE;
  ctx.lineWidth = 3 * geo.scale;
  ctx.strokeRect(x, y, side, side);
  ctx.strokeStyle = TICK;
  ctx.lineWidth = 1;
  ctx.beginPath();
  for (const end of [x, x + side]) {
    ctx.moveTo(end, y);
    ctx.lineTo(end, y - 12 * geo.scale);
  }
  ctx.stroke();
}
