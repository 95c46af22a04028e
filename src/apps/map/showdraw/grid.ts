// The calibrated grid, in the screen's own pixels: a line that fell between two of them would blur.
import { byId, GRID_INKS } from "../pigments";
import { mod } from "../scale";
import { geoOf, type ShowState } from "../showgeo";
import { prefs } from "../store";

const TOO_DENSE = 6; // device pixels a square: below, the grid would only be a haze

/** Paints the grid onto its cleared layer; the layer's own pixels are `ratio` to a px. */
export function drawGrid(s: ShowState, ctx: CanvasRenderingContext2D, ratio: number): void {
  const { on, ink, opacity, thickness } = prefs().grid;
  const { type } = s.rec.grid;
  const geo = geoOf(s);
  const [step, ox, oy] = [geo.cell * ratio, geo.ox * ratio, geo.oy * ratio];
  if (!on || type === "none" || step < TOO_DENSE) return;
  const width = Math.max(1, Math.round(thickness * ratio));
  ctx.beginPath();
  if (type === "square") squarePath(ctx, step, ox, oy, width % 2 ? 0.5 : 0);
  else hexPath(ctx, step, ox, oy, type === "hex-flat");
  ctx.strokeStyle = byId(GRID_INKS, ink).value;
  ctx.globalAlpha = opacity;
  ctx.lineWidth = width;
  ctx.lineJoin = ctx.lineCap = "round";
  ctx.stroke();
  ctx.globalAlpha = 1;
}

/** Where the lines of squares fall, each on a whole device pixel, from one edge to the other at `end`. */
export function linesAt(origin: number, step: number, end: number): number[] {
  const first = Math.floor(-origin / step);
  const count = Math.ceil((end - origin) / step) - first + 1;
  return Array.from({ length: count }, (_, i) => Math.round(origin + (first + i) * step));
}

/** `middle`: where a line's middle lies within its pixel, so that it covers whole ones. */
function squarePath(ctx: CanvasRenderingContext2D, step: number, ox: number, oy: number, middle: number): void {
  const { width, height } = ctx.canvas;
  for (const x of linesAt(ox, step, width)) {
    ctx.moveTo(x + middle, 0);
    ctx.lineTo(x + middle, height);
  }
  for (const y of linesAt(oy, step, height)) {
    ctx.moveTo(0, y + middle);
    ctx.lineTo(width, y + middle);
  }
}

/** Hexes one square across the flats; one is centred on the origin. */
function hexPath(ctx: CanvasRenderingContext2D, step: number, ox: number, oy: number, isFlat: boolean): void {
  const radius = step / Math.sqrt(3);
  // Pointed hexes are flat ones with x and y exchanged: "along" runs down a column of flat ones.
  const [across, along] = isFlat ? [ox, oy] : [oy, ox];
  const { width, height } = ctx.canvas;
  const [acrossEnd, alongEnd] = isFlat ? [width, height] : [height, width];
  // Half of its outline: the neighbours draw the rest.
  const corners = [0, 1, 2, 3].map((n): [number, number] => {
    const angle = (n * Math.PI) / 3;
    return [radius * Math.cos(angle), radius * Math.sin(angle)];
  });
  const apart = 1.5 * radius;
  for (let i = Math.floor(-across / apart) - 2; i <= Math.ceil((acrossEnd - across) / apart) + 2; i++) {
    const shift = mod(i, 2) ? step / 2 : 0;
    for (let j = Math.floor(-along / step) - 2; j <= Math.ceil((alongEnd - along) / step) + 2; j++) {
      for (const [n, [a, b]] of corners.entries()) {
        const [x, y] = [across + i * apart + a, along + j * step + shift + b];
        if (n === 0) ctx.moveTo(isFlat ? x : y, isFlat ? y : x);
        else ctx.lineTo(isFlat ? x : y, isFlat ? y : x);
      }
    }
  }
}
