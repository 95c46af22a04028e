// A token's ring, and the two signs that are drawn over it: whose turn it is, and who is down.

import type { Geo, Mini } from "../../core/board/types";
import { gridToPx } from "../../core/geo";
import { BOARD_VOID } from "../../core/palette";
import { circle, drawAnchor, HIGHLIGHT, lineScale, strokePath } from "../ink";
import { drawMiniLabel } from "../labels";

/** Factor on the opacity of a token that is down. */
export const DOWN_ALPHA = 0.45;

/** Radius of a ring, in the surface's pixels. */
export function miniRadius(geo: Geo, cells: number): number {
  return Math.max(9 * geo.scale, (cells * geo.cell) / 2 - 2 * geo.scale);
}

/** Draws one ring around the surface's point (x, y) at opacity `A`. `noX` leaves out the cross of a token that is down. */
export function drawMiniShape(
  c: CanvasRenderingContext2D,
  geo: Geo,
  x: number,
  y: number,
  cells: number,
  color: string,
  A: number,
  label?: string | null,
  hovered?: boolean,
  down?: boolean,
  noX?: boolean,
): void {
  const r = miniRadius(geo, cells);
  const k = lineScale(geo);
  const seen = down ? DOWN_ALPHA * A : A;
  circle(c, x, y, r);
  c.globalAlpha = 0.14 * seen;
  c.fillStyle = color;
  c.fill();
  strokePath(c, BOARD_VOID, 7 * k, 0.7 * seen);
  strokePath(c, color, 3.5 * k, seen);
  if (hovered) {
    circle(c, x, y, r + 4);
    c.setLineDash([4, 4]);
    strokePath(c, HIGHLIGHT, 1, 0.9 * seen);
    c.setLineDash([]);
  }
  if (down && !noX) drawDownCross(c, geo, x, y, r, color, seen);
  if (label) drawMiniLabel(c, geo, x, y, r, color, seen, label);
}

/** Draws the cross of a creature that is down. */
export function drawDownCross(
  c: CanvasRenderingContext2D,
  geo: Geo,
  x: number,
  y: number,
  r: number,
  color: string,
  A: number,
): void {
  const arm = 0.6 * r;
  const k = lineScale(geo);
  const strong = Math.min(1, 1.8 * A);
  c.beginPath();
  c.moveTo(x - arm, y - arm);
  c.lineTo(x + arm, y + arm);
  c.moveTo(x + arm, y - arm);
  c.lineTo(x - arm, y + arm);
  c.lineCap = "round";
  strokePath(c, BOARD_VOID, 6 * k, strong);
  strokePath(c, color, 3 * k, strong);
  c.lineCap = "butt";
}

/** Draws the pulsing ring of the creature whose turn it is, around a ring of radius `r`. `time` is in ms. */
export function drawHalo(
  c: CanvasRenderingContext2D,
  geo: Geo,
  x: number,
  y: number,
  r: number,
  A: number,
  time: number,
): void {
  const pulse = 0.5 + 0.5 * Math.sin((2.4 * time) / 1000);
  const k = lineScale(geo);
  circle(c, x, y, r + (6 + 2.5 * pulse) * k);
  strokePath(c, HIGHLIGHT, 9 * k, (0.22 + 0.28 * pulse) * A);
  strokePath(c, HIGHLIGHT, 2.5 * k, (0.55 + 0.45 * pulse) * A);
}

/** Draws a token that is about to be placed around (gx, gy). `t` is in seconds. */
export function drawMiniGhost(
  ctx: CanvasRenderingContext2D,
  geo: Geo,
  pending: Pick<Mini, "cells" | "color">,
  gx: number,
  gy: number,
  label: string,
  t: number,
): void {
  const { x, y } = gridToPx(geo, gx, gy);
  drawMiniShape(ctx, geo, x, y, pending.cells, pending.color, 0.5 + 0.08 * Math.sin(3 * t), label.toUpperCase());
  drawAnchor(ctx, x, y);
}
