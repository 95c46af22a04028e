// Arithmetic on hex colours, the only kind that every drawing surface and every theme here shares.
import { clamp } from "../geo";

interface Rgb {
  r: number; // red, green and blue, 0 to 255
  g: number;
  b: number;
}

// Draw calls ask for the same few colours in every frame.
const parsed = new Map<unknown, Rgb>();

function toRgb(c: unknown): Rgb {
  const known = parsed.get(c);
  if (known) return known;
  const digits = typeof c === "string" ? c.trim().match(/^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i)?.[1] : undefined;
  const channel = (i: number) =>
    Number.parseInt(digits!.length < 6 ? digits![i]!.repeat(2) : digits!.slice(2 * i, 2 * i + 2), 16);
  // Mid grey shows, but is visibly wrong.
  const rgb = digits ? { r: channel(0), g: channel(1), b: channel(2) } : { r: 128, g: 128, b: 128 };
  parsed.set(c, rgb);
  return rgb;
}

const hex = (...channels: number[]) => `#${channels.map((n) => Math.round(n).toString(16).padStart(2, "0")).join("")}`;

/** A hex colour at an opacity from 0 to 1. Its own opacity is ignored; anything but hex reads as mid grey. */
export function alpha(c: string, a: number): string {
  const { r, g, b } = toRgb(c);
  return `rgba(${r},${g},${b},${clamp(a, 0, 1).toFixed(3)})`;
}

/** A hex colour pushed toward white by k, 0 to 1. */
export function lighten(c: string, k: number): string {
  const { r, g, b } = toRgb(c);
  const by = clamp(k, 0, 1);
  return hex(r + (255 - r) * by, g + (255 - g) * by, b + (255 - b) * by);
}

/** The hex colour of a hue in degrees, saturation and lightness in percent. */
export function hslHex(h: number, s: number, l: number): string {
  const light = l / 100;
  const reach = (s / 100) * Math.min(light, 1 - light);
  const channel = (n: number) => {
    const k = (n + h / 30) % 12;
    return 255 * (light - reach * Math.max(-1, Math.min(k - 3, 9 - k, 1)));
  };
  return hex(channel(0), channel(8), channel(4));
}
