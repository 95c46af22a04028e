// The colours of a throw and everything that is drawn besides the dice.
import { alpha, lighten, type Palette, palette } from "../../../core/palette";
import type { DiceColor } from "../prefs";
import { type DieColours, type DrawnDie, shadeRamp } from "../solids";
import { smooth } from "./flight";

/** The theme's series colour of each choice, counted from 0. Bone is the ink. */
const SERIES: ReadonlyMap<DiceColor, number> = new Map([
  ["oxblood", 1],
  ["slate", 2],
  ["umber", 3],
  ["verdigris", 4],
  ["brass", 5],
]);

/** The colour that the theme in force gives to the dice. */
export function bodyColor(choice: DiceColor): string {
  const { series, ink } = palette();
  return series[SERIES.get(choice) ?? -1] || ink;
}

/** How bright a hex colour looks, 0 to 1. */
function brightness(color: string): number {
  const [r = 0, g = 0, b = 0] = [...shadeRamp(color).at(-1)!.matchAll(/\d+/g)].map(Number);
  return (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255;
}

/** What a throw is painted with. Read once: the theme costs too much to be asked in a frame. */
export interface Paints {
  theme: Palette;
  body: DieColours;
  dropped: DieColours; // the d20 of a pair that does not count
  crit: DieColours; // a natural 20
}

export function mixPaints(choice: DiceColor): Paints {
  const theme = palette();
  const color = bodyColor(choice);
  const light = brightness(color);
  const offGround = Math.abs(brightness(theme.ground) - light);
  const offInk = Math.abs(brightness(theme.ink) - light);
  const body: DieColours = {
    // Black has no shades: a lighter one shows the faces.
    ramp: shadeRamp(light < 0.15 ? lighten(color, 0.16) : color),
    edge: alpha(theme.ground, 0.55),
    num: offGround > offInk ? theme.ground : theme.ink,
    face: theme.faceMeasure || "monospace",
  };
  return {
    theme,
    body,
    dropped: { ...body, ramp: shadeRamp(theme.inkMuted), num: theme.ink }, // legible as faint as it is
    crit: { ...body, ramp: shadeRamp(theme.ok), num: theme.ground },
  };
}

/** What stands above the dice once they lie. */
export interface Caption {
  total: number | null;
  more: number; // dice that were rolled and not drawn
  natural: 20 | 1 | null;
}

/** The lowest line of a caption. */
export function captionEnd({ total, more, natural }: Caption, h: number): number {
  if (total === null) return 0;
  const below = natural ? (more ? 54 : 30) : more ? 28 : 0;
  return Math.max(110, 0.2 * h) + below + 12;
}

export function drawCaption(
  ctx: CanvasRenderingContext2D,
  { theme }: Paints,
  { total, more, natural }: Caption,
  w: number,
  h: number,
): void {
  if (total === null) return;
  const line = Math.max(110, 0.2 * h);
  const operate = theme.faceOperate || "sans-serif";
  ctx.textAlign = "center";
  ctx.textBaseline = "alphabetic";
  const write = (text: string, y: number, font: string, color: string) => {
    ctx.font = font;
    ctx.fillStyle = color;
    ctx.fillText(text, w / 2, y);
  };
  write(
    String(total),
    line,
    `600 ${Math.round(Math.min(64, 0.16 * w))}px ${theme.faceMeasure || "monospace"}`,
    theme.ink,
  );
  if (more) write(`+${more} more dice`, line + 28, `500 16px ${operate}`, theme.inkMuted);
  if (natural) {
    const y = line + (more ? 54 : 30);
    write(`NATURAL ${natural}`, y, `600 18px ${operate}`, natural === 20 ? theme.ok : theme.warn);
  }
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
