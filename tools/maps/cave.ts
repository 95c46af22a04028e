// A flooded cave: a worn stair comes down to black water, and salt lies on the ledge that stays dry.
import {
  type Colour,
  clamp,
  eachPixel,
  everywhere,
  type Field,
  fromWay,
  grain,
  heightAt,
  lay,
  mix,
  NOTHING,
  noise,
  put,
  ramp,
  shade,
  stain,
} from "./field";
import { between, cover, earth, STONE, wornRock } from "./ground";
import type { Plan } from "./plan";
import { crags, mass, pebbles, rock, spill, steps, unseen } from "./stones";
import { barrel, boarding, boat, crate, lamp, rope, sack, stake } from "./things";

const WATER = -0.14;
const ROCK: Colour = [0.33, 0.325, 0.31];

type Oval = readonly [x: number, y: number, rx: number, ry: number];
const past = (x: number, y: number, [cx, cy, rx, ry]: Oval) =>
  (Math.hypot((x - cx) / rx, (y - cy) / ry) - 1) * Math.min(rx, ry);
const least = (x: number, y: number, ovals: readonly Oval[]) => Math.min(...ovals.map((oval) => past(x, y, oval)));

/** Where the water and the salt diggers took the rock away. */
const hollows: readonly Oval[] = [
  [5.6, 11.2, 4.6, 5.2],
  [13.5, 10.4, 7, 6.4],
  [21.5, 10, 5.2, 5.6],
  [17, 4.4, 5.6, 2.6],
  [10, 4.6, 4, 1.5],
  [13.6, 17.5, 2.6, 4.5],
  [26.5, 10.4, 3.6, 2.2],
  [6.6, 3.4, 1.5, 6],
  [8.6, 6.6, 2.6, 2.4],
];
const away = (x: number, y: number) =>
  least(x, y, hollows) + 0.45 * noise(x * 0.7, y * 0.7) + 0.22 * noise(x * 1.9, y * 1.9);

/** The floors above the water: how high each lies and where. A beach falls gently, the others break off. */
const beach: readonly Oval[] = [
  [3.4, 11.6, 4.0, 5.0],
  [5.2, 8.2, 2.0, 2.6], // as far as the stair, so that one steps off it onto sand
];
const shelves: readonly (readonly [high: number, ovals: readonly Oval[]])[] = [
  [0.1, [[6.2, 3.2, 2.4, 3.6]]],
  [
    0.85,
    [
      [17, 3.4, 5.8, 1.9],
      [21, 4.6, 2.6, 1.7],
      [11.4, 3.5, 3.0, 1.2],
    ],
  ],
  [
    0.42,
    [
      [23.4, 10.4, 4.4, 5.2],
      [27, 10.5, 3, 2.5],
      [19.8, 12.6, 2.2, 1.6],
    ],
  ],
];
function land(x: number, y: number): number {
  const bent =
    0.8 * noise(x * 0.55 + 20, y * 0.55) + 0.3 * noise(x * 1.3 + 20, y * 1.3) + 0.1 * noise(x * 3.5, y * 3.5);
  const slope = least(x, y, beach) + bent;
  let z = Math.max(-1.5, 0.5 - 0.2 * Math.max(0, slope + 2.4) - 1.2 * Math.max(0, slope - 1));
  for (const [high, ovals] of shelves)
    z = Math.max(z, mix(-1.5, high, ramp(high > 0.8 ? 0.42 : 0.8, -0.05, least(x, y, ovals) + bent * 0.8)));
  // Beside the stair the rock falls with it.
  const flank = fromWay(x, y, [
    [6.4, -0.4],
    [8.3, 8.6],
  ]);
  const isSand = ramp(-0.5, 1.1, 6.4 + 0.21 * (y + 0.4) - x + 0.5 * noise(x * 0.9, y * 0.9)) * ramp(4.6, 6, y);
  const beside = Math.max(-1.5, 1.42 - 0.245 * (y + 0.3)) - 0.3;
  return mix(z, beside, ramp(2.4, 1.8, flank + 0.5 * noise(x, y)) * (1 - isSand));
}

/** A spire that dripping water built, cover for one. */
function spire(F: Field, x: number, y: number, r: number, high: number): void {
  const lie = heightAt(F, x, y) - 0.05;
  // A tall one, and lower ones that grew into its foot; each with a blunt tip.
  const tips = Array.from({ length: 4 }, (_, k) => {
    const [turn, away] = [F.chance() * 1.4 + k * 2.1, k ? r * (0.5 + 0.2 * F.chance()) : 0];
    const own = k ? r * (0.3 + 0.2 * F.chance()) : r * 0.78;
    return [
      x + Math.cos(turn) * away,
      y + Math.sin(turn) * away,
      own,
      k ? high * (0.2 + 0.35 * F.chance()) : high,
    ] as const;
  });
  const rise = (px: number, py: number) => {
    let best = NOTHING;
    for (const [tx, ty, own, up] of tips) {
      const d = Math.hypot(px - tx, py - ty) / own + 0.13 * noise(px * 4, py * 4) + 0.05 * noise(px * 12, py * 12);
      if (d < 1)
        best = Math.max(best, up * (1 - ramp(0.12, 1.02, d)) + 0.05 * up * Math.sin(d * 17) * ramp(0.2, 0.4, d));
    }
    return best;
  };
  put(
    F,
    [x - r * 1.3, y - r * 1.3, x + r * 1.3, y + r * 1.3],
    (px, py) => lie + rise(px, py),
    (px, py) =>
      shade([0.42, 0.395, 0.34], (0.62 + 0.6 * clamp(rise(px, py) / high)) * (1 + 0.35 * grain(px * 7, py * 7, 3))),
  );
}

function draw(F: Field): void {
  const [sand, stone] = [earth([0.27, 0.235, 0.175]), wornRock(shade(ROCK, 0.98))];
  cover(F, (x, y) => {
    const isSand = ramp(9.5, 7.5, x + 0.8 * noise(x * 0.6, y * 0.6)) * ramp(4.5, 6, y);
    const [z, c] = between(stone(x, y), () => sand(x, y), isSand);
    return [z + land(x, y), c];
  });
  faces(F);
  // The stair comes down between the rocks and goes on below the water.
  steps(F, { x: 7.62, y: 5.18, long: 11.18, wide: 3.4, turn: -1.78 }, 19, 0.148, shade(STONE, 0.82), -1.246);
  steps(F, { x: 21.4, y: 6.3, long: 1.3, wide: 1.9, turn: -1.7 }, 3, 0.16, shade(STONE, 0.8), 0.47);

  mass(F, away, wornRock(shade(ROCK, 0.7)), 1.5);
  crags(F, away, shade(ROCK, 0.92), 1.65);

  const grey = { colour: shade(ROCK, 0.95) };
  for (const [x, y, count, size, reach] of [
    [9.4, 16, 40, 0.4, 1.3],
    [20.4, 15.2, 50, 0.42, 1.5],
    [13.0, 5.3, 36, 0.36, 0.9],
    [19.0, 6.6, 30, 0.36, 0.9],
    [10.2, 8.4, 16, 0.34, 0.7],
  ] as const)
    spill(F, x, y, count, size, reach, grey);
  // Between the stair and the rock lies what broke off it.
  for (const y of [1.6, 2.6, 3.5, 4.3, 5.1]) spill(F, 5.0 + 0.2 * y, y, 7, 0.4, 0.35, grey);
  for (const [x, y, r, high] of [
    [3.5, 8.5, 0.55, 1.1],
    [6.5, 14.5, 0.6, 1.2],
    [22.5, 8.5, 0.6, 1.3],
    [24.5, 12.5, 0.55, 1.1],
    [21.5, 13.5, 0.45, 0.8],
    [14.5, 3.5, 0.5, 1.0],
    [2.6, 12.4, 0.5, 0.9],
    [25.4, 7.5, 0.5, 0.9],
    [15.5, 14.4, 0.6, 1.5],
    [15.9, 8.2, 0.5, 1.5],
  ] as const)
    spire(F, x, y, r, high);

  // Stepping stones, one of which is gone, and the rope beside them.
  for (const [x, y] of [
    [8.6, 11.5],
    [9.6, 11.4],
    [10.6, 11.6],
    [11.6, 11.4],
    [12.6, 11.6],
    [14.6, 11.5],
    [15.6, 11.4],
    [16.6, 11.6],
    [17.6, 11.4],
  ] as const) {
    rock(F, x, y, 0.5, F.chance, { lie: WATER - 0.13, flat: 0.34, colour: shade(ROCK, 1.25) });
  }
  for (const [x, y, r] of [
    [15.4, 14.5, 0.75],
    [16.0, 14.9, 0.4],
    [15.8, 7.5, 0.65],
  ] as const)
    rock(F, x, y, r, F.chance, { lie: WATER - 0.2, flat: 0.8, colour: ROCK });
  pebbles(F, 900, everywhere(F), (x, y, z) => away(x, y) < 0 && z < 1.1, { colour: ROCK });
  tideline(F);
  line(F);

  // Salt, on the ledge that stays dry.
  for (const [x, y, turn] of [
    [16.3, 2.5, 0.2],
    [16.9, 2.4, 1.3],
    [17.5, 2.6, -0.2],
    [16.6, 3.1, 0.6],
    [17.3, 3.2, -0.5],
    [18.2, 2.8, 1.7],
    [16.9, 2.8, 0.1],
    [17.4, 2.8, 0.9],
  ] as const)
    sack(F, { x, y, turn }, 0.66, heightAt(F, x, y) - 0.04);
  crate(F, { x: 19.5, y: 2.6, turn: 0.15 }, 0.8);
  barrel(F, 20.4, 3.4);
  lamp(F, { x: 18.6, y: 3.7, turn: 0.6 });
  lamp(F, { x: 26.2, y: 8.9, turn: 1.9 }); // it shows the way out to the east

  // A landing for boats, as far as the tide leaves one.
  for (const [x, y] of [
    [7.4, 13.6],
    [9.3, 13.8],
    [9.2, 14.9],
    [7.3, 14.7],
  ] as const)
    stake(F, x, y, 0.09, 0.3 + 0.1, [0.2, 0.165, 0.125]);
  boarding(F, { x: 8.3, y: 14.25, long: 1.36, wide: 2.2, turn: 0.1 + Math.PI / 2 }, 9, 0.08, {
    lie: 0.05,
    colour: [0.27, 0.24, 0.2],
    ragged: 0.1,
  });
  boat(F, { x: 11.2, y: 14.3, turn: 1.25 }, WATER - 0.06, 2.9, 1.2);
  rope(F, [
    [9.3, 13.8, 0.03, 0.34],
    [9.9, 13.5, 0.03, 0.02],
    [10.8, 13.02, 0.03, 0.3],
  ]);

  unseen(F, away, 1.1, 2.8);
}

/** Where a shelf breaks off one sees its layers, dark against the floors above and below. */
function faces(F: Field): void {
  const step = Math.max(1, Math.round(F.px * 0.05));
  eachPixel(F, everywhere(F), (x, y, i) => {
    const z = F.z[i]!;
    const [right, down] = [F.z[i + step] ?? z, F.z[i + step * F.width] ?? z];
    const t = ramp(0.9, 2, (Math.hypot(right - z, down - z) / step) * F.px);
    if (t && z > WATER) for (const c of F.colours) c[i]! *= 1 - t * (0.5 + 0.16 * Math.sin(z * 45 + 3 * noise(x, y)));
  });
}

/** A rope across the water, with red rags so that nobody misses it in the dark. */
function line(F: Field): void {
  const knots = Array.from({ length: 41 }, (_, k) => {
    // It hangs just above the water, or its shadow would hide the stones.
    const up = (k / 20 - 1) ** 4;
    return [mix(6.4, 19.3, k / 40), mix(11.0, 10.85, k / 40) + 0.1 * (1 - up), 0.045, 0.06 + 0.85 * up] as const;
  });
  for (const [x, y] of [knots[0]!, knots[40]!]) stake(F, x, y, 0.12, 0.95 + 0.1, [0.26, 0.19, 0.13]);
  rope(F, knots);
  for (const k of [4, 9, 14, 19, 24, 29, 34]) {
    const [x, y, , z = 0] = knots[k]!;
    const rag = { x: x + 0.03, y: y + 0.17, long: 0.2, wide: 0.4, turn: 0.35 * noise(k * 1.7, 9) };
    lay(
      F,
      rag,
      (u, v, under) =>
        v > 0.1 + 0.7 * Math.abs(u)
          ? NOTHING
          : Math.max(under + 0.03, WATER + 0.02, z + 0.08 - 0.25 * (v + 0.2) + 0.03 * Math.sin(u * 30)),
      (_u, _v, px, py) => shade([0.42, 0.04, 0.032], 1 + 0.5 * grain(px * 9, py * 9, 2)),
    );
  }
}

/** Weed below the high water, and the pale crust that it leaves where it ends. */
function tideline(F: Field): void {
  const height = (x: number, y: number, z: number) =>
    z - 0.16 + 0.06 * noise(x * 2, y * 2) + 0.03 * noise(x * 9, y * 9);
  stain(
    F,
    everywhere(F),
    [0.11, 0.13, 0.07],
    (x, y, z) => 0.7 * ramp(0, -0.16, height(x, y, z)) * ramp(-0.2, 0.15, grain(x * 2.5, y * 2.5) + 0.08),
  );
  stain(
    F,
    everywhere(F),
    [0.5, 0.49, 0.44],
    (x, y, z) => 0.75 * ramp(0.05, 0, Math.abs(height(x, y, z) - 0.02)) * ramp(-0.25, 0.1, grain(x * 6, y * 6, 3)),
  );
}

export const cave: Plan = {
  id: "cave",
  name: "Flooded cave",
  cols: 28,
  rows: 20,
  seed: 47,
  notes:
    "By the worn stair, by boat or through the eastern passage: stepping stones and a rope cross deep black water, and a dry ledge with salt sacks leads around it.",
  light: {
    sun: [0.74, 0.76, 0.74],
    sky: [0.3, 0.35, 0.4],
    water: WATER,
    shore: [0.06, 0.12, 0.12],
    deep: [0.012, 0.032, 0.04],
    clear: 0.5,
  },
  draw,
};
