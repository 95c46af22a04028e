// A tavern: tables laid for a feast, a gallery, and a cellar hatch that a rug hid.
import {
  blend,
  type Colour,
  type Field,
  fromWay,
  grain,
  grained,
  hash,
  lay,
  mix,
  NOTHING,
  noise,
  put,
  ramp,
  shade,
  stain,
} from "./field";
import { boards, cobbles, cover, IRON, OAK, STONE, woodGrain } from "./ground";
import { rod } from "./growth";
import { feast, hearth, rug } from "./inn";
import type { Plan } from "./plan";
import { doorstep } from "./roofs";
import { block, straight, walls } from "./stones";
import { BREAD, candle, jug, morsel, mug, plate, vessel } from "./tableware";
import { barrel, beside, board, boarding, cask, door, type Stand, sack, stool, straw, table } from "./things";

const DARK: Colour = [0.2, 0.135, 0.085];

/** Windows in the outer walls; the light that falls in tells them. */
const windows = [
  [0.75, 5.5],
  [0.75, 12.5],
  [7.5, 0.75],
  [12.5, 0.75],
  [18.5, 0.75],
  [4.5, 15.25],
  [7.5, 15.25],
  [15.5, 15.25],
  [18.5, 15.25],
  [21.25, 12.5],
  [21.25, 9.5],
] as const;

/** A window's sill, and its small panes in lead. */
function pane(F: Field, x: number, y: number): void {
  // Windows sit on the middle line of a wall, so x alone tells which way they run: 0.75 and 21.25
  // are the side walls and need a quarter turn. The jambs below inherit it through `beside`.
  const turn = x < 1 || x > 21 ? Math.PI / 2 : 0;
  board(F, { x, y, long: 1.1, wide: 0.46, turn }, 0.08, { lie: 0.42, colour: OAK });
  for (const u of [-0.52, 0.52])
    board(F, { ...beside({ x, y, turn }, u, 0), long: 0.09, wide: 0.5 }, 0.72, { lie: 0.42, colour: DARK });
  // Adding 80 shifts the pattern by whole panes and keeps the remainder positive, since u * 8 goes
  // down to -3.92 and % keeps the sign. Lead shows where the remainder is under 0.08 or over 0.92:
  // a strip 0.02 wide every 0.125 squares.
  lay(
    F,
    { x, y, long: 0.98, wide: 0.1, turn },
    () => 0.78,
    (u, v) => (Math.abs(((u * 8 + 80) % 1) - 0.5) > 0.42 || Math.abs(v) > 0.04 ? [0.1, 0.1, 0.1] : [0.36, 0.42, 0.4]),
  );
}

function draw(F: Field): void {
  // Each ground gives a height and a colour for a point. The gallery asks `upstairs` with x and y
  // swapped, which turns its boards a quarter against those of the same pattern below.
  const [floor, upstairs, lane] = [boards([0.27, 0.215, 0.16]), boards([0.34, 0.275, 0.2]), cobbles(0.25)];
  // The seam between floor and lane runs under the outer walls, which cover 0.5 to 1 on the near
  // sides. In the doorways, where no wall hides it, the doorsteps do.
  cover(F, (x, y) => (x > 0.6 && x < 21.4 && y > 0.6 && y < 15.4 ? floor(x, y) : lane(x, y)));
  // Bright where guests walk, dark where ale was spilled and along the walls.
  const ways = [
    [
      [11, 15],
      [11.4, 11],
      [15.4, 10.4],
    ],
    [
      [11.4, 11],
      [4, 11],
      [3, 9],
    ],
    [
      [15.4, 10.4],
      [15, 5.6],
      [20, 4.6],
    ],
    [
      [15, 5.6],
      [3, 4.4],
      [1.6, 2.4],
    ],
  ] as const;
  // Full strength within 0.2 squares of a way and gone at 1.1. The grain is added to the distance,
  // not to the colour, so the edge of the path frays instead of fading evenly.
  stain(
    F,
    [1, 1, 21, 15],
    [0.4, 0.33, 0.24],
    (x, y) => 0.42 * ramp(1.1, 0.2, Math.min(...ways.map((way) => fromWay(x, y, way))) + 0.9 * grain(x, y)),
  );
  stain(
    F,
    [1, 1, 21, 15],
    [0.07, 0.05, 0.035],
    (x, y) =>
      0.3 * ramp(0.22, 0.4, grain(x * 0.9 + 50, y * 0.9) + 0.2 * noise(x * 5, y * 5)) +
      0.45 * ramp(0.5, 0, Math.min(x - 1, y - 1, 21 - x, 15 - y) + 0.4 * grain(x * 2, y * 2)),
  );

  // The gallery along the north wall, and the stair that climbs to it.
  put(
    F,
    [5, 1, 16, 3],
    (x, y) => 1.05 + upstairs(y, x)[0],
    (x, y) => upstairs(y, x)[1],
  );
  put(
    F,
    [2, 1.04, 5, 2.96],
    () => 0.02,
    () => [0.02, 0.016, 0.012],
  );
  // Eight steps share the three squares from x = 2 to 5, so each gets 0.375. The last lies at 0.06
  // + 7 * 0.125 = 0.935 and is 0.07 thick, which ends just short of the gallery at 1.05. Rise,
  // count and gallery height have to change together.
  for (let k = 0; k < 8; k++)
    board(F, { x: 2.19 + k * 0.375, y: 2, long: 1.92, wide: 0.36, turn: Math.PI / 2 }, 0.07, {
      lie: 0.06 + k * 0.125,
      colour: shade([0.37, 0.285, 0.2], 0.66 + 0.065 * k),
    });
  // Each step has a bright worn edge, and lies in the dark where the next one stands on it.
  stain(F, [2, 1, 5, 3], [0.03, 0.022, 0.016], (x) => 0.72 * ramp(0.62, 0.97, ((x - 2) / 0.375) % 1));
  // The remainder is the part of a step already crossed, 0 at its lower edge: x = 2.75 gives 2, so
  // a new step starts there. Both stains tint what is already drawn and must come after the
  // boards.
  stain(F, [2, 1, 5, 3], [0.5, 0.4, 0.28], (x) => 0.4 * ramp(0.22, 0.08, ((x - 2) / 0.375) % 1));
  rail(F, 5, 16, 1.05, 1.05);
  rail(F, 2, 5, 0.05, 1.05);

  // Walls: stone outside, thin boards inside.
  const outer = [
    straight(0.75, 0.75, 21.25, 0.75),
    straight(0.75, 0.75, 0.75, 15.25),
    straight(0.75, 15.25, 9.75, 15.25),
    straight(12.25, 15.25, 21.25, 15.25),
    straight(21.25, 0.75, 21.25, 3.75),
    straight(21.25, 5.25, 21.25, 15.25),
  ];
  const isOpen = (x: number, y: number) =>
    windows.some(([wx, wy]) => Math.abs(x - wx) < 0.56 && Math.abs(y - wy) < 0.56);
  // A straight course runs on past its ends by half its thickness, here 0.25. So the stone that
  // stops at 9.75 really ends at 10, and the next starts at 12, which leaves two squares for the
  // double door; the back door gets 4 to 5 in the same way. Corners close for the same reason. A
  // change of `thick` moves all of these.
  walls(F, outer, {
    thick: 0.5,
    high: 1.15,
    moss: 0.1,
    colour: shade(STONE, 0.85),
    block: 0.7,
    // A quarter of 1.15 is about 0.29, which stays below the sill at 0.42. Under 0.1 the wall
    // would vanish altogether beneath the window.
    stands: (x, y) => (isOpen(x, y) ? 0.25 : 1),
  });
  for (const [x, y] of windows) pane(F, x, y);
  for (const [ax, ay, bx, by] of [
    [16, 1, 16, 5],
    [16, 6, 16, 7],
    [16, 7, 21, 7],
  ] as const) {
    // The extra 0.2 carries each wall 0.1 past both ends, so that the two at (16, 7) close their
    // corner. Only walls along x or y work here: a slanting pair would get the right length but no
    // turn.
    board(
      F,
      {
        x: (ax + bx) / 2,
        y: (ay + by) / 2,
        long: Math.hypot(bx - ax, by - ay) + 0.2,
        wide: 0.24,
        turn: ax === bx ? Math.PI / 2 : 0,
      },
      1.5,
      { lie: 0, colour: DARK },
    );
  }
  for (const [x, y] of [
    [4.5, 6.5],
    [9.5, 6.5],
    [14.5, 6.5],
    [4.5, 11.5],
    [9.5, 11.5],
  ] as const)
    post(F, x, y);
  door(F, { x: 16, y: 6, turn: 0.1 }, 0);
  door(F, { x: 21, y: 5, turn: Math.PI }, 0);
  door(F, { x: 10, y: 15, turn: -Math.PI / 2 }, 0);
  door(F, { x: 12, y: 15, turn: -Math.PI / 2 }, 0);
  doorstep(F, { x: 11, y: 15.6, long: 0.7, wide: 2, turn: Math.PI / 2 }, -0.08);
  doorstep(F, { x: 21.6, y: 4.5, long: 0.7, wide: 1 }, -0.08);

  hearth(F);
  feast(F);
  rug(F);
  bar(F);
  kitchen(F);

  round(F, 3.5, 13.5, [0.4, 2.2, 4.3]);
  round(F, 7.5, 13.5, [1.1, 3.4]);
  round(F, 18.5, 14.0, [0.1, 2.9, 3.9, 5.2]);
  for (const [x, y] of [
    [7.5, 1.5],
    [11.5, 1.5],
  ] as const) {
    // The gallery floor is at 1.05, so the table top at 1.55 is half a square above it. Candle and
    // mug are told that height outright and would float or sink if only the table changed.
    table(F, { x, y, long: 0.96, wide: 0.9 }, OAK, 1.55);
    candle(F, x + 0.2, y, 1.55, 1.8);
    mug(F, x - 0.3, y + 0.1, 1.55);
    for (const side of [-1, 1]) stool(F, x + side * 0.78, y + 0.1, 0.19, OAK, 1.05);
  }
  overturned(F, { x: 13.0, y: 5.0, turn: 0.12 });
  fiddler(F);
  // Last, because the test on z reads the height of what is already there: straw stays off the
  // stage, tables and counter, which all rise above 0.08.
  straw(
    F,
    900,
    [1, 3, 21, 15],
    (x, y, z) => (z < 0.08 ? ramp(0.05, 0.35, grain(x * 0.6 + 80, y * 0.6)) : 0),
    [0.34, 0.27, 0.15],
  );
}

/** A post that carries the roof: cover for one. */
function post(F: Field, x: number, y: number): void {
  board(F, { x, y, long: 0.62, wide: 0.62 }, 0.12, { lie: 0, colour: DARK });
  board(F, { x, y, long: 0.44, wide: 0.44 }, 1.25, { lie: 0, colour: shade(OAK, 0.95) });
}

/** A rail along y = 3 on its posts, from one height to another. */
function rail(F: Field, from: number, to: number, low: number, high: number): void {
  rod(
    F,
    [
      [from, 3, 0.06, low + 0.5],
      [to, 3, 0.06, high + 0.5],
    ],
    () => shade(DARK, 1.25),
  );
  // A post stands at each whole square, its foot on the slope between `low` and `high`: on the
  // stair, x = 3 gives 0.05 + 1/3 = 0.38. `from` and `to` must differ, or the division fails.
  for (let x = from; x <= to; x++)
    board(F, { x, y: 3, long: 0.18, wide: 0.18 }, 0.66, {
      lie: mix(low, high, (x - from) / (to - from)),
      colour: DARK,
    });
}

/** A table on its side, as high as a man's chest: its top leans over, its legs point the other way. */
function overturned(F: Field, at: Stand): void {
  for (const u of [-0.85, 0.85]) {
    for (const high of [0.2, 0.75])
      board(F, { ...beside(at, u, -0.42), turn: (at.turn ?? 0) + Math.PI / 2, long: 0.62, wide: 0.1 }, 0.1, {
        lie: high,
        colour: shade(OAK, 0.85),
      });
  }
  // The upper edge is flat at height 1 up to v = -0.1; from there the top slopes down to about
  // 0.41 at v = 0.18. The paint splits at the same -0.1, bright edge against darker face, so both
  // numbers belong together.
  lay(
    F,
    { ...at, long: 2.1, wide: 0.36 },
    (_u, v) => 1 - 2.1 * Math.max(0, v + 0.1),
    (u, v) =>
      shade(
        OAK,
        (v < -0.1 ? 1.2 : 0.9) *
          (1 + woodGrain(u, v * 2.6, 0.4)[0]) *
          (Math.abs(((v + 0.1) * 11) % 1) < 0.12 ? 0.5 : 1),
      ),
  );
  // What stood on it.
  plate(F, at.x - 0.5, at.y + 0.62, 0);
  mug(F, at.x + 0.3, at.y + 0.8, 0);
  morsel(F, { x: at.x - 0.2, y: at.y + 0.85, turn: 0.4 }, 0.08, 0, BREAD);
}

/** The low stage where somebody left a fiddle. */
function fiddler(F: Field): void {
  boarding(F, { x: 2.5, y: 5, long: 3, wide: 1.96 }, 6, 0.3, { lie: 0, colour: [0.27, 0.2, 0.145] });
  stool(F, 2, 5.1, 0.2, OAK, 0.3);
  const at = { x: 2.95, y: 4.85, turn: 0.6 };
  board(F, { ...beside(at, 0.36, 0), long: 0.42, wide: 0.045 }, 0.12, { lie: 0.3, colour: DARK });
  const waist = (u: number) => 0.125 - 0.028 * Math.cos(u * 24) - 0.1 * u * u;
  lay(
    F,
    { ...at, long: 0.42, wide: 0.32 },
    (u, v) => {
      // The outline is the nearer of two limits: the waist, half as wide as 0.097 in the middle
      // and about 0.15 at the bulges near u = 0.13, and the rounded ends at 0.2. The place given
      // to `lay` must stay larger than both, or the body is cut off.
      const inward = Math.min(waist(u) - Math.abs(v), 0.2 - Math.abs(u) - 0.5 * v * v);
      return inward < 0 ? NOTHING : 0.42 - 0.04 * ramp(0.03, 0, inward);
    },
    (u, v) =>
      Math.abs(v) < 0.012 || (Math.abs(Math.abs(v) - 0.05) < 0.009 && Math.abs(u) < 0.05)
        ? [0.05, 0.03, 0.02]
        : shade([0.27, 0.125, 0.06], 1 + woodGrain(u, v, 0.2)[0]),
  );
}

/** The counter, and the casks behind it. */
function bar(F: Field): void {
  boarding(F, { x: 17.5, y: 10.5, long: 5, wide: 0.94, turn: Math.PI / 2 }, 3, 0.62, {
    lie: 0,
    colour: [0.31, 0.22, 0.145],
  });
  for (const y of [8.5, 9.5, 10.5, 11.5, 12.5]) cask(F, { x: 20.45, y, turn: 0 }, 0.98, 0.38, 0.25);
  for (const [x, y] of [
    [17.3, 8.7],
    [17.7, 9.2],
    [17.4, 11.0],
    [17.75, 12.3],
    [17.3, 12.6],
  ] as const)
    mug(F, x, y, 0.62);
  jug(F, 17.6, 10.2, 0.62);
  candle(F, 17.5, 11.7, 0.62, 2.4);
  for (const [x, y] of [
    [16.4, 8.6],
    [16.5, 9.8],
    [16.35, 11.1],
    [16.5, 12.3],
  ] as const)
    stool(F, x, y);
}

/** The oven, with its fire seen through the mouth. */
function oven(F: Field): void {
  const [x, y] = [20.2, 1.75];
  const brick: Colour = [0.27, 0.17, 0.125];
  block(F, { x, y, long: 1.6, wide: 1.5 }, 0.7, { lie: 0, paint: grained(shade(STONE, 0.8)), worn: 0.1 });
  // Its dome of bricks, ring by ring, and a hole for the smoke.
  const away = (px: number, py: number) => Math.hypot((px - x) / 1.05, py - y + 0.03);
  // Ring k holds 5 + 5k bricks, so they keep about the same length as the rings widen, and each
  // ring is shifted by half a brick against the last. Adding 60 keeps the brick number positive
  // for the hash.
  const course = (px: number, py: number) => {
    const ring = Math.floor(away(px, py) / 0.13);
    const t = (Math.atan2(py - y, px - x) / (2 * Math.PI)) * (5 + ring * 5) + ring * 0.5;
    const inner = away(px, py) / 0.13 - ring;
    return {
      id: hash(Math.floor(t) + 60, ring),
      joint: ramp(0.1, 0.03, Math.min(inner, 1 - inner, Math.abs(t - Math.round(t)) * 1.2)),
    };
  };
  // The cut at 0.66 also protects the root: 0.66 squared is 0.436, still under 0.46. A wider dome
  // needs a larger 0.46, or its rim turns into NaN.
  put(
    F,
    [x - 0.8, y - 0.8, x + 0.8, y + 0.8],
    (px, py) =>
      away(px, py) > 0.66
        ? NOTHING
        : away(px, py) < 0.12
          ? 0.9
          : 0.7 + 0.62 * Math.sqrt(0.46 - away(px, py) ** 2) - 0.03 * course(px, py).joint,
    (px, py) => {
      const { id, joint } = course(px, py);
      return away(px, py) < 0.14
        ? [0.03, 0.027, 0.025]
        : shade(brick, (0.7 + 0.6 * id) * (1 - 0.5 * joint) * ramp(-0.1, 0.3, away(px, py)));
    },
  );
  block(F, { x, y: 2.52, long: 0.6, wide: 0.14 }, 0.5, {
    lie: 0,
    // Paint is given map positions, not positions on the block, hence the distance from the oven's
    // own x.
    paint: (px, py) => {
      const glow = blend([0.9, 0.25, 0.04], [1.5, 0.8, 0.2], ramp(-0.1, 0.3, grain(px * 7, py * 7)));
      return blend([0.05, 0.03, 0.02], glow, ramp(0.31, 0.16, Math.abs(px - x)));
    },
    worn: 0,
  });
  // The painted glow casts no light by itself. This flame does, and it stands in front of the
  // mouth, whose face ends at 2.59, so that it reaches the room.
  F.flames.push({ x, y: 2.8, z: 0.6, reach: 2.6, colour: [0.85, 0.45, 0.18], halo: 0.4 });
}

function kitchen(F: Field): void {
  const at = { x: 18, y: 3.5 };
  table(F, { ...at, long: 2, wide: 1 }, [0.33, 0.26, 0.18]);
  vessel(F, 17.4, 3.4, 0.5, [
    [0.2, 0.16, [0.3, 0.2, 0.13]],
    [0.16, 0.1, [0.5, 0.45, 0.35]],
  ]);
  for (const [x, y, turn] of [
    [18.3, 3.6, 0.3],
    [18.55, 3.35, 0.8],
    [18.7, 3.65, 2.1],
  ] as const) {
    morsel(F, { x, y, turn }, 0.13, 0.5, BREAD);
  }
  board(F, { x: 17.95, y: 3.75, long: 0.34, wide: 0.05, turn: 0.5 }, 0.03, { lie: 0.5, colour: shade(IRON, 3) });
  candle(F, 18, 3.25, 0.5, 2.6);
  barrel(F, 16.6, 1.6);
  barrel(F, 17.45, 1.5, 0.34);
  oven(F);
  for (const [x, y, turn] of [
    [20.5, 6.3, 0.3],
    [19.8, 6.5, 1.8],
    [20.2, 5.9, 1.1],
  ] as const) {
    sack(F, { x, y, turn }, 0.6);
  }
}

/** A round table, and stools in these directions; somebody drank at each, and some ate. */
function round(F: Field, x: number, y: number, seats: readonly number[]): void {
  // The table is a large stool, 0.48 in radius and 0.5 high. Stools stand at least 0.7 away and
  // are at most 0.2 in radius, so they stay clear of it, and mugs and plates at 0.34 and 0.28 fit
  // on top.
  stool(F, x, y, 0.48, shade(OAK, 0.9 + F.chance() * 0.2), 0, 0.5);
  for (const a of seats) {
    const away = 0.7 + F.chance() * 0.16;
    stool(F, x + Math.cos(a) * away, y + Math.sin(a) * away, 0.17 + F.chance() * 0.03);
    mug(F, x + Math.cos(a + 0.5) * 0.34, y + Math.sin(a + 0.5) * 0.34, 0.5);
    if (F.chance() < 0.5) plate(F, x + Math.cos(a - 0.3) * 0.28, y + Math.sin(a - 0.3) * 0.28, 0.5, BREAD);
  }
  candle(F, x + (F.chance() - 0.5) * 0.14, y + (F.chance() - 0.5) * 0.14, 0.5, 1.8);
}

/**
 * The size must agree with the positions written out in `draw`: the outer walls end at 21.5 and
 * 15.5, which leaves half a square of lane around them.
 */
export const tavern: Plan = {
  id: "tavern",
  name: "Tavern floor",
  cols: 22,
  rows: 16,
  seed: 63,
  notes:
    "A double door to the street and a back door through the kitchen; tables to turn over, a gallery with one stair, and a cellar hatch that the red rug hid.",
  light: { rough: 0.4, sun: [0.92, 0.85, 0.74], sky: [0.4, 0.42, 0.46] },
  draw,
};
