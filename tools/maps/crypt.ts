// Crypt halls: graves in rows, one lid moved aside, and a well that shines in the crossing.
import {
  type Box,
  type Colour,
  dig,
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
  put,
  ramp,
  shade,
  stain,
} from "./field";
import { between, cover, EARTH, earth, STONE, slabs } from "./ground";
import { bark, root, tufts } from "./growth";
import type { Plan } from "./plan";
import { well } from "./roofs";
import { block, column, lining, mass, outside, pebbles, spill, steps, unseen } from "./stones";
import { candle } from "./tableware";
import { beside, door, type Stand } from "./things";

const BONE: Colour = [0.5, 0.46, 0.36];

/**
 * Boxes are left, top, right, bottom, in squares of the plan. The stair ends at 20, the plan's
 * last row, which leaves it open to the south.
 */
const WEST: Box = [2, 5, 11, 15];
const CROSSING: Box = [12, 7, 18, 13];
const EAST: Box = [19, 4, 28, 16];
const CHAPEL: Box = [11, 1, 19, 5];
const STAIR: Box = [13, 14, 17, 20];
// Doors and niches reach a little into the rooms, so that no sliver of wall stays between.
const doorways: readonly Box[] = [
  [10.8, 9, 12.2, 10],
  [17.8, 10, 19.2, 11],
  [14, 4.8, 15, 7.2],
  [15, 12.8, 16, 14.2],
  [18.8, 4, 19.2, 5],
];
const northWay: readonly Box[] = [
  [6, 2, 7, 5.2],
  [6, 2, 11.2, 3],
];
const niches: readonly Box[] = [
  [2, 4.4, 3, 5.2],
  [4, 4.4, 5, 5.2],
  [8, 4.4, 9, 5.2],
  [2, 14.8, 3, 15.6],
  [4, 14.8, 5, 15.6],
  [6, 14.8, 7, 15.6],
  [8, 14.8, 9, 15.6],
];
/**
 * Negative inside a room and positive in the rock, with the rooms, doorways and niches joined into
 * one shape. A new room must be listed here, or mass will leave it filled.
 */
const halls = outside([WEST, CROSSING, EAST, CHAPEL, STAIR, ...doorways, ...northWay, ...niches]);

/** Where robbers dug their own way from the stair to the eastern hall. */
const burrow = [
  [17, 17.5],
  [18.6, 18.3],
  [20.4, 17.8],
  [21.8, 18.2],
  [22.6, 17.1],
  [22.4, 15.8],
] as const;
/**
 * Taking off 0.78 makes the tunnel about that wide to either side of its line, with negative
 * values inside, the same sign as halls, so the two can be joined by a minimum.
 */
const dug = (x: number, y: number) => fromWay(x, y, burrow) - 0.78 + 0.2 * noise(x * 1.7, y * 1.7);
/** Where roots pushed the chapel's wall in. */
const breach = (x: number, y: number) => Math.hypot((x - 13.8) * 0.5, y - 0.6) - 0.95 + 0.3 * noise(x * 1.6, y * 1.6);
/**
 * The smallest of the three is negative wherever at least one of them is open. Walls, pebbles and
 * the darkness of the rock all go by this value, so they agree on where the open ground ends.
 */
const away = (x: number, y: number) => Math.min(halls(x, y), dug(x, y), breach(x, y));

/** A stone coffin of one square by two. Its head lies at the far end of `turn`. */
function grave(F: Field, at: Stand, lid: "figure" | "sword" | "moved" | "broken"): void {
  // The floor is read before the first block is set. Both blocks then start from it; a later
  // reading would find the plinth and lift the coffin.
  const lie = heightAt(F, at.x, at.y);
  const tone = 0.86 + F.chance() * 0.2;
  const paint = grained(shade(STONE, tone));
  block(F, { ...at, long: 1.92, wide: 0.94 }, 0.1, { paint: grained(shade(STONE, tone * 0.85)), lie });
  block(F, { ...at, long: 1.8, wide: 0.82 }, 0.46, { paint, lie });
  if (lid === "moved") {
    lay(
      F,
      { ...at, long: 1.56, wide: 0.6 },
      () => lie + 0.47,
      () => [0, 0, 0],
    );
    // Order matters here: the black sheet lies at 0.47, digging takes 0.6 away and leaves the
    // bottom at -0.13, and the bones go in at -0.1, just above. The hollow is measured along x and
    // y without the turn, so it fits a grave that points north or south.
    dig(F, [at.x - 1, at.y - 1, at.x + 1, at.y + 1], (x, y) =>
      Math.abs(x - at.x) < 0.3 && Math.abs(y - at.y) < 0.78 ? 0.6 : 0,
    );
    stain(F, [at.x - 0.3, at.y - 0.78, at.x + 0.3, at.y + 0.78], shade(EARTH, 0.6), () => 1);
    bones(F, at, lie - 0.1);
    // The lid is pushed aside, turned by 0.3 and set at 0.4 rather than 0.46, so it seems to have
    // slipped. It goes on after the bones because it covers part of them.
    slab(F, { ...beside(at, 0.18, -0.62), turn: (at.turn ?? 0) + 0.3 }, lie + 0.4, shade(STONE, tone * 1.04), "sword");
    return;
  }
  slab(F, at, lie + 0.46, shade(STONE, tone * 1.05), lid);
}

/** A lid, with what the mason carved on it. */
function slab(F: Field, at: Stand, lie: number, colour: Colour, carved: "figure" | "sword" | "broken"): void {
  const oval = (u: number, v: number, cu: number, ru: number, rv: number, high: number) =>
    high * Math.sqrt(Math.max(0, 1 - ((u - cu) / ru) ** 2 - (v / rv) ** 2));
  // Height added to the flat lid, with the head at positive u. A crack is the one carving that
  // goes below 0. The result also tints the stone: 0.07 for a sword gives 0.98, -0.12 in a crack
  // gives 0.66.
  const relief = (u: number, v: number) => {
    if (carved === "broken") return -0.12 * ramp(0.03, 0, Math.abs(u - 0.1 - 0.4 * v - 0.12 * noise(v * 9, 3)));
    if (carved === "sword") {
      // The ramp narrows the blade to a point between u = -0.6 and -0.75, so the sword points at
      // the feet, with the guard at 0.34 and the pommel at 0.64.
      const blade = Math.abs(v) < 0.045 * ramp(-0.75, -0.6, u) && u < 0.62;
      const hilt = Math.abs(u - 0.34) < 0.035 && Math.abs(v) < 0.2;
      return blade || hilt || Math.hypot(u - 0.64, v) < 0.06 ? 0.07 : 0;
    }
    // A sleeper with folded hands: round shoulders, a long robe, and the feet on a low stone.
    const half = 0.17 + 0.07 * ramp(0.08, 0.3, u) + 0.05 * ramp(0, -0.6, u);
    const round = Math.sqrt(Math.max(0, 1 - (v / half) ** 2)) * Math.sqrt(ramp(0.48, 0.34, u) * ramp(-0.68, -0.6, u));
    const folds = 0.014 * Math.sin(v * 75 + 3 * u) * ramp(0.02, -0.2, u);
    // The absolute value of v folds the figure along its middle, so one line from shoulder to
    // elbow to hand draws both arms.
    const sleeve = fromWay(u, Math.abs(v), [
      [0.32, 0.2],
      [0.08, 0.17],
      [0.16, 0.03],
    ]);
    const body = round ? 0.17 * round + folds * round + 0.04 * ramp(0.065, 0.02, sleeve) : 0;
    const pillow = 0.06 * Math.sqrt(ramp(0.19, 0.08, Math.abs(u - 0.6)) * ramp(0.27, 0.12, Math.abs(v)));
    const feet = oval(u, Math.abs(v), -0.7, 0.07, 0.05, 0.1);
    // The highest part wins. Adding them would pile head on pillow and hands on chest, where they
    // overlap.
    return Math.max(
      body,
      feet,
      pillow,
      oval(u, v, 0.54, 0.13, 0.1, 0.19) + 0.025 * ramp(0.02, 0.005, Math.abs(v)) * ramp(0.07, 0.03, Math.abs(u - 0.53)),
      oval(u, v, 0.19, 0.09, 0.05, 0.23),
    );
  };
  lay(
    F,
    { ...at, long: 1.7, wide: 0.72 },
    (u, v, _, x, y) => {
      // Distance to the lid's rim, chipped by a little noise. Below 0 there is no stone; within
      // the first 0.05 the edge is rounded down by as much.
      const inward = Math.min(0.84 - Math.abs(u), 0.35 - Math.abs(v)) + 0.01 * noise(x * 9, y * 9);
      return inward < 0 ? NOTHING : lie + 0.12 - 0.05 * ramp(0.05, 0, inward) + relief(u, v);
    },
    (u, v, x, y) => shade(grained(colour)(x, y), 0.86 + 1.7 * relief(u, v)),
  );
}

function skull(F: Field, at: Stand, lie: number): void {
  lay(
    F,
    { ...at, long: 0.2, wide: 0.15 },
    (u, v) => {
      const brow = 1 - ((u + 0.02) / 0.08) ** 2 - (v / 0.07) ** 2;
      const jaw = Math.abs(v) < 0.04 && u > 0 && u < 0.095 ? 0.035 : NOTHING;
      // This relies on two traits of NOTHING: it loses against a real height in Math.max, and it
      // still counts as nothing after lie is added.
      return brow < 0 ? lie + jaw : lie + Math.max(jaw, 0.03 + 0.1 * Math.sqrt(brow));
    },
    (u, v) =>
      Math.hypot(u - 0.035, Math.abs(v) - 0.03) < 0.018 || Math.hypot(u - 0.068, v) < 0.009 ? [0.05, 0.04, 0.03] : BONE,
  );
}

function bones(F: Field, at: Stand, lie: number): void {
  const head = beside(at, 0.58, 0.02);
  skull(F, { ...head, turn: (at.turn ?? 0) + 0.3 }, lie);
  // Places a bone in the grave's own frame, so the skeleton turns with the coffin. All take the
  // same lie, which keeps crossing bones from stacking up.
  const bone = (u: number, v: number, turn: number, long: number) => {
    const p = beside(at, u, v);
    block(F, { ...p, turn: (at.turn ?? 0) + turn, long, wide: 0.04 }, 0.05, { lie, paint: grained(BONE), worn: 0.01 });
  };
  bone(0.2, 0, 0, 0.55);
  // Five ribs lie across the spine from 0.38 down to 0.06, each 0.015 shorter than the last: 0.26
  // for the first and 0.20 for the fifth.
  for (let k = 0; k < 5; k++) bone(0.38 - k * 0.08, 0, Math.PI / 2, 0.26 - k * 0.015);
  for (const side of [-1, 1]) {
    bone(0.22, side * 0.18, side * 0.12, 0.42);
    bone(-0.3, side * 0.08, side * 0.05, 0.62);
  }
}

function draw(F: Field): void {
  const floor = slabs(F, { gone: 0, cracked: 0.36, moss: 0.1, large: 0.5, colour: [0.34, 0.325, 0.29] });
  const soil = earth([0.2, 0.165, 0.12]);
  cover(F, (x, y) => {
    const fallen = Math.max(0, ramp(3.4, 1.6, Math.hypot((x - 13.9) * 0.8, y - 0.6) + 0.9 * noise(x, y)));
    // Earth shows under the fall at the breach and in the dug ways. The test on halls keeps the
    // tunnel's soil out of the rooms: at halls = -1 that share is 0, and the slabs run on.
    const [z, c] = between(
      floor(x, y),
      () => soil(x, y),
      Math.max(fallen, halls(x, y) > -0.1 ? ramp(0.3, 0, Math.min(dug(x, y), breach(x, y))) : 0),
    );
    return [z + 0.45 * fallen, c];
  });

  // The eastern hall ends in a floor two steps higher, where the founder lies.
  put(
    F,
    [25, 4, 28, 16],
    (_x, _y, under) => under + 0.34,
    (x, y) => shade(floor(x, y)[1], 1.16),
  );
  // Two steps of 0.17 make the 0.34 by which the floor beyond was raised. They fill the square
  // from 24 to 25, right up to it; the three numbers belong together.
  steps(F, { x: 24.5, y: 10, long: 1, wide: 12 }, 2, 0.17, shade(STONE, 0.8));
  steps(F, { x: 15, y: 18.1, long: 4.2, wide: 4, turn: Math.PI / 2 }, 9, 0.13, shade(STONE, 0.76));
  // Feet and water have polished the way from door to door.
  stain(
    F,
    everywhere(F),
    [0.4, 0.38, 0.33],
    (x, y) => 0.3 * ramp(0.9, 0.2, Math.abs(y - 9.8 - 0.3 * noise(x * 0.5, 2)) + 0.7 * grain(x, y)),
  );

  // The rock rises after the floors are laid and before anything is set in the rooms. It is shaped
  // by away, tunnel and breach included, while the lining is given the built halls alone.
  mass(F, away, lining(halls));

  const [up, down] = [-Math.PI / 2, Math.PI / 2];
  const lids = ["figure", "sword", "figure", "broken", "sword", "figure", "moved", "figure"] as const;
  // Two rows of four: k = 6 gives 7.5, 13, the grave with the moved lid. The northern row has its
  // heads to the north and the southern row to the south, so feet meet across the middle aisle.
  for (const [k, lid] of lids.entries())
    grave(F, { x: 3.5 + 2 * (k % 4), y: k < 4 ? 7 : 13, turn: k < 4 ? up : down }, lid);
  for (const [x, y, lid] of [
    [21.5, 6, "sword"],
    [23.5, 6, "figure"],
    [21.5, 14, "figure"],
    [23.5, 14, "broken"],
  ] as const)
    grave(F, { x, y, turn: y < 10 ? up : down }, lid);
  // Without a turn the head lies to the east. grave reads the floor for itself, so the raised
  // floor must already be there.
  grave(F, { x: 26.5, y: 10 }, "figure");
  for (const [x, y, high] of [
    [20.5, 8.5, 1.2],
    [23.5, 8.5, 1.2],
    [20.5, 11.5, 0.5],
    [23.5, 11.5, 1.2],
    [12.5, 7.5, 1.2],
    [17.5, 7.5, 1.2],
    [12.5, 12.5, 1.2],
    [17.5, 12.5, 1.2],
  ] as const)
    column(F, x, y, high);
  // Rubble beside the column at 20.5, 11.5, which stands just 0.5 high against 1.2 for the others.
  spill(F, 20.8, 12.2, 40, 0.24, 1.1);
  // Part of the vault came down in a corner; the wall behind it stands.
  spill(F, 27.1, 4.9, 46, 0.3, 0.8);
  spill(F, 22.3, 15.9, 34, 0.24, 0.9);
  spill(F, 17.1, 17.5, 24, 0.22, 0.7);

  // Within 0.35 of the direction 0.6 the ramp is 0, and the rim opens there. The stones spilled at
  // 15.9, 10.7 lie in that same direction, about 0.66.
  well(F, 15, 10, { gap: (turn) => ramp(0.35, 0.6, Math.abs(turn - 0.6)) });
  // The shining surface goes in after the well, at -1.6, inside a radius of 0.66. Its colour
  // darkens towards the rim, so the glow seems to come from the depth.
  put(
    F,
    [14, 9, 16, 11],
    (x, y) => (Math.hypot(x - 15, y - 10) < 0.66 ? -1.6 : NOTHING),
    (x, y) =>
      shade(
        [0.05, 0.42, 0.37],
        1 + 0.5 * grain(x * 4, y * 7, 3) - 0.7 * ramp(0.2, 0.66, Math.hypot(x - 15.1, y - 10.1)),
      ),
  );
  F.flames.push({ x: 15, y: 10, z: 1.4, reach: 3.6, colour: [0.08, 0.62, 0.55] });
  spill(F, 15.9, 10.7, 14, 0.2, 0.5);

  door(F, { x: 11.02, y: 9, turn: Math.PI });
  door(F, { x: 19, y: 11, turn: 0 });
  door(F, { x: 16, y: 14, turn: Math.PI / 2 });
  door(F, { x: 14, y: 5, turn: -Math.PI / 2 });

  // Roots broke the chapel's north wall, and the earth came in behind them.
  // Between them one climbs out into the day.
  spill(F, 12.1, 0.9, 40, 0.3, 0.8);
  spill(F, 15.8, 1.0, 40, 0.3, 0.8);
  // Daylight on the floor: a strip that starts at x = 14.1, drifts east by 0.12 for each square
  // and fades out between y = 2.6 and 4.4.
  stain(
    F,
    [12, 0, 17, 5],
    [0.36, 0.31, 0.22],
    (x, y) => 0.75 * ramp(0.75, 0.3, Math.abs(x - 14.1 - 0.12 * y) + 0.4 * grain(x * 1.5, y * 1.5)) * ramp(4.4, 2.6, y),
  );
  // Grass grows to both sides of the gap but not within 0.3 of x = 14.1, which leaves the way out
  // bare.
  tufts(F, 700, [12, 0, 16.2, 1.3], (x, y) => ramp(1.3, 0.2, y) * ramp(0.3, 0.6, Math.abs(x - 14.1)));
  F.flames.push({ x: 14.1, y: 0.1, z: 3.2, reach: 5, colour: [0.85, 0.95, 0.95] });
  // Some of it also falls down the stair.
  F.flames.push({ x: 15, y: 20.4, z: 3.4, reach: 4.6, colour: [0.75, 0.82, 0.82] });
  // Height of the hanging roots by y alone: 0.95 at the wall, sinking to 0.1 at y = 2.9, so that
  // they reach down over the heap.
  const fall = (_x: number, y: number) => mix(0.95, 0.1, ramp(0, 2.9, y));
  for (const [x, turn, long, r] of [
    [11.9, 1.9, 2.8, 0.12],
    [12.5, 1.75, 4.6, 0.22],
    [13.0, 1.85, 3.4, 0.16],
    [15.2, 0.9, 4.8, 0.2],
    [15.5, 0.35, 3.0, 0.1],
  ] as const)
    root(F, x, -0.4, turn, long, r * 1.15, fall, bark([0.3, 0.235, 0.165], 0.25));
  block(F, { x: 17.5, y: 3, long: 1, wide: 1.9 }, 0.6, { paint: grained(shade(STONE, 0.98)) });

  // One place for each niche, close to its middle. The list repeats the niches above, so a niche
  // that is moved or added needs its line here as well.
  for (const [x, y] of [
    [2.5, 4.7],
    [4.5, 4.7],
    [8.5, 4.7],
    [2.5, 15.3],
    [4.5, 15.3],
    [6.5, 15.3],
    [8.5, 15.3],
  ] as const) {
    // Six skulls in two rows of three. The turn depends on the side of the hall, so the northern
    // and the southern ones look into the room, each a little askew.
    for (let k = 0; k < 6; k++)
      skull(
        F,
        {
          x: x - 0.34 + (k % 3) * 0.3 + F.chance() * 0.1,
          y: y - 0.12 + Math.floor(k / 3) * 0.2,
          turn: (y < 10 ? 1.57 : -1.57) + F.chance() - 0.5,
        },
        0.25 + F.chance() * 0.05,
      );
  }
  lights(F);
  pebbles(F, 700, everywhere(F), (x, y, z) => z < 0.6 && away(x, y) < 0 && grain(x * 0.6, y * 0.6) > -0.1);
  // This comes last because it takes away from sight what lies deep in the rock, and things drawn
  // after it would show there.
  unseen(F, away, 0.95, 2.1);
}

/** Candles in small groups, of which one gives the light. */
function lights(F: Field): void {
  for (const [x, y, reach] of [
    [13.3, 8.8, 2.6],
    [25.6, 8.9, 3.4],
    [2.5, 9.9, 3.6],
    [17.5, 2.5, 3.4],
    [19.5, 4.5, 2.8],
  ] as const) {
    // Two to six candles. The first stands in the middle and carries the reach; the others stand
    // 0.14 to 0.34 away and get 0, so a group costs one light.
    const [from, count] = [F.chance() * 6, 2 + Math.floor(F.chance() * 5)];
    for (let k = 0; k < count; k++) {
      const away = k ? 0.14 + 0.2 * F.chance() : 0;
      const [cx, cy] = [x + Math.cos(from + k * 1.9) * away, y + Math.sin(from + k * 1.9) * away];
      // The height is read under each candle, so one may stand on the stone block in the chapel
      // and its neighbour on the floor beside it.
      candle(F, cx, cy, heightAt(F, cx, cy), k ? 0 : reach);
    }
  }
}

export const crypt: Plan = {
  id: "crypt",
  name: "Crypt halls",
  cols: 30,
  rows: 20,
  seed: 31,
  notes:
    "In by the southern stair or past the roots that broke the chapel's wall: two halls of graves meet in a crossing of narrow doors around an open well, and a robbers' tunnel leads around it.",
  light: { sun: [0.86, 0.83, 0.75], sky: [0.35, 0.39, 0.45] },
  draw,
};
