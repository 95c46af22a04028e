// How a player character's token looks, whoever places it.
import { PARTY_TOKEN_PIGMENT } from "./palette";

/** The ring of a player character's token. */
export const PC_TOKEN_COLOR = PARTY_TOKEN_PIGMENT;

const TOKEN_PX = 72;
const QUALITY = 0.78;
const PATIENCE_MS = 1500;

/** Draws the largest square from a picture's middle into the one at (x, y) of the surface. */
export function drawMiddle(
  c: CanvasRenderingContext2D,
  picture: HTMLImageElement,
  x: number,
  y: number,
  side: number,
): void {
  const { naturalWidth: w, naturalHeight: h } = picture;
  const cut = Math.min(w, h);
  c.drawImage(picture, (w - cut) / 2, (h - cut) / 2, cut, cut, x, y, side, side);
}

/**
 * Makes the small picture of a token from a character's portrait and hands it to `done`, once: a JPEG of 72 pixels a side as
 * a data address, or null when there is none within 1.5 s. Send the token only then; without a portrait `done` runs at once.
 */
export function tokenThumb(src: string | null | undefined, done: (img: string | null) => void): void {
  if (typeof src !== "string" || !src.startsWith("data:image/")) {
    done(null);
    return;
  }
  let isAnswered = false;
  const answer = (img: string | null) => {
    if (isAnswered) return;
    isAnswered = true;
    done(img);
  };
  setTimeout(answer, PATIENCE_MS, null);
  const portrait = new Image();
  portrait.addEventListener("error", () => answer(null));
  portrait.addEventListener("load", () => answer(shrink(portrait)));
  portrait.src = src;
}

/** The token's picture; null on a device without memory for it. A token is never kept back for its picture. */
function shrink(portrait: HTMLImageElement): string | null {
  try {
    const surface = document.createElement("canvas");
    surface.width = TOKEN_PX;
    surface.height = TOKEN_PX;
    const c = surface.getContext("2d");
    if (!c) return null;
    drawMiddle(c, portrait, 0, 0, TOKEN_PX);
    const img = surface.toDataURL("image/jpeg", QUALITY);
    return img.startsWith("data:image/jpeg") ? img : null;
  } catch {
    return null;
  }
}
