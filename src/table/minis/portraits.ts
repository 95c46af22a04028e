// The pictures within the rings. Each is decoded once and then shared by every board of the page.
import { drawMiddle } from "../../core/character-token";
import { circle, keepNewest } from "../ink";

const PORTRAITS_MAX = 256; // more than the tokens of a board

const portraits = new Map<string, HTMLImageElement>();

/** A token's picture, which may still be on its way: then the event "jw:mini-image" says when it is ready. */
function portraitOf(src: string): HTMLImageElement {
  const known = portraits.get(src);
  if (known) return known;
  const picture = new Image();
  picture.addEventListener("load", () => dispatchEvent(new Event("jw:mini-image")));
  picture.src = src;
  return keepNewest(portraits, src, picture, PORTRAITS_MAX);
}

/** Draws a picture's middle square into the circle around (x, y), once it is ready. */
export function drawPortrait(
  c: CanvasRenderingContext2D,
  src: string,
  x: number,
  y: number,
  radius: number,
  A: number,
): void {
  if (radius < 4) return;
  const picture = portraitOf(src);
  if (!picture.complete || !picture.naturalWidth) return;
  c.save();
  circle(c, x, y, radius);
  c.clip();
  c.globalAlpha = A;
  drawMiddle(c, picture, x - radius, y - radius, 2 * radius);
  c.restore();
}
