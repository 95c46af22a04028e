// Three ways to say where a picture's own squares lie. Positions in picture pixels; px only where it says so. Pure.
import type { PixelPoint } from "../../../core/board/types";
import { type Alignment, alignFromBox, alignFromCount, alignFromTwoPoints, MIN_CELL, squaresBetween } from "../scale";
import type { MapGrid } from "../types";

/** The ways: two corners of the map's grid, a box over nine squares, or how many there are across. */
export type Method = "points" | "box" | "count";

/** A box over three by three squares. */
export interface Box extends PixelPoint {
  side: number; // of all three
}

/** An alignment under way. */
export interface AlignState {
  w: number; // the picture's size
  h: number; // likewise
  old: number; // side of a square as it was, or as it probably is
  method: Method; // the one that counts
  a: PixelPoint | null; // first corner
  b: PixelPoint | null; // second corner
  n: number; // squares between them
  box: Box;
  cols: number; // squares across
  k: number; // px a picture pixel
  tx: number; // the picture's left edge, px
  ty: number; // its upper edge, px
  moving: boolean; // fingers are at the picture
}

/** Smallest box: nine squares that count as a battle grid. */
export const BOX_MIN = 3 * MIN_CELL;

/** Where an alignment begins: on the grid as it was, or with a guess. */
export function firstState(grid: MapGrid, w: number, h: number): AlignState {
  const { cellPx, offsetX, offsetY } = grid;
  const old = cellPx || Math.max(MIN_CELL, Math.round(Math.min(w, h) / 15));
  const middle = (size: number, offset: number) => offset + Math.floor(size / old / 2 - 1) * old;
  return {
    ...{ w, h, old, a: null, b: null, n: 1, k: 1, tx: 0, ty: 0, moving: false },
    method: cellPx ? "box" : "points",
    box: { x: middle(w, offsetX), y: middle(h, offsetY), side: 3 * old },
    cols: Math.max(1, Math.round(w / old)),
  };
}

/** The grid as it would be saved now; null when there is none yet. */
export function resultOf({ method, a, b, n, box, w, cols }: AlignState): Alignment | null {
  if (method === "points") return alignFromTwoPoints(a, b, n);
  return method === "box" ? alignFromBox(box.x, box.y, box.side) : alignFromCount(w, cols);
}

/** Takes a tap on a corner; false for one beside the picture. A third begins anew. */
export function takeCorner(s: AlignState, at: PixelPoint): boolean {
  if (at.x < 0 || at.y < 0 || at.x > s.w || at.y > s.h) return false;
  if (!s.a || s.b) {
    [s.a, s.b] = [at, null];
  } else {
    s.b = at;
    s.n = squaresBetween(s.a, at, s.old);
  }
  return true;
}

/** What the alignment comes to, in words. */
export function resultText(s: AlignState): string {
  const result = resultOf(s);
  if (!result) {
    return s.method === "points" && s.b ? "Those corners are too close together - tap two further apart." : "";
  }
  const { cellPx } = result;
  const across = `${(s.w / cellPx).toFixed(1)} x ${(s.h / cellPx).toFixed(1)}`;
  return `Squares are ${cellPx.toFixed(1)} px in this picture: ${across} squares.`;
}
