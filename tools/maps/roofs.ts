// Houses from above, and wells.
import {
  type Box,
  blend,
  type Colour,
  eachPixel,
  type Field,
  grain,
  grained,
  hash,
  NOTHING,
  noise,
  type Place,
  put,
  ramp,
  shade,
} from "./field";
import { EARTH, GRASS, STONE } from "./ground";
import { block } from "./stones";
import { beside } from "./things";

export interface Roof {
  eave?: number; // height of its lower edge
  pitch?: number; // squares that it rises in one
  cover?: "thatch" | "shingles" | "tiles";
  /**
   * Left out, it follows from `cover`.
   */
  colour?: Colour;
  hip?: boolean; // it slopes at its ends too
  /**
   * The largest share of green that is blended in; 0 leaves the roof bare.
   */
  moss?: number;
}

/** A roof from above: rows of shingles, or straw, that climb to a ridge along the longer side. */
export function roof(F: Field, box: Box, how: Roof = {}): void {
  const { eave = 1.2, pitch = 0.55, cover: kind = "shingles", hip = false, moss = 0.4 } = how;
  const colour =
    how.colour ??
    (kind === "thatch"
      ? ([0.27, 0.225, 0.14] as const)
      : kind === "tiles"
        ? ([0.27, 0.175, 0.135] as const)
        : ([0.25, 0.23, 0.21] as const));
  const isWide = box[2] - box[0] >= box[3] - box[1];
  // Bends the point a little before measuring, so eaves and ridge are not ruler-straight. Height
  // and paint both go through here and so agree. Without the bending, a hipped box [0, 0, 6, 4] at
  // (1, 1.5) has ends 1 and sides 1.5: it lies on the end slope, with up 1 and height 1.2 + 0.55 =
  // 1.75. Without the hip, up is 1.5.
  const read = (px: number, py: number) => {
    const x = px + 0.03 * noise(px * 1.1, py * 1.1) + 0.015 * noise(px * 6, py * 6);
    const y = py + 0.03 * noise(px * 1.1 + 30, py * 1.1) + 0.015 * noise(px * 6 + 30, py * 6);
    const ends = Math.min(isWide ? x - box[0] : y - box[1], isWide ? box[2] - x : box[3] - y);
    const sides = Math.min(isWide ? y - box[1] : x - box[0], isWide ? box[3] - y : box[2] - x);
    const isEnd = hip && ends < sides;
    const up = isEnd ? ends : sides; // squares from the eave
    const along = isWide === isEnd ? y : x;
    const half = (isWide ? box[3] - box[1] : box[2] - box[0]) / 2;
    // The side that turns away from the light is darker than it would be, or a low roof looks like a paved yard.
    const isLit = (isWide !== isEnd ? y - box[1] : x - box[0]) < (isWide !== isEnd ? box[3] - y : box[2] - x);
    return { inward: Math.min(ends, sides), up, along, ridge: half - up, tone: isLit ? 1.08 : 0.8 };
  };
  // Finds the row and the piece in it. Half a piece of shift per row staggers the joints. Leaving
  // out the noise, shingles at up 0.5, along 1 give row 2, t 0.5, piece 5 and gap 0.17, where gap
  // is the distance to the nearest joint, at most 0.5.
  const rowOf = (up: number, along: number) => {
    const size = kind === "thatch" ? 0.8 : 0.2;
    const row = Math.floor(
      up / size + (kind === "thatch" ? 0.25 * noise(along * 2, 4) : 0.12 * noise(along * 4, Math.floor(up / size))),
    );
    const piece = along / (kind === "tiles" ? 0.2 : 0.24) + row * 0.5 + 0.2 * noise(row * 3, along);
    return { t: up / size - row, row, piece: Math.floor(piece), gap: Math.abs(piece - Math.round(piece)) };
  };
  // Set by the height callback and read by the paint callback, so it relies on `put` calling the
  // two in turn for each pixel.
  let valley = 0; // how near the point lies to where this roof comes out of another
  put(
    F,
    [box[0] - 0.1, box[1] - 0.1, box[2] + 0.1, box[3] + 0.1],
    (x, y, under) => {
      const s = read(x, y);
      if (s.inward < 0) return NOTHING;
      // Anything already higher than 0.8 counts as another roof, which must therefore be drawn
      // first. With this surface at 1.75 and the other at 1.7 they are 0.05 apart, and the paint
      // darkens almost fully.
      valley = under > 0.8 ? ramp(0.26, 0.02, eave + pitch * s.up - under) : 0;
      const { t, row, piece, gap } = rowOf(s.up, s.along);
      const cap = s.ridge < 0.14 ? 0.06 : 0;
      const sag = 0.05 * noise(x * 0.6, y * 0.6);
      const z = eave + pitch * s.up + sag + cap;
      // Noise that is quick along the eave and slow up the slope makes strands that run downhill.
      // The last term rounds the straw off at the rim.
      if (kind === "thatch")
        return (
          z + 0.035 * noise(s.along * 30, s.up * 1.5) + 0.05 * noise(s.along * 4, s.up) - 0.14 * ramp(0.12, 0, s.inward)
        );
      // Each row sinks by 0.035 towards its top, so the next one starts with a small step over it;
      // the paint darkens the strip just below that step.
      return (
        z -
        0.035 * t +
        0.03 * hash(piece, row) -
        0.03 * ramp(0.09, 0, gap) +
        (kind === "tiles" ? 0.04 * Math.sqrt(gap) : 0)
      );
    },
    (x, y) => {
      const s = read(x, y);
      const { t, row, piece, gap } = rowOf(s.up, s.along);
      const fine = grain(x * 8, y * 8, 3);
      const green = moss * ramp(0.02, 0.34, grain(x * 0.6 + 20, y * 0.6) + 0.5 * fine);
      const own =
        kind === "thatch"
          ? 0.88 +
            0.3 * noise(s.along * 34, s.up * 1.3) +
            0.28 * noise(s.along * 75, s.up * 2.5) +
            0.2 * noise(s.along * 5, s.up)
          : (0.72 + 0.5 * hash(piece, row)) * (1 - 0.45 * ramp(0.08, 0, gap));
      const lip = kind === "thatch" ? 1 : 1 - 0.35 * ramp(0.8, 1, t);
      const cap = s.ridge < 0.14 ? 1.18 : 1;
      const tile = blend(shade(colour, own * lip * cap * (1 + 0.35 * fine)), shade(GRASS, 0.75 + fine), green);
      return shade(tile, s.tone * (1 - 0.62 * valley));
    },
  );
}

/** A chimney on a roof, with soot around its mouth. */
export function chimney(F: Field, x: number, y: number, high: number, size = 0.62): void {
  // The larger of the two offsets, not the true distance, makes the outline and the mouth square.
  const away = (px: number, py: number) => Math.max(Math.abs(px - x), Math.abs(py - y)) + 0.012 * noise(px * 9, py * 9);
  put(
    F,
    [x - size / 2, y - size / 2, x + size / 2, y + size / 2],
    (px, py) => (away(px, py) > size / 2 ? NOTHING : high - (away(px, py) < size * 0.26 ? 0.3 : 0)),
    (px, py) => {
      const soot = ramp(size * 0.5, size * 0.24, away(px, py));
      const brick = Math.abs(Math.sin(px * 26)) * Math.abs(Math.sin(py * 26)) < 0.12 ? 0.7 : 1;
      return shade(blend(STONE, [0.03, 0.028, 0.025], soot), brick * (0.9 + 0.4 * grain(px * 8, py * 8, 3)));
    },
  );
}

/** The ring of a well with its dark shaft; it stands on two squares by two. */
export function well(
  F: Field,
  x: number,
  y: number,
  { r = 0.96, lie = 0, high = 0.55, depth = 2.2, colour = STONE, gap = (_: number): number => 1 } = {},
): void {
  const inner = r * 0.64;
  // Thirteen stones around the ring. `Math.atan2` also gives negative turns, so the remainder is
  // taken twice to stay within 0 to 12: -π and π both land in stone 6, and no seam shows there.
  const stone = (turn: number) => {
    const t = (turn / (2 * Math.PI)) * 13;
    return { id: hash(((Math.floor(t) % 13) + 13) % 13, Math.floor(x * 7)), joint: Math.abs(t - Math.round(t)) * 0.4 };
  };
  const inside: Box = [x - r - 0.1, y - r - 0.1, x + r + 0.1, y + r + 0.1];
  // The shaft is dug first, by setting the height outright, and reaches 0.05 under the ring so
  // that no ground shows between them.
  eachPixel(F, inside, (px, py, i) => {
    if (Math.hypot(px - x, py - y) + 0.03 * noise(px * 5, py * 5) > inner + 0.05) return;
    F.z[i] = lie - depth;
    for (let c = 0; c < 3; c++) F.colours[c]![i] = EARTH[c]! * 0.35;
  });
  put(
    F,
    inside,
    (px, py) => {
      const away = Math.hypot(px - x, py - y) + 0.02 * noise(px * 7, py * 7);
      const turn = Math.atan2(py - y, px - x);
      const { id, joint } = stone(turn);
      // `gap` gives the part of the full height that stands in each direction; at 0.05 or less the
      // ring is broken there.
      const up = gap(turn);
      if (away > r || away < inner || up <= 0.05) return NOTHING;
      const edge = Math.min(r - away, away - inner);
      return lie + high * up + 0.06 * id - 0.06 * ramp(0.05, 0, edge) - 0.07 * ramp(0.035, 0, joint);
    },
    (px, py) => {
      const { id, joint } = stone(Math.atan2(py - y, px - x));
      return shade(grained(colour)(px, py), (0.82 + 0.34 * id) * (1 - 0.4 * ramp(0.03, 0, joint)));
    },
  );
}

/** The step before a door: two long stones, hollow where everybody treads. `at` is its middle, along the wall. */
export function doorstep(F: Field, at: Place, lie = 0): void {
  for (const side of [-1, 1]) {
    const tone = side * 0.06 + 0.1 * F.chance();
    // For a step 0.8 wide the stones lie 0.2 to each side of the middle and are 0.38 wide, which
    // leaves a joint of 0.02.
    block(F, { ...beside(at, 0, side * at.wide * 0.25), long: at.long, wide: at.wide / 2 - 0.02 }, 0.2, {
      ...{ lie, worn: 0.07, rough: 0.04 },
      paint: (x, y) => {
        // Measured from the middle of the whole step, not of the stone, so one pale patch runs
        // across both.
        const trodden = 0.2 * ramp(0.45 * at.long, 0.1, Math.hypot(x - at.x, y - at.y));
        return shade(grained([0.37, 0.325, 0.255])(x, y), 0.8 + tone + trodden);
      },
    });
  }
}
