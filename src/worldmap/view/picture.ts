// The map's picture, which may have 50 million pixels: reducing it must not hold up the page.
import { closePicture, decodePicture, type Picture } from "../../core/picture";
import type { MapMount, MipLevel } from "../mount";
import type { Steps } from "../slices";
import { CANVAS_AREA, clipTo, surface } from "./fog";

const MIP_MIN = 2048; // px: narrower copies are not halved again
const BAND = 256; // px: so much of a copy's height is drawn at once

const addressOf = (path: string) => encodeURI(path).replace(/[?#]/g, encodeURIComponent);

/** Reads and decodes a picture. Fails when there is none, or none that can be shown. */
export async function readPicture(path: string): Promise<Picture> {
  const answer = await fetch(addressOf(path));
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return decodePicture(await answer.blob());
}

/** Makes the smaller copies of a picture, a step at a time. */
export function* buildMips(m: MapMount, { src, w, h }: Picture): Steps {
  m.mips = [{ src, k: 1 }];
  // Once a graphics processor has the picture in its own size, it reduces that one, and later zooms into it without a halt.
  surface(1, 1)?.drawImage(src, 0, 0, 1, 1, 0, 0, 1, 1);
  yield "pause";
  let k = 1;
  while (w > MIP_MIN) {
    [w, h, k] = [Math.round(w / 2), Math.round(h / 2), k / 2];
    // Without a copy of this size the larger one is drawn.
    const ctx = w * h <= CANVAS_AREA ? surface(w, h) : null;
    if (!ctx) continue;
    const larger = m.mips.at(-1)!.src;
    m.mips.push({ src: ctx.canvas, k });
    ctx.imageSmoothingQuality = "high";
    for (let y = 0; y < h; y += BAND) {
      ctx.save();
      clipTo(ctx, { x: 0, y, w, h: BAND });
      ctx.drawImage(larger, 0, 0, w, h);
      ctx.restore();
      yield "pause";
    }
  }
}

/** The smallest copy with at least one pixel for each of the stage. */
export function pickMip({ mips, view }: Pick<MapMount, "mips" | "view">): MipLevel | undefined {
  return mips.findLast(({ k }) => k >= view.s) ?? mips[0];
}

/** Drops the picture with its copies and its fog, and the one that is on its way. */
export function dropPicture(m: MapMount): void {
  // Some phones have room for few large canvases, and free them late.
  const copies = m.mips.slice(1).map(({ src }) => src as HTMLCanvasElement);
  for (const canvas of [...copies, m.lifted, m.fogTex, m.scratch]) if (canvas) canvas.width = 0;
  if (m.img !== m.replaced?.img) closePicture(m.img);
  const fog = { lifted: null, fogTex: null, scratch: null };
  Object.assign(m, { img: null, imgPath: "", loading: null, mips: [], ...fog });
}
