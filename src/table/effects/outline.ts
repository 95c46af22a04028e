// Where a spell's area lies on a surface. `scale` is below 1 while a burst grows.
import type { FxArea } from "../../core/board/areas";
import type { Geo, PixelPoint } from "../../core/board/types";
import { ftToPx, gridToPx, TAU } from "../../core/geo";

/** The area's measures on a surface. */
interface Spread {
  at: PixelPoint; // its origin
  reach: number; // its size in pixels
  ahead: PixelPoint; // one pixel in its direction
}

function spreadOf(fx: FxArea, geo: Geo, scale: number): Spread {
  const angle = (fx.rot / 360) * TAU;
  const ahead = { x: Math.cos(angle), y: Math.sin(angle) };
  return { at: gridToPx(geo, fx.gx, fx.gy), reach: scale * ftToPx(geo, fx.sizeFt), ahead };
}

/** Starts a path that is the area's outline. */
export function traceFx(ctx: CanvasRenderingContext2D, fx: FxArea, geo: Geo, scale: number): void {
  const { at, reach, ahead } = spreadOf(fx, geo, scale);
  ctx.beginPath();
  if (fx.shape === "circle") {
    ctx.arc(at.x, at.y, reach, 0, TAU);
    return;
  }
  if (fx.shape === "cube") {
    ctx.rect(at.x - reach / 2, at.y - reach / 2, reach, reach);
    return;
  }
  const corner = (along: number, aside: number) =>
    ctx.lineTo(at.x + along * ahead.x - aside * ahead.y, at.y + along * ahead.y + aside * ahead.x);
  const half = fx.shape === "cone" ? reach / 2 : (geo.cell * scale) / 2;
  corner(0, fx.shape === "cone" ? 0 : half);
  corner(reach, half);
  corner(reach, -half);
  if (fx.shape === "line") corner(0, -half);
  ctx.closePath();
}

/** Where an area's inside is painted. */
export interface FxBody extends PixelPoint {
  r: number; // radius of what glows around the middle
  box: readonly [x: number, y: number, w: number, h: number]; // holds the whole area
}

/** The middle of an area's inside, and how far it reaches. */
export function bodyOf(fx: FxArea, geo: Geo, scale: number): FxBody {
  const { at, reach, ahead } = spreadOf(fx, geo, scale);
  const square = (half: number) => [at.x - half, at.y - half, 2 * half, 2 * half] as const;
  if (fx.shape === "circle") return { ...at, r: reach, box: square(reach) };
  if (fx.shape === "cube") return { ...at, r: 0.72 * reach, box: square(reach / 2) };
  const middle = { x: at.x + 0.55 * reach * ahead.x, y: at.y + 0.55 * reach * ahead.y };
  return { ...middle, r: 0.62 * reach, box: square(reach + geo.cell) };
}
