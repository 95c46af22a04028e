// The dark of a blackout over a map, with a pool of light at each light that stands there.
import type { Geo, Light } from "../../core/board/types";
import { gridToPx, TAU } from "../../core/geo";
import { alpha, BOARD_VOID } from "../../core/palette";
import { surfaceFrom } from "../../core/surface";
import { lightRadii, lightTypeMeta } from "../lights";

/** Paints the dark over w by h of a surface. */
export type PaintDark = (
  ctx: CanvasRenderingContext2D,
  w: number,
  h: number,
  geo: Geo,
  lights: readonly Light[],
  cover: (dark: CanvasRenderingContext2D, w: number, h: number) => void, // paints the dark itself, without pools
) => void;

/** A painter that keeps its surface. The pools are cut there, since cutting the board's own would cut the map on it. */
export function createDark(): PaintDark {
  let surface: HTMLCanvasElement | undefined;
  return (ctx, w, h, geo, lights, cover) => {
    surface = surfaceFrom(surface);
    const width = Math.max(1, Math.round(w));
    const height = Math.max(1, Math.round(h));
    if (surface.width !== width) surface.width = width;
    if (surface.height !== height) surface.height = height;
    const dark = surface.getContext("2d");
    if (!dark) return; // a device out of drawing memory; the next frame tries again
    dark.globalCompositeOperation = "source-over";
    dark.clearRect(0, 0, width, height);
    cover(dark, width, height);
    dark.globalCompositeOperation = "destination-out";
    for (const light of lights) {
      const { x, y } = gridToPx(geo, light.gx, light.gy);
      const radii = lightRadii(lightTypeMeta(light.kind), geo);
      const pool = dark.createRadialGradient(x, y, 0, x, y, radii.dim);
      pool.addColorStop(0, alpha(BOARD_VOID, 1));
      pool.addColorStop(radii.bright / radii.dim, alpha(BOARD_VOID, 0.9));
      pool.addColorStop(1, alpha(BOARD_VOID, 0));
      dark.fillStyle = pool;
      dark.beginPath();
      dark.arc(x, y, radii.dim, 0, TAU);
      dark.fill();
    }
    ctx.drawImage(surface, 0, 0, w, h);
  };
}
