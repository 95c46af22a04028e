import type { Geo, Square } from "../core/board/types";
import { gridToPx } from "../core/geo";
import { isInView, viewOf } from "./ink";
import type { LabelBox } from "./labelslots";

/**
 * Starts a path of the squares that can be seen, neighbours as one rectangle, so that no seam shows between them. Answers
 * what they cover together; null when there are none.
 */
export function traceSquares(ctx: CanvasRenderingContext2D, squares: readonly Square[], geo: Geo): LabelBox | null {
  const view = viewOf(ctx);
  const whole = { x0: Infinity, x1: -Infinity, y0: Infinity, y1: -Infinity };
  ctx.beginPath();
  let run = 0;
  squares.forEach(([x, y], i) => {
    const next = squares[i + 1];
    run++;
    if (next && next[1] === y && next[0] === x + 1) return;
    const from = gridToPx(geo, x + 1 - run, y);
    const [width, height] = [run * geo.cell, geo.cell];
    run = 0;
    if (!isInView(view, from.x, from.y, width, height)) return;
    ctx.rect(from.x, from.y, width, height);
    whole.x0 = Math.min(whole.x0, from.x);
    whole.y0 = Math.min(whole.y0, from.y);
    whole.x1 = Math.max(whole.x1, from.x + width);
    whole.y1 = Math.max(whole.y1, from.y + height);
  });
  return whole.x1 > whole.x0 ? whole : null;
}
