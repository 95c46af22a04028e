// Drawing the world map: the picture, its fog, pins and names, and what the DM is drawing. The canvas changes in frames
// only, at most one of which is pending.
import { clamp } from "../core/geo";
import { type MapMount, type MipLevel, ratioOf } from "./mount";
import { WM_STAGE } from "./view/colours";
import { drawDmOverlays } from "./view/marks";
import { dropNames, writeNames } from "./view/names";
import { dropPicture, pickMip } from "./view/picture";
import { drawPins, isDMView } from "./view/pins";
import { refitView, type StageSize, stageSize } from "./view/place";
import { drawPulled, dropPulled } from "./view/pulled";
import { drawStatus } from "./view/status";

export { fogEraseSegment, makeFogTexture, rebuildFog, setupFog } from "./view/fog";
export { brushRadius } from "./view/marks";
export { dropNames } from "./view/names";
export { buildMips, dropPicture, pickMip, readPicture } from "./view/picture";
export { isDMView, visiblePins } from "./view/pins";
export { clampView, fitView, hasPicture, stageSize, toImg, toScr, zoomAt, zoomTo } from "./view/place";
export { dropPulled } from "./view/pulled";
export { drawStatus } from "./view/status";

const FOG_FOR_DM = 0.62; // opacity

// ---------------------------------------------------------------- frames

/** Asks for a frame. Every change of view, document or tools ends here. */
export function requestRender(m: MapMount): void {
  if (m.destroyed) return;
  m.frame ??= requestAnimationFrame(() => draw(m));
}

/** Has the pins' names ready before the first frame that shows them. */
export async function prepareNames(m: MapMount): Promise<void> {
  if (await writeNames(m)) requestRender(m);
}

function draw(m: MapMount): void {
  m.frame = null;
  if (m.destroyed) return;
  const { canvas } = m.els;
  const stage = stageSize(m);
  const { w, h } = stage;
  const ratio = ratioOf(m);
  resizeCanvas(canvas, Math.round(w * ratio), Math.round(h * ratio));
  const ctx = canvas.getContext("2d");
  if (ctx) {
    ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
    ctx.fillStyle = WM_STAGE;
    ctx.fillRect(0, 0, w, h);
    if (drawPicture(m, ctx, stage, ratio)) {
      if (isDMView(m)) drawDmOverlays(m, ctx);
      if (m.drag?.kind === "pan" && m.drag.moved) drawPulled(m, ctx, stage, ratio);
      else {
        dropPulled(m);
        drawPins(m, ctx, stage, ratio);
      }
    }
  }
  drawStatus(m);
}

/** A canvas that is given its size is cleared and made anew, even when it had it. */
function resizeCanvas(canvas: HTMLCanvasElement, w: number, h: number): void {
  if (!w || !h) return;
  if (canvas.width !== w) canvas.width = w;
  if (canvas.height !== h) canvas.height = h;
}

/** Draws what shows of the picture and of its fog; false when none of it is on the stage. */
function drawPicture(m: MapMount, ctx: CanvasRenderingContext2D, stage: StageSize, ratio: number): boolean {
  const { img, lifted, fogTex, view } = m;
  const level = pickMip(m);
  if (!img || !lifted || !fogTex || !level) return false;
  const { s, ox, oy } = view;
  const { w, h } = img;
  const pad = 2 / s;
  const [x0, x1] = [clamp(-ox / s - pad, 0, w), clamp((stage.w - ox) / s + pad, 0, w)];
  const [y0, y1] = [clamp(-oy / s - pad, 0, h), clamp((stage.h - oy) / s + pad, 0, h)];
  if (x1 <= x0 || y1 <= y0) return false;

  ctx.save();
  // Whole pixels only: half a pixel of fog over half a pixel of the map would let its edge shine through.
  const [left, top] = [Math.ceil((ox + x0 * s) * ratio) / ratio, Math.ceil((oy + y0 * s) * ratio) / ratio];
  const [right, bottom] = [Math.floor((ox + x1 * s) * ratio) / ratio, Math.floor((oy + y1 * s) * ratio) / ratio];
  ctx.beginPath();
  ctx.rect(left, top, right - left, bottom - top);
  ctx.clip();
  ctx.imageSmoothingEnabled = true;
  ctx.imageSmoothingQuality = m.pinch || m.drag?.kind === "pan" ? "low" : "high";
  // By their own sizes, which are whole: the fog has to reach the map's last pixel.
  const region = (from: MipLevel["src"]) => {
    const [kx, ky] = from === img.src ? [1, 1] : [from.width / w, from.height / h];
    ctx.drawImage(
      from,
      ...([x0 * kx, y0 * ky, (x1 - x0) * kx, (y1 - y0) * ky] as const),
      ...([ox + x0 * s, oy + y0 * s, (x1 - x0) * s, (y1 - y0) * s] as const),
    );
  };
  ctx.clearRect(left, top, right - left, bottom - top);
  region(lifted);
  ctx.globalCompositeOperation = "source-in";
  region(level.src);
  ctx.globalCompositeOperation = "destination-over";
  region(fogTex);
  if (isDMView(m)) {
    // The DM sees the map through its fog.
    ctx.globalCompositeOperation = "source-over";
    ctx.globalAlpha = 1 - FOG_FOR_DM;
    region(level.src);
  }
  ctx.restore();
  return true;
}

/** Follows the stage's size. Answers the function that ends it. */
export function watchStage(m: MapMount): () => void {
  const watch = new ResizeObserver(() => {
    refitView(m);
    requestRender(m);
  });
  watch.observe(m.els.stage);
  m.els.canvas.addEventListener("contextrestored", () => requestRender(m));
  return () => {
    watch.disconnect();
    if (m.frame !== null) cancelAnimationFrame(m.frame);
    dropPicture(m);
    dropNames(m);
    dropPulled(m);
  };
}
