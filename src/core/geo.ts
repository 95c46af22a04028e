// Small helpers that every window needs, and where the board's squares fall on a drawing surface.
import type { BoardGrid, Geo, GridPoint, PixelPoint } from "./board/types";

/** A full turn, 2π. */
export const TAU = Math.PI * 2;

/** `n` held within a and b; a wins when it is above b. */
export function clamp(n: number, a: number, b: number): number {
  return Math.max(a, Math.min(b, n));
}

/** The value at `t` on the way from a to b; `t` may lie outside 0 to 1. */
export function lerp(a: number, b: number, t: number): number {
  return a + (b - a) * t;
}

/** A random number from a up to, but not including, b. Not for secrets. */
export function rnd(a: number, b: number): number {
  return a + Math.random() * (b - a);
}

/** Anything as text, null and undefined as "". A parsed record may carry a "toString" that is no function. */
export function asText(value: unknown): string {
  if (value === null || value === undefined) return "";
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}

const ENTITIES = new Map([
  ["&", "&amp;"],
  ["<", "&lt;"],
  [">", "&gt;"],
  ['"', "&quot;"],
  ["'", "&#39;"],
]);

/** Text made safe for markup and quoted attributes; null and undefined give "". */
export function esc(s: unknown): string {
  return asText(s).replace(/[&<>"']/g, (char) => ENTITIES.get(char) ?? char);
}

/**
 * Deletes from a parsed value, at every depth and in place, the keys by which it could reach what all objects inherit. Gives
 * the value back. Every record from a file, a link, a pack or a table passes through here.
 */
export function scrub<T>(value: T): T {
  // A list instead of recursion: a hostile file may nest deeper than the stack.
  const waiting: unknown[] = [value];
  while (waiting.length) {
    const next = waiting.pop();
    if (typeof next !== "object" || next === null) continue;
    if (!Array.isArray(next)) {
      const fields = next as Record<string, unknown>;
      for (const key of ["__proto__", "constructor", "prototype"]) if (Object.hasOwn(fields, key)) delete fields[key];
    }
    for (const inner of Object.values(next)) if (typeof inner === "object" && inner !== null) waiting.push(inner);
  }
  return value;
}

/** Colour text of a hue in degrees, saturation and lightness in percent, and an opacity. */
export function hsla(h: number, s: number, l: number, a: number): string {
  return `hsla(${h.toFixed(1)},${s.toFixed(1)}%,${clamp(l, 0, 100).toFixed(1)}%,${clamp(a, 0, 1).toFixed(3)})`;
}

/** `length` random digits in base 36. */
export function randomDigits(length: number): string {
  let digits = "";
  while (digits.length < length) digits += Math.floor(Math.random() * 36).toString(36);
  return digits;
}

/** A new id: the time and five random characters. Works on pages without a secure context. */
export function newId(): string {
  return `${Date.now().toString(36)}-${randomDigits(5)}`;
}

/** A generator of numbers from 0 up to 1 that gives the same sequence for the same seed on every device. */
export function mulberry(seed: number): () => number {
  let state = seed | 0;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), state | 1);
    t = (t + Math.imul(t ^ (t >>> 7), t | 61)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Whether a point lies in a polygon. Where that overlaps itself, an even number of layers counts as outside. */
export function pointInPoly(x: number, y: number, corners: readonly (readonly [x: number, y: number])[]): boolean {
  let inside = false;
  let from = corners.at(-1);
  for (const to of corners) {
    // Each edge that a ray to the right crosses changes sides.
    if (from && from[1] > y !== to[1] > y && x < lerp(from[0], to[0], (y - from[1]) / (to[1] - from[1]))) {
      inside = !inside;
    }
    from = to;
  }
  return inside;
}

/** The board's place on a surface of the given scale and shift in pixels. A scale of 0 counts as 1. */
export function makeGeo(
  grid: Pick<BoardGrid, "cell" | "ox" | "oy">,
  scale?: number,
  panX?: number,
  panY?: number,
): Geo {
  const by = scale || 1;
  return { cell: grid.cell * by, ox: grid.ox * by + (panX || 0), oy: grid.oy * by + (panY || 0), scale: by };
}

/** A board position in the surface's pixels. */
export function gridToPx(geo: Geo, gx: number, gy: number): PixelPoint {
  return { x: geo.ox + gx * geo.cell, y: geo.oy + gy * geo.cell };
}

/** A surface's point as a board position, not snapped: the inverse of `gridToPx`. */
export function pxToGrid(geo: Geo, x: number, y: number): GridPoint {
  return { gx: (x - geo.ox) / geo.cell, gy: (y - geo.oy) / geo.cell };
}

/** Feet as pixels of the surface; five feet make a square. */
export function ftToPx(geo: Geo, ft: number): number {
  return (ft / 5) * geo.cell;
}

/** A spell area's origin on the nearest half square; unchanged with `alt`. Never gives -0. */
export function fxSnapG(gx: number, gy: number, alt?: boolean): GridPoint {
  if (alt) return { gx, gy };
  const snap = (g: number) => Math.round(2 * g) / 2 + 0; // adding 0 turns -0 into 0
  return { gx: snap(gx), gy: snap(gy) };
}

/** A token's centre moved so that a base of `cells` squares a side fits the grid; unchanged with `alt`. */
export function miniSnapG(gx: number, gy: number, cells: number, alt?: boolean): GridPoint {
  if (alt) return { gx, gy };
  const off = cells % 2 ? 0.5 : 0;
  return { gx: Math.round(gx - off) + off, gy: Math.round(gy - off) + off };
}

/** Names short enough for narrow labels that still tell the party's members apart, in the given order. */
export function shortNames(names: readonly unknown[]): string[] {
  const entries = names.map((name) => {
    const whole = asText(name).trim();
    const [first = "", second] = whole.split(/\s+/);
    return { whole, first, initialled: second && `${first} ${Array.from(second)[0]?.toUpperCase()}.` };
  });
  const count = (key: "first" | "initialled", label: string) =>
    entries.filter((entry) => entry[key]?.toLowerCase() === label.toLowerCase()).length;
  return entries.map(({ whole, first, initialled }) => {
    if (!initialled) return whole;
    if (count("first", first) === 1) return first;
    return count("initialled", initialled) === 1 ? initialled : whole;
  });
}

/** Whether a text tells a roll ("2d6+3 = 10") rather than a sentence. */
export function isRollLine(text: unknown): boolean {
  return /(?:^|[^a-z\d])\d*d\d+(?!\w)[^=]*=\s*[-−]?\d/i.test(asText(text));
}
