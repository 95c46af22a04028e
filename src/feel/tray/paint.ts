// What the dice of a throw are painted with, and the rays around a natural 20.
import { alpha, lighten, palette } from "../../core/palette";
import type { DiceColor } from "../prefs";
import { channelsOf, type DieColours, type DrawnDie, shadeRamp } from "../solids";
import { bodyColor } from "./colour";
import { smooth } from "./flight";

/** How bright a hex colour looks, 0 to 1. */
function brightness(color: string): number {
  const [r = 0, g = 0, b = 0] = channelsOf(color);
  return (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255;
}

/** What a throw is painted with. Read once: the theme costs too much to be asked in a frame. */
export interface Paints {
  body: DieColours;
  dropped: DieColours; // the d20 of a pair that does not count
  crit: DieColours; // a natural 20
  rays: string; // around it
}

export function mixPaints(choice: DiceColor): Paints {
  const theme = palette();
  const color = bodyColor(choice);
  const light = brightness(color);
  const offGround = Math.abs(brightness(theme.ground) - light);
  const offInk = Math.abs(brightness(theme.ink) - light);
  const body: DieColours = {
    // Black has no shades: a lighter one shows the faces.
    ramp: shadeRamp(light < 0.15 ? lighten(color, 0.24) : color),
    edge: alpha(theme.ground, 0.55),
    num: offGround > offInk ? theme.ground : theme.ink,
    face: theme.faceMeasure || "monospace",
  };
  return {
    body,
    dropped: { ...body, ramp: shadeRamp(theme.inkMuted), num: theme.ink }, // legible as faint as it is
    crit: { ...body, ramp: shadeRamp(theme.ok), num: theme.ground },
    rays: theme.ok,
  };
}

/** Rays and a ring around a natural 20, which grow and are gone at `p` 1. */
export function drawCrit(ctx: CanvasRenderingContext2D, { x, y, r }: DrawnDie, color: string, p: number): void {
  const k = smooth(p);
  ctx.globalAlpha = 1 - p;
  ctx.strokeStyle = color;
  ctx.lineWidth = 2;
  ctx.beginPath();
  for (let i = 0; i < 16; i += 1) {
    const angle = (i / 16) * 2 * Math.PI + 0.2;
    const from = r * (1.15 + 0.6 * k);
    const to = r * (1.35 + 1.3 * k);
    ctx.moveTo(x + Math.cos(angle) * from, y + Math.sin(angle) * from);
    ctx.lineTo(x + Math.cos(angle) * to, y + Math.sin(angle) * to);
  }
  const ring = r * (1.2 + 0.9 * k);
  ctx.moveTo(x + ring, y);
  ctx.arc(x, y, ring, 0, 2 * Math.PI);
  ctx.stroke();
}
