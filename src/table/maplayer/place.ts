// Where a map's picture falls on a surface: cropped first, then mirrored, then turned.
import type { Geo, MapBase } from "../../core/board/types";
import { gridToPx } from "../../core/geo";
import { number } from "../../core/read";

/** Where the map's picture shows, in the surface's pixels. */
export interface MapRect {
  x: number; // left edge
  y: number; // top edge
  w: number; // width
  h: number; // height
}

/** A picture's own size in pixels. */
export interface Size {
  w: number; // width
  h: number; // height
}

/** The part of a picture that is shown, as shares of its width and height. */
interface Kept {
  l: number; // cut off at the left
  t: number; // at the top
  r: number; // at the right
  b: number; // at the bottom
  w: number; // left over
  h: number; // likewise
}

/** Proportions of a picture that has not told its size yet. */
const USUAL: Size = { w: 16, h: 9 };

/** At least a fiftieth of each side stays. */
function keptOf({ crop }: MapBase): Kept {
  const cut = (side: keyof MapBase["crop"]) => number(crop?.[side], 0, 49, 0) / 100;
  const [l, t, r, b] = [cut("l"), cut("t"), cut("r"), cut("b")];
  return { l, t, r, b, w: Math.max(0.02, 1 - l - r), h: Math.max(0.02, 1 - t - b) };
}

/** Turned by a quarter, a picture's width becomes its height. */
const isQuarter = ({ rot }: MapBase) => rot === 90 || rot === 270;

/** The rectangle of the shown part; `size` is null while it is not known. */
export function rectOf(base: MapBase, size: Size | null, geo: Geo): MapRect {
  const { x, y } = gridToPx(geo, base.gx, base.gy);
  const w = base.cellsAcross * geo.cell;
  if (!size) return { x, y, w, h: (w * USUAL.h) / USUAL.w };
  const kept = keptOf(base);
  const aspect = (size.w * kept.w) / (size.h * kept.h);
  return { x, y, w, h: isQuarter(base) ? w * aspect : w / aspect };
}

/** The shown part as it is before it is turned. */
const unturned = (base: MapBase, { w, h }: MapRect): Size => (isQuarter(base) ? { w: h, h: w } : { w, h });

/** Draws the shown part of a picture or of a video's frame into its rectangle. */
export function drawShown(
  ctx: CanvasRenderingContext2D,
  source: CanvasImageSource,
  size: Size,
  base: MapBase,
  rect: MapRect,
): void {
  const kept = keptOf(base);
  const { w, h } = unturned(base, rect);
  ctx.save();
  ctx.translate(rect.x + rect.w / 2, rect.y + rect.h / 2);
  ctx.rotate((base.rot * Math.PI) / 180);
  if (base.flip) ctx.scale(-1, 1);
  try {
    ctx.drawImage(source, size.w * kept.l, size.h * kept.t, size.w * kept.w, size.h * kept.h, -w / 2, -h / 2, w, h);
  } catch {
    // A frame that is gone by now: the next one is drawn.
  }
  ctx.restore();
}

/** Puts an element that shows the whole picture where only the shown part is seen, in the same place as `drawShown`. */
export function placeElement(el: HTMLElement, base: MapBase, rect: MapRect): void {
  const kept = keptOf(base);
  const shown = unturned(base, rect);
  const w = shown.w / kept.w;
  const h = shown.h / kept.h;
  const middle = { x: (kept.l + kept.w / 2) * w, y: (kept.t + kept.h / 2) * h };
  const cuts = [kept.t, kept.r, kept.b, kept.l];
  const turns = [base.rot ? `rotate(${base.rot}deg)` : "", base.flip ? "scaleX(-1)" : ""].filter(Boolean);
  Object.assign(el.style, {
    left: `${rect.x + rect.w / 2 - middle.x}px`,
    top: `${rect.y + rect.h / 2 - middle.y}px`,
    width: `${w}px`,
    height: `${h}px`,
    clipPath: cuts.some((cut) => cut > 0) ? `inset(${cuts.map((cut) => `${cut * 100}%`).join(" ")})` : "",
    transformOrigin: `${middle.x}px ${middle.y}px`,
    transform: turns.join(" "),
  });
}
