// A forest clearing: a fallen oak with its root plate up, and a ring of stumps, one fresh.
import {
  blend,
  type Colour,
  clamp,
  everywhere,
  type Field,
  fromWay,
  grain,
  heightAt,
  lay,
  mix,
  NOTHING,
  noise,
  patches,
  ramp,
  scatter,
  shade,
  stain,
} from "./field";
import { between, cover, EARTH, earth, meadow, OLDWOOD } from "./ground";
import { bark, litter, log, oneLeaf, rod, root, stump, tree, tufts } from "./growth";
import type { Plan } from "./plan";
import { pebbles, rock } from "./stones";
import { beside, board } from "./things";

/**
 * The plan passes this on as its water level, on the height scale that draw returns. The pit
 * lowers the ground by up to 1.15 and so reaches below it, while a path lowers it by no more than
 * 0.05.
 */
const WATER = -0.42;
const FRESH: Colour = [0.44, 0.345, 0.21];
const MOOR: Colour = [0.34, 0.34, 0.31];

/** Ways that feet made, as lines of points; how far from the nearest a point lies. */
const paths = [
  [
    [0, 11.5],
    [5, 12.4],
    [9.5, 13.3],
    [12.0, 14.9],
    [13.8, 18],
  ],
  [
    [10.2, 13.7],
    [14.0, 12.2],
    [16.4, 10.6],
    [18.6, 7.8],
    [19.3, 5],
    [18.6, 0],
  ],
] as const;
const fromPath = (x: number, y: number) => Math.min(...paths.map((way) => fromWay(x, y, way)));

/** How far above the edge of the low bank a point lies: the north is half a man higher, and its slope is bare. */
const edge = (x: number) => 4.6 + 1.2 * Math.sin(x * 0.28 + 0.4);
/**
 * Positive on the high northern side, negative down the slope. Without the noise, edge(0) is 5.07,
 * so y = 4 gives 1.07 and y = 6.12 gives -1.05, the foot. The noise is part of the distance
 * itself, so colour, height, roots, tufts and stains follow one and the same ragged line.
 */
const aboveBank = (x: number, y: number) => edge(x) - y + 0.36 * noise(x * 0.9, y * 0.9) + 0.12 * noise(x * 4, y * 4);

/**
 * Masks name the foot of the bank as -SLOPE, so a change here moves the bare face, the pebbles,
 * the tufts and the shadows together with the fall of the ground.
 */
const SLOPE = 1.05; // squares from the bank's edge to its foot

/** The hole that the oak's roots left. */
const pit = (x: number, y: number) => Math.hypot((x - 4) / 1.5, (y - 8.3) / 2) + 0.2 * noise(x * 1.5, y * 1.5);

/**
 * The order matters: cover sets the ground first, and later steps read heights back through
 * heightAt or the z in their tests. F.chance is shared along the way, so one more draw from it in
 * the middle changes the numbers that later rocks, ferns and trees receive.
 */
function draw(F: Field): void {
  const [grass, soil, mud] = [meadow([0.165, 0.205, 0.095]), earth(), earth([0.17, 0.135, 0.095])];
  cover(F, (x, y) => {
    const up = aboveBank(x, y);
    const path = ramp(1.05, 0.35, fromPath(x, y) + 0.8 * grain(x * 0.8, y * 0.8));
    // Bare earth between foot and edge: at up = -0.5 both ramps are full and face is 1 - path.
    // Taking the path out leaves the way up the bank free of rills and shading.
    const face = ramp(-SLOPE - 0.1, -SLOPE + 0.15, up) * ramp(0.06, -0.04, up) * (1 - path);
    const hole = pit(x, y);
    // Distance to the nearest border, made ragged by grain. The 24 and 18 repeat cols and rows of
    // the plan and must change with them, here and in the tufts and the litter.
    const shadeTrees = ramp(3.2, 0.4, Math.min(x, y, 24 - x, 18 - y) + grain(x * 0.5, y * 0.5) * 3);
    // The larger weight wins instead of the sum, so a path on the bare face cannot push the share
    // of soil past 1. Mud goes on last because it has to cover grass and soil alike around the
    // pit.
    const [z, c] = between(
      between(grass(x, y), () => soil(x, y), Math.max(path, face, 0.75 * shadeTrees)),
      () => mud(x, y),
      ramp(1.25, 0.95, hole),
    );
    // The turf ends in a bright lip; below it rain cut the earth into rills, and only the foot lies in the dark.
    const lip = ramp(0.5, 0.1, up) * ramp(-0.03, 0.04, up) * (1 - path);
    // The noise runs fast along x and slowly along up, which draws it out into streaks that go
    // downhill. The inner noise bends them, so they do not stand like a comb.
    const rill = noise(x * 7 + 0.8 * noise(x, y * 2), up * 0.8) + 0.5 * noise(x * 16, up * 1.6);
    // A share of the bank's height: 1 on top, 0 at the foot. Away from the paths it falls within
    // SLOPE, on a path within 2.8, which makes a ramp to walk on. At up = -0.525 that is 0.5
    // against 0.81, or 0.45 against 0.73 of height once multiplied by 0.9.
    const slope = clamp(1 + up / mix(2.8, SLOPE, ramp(0.4, 2.1, fromPath(x, y))));
    return [
      z + 0.9 * slope + 0.06 * lip + 0.035 * face * rill - 0.05 * path - 1.15 * ramp(1.05, 0.3, hole),
      shade(c, 1 + 0.45 * lip + face * (0.5 + 0.45 * rill)),
    ];
  });

  // Roots hang out of the bank where the earth has gone.
  scatter(F, 60, [0.5, 0, 23.5, 1], (x, _y, chance) => {
    // The noise moves the true edge away from the smooth curve, so y is stepped towards the place
    // where aboveBank is 0. Since that value falls by about 1 for each square of y, a step of 0.8
    // leaves roughly a fifth of the error: 0.3 becomes 0.06, then 0.012.
    let y = edge(x);
    for (let k = 0; k < 4; k++) y += aboveBank(x, y) * 0.8;
    // Where a path cuts the bank no roots hang. The others point down the slope, at 1.57 give or
    // take 0.65, and take their height from the ground at each point so that they cling to it.
    if (fromPath(x, y) > 1.4)
      root(F, x, y - 0.08, 1.57 + (chance() - 0.5) * 1.3, 0.6 + chance() * 0.6, 0.04 + chance() * 0.035, (px, py) =>
        heightAt(F, px, py),
      );
  });
  pebbles(
    F,
    420,
    everywhere(F),
    (x, y) => fromPath(x, y) < 1.6 || pit(x, y) < 1.3 || Math.abs(aboveBank(x, y) + SLOPE) < 0.3,
  );
  // The tests go from the barest ground to the richest, and the first that holds decides. Bare
  // places keep 0.02 and paths 0.06 rather than 0, so a few blades still stand there.
  tufts(F, 40000, everywhere(F), (x, y) => {
    const up = aboveBank(x, y);
    // The circle of 0.9 around 16.5, 13.5 is the fireplace, whose centre ring holds as a value of
    // its own; move both together. The slope counts as bare except near a path, where the next
    // test takes over.
    const isBare =
      pit(x, y) < 1.1 || Math.hypot(x - 16.5, y - 13.5) < 0.9 || (up > -SLOPE && up < 0.02 && fromPath(x, y) > 0.9);
    return isBare
      ? 0.02
      : fromPath(x, y) < 0.8
        ? 0.06
        : ramp(0, 3, Math.min(x, y, 24 - x, 18 - y)) * ramp(-0.55, 0, patches(x * 0.6 + 4, y * 0.6));
  });
  // The bank's edge hangs over in long grass.
  tufts(F, 3000, [0, 2.2, 24, 7.5], (x, y) => (Math.abs(aboveBank(x, y) - 0.04) < 0.11 && fromPath(x, y) > 1 ? 1 : 0), {
    ...{ long: 0.19, colour: [0.21, 0.25, 0.115] },
  });

  // Grass hangs over the edge and shades the earth below it; the foot of the slope lies in the dark.
  const isBank = (x: number, y: number) => ramp(1.1, 2.1, fromPath(x, y)) * ramp(1.0, 1.25, pit(x, y));
  // Two bands of shadow: one of 0.3, full from 0.05 to 0.08 below the edge, and one of 0.5 around
  // the foot. Both fade where a path crosses or the pit begins, because isBank falls to 0 there.
  stain(F, [0, 2, 24, 9], [0.02, 0.018, 0.014], (x, y) => {
    const up = aboveBank(x, y);
    const under = 0.3 * ramp(-0.22, -0.08, up) * ramp(0.0, -0.05, up);
    const foot = 0.5 * ramp(-SLOPE - 0.55, -SLOPE - 0.02, up) * ramp(-SLOPE + 0.3, -SLOPE + 0.05, up);
    return isBank(x, y) * Math.max(under, foot);
  });
  // A pale line along the turf, full where aboveBank is 0.02 to 0.1. It starts to fade in just
  // above the shadow under the edge, and the contrast makes the step readable from above.
  stain(
    F,
    [0, 2, 24, 9],
    [0.36, 0.38, 0.18],
    (x, y) => 0.6 * isBank(x, y) * ramp(0.3, 0.1, aboveBank(x, y)) * ramp(-0.06, 0.02, aboveBank(x, y)),
  );

  for (const [x, y, r] of [
    [9.5, 2.6, 0.85],
    [10.6, 3.2, 0.4],
    [21.2, 12.6, 0.8],
    [21.9, 13.5, 0.5],
    [20.5, 13.3, 0.35],
    [2.4, 13.4, 0.45],
  ] as const)
    rock(F, x, y, r, F.chance, { colour: MOOR, flat: 0.75 });
  // Green for what stands clear of the ground, such as the rocks just laid: the limit is 1.07
  // above the bank and 0.22 below it. The slope is left out, since its own height would pass for a
  // rock. Ferns, oak and stumps come later and so keep their colours.
  stain(F, everywhere(F), [0.2, 0.23, 0.11], (x, y, z) =>
    Math.abs(aboveBank(x, y) + SLOPE / 2) > SLOPE / 2 + 0.1 && z > (aboveBank(x, y) > 0 ? 0.95 : 0.1) + 0.12
      ? 0.6 * ramp(-0.05, 0.25, grain(x * 1.8, y * 1.8))
      : 0,
  );
  for (const [x, y] of [
    [8.6, 3.4],
    [11.2, 6.6],
    [7.2, 11.1],
    [21.9, 6.9],
    [2.4, 10.4],
    [8.6, 14.9],
    [13.1, 16.3],
    [18.8, 15.9],
    [16.6, 3.2],
    [5.8, 3.4],
    [20.4, 11.4],
    [1.9, 5.4],
    [10.2, 11.6],
  ] as const)
    fern(F, x, y, 0.3 + F.chance() * 0.55);

  oak(F);
  ring(F);
  for (const [x, y, r] of [
    [8.2, 16.4, 1.4],
    [10.2, 15.9, 1.0],
    [21.0, 8.4, 1.3],
    [22.2, 9.6, 1.1],
    [13.6, 6.3, 1.0],
    [3.4, 15.4, 1.0],
  ] as const)
    brambles(F, x, y, r);

  // The limit of 1.3 keeps leaves off the highest parts of the root plate but lets them lie on the
  // upper ground near 0.9. Near the border the ramp adds up to 1, so they gather under the trees.
  litter(
    F,
    3600,
    everywhere(F),
    [0.26, 0.19, 0.09],
    (x, y, z) => z < 1.3 && noise(x * 0.5, y * 0.5) + ramp(4, 0, Math.min(x, y, 24 - x, 18 - y)) > -0.2,
  );
  // The trees come last, so that their crowns cover what lies below and no litter falls on top of
  // them.
  wood(F);
}

/** The oak that fell, from its torn roots to its bare crown. */
function oak(F: Field): void {
  const paint = bark([0.25, 0.205, 0.155], 0.6);
  // Middle line of the trunk, from the roots at t = 0, point 5.6, 8.5, to the crown at t = 1,
  // about 13.4, 9.31. Trunk, limbs and fungus take their places from it, so they stay joined if it
  // is bent.
  const along = (t: number) => [mix(5.6, 13.4, t), mix(8.5, 9.5, t) + 0.2 * Math.sin(t * 5)] as const;
  // The plate of earth stands upright: a wall of roots, highest in its middle.
  lay(
    F,
    { x: 5.3, y: 8.4, long: 1.5, wide: 3.9, turn: -0.1 },
    (u, v, _, x, y) => {
      // Half the plate's thickness at v: 0.42 in the middle, shrinking to 0 at 1.8 to either side,
      // with noise to make it crumble. The Math.max keeps the root from a negative number beyond
      // the ends.
      const half = 0.42 * Math.sqrt(Math.max(0, 1 - (v / 1.8) ** 2)) + 0.1 * noise(x * 2.4, y * 2.4);
      const inward = half - Math.abs(u + 0.05 * noise(y * 5, 3));
      const high = 1.4 * Math.sqrt(Math.max(0, 1 - (v / 1.9) ** 2));
      return inward < 0 ? NOTHING : high - 0.4 * ramp(0.2, 0, inward) + 0.16 * grain(x * 5, y * 5, 3);
    },
    (_u, _v, x, y) => shade(EARTH, 0.9 + 0.9 * grain(x * 5, y * 5, 4)),
  );
  for (let k = 0; k < 22; k++) {
    const v = (F.chance() - 0.5) * 3.2;
    const high = 1.3 * Math.sqrt(Math.max(0, 1 - (v / 1.8) ** 2));
    rock(F, 5.1 + F.chance() * 0.4 + 0.14 * v, 8.4 + v, 0.06 + F.chance() * 0.1, F.chance, {
      colour: shade(EARTH, 0.75 + F.chance() * 0.4),
      lie: high,
      flat: 0.6,
    });
  }
  // Roots point west, away from the trunk, and fan out: at v = 1.6 the middle direction is pi -
  // 0.8, which leans south, and at -1.6 it leans north. Past x = 5 they sink by 0.2 for each
  // square.
  for (let k = 0; k < 34; k++) {
    const v = (F.chance() - 0.5) * 3.2;
    const turn = Math.PI - v * 0.5 + (F.chance() - 0.5) * 1.1;
    const high = 1.4 * Math.sqrt(Math.max(0.1, 1 - (v / 1.9) ** 2));
    root(
      F,
      5.25 + 0.14 * v,
      8.4 + v,
      turn,
      0.7 + F.chance() * 1.1,
      0.05 + F.chance() * 0.08,
      (x) => high - 0.2 * Math.max(0, 5 - x),
      paint,
    );
  }
  // Each knot holds x, y, radius and height. The radius shrinks from 0.62 to 0.36, and the first
  // knot gets 0.22 more so that the trunk flares where it meets the plate.
  rod(
    F,
    Array.from(
      { length: 13 },
      (_, k) => [...along(k / 12), mix(0.62, 0.36, k / 12) + (k === 0 ? 0.22 : 0), 0.05] as const,
    ),
    paint,
    0.08,
  );
  for (const [t, turn, long, r] of [
    [0.62, -0.8, 2.2, 0.17],
    [0.74, 1.15, 1.9, 0.15],
    [0.86, -0.5, 2.6, 0.19],
    [0.96, 0.8, 1.9, 0.16],
    [1, 0.0, 2.5, 0.25],
    [1, -0.4, 2.8, 0.2],
  ] as const) {
    const [x, y] = along(t);
    root(F, x, y, turn, long, r, (px, py) => 0.4 - 0.06 * Math.hypot(px - x, py - y), paint);
    // Withered leaves still hang on the twigs.
    scatter(F, 230, [0, 0, 1, 1], (a, b, chance) => {
      // Leaves begin at 0.45 of the limb's length and reach a little past its tip, to 1.05. The
      // strip widens on the way, from 0.1 to 0.55 on either side, as twigs spread.
      const [away, side] = [long * (0.45 + 0.6 * a), (b - 0.5) * (0.2 + 0.9 * a)];
      const at = beside({ x, y, turn }, away, side);
      // A low spot means that no twig is there, so four leaves in five are dropped and the rest
      // lie on the ground. The second draw happens for low spots alone.
      if (heightAt(F, at.x, at.y) < 0.22 && chance() < 0.8) return;
      const leaf = shade([0.21, 0.165, 0.08], 0.6 + chance() * 0.8);
      oneLeaf(F, at.x, at.y, chance() * 6.3, 0.05 + chance() * 0.03, heightAt(F, at.x, at.y) + 0.06, leaf);
    });
  }
  // Plates of fungus on the side that gets no sun.
  scatter(F, 26, [0.15, 0, 0.7, 1], (t, side, chance) => {
    const [x, y] = along(t);
    const r = 0.05 + chance() * 0.08;
    lay(
      F,
      { x, y: y + 0.42 + side * 0.1, long: 2 * r, wide: 2 * r },
      (u, v) => (Math.hypot(u, v) > r ? NOTHING : 0.5 + chance() * 0.01),
      (u, v) => shade([0.44, 0.36, 0.24], 1.1 - 0.5 * (Math.hypot(u, v) / r)),
    );
  });
}

/** Stumps in a ring around a cold fire; one was felled this morning. */
function ring(F: Field): void {
  const fire = [16.5, 13.5] as const;
  stain(
    F,
    [15, 12, 18, 15],
    [0.05, 0.045, 0.04],
    (x, y) => 0.9 * ramp(0.75, 0.2, Math.hypot(x - fire[0], y - fire[1]) + 0.3 * grain(x * 2, y * 2)),
  );
  // Eleven steps of 0.571 make 6.28, one full turn, so the stones close the circle. Change the
  // count and the angle together.
  for (let k = 0; k < 11; k++)
    rock(
      F,
      fire[0] + Math.cos(k * 0.571) * 0.56,
      fire[1] + Math.sin(k * 0.571) * 0.56,
      0.14 + F.chance() * 0.05,
      F.chance,
      { colour: shade(MOOR, 0.8) },
    );
  for (const turn of [0.4, 1.5, 2.4])
    rod(
      F,
      [
        [fire[0] - Math.cos(turn) * 0.34, fire[1] - Math.sin(turn) * 0.34, 0.06, 0.04],
        [fire[0] + Math.cos(turn) * 0.3, fire[1] + Math.sin(turn) * 0.3, 0.05, 0.06],
      ],
      () => shade([0.09, 0.085, 0.08], 0.7 + F.chance() * 0.9),
    );

  for (const [x, y] of [
    [14.5, 13.5],
    [15.5, 15.5],
    [17.5, 15.5],
    [18.5, 14.5],
  ] as const) {
    // Each was felled in another year: the older, the lower, the greyer and the greener.
    const age = F.chance();
    const wood = blend(shade(OLDWOOD, 1.15), [0.2, 0.2, 0.13], 0.5 * age);
    stump(F, x, y, 0.32 + F.chance() * 0.2, mix(0.5, 0.24, age), wood, bark([0.25, 0.2, 0.15], 0.2 + 0.8 * age));
  }
  const [sx, sy] = [18.5, 11.5];
  stump(F, sx, sy, 0.56, 0.45, FRESH);
  // Chips lie thickest by the stump because b is squared: b = 0.5 puts one 0.85 away along x, b =
  // 1 puts it 1.75 away. The height is read before each chip is laid, so it rests on whatever is
  // already there.
  scatter(F, 190, [0, 0, 1, 1], (a, b, chance) => {
    const [x, y] = [sx + Math.cos(a * 6.3) * (0.55 + b * b * 1.2), sy + Math.sin(a * 6.3) * (0.55 + b * b)];
    const lie = heightAt(F, x, y);
    lay(
      F,
      { x, y, long: 0.05 + chance() * 0.09, wide: 0.025 + chance() * 0.03, turn: chance() * 3 },
      () => lie + 0.03,
      () => shade(FRESH, 0.95),
    );
  });
  // Haft and head are both placed from this one frame, so moving or turning it keeps the axe
  // whole. Their height of 0.62 goes with the stump's 0.45 and must follow it.
  const axe = { x: sx + 0.1, y: sy - 0.15, turn: -0.6 };
  board(F, { ...beside(axe, 0.38, 0), long: 0.85, wide: 0.07 }, 0.07, { lie: 0.62, colour: [0.42, 0.3, 0.17] });
  board(F, { ...beside(axe, -0.02, 0.05), long: 0.13, wide: 0.3 }, 0.1, { lie: 0.62, colour: [0.4, 0.41, 0.42] });
  // What was cut from it lies ready to be dragged away.
  for (const [k, y] of [9.2, 9.62, 9.4].entries())
    log(F, { x: 20.5 + 0.1 * k, y: y + 1.5, long: 2.1, wide: 0.4, turn: 0.12 }, k === 2 ? 0.36 : 0, FRESH);
}

/** Thorny canes in arches, with their leaves and berries. */
function brambles(F: Field, x: number, y: number, r: number): void {
  const lie = aboveBank(x, y) > 0 ? 0.85 : 0;
  // The count grows with the area, 55 canes for r = 1 and 108 for r = 1.4, so large and small
  // thickets are equally dense. The square root of b spreads the canes evenly instead of crowding
  // the middle.
  scatter(F, Math.round(r * r * 55), [0, 0, 1, 1], (a, b, chance) => {
    const [sx, sy] = [x + Math.cos(a * 6.3) * Math.sqrt(b) * r, y + Math.sin(a * 6.3) * Math.sqrt(b) * r];
    const [turn, long, arch] = [chance() * 6.3, 0.6 + chance() * 0.8, 0.35 + chance() * 0.35];
    // Seven knots from t = 0 to 1. The sine lifts the cane highest at the fourth and brings both
    // ends back to 0.08 above lie, while the direction bends by 0.8 on the way.
    const knots = Array.from({ length: 7 }, (_, k) => {
      const t = k / 6;
      return [
        sx + Math.cos(turn + t * 0.8) * long * t,
        sy + Math.sin(turn + t * 0.8) * long * t,
        0.016,
        lie + 0.08 + arch * Math.sin(t * Math.PI),
      ] as const;
    });
    rod(F, knots, () => [0.2, 0.135, 0.085]);
    for (const [px, py, , z = 0] of knots.slice(1)) {
      for (let k = 0; k < 3; k++)
        oneLeaf(
          F,
          px + (chance() - 0.5) * 0.18,
          py + (chance() - 0.5) * 0.18,
          chance() * 6.3,
          0.06 + chance() * 0.035,
          z + 0.04 + chance() * 0.06,
          shade([0.16, 0.18, 0.085], 0.6 + chance() * 0.75),
        );
      if (chance() < 0.3)
        oneLeaf(F, px, py, 0, 0.03, z + 0.16, chance() < 0.85 ? [0.045, 0.025, 0.065] : [0.2, 0.04, 0.05]);
    }
  });
}

/** A rosette of long fronds. */
function fern(F: Field, x: number, y: number, r: number): void {
  // Read once, before the first frond is laid; read inside the loop it would pick up the fronds
  // already there and the plant would climb upon itself.
  const lie = heightAt(F, x, y);
  const [from, count] = [F.chance() * 6, 7 + Math.floor(F.chance() * 4)];
  for (let k = 0; k < count; k++) {
    const turn = from + (k / count) * 6.283 + (F.chance() - 0.5) * 0.4;
    const [long, tone] = [r * (0.8 + F.chance() * 0.4), 0.75 + F.chance() * 0.5];
    lay(
      F,
      { ...beside({ x, y, turn }, long / 2, 0), long, wide: long * 0.42 },
      (u, v) => {
        // t runs from 0 at the heart to 1 at the tip, as the box is centred half a frond out. It
        // must not pass 1: a negative base under the power of 0.6 gives NaN.
        const t = u / long + 0.5;
        const side = 0.2 * long * Math.sin(Math.min(1, t * 1.6 + 0.12) * Math.PI * 0.5) * (1 - t) ** 0.6;
        // Seventeen stripes cut the frond into leaflets, each kept for 0.68 of its width. Taking
        // off 0.6 of |v| slants them towards the tip on both sides, and the narrow rib in the
        // middle is kept whole.
        const leaflet =
          Math.abs(((u - Math.abs(v) * 0.6) / long) * 17 - Math.round(((u - Math.abs(v) * 0.6) / long) * 17)) < 0.34;
        return Math.abs(v) > side || !(leaflet || Math.abs(v) < 0.012)
          ? NOTHING
          : lie + 0.12 + 0.35 * Math.sin(t * 2.6) * r - 0.25 * Math.abs(v);
      },
      (u) => shade([0.17, 0.25, 0.095], tone * (0.75 + 0.5 * (u / long + 0.5))),
    );
  }
}

/** The wood around, thickest in the corners. */
function wood(F: Field): void {
  for (const [x, y, r] of [
    [0.8, 1.2, 2.5],
    [3.9, 0.2, 1.9],
    [7.0, 0.0, 1.7],
    [11.3, -0.4, 1.8],
    [14.8, -0.2, 1.6],
    [22.6, 0.8, 2.4],
    [23.7, 4.2, 1.7],
    [0.0, 4.6, 1.6],
    [-0.3, 8.4, 1.3],
    [0.6, 16.6, 2.3],
    [4.2, 18.2, 1.9],
    [7.4, 18.4, 1.5],
    [11.4, 18.6, 1.4],
    [18.4, 18.5, 1.8],
    [22.3, 17.2, 2.5],
    [24.2, 13.2, 1.6],
    [24.5, 10.2, 1.4],
  ] as const) {
    tree(F, x, y, r, {
      colour: blend([0.13, 0.185, 0.08], [0.19, 0.18, 0.08], F.chance() * 0.8),
    });
  }
}

export const clearing: Plan = {
  id: "clearing",
  name: "Forest clearing",
  cols: 24,
  rows: 18,
  seed: 58,
  notes:
    "Paths come in from the west, the south and the north; a fallen oak, a low bank and brambles give cover, and there is deep water in the hole that its roots left.",
  light: { sun: [1.16, 1.06, 0.88], water: WATER, shore: [0.1, 0.11, 0.07], deep: [0.04, 0.05, 0.035], clear: 0.3 },
  draw,
};
