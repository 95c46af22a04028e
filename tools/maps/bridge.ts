// A toll bridge of three arches, a cart that hangs over its broken edge, and the ford below.
import {
  blend,
  type Colour,
  cell,
  clamp,
  everywhere,
  type Field,
  fromWay,
  grain,
  grained,
  hash,
  lay,
  mix,
  NOTHING,
  noise,
  patches,
  put,
  ramp,
  scatter,
  shade,
} from "./field";
import { between, cobbles, cover, earth, meadow, STONE } from "./ground";
import { crown, rod, tree, tufts, woodpile } from "./growth";
import type { Plan } from "./plan";
import { chimney, doorstep, roof } from "./roofs";
import { block, breached, pebbles, rock, spill, straight, walls } from "./stones";
import { barrel, beside, cart, crate, door, fallenWheel, lamp, type Stand, stake } from "./things";

const WATER = -0.3;
const GRAVEL: Colour = [0.33, 0.31, 0.27];
const BLUE: Colour = [0.05, 0.1, 0.29];

/** The middle of the river, and how far from it a point lies: below 0 in the water. */
const middle = (y: number) => 15 + 0.9 * Math.sin(y * 0.3 - 0.6);
const shore = (x: number, y: number) =>
  Math.abs(x - middle(y)) - 4.9 - 0.6 * noise(x * 0.4, y * 0.5) - 0.3 * noise(x * 1.3, y * 1.3);

const ford = (x: number, y: number) => {
  const t = y + 0.7 * noise(x * 0.5, 8) + 0.25 * noise(x * 1.7, 3);
  return ramp(13, 14.2, t) * ramp(17.7, 16.4, t);
};
const offRoad = (x: number, y: number) => Math.abs(y - 9 - 0.5 * noise(x * 0.3, 5) * ramp(5.5, 9, Math.abs(x - 15)));
/** The carts' way down to the ford, from either end of the bridge. */
const tracks = [
  [
    [4.4, 10],
    [6.8, 12],
    [8.6, 14.4],
    [10.5, 15.4],
    [19.5, 15.4],
    [21.4, 14.6],
    [23.4, 12],
    [26, 10],
  ],
] as const;
const offTrack = (x: number, y: number) => fromWay(x, y, tracks[0]);

/** Where the deck broke off: above 0 it is gone. */
const bite = (x: number, y: number) =>
  y -
  11.3 +
  1.5 * ramp(1.9, 0.9, Math.abs(x - 15.1) + 0.25 * noise(x * 2, y * 2)) +
  0.16 * noise(x * 2.6, y * 2.6) +
  0.1 * noise(x * 8, y * 8);
/** The deck climbs to its middle from the road at either end. */
const rise = (x: number) => 0.2 + 0.66 * ramp(7.6, 2.5, Math.abs(x - 15));

function draw(F: Field): void {
  const [grass, soil, gravel, paving] = [
    meadow(),
    earth([0.25, 0.205, 0.145]),
    earth([0.29, 0.265, 0.21]),
    cobbles(0.25),
  ];
  cover(F, (x, y) => {
    const out = shore(x, y);
    const [road, track] = [offRoad(x, y), offTrack(x, y)];
    const worn = Math.max(ramp(2.0, 1.4, road + 0.7 * grain(x, y)), ramp(1.2, 0.6, track + 0.6 * grain(x, y)));
    let spot = between(grass(x, y), () => soil(x, y), worn);
    spot = between(
      spot,
      () => paving(x, y),
      ramp(2.0, 1.4, road + 0.9 * grain(x * 0.8, y * 0.8)) * ramp(5.4, 3.2, out + 1.6 * noise(x * 0.7, y * 0.7)),
    );
    spot = between(spot, () => gravel(x, y), ramp(0.7, -0.1, out + 0.3 * noise(x * 2, y * 2)));
    const rut =
      Math.max(
        ramp(0.24, 0.04, Math.abs(road - 0.6)),
        ramp(0.24, 0.04, Math.abs(track - 0.45)) * ramp(0.4, 1, out) * ramp(2, 2.8, road),
      ) * ramp(-0.6, 0, patches(x * 0.7, y));
    const deep = mix(1.5, 0.4, ford(x, y));
    return [
      spot[0] + 0.22 - 0.34 * ramp(1.4, 0, out) - deep * ramp(0.3, -2.2, out) - 0.085 * rut,
      shade(spot[1], 1 - 0.12 * rut),
    ];
  });
  pebbles(F, 1700, [8, 0, 22, 18], (x, y) => shore(x, y) < 0.9, { colour: GRAVEL });
  scatter(F, 34, [9.5, 13.6, 20.5, 17.2], (x, y, chance) =>
    rock(F, x, y, 0.14 + chance() * 0.3, chance, { colour: GRAVEL }),
  );

  for (const x of [12.6, 17.4]) pier(F, x);
  // The deck, and what is left of its edge.
  put(
    F,
    [7.4, 6.5, 22.6, 11.5],
    (x, y) =>
      bite(x, y) > 0 && Math.abs(x - 15.1) < 2.4
        ? NOTHING
        : rise(x) + paving(x, y)[0] - 0.05 * ramp(-0.08, 0, bite(x, y)),
    (x, y) => shade(paving(x, y)[1], 1.04 - 0.35 * ramp(-0.16, 0, bite(x, y)) * ramp(2.4, 1.8, Math.abs(x - 15.1))),
  );
  // Below the paving one sees what it lay on.
  put(
    F,
    [12.6, 8.5, 17.6, 11.8],
    (x, y) => (bite(x, y) > 0.34 + 0.2 * noise(x * 3, y * 3) || y > 11.4 ? NOTHING : 0.42 + 0.12 * noise(x * 5, y * 5)),
    (x, y) => shade(grained(STONE)(x, y), 0.5 + 0.35 * cell(x * 3.4, y * 3.4)[1]),
  );
  const left = breached([[15.1, 11.4, 1.35]], 0.12);
  walls(F, [straight(7.3, 6.75, 22.2, 6.75), straight(7.3, 11.25, 22.2, 11.25)], {
    thick: 0.5,
    high: 1.4,
    stands: (x, y) => (y < 9 ? 1 - 0.06 * noise(x, 3) : bite(x, y) > 0.25 && Math.abs(x - 15.1) < 2.4 ? 0 : left(x, y)),
    moss: 0.35,
    block: 0.75,
  });
  spill(F, 15.3, 12.6, 60, 0.36, 1.3, { colour: shade(STONE, 0.85) });
  spill(F, 13.5, 10.9, 16, 0.17, 0.5);
  spill(F, 16.8, 10.9, 16, 0.17, 0.5);

  tufts(F, 42000, everywhere(F), (x, y, z) =>
    z < -0.24 || z > 0.45 || offRoad(x, y) < 1.7 || shore(x, y) < -0.8
      ? 0
      : offTrack(x, y) < 0.9
        ? 0.05
        : shore(x, y) < 0.3
          ? 0.2
          : ramp(-0.6, 0, patches(x * 0.6, y * 0.6)),
  );
  reeds(F);
  // Posts with pale heads show carters where the ford is, also at high water.
  for (const [x, y] of [
    [10.2, 13.7],
    [10.0, 17.0],
    [19.9, 13.6],
    [20.0, 17.1],
  ] as const) {
    stake(F, x, y, 0.11, 1.0, [0.26, 0.2, 0.14]);
    stake(F, x, y, 0.075, 1.06, [0.5, 0.47, 0.4]);
  }

  // The cart that lost a wheel and hangs over the gap, with its bales of blue cloth. Beside it the bridge is free for one.
  const at = { x: 15.1, y: 9.36, turn: 1.42 };
  const floor = cart(F, at, { lie: rise(15), lost: 1 });
  for (const [u, v, turn] of [
    [-0.66, -0.3, 0],
    [0.3, -0.3, 0.06],
    [-0.62, 0.28, -0.05],
    [0.36, 0.3, 0.04],
    [-0.2, 0, 0.5],
  ] as const)
    bale(F, { ...beside(at, u, v), turn: at.turn + turn }, floor + (u === -0.2 ? 0.3 : 0));
  bale(F, { x: 17.0, y: 9.2, turn: 0.5 }, rise(16.9));
  bale(F, { x: 13.4, y: 13.5, turn: -0.7 }, WATER - 0.32);
  fallenWheel(F, 13.4, 9.5, 0.5);
  crate(F, { x: 12.5, y: 10.4, turn: 0.4 }, 0.75);

  for (const [x, y, turn] of [
    [7.5, 6.36, 1.57],
    [7.5, 11.64, -1.57],
    [22.5, 6.45, 1.57],
    [22.5, 11.55, -1.57],
  ] as const)
    lamp(F, { x, y, turn }, 1);
  tollhouse(F);

  for (const [x, y, r] of [
    [0.6, 16.6, 2.2],
    [3.6, 17.9, 1.5],
    [28.9, 1.4, 2.4],
    [25.6, 0.2, 1.7],
    [29.3, 16.9, 1.9],
    [26.3, 18.2, 1.2],
    [9.2, 0.2, 1.1],
    [0.2, 0.6, 1.4],
    [29.8, 5.0, 1.2],
  ] as const)
    tree(F, x, y, r, { colour: blend([0.15, 0.215, 0.09], [0.19, 0.2, 0.08], F.chance()) });
  for (const [x, y, r] of [
    [8.4, 3.4, 0.6],
    [22.8, 3.4, 0.8],
    [23.6, 4.0, 0.6],
    [25.4, 13.4, 0.8],
    [5.4, 13.8, 0.7],
    [4.9, 14.5, 0.5],
  ] as const)
    crown(F, x, y, r, { high: 0.4, leaf: 0.05, colour: [0.18, 0.21, 0.1] });
}

/** A pier with pointed ends, which part the water. */
function pier(F: Field, at: number): void {
  const past = (y: number) => Math.abs(y - 9) - 2.6;
  put(
    F,
    [at - 0.8, 4.6, at + 0.8, 13.4],
    (x, y) => {
      const half = 0.62 * Math.sqrt(clamp(1 - (Math.max(0, past(y)) / 1.15) ** 2));
      const inward = half - Math.abs(x - at) - 0.035 * noise(x * 5, y * 5);
      return inward < 0.04
        ? NOTHING
        : 0.5 -
            0.3 * Math.max(0, past(y)) -
            0.08 * ramp(0.07, 0, inward) -
            0.07 * ramp(0.04, 0, Math.abs(Math.abs(x - at) - 0.02 * noise(y * 9, 2)));
    },
    (x, y) => {
      const course = y * 2.3 + 0.2 * noise(x * 3, 5);
      const joint = ramp(0.06, 0.01, Math.abs(course - Math.round(course)));
      return blend(
        shade(grained(STONE)(x, y), (0.6 + 0.2 * hash(Math.floor(course), x > at ? 3 : 8)) * (1 - 0.4 * joint)),
        [0.15, 0.18, 0.09],
        0.6 * ramp(0.0, 0.3, grain(x * 1.4, y * 1.4)),
      );
    },
  );
}

/** The toll house with its lean-to, and the bar across the road. */
function tollhouse(F: Field): void {
  roof(F, [2, 1.4, 6.4, 5.4], { cover: "shingles", eave: 1.15, pitch: 0.6 });
  roof(F, [3.6, 3.6, 5.4, 6.1], { cover: "shingles", eave: 1.05, pitch: 0.6 });
  chimney(F, 2.9, 3.1, 2.7);
  door(F, { x: 4, y: 6.05, turn: 1.57 });
  doorstep(F, { x: 4.54, y: 6.4, long: 0.7, wide: 1, turn: 1.57 }, 0.22);
  // The bar turns on one post and rests on another, so that nobody walks around it.
  stake(F, 6.5, 6.75, 0.15, 0.9, [0.2, 0.15, 0.1]);
  block(F, { x: 6.62, y: 11.3, long: 0.5, wide: 0.5 }, 0.8, { lie: 0.15 });
  rod(
    F,
    [
      [6.44, 5.9, 0.08, 0.9],
      [6.62, 11.45, 0.06, 0.9],
    ],
    (along, _across, x, y) =>
      shade(Math.floor(along / 0.55) % 2 ? [0.34, 0.07, 0.05] : [0.42, 0.39, 0.33], 1 + 0.5 * grain(x * 9, y * 9, 3)),
  );
  block(F, { x: 6.44, y: 5.95, long: 0.42, wide: 0.34 }, 0.5, { lie: 0.8 });
  barrel(F, 1.5, 3.5);
  barrel(F, 1.5, 4.5);
  woodpile(F, 7.0, 2.9, 2.1);
}

/** Reeds in the slack water along the banks. */
const reeds = (F: Field): void =>
  tufts(
    F,
    1500,
    everywhere(F),
    (x, y) =>
      Math.abs(shore(x, y) + 0.15) < 0.45 && ford(x, y) < 0.1 && offRoad(x, y) > 3.4 && noise(x * 0.7, y * 0.7) > 0
        ? 0.8
        : 0,
    { long: 0.3, blades: 16, loose: 0.03, colour: [0.17, 0.2, 0.09] },
  );

function bale(F: Field, at: Stand, lie: number): void {
  lay(
    F,
    { ...at, long: 0.92, wide: 0.44 },
    (u, v) =>
      lie +
      0.2 +
      Math.sqrt(Math.max(0, 0.05 - v * v)) +
      0.012 * Math.sin(v * 60 + 2 * noise(u * 3, v)) -
      0.05 * ramp(0.05, 0, 0.46 - Math.abs(u)),
    (u, v, x, y) =>
      Math.abs(Math.abs(u) - 0.25) < 0.018
        ? [0.36, 0.29, 0.18]
        : shade(BLUE, 0.9 + 0.4 * grain(x * 8, y * 8, 2) + 0.3 * noise(u * 3, v * 17 + at.x)),
  );
}

/** White water: threads of foam over the ford and behind the piers, and flecks where it breaks. */
function current(x: number, y: number): number {
  const thread = ramp(0.055, 0.012, Math.abs(grain(x * 2.4 + 0.5 * noise(x * 2.5, y * 1.5), y * 0.8, 4)));
  const fleck = ramp(0.2, 0.36, grain(x * 11, y * 5, 3));
  const over = ford(x, y) * ramp(-0.5, 0.3, patches(x * 0.7, y * 0.9));
  let broken = 0;
  for (const pier of [12.6, 17.4]) {
    const wake = Math.abs(Math.abs(x - pier) - 0.1 - 0.16 * Math.max(0, y - 12.2) + 0.1 * noise(x * 3, y * 2));
    const bow = Math.abs(Math.abs(x - pier) - 0.1 - 0.5 * (y - 5.1) + 0.06 * noise(x * 6, y * 6));
    broken = Math.max(
      broken,
      ramp(0.3, 0, wake) * ramp(12, 12.5, y) * ramp(15.5, 12.6, y),
      ramp(0.14, 0, bow) * ramp(4.8, 5.2, y) * ramp(6.6, 5.4, y),
    );
  }
  return clamp(Math.max(over, broken) * (0.34 * thread + 0.5 * fleck) + 0.14 * broken + 0.05 * thread);
}

export const bridge: Plan = {
  id: "bridge",
  name: "Road and bridge",
  cols: 30,
  rows: 18,
  seed: 71,
  notes:
    "The road crosses by a toll bridge, where a cart at the broken edge leaves room for one abreast, or below by the ford; the water upstream is deep and fast.",
  light: { water: WATER, current, flow: 1.5, wind: 0.7, shore: [0.115, 0.17, 0.145], deep: [0.03, 0.066, 0.066] },
  draw,
};
