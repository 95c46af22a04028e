// What grows: crowns, bushes, grass, roots, trunks and stumps.
import { mulberry } from "../../src/core/chance";
import {
  type Box,
  blend,
  type Colour,
  clamp,
  type Field,
  grain,
  heightAt,
  lay,
  mix,
  NOTHING,
  noise,
  type Place,
  put,
  ramp,
  scatter,
  shade,
} from "./field";
import { GRASS, LEAF } from "./ground";

export interface Foliage {
  colour?: Colour;
  leaf?: number; // length of a leaf
  high?: number; // of the crown's middle
  lie?: number; // height of its rim
}

/** A crown or a bush: boughs, each with its own green and its own light, made of small leaves that point outward. */
export function crown(F: Field, x: number, y: number, r: number, how: Foliage = {}): void {
  const { colour = LEAF, leaf = 0.062, high = r * 0.5, lie = 0.2 } = how;
  const chance = mulberry(Math.floor(F.chance() * 2 ** 31));
  const boughs = Math.max(3, Math.round(r * r * 5.5));
  for (let b = 0; b < boughs; b++) {
    const a = b * 2.39996 + chance() * 0.5;
    const d = Math.sqrt((b + 0.5) / boughs) * r * (0.8 + 0.3 * chance());
    const [bx, by] = [x + Math.cos(a) * d, y + Math.sin(a) * d];
    const br = (r / Math.sqrt(boughs)) * (1 + chance() * 0.7);
    const lift = lie + high * Math.sqrt(Math.max(0.04, 1 - (d / r / 1.1) ** 2)) * (0.8 + chance() * 0.3);
    const [green, warm] = [0.8 + chance() * 0.42, (chance() - 0.35) * 0.035];
    for (let k = Math.round((br * br * 4.2) / (leaf * leaf)); k > 0; k--) {
      const la = chance() * 2 * Math.PI;
      const ld = Math.sqrt(chance()) * br * (0.9 + 0.25 * chance() * chance());
      const size = leaf * (0.7 + chance() * 0.7);
      const up = lift + 0.55 * br * (1 - (ld / br) ** 2) * (0.7 + 0.5 * chance()) - 0.12 * chance();
      const tone = green * (0.7 + chance() * 0.5);
      const c: Colour = [(colour[0] + warm) * tone, colour[1] * tone, (colour[2] - warm * 0.5) * tone];
      oneLeaf(F, bx + Math.cos(la) * ld, by + Math.sin(la) * ld, la + (chance() - 0.5) * 1.6, size, up, c);
    }
  }
}

/** A tree, told from a bush by its shadow: its lowest boughs hang above a man's head. */
export const tree = (F: Field, x: number, y: number, r: number, how: Foliage = {}): void =>
  crown(F, x, y, r, { high: 1.1, lie: 1.15, ...how });

/** A leaf that hangs towards its tip and folds along its middle. */
export function oneLeaf(F: Field, x: number, y: number, turn: number, size: number, up: number, colour: Colour): void {
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  put(
    F,
    [x - size, y - size, x + size, y + size],
    (px, py) => {
      const u = (px - x) * cos + (py - y) * sin;
      const v = ((py - y) * cos - (px - x) * sin) * 1.7;
      return u * u + v * v > size * size ? NOTHING : up - 0.25 * u - 0.3 * Math.abs(v);
    },
    () => colour,
  );
}

/** Leaves that fell, flat on whatever lies there. */
export function litter(
  F: Field,
  count: number,
  box: Box,
  colour: Colour,
  where: (x: number, y: number, z: number) => boolean,
): void {
  scatter(F, count, box, (x, y, chance) => {
    const [turn, size, tone] = [chance() * 7, 0.024 + chance() * 0.032, 0.45 + chance() * 0.7];
    const z = heightAt(F, x, y);
    if (where(x, y, z))
      oneLeaf(F, x, y, turn, size, z + 0.025, blend(shade(colour, tone), [0.27, 0.155, 0.07], chance() * 0.5));
  });
}

export interface Grass {
  colour?: Colour;
  long?: number; // of a blade
  blades?: number; // in a tuft
  loose?: number; // how far apart they stand; reeds come from one root
}

/** Tufts of bent blades. `where` says how likely one stands at a point, 0 to 1. */
export function tufts(
  F: Field,
  count: number,
  box: Box,
  where: (x: number, y: number, z: number) => number,
  how: Grass = {},
): void {
  const { colour = GRASS, long = 0.1, blades = 11, loose = 0.1 } = how;
  scatter(F, count, box, (x, y, chance) => {
    const base = heightAt(F, x, y);
    if (chance() >= where(x, y, base)) return;
    const green = Math.max(
      0.62,
      0.7 + 0.36 * chance() + 0.7 * grain(x * 0.45, y * 0.45) + 0.4 * noise(x * 1.7, y * 1.7),
    );
    const dry = chance() < 0.15 ? 0.04 : 0;
    for (let k = 0; k < blades; k++) {
      const turn = chance() * 2 * Math.PI;
      const size = long * (0.6 + chance() * 0.9);
      const bend = (chance() - 0.5) * 0.8;
      const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
      const [fx, fy] = [x + (chance() - 0.5) * loose * 2, y + (chance() - 0.5) * loose * 2];
      const [tx, ty] = [fx + (cos - bend * sin) * size, fy + (sin + bend * cos) * size];
      const tone = green * (0.68 + chance() * 0.6);
      const c: Colour = [(colour[0] + dry) * tone * 1.1, colour[1] * tone * 1.08, colour[2] * tone];
      put(
        F,
        [Math.min(fx, tx) - 0.02, Math.min(fy, ty) - 0.02, Math.max(fx, tx) + 0.02, Math.max(fy, ty) + 0.02],
        (px, py) => {
          const u = ((px - fx) * cos + (py - fy) * sin) / size;
          const v = Math.abs(((py - fy) * cos - (px - fx) * sin) / size - bend * u * u);
          return u < 0 || u > 1 || v > 0.075 * (1.15 - u) ? NOTHING : base + 0.015 + 0.7 * size * u * (1.5 - u);
        },
        () => c,
      );
    }
  });
}

/** A point on the way of something long and round: where, how thick there, and how high its underside lies. */
export type Knot = readonly [x: number, y: number, r: number, lie?: number];

/** Something long and round along a bent way: a trunk, a root, a rope, a rail. Along and across come with the colour. */
export function rod(
  F: Field,
  knots: readonly Knot[],
  paint: (along: number, across: number, x: number, y: number) => Colour,
  rough = 0.1,
): void {
  let before = 0;
  for (let k = 1; k < knots.length; k++) {
    const [[ax, ay, ar, az = 0], [bx, by, br, bz = 0]] = [knots[k - 1]!, knots[k]!];
    const long = Math.hypot(bx - ax, by - ay);
    const [cos, sin] = [(bx - ax) / long, (by - ay) / long];
    const start = before;
    const wide = Math.max(ar, br) * 1.2;
    const read = (x: number, y: number) => {
      const along = (x - ax) * cos + (y - ay) * sin;
      const u = clamp(along, 0, long);
      const r = mix(ar, br, u / long);
      const away = Math.hypot(x - ax - u * cos, y - ay - u * sin);
      // The rounded ends keep falling as the piece does, so that none stands out where the next begins.
      return { r, lie: mix(az, bz, along / long), away: (away / r) * (1 + rough * noise(x * 4, y * 4)) };
    };
    put(
      F,
      [Math.min(ax, bx) - wide, Math.min(ay, by) - wide, Math.max(ax, bx) + wide, Math.max(ay, by) + wide],
      (x, y) => {
        const { r, lie, away } = read(x, y);
        return away > 1 ? NOTHING : lie + r * (0.4 + Math.sqrt(1 - away * away));
      },
      (x, y) => {
        const [u, v] = [(x - ax) * cos + (y - ay) * sin, (y - ay) * cos - (x - ax) * sin];
        return paint(start + u, clamp(v / read(x, y).r, -1, 1), x, y);
      },
    );
    before += long;
  }
}

/** Bark: long ridges along the trunk, moss on what faces up. */
export const bark =
  (colour: Colour = [0.25, 0.2, 0.15], moss = 0.4) =>
  (along: number, across: number, x: number, y: number): Colour => {
    const ridge = Math.abs(noise(along * 1.6, across * 5 + 0.6 * noise(along * 2, across * 3)));
    const fine = grain(x * 9, y * 9, 3);
    const green = moss * ramp(0.02, 0.3, grain(x * 0.9, y * 0.9) + 0.4 * fine) * ramp(0.9, 0.3, Math.abs(across));
    return blend(shade(colour, 0.6 + 1.1 * ridge + 0.4 * fine), shade(GRASS, 0.9 + fine), green);
  };

/** A log with its cut ends; of a split one the pale inside looks up. */
export function log(F: Field, at: Place, lie: number, cut: Colour, isSplit = false): void {
  const [r, skin] = [at.wide / 2, bark()];
  lay(
    F,
    at,
    (u, v) => {
      const end = at.long / 2 - Math.abs(u);
      return lie + r + Math.sqrt(r * r - v * v) - 0.04 * ramp(0.05, 0, end) + 0.1 * r * noise(u * 4, v * 12);
    },
    (u, v, x, y) => {
      if (at.long / 2 - Math.abs(u) < 0.06) return cut;
      return isSplit ? shade(cut, 0.66 + 0.22 * noise(u * 2 + lie * 40, v * 60)) : skin(u, v / r, x, y);
    },
  );
}

/** Split logs in a heap along y, thickest in its middle, their pale ends to both sides. */
export function woodpile(F: Field, x: number, y: number, long: number): void {
  const lie = heightAt(F, x, y);
  for (const [layer, part] of [1, 0.8, 0.5].entries()) {
    const count = Math.round((long * part) / 0.18);
    for (let k = 0; k < count; k++)
      log(
        F,
        {
          x: x + (F.chance() - 0.5) * 0.2,
          y: y + (k + 0.5 - count / 2) * 0.18,
          ...{ long: 0.56 + F.chance() * 0.12, wide: 0.16 + F.chance() * 0.05, turn: (F.chance() - 0.5) * 0.16 },
        },
        lie - 0.05 + layer * 0.13,
        [0.44, 0.35, 0.23],
        F.chance() < 0.55,
      );
  }
}

/** A root or branch that wanders from a point, thinner and thinner, and forks. */
export function root(
  F: Field,
  x: number,
  y: number,
  turn: number,
  long: number,
  r: number,
  lie: (x: number, y: number) => number,
  paint = bark(),
): void {
  const chance = mulberry(Math.floor(F.chance() * 2 ** 31));
  const grow = (sx: number, sy: number, way: number, left: number, thick: number, forks: number) => {
    const knots: Knot[] = [];
    let [px, py, a] = [sx, sy, way];
    const count = Math.max(3, Math.round(left / 0.28));
    for (let k = 0; k <= count; k++) {
      const width = thick * (1 - (0.82 * k) / count);
      knots.push([px, py, width, lie(px, py) - width * 0.5]);
      a += (chance() - 0.5) * 0.75 + (way - a) * 0.12;
      [px, py] = [px + Math.cos(a) * (left / count), py + Math.sin(a) * (left / count)];
      const isFork = forks > 0 && k > 0 && k < count - 1 && chance() < 0.3;
      if (isFork)
        grow(
          px,
          py,
          a + (chance() < 0.5 ? -1 : 1) * (0.5 + chance() * 0.5),
          (left * (count - k)) / count,
          width * 0.75,
          forks - 1,
        );
    }
    rod(F, knots, paint, 0.15);
  };
  grow(x, y, turn, long, r, 2);
}

/** A stump with its rings, its bark, and roots that run out from it. */
export function stump(F: Field, x: number, y: number, r: number, high: number, colour: Colour, paint = bark()): void {
  const ground = (px: number, py: number) => heightAt(F, px, py);
  const turn = F.chance() * 6;
  const roots = 3 + Math.floor(F.chance() * 3);
  for (let k = 0; k < roots; k++)
    root(
      F,
      x + Math.cos(turn + k * 1.7) * r * 0.7,
      y + Math.sin(turn + k * 1.7) * r * 0.7,
      turn + k * 1.7,
      r * (0.7 + 0.5 * F.chance()),
      r * 0.34,
      ground,
      paint,
    );
  const base = heightAt(F, x, y);
  const [ox, oy] = [(F.chance() - 0.5) * r * 0.35, (F.chance() - 0.5) * r * 0.35];
  const rim = (px: number, py: number) => {
    const a = Math.atan2(py - y, px - x);
    return Math.hypot(px - x, py - y) / (r * (1 + 0.1 * noise(Math.cos(a) * 2.2 + x, Math.sin(a) * 2.2 + y)));
  };
  put(
    F,
    [x - r * 1.2, y - r * 1.2, x + r * 1.2, y + r * 1.2],
    (px, py) => {
      const d = rim(px, py);
      return d > 1 ? NOTHING : base + high + 0.03 * noise(px * 4, py * 4) - 0.09 * ramp(0.88, 1, d);
    },
    (px, py) => {
      const d = rim(px, py);
      if (d > 0.88) return paint(Math.atan2(py - y, px - x) * r * 3, 0.5, px, py);
      const ring = mix(d, Math.hypot(px - x - ox, py - y - oy) / r, 1 - d) + 0.03 * noise(px * 5, py * 5);
      const split =
        ramp(0.02, 0, Math.abs(noise(Math.atan2(py - y - oy, px - x - ox) * 2.4, x)) * d) * ramp(0.1, 0.4, d);
      return shade(colour, (0.88 + 0.2 * Math.sin(ring * r * 75) + 0.3 * grain(px * 9, py * 9, 2)) * (1 - 0.5 * split));
    },
  );
}
