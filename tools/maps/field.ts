// What a sample map is made of: a height and a colour for every pixel, and the noises that make both look grown.
// Heights are in squares, like all lengths here.
import { mulberry } from "../../src/core/chance";

/** Red, green and blue of a surface in plain light, 0 to 1. Stone in the sun is about 0.4. */
export type Colour = readonly [number, number, number];

/** Left, top, right and bottom, in squares. */
export type Box = readonly [number, number, number, number];

/** A flame that lights what stands around it. */
export interface Flame {
  x: number;
  y: number;
  z: number; // its own height, which decides what stands in its light
  reach: number; // squares until its light is gone; 0 lights nothing but its own halo
  colour: Colour; // how much it adds beside it
  free?: number; // squares around it in which nothing throws a shadow: the post that it hangs from
  halo?: number; // squares of air around it that shine
}

/** One map while it is drawn. Things are put onto it in order: the higher wins. */
export interface Field {
  cols: number; // size of the map in squares
  rows: number;
  left: number; // where the drawn part begins, in squares
  top: number;
  px: number; // pixels a square
  width: number; // size of the drawn part in pixels
  height: number;
  z: Float32Array; // height of each pixel, 0 is the ground
  colours: readonly [Float32Array, Float32Array, Float32Array]; // red, green and blue of each pixel
  flames: Flame[];
  chance: () => number; // where a thing takes its own numbers from
}

/** An empty map, or the part of it that is drawn: to look at a corner in full size takes seconds, not minutes. */
export function makeField(cols: number, rows: number, px: number, seed: number, part: Box = [0, 0, cols, rows]): Field {
  const [left, top] = part;
  const [width, height] = [(part[2] - left) * px, (part[3] - top) * px];
  const plane = () => new Float32Array(width * height);
  return {
    ...{ cols, rows, left, top, px, width, height, z: plane(), flames: [], chance: mulberry(seed) },
    colours: [plane(), plane(), plane()],
  };
}

// ---------------------------------------------------------------- numbers

export const clamp = (v: number, low = 0, high = 1) => Math.min(high, Math.max(low, v));
export const mix = (a: number, b: number, t: number) => a + (b - a) * t;

/** 0 before `from`, 1 past `to`, and a soft way between them. From high to low works too. */
export function ramp(from: number, to: number, v: number): number {
  const t = clamp((v - from) / (to - from));
  return t * t * (3 - 2 * t);
}

const SIDE = 256;
const lattice = new Float32Array(SIDE * SIDE);
const seeded = mulberry(4711);
for (let i = 0; i < lattice.length; i++) lattice[i] = seeded() * 2 - 1;

/** A number of its own for every whole place, 0 to 1. */
export const hash = (x: number, y: number) => 0.5 + 0.5 * lattice[((y & 255) << 8) + (x & 255)]!;

/** Hills and hollows about one unit wide, -1 to 1. Plain statements: this runs a billion times. */
export function noise(x: number, y: number): number {
  const xi = Math.floor(x);
  const yi = Math.floor(y);
  const fx = x - xi;
  const fy = y - yi;
  const u = fx * fx * (3 - 2 * fx);
  const v = fy * fy * (3 - 2 * fy);
  const left = xi & 255;
  const right = (xi + 1) & 255;
  const up = (yi & 255) << 8;
  const down = ((yi + 1) & 255) << 8;
  const a = lattice[up + left]!;
  const b = lattice[up + right]!;
  const c = lattice[down + left]!;
  const d = lattice[down + right]!;
  return a + (b - a) * u + (c - a) * v + (a - b - c + d) * u * v;
}

/** Noise upon noise, each layer half as wide and half as strong: about -0.6 to 0.6. */
export function grain(x: number, y: number, layers = 4): number {
  let sum = 0;
  let part = 0.5;
  // No layer lies along the squares of the map: its straight edges would show.
  let u = x * 0.8 + y * 0.6;
  let v = y * 0.8 - x * 0.6;
  for (let i = 0; i < layers; i++) {
    sum += part * noise(u, v);
    const next = u * 1.6 + v * 1.2 + 17.3;
    v = v * 1.6 - u * 1.2 + 9.1;
    u = next;
    part *= 0.5;
  }
  return sum;
}

/** Where things grow or lie in patches with frayed edges: as strong as noise. */
export const patches = (x: number, y: number): number => 1.7 * grain(x, y);

/** The cell of a pattern of pebbles, one a unit, that a point lies in: the way to its joint, and a number of its own. */
export function cell(x: number, y: number): [inward: number, id: number] {
  const xi = Math.floor(x);
  const yi = Math.floor(y);
  let first = 99;
  let second = 99;
  let [fi, fj] = [0, 0];
  for (let j = yi - 1; j <= yi + 1; j++) {
    for (let i = xi - 1; i <= xi + 1; i++) {
      const dx = i + 0.15 + 0.7 * hash(i, j) - x;
      const dy = j + 0.15 + 0.7 * hash(i + 77, j + 31) - y;
      const away = dx * dx + dy * dy;
      if (away < first) {
        second = first;
        first = away;
        fi = i;
        fj = j;
      } else if (away < second) second = away;
    }
  }
  return [(Math.sqrt(second) - Math.sqrt(first)) / 2, hash(fi + 5, fj + 141)];
}

/** How far a point lies from a way along points. */
export function fromWay(x: number, y: number, way: readonly (readonly [x: number, y: number])[]): number {
  let least = 1e4;
  for (let k = 1; k < way.length; k++) {
    const from = way[k - 1]!;
    const dx = way[k]![0] - from[0];
    const dy = way[k]![1] - from[1];
    const t = clamp(((x - from[0]) * dx + (y - from[1]) * dy) / (dx * dx + dy * dy));
    const u = x - from[0] - t * dx;
    const v = y - from[1] - t * dy;
    least = Math.min(least, u * u + v * v);
  }
  return Math.sqrt(least);
}

// ---------------------------------------------------------------- colours

export const shade = (c: Colour, t: number): Colour => [c[0] * t, c[1] * t, c[2] * t];
export const blend = (a: Colour, b: Colour, t: number): Colour => [
  mix(a[0], b[0], t),
  mix(a[1], b[1], t),
  mix(a[2], b[2], t),
];

/** What a thing is painted with: its colour at a point of the map. */
export type Paint = (x: number, y: number) => Colour;

/** A colour with grain: fine enough for stone and plaster, and never even. */
export const grained =
  (colour: Colour, size = 7, strength = 0.32): Paint =>
  (x, y) =>
    shade(colour, 1 + strength * grain(x * size, y * size, 3));

// ---------------------------------------------------------------- putting things down

const indexAt = (F: Field, x: number, y: number) =>
  clamp(Math.floor((y - F.top) * F.px), 0, F.height - 1) * F.width +
  clamp(Math.floor((x - F.left) * F.px), 0, F.width - 1);

/** The height of what lies at a point. */
export const heightAt = (F: Field, x: number, y: number) => F.z[indexAt(F, x, y)]!;

/** Calls for every pixel whose middle lies in the box. */
export function eachPixel(F: Field, box: Box, visit: (x: number, y: number, i: number) => void): void {
  const { left, top, px, width, height } = F;
  const [fromX, toX] = [Math.floor((box[0] - left) * px), Math.ceil((box[2] - left) * px)];
  const [fromY, toY] = [Math.floor((box[1] - top) * px), Math.ceil((box[3] - top) * px)];
  for (let j = Math.max(0, fromY); j < Math.min(height, toY); j++) {
    for (let i = Math.max(0, fromX); i < Math.min(width, toX); i++) {
      visit((i + 0.5) / px + left, (j + 0.5) / px + top, j * width + i);
    }
  }
}

export const everywhere = (F: Field): Box => [0, 0, F.cols, F.rows];

function colourPixel(F: Field, i: number, c: Colour): void {
  F.colours[0][i] = c[0];
  F.colours[1][i] = c[1];
  F.colours[2][i] = c[2];
}

/** Puts a thing down: `shape` gives its height above a point from what lies there, or nothing where the thing is not. */
export function put(F: Field, box: Box, shape: (x: number, y: number, under: number) => number, paint: Paint): void {
  eachPixel(F, box, (x, y, i) => {
    const z = shape(x, y, F.z[i]!);
    if (!(z > F.z[i]!)) return;
    F.z[i] = z;
    colourPixel(F, i, paint(x, y));
  });
}

/** Where nothing of a thing is. */
export const NOTHING = Number.NEGATIVE_INFINITY;

/** A place of a thing's own: its middle, its size, and how far it is turned. */
export interface Place {
  x: number;
  y: number;
  long: number; // squares along u
  wide: number; // and along v
  turn?: number; // radians, clockwise
}

/** Puts down a thing that is described along its own length, u, and width, v, both 0 in its middle. */
export function lay(
  F: Field,
  { x, y, long, wide, turn = 0 }: Place,
  shape: (u: number, v: number, under: number, x: number, y: number) => number,
  paint: (u: number, v: number, x: number, y: number) => Colour,
): void {
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  const across = (Math.abs(cos) * long + Math.abs(sin) * wide) / 2 + 0.06;
  const down = (Math.abs(sin) * long + Math.abs(cos) * wide) / 2 + 0.06;
  const u = (px: number, py: number) => (px - x) * cos + (py - y) * sin;
  const v = (px: number, py: number) => (py - y) * cos - (px - x) * sin;
  const isOn = (px: number, py: number) => Math.abs(u(px, py)) < long / 2 && Math.abs(v(px, py)) < wide / 2;
  put(
    F,
    [x - across, y - down, x + across, y + down],
    (px, py, under) => (isOn(px, py) ? shape(u(px, py), v(px, py), under, px, py) : NOTHING),
    (px, py) => paint(u(px, py), v(px, py), px, py),
  );
}

/** Colours what lies there, without raising it: soot, damp, chalk, a path that feet made. `amount` is 0 to 1. */
export function stain(F: Field, box: Box, colour: Colour, amount: (x: number, y: number, z: number) => number): void {
  eachPixel(F, box, (x, y, i) => {
    const t = clamp(amount(x, y, F.z[i]!));
    if (!t) return;
    for (let c = 0; c < 3; c++) F.colours[c]![i] = mix(F.colours[c]![i]!, colour[c]!, t);
  });
}

/** Takes away from what lies there: ruts, holes, a floor that sank. */
export function dig(F: Field, box: Box, depth: (x: number, y: number) => number): void {
  eachPixel(F, box, (x, y, i) => {
    F.z[i]! -= depth(x, y);
  });
}

/** `count` times at chance in the box. Each gets numbers of its own, so that what one does never moves the next. */
export function scatter(
  F: Field,
  count: number,
  box: Box,
  each: (x: number, y: number, chance: () => number) => void,
): void {
  const seed = Math.floor(F.chance() * 2 ** 31);
  for (let k = 0; k < count; k++) {
    const chance = mulberry(seed + k * 7919);
    each(mix(box[0], box[2], chance()), mix(box[1], box[3], chance()), chance);
  }
}
