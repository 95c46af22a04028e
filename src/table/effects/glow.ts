// Gradients around an effect's middle. They are made for a radius of 1 and stretched, so that no zoom needs new ones.
import { alpha } from "../../core/palette";
import { createGradientCache } from "../gradients";
import type { FxBody } from "./outline";

/** A gradient's colour at a share of its way, with its opacity. */
export type Stop = readonly [at: number, colour: string, opacity: number];

/** From where to where a gradient runs, in radii: a ring's two edges, or the ends of a diagonal band. */
export type Course = readonly [from: number, to: number] | "across";

const gradients = createGradientCache(96);

/** Forgets the gradients kept for reuse. Drawing never needs it. */
export const clearFxGradientCache = gradients.clear;

/** A gradient around the point (0, 0). */
export function gradient(ctx: CanvasRenderingContext2D, course: Course, stops: readonly Stop[]): CanvasGradient {
  const shade =
    course === "across"
      ? ctx.createLinearGradient(-1, -1, 1, 1)
      : ctx.createRadialGradient(0, 0, course[0], 0, 0, course[1]);
  for (const [at, colour, opacity] of stops) shade.addColorStop(at, alpha(colour, opacity));
  return shade;
}

/** The same gradient each time that this surface asks by that name. */
export function keptGradient(
  ctx: CanvasRenderingContext2D,
  name: string,
  course: Course,
  stops: readonly Stop[],
): CanvasGradient {
  return gradients.take(ctx, name, () => gradient(ctx, course, stops));
}

/** Fills a body's box with a gradient that is stretched to its radius. */
export function fillGlow(ctx: CanvasRenderingContext2D, shade: CanvasGradient, body: FxBody, A: number): void {
  const { x, y, r, box } = body;
  ctx.globalAlpha = A;
  ctx.fillStyle = shade;
  ctx.transform(r, 0, 0, r, x, y);
  ctx.fillRect((box[0] - x) / r, (box[1] - y) / r, box[2] / r, box[3] / r);
  ctx.transform(1 / r, 0, 0, 1 / r, -x / r, -y / r); // many times cheaper than to save and restore the surface
  ctx.globalAlpha = 1;
}
