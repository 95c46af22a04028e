// Numbers within limits, colours, and where the board's squares fall on a surface.
import type { BoardGrid, Geo, GridPoint, PixelPoint } from "./board/types";

/** A full turn, 2π. */
export const TAU = Math.PI * 2;

/** `n` held within a and b; a wins when it is above b. */
export function clamp(n: number, a: number, b: number): number {
  return Math.max(a, Math.min(b, n));
}

/** The value at `t` on the way from a to b; `t` may lie outside 0 to 1. */
export function lerp(a: number, b: number, t: number): number {
  return a + (b - a) * t;
}

/** Colour text of a hue in degrees, saturation and lightness in percent, and an opacity. */
export function hsla(h: number, s: number, l: number, a: number): string {
  return `hsla(${h.toFixed(1)},${s.toFixed(1)}%,${clamp(l, 0, 100).toFixed(1)}%,${clamp(a, 0, 1).toFixed(3)})`;
}

/** Whether a point lies in a polygon. Where that overlaps itself, an even number of layers counts as outside. */
export function pointInPoly(x: number, y: number, corners: readonly (readonly [x: number, y: number])[]): boolean {
  let inside = false;
  let from = corners.at(-1);
  for (const to of corners) {
    // Each edge that a ray to the right crosses changes sides.
    if (from && from[1] > y !== to[1] > y && x < lerp(from[0], to[0], (y - from[1]) / (to[1] - from[1]))) {
      inside = !inside;
    }
    from = to;
  }
  return inside;
}

/** The board's place on a surface of the given scale and shift in pixels. A scale of 0 counts as 1. */
export function makeGeo(
  grid: Pick<BoardGrid, "cell" | "ox" | "oy">,
  scale?: number,
  panX?: number,
  panY?: number,
): Geo {
  const by = scale || 1;
  return { cell: grid.cell * by, ox: grid.ox * by + (panX || 0), oy: grid.oy * by + (panY || 0), scale: by };
}

/** A board position in the surface's pixels. */
export function gridToPx(geo: Geo, gx: number, gy: number): PixelPoint {
  return { x: geo.ox + gx * geo.cell, y: geo.oy + gy * geo.cell };
}

/** A surface's point as a board position, not snapped: the inverse of `gridToPx`. */
export function pxToGrid(geo: Geo, x: number, y: number): GridPoint {
  return { gx: (x - geo.ox) / geo.cell, gy: (y - geo.oy) / geo.cell };
}

/** Feet as pixels of the surface; five feet make a square. */
export function ftToPx(geo: Geo, ft: number): number {
  return (ft / 5) * geo.cell;
}

/** A spell area's origin on the nearest half square; unchanged with `alt`. Never gives -0. */
export function fxSnapG(gx: number, gy: number, alt?: boolean): GridPoint {
  if (alt) return { gx, gy };
  const snap = (g: number) => Math.round(2 * g) / 2 + 0; // adding 0 turns -0 into 0
  return { gx: snap(gx), gy: snap(gy) };
}

/** A token's centre moved so that a base of `cells` squares a side fits the grid; unchanged with `alt`. */
export function miniSnapG(gx: number, gy: number, cells: number, alt?: boolean): GridPoint {
  if (alt) return { gx, gy };
  const off = cells % 2 ? 0.5 : 0;
  return { gx: Math.round(gx - off) + off, gy: Math.round(gy - off) + off };
}
