// The map layer: a picture or a plain ground, in the light of the scene.

import { byId, LIGHTNING, SURFACES, TINTS, VOID } from "../pigments";
import type { ShowState } from "../showgeo";
import { geoOf } from "../showgeo";

const TILE = 128; // px a side at true scale
const FLECKS = 260;

/** The next number of a sequence that is the same on every device. */
const next = (n: number) => (n * 16807) % 2147483647;

/** A tile of plain ground, speckled so that one sees it move. */
function groundTile(surface: string): HTMLCanvasElement {
  const { ground, fleck } = byId(SURFACES, surface);
  const tile = document.createElement("canvas");
  [tile.width, tile.height] = [TILE, TILE];
  const ctx = tile.getContext("2d");
  if (!ctx) return tile;
  ctx.fillStyle = ground;
  ctx.fillRect(0, 0, TILE, TILE);
  ctx.fillStyle = fleck;
  let seed = 7;
  const draw = () => {
    seed = next(seed);
    return seed;
  };
  for (let i = 0; i < FLECKS; i++) {
    const [x, y, size] = [draw() % TILE, draw() % TILE, draw()];
    ctx.fillRect(x, y, 1 + (size % 2), 1 + ((size >> 3) % 2));
  }
  return tile;
}

/** Answers what paints the map layer of a view; the layer's own pixels are `ratio` to a px. */
export function groundPainter(s: ShowState): (ctx: CanvasRenderingContext2D, ratio: number) => void {
  let tile: { surface: string; pattern: CanvasPattern | null } | null = null;

  return (ctx, ratio) => {
    const { rec, pic, W, H, tx, ty, z } = s;
    ctx.setTransform(1, 0, 0, 1, 0, 0);
    ctx.fillStyle = VOID;
    ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height);
    ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
    if (pic) {
      const { scale } = geoOf(s);
      ctx.imageSmoothingQuality = s.moving ? "low" : "high";
      ctx.drawImage(pic.src, tx, ty, pic.w * scale, pic.h * scale);
    } else if (rec.kind === "blank") {
      const { surface } = rec;
      if (tile?.surface !== surface) tile = { surface, pattern: ctx.createPattern(groundTile(surface), "repeat") };
      tile.pattern?.setTransform(new DOMMatrix([z, 0, 0, z, tx, ty]));
      ctx.fillStyle = tile.pattern ?? byId(SURFACES, surface).ground;
      ctx.fillRect(0, 0, W + 1, H + 1);
    }
    const { color, strength } = byId(TINTS, s.tint);
    if (color) {
      ctx.globalCompositeOperation = "multiply";
      ctx.globalAlpha = strength;
      ctx.fillStyle = color;
      ctx.fillRect(0, 0, W + 1, H + 1);
      ctx.globalCompositeOperation = "source-over";
    }
    if (s.flash > 0) {
      ctx.globalAlpha = s.flash;
      ctx.fillStyle = LIGHTNING;
      ctx.fillRect(0, 0, W + 1, H + 1);
    }
    ctx.globalAlpha = 1;
  };
}
