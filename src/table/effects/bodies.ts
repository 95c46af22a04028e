// The insides of the areas, one painter a style.
import type { FxStyle } from "../../core/board/types";
import { TAU } from "../../core/geo";
import { FX_PIGMENTS } from "../../core/palette";
import { type Course, fillGlow, gradient, keptGradient, type Stop } from "./glow";
import type { FxBody } from "./outline";
import type { FxRuntime } from "./runtime";

/** What a painter works with. */
export interface Brush extends FxBody {
  ctx: CanvasRenderingContext2D; // clipped to the area
  rt: FxRuntime;
  A: number; // factor on every opacity
  t: number; // seconds
}

const FULL: Course = [0, 1.05];
const { sin, cos } = Math;

/** Fills the area with one colour. */
function wash({ ctx, box, A }: Brush, colour: string, opacity: number): void {
  ctx.globalAlpha = opacity * A;
  ctx.fillStyle = colour;
  ctx.fillRect(...box);
  ctx.globalAlpha = 1;
}

/** Fills the area with a still glow. */
function glow(brush: Brush, name: string, course: Course, ...stops: Stop[]): void {
  fillGlow(brush.ctx, keptGradient(brush.ctx, name, course, stops), brush, brush.A);
}

/** Fills the area with a glow whose stops change from frame to frame. */
function flicker(brush: Brush, ...stops: Stop[]): void {
  fillGlow(brush.ctx, gradient(brush.ctx, FULL, stops), brush, brush.A);
}

function dot({ ctx, A }: Brush, x: number, y: number, r: number, colour: string, opacity: number): void {
  ctx.globalAlpha = opacity * A;
  ctx.fillStyle = colour;
  ctx.beginPath();
  ctx.arc(x, y, r, 0, TAU);
  ctx.fill();
  ctx.globalAlpha = 1;
}

/** A soft round patch, strongest in its middle. */
function puff(brush: Brush, name: string, colour: string, x: number, y: number, r: number, opacity: number): void {
  const shade = keptGradient(
    brush.ctx,
    name,
    [0, 1],
    [
      [0, colour, 1],
      [1, colour, 0],
    ],
  );
  fillGlow(brush.ctx, shade, { x, y, r, box: [x - r, y - r, 2 * r, 2 * r] }, opacity * brush.A);
}

/** Strokes what `trace` adds to a new path. */
function line({ ctx, A }: Brush, width: number, colour: string, opacity: number, trace: () => void): void {
  ctx.globalAlpha = opacity * A;
  ctx.strokeStyle = colour;
  ctx.lineWidth = width;
  ctx.beginPath();
  trace();
  ctx.stroke();
  ctx.globalAlpha = 1;
}

/** Every style's inside. */
export const BODIES: Readonly<Record<FxStyle, (brush: Brush) => void>> = {
  fire: (brush) => {
    const { core, mid, edge, spark } = FX_PIGMENTS.fire;
    const { x, y, r, t, rt } = brush;
    const flame = 0.8 + 0.2 * sin(8.3 * t + rt.seed) * sin(5.1 * t + 1.7 * rt.seed);
    flicker(brush, [0, core, 0.6 * flame], [0.5, mid, 0.42 * flame], [1, edge, 0.22]);
    rt.parts.forEach((part, i) => {
      const angle = part.a + t * (i % 2 ? 0.4 : -0.4);
      const lick = 0.6 * flame * (0.75 + 0.25 * sin(3.1 * t + part.ph));
      const [name, hue] = i % 3 ? ["ember", mid] : ["flame", core];
      const far = part.d * 0.75 * r;
      puff(brush, name, hue, x + cos(angle) * far, y + sin(angle) * far, r * (0.3 + 0.2 * part.r), lick);
    });
    rt.parts.forEach((part, i) => {
      const risen = (3 * part.sp * t + part.ph / TAU) % 1;
      const [sx, sy] = [x + cos(part.a + i) * part.d * 0.8 * r, y + r * (0.75 - 1.5 * risen)];
      dot(brush, sx, sy, 1 + 1.3 * part.r, spark, (1 - risen) * 0.85 * flame);
    });
  },

  ice: (brush) => {
    const { core, mid, edge, sheen, sheenClear, glint } = FX_PIGMENTS.ice;
    const { ctx, x, y, r, t, rt, A } = brush;
    glow(brush, "ice", FULL, [0, core, 0.38], [0.6, mid, 0.24], [1, edge, 0.14]);
    const band = keptGradient(ctx, "sheen", "across", [
      [0.35, sheenClear, 0],
      [0.5, sheen, 1],
      [0.65, sheenClear, 0],
    ]);
    fillGlow(
      ctx,
      band,
      { ...brush, x: x + r * sin(0.5 * t + rt.seed) },
      (0.5 + 0.5 * sin(1.3 * t + rt.seed)) * 0.14 * A,
    );
    for (const part of rt.parts) {
      const far = part.d * 0.85 * r;
      const shine = (0.5 + 0.5 * sin(2.4 * t + part.ph)) * 0.7;
      dot(brush, x + cos(part.a) * far, y + sin(part.a) * far, 1.2 + part.r, glint, shine);
    }
  },

  lightning: (brush) => {
    const { core, edge, flash, bolt } = FX_PIGMENTS.lightning;
    const { ctx, x, y, r, t, rt } = brush;
    glow(brush, "lightning", FULL, [0, core, 0.2], [1, edge, 0.1]);
    const strength = (sin(9.7 * t + rt.seed) * sin(3.1 * t + 2 * rt.seed) - 0.72) / 0.28;
    if (strength <= 0.02 || !rt.bolts.length) return;
    wash(brush, flash, 0.38 * strength);
    const jitter = 0.04 * sin(31 * t);
    for (const { a, pts } of rt.bolts) {
      line(brush, 2, bolt, 0.9 * strength, () => {
        for (const { f, o } of pts) {
          const aside = o + jitter;
          ctx.lineTo(x + (cos(a) * f - sin(a) * aside) * r, y + (sin(a) * f + cos(a) * aside) * r);
        }
      });
    }
  },

  poison: (brush) => {
    const { core, mid, edge, swirl } = FX_PIGMENTS.poison;
    const { ctx, x, y, r, t, rt } = brush;
    glow(brush, "poison", FULL, [0, core, 0.55], [0.65, mid, 0.42], [1, edge, 0.3]);
    for (let i = 0; i < 3; i++) {
      const from = 0.45 * t * (i === 1 ? 1 : -0.8) + rt.seed + 2.1 * i;
      line(brush, 3, swirl, 0.2 + 0.1 * sin(0.9 * t + i), () => ctx.arc(x, y, r * (0.28 + 0.22 * i), from, from + 2.4));
    }
  },

  silence: (brush) => {
    const { veil, hazeIn, hazeOut } = FX_PIGMENTS.silence;
    wash(brush, veil, 0.4);
    glow(brush, "silence", [0.35, 1.02], [0, hazeIn, 0], [1, hazeOut, 0.16]);
  },

  fey: (brush) => {
    const { core, edge, tendril } = FX_PIGMENTS.fey;
    const { ctx, x, y, r, t, rt } = brush;
    const pulse = 0.75 + 0.25 * sin(1.6 * t + rt.seed);
    flicker(brush, [0, core, 0.34 * pulse], [1, edge, 0.16]);
    rt.parts.forEach((part, i) => {
      const from = part.a + 0.5 * t * (i % 2 ? 1 : -1);
      const [cx, cy] = [x + cos(from) * 0.18 * r, y + sin(from) * 0.18 * r];
      line(brush, 2.5, tendril, 0.28 + 0.12 * sin(2 * t + part.ph), () =>
        ctx.arc(cx, cy, r * (0.3 + 0.5 * part.d), from, from + 1.8),
      );
    });
  },

  radiant: (brush) => {
    const { core, mid, edge, ray } = FX_PIGMENTS.radiant;
    const { ctx, x, y, r, t, rt } = brush;
    const pulse = 0.7 + 0.3 * sin(2.1 * t + rt.seed);
    flicker(brush, [0, core, 0.5 * pulse], [0.6, mid, 0.28 * pulse], [1, edge, 0.1]);
    for (const part of rt.parts) {
      const angle = part.a + 0.15 * t;
      line(brush, 2, ray, 0.16 * pulse, () => {
        ctx.moveTo(x + cos(angle) * 0.15 * r, y + sin(angle) * 0.15 * r);
        ctx.lineTo(x + cos(angle) * 0.95 * r, y + sin(angle) * 0.95 * r);
      });
    }
  },

  shadow: (brush) => {
    const { veil, core, edge } = FX_PIGMENTS.shadow;
    wash(brush, veil, 0.55);
    glow(brush, "shadow", [0, 1.02], [0, core, 0.3], [1, edge, 0.06]);
  },

  fog: (brush) => {
    const { body, puff: mist } = FX_PIGMENTS.fog;
    const { x, y, r, t, rt } = brush;
    wash(brush, body, 0.48);
    for (const part of rt.parts) {
      const angle = part.a + 1.2 * part.sp * t;
      const [px, py] = [x + cos(angle) * part.d * 0.7 * r, y + sin(0.8 * angle) * part.d * 0.7 * r];
      puff(brush, "mist", mist, px, py, r * (0.3 + 0.25 * part.r), 0.34);
    }
  },

  darkness: (brush) => {
    const { veil, edgeIn, edgeOut } = FX_PIGMENTS.darkness;
    wash(brush, veil, 0.86);
    glow(brush, "darkness", [0.5, 1.02], [0, edgeIn, 0], [1, edgeOut, 0.22]);
  },
};
