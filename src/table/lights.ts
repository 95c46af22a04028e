// Torches and other lights on a board. They add up where they overlap, and nothing ever dims them.
import type { BoardState, Geo, Light, LightKind } from "../core/board/types";
import { ftToPx, gridToPx } from "../core/geo";
import { alpha, BOARD_VOID, type LampPigment, LIGHT_PIGMENTS, lighten } from "../core/palette";
import { createGradientCache } from "./gradients";
import { circle, drawAnchor, HIGHLIGHT } from "./ink";

/** One kind of light. Either it has its own colours, or the DM picks one. */
export type LightType = LightNature &
  (
    | { colorable?: false; pig: LampPigment } // colours from its middle outward
    | { colorable: true; defColor: string } // hex, until one is picked
  );

/** What every kind has. */
export interface LightNature {
  id: LightKind; // as the board names it
  label: string; // as people see it
  bright: number; // radius of the bright light in feet
  dim: number; // of the dim light, from the same middle
  flick: number; // depth of the flicker, 0 to 1
  sp: number; // its speed in radians a second
  sp2: number; // likewise, of its second wave
  wander: number; // how far the hot spot drifts, in squares
}

const TORCH: LightType = {
  id: "torch",
  label: "Torch",
  bright: 20,
  dim: 40,
  pig: LIGHT_PIGMENTS.torch,
  flick: 0.14,
  sp: 7.3,
  sp2: 11.9,
  wander: 0.06,
};

/** The kinds, in the order of a picker. */
export const LIGHT_TYPES: readonly LightType[] = [
  TORCH,
  {
    id: "lantern",
    label: "Lantern",
    bright: 30,
    dim: 60,
    pig: LIGHT_PIGMENTS.lantern,
    flick: 0.045,
    sp: 2.7,
    sp2: 4.3,
    wander: 0.02,
  },
  {
    id: "candle",
    label: "Candle",
    bright: 5,
    dim: 10,
    pig: LIGHT_PIGMENTS.candle,
    flick: 0.2,
    sp: 9.7,
    sp2: 15.3,
    wander: 0.05,
  },
  {
    id: "fey",
    label: "Fey glow",
    bright: 15,
    dim: 30,
    colorable: true,
    defColor: LIGHT_PIGMENTS.fey.def,
    flick: 0.28,
    sp: 0.9,
    sp2: 1.5,
    wander: 0.04,
  },
  {
    id: "ember",
    label: "Ember bed",
    bright: 10,
    dim: 20,
    pig: LIGHT_PIGMENTS.ember,
    flick: 0.1,
    sp: 0.55,
    sp2: 0.9,
    wander: 0.14,
  },
];

const MARKER_EDGE = alpha(BOARD_VOID, 0.7);

/** The kind of that name, or else the torch. */
export function lightTypeMeta(kind: string | null | undefined): LightType {
  return LIGHT_TYPES.find(({ id }) => id === kind) ?? TORCH;
}

/** Whether the lights flicker, so that they need new frames. */
export function lightsAnimated({ lights, motion }: Pick<BoardState, "lights" | "motion">): boolean {
  return lights.length > 0 && motion > 0;
}

/** The colour that stands for a light where its glow does not show. */
const markerOf = (type: LightType, color: string | null | undefined) =>
  type.colorable ? color || type.defColor : type.pig.marker;

/** Bright and dim radius in the surface's pixels; on the smallest board a light is still a dot with a rim. */
export function lightRadii(type: Pick<LightNature, "bright" | "dim">, geo: Geo): { bright: number; dim: number } {
  const bright = Math.max(2, ftToPx(geo, type.bright));
  return { bright, dim: Math.max(bright + 1, ftToPx(geo, type.dim)) };
}

/** Where in its flicker a light begins: the same in every window, and different for each light. */
function seedOf(id: string): number {
  let hash = 0;
  for (let i = 0; i < id.length; i++) hash = (Math.imul(hash, 31) + id.charCodeAt(i)) | 0;
  return ((hash >>> 0) % 6283) / 1000;
}

/** A light's two glows around the surface's origin. */
interface Glows {
  dim: CanvasGradient;
  core: CanvasGradient;
}

const gradients = createGradientCache<Glows>(64);

/** Forgets the gradients kept for reuse. Drawing never needs it. */
export const clearLightGradientCache = gradients.clear;

/** The flicker is the opacity with which these are painted, so they stay the same from frame to frame. */
function glowsOf(ctx: CanvasRenderingContext2D, light: Light, type: LightType, bright: number, dim: number): Glows {
  const key = `${light.kind}·${light.color ?? ""}·${bright.toFixed(2)}·${dim.toFixed(2)}`;
  return gradients.take(ctx, key, () => {
    const glow = (radius: number, stops: readonly (readonly [at: number, colour: string, opacity: number])[]) => {
      const gradient = ctx.createRadialGradient(0, 0, 0, 0, 0, radius);
      for (const [at, colour, opacity] of stops) gradient.addColorStop(at, alpha(colour, opacity));
      return gradient;
    };
    const rim = bright / dim;
    if (type.colorable) {
      const colour = markerOf(type, light.color);
      return {
        dim: glow(dim, [
          [0, colour, 0.2],
          [rim, colour, 0.13],
          [1, colour, 0],
        ]),
        core: glow(bright, [
          [0, lighten(colour, 0.55), 0.3],
          [1, colour, 0],
        ]),
      };
    }
    const { pig } = type;
    return {
      dim: glow(dim, [
        [0, pig.dimA, 0.22],
        [rim, pig.dimB, 0.14],
        [1, pig.dimC, 0],
      ]),
      core: glow(bright, [
        [0, pig.coreA, 0.34],
        [0.4, pig.coreB, 0.2],
        [1, pig.coreC, 0],
      ]),
    };
  });
}

/** How to draw the lights. */
export interface LightPaint {
  motion?: number; // the board's; 0 holds them still
  markers?: boolean; // with the handles by which the DM moves them
  hoverId?: string | null; // with `markers`: shows how far this one is bright
}

// Lights held still stay as the last moving frame of the page had them.
let lastLiveTime = 0;

/** Draws the lights; `now` is the frame's time stamp in ms. Leaves the context's blending and opacity as they were. */
export function drawLights(
  ctx: CanvasRenderingContext2D,
  lights: readonly Light[] | null | undefined,
  geo: Geo,
  now: number,
  opts: LightPaint = {},
): void {
  if (!lights?.length) return;
  if (opts.motion !== 0) lastLiveTime = now;
  const t = lastLiveTime / 1000;
  ctx.save();
  ctx.globalCompositeOperation = "lighter";
  const opacity = ctx.globalAlpha;
  for (const light of lights) {
    const type = lightTypeMeta(light.kind);
    const { flick, sp, sp2, wander } = type;
    const seed = seedOf(light.id);
    const wave = (speed: number, from: number) => flick * (0.5 + 0.5 * Math.sin(t * speed + from));
    const { bright, dim } = lightRadii(type, geo);
    const { x, y } = gridToPx(geo, light.gx, light.gy);
    const drift = wander * geo.cell;
    const glows = glowsOf(ctx, light, type, bright, dim);
    const left = x + Math.sin(0.7 * t + seed) * drift;
    const top = y + Math.cos(0.5 * t + 1.3 * seed) * drift;
    ctx.translate(left, top);
    ctx.globalAlpha = opacity * (1 - wave(sp, seed) - 0.45 * wave(sp2, 1.7 * seed));
    ctx.fillStyle = glows.dim;
    ctx.fillRect(-dim, -dim, 2 * dim, 2 * dim);
    ctx.fillStyle = glows.core;
    ctx.fillRect(-bright, -bright, 2 * bright, 2 * bright);
    ctx.translate(-left, -top);
  }
  ctx.restore();
  if (opts.markers) drawMarkers(ctx, lights, geo, opts.hoverId);
}

function drawMarkers(
  ctx: CanvasRenderingContext2D,
  lights: readonly Light[],
  geo: Geo,
  hoverId: string | null | undefined,
): void {
  ctx.save();
  ctx.lineWidth = 1;
  for (const light of lights) {
    const type = lightTypeMeta(light.kind);
    const { x, y } = gridToPx(geo, light.gx, light.gy);
    ctx.globalAlpha = 0.85;
    ctx.fillStyle = markerOf(type, light.color);
    ctx.strokeStyle = MARKER_EDGE;
    circle(ctx, x, y, Math.max(3, 0.12 * geo.cell));
    ctx.fill();
    ctx.stroke();
    if (light.id !== hoverId) continue;
    ctx.globalAlpha = 0.9;
    ctx.strokeStyle = HIGHLIGHT;
    ctx.setLineDash([4, 4]);
    circle(ctx, x, y, lightRadii(type, geo).bright);
    ctx.stroke();
    ctx.setLineDash([]);
  }
  ctx.restore();
}

/** Draws a light that is about to be placed. `color` counts where one can be picked; `t` is in seconds. */
export function drawLightGhost(
  ctx: CanvasRenderingContext2D,
  geo: Geo,
  kind: LightKind,
  color: string | null | undefined,
  gx: number,
  gy: number,
  t: number,
): void {
  const type = lightTypeMeta(kind);
  const { bright, dim } = lightRadii(type, geo);
  const { x, y } = gridToPx(geo, gx, gy);
  ctx.save();
  ctx.strokeStyle = markerOf(type, color);
  ctx.lineWidth = 2;
  ctx.setLineDash([8, 6]);
  ctx.globalAlpha = 0.5 + 0.1 * Math.sin(3 * t);
  circle(ctx, x, y, bright);
  ctx.stroke();
  ctx.setLineDash([3, 7]);
  ctx.globalAlpha = 0.3;
  circle(ctx, x, y, dim);
  ctx.stroke();
  ctx.setLineDash([]);
  ctx.globalAlpha = 0.85;
  drawAnchor(ctx, x, y);
  ctx.restore();
}

/** Whether the surface's point (x, y) is on the light's handle. */
export function lightHit(l: Pick<Light, "gx" | "gy">, geo: Geo, x: number, y: number): boolean {
  const at = gridToPx(geo, l.gx, l.gy);
  const reach = Math.max(12, 0.45 * geo.cell);
  return (x - at.x) ** 2 + (y - at.y) ** 2 <= reach ** 2;
}
