// What is made of stone: walls in courses, steps, columns, and what fell from them.
import {
  type Box,
  blend,
  type Colour,
  cell,
  clamp,
  eachPixel,
  everywhere,
  type Field,
  grain,
  grained,
  hash,
  heightAt,
  lay,
  mix,
  NOTHING,
  noise,
  type Paint,
  type Place,
  put,
  ramp,
  scatter,
  shade,
  stain,
} from "./field";
import { EARTH, GRASS, type Ground, STONE } from "./ground";

// ---------------------------------------------------------------- walls

/** The middle line of a wall: how far to its side a point lies, and how far along. */
export type Course = (x: number, y: number) => [across: number, along: number];

export function straight(ax: number, ay: number, bx: number, by: number): Course {
  const long = Math.hypot(bx - ax, by - ay);
  const [cos, sin] = [(bx - ax) / long, (by - ay) / long];
  const start = ax * 3.7 + ay * 5.3;
  return (x, y) => {
    const u = (x - ax) * cos + (y - ay) * sin;
    const v = (y - ay) * cos - (x - ax) * sin;
    const past = Math.max(-u, u - long);
    return [past > Math.abs(v) ? past : v, start + u];
  };
}

/** A part of a circle, from one angle clockwise to another. */
export const bow =
  (cx: number, cy: number, r: number, from: number, to: number): Course =>
  (x, y) => {
    const turn = Math.atan2(y - cy, x - cx);
    const isOn = [turn, turn + 2 * Math.PI].some((a) => a >= from && a <= to);
    return isOn ? [Math.hypot(x - cx, y - cy) - r, 200 + turn * r] : [9, 0];
  };

export interface Masonry {
  thick?: number; // squares
  high?: number;
  stands?: (x: number, y: number) => number; // how much of its height is left, 0 to 1
  colour?: Colour;
  moss?: number; // 0 to 1
  block?: number; // length of a stone
}

/** Walls as one sees them from above: two faces of long stones with rubble between them. */
export function walls(
  F: Field,
  courses: readonly Course[],
  how: Masonry = {},
  box: Box = [0, 0, F.cols, F.rows],
): void {
  const { thick = 1, high = 1.25, stands = () => 1, colour = STONE, moss = 0.6, block = 0.8 } = how;
  const face = thick > 0.7 ? thick * 0.32 : thick / 2;
  const nearest = (x: number, y: number) => {
    let best: readonly [number, number] = [9, 0];
    for (const course of courses) {
      const at = course(x, y);
      if (Math.abs(at[0]) < Math.abs(best[0])) best = at;
    }
    return best;
  };
  const read = (px: number, py: number) => {
    if (Math.abs(nearest(px, py)[0]) > thick / 2 + 0.15) return null;
    const x = px + 0.05 * noise(px * 3, py * 3) + 0.02 * noise(px * 11, py * 11);
    const y = py + 0.05 * noise(px * 3 + 60, py * 3) + 0.02 * noise(px * 11 + 60, py * 11);
    const [across, along] = nearest(x, y);
    const inward = thick / 2 - Math.abs(across);
    if (inward < 0) return null;
    if (inward > face) {
      const [joint, id] = cell(px * 4.2, py * 4.2);
      return { inward, joint: joint / 4.2, id, core: true };
    }
    const cut = along / block + (across > 0 ? 0.4 : 0) + 0.3 * noise(along * 0.9, across > 0 ? 3 : 8);
    const joint = Math.min(Math.abs(cut - Math.round(cut)) * block, face - inward);
    return { inward, joint, id: hash(Math.round(cut - 0.5) * 7 + 3, across > 0 ? 12 : 40), core: false };
  };
  put(
    F,
    box,
    (x, y) => {
      const s = read(x, y);
      const up = s ? stands(x, y) : 0;
      if (!s || up < 0.1) return NOTHING;
      const edge = s.core ? -0.09 + 0.1 * ramp(0, 0.07, s.joint) : -0.12 * ramp(0.06, 0, s.inward);
      return high * up + 0.2 * (s.id - 0.5) * (1.25 - up) + edge - 0.08 * ramp(0.035, 0, s.joint);
    },
    (x, y) => {
      const s = read(x, y) ?? { id: 0.5, core: false, joint: 1 };
      const [fine, big] = [grain(x * 8, y * 8, 3), grain(x * 0.8, y * 0.8, 3)];
      const t = (0.82 + 0.34 * s.id) * (1 + 0.34 * fine) * (s.core ? 0.8 : 1) * (1 - 0.4 * ramp(0.03, 0, s.joint));
      const green = moss * ramp(0, 0.32, big + 0.5 * fine + (s.core ? 0.12 : 0));
      return blend(shade(colour, t), shade(GRASS, 0.85 + fine), green);
    },
  );
}

/** How much of a wall is left around breaches: each a place and the size of its hole. */
export const breached =
  (breaches: readonly (readonly [x: number, y: number, r: number])[], worn = 0.35) =>
  (x: number, y: number): number => {
    let up = 1;
    for (const [cx, cy, r] of breaches) {
      up = Math.min(up, ramp(r, r + 1.1, Math.hypot(x - cx, y - cy) + 0.5 * noise(x * 1.7, y * 1.7)));
    }
    return up * (1 - worn * 0.6 + worn * noise(x * 0.7 + 4, y * 0.7));
  };

/** How far a point lies from the open space that something is cut into, in squares; below 0 inside of it. */
export type Away = (x: number, y: number) => number;

export const outside =
  (rooms: readonly Box[]): Away =>
  (x, y) => {
    let least = 99;
    for (const [left, top, right, bottom] of rooms) {
      least = Math.min(least, Math.max(left - x, x - right, top - y, y - bottom));
    }
    return least;
  };

/** What rooms and caves are cut from, as high as a wall. */
export function mass(F: Field, away: Away, ground: Ground, high = 1.25): void {
  const read = (x: number, y: number) => away(x, y) + 0.045 * noise(x * 3, y * 3) + 0.02 * noise(x * 11, y * 11);
  put(
    F,
    everywhere(F),
    (x, y) => {
      const d = read(x, y);
      return d < 0 ? NOTHING : high + ground(x, y)[0] - 0.12 * ramp(0.07, 0, d);
    },
    (x, y) => ground(x, y)[1],
  );
}

/**
 * The top of the walls around halls: stones in courses that follow the squares, one square thick and darker than any
 * floor, with an edge that catches the light. Two halls may share them. Behind them lies earth with rubble in it.
 */
export function lining(away: Away, colour: Colour = STONE): Ground {
  return (x, y) => {
    const d = away(x, y) + 0.04 * noise(x * 1.9, y * 1.9);
    const [fine, big] = [grain(x * 8, y * 8, 3), grain(x * 0.7, y * 0.7, 3)];
    if (d > 1.03) {
      const [inward, id] = cell(x * 2.6, y * 2.6);
      const on = ramp(0.5, 0.75, id + 0.5 * big) * ramp(0.02, 0.2, inward);
      // Darker than the floor of any way that somebody dug through it.
      const soil = shade(EARTH, 0.36 + 0.3 * fine + 0.25 * big);
      return [0.05 * on + 0.1 * big - 0.1, blend(soil, shade(colour, (0.24 + 0.1 * id) * (1 + 0.5 * fine)), on)];
    }
    const [u, v] = [x + 0.025 * noise(x * 3, y * 3), y * 2 + 0.05 * noise(x * 3 + 40, y * 3)];
    const row = Math.floor(v);
    const at = u + (row % 2) / 2;
    const stone = Math.floor(at);
    const isHalved = hash(stone * 5, row * 3) < 0.3;
    const inward = Math.min(at - stone, stone + 1 - at, isHalved ? Math.abs(at - stone - 0.5) : 1, (v - row) / 2);
    const joint = ramp(0.04, 0.008, Math.min(inward, (row + 1 - v) / 2, 1.03 - d));
    const id = hash(stone * 7 + (isHalved && at - stone > 0.5 ? 3 : 0), row * 5 + 1);
    const rim = ramp(0.13, 0.05, d);
    const t = (0.4 + 0.17 * id + 0.45 * rim) * (1 + 0.36 * fine + 0.2 * big) * (1 - 0.5 * joint);
    return [0.05 * id - 0.06 * joint, shade(colour, t)];
  };
}

/** Broken rock around a cave: blocks that lean on each other, thick where the open space ends. */
export function crags(F: Field, away: Away, colour: Colour, high = 1.1, deep = 2.2): void {
  scatter(F, F.cols * F.rows * 9, everywhere(F), (x, y, chance) => {
    const [d, size] = [away(x, y), 0.22 + 0.75 * chance() ** 2];
    if (d < size * 0.55 || d > deep) return;
    const lie = high * ramp(-0.2, 0.5, d) - 0.2 + 0.25 * d;
    rock(F, x, y, size, chance, { colour: shade(colour, 0.85 + 0.3 * chance()), lie, flat: 0.55 });
  });
}

/** Lets everything go dark that is further from the open space than `from` squares. */
export const unseen = (F: Field, away: Away, from: number, to: number): void =>
  stain(F, everywhere(F), [0.012, 0.012, 0.014], (x, y) => ramp(from, to, away(x, y) + 0.35 * noise(x * 0.9, y * 0.9)));

// ---------------------------------------------------------------- hewn stone

/** A hewn block or a plank's worth of anything: flat, with worn edges. `lie` is what it stands on. */
export function block(
  F: Field,
  place: Place,
  high: number,
  {
    paint = grained(STONE),
    lie,
    worn = 0.05,
    rough = 0.012,
  }: { paint?: Paint; lie?: number; worn?: number; rough?: number } = {},
): void {
  const base = lie ?? heightAt(F, place.x, place.y);
  lay(
    F,
    place,
    (u, v, _, x, y) => {
      const inward = Math.min(place.long / 2 - Math.abs(u), place.wide / 2 - Math.abs(v)) + rough * noise(x * 9, y * 9);
      return inward < 0 ? NOTHING : base + high - worn * ramp(worn, 0, inward);
    },
    (u, v, x, y) => {
      const inward = Math.min(place.long / 2 - Math.abs(u), place.wide / 2 - Math.abs(v));
      return shade(paint(x, y), 1 + 0.16 * ramp(worn * 2, worn * 0.6, inward));
    },
  );
}

/**
 * Steps that climb along `turn`, each a long stone with a dark foot and an edge that feet made bright. What tells which
 * way they rise: each is brighter than the one below, and dirt lies before the lowest.
 */
export function steps(F: Field, place: Place, count: number, rise: number, colour = STONE, lie = 0): void {
  const deep = place.long / count;
  const cut = (v: number, k: number) =>
    0.02 * noise(v * 5, k * 9) + 0.05 * ramp(0.5, 0.05, Math.abs(v / place.wide)) ** 2;
  const at = (u: number, v: number) => {
    const t = u / deep + count / 2;
    const k = clamp(Math.floor(t - cut(v, Math.round(t)) / deep), 0, count - 1);
    return { k, front: (t - k) * deep - cut(v, k) };
  };
  const foot = place.long / 2;
  const apron = { ...place, long: place.long + 1, wide: place.wide - 0.1 };
  const far = Math.hypot(apron.long, apron.wide) / 2;
  eachPixel(F, [place.x - far, place.y - far, place.x + far, place.y + far], (x, y, i) => {
    const [cos, sin] = [Math.cos(place.turn ?? 0), Math.sin(place.turn ?? 0)];
    const before = -foot - (x - place.x) * cos - (y - place.y) * sin;
    const v = (y - place.y) * cos - (x - place.x) * sin;
    if (before < 0 || before > 0.5 || Math.abs(v) > apron.wide / 2) return;
    const t =
      1 -
      0.55 *
        ramp(0.45, 0, before + 0.12 * noise(x * 3, y * 3)) *
        ramp(apron.wide / 2, apron.wide / 2 - 0.3, Math.abs(v));
    for (const c of F.colours) c[i]! *= t;
  });
  lay(
    F,
    place,
    (u, v) => {
      const { k, front } = at(u, v);
      const side = place.wide / 2 - Math.abs(v) - 0.14 * hash(k, v > 0 ? 21 : 57) - 0.05 * noise(u * 6, v * 2);
      if (side < 0) return NOTHING;
      const hollow = 0.04 * ramp(0.34, 0, Math.abs(v / place.wide));
      return lie + (k + 1) * rise - hollow - 0.05 * ramp(0.05, 0, front) - 0.09 * ramp(0.09, 0, side);
    },
    (u, v, x, y) => {
      const { k, front } = at(u, v);
      const worn = 0.36 * ramp(0.24 * deep, 0.06 * deep, front) * (0.6 + 0.6 * ramp(0.4, 0, Math.abs(v / place.wide)));
      const under = 0.66 * ramp(deep * 0.72, deep * 0.97, front);
      const up = count > 1 ? mix(Math.max(0.74, 1 - 0.04 * count), 1.16, k / (count - 1)) : 1;
      const joint = 0.4 * ramp(0.02, 0, Math.abs(v - (hash(k, 5) - 0.5) * place.wide * 0.7));
      const trodden = 1.1 - 0.3 * ramp(0.16, 0.46, Math.abs(v / place.wide) + 0.12 * noise(u * 2, v * 2));
      const t = (0.88 + 0.12 * hash(k, 8)) * up * (1 + worn) * (1 - under) * (1 - joint) * trodden;
      return shade(colour, t * (1 + 0.32 * grain(x * 7, y * 7, 3)));
    },
  );
}

/** A column on its plinth, as high as it still stands. */
export function column(F: Field, x: number, y: number, high: number, lie = 0, colour = STONE): void {
  block(F, { x, y, long: 1, wide: 1 }, 0.14, {
    lie: Math.max(lie, heightAt(F, x - 0.45, y - 0.45)),
    paint: grained(shade(colour, 0.92)),
  });
  const broken = high < 1.2;
  put(
    F,
    [x - 0.5, y - 0.5, x + 0.5, y + 0.5],
    (px, py) => {
      const away = Math.hypot(px - x, py - y);
      const rim = 0.4 - 0.016 * Math.abs(Math.sin(Math.atan2(py - y, px - x) * 10));
      const top = high + (broken ? 0.25 : 0.05) * grain(px * 3, py * 3, 2);
      return away > rim
        ? NOTHING
        : lie + top - 0.07 * ramp(0.32, 0.4, away) - 0.02 * ramp(0.05, 0, Math.abs(away - 0.27));
    },
    grained(shade(colour, 1.08)),
  );
}

/** A piece of a column that lies on its side, fluted along its length. */
export function drum(
  F: Field,
  x: number,
  y: number,
  turn: number,
  long = 0.86,
  r = 0.39,
  lie = 0,
  colour = STONE,
): void {
  const tone = 0.92 + F.chance() * 0.2;
  const flute = (v: number) => Math.abs(Math.sin(Math.asin(clamp(v / r, -1, 1)) * 9));
  lay(
    F,
    { x, y, long, wide: r * 2, turn },
    (u, v, _, px, py) => {
      const end = long / 2 - Math.abs(u) - 0.02 * noise(px * 9, py * 9);
      if (end < 0 || Math.abs(v) > r) return NOTHING;
      return lie + Math.sqrt(r * r - v * v) - 0.018 * flute(v) - 0.05 * ramp(0.05, 0, end);
    },
    (_u, v, px, py) =>
      shade(grained(colour)(px, py), tone * (1.12 - 0.26 * flute(v) ** 2) * (1 - 0.3 * ramp(0.1, 1, v / r))),
  );
}

// ---------------------------------------------------------------- what fell

export interface Stone {
  colour?: Colour;
  lie?: number; // height of its foot
  flat?: number; // height as a part of its width
}

/** A broken stone: the space beneath a few tilted planes. */
export function rock(F: Field, x: number, y: number, r: number, chance: () => number, how: Stone = {}): void {
  const { colour = STONE, lie = heightAt(F, x, y) - r * 0.2, flat = 0.6 } = how;
  const turn = chance() * 7;
  const count = 5 + Math.floor(chance() * 3);
  const sides = Array.from({ length: count }, (_, i) => {
    const a = turn + (i / count) * 2 * Math.PI + (chance() - 0.5) * 0.5;
    return [Math.cos(a), Math.sin(a), r * (0.75 + chance() * 0.35)] as const;
  });
  const [tiltX, tiltY] = [(chance() - 0.5) * 0.5, (chance() - 0.5) * 0.5];
  const top = r * flat * (0.7 + chance() * 0.6);
  const steep = r > 0.3 ? 2.4 : 1.6; // sides as flat as the light falls would throw no shadow
  const [tone, warm] = [0.82 + chance() * 0.32, (chance() - 0.5) * 0.03];
  const own: Colour = [colour[0] + warm, colour[1], colour[2] - warm];
  put(
    F,
    [x - r * 1.7, y - r * 1.7, x + r * 1.7, y + r * 1.7],
    (px, py, under) => {
      const dx = px - x + 0.02 * noise(px * 9, py * 9);
      const dy = py - y + 0.02 * noise(px * 9 + 40, py * 9);
      let high = top + tiltX * dx + tiltY * dy;
      for (const [a, b, away] of sides) {
        const inward = away - a * dx - b * dy;
        high = Math.min(high, inward * steep);
        if (r > 0.3) high = Math.min(high, top * 0.72 + (inward - away * 0.42) * 0.62);
      }
      if (r > 0.3) high += 0.07 * r * grain(px * 4, py * 4, 3);
      // A small one lies on what is there, a large one presses it down.
      return high <= 0 ? NOTHING : (r > 0.3 ? lie : Math.max(lie, Math.min(under, lie + 0.4))) + high;
    },
    (px, py) => shade(own, tone * (1 + 0.3 * grain(px * 6, py * 6, 3))),
  );
}

/** A heap of stones, many small and few large, thickest in its middle. */
export function spill(
  F: Field,
  x: number,
  y: number,
  count: number,
  size: number,
  reach: number,
  how: Stone = {},
): void {
  scatter(F, count, [0, 0, 1, 1], (a, b, chance) => {
    const away = b ** 0.7 * reach;
    const [px, py] = [x + Math.cos(a * 2 * Math.PI) * away * 1.2, y + Math.sin(a * 2 * Math.PI) * away];
    rock(F, px, py, size * (0.25 + chance() ** 2.2), chance, how);
  });
}

/** Small stones all over a box, where `where` lets them lie. */
export function pebbles(
  F: Field,
  count: number,
  box: Box,
  where: (x: number, y: number, z: number) => boolean = () => true,
  how: Stone = {},
): void {
  scatter(F, count, box, (x, y, chance) => {
    const size = 0.03 + chance() ** 3 * 0.12;
    const z = heightAt(F, x, y);
    if (where(x, y, z)) rock(F, x, y, size, chance, { lie: z - 0.01, ...how });
  });
}
