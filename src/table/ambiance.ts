// The scene's mood: a wash over the map or a ground of its own, drifting light, fireflies, and the dark of a blackout.
import type { BoardState, Geo } from "../core/board/types";
import { clamp, hsla, TAU } from "../core/geo";
import {
  alpha,
  BG_L_FLOOR,
  BLOB_L,
  BOARD_VOID,
  DOOM_PULSE,
  type Glow,
  IMPLOSION_BLOOM,
  LAMP_PIGMENT,
  MOTE_PIGMENT,
} from "../core/palette";
import { approach, distance, doomShare, type Look, targetLook } from "./ambiance/look";
import { LAMPS, makeBlobs, makeMotes, makePulses } from "./ambiance/parts";
import { createDark } from "./ambiance/pools";
import { createGradientCache } from "./gradients";

export { type Look, PRESETS, SCENE_NAMES, targetLook } from "./ambiance/look";

/** What the layer reads of a board. */
export type MoodBoard = Pick<BoardState, "scene" | "doom" | "motion" | "mapTint" | "ambiance" | "lights">;

/** How to paint a frame. */
export interface MoodPaint {
  overlay?: boolean; // a map shows beneath: tint it instead of covering it
  canSkip?: boolean; // the surface is this layer's alone and still shows its last frame
  noClear?: boolean; // the surface is shared; never together with `canSkip`
  geo?: Geo; // for the pools of light in a blackout
}

/** A window's mood. */
export interface AmbianceLayer {
  /**
   * Paints w by h of the surface, `dt` seconds after the last frame, at `now` in ms. False when it left out a frame that
   * would have changed nothing.
   */
  render: (
    ctx: CanvasRenderingContext2D,
    w: number,
    h: number,
    state: MoodBoard,
    dt: number,
    now: number,
    opts?: MoodPaint,
  ) => boolean;
  /** Flashes, for a live change to the scene "implosion"; never for one that is replayed. */
  triggerImplosion: () => void;
}

/** Looks closer than this are the same. */
const SETTLED = 0.01;

/** A map's tint where the board names none, which is also where the vignette is whole. */
const USUAL_TINT = 0.3;

/** How long a flash lasts, and how long the layer goes on painting for it, in ms. */
const BLOOM_MS = 2000;
const BLOOM_FRAMES_MS = 2100;

// Of the whole page, so that a window can ask what moves without a layer.
let look: Look | null = null; // as the last frame had it
let flashStart = -1e9; // on the page's clock, in ms
let flashes = 0;

const gradients = createGradientCache(64);

/** Forgets the gradients kept for reuse. Drawing never needs it. */
export const clearAmbianceGradientCache = gradients.clear;

/** How many flashes this page has started. */
export const implosionCount = (): number => flashes;

const isOn = (state: MoodBoard, key: keyof BoardState["ambiance"]) => state.ambiance?.[key] !== false;

/** Whether something of this look moves. */
const isMoving = (state: MoodBoard, { blobA, moteA, violet, lamps }: Look) =>
  state.motion > 0 &&
  ((isOn(state, "dapple") && blobA > 0.008) || (isOn(state, "motes") && moteA > 0.02) || violet > 0.01 || lamps > 0.01);

const isFlashing = (state: MoodBoard, now: number) => state.scene === "implosion" && now - flashStart < BLOOM_FRAMES_MS;

/** Whether the layer needs new frames of its own accord. */
export function isAnimating(state: MoodBoard): boolean {
  const target = targetLook(state);
  return !look || distance(look, target) >= SETTLED || isMoving(state, target) || isFlashing(state, performance.now());
}

/** The surface and the area that one frame covers. */
interface Area {
  ctx: CanvasRenderingContext2D;
  w: number;
  h: number;
}

type Stops = readonly (readonly [at: number, colour: string])[];

function radial(ctx: CanvasRenderingContext2D, x: number, y: number, from: number, to: number, stops: Stops) {
  const gradient = ctx.createRadialGradient(x, y, from, x, y, to);
  for (const [at, colour] of stops) gradient.addColorStop(at, colour);
  return gradient;
}

/** A soft disc around a point given in shares of the area. Its gradient serves every place and strength. */
function drawGlow(
  { ctx, w, h }: Area,
  x: number,
  y: number,
  size: number,
  strength: number,
  key: string,
  stops: () => Stops,
) {
  const r = size * Math.min(w, h);
  ctx.translate(x * w, y * h);
  ctx.globalAlpha = clamp(strength, 0, 1);
  ctx.fillStyle = gradients.take(ctx, `${key}·${r}`, () => radial(ctx, 0, 0, 0, r, stops()));
  ctx.fillRect(-r, -r, 2 * r, 2 * r);
  ctx.translate(-x * w, -y * h);
}

/** The dark that closes in from the edges. */
function drawVignette({ ctx, w, h }: Area, closed: number): void {
  const vig = clamp(closed, 0, 1);
  if (vig <= 0.02) return;
  const outer = Math.hypot(w, h) / 2;
  const stops: Stops = [
    [0, alpha(BOARD_VOID, 0)],
    [1, alpha(BOARD_VOID, 0.55 + 0.45 * vig)],
  ];
  ctx.globalAlpha = 1;
  ctx.fillStyle = gradients.take(ctx, `vignette·${w / 2}·${h / 2}·${vig}`, () =>
    radial(ctx, w / 2, h / 2, outer * (1 - vig) * 0.95, outer, stops),
  );
  ctx.fillRect(0, 0, w, h);
}

/** The flash of a shock: white that opens from the middle, stays a moment and goes. */
function drawBloom({ ctx, w, h }: Area, t: number): void {
  if (t < 0 || t >= BLOOM_MS) return;
  const strength = t < 300 ? t / 300 : Math.max(0, 1 - Math.max(0, t - 1100) / 900);
  if (strength <= 0.003) return;
  const radius = (0.3 + 0.9 * Math.min(1, t / 1400)) * Math.max(w, h);
  const { core, mid, edge }: Glow = IMPLOSION_BLOOM;
  ctx.globalAlpha = 1;
  ctx.fillStyle = radial(ctx, w / 2, h / 2, 0, radius, [
    [0, alpha(core, strength)],
    [0.7, alpha(mid, 0.85 * strength)],
    [1, alpha(edge, 0.5 * strength)],
  ]);
  ctx.fillRect(0, 0, w, h);
}

/** The layer of this page, which has only one: the look it is moving from belongs to the page. */
export function createAmbiance(): AmbianceLayer {
  const blobs = makeBlobs();
  const motes = makeMotes();
  const pulses = makePulses();
  const paintDark = createDark();
  let lampTime = 0; // seconds that the lamps have burnt

  /** Paints what lies beneath all light; answers whether it brought the vignette along. */
  const paintGround = (
    area: Area,
    now: Look,
    state: MoodBoard,
    breath: number,
    tint: number,
    opts: MoodPaint,
  ): boolean => {
    const { ctx, w, h } = area;
    const isDark = state.scene === "blackout";
    if (!opts.noClear) ctx.clearRect(0, 0, w, h);
    const wash = opts.overlay
      ? hsla(now.bgH, now.bgS, Math.max(BG_L_FLOOR, now.bgL) * breath, isDark ? 0.92 : tint)
      : hsla(now.bgH, now.bgS, now.bgL * breath, 1);
    if (opts.overlay && isDark && opts.geo && state.lights.length) {
      paintDark(ctx, w, h, opts.geo, state.lights, (dark, width, height) => {
        dark.fillStyle = wash;
        dark.fillRect(0, 0, width, height);
        drawVignette({ ctx: dark, w: width, h: height }, now.vig);
      });
      return true;
    }
    if (opts.overlay && !isDark && tint <= 0) return false;
    ctx.fillStyle = wash;
    ctx.fillRect(0, 0, w, h);
    return false;
  };

  const paintCanopy = (area: Area, now: Look, breath: number, step: number, pace: number, gain: number) => {
    for (const blob of blobs) {
      blob.p1 += step * blob.w1 * pace;
      blob.p2 += step * blob.w2 * pace;
      const strength = now.blobA * blob.a * breath * 0.5 * gain;
      if (strength <= 0.004) continue;
      const hue = blob.isSecond ? now.blobH2 : now.blobH;
      const x = blob.x0 + Math.sin(blob.p1) * blob.ax;
      const y = blob.y0 + Math.sin(blob.p2) * blob.ay;
      drawGlow(area, x, y, blob.r, strength, `canopy·${hue.toFixed(1)}·${now.blobS.toFixed(1)}`, () => [
        [0, hsla(hue, now.blobS, BLOB_L[0], 1)],
        [0.55, hsla(hue, now.blobS, BLOB_L[1], 0.45)],
        [1, hsla(hue, now.blobS, BLOB_L[2], 0)],
      ]);
    }
  };

  const paintPulses = (area: Area, now: Look, breath: number, step: number, doom: number) => {
    for (const pulse of pulses) {
      pulse.phase += step * (0.5 + doomShare(doom) * 1.1);
      const strength = now.violet * (0.26 + 0.2 * Math.sin(pulse.phase)) * breath;
      if (strength <= 0.004) continue;
      drawGlow(area, pulse.x, pulse.y, pulse.r, strength, "pulse", () => [
        [0, alpha(DOOM_PULSE.core, 0.55)],
        [1, alpha(DOOM_PULSE.edge, 0)],
      ]);
    }
  };

  const paintLamps = (area: Area, now: Look, step: number) => {
    lampTime += step;
    for (const { x, y, r, phase } of LAMPS) {
      const flicker = 0.5 + 0.08 * Math.sin(1.4 * lampTime + phase) + 0.04 * Math.sin(3.7 * lampTime + 2 * phase);
      drawGlow(area, x, y, r, now.lamps * flicker, "lamp", () => [
        [0, alpha(LAMP_PIGMENT.core, 0.8)],
        [0.5, alpha(LAMP_PIGMENT.mid, 0.35)],
        [1, alpha(LAMP_PIGMENT.edge, 0)],
      ]);
    }
  };

  const paintMotes = ({ ctx, w, h }: Area, now: Look, breath: number, step: number, pace: number) => {
    const disc = (x: number, y: number, radius: number, colour: string, strength: number) => {
      ctx.globalAlpha = clamp(strength, 0, 1);
      ctx.fillStyle = colour;
      ctx.beginPath();
      ctx.arc(x, y, radius, 0, TAU);
      ctx.fill();
    };
    // What leaves on one side comes back on the other.
    const wrap = (at: number) => (at < -0.02 ? 1.02 : at > 1.02 ? -0.02 : at);
    for (const mote of motes) {
      mote.x = wrap(mote.x + mote.vx * step * pace * 4);
      mote.y = wrap(mote.y + mote.vy * step * pace * 4);
      mote.tw += step * mote.tws;
      const strength = now.moteA * (0.35 + 0.55 * (0.5 + 0.5 * Math.sin(mote.tw))) * breath;
      if (strength <= 0.02) continue;
      disc(mote.x * w, mote.y * h, 3 * mote.r, MOTE_PIGMENT.halo, 0.25 * strength);
      disc(mote.x * w, mote.y * h, mote.r, MOTE_PIGMENT.core, strength);
    }
  };

  return {
    triggerImplosion: () => {
      flashStart = performance.now();
      flashes++;
    },

    render: (ctx, w, h, state, dt, now, opts = {}) => {
      const target = targetLook(state);
      const shown = look ?? target; // the first frame shows the scene at once
      const isSettled = distance(shown, target) < SETTLED;
      if (isSettled) Object.assign(shown, target);
      look = shown;
      const isBreathing = isOn(state, "breath") && (shown.bgL > 0.05 || !!opts.overlay);
      if (opts.canSkip && isSettled && !isMoving(state, shown) && !isBreathing && !isFlashing(state, now)) return false;
      approach(shown, target, dt);

      const area: Area = { ctx, w, h };
      const tint = Number.isFinite(state.mapTint) ? clamp(state.mapTint, 0, 1) : USUAL_TINT;
      const breath = isOn(state, "breath") ? 1 + 0.05 * Math.sin((TAU * now) / 20_000) : 1;
      const step = state.motion > 0 ? dt : 0; // nothing drifts on a board that is held still
      const motion = shown.motion * state.motion;

      ctx.save();
      ctx.globalCompositeOperation = "source-over";
      ctx.globalAlpha = 1;
      const hasVignette = paintGround(area, shown, state, breath, tint, opts);
      ctx.globalCompositeOperation = "lighter";
      if (isOn(state, "dapple")) paintCanopy(area, shown, breath, step, 0.15 + motion, opts.overlay ? 0.55 : 1);
      if (shown.violet > 0.01) paintPulses(area, shown, breath, step, state.doom);
      if (shown.lamps > 0.01) paintLamps(area, shown, step);
      if (isOn(state, "motes") && shown.moteA > 0.02) paintMotes(area, shown, breath, step, 0.2 + motion);
      ctx.globalCompositeOperation = "source-over";
      // Over a map the vignette follows the tint.
      const follows = opts.overlay && state.scene !== "blackout" ? Math.min(1, tint / USUAL_TINT) : 1;
      if (!hasVignette) drawVignette(area, clamp(shown.vig, 0, 1) * follows);
      if (state.scene === "implosion") drawBloom(area, now - flashStart);
      ctx.restore();
      return true;
    },
  };
}
