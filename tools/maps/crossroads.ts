// A village where four lanes meet at the market cross, between low walls and open doors.
import {
  type Box,
  blend,
  type Colour,
  everywhere,
  type Field,
  fromWay,
  grain,
  grained,
  heightAt,
  lay,
  mix,
  NOTHING,
  noise,
  patches,
  put,
  ramp,
  shade,
  stain,
} from "./field";
import { between, cobbles, cover, earth, meadow, OLDWOOD, STONE, STRAW, WOOD } from "./ground";
import { crown, oneLeaf, tree, tufts, woodpile } from "./growth";
import type { Plan } from "./plan";
import { chimney, doorstep, roof, well } from "./roofs";
import { block, breached, pebbles, spill, straight, walls } from "./stones";
import { BREAD, morsel, vessel } from "./tableware";
import { barrel, beside, board, cart, crate, door, rope, sack, stake, straw, table } from "./things";

/**
 * The bed of the pond sinks by up to 0.8 and so passes below this level; ruts, at 0.085, do not
 * come near it.
 */
const WATER = -0.24;

/**
 * Each lane has an end at 12, 9, the middle of the market cross. Move that point and the cross,
 * offSquare and the steps have to move too.
 */
const lanes = [
  [
    [0, 8.6],
    [5, 9.2],
    [12, 9],
  ],
  [
    [12, 9],
    [18, 9.8],
    [24, 9.4],
  ],
  [
    [10.9, 0],
    [11.6, 4],
    [12, 9],
  ],
  [
    [12, 9],
    [12.4, 13],
    [13.4, 18],
  ],
] as const;
const offLane = (x: number, y: number) => Math.min(...lanes.map((lane) => fromWay(x, y, lane)));
/**
 * The grain bends the distance, so the paving frays out into the lanes instead of ending in a
 * clean circle.
 */
const offSquare = (x: number, y: number) => Math.hypot(x - 12, y - 9) + 1.5 * grain(x * 0.8, y * 0.8);
/** Feet also go from the lanes to every door. */
const walks = [
  [
    [4.6, 5.9],
    [5.4, 8.6],
  ],
  [
    [19.6, 3.8],
    [18.6, 6.4],
    [17.6, 9],
  ],
  [
    [7.2, 14.1],
    [11, 13.4],
  ],
  [
    [19.4, 13.2],
    [19.4, 10],
  ],
] as const;
const offWalk = (x: number, y: number) => Math.min(...walks.map((walk) => fromWay(x, y, walk)));

/**
 * A stretched distance, not one in squares: before the noise, 1 lies 1.9 squares east or west of
 * the middle and 1.4 north or south. Mud, depth, reeds, pebbles and tufts are all set by limits on
 * this one value, so they follow the same shore.
 */
const pond = (x: number, y: number) =>
  Math.hypot((x - 21.4) / 1.9, (y - 6.5) / 1.4) + 0.25 * noise(x * 1.1, y * 1.1) + 0.06 * noise(x * 4, y * 4);

function draw(F: Field): void {
  const [grass, soil, paving, mud] = [meadow(), earth([0.245, 0.205, 0.15]), cobbles(0.25), earth([0.18, 0.145, 0.1])];
  cover(F, (x, y) => {
    const [lane, big, square, wet] = [offLane(x, y), grain(x * 0.8, y * 0.8), offSquare(x, y), pond(x, y)];
    // The same grain widens and narrows both lanes and walks. Without it a lane is fully worn
    // within 1.2 of its line and ends at 2.0, a walk within 0.3 and at 0.8; the stronger of the
    // two counts.
    const worn = Math.max(ramp(2.0, 1.2, lane + big), ramp(0.8, 0.3, offWalk(x, y) + 0.8 * big));
    // Each layer covers the one before: worn soil over grass, mud over both near the pond, paving
    // over everything at the square. Swapping them would let the lanes run across the cobbles.
    let spot = between(grass(x, y), () => soil(x, y), worn);
    spot = between(spot, () => mud(x, y), ramp(1.6, 1.1, wet));
    spot = between(spot, () => paving(x, y), ramp(4.7, 3.7, square));
    // The distance to the lane has no sign, so one band at 0.55 gives two ruts, 1.1 apart. They
    // fade out where the paving begins, and the patches break them into stretches.
    const rut =
      ramp(0.24, 0.04, Math.abs(lane - 0.55 - 0.12 * noise(x * 0.8, y * 0.8))) *
      ramp(3.6, 5, square) *
      ramp(-0.6, 0, patches(x * 0.9, y * 0.9));
    // The water's hollow is full, at 0.8, where wet is below 0.45 and has run out at 1.1, inside
    // the ring of mud that reaches to 1.6.
    return [spot[0] - 0.085 * rut - 0.8 * ramp(1.1, 0.45, wet), shade(spot[1], 1 - 0.12 * rut)];
  });
  pebbles(F, 600, everywhere(F), (x, y) => offLane(x, y) < 2.2 || pond(x, y) < 1.5);

  marketCross(F);
  const low = [
    [
      [0, 7],
      [3.78, 7.2],
    ],
    [
      [5.22, 7.2],
      [8.2, 7.0],
      [8.8, 6.25],
    ],
    [
      [8.8, 4.78],
      [8.6, 2.4],
      [8.2, 0],
    ],
    [
      [14.6, 6.6],
      [14.2, 3.6],
      [13.8, 0],
    ],
    [
      [14.6, 6.6],
      [15.2, 6.7],
    ],
    [
      [0, 11],
      [4, 11.3],
      [8.8, 11.2],
      [9.3, 12.78],
    ],
    [
      [9.5, 14.22],
      [9.8, 18],
    ],
    [
      [15.6, 18],
      [15.2, 12.2],
      [18.78, 12],
    ],
    [
      [20.22, 12],
      [24, 11.7],
    ],
  ] as const;
  // Turns each line of points into its single stretches. After slice(1) the index k points at the
  // previous point in way, so a way of three points gives two walls: 5.22, 7.2 to 8.2, 7.0, and
  // from there to 8.8, 6.25.
  const courses = low.flatMap((way) => way.slice(1).map(([x, y], k) => straight(way[k]![0], way[k]![1], x, y)));
  const left = breached(
    [
      [1.6, 7.1, 0.5],
      [14.2, 2.6, 0.4],
      [22.4, 11.8, 0.6],
      [9.7, 16.4, 0.3],
      [6.0, 11.3, 0.2],
    ],
    0.4,
  );
  walls(F, courses, { thick: 0.44, high: 0.55, moss: 0.55, block: 0.5, stands: left });
  // Fallen stones at the first four gaps given to breached, in some cases moved by a tenth. The
  // places are written out twice, so a gap that moves must take its heap along.
  for (const [x, y] of [
    [1.6, 7.2],
    [14.2, 2.7],
    [22.4, 11.8],
    [9.8, 16.4],
  ] as const)
    spill(F, x, y, 26, 0.17, 0.8);
  // The limits on z keep grass out of the pond and off walls and steps, which is why this runs
  // after they are built. Lanes and walks keep a thin 0.05.
  tufts(F, 36000, everywhere(F), (x, y, z) =>
    z < -0.2 || z > 0.22 || offSquare(x, y) < 4.2 || pond(x, y) < 1.35
      ? 0
      : offLane(x, y) < 1.4 || offWalk(x, y) < 0.5
        ? 0.05
        : ramp(-0.6, 0, patches(x * 0.6, y * 0.6)),
  );
  // Reeds stand in a ring where pond lies within 0.14 of 1.1, right where the bed begins to fall.
  // The noise opens gaps, so the shore is not fenced in.
  tufts(
    F,
    700,
    [18, 4, 24, 9],
    (x, y) => (Math.abs(pond(x, y) - 1.1) < 0.14 && noise(x * 1.2, y * 1.2) > -0.1 ? 1 : 0),
    { long: 0.28, blades: 16, loose: 0.03, colour: [0.17, 0.2, 0.09] },
  );

  houses(F);
  villageWell(F);

  hayCart(F);
  washing(F);
  garden(F);
  market(F);
  for (const [x, y, r] of [
    [0.2, 0.2, 1.3],
    [12.9, -0.2, 0.9],
    [15.0, 1.0, 0.9],
    [23.5, 16.9, 1.6],
    [8.3, 17.6, 1.1],
    [23.8, 3.6, 0.9],
    [0.1, 17.9, 1.1],
  ] as const)
    tree(F, x, y, r, { high: 1, colour: blend([0.15, 0.215, 0.09], [0.19, 0.2, 0.08], F.chance()) });
  for (const [x, y, r] of [
    [8.4, 6.6, 0.5],
    [14.6, 5.1, 0.45],
    [15.5, 12.6, 0.5],
    [9.0, 11.9, 0.4],
    [0.6, 10.6, 0.5],
  ] as const)
    crown(F, x, y, r, { high: 0.35, leaf: 0.05, lie: 0.2, colour: [0.17, 0.2, 0.1] });
}

/** The well: a beam over its shaft, with the rope wound around it and the bucket on the rim. */
function villageWell(F: Field): void {
  const [x, y] = [16, 7.9];
  well(F, x, y, { r: 0.96 });
  // Darkens the shaft. The box reaches 0.62, just past the 0.6 where the ramp ends, so the stain
  // fades out before its corners could show.
  stain(F, [x - 0.62, y - 0.62, x + 0.62, y + 0.62], [0.02, 0.035, 0.035], (px, py) =>
    ramp(0.6, 0.5, Math.hypot(px - x, py - y)),
  );
  // The posts stand 0.84 to either side and end at 1.15. The beam laid next is 1.96 long and so
  // reaches 0.98, a little past their outer faces at 0.94.
  for (const side of [-0.84, 0.84])
    board(F, { x: x + side, y, long: 0.2, wide: 0.2 }, 1.15, { lie: 0, colour: OLDWOOD });
  board(F, { x, y, long: 1.96, wide: 0.15 }, 0.14, { lie: 1.0, colour: OLDWOOD });
  // Seven turns of rope, 0.045 apart. Each ends 0.02 further along than it starts, and that slant
  // makes them read as one winding.
  for (let k = 0; k < 7; k++)
    rope(F, [
      [x - 0.16 + k * 0.045, y - 0.1, 0.024, 1.08],
      [x - 0.14 + k * 0.045, y + 0.1, 0.024, 1.08],
    ]);
  // From the beam the rope sags to 0.75 and rises again to 0.86, just above the bucket, whose rim
  // is at 0.52 + 0.3 = 0.82.
  rope(F, [
    [x + 0.14, y + 0.08, 0.022, 1.05],
    [x + 0.24, y + 0.4, 0.022, 0.75],
    [x + 0.34, y + 0.72, 0.022, 0.86],
  ]);
  barrel(F, x + 0.36, y + 0.78, 0.17, { lie: 0.52, high: 0.3, open: [0.1, 0.15, 0.15] });
}

/** The market cross on its three steps, in the middle of everything. */
function marketCross(F: Field): void {
  // A distance with eight sides: the first two terms make a square, and the third cuts its
  // corners, because at equal offsets d it gives 1.44 d. The noise wears the edges a little.
  const away = (x: number, y: number) =>
    Math.max(Math.abs(x - 12), Math.abs(y - 9), (Math.abs(x - 12) + Math.abs(y - 9)) * 0.72) +
    0.025 * noise(x * 5, y * 5);
  // Widest step first. Their tops lie at 0.26, 0.46 and 0.66, and NOTHING outside the smaller one
  // leaves the larger one visible around it. The blocks of the cross start at 0.64, just inside
  // the top step.
  for (const [k, r] of [1.48, 1.12, 0.76].entries()) {
    // Eight joints around each step, turned by half a stone from one step to the next so that they
    // do not line up. The factor r * 0.8 turns the share of a stone into a length, as an eighth of
    // the circle is 0.785 r; joints are thus equally thin on all three.
    const joint = (x: number, y: number) => {
      const t = (Math.atan2(y - 9, x - 12) / (2 * Math.PI)) * 8 + 0.5 * k;
      return ramp(0.03, 0.008, Math.abs(t - Math.round(t)) * r * 0.8);
    };
    put(
      F,
      [10, 7, 14, 11],
      (x, y) =>
        away(x, y) > r ? NOTHING : 0.06 + 0.2 * (k + 1) - 0.06 * ramp(r - 0.07, r, away(x, y)) - 0.05 * joint(x, y),
      (x, y) =>
        shade(
          grained(STONE)(x, y),
          (0.84 +
            0.06 * k +
            0.16 * ramp(r - 0.14, r - 0.04, away(x, y)) -
            0.3 * ramp(r - 0.24, r - 0.36, away(x, y)) * (k < 2 ? 1 : 0)) *
            (1 - 0.35 * joint(x, y)),
        ),
    );
  }
  block(F, { x: 12, y: 9, long: 0.52, wide: 0.52, turn: 0.785 }, 0.3, { lie: 0.64 });
  block(F, { x: 12, y: 9, long: 0.26, wide: 0.26 }, 1.5, { lie: 0.64 });
  for (const turn of [0, Math.PI / 2])
    block(F, { x: 12, y: 9, long: 0.19, wide: 0.95, turn }, 1.3, { lie: 0.64, paint: grained(shade(STONE, 1.1)) });
}

/** Five roofs; each door is told by the leaf that stands open, its step and its porch. */
function houses(F: Field): void {
  roof(F, [1, 0.8, 7.2, 5.2], { cover: "thatch", hip: true, eave: 1.1, pitch: 0.62 });
  roof(F, [3.6, 3.4, 5.4, 5.9], { cover: "thatch", eave: 1.05, pitch: 0.6 });
  roof(F, [16.4, -1.4, 23.4, 3.0], { cover: "shingles", eave: 1.2 });
  roof(F, [20.4, -1, 23.4, 4.2], { cover: "shingles", eave: 1.15 });
  roof(F, [-1, 12.4, 6.6, 16.6], { cover: "tiles", eave: 1.2 });
  roof(F, [2.6, 14, 5.6, 19], { cover: "tiles", eave: 1.15 });
  roof(F, [17, 13.4, 22.4, 17.2], { cover: "thatch", hip: true, eave: 1.1, pitch: 0.65 });
  roof(F, [16.2, 14.6, 17.4, 16.6], { cover: "shingles", eave: 0.9, pitch: 0.3 });
  for (const [x, y, high] of [
    [5.8, 2.6, 2.9],
    [18, 0.9, 2.8],
    [1.4, 14.0, 2.8],
    [20.6, 15.6, 2.7],
  ] as const)
    chimney(F, x, y, high);
  // The sign of the sideways shift flips for the door that faces north. Its frame is turned round,
  // and with the flip its step falls on the same side in x as those of the south doors.
  for (const [x, y, turn] of [
    [4, 5.85, 1.57],
    [19, 2.95, 1.57],
    [6.55, 15, 0],
    [19, 13.45, -1.57],
  ] as const) {
    door(F, { x, y, turn }, 0.1);
    const out = beside({ x, y, turn }, 0.32, turn < 0 ? 0.52 : -0.52);
    doorstep(F, { ...out, long: 0.64, wide: 0.96 });
  }
  for (const [x, y] of [
    [7.8, 3.4],
    [15.9, 2.3],
    [7.1, 13.2],
    [22.9, 14.2],
  ] as const)
    barrel(F, x, y);
  woodpile(F, 7.7, 1.9, 2.0);
}

/** A hay cart left where it blocks the eastern lane. */
function hayCart(F: Field): void {
  const at = { x: 18.9, y: 10.1, turn: 0.32 };
  // cart returns the height of its floor, and the hay is heaped from there, so the cart has to be
  // built first.
  const floor = cart(F, at);
  lay(
    F,
    { ...at, long: 2.4, wide: 1.6 },
    (u, v, _, x, y) => {
      // The high power makes a heap with a flat top and steep sides, as the cart's boards would
      // hold it: about 1.1 to each end and 0.6 to each side. Values below 0 leave before the
      // square root is taken.
      const heap = 1 - (Math.abs(u) / 1.1) ** 3.4 - (Math.abs(v) / 0.6) ** 3.4 + 0.1 * noise(x * 3, y * 3);
      return heap < 0 ? NOTHING : floor + 0.62 * Math.sqrt(heap) + 0.07 * noise(x * 6, y * 6);
    },
    (_u, _v, x, y) => shade(STRAW, 0.72 + 0.5 * grain(x * 9, y * 9, 3)),
  );
  straw(
    F,
    2600,
    [17, 8.6, 21, 11.6],
    (x, y) => {
      // Turns the point back into the cart's frame with a single factor, as 0.33 is the tangent of
      // its turn of 0.32. Straw lies thick on the load and at a tenth of that around it. A new
      // turn needs a new factor.
      const [u, v] = [x - at.x + 0.33 * (y - at.y), y - at.y - 0.33 * (x - at.x)];
      return Math.abs(u) < 1.1 && Math.abs(v) < 0.62 ? 1 : 0.1;
    },
    shade(STRAW, 0.9),
  );
  board(F, { x: 17.5, y: 9.2, long: 1.3, wide: 0.05, turn: 0.9 }, 0.05, { colour: WOOD });
}

/** Washing on a line across the southern lane: told by the shadows beneath it. */
function washing(F: Field): void {
  const [from, to] = [
    [9.75, 15.2],
    [15.4, 15.9],
  ] as const;
  // A point of the sagging line with its height. At t = 0.5 it is 12.58, 15.67 at a height of 1.2,
  // against 1.5 at the stakes. Rope and cloths both ask here, so the washing hangs on the line.
  const at = (t: number) =>
    [
      mix(from[0], to[0], t),
      mix(from[1], to[1], t) + 0.12 * Math.sin(t * Math.PI),
      1.5 - 0.3 * Math.sin(t * Math.PI),
    ] as const;
  for (const [x, y] of [from, to]) stake(F, x, y, 0.09, 1.5 + 0.1, [0.25, 0.18, 0.12]);
  rope(
    F,
    Array.from({ length: 25 }, (_, k) => [at(k / 24)[0], at(k / 24)[1], 0.022, at(k / 24)[2]] as const),
  );
  const linen: Colour = [0.42, 0.4, 0.35];
  const hung: readonly (readonly [t: number, wide: number, long: number, Colour, isShirt: boolean])[] = [
    [0.14, 0.8, 0.62, linen, false],
    [0.3, 0.66, 0.5, [0.36, 0.05, 0.045], true],
    [0.45, 0.5, 0.55, linen, true],
    [0.61, 0.9, 0.7, [0.36, 0.05, 0.045], false],
    [0.77, 0.6, 0.5, [0.1, 0.14, 0.24], true],
    [0.9, 0.42, 0.4, linen, false],
  ];
  for (const [k, [t, wide, long, colour, isShirt]] of hung.entries()) {
    const [x, y, z] = at(t);
    // The middle of each cloth lies 0.3 of its length south of the line, so the line crosses it at
    // v = -0.3 * long. From that same place the height begins to fall, by 0.7 for each square.
    lay(
      F,
      { x, y: y + long * 0.3, long: wide + (isShirt ? 0.36 : 0), wide: long, turn: 0.12 },
      (u, v) => {
        // A shirt's box is 0.36 wider than its body, 0.18 for each sleeve, and of that strip just
        // the top 0.2 is kept. Plain linen gets no extra width, so the test has nothing to cut.
        const isSleeve = Math.abs(u) > wide / 2;
        if (isSleeve && v > -long / 2 + 0.2) return NOTHING;
        // The folds grow from 0.4 of their strength at the top to 1.4 at the hem. The colour below
        // uses the same u * 19 + k * 2, so light and shape agree, and k gives each cloth its own
        // folds.
        return (
          z -
          0.1 -
          0.7 * Math.max(0, v + long * 0.3) +
          0.05 * Math.sin(u * 19 + k * 2 + 1.5 * noise(u * 2, k)) * (0.4 + v / long + 0.5)
        );
      },
      (u, _v, px, py) => shade(colour, 0.92 + 0.16 * Math.sin(u * 19 + k * 2) + 0.25 * grain(px * 8, py * 8, 2)),
    );
  }
}

/** Beds of cabbages and beans behind the low walls. */
function garden(F: Field): void {
  const beds: readonly Box[] = [
    [7.3, 15, 9.2, 18],
    [10.1, 16.5, 10.1, 16.5],
    [0.6, 5.6, 3.2, 6.6],
  ];
  for (const [left, top, right, bottom] of beds) {
    stain(
      F,
      [left - 0.1, top - 0.1, right + 0.1, bottom + 0.1],
      [0.13, 0.1, 0.07],
      (x, y) => 0.85 * ramp(0, 0.15, Math.min(x - left, right - x, y - top, bottom - y) + 0.1 * noise(x * 3, y * 3)),
    );
    // Rows are 0.5 apart and plants 0.42, with about one place in seven left empty. The first bed
    // has six rows of four places, so some twenty cabbages grow there.
    for (let y = top + 0.25; y < bottom; y += 0.5) {
      for (let x = left + 0.2; x < right - 0.12; x += 0.42)
        if (F.chance() < 0.85) cabbage(F, x + F.chance() * 0.06, y + F.chance() * 0.06, 0.13 + F.chance() * 0.05);
    }
  }
}

function cabbage(F: Field, x: number, y: number, r: number): void {
  const lie = heightAt(F, x, y);
  // From the outer leaves to the heart: each leaf lies nearer the middle, 0.012 higher and a
  // little lighter. A turn of 2.4 is close to the golden angle, which keeps leaves from lying
  // straight above each other.
  for (let k = 0; k < 12; k++) {
    const [turn, away] = [k * 2.4, r * (1 - k / 13)];
    oneLeaf(
      F,
      x + Math.cos(turn) * away * 0.6,
      y + Math.sin(turn) * away * 0.6,
      turn,
      r * 0.6,
      lie + 0.06 + k * 0.012,
      shade([0.17, 0.24, 0.14], 0.8 + k * 0.04 + F.chance() * 0.2),
    );
  }
}

/** What is left of the morning's market. */
function market(F: Field): void {
  const stall = { x: 9.3, y: 9.6, turn: 1.5 };
  table(F, { ...stall, long: 1.9, wide: 0.85 }, OLDWOOD, 0.5);
  const wares: readonly Colour[] = [[0.3, 0.09, 0.05], [0.33, 0.25, 0.09], [0.2, 0.24, 0.1], BREAD];
  // Four baskets 0.46 apart along the table, from -0.7 to 0.68, which stays within its half length
  // of 0.95. Their height of 0.5 repeats the table's and must change with it.
  for (const [k, colour] of wares.entries()) {
    const basket = beside(stall, -0.7 + k * 0.46, 0.02);
    vessel(F, basket.x, basket.y, 0.5, [
      [0.21, 0.12, [0.3, 0.23, 0.13]],
      [0.18, 0.06, [0.15, 0.11, 0.07]],
    ]);
    // Turn and square root fill a disc evenly. The last piece, n = 12, lies 0.145 out, inside the
    // basket's inner radius of 0.18. Loaves, at k = 3, are cut a little larger.
    for (let n = 0; n < 13; n++) {
      const [turn, away] = [n * 2.4, 0.042 * Math.sqrt(n)];
      morsel(
        F,
        { x: basket.x + Math.cos(turn) * away, y: basket.y + Math.sin(turn) * away, turn },
        k === 3 ? 0.065 : 0.05,
        0.6,
        shade(colour, 0.85 + F.chance() * 0.35),
      );
    }
  }
  crate(F, { x: 10.0, y: 11.3, turn: 0.3 }, 0.75);
  sack(F, { x: 9.1, y: 11.0 - 0.2, turn: 0.8 }, 0.6);
  crate(F, { x: 14.5, y: 11.3, turn: -0.2 }, 0.7);
}

export const crossroads: Plan = {
  id: "crossroads",
  name: "Village crossroads",
  cols: 24,
  rows: 18,
  seed: 86,
  notes:
    "Four lanes meet at the market cross; low walls, a hay cart and the washing give cover, every house has a door, and the pond is deeper than it looks.",
  light: { water: WATER, shore: [0.12, 0.13, 0.08], deep: [0.05, 0.06, 0.04], clear: 0.3 },
  draw,
};
