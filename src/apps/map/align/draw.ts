// Painting the picture with the grid as it would lie.
import type { PixelPoint } from "../../../core/board/types";
import { clamp } from "../../../core/geo";
import type { DecodedPicture } from "../images";
import { ALIGN, VOID } from "../pigments";
import type { Alignment } from "../scale";
import { type AlignState, resultOf } from "./state";

const TOO_DENSE = 5; // px a square: below, the preview hides the picture
const FONT = '600 15px "IBM Plex Sans", system-ui, sans-serif';

/** Strokes the same path several times, the widest first. */
function strokes(ctx: CanvasRenderingContext2D, ...lines: (readonly [ink: string, width: number])[]): void {
  for (const [ink, width] of lines) {
    ctx.strokeStyle = ink;
    ctx.lineWidth = width;
    ctx.stroke();
  }
}

/** The lines of a grid where they cross the picture; `W` and `H` are the stage's size. */
function drawGrid(ctx: CanvasRenderingContext2D, s: AlignState, grid: Alignment, W: number, H: number): void {
  const { k, tx, ty, w, h } = s;
  const step = grid.cellPx * k;
  if (step < TOO_DENSE) return;
  const [left, right] = [clamp(tx, 0, W), clamp(tx + w * k, 0, W)];
  const [top, bottom] = [clamp(ty, 0, H), clamp(ty + h * k, 0, H)];
  ctx.beginPath();
  const [x0, y0] = [tx + grid.offsetX * k, ty + grid.offsetY * k];
  for (let i = Math.ceil((left - x0) / step); x0 + i * step <= right; i++) {
    ctx.moveTo(x0 + i * step, top);
    ctx.lineTo(x0 + i * step, bottom);
  }
  for (let i = Math.ceil((top - y0) / step); y0 + i * step <= bottom; i++) {
    ctx.moveTo(left, y0 + i * step);
    ctx.lineTo(right, y0 + i * step);
  }
  ctx.globalAlpha = 0.55;
  strokes(ctx, [ALIGN.halo, 3]);
  ctx.globalAlpha = 1;
  strokes(ctx, [ALIGN.mark, 1.25]);
}

function drawCorner(ctx: CanvasRenderingContext2D, { x, y }: PixelPoint, letter: string): void {
  ctx.beginPath();
  ctx.moveTo(x - 12, y);
  ctx.lineTo(x + 12, y);
  ctx.moveTo(x, y - 12);
  ctx.lineTo(x, y + 12);
  strokes(ctx, [ALIGN.halo, 4], [ALIGN.box, 2]);
  ctx.fillStyle = ALIGN.halo;
  ctx.fillRect(x + 10, y - 30, 22, 22);
  ctx.fillStyle = ALIGN.box;
  ctx.font = FONT;
  ctx.textAlign = "center";
  ctx.textBaseline = "middle";
  ctx.fillText(letter, x + 21, y - 18);
}

function drawBox(ctx: CanvasRenderingContext2D, { x, y }: PixelPoint, side: number): void {
  ctx.beginPath();
  ctx.rect(x, y, side, side);
  strokes(ctx, [ALIGN.halo, 5], [ALIGN.box, 2.5]);
  ctx.beginPath();
  for (const third of [side / 3, (2 * side) / 3]) {
    ctx.moveTo(x + third, y);
    ctx.lineTo(x + third, y + side);
    ctx.moveTo(x, y + third);
    ctx.lineTo(x + side, y + third);
  }
  strokes(ctx, [ALIGN.box, 1.5]);
  ctx.beginPath();
  ctx.rect(x + side - 9, y + side - 9, 18, 18);
  ctx.fillStyle = ALIGN.box;
  ctx.fill();
  strokes(ctx, [ALIGN.halo, 2]);
}

/** Paints everything, on a canvas whose pixels are `ratio` to a px. */
export function drawAlign(ctx: CanvasRenderingContext2D, s: AlignState, pic: DecodedPicture, ratio: number): void {
  const { k, tx, ty } = s;
  const { width, height } = ctx.canvas;
  ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
  ctx.fillStyle = VOID;
  ctx.fillRect(0, 0, width, height);
  ctx.imageSmoothingQuality = s.moving ? "low" : "high";
  ctx.drawImage(pic.src, tx, ty, s.w * k, s.h * k);
  const result = resultOf(s);
  if (result) drawGrid(ctx, s, result, width / ratio, height / ratio);
  const onStage = ({ x, y }: PixelPoint) => ({ x: x * k + tx, y: y * k + ty });
  if (s.method === "points") {
    if (s.a) drawCorner(ctx, onStage(s.a), "A");
    if (s.b) drawCorner(ctx, onStage(s.b), "B");
  }
  if (s.method === "box") drawBox(ctx, onStage(s.box), s.box.side * k);
}
