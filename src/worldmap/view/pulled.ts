// The pins while the map is pulled: drawn once, with those a little way beyond the stage, and moved along. A phone could not
// draw and place hundreds of names in every frame. As soon as the map rests they are placed anew, for where it lies then.
import type { MapMount } from "../mount";
import { CANVAS_AREA, surface } from "./fog";
import { drawPins, isDMView } from "./pins";
import type { StageSize } from "./place";

/** The map can be pulled so far before they are drawn again. */
const MARGIN = 192; // CSS pixels

/** The pins as they were drawn, and all that this depends on. */
export interface PulledPins {
  ctx: CanvasRenderingContext2D;
  ox: number; // where the picture lay, in CSS pixels
  oy: number;
  basis: readonly unknown[]; // the zoom, the pins and whatever else the drawing depends on
}

/** Gives their memory back. */
export function dropPulled(m: MapMount): void {
  if (m.pulled) m.pulled.ctx.canvas.width = 0;
  m.pulled = null;
}

/** Draws the pins where the map has been pulled to. */
export function drawPulled(m: MapMount, ctx: CanvasRenderingContext2D, stage: StageSize, ratio: number): void {
  const { s, ox, oy } = m.view;
  const basis = () => [s, m.state.pins, m.names, isDMView(m), stage.w, stage.h, ratio];
  let { pulled } = m;
  const isNear = pulled && Math.abs(ox - pulled.ox) <= MARGIN && Math.abs(oy - pulled.oy) <= MARGIN;
  if (!pulled || !isNear || basis().some((value, i) => value !== pulled?.basis[i])) {
    const [w, h] = [stage.w, stage.h].map((side) => Math.ceil((side + 2 * MARGIN) * ratio)) as [number, number];
    const layer = pulled?.ctx ?? (w * h <= CANVAS_AREA ? surface(w, h) : null);
    if (!layer) {
      drawPins(m, ctx, stage, ratio);
      return;
    }
    Object.assign(layer.canvas, { width: w, height: h }); // which clears it too
    const edge = Math.round(MARGIN * ratio);
    layer.setTransform(ratio, 0, 0, ratio, edge, edge);
    drawPins(m, layer, stage, ratio, MARGIN);
    pulled = { ctx: layer, ox, oy, basis: basis() };
    m.pulled = pulled;
  }
  const to = (at: number, from: number) => Math.round((at - from) * ratio) - Math.round(MARGIN * ratio);
  ctx.save();
  ctx.setTransform(1, 0, 0, 1, 0, 0);
  ctx.drawImage(pulled.ctx.canvas, to(ox, pulled.ox), to(oy, pulled.oy));
  ctx.restore();
}
