// What makes a tavern a place: the fire, the feast, and what lies under the rug.
import { blend, type Colour, type Field, grain, grained, lay, NOTHING, noise, ramp, shade, stain } from "./field";
import { IRON, OAK, STONE } from "./ground";
import { rod } from "./growth";
import { block, spill } from "./stones";
import { BREAD, candle, jug, morsel, mug, plate, vessel } from "./tableware";
import { bench, beside, board, boarding, table } from "./things";

/** The hearth juts out of the west wall; its fire lights half the room. */
export function hearth(F: Field): void {
  const grey = grained(shade(STONE, 0.85));
  block(F, { x: 1.75, y: 9, long: 1.5, wide: 3.6 }, 0.1, { lie: 0, paint: grained(shade(STONE, 0.7)) });
  for (const y of [7.45, 10.55]) block(F, { x: 1.55, y, long: 1.1, wide: 0.5 }, 1.3, { lie: 0, paint: grey });
  block(F, { x: 1.16, y: 9, long: 0.3, wide: 3.2 }, 1.4, { lie: 0, paint: grey });
  // Soot goes on before the logs and flames, so that they lie over it. Without the grain it fades
  // out where the weighted distance reaches 1.25, about 1.04 squares from its middle in x and 1.56
  // in y, which keeps it inside the box.
  stain(
    F,
    [1.02, 7.4, 2.9, 10.6],
    [0.03, 0.026, 0.023],
    (x, y) => 0.95 * ramp(1.25, 0.5, Math.hypot((x - 1.7) * 1.2, (y - 9) * 0.8) + 0.5 * grain(x * 3, y * 3)),
  );
  const ember = (x: number, y: number): Colour =>
    blend([0.07, 0.04, 0.03], [0.7, 0.17, 0.03], ramp(0.0, 0.35, grain(x * 9, y * 9, 3)));
  spill(F, 1.85, 9, 40, 0.09, 0.36, { colour: [0.12, 0.08, 0.06] });
  for (const [y, turn] of [
    [8.7, 0.35],
    [9.3, -0.4],
    [9.0, 1.3],
    [9.05, 0.1],
  ] as const) {
    // Half the log as a vector, taken off and added to the middle: turn 0.35 at y 8.7 gives ends
    // near (1.43, 8.53) and (2.21, 8.87).
    const [dx, dy] = [Math.cos(turn) * 0.42, Math.sin(turn) * 0.5];
    rod(
      F,
      [
        [1.82 - dx, y - dy, 0.1, 0.16],
        [1.82 + dx, y + dy, 0.085, 0.2],
      ],
      (_a, _b, x, y2) => ember(x, y2),
    );
  }
  // Heat at a point: 0.72 in the middle, less with distance, torn by the grain. The last factor
  // puts it out towards x 1.36, so that no flame climbs the back stone, which ends at 1.31.
  const blaze = (x: number, y: number) =>
    (0.72 - 1.3 * Math.hypot((x - 1.88) * 1.35, (y - 9) * 0.85) + 0.75 * grain(x * 3.4, y * 3.4, 4)) *
    ramp(1.36, 1.56, x);
  const bed = [1.33, 7.9, 2.6, 10.1] as const;
  // Three coats over one heat, each with higher thresholds than the last, so the order matters:
  // red outside, orange within, pale yellow at the core. A heat of 0.2 shows red alone. Parts
  // above 1 keep the fire bright in a dim room.
  stain(F, bed, [0.95, 0.17, 0.03], (x, y) => 0.9 * ramp(0.05, 0.4, blaze(x, y)));
  stain(F, bed, [1.45, 0.62, 0.1], (x, y) => ramp(0.25, 0.6, blaze(x, y)));
  stain(F, bed, [1.7, 1.2, 0.5], (x, y) => ramp(0.5, 0.85, blaze(x, y)));
  // The stains only colour pixels; this entry is what lights the room. Its light fades to nothing
  // 7.5 squares away, and things higher than the line to z 1.05 throw shadows.
  F.flames.push({ x: 1.85, y: 9, z: 1.05, reach: 7.5, colour: [1.15, 0.62, 0.28], halo: 0.8 });
}

/** Three long tables pushed together, laid for more guests than came. */
export function feast(F: Field): void {
  for (const [k, x] of [5.5, 8.5, 11.5].entries()) {
    const at = { x: x + 0.02 * k, y: 8.5 + [0.03, -0.04, 0.05][k]!, turn: [0.01, -0.015, 0.02][k]! };
    table(F, { ...at, long: 2.96, wide: 1 }, OAK);
    for (const side of [-1, 1])
      if (!(k === 1 && side === 1)) bench(F, { ...beside(at, 0, side * 0.86), long: 2.5, wide: 0.34 }, shade(OAK, 0.9));
  }
  // Takes the place of the bench that the loop leaves out at the middle table, pushed back and
  // askew.
  bench(F, { x: 8.8, y: 9.75, long: 2.5, wide: 0.34, turn: 0.35 }, shade(OAK, 0.9));
  const meals: readonly (Colour | undefined)[] = [BREAD, [0.27, 0.14, 0.09], [0.22, 0.22, 0.1], undefined, undefined];
  // Twelve pairs of seats, 0.74 apart: k = 5 has side 1 and sits near x 5.88, y between 8.77 and
  // 8.85.
  for (let k = 0; k < 24; k++) {
    const side = k % 2 ? 1 : -1;
    const [x, y] = [
      4.4 + Math.floor(k / 2) * 0.74 + (F.chance() - 0.5) * 0.22,
      8.5 + side * (0.27 + F.chance() * 0.08),
    ];
    // Later draws happen only for those who eat or drink, so changing a share here also shifts
    // what is drawn after it from the same seed.
    const [eats, drinks] = [F.chance() < 0.8, F.chance() < 0.65];
    if (eats) plate(F, x, y, 0.5, meals[Math.floor(F.chance() * meals.length)]);
    if (drinks) mug(F, x + 0.19, y - side * (0.02 + F.chance() * 0.1), 0.5);
    if (F.chance() < 0.3) morsel(F, { x: x - 0.2, y: y - side * 0.1, turn: F.chance() * 3 }, 0.05, 0.5, BREAD);
  }
  for (const x of [5.1, 7.9, 10.7]) candle(F, x, 8.5, 0.5, 2);
  for (const x of [6, 9.6, 12.1]) jug(F, x, 8.48, 0.5);
  // A roast on its board, and a bowl of apples.
  board(F, { x: 6.5, y: 8.5, long: 0.62, wide: 0.36, turn: 0.1 }, 0.04, { lie: 0.5, colour: [0.34, 0.26, 0.17] });
  morsel(F, { x: 6.48, y: 8.5, turn: 0.3 }, 0.19, 0.53, [0.3, 0.155, 0.08]);
  vessel(F, 8.8, 8.5, 0.5, [
    [0.2, 0.1, [0.3, 0.22, 0.14]],
    [0.17, 0.04, [0.16, 0.11, 0.07]],
  ]);
  // Steps of 2.4 radians, close to the golden angle, keep the apples from lining up; 0, 3 and 6
  // are the green ones.
  for (let k = 0; k < 8; k++)
    morsel(
      F,
      { x: 8.8 + Math.cos(k * 2.4) * 0.1, y: 8.5 + Math.sin(k * 2.4) * 0.1 },
      0.05,
      0.56,
      k % 3 ? [0.3, 0.09, 0.06] : [0.27, 0.27, 0.1],
    );
}

/** Where the rug is folded, and how far inside of the part thrown back a point lies, both along its length. */
const FOLD = -0.95;
/**
 * Positive on the flap, zero at its free edge, negative beyond. At v = 0 that edge lies near u =
 * -0.35, so the flap is about 0.6 wide. Height and paint both ask this, which keeps the step and
 * the underside together.
 */
const flap = (u: number, v: number) => FOLD + 0.6 + 0.1 * v + 0.03 * noise(v * 3, 8) - u;

/** The red rug, thrown half back from the hatch that it hid. */
export function rug(F: Field): void {
  const hatch = { x: 12.5, y: 12.5 };
  block(F, { ...hatch, long: 1.06, wide: 1.06 }, 0.015, { lie: 0, paint: () => [0.02, 0.015, 0.012] });
  boarding(F, { ...hatch, long: 0.96, wide: 0.96, turn: Math.PI / 2 }, 4, 0.05, { lie: 0, colour: [0.22, 0.16, 0.11] });
  for (const y of [12.25, 12.75])
    board(F, { x: 12.5, y, long: 0.92, wide: 0.08 }, 0.075, { lie: 0, colour: shade(IRON, 1.5) });
  rod(
    F,
    Array.from(
      { length: 13 },
      (_, k) => [12.18 + 0.09 * Math.cos(k / 2), 12.5 + 0.09 * Math.sin(k / 2), 0.018, 0.06] as const,
    ),
    () => shade(IRON, 2.2),
  );
  // The fold comes to about x 13.95 - 0.95 = 13, right at the edge of the hatch. Moving either one
  // means moving the other.
  lay(
    F,
    { x: 13.95, y: 12.5, long: 3, wide: 2.1, turn: 0.07 },
    (u, v, _, x, y) => {
      if (u < FOLD + 0.02 * noise(v * 3, 6)) return NOTHING;
      // The cloth bulges where it bends: 0.14 extra at the fold itself, settling to 0.09 from 0.3
      // squares on.
      const over = flap(u, v) > 0 ? 0.09 + 0.1 * ramp(0.3, 0, u - FOLD) - 0.05 * ramp(0.08, 0, u - FOLD) : 0;
      return 0.045 + 0.02 * noise(x * 2.5, y * 2.5) + over;
    },
    (u, v, x, y) => {
      const over = flap(u, v);
      if (over <= 0) return shade(weave(u, v, x, y), 1 - 0.5 * ramp(-0.1, 0, over));
      // Of the part that is thrown back one sees the underside: the same pattern, pale, and its fringe.
      if (over < 0.09) return shade([0.42, 0.36, 0.25], 0.75 + 0.45 * Math.abs(Math.sin(v * 70)));
      // Mirrors the point about the fold to find which bit of rug was turned over: u = -0.5 reads
      // the pattern at -1.4, which is border.
      return blend(weave(2 * FOLD - u, v, x, y), shade([0.36, 0.27, 0.19], 1 + 0.4 * grain(x * 7, y * 7, 3)), 0.62);
    },
  );
}

/** Its pattern: a medallion on a dark red lattice, worn where people stepped. */
function weave(u: number, v: number, x: number, y: number): Colour {
  const [red, dark, navy, gold] = [
    [0.32, 0.045, 0.035],
    [0.24, 0.03, 0.03],
    [0.06, 0.07, 0.12],
    [0.36, 0.26, 0.13],
  ] as const;
  const [a, b] = [Math.abs(u), Math.abs(v)];
  // Distance to the nearest rim. 1.5 and 1.05 are half the length and width given to `lay`, and
  // must change with them.
  const edge = Math.min(1.5 - a, 1.05 - b);
  const heart = a / 0.95 + b / 0.72;
  const corner = (1.28 - a) / 0.5 + (0.83 - b) / 0.4;
  const band = (value: number, at: number, half = 0.045) => Math.abs(value - at) < half;
  // The remainder keeps its sign in JavaScript; without `Math.abs` all negative ones would count
  // as dark.
  const lattice = Math.abs((((u + v) * 7) % 1) - 0) < 0.16 || Math.abs(((u - v) * 7) % 1) < 0.16;
  const knot = Math.sin(u * 34) * Math.sin(v * 34) > 0.45;
  // The first match wins, from the rim inwards, and gold lines come before the fields they
  // enclose. At u = 0.5, v = 0 the edge is 1 and the heart 0.53, so the point is navy or a knot.
  const pick = (): Colour => {
    if (edge < 0.05) return [0.34, 0.29, 0.2];
    if (edge < 0.21) return knot ? gold : navy;
    if (edge < 0.235) return gold;
    if (band(heart, 1) || band(heart, 0.45) || band(corner, 1, 0.06)) return gold;
    if (heart < 0.45) return red;
    if (heart < 1 || corner < 1) return knot ? [0.11, 0.12, 0.18] : navy;
    return lattice ? dark : red;
  };
  const wear = 0.35 * ramp(-0.1, 0.35, grain(x * 1.6, y * 1.6));
  const thread = 0.92 + 0.1 * Math.sin(u * 160) * Math.sin(v * 160) + 0.35 * grain(x * 7, y * 7, 3);
  return shade(blend(pick(), [0.3, 0.2, 0.14], wear), thread);
}
