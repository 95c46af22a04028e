// A ruined temple: an apse open to the sky, water over half the floor, red cloth left on the altar.
import {
  clamp,
  everywhere,
  type Field,
  grain,
  grained,
  heightAt,
  mix,
  NOTHING,
  noise,
  put,
  ramp,
  scatter,
  shade,
} from "./field";
import { between, cover, earth, meadow, STONE, slabs } from "./ground";
import { crown, litter, tree, tufts } from "./growth";
import type { Plan } from "./plan";
import { block, bow, breached, column, drum, pebbles, spill, steps, straight, walls } from "./stones";

/**
 * Both the plan's light and the drifting leaves at the end of draw read this level, so they agree
 * on where water covers the floor.
 */
const WATER = -0.13;

const apse = (x: number, y: number) => Math.hypot(x - 18, y - 10);
/**
 * A straight-sided nave joined to a half circle around (18, 10). The west and south limits waver
 * with noise but stay near the wall lines at 3.5 and 16.5, so the seam between floor and meadow
 * runs along the walls.
 */
const isInside = (x: number, y: number) =>
  (x > 3.5 + 0.5 * noise(y * 1.3, 4) + 0.2 * noise(y * 5, 9) &&
    x < 18 &&
    y > 3.6 &&
    y < 16.4 + 0.5 * noise(x * 1.7, 6) + 0.25 * noise(x * 5, 2)) ||
  (x >= 18 && apse(x, y) < 5.4);
/**
 * Shared by the walls, the mud at the south breach and the growth on the walls. The spills of
 * rubble are placed by hand near these same four centres, so a breach that moves must take its
 * spill along.
 */
const standing = breached(
  [
    [3.5, 5.6, 0.25],
    [11.4, 3.5, 1.5],
    [8.7, 16.5, 2.2],
    [21.9, 14.0, 1.1],
  ],
  0.5,
);

/** Where the vault below fell in. */
const hole = (x: number, y: number) =>
  1.3 * ramp(3.1, 1.7, Math.hypot((x - 9.2) * 0.8, y - 14.3) + 0.7 * noise(x * 1.3, y * 1.3));

/** How far the floor has sunk: a slope into the flooded half, and the hole. */
function sunk(x: number, y: number): number {
  // The y at which the floor begins to sink. Before noise it is 10.3 in the west and 14.8 from x =
  // 18 on, which keeps the way to the choir dry.
  const shore = 10.3 + 1.5 * noise(x * 0.33 + 2, 3) + 0.5 * noise(x, 7) + ramp(13.5, 18, x) * 4.5;
  return 0.34 * ramp(-0.6, 1.8, y - shore) + hole(x, y);
}

/**
 * Positive in the water and negative on land, with the bank at 0: without noise it is 1 at (9.4,
 * 18.7) and 0 at 5.4 east or west of there. North of 15.6 it is cut off.
 */
const pond = (x: number, y: number) =>
  y < 15.6
    ? -1
    : 1 - Math.hypot((x - 9.4) / 5.4, (y - 18.7) / 3.2) + 0.7 * grain(x * 0.45, y * 0.45) + 0.12 * noise(x * 2, y * 2);

/**
 * The ground comes first, because what follows builds on its height or filters by it. Plants and
 * rubble come after the walls for the same reason.
 */
function draw(F: Field): void {
  const [floor, grass, mud] = [
    slabs(F, { gone: 0.07, cracked: 0.4, moss: 0.55 }),
    meadow(),
    earth([0.2, 0.165, 0.115]),
  ];
  cover(F, (x, y) => {
    if (isInside(x, y)) {
      const low = sunk(x, y);
      // Mud replaces the slabs where the floor sank by about 0.7 or more. The slope to the water
      // gives 0.34 at most, so this takes the hole. The noise is read at whole coordinates, so a
      // square of the floor gives way as one piece.
      const [z, c] = between(
        floor(x, y),
        () => mud(x, y),
        Math.max(
          ramp(0.7, 1.1, low + 0.3 * noise(Math.floor(x) * 3.1, Math.floor(y) * 5.7)),
          y > 15.8 ? ramp(0.24, 0.1, standing(x, y)) : 0,
        ),
      );
      return [z - low, c];
    }
    const path =
      ramp(1.5, 0.4, Math.abs(y - 10 - 0.8 * noise(x * 0.6, 1)) + 0.7 * grain(x * 0.45, y * 0.45)) * ramp(4.5, 3, x);
    const wet = pond(x, y);
    const [z, c] = between(grass(x, y), () => mud(x, y), Math.max(path, ramp(-0.3, 0, wet)));
    // A shallow bank, a channel through the south breach as deep as the flooded floor inside, and
    // then the deeper of pond and hole, so that those two don't add up. Without `y > 12` the
    // channel's ramps would also sink the meadow north of the temple at the same x.
    const deep =
      0.22 * ramp(-0.12, 0.1, wet) +
      (y > 12 ? 0.34 * ramp(3.6, 2.4, Math.abs(x - 8.7)) * ramp(18.4, 16.8, y) : 0) +
      Math.max(1.3 * ramp(0.02, 0.95, wet), y > 12 ? hole(x, y) * ramp(3.4, 2, Math.abs(x - 8.7)) : 0);
    return [z - deep - 0.05 * path, c];
  });

  // The choir lies three steps higher.
  put(
    F,
    [18, 4, 24, 16],
    (x, y, under) => (apse(x, y) < 5.2 && x > 18.98 ? under + 0.48 : NOTHING),
    (x, y) => shade(floor(x, y)[1], 1.22),
  );
  // Three rises of 0.17 from -0.04 reach 0.47, just under the choir's 0.48. They fill x from 18 to
  // 19, and the choir's floor begins at 18.98.
  steps(F, { x: 18.5, y: 10, long: 1, wide: 9.4 }, 3, 0.17, shade(STONE, 0.86), -0.04);

  // The west side is left open from y = 7.5 to 12.5 as the gate. The bow ends at about (18.39,
  // 4.51) and (18.39, 15.49), where the two short pieces at x = 18.5 link it to the nave.
  walls(
    F,
    [
      straight(3.5, 3.5, 18.3, 3.5),
      straight(3.5, 16.5, 18.3, 16.5),
      straight(3.5, 3.5, 3.5, 7.5),
      straight(3.5, 12.5, 3.5, 16.5),
      straight(18.5, 3.5, 18.5, 4.6),
      straight(18.5, 15.4, 18.5, 16.5),
      bow(18, 10, 5.5, -1.5, 1.5),
    ],
    { stands: standing, moss: 0.7 },
  );

  // A stair that ends in the air.
  for (let k = 0; k < 8; k++) {
    // Steps are 0.5 apart but 0.52 long, so they overlap and no gap shows between them.
    const [x, turn] = [13.25 + k * 0.5, 0.03 * noise(k * 5, 2)];
    const colour = shade(STONE, 0.62 + 0.07 * k);
    block(F, { x, y: 4.5, long: 0.52, wide: 1 + 0.08 * noise(k * 3, 1), turn }, 0.16 + k * 0.16, {
      ...{ lie: 0, worn: 0.06, rough: k > 5 ? 0.09 : 0.03 },
      // Darkens the east end of a step down to 0.4, as if the next, higher one threw its shadow
      // there.
      paint: (px, py) => shade(grained(colour)(px, py), 1 - 0.6 * ramp(x + 0.08, x + 0.24, px)),
    });
  }
  // There is none at (9.5, 13.5): the drums below lie across that spot. Bases sink by 0.6 of what
  // the floor does there.
  for (const [x, y, high] of [
    [6.5, 6.5, 1.35],
    [9.5, 6.5, 1.35],
    [12.5, 6.5, 0.5],
    [15.5, 6.5, 1.35],
    [6.5, 13.5, 0.45],
    [12.5, 13.5, 0.9],
    [15.5, 13.5, 1.35],
  ] as const)
    column(F, x, y, high, -sunk(x, y) * 0.6);
  // One fell across the water, from base to base, and lies on what came down before it.
  spill(F, 9.5, 13.6, 40, 0.4, 1.5, { colour: shade(STONE, 0.8) });
  // Centres are a little under 1 apart and drums 0.86 long, which leaves narrow gaps. The plan's
  // notes promise this row as a crossing, so it must go on spanning the deep water.
  for (const [x, y, turn, lie] of [
    [7.5, 13.45, 0.03, -0.14],
    [8.46, 13.5, 0.1, -0.17],
    [9.42, 13.62, 0.06, -0.2],
    [10.4, 13.6, -0.12, -0.17],
    [11.4, 13.48, -0.05, -0.13],
  ] as const)
    drum(F, x, y, turn, 0.86, 0.39, lie);

  spill(F, 11.4, 4.1, 120, 0.36, 1.9);
  spill(F, 8.7, 16.7, 110, 0.34, 2.4, { colour: shade(STONE, 0.8) });
  spill(F, 21.9, 13.9, 80, 0.32, 1.5);
  spill(F, 12.6, 6.9, 26, 0.26, 0.9);
  spill(F, 3.6, 5.8, 30, 0.26, 0.9);
  spill(F, 16.3, 5.3, 22, 0.2, 0.8);
  pebbles(F, 420, everywhere(F), (_x, _y, z) => z < 0.3);

  tufts(F, 38000, everywhere(F), (x, y, z) => {
    // Inside, the limit of 0.5 admits the choir at 0.48 but not the walls; the lower limit stops
    // growth at the water's edge.
    if (z < -0.14 || z > (isInside(x, y) ? 0.5 : 0.22) || (isInside(x, y) && hole(x, y) > 0.02)) return 0;
    const big = grain(x * 0.45, y * 0.45);
    if (!isInside(x, y)) return big > 0.26 || (x < 4.5 && Math.abs(y - 10) < 1.2) ? 0.04 : 1;
    // Distance to the nearest whole-number line, where the slabs meet: at x = 7.03 it is at most
    // 0.03, so grass may grow in that joint. The steps around x = 18.5 are left out.
    const gap = Math.min(Math.abs(x - Math.round(x)), Math.abs(y - Math.round(y)));
    return gap < 0.05 && big > -0.05 && !(x > 17.7 && x < 19.1) ? 0.6 : 0;
  });

  // The altar, and the cloth that somebody left.
  block(F, { x: 21, y: 10, long: 1, wide: 2 }, 0.72, { paint: grained(shade(STONE, 1.04)), lie: 0.44 });
  cloth(F);

  for (const [x, y, r] of [
    [24.3, 2.2, 2.5],
    [22.2, 0.7, 1.6],
    [1.3, 18.2, 2.2],
    [0.7, 1.6, 1.7],
    [25.2, 17.6, 2.1],
    [14.8, 19.7, 1.4],
    [18.6, 2.0, 1.0],
  ] as const)
    tree(F, x, y, r);
  // A bush takes the height of what lies under it, but 0.9 at most: the one at (21.9, 6.2) stands
  // on the line of the apse wall and must not sit on top of it.
  for (const [x, y, r] of [
    [19.9, 3.6, 0.9],
    [2.6, 6.4, 0.7],
    [17.2, 18.2, 0.75],
    [21.9, 6.2, 0.7],
    [2.5, 14.6, 0.55],
    [23.9, 15.6, 0.7],
    [8, 2.4, 0.6],
    [15.9, 16.7, 0.8],
  ] as const)
    crown(F, x, y, r, { high: 0.4, leaf: 0.05, lie: Math.min(0.9, heightAt(F, x, y)), colour: [0.18, 0.21, 0.1] });
  // One strip serves both long walls, since they are 13 apart: about half the tufts move from the
  // north wall to the south one. Where a wall is breached none are drawn, or they would hang in
  // the air at 1.1.
  scatter(F, 46, [4, 3, 18, 4.2], (x, y, chance) => {
    const low = chance() < 0.5;
    const py = low ? y + 13 : y;
    if (standing(x, py) > 0.5)
      crown(F, x, py, 0.15 + chance() * 0.32, { high: 0.08, leaf: 0.045, lie: 1.1, colour: [0.13, 0.17, 0.075] });
  });
  litter(F, 260, [4, 10, 18, 17], [0.24, 0.26, 0.11], (x, y, z) => z < WATER && noise(x * 0.9, y * 0.9) > 0);
}

/** Red cloth that slid half off the altar and lies in folds on the floor. */
function cloth(F: Field): void {
  // Half the cloth's width: 0.5 on the altar, pinched near its edge at x = 20.5, and wider the
  // farther it slid across the floor.
  const half = (x: number) =>
    0.5 + (0.16 + 0.16 * noise(x * 2.6, 7)) * clamp(20.3 - x, 0, 1.2) - 0.07 * ramp(0.3, 0, Math.abs(x - 20.35));
  const middle = (x: number) => 10 - 0.16 * (20.5 - Math.min(x, 20.5)) + 0.05 * noise(x * 2, 3);
  // The sign gives the two long edges different noise, so that they don't mirror each other.
  const isOn = (x: number, y: number) =>
    Math.abs(y - middle(x)) < half(x) + (x < 20.3 ? 0.1 : 0.03) * noise(x * 4, 9 + Math.sign(y - 10)) &&
    x < 21.32 + 0.04 * noise(y * 4, 5) &&
    x > 19.4 + 0.3 * noise(y * 2.2, 2) + 0.08 * noise(y * 7, 5);
  put(
    F,
    [19, 8.8, 21.6, 11.2],
    (x, y) => {
      if (!isOn(x, y)) return NOTHING;
      const v = y - middle(x);
      const fold = Math.sin(v * 15 + 1.4 * noise(x * 1.7, y)) * 0.7 + noise(x * 1.5, v * 9) * 0.8;
      // On the floor it lies crumpled, in ridges that run every way.
      const heap = 0.56 + 0.2 * (1 - Math.abs(noise(x * 2.6 + 0.8 * noise(x * 2, y * 2), y * 3.4))) ** 3 + 0.03 * fold;
      // On the altar, whose top is at 0.44 + 0.72 = 1.16, the cloth lies at about 1.19. It drops
      // to the heap between x = 20.5 and 20.3.
      return mix(1.19 + 0.012 * fold, heap, ramp(20.5, 20.3, x));
    },
    (x, y) => {
      // A stripe 0.04 wide whose middle runs 0.07 inside the long edges: with a half width of 0.5
      // it covers 0.41 to 0.45 from the middle.
      const hem = Math.abs(Math.abs(y - middle(x)) - half(x) + 0.07) < 0.02;
      const v = y - middle(x);
      // The same waves as in the height above, so light and dark follow the folds; change both
      // together. The last two terms darken the foot of the drop and brighten the altar's edge.
      const fold =
        0.22 * Math.sin(v * 15 + 1.4 * noise(x * 1.7, y)) +
        0.3 * noise(x * 1.5, v * 9) -
        0.5 * ramp(0.12, 0, Math.abs(x - 20.3)) +
        0.3 * ramp(0.06, 0, Math.abs(x - 20.48));
      return shade(hem ? [0.44, 0.32, 0.14] : [0.29, 0.032, 0.032], 0.95 + fold + 0.25 * grain(x * 9, y * 9, 2));
    },
  );
}

export const temple: Plan = {
  id: "temple",
  name: "Ruined temple",
  cols: 26,
  rows: 20,
  seed: 20,
  notes:
    "In by the western gate or over the breaches: columns and a choir three steps higher give cover, and fallen drums lead across the deep water in the nave.",
  light: { water: WATER },
  draw,
};
