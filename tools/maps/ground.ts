// Grounds: what a map stands on. Each gives the height and the colour of any point, so that one can pass into another.
import { mulberry } from "../../src/core/chance";
import {
  blend,
  type Colour,
  cell,
  clamp,
  eachPixel,
  everywhere,
  type Field,
  grain,
  hash,
  mix,
  noise,
  patches,
  ramp,
  shade,
} from "./field";

export const STONE: Colour = [0.43, 0.4, 0.345];
export const PAVING: Colour = [0.355, 0.335, 0.29];
export const EARTH: Colour = [0.23, 0.19, 0.135];
export const GRASS: Colour = [0.19, 0.24, 0.105];
export const LEAF: Colour = [0.15, 0.215, 0.09];
export const WOOD: Colour = [0.31, 0.215, 0.13];
export const OAK: Colour = [0.3, 0.215, 0.14];
export const OLDWOOD: Colour = [0.3, 0.265, 0.215];
export const IRON: Colour = [0.11, 0.11, 0.115];
export const STRAW: Colour = [0.42, 0.335, 0.165];

/** The height of a point and its colour. */
export type Spot = readonly [height: number, colour: Colour];
export type Ground = (x: number, y: number) => Spot;

/** One ground passing into another; `t` is how much of the second there is. Without any it is not worked out. */
export function between(a: Spot, other: () => Spot, t: number): Spot {
  if (t <= 0) return a;
  const b = other();
  return t >= 1 ? b : [mix(a[0], b[0], t), blend(a[1], b[1], t)];
}

/** Lays the ground of the whole map. */
export function cover(F: Field, ground: Ground): void {
  eachPixel(F, everywhere(F), (x, y, i) => {
    const [z, c] = ground(x, y);
    F.z[i] = z;
    for (let k = 0; k < 3; k++) F.colours[k]![i] = c[k]!;
  });
}

/** Bare soil, with pebbles and wide hollows. */
export const earth =
  (colour = EARTH): Ground =>
  (x, y) => {
    const [big, fine] = [grain(x * 0.45, y * 0.45), grain(x * 7, y * 7, 3)];
    const [inward, id] = cell(x * 6, y * 6);
    const pebble = id > 0.86 ? ramp(0.05, 0.3, inward) : 0;
    const c = shade(colour, 1.12 * (1 + 0.42 * fine + 0.35 * big));
    return [0.03 + 0.1 * big + 0.04 * fine + 0.03 * pebble, blend(c, shade(STONE, 0.75 + fine), pebble * 0.6)];
  };

/** Short grass with bare places; the blades themselves are planted later. */
export function meadow(colour = GRASS): Ground {
  const soil = earth();
  return (x, y) => {
    const [big, fine] = [grain(x * 0.45, y * 0.45), grain(x * 7, y * 7, 3)];
    const bare = 0.6 * ramp(0.08, 0.36, big + 0.5 * fine);
    const green: Spot = [0.05 + 0.13 * big + 0.03 * fine, shade(colour, 0.86 + 0.4 * fine + 0.45 * big)];
    return between(green, () => soil(x, y), bare);
  };
}

/** How a floor of slabs has fared. */
export interface Paving {
  colour?: Colour;
  gone?: number; // part of the slabs that are missing
  cracked?: number; // and broken
  moss?: number; // 0 to 1
  large?: number; // part that covers two squares
}

/** Slabs of one or two squares, each with its own tone, tilt and worn edge. */
export function slabs(F: Field, how: Paving = {}): Ground {
  const { colour = PAVING, gone = 0.05, cracked = 0.3, moss = 0.5, large = 0.3 } = how;
  const chance = mulberry(Math.floor(F.chance() * 2 ** 31));
  const make = (x: number, y: number, w: number, h: number) => ({
    ...{ x, y, w, h, tone: 0.82 + chance() * 0.34, warm: (chance() - 0.5) * 0.035 },
    ...{ tiltX: (chance() - 0.5) * 0.04, tiltY: (chance() - 0.5) * 0.04, lift: chance() * 0.035 },
    ...{ gone: chance() < gone, crack: chance() < cracked ? 0.2 + chance() * 2.8 : 0 },
  });
  const at: ReturnType<typeof make>[][] = Array.from({ length: F.rows }, () => []);
  for (let y = 0; y < F.rows; y++) {
    for (let x = 0; x < F.cols; x++) {
      if (at[y]![x]) continue;
      const roll = chance();
      const w = roll < large && x + 1 < F.cols && !at[y]![x + 1] ? 2 : 1;
      const h = w === 1 && roll > 1 - large * 0.7 && y + 1 < F.rows ? 2 : 1;
      const slab = make(x, y, w, h);
      for (let j = 0; j < h; j++) for (let i = 0; i < w; i++) at[y + j]![x + i] = slab;
    }
  }
  return (x, y) => {
    const [big, fine] = [grain(x * 0.45, y * 0.45), grain(x * 7, y * 7, 3)];
    const wx = x + 0.03 * noise(x * 4, y * 4) + 0.012 * noise(x * 15, y * 15);
    const wy = y + 0.03 * noise(x * 4 + 50, y * 4) + 0.012 * noise(x * 15, y * 15 + 50);
    const s = at[clamp(Math.floor(wy), 0, F.rows - 1)]![clamp(Math.floor(wx), 0, F.cols - 1)]!;
    const inward = Math.min(wx - s.x, s.x + s.w - wx, wy - s.y, s.y + s.h - wy);
    const worn = 0.02 + 0.03 * Math.max(0, noise(x * 2.2, y * 2.2));
    const on = s.gone ? 0 : ramp(worn, worn + 0.035, inward);
    const crack = s.crack ? crackAt(x - s.x - s.w / 2, y - s.y - s.h / 2, s.crack) : 0;
    const tilt = s.lift + s.tiltX * (x - s.x) + s.tiltY * (y - s.y);
    const z = -0.05 + on * (0.05 - 0.045 * crack + tilt) + fine * 0.012;
    const dust = 0.5 * ramp(0, 0.4, grain(x * 0.9 + 30, y * 0.9) + 0.35 * fine);
    const green = moss * ramp(0.02, 0.34, big + 0.7 * fine);
    const t = s.tone * (1 + 0.2 * big + 0.26 * fine) * (1 - 0.45 * crack);
    const stone: Colour = [(colour[0] + s.warm) * t, colour[1] * t, (colour[2] - s.warm) * t];
    const top = blend(blend(stone, shade(EARTH, 1.15 + fine), dust), shade(GRASS, 0.8 + fine), green);
    return [z, blend(shade(EARTH, (s.gone ? 1.15 : 0.8) + 0.6 * fine), top, on)];
  };
}

/** A crack across a slab: a jagged line from edge to edge, and a shorter one that leaves it. */
function crackAt(x: number, y: number, turn: number): number {
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  const [u, v] = [x * cos + y * sin + 40 * turn, y * cos - x * sin];
  const jag = 0.16 * noise(u * 2.2, 5) + 0.06 * noise(u * 7, 9) + 0.025 * noise(u * 19, 2);
  const fork = u - 40 * turn > 0.05 ? Math.abs(v - jag - (u - 40 * turn) * 0.8 + 0.1 * noise(u * 5, 3)) : 1;
  return ramp(0.022, 0.006, Math.min(Math.abs(v - jag), fork + 0.004));
}

/** A wooden floor along x: three boards a square, which end where squares do. */
export function boards(colour = WOOD, across = 3): Ground {
  return (x, y) => {
    const row = Math.floor(y * across);
    const shift = Math.floor(hash(row, 3) * 4);
    const length = 4;
    const board = Math.floor((x + shift) / length);
    const [u, v] = [x + shift - board * length, y * across - row];
    const id = hash(board * 7 + 11, row * 3 + 5);
    const edge = Math.min(v / across, (1 - v) / across, u, length - u) + 0.006 * noise(x * 6, y * 6);
    const on = ramp(0.004, 0.024, edge);
    const [line, knot] = woodGrain(u + id * 50, v / across, id);
    const nail = Math.min(Math.hypot(u - 0.09, (v - 0.5) / across), Math.hypot(length - u - 0.09, (v - 0.5) / across));
    const t = (0.82 + 0.36 * id) * (1 + line) * (1 - 0.4 * knot) * (nail < 0.022 ? 0.45 : 1);
    const z = -0.05 + on * (0.05 + 0.012 * (id - 0.5) + 0.018 * line) - 0.012 * ((v - 0.5) * 2) ** 2;
    return [z, shade(colour, t * mix(0.42, 1, on))];
  };
}

/** The lines of wood that grew along u, about -0.3 to 0.3, and how much of a knot a point lies in. */
export function woodGrain(u: number, v: number, id: number): [line: number, knot: number] {
  const place = Math.floor(u / 2.3);
  const eye = Math.hypot((u - (place + 0.5) * 2.3) * 0.5, v - 0.12 - 0.1 * hash(place, 9));
  const bent = v + 0.05 * noise(u * 0.9, id * 40) + 0.03 * ramp(0.16, 0.02, eye);
  const line = 0.24 * noise(u * 0.7 + id * 31, bent * 24) + 0.26 * noise(u * 1.9, bent * 62 + id * 9);
  return [line, hash(place, 4 + Math.floor(id * 50)) > 0.72 ? ramp(0.045, 0.015, eye) : 0];
}

/** Rounded stones set close; `size` is the width of one in squares. */
export function cobbles(size = 0.25, colour = PAVING): Ground {
  return (x, y) => {
    const [inward, id] = cell(x / size, y / size);
    const [big, fine] = [grain(x * 0.4, y * 0.4), grain(x * 8, y * 8, 3)];
    const sunk = ramp(0.06, 0.42, grain(x * 0.7 + 9, y * 0.7) + 0.35 * fine);
    const on = ramp(0.01, 0.2, inward) * (1 - 0.9 * sunk);
    const z = -0.02 + size * 0.2 * on * (0.8 + 0.5 * id) + 0.07 * big + 0.012 * fine;
    const t = 0.86 * (0.8 + 0.34 * id) * (1 + 0.34 * fine + 0.45 * big);
    const stone: Colour = [colour[0] * t * (1 + 0.1 * (id - 0.5)), colour[1] * t, colour[2] * t * (1.05 - 0.12 * id)];
    const dirt = shade(EARTH, 0.85 + 0.6 * fine + 0.3 * big);
    return [z, blend(dirt, stone, ramp(0, 0.5, on))];
  };
}

/** Rock that water has worn: low swells, a few long cracks, and silt where it stood. */
export function wornRock(colour: Colour = STONE): Ground {
  return (x, y) => {
    const [u, v] = [x + 0.6 * noise(x * 0.7, y * 0.7), y + 0.6 * noise(x * 0.7 + 30, y * 0.7)];
    const [big, fine] = [grain(u * 0.8, v * 0.8, 3), grain(x * 6, y * 6, 4)];
    const ledge = big * 5 - Math.floor(big * 5);
    const lip = ramp(0.45, 1, ledge);
    const line = Math.abs(noise(u * 0.42 + 7, v * 0.42) + 0.12 * noise(x * 1.6, y * 1.6) + 0.03 * noise(x * 6, y * 6));
    const crack = ramp(0.018, 0.004, line) * ramp(-0.2, 0.2, noise(x * 0.5 + 60, y * 0.5));
    const silt = 0.6 * ramp(0.12, -0.2, big + 0.4 * fine + 0.3 * patches(x * 0.5 + 9, y * 0.5));
    const z = 0.035 * (Math.floor(big * 5) + lip) + 0.06 * big + 0.03 * fine - 0.06 * crack;
    const t = (0.92 + 0.6 * big) * (1 + 0.4 * fine) * (1 - 0.45 * crack) * (1 + 0.1 * lip);
    return [z, blend(shade(colour, t), shade(EARTH, 0.95 + 0.6 * fine), silt)];
  };
}
