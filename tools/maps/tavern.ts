import {
  blend,
  type Colour,
  type Field,
  fromWay,
  grain,
  grained,
  lay,
  mix,
  NOTHING,
  noise,
  put,
  ramp,
  shade,
  stain,
} from "./field";
import { boards, cobbles, cover, IRON, STONE, woodGrain } from "./ground";
import { rod } from "./growth";
import type { Plan } from "./plan";
import { block, spill, straight, walls } from "./stones";
import {
  BREAD,
  barrel,
  bench,
  beside,
  board,
  boarding,
  candle,
  cask,
  door,
  jug,
  morsel,
  mug,
  plate,
  type Stand,
  sack,
  stool,
  straw,
  table,
  vessel,
} from "./things";

const DARK: Colour = [0.2, 0.135, 0.085];
const OAK: Colour = [0.3, 0.215, 0.14];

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
  const turn = x < 1 || x > 21 ? Math.PI / 2 : 0;
  board(F, { x, y, long: 1.1, wide: 0.46, turn }, 0.08, { lie: 0.42, colour: OAK });
  for (const u of [-0.52, 0.52])
    board(F, { ...beside({ x, y, turn }, u, 0), long: 0.09, wide: 0.5 }, 0.72, { lie: 0.42, colour: DARK });
  lay(
    F,
    { x, y, long: 0.98, wide: 0.1, turn },
    () => 0.78,
    (u, v) => (Math.abs(((u * 8 + 80) % 1) - 0.5) > 0.42 || Math.abs(v) > 0.04 ? [0.1, 0.1, 0.1] : [0.36, 0.42, 0.4]),
  );
}

function draw(F: Field): void {
  const [floor, upstairs, lane] = [boards([0.27, 0.215, 0.16]), boards([0.34, 0.275, 0.2]), cobbles(0.25)];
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
  for (let k = 0; k < 8; k++)
    board(F, { x: 2.19 + k * 0.375, y: 2, long: 1.92, wide: 0.3, turn: Math.PI / 2 }, 0.07, {
      lie: 0.06 + k * 0.125,
      colour: shade([0.38, 0.29, 0.2], 0.8 + 0.035 * k),
    });
  rail(F, 5, 16, 1.05, 1.05);
  rail(F, 2, 5, 0.05, 1.05);

  // Walls: stone outside, thin boards inside.
  const outer = [
    straight(0.75, 0.75, 21.25, 0.75),
    straight(0.75, 0.75, 0.75, 15.25),
    straight(0.75, 15.25, 10, 15.25),
    straight(12, 15.25, 21.25, 15.25),
    straight(21.25, 0.75, 21.25, 4),
    straight(21.25, 5, 21.25, 15.25),
  ];
  const isOpen = (x: number, y: number) =>
    windows.some(([wx, wy]) => Math.abs(x - wx) < 0.56 && Math.abs(y - wy) < 0.56);
  walls(F, outer, {
    thick: 0.5,
    high: 1.15,
    moss: 0.1,
    colour: shade(STONE, 0.85),
    block: 0.7,
    stands: (x, y) => (isOpen(x, y) ? 0.38 : 1),
  });
  for (const [x, y] of windows) pane(F, x, y);
  for (const [ax, ay, bx, by] of [
    [16, 1, 16, 5],
    [16, 6, 16, 7],
    [16, 7, 21, 7],
  ] as const) {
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
  block(F, { x: 11, y: 15.6, long: 2, wide: 0.7 }, 0.1, { lie: 0 });
  block(F, { x: 21.6, y: 4.5, long: 0.7, wide: 1 }, 0.1, { lie: 0 });

  hearth(F);
  feast(F);
  rug(F);
  bar(F);
  kitchen(F);

  for (const [x, y] of [
    [3.5, 13.5],
    [7.5, 13.5],
    [18.5, 14.2],
  ] as const)
    round(F, x, y);
  for (const [x, y] of [
    [7.5, 2],
    [11.5, 2],
  ] as const) {
    table(F, { x, y, long: 1.4, wide: 0.9 }, OAK, 1.55);
    candle(F, x + 0.2, y, 1.55, 1.8);
    mug(F, x - 0.3, y + 0.1, 1.55);
    for (const side of [-1, 1]) stool(F, x + side * 0.95, y + 0.1, 0.19, OAK, 1.05);
  }
  overturned(F, { x: 13.0, y: 5.0, turn: 0.12 });
  fiddler(F);
  straw(
    F,
    900,
    [1, 3, 21, 15],
    (x, y, z) => (z < 0.1 ? ramp(0.05, 0.35, grain(x * 0.6 + 80, y * 0.6)) : 0),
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
  for (const [u, v] of [
    [-0.5, 0.6],
    [0.3, 0.75],
    [0.8, 0.5],
  ] as const)
    cask(F, { ...beside(at, u, v), turn: u * 4 }, 0.15, 0.06, 0, shade(OAK, 1.3));
}

/** The low stage where somebody left a fiddle. */
function fiddler(F: Field): void {
  boarding(F, { x: 2.5, y: 5, long: 3, wide: 1.96 }, 6, 0.3, { lie: 0, colour: [0.33, 0.225, 0.14] });
  stool(F, 2, 5.1, 0.2, OAK, 0.3);
  const at = { x: 2.95, y: 4.85, turn: 0.6 };
  for (const [u, r] of [
    [-0.1, 0.14],
    [0.1, 0.115],
  ] as const) {
    const p = beside(at, u, 0);
    vessel(F, p.x, p.y, 0.3, [
      [r, 0.09, [0.36, 0.16, 0.06]],
      [r * 0.3, 0.07, [0.05, 0.03, 0.02]],
    ]);
  }
  board(F, { ...beside(at, 0.33, 0), long: 0.36, wide: 0.045 }, 0.12, { lie: 0.3, colour: DARK });
}

/** The hearth juts out of the west wall; its fire lights half the room. */
function hearth(F: Field): void {
  const grey = grained(shade(STONE, 0.85));
  block(F, { x: 1.75, y: 9, long: 1.5, wide: 3.6 }, 0.1, { lie: 0, paint: grained(shade(STONE, 0.7)) });
  for (const y of [7.45, 10.55]) block(F, { x: 1.55, y, long: 1.1, wide: 0.5 }, 1.3, { lie: 0, paint: grey });
  block(F, { x: 0.95, y: 9, long: 0.5, wide: 3.2 }, 1.4, { lie: 0, paint: grey });
  stain(
    F,
    [0.7, 7.4, 2.9, 10.6],
    [0.03, 0.026, 0.023],
    (x, y) => 0.95 * ramp(1.25, 0.5, Math.hypot((x - 1.5) * 1.2, (y - 9) * 0.8) + 0.5 * grain(x * 3, y * 3)),
  );
  const ember = (x: number, y: number): Colour =>
    blend([0.07, 0.04, 0.03], [1.5, 0.5, 0.08], ramp(0.0, 0.3, grain(x * 9, y * 9, 3)));
  spill(F, 1.6, 9, 50, 0.09, 0.55, { colour: [0.12, 0.08, 0.06] });
  for (const [y, turn] of [
    [8.7, 0.35],
    [9.3, -0.4],
    [9.0, 1.3],
    [9.05, 0.1],
  ] as const) {
    const [dx, dy] = [Math.cos(turn) * 0.42, Math.sin(turn) * 0.5];
    rod(
      F,
      [
        [1.6 - dx, y - dy, 0.1, 0.16],
        [1.6 + dx, y + dy, 0.085, 0.2],
      ],
      (_a, _b, x, y2) => ember(x, y2),
    );
  }
  const blaze = (x: number, y: number) =>
    0.55 - 1.1 * Math.hypot((x - 1.6) * 1.2, (y - 9) * 0.85) + 1.1 * grain(x * 4, y * 4, 4);
  stain(F, [0.9, 8, 2.4, 10], [1.35, 0.42, 0.06], (x, y) => ramp(0.12, 0.42, blaze(x, y)));
  stain(F, [0.9, 8, 2.4, 10], [1.7, 1.05, 0.35], (x, y) => ramp(0.4, 0.75, blaze(x, y)));
  F.flames.push({ x: 1.9, y: 9, z: 0.9, reach: 7.5, colour: [1.15, 0.62, 0.28] });
}

/** Three long tables pushed together, laid for more guests than came. */
function feast(F: Field): void {
  for (const [k, x] of [6, 9, 12].entries()) {
    const at = { x: x + 0.02 * k, y: 8.5 + [0.03, -0.04, 0.05][k]!, turn: [0.01, -0.015, 0.02][k]! };
    table(F, { ...at, long: 2.96, wide: 1 }, OAK);
    for (const side of [-1, 1])
      if (!(k === 1 && side === 1)) bench(F, { ...beside(at, 0, side * 0.86), long: 2.5, wide: 0.34 }, shade(OAK, 0.9));
  }
  bench(F, { x: 9.3, y: 9.75, long: 2.5, wide: 0.34, turn: 0.35 }, shade(OAK, 0.9));
  const meals: readonly (Colour | undefined)[] = [BREAD, [0.27, 0.14, 0.09], [0.22, 0.22, 0.1], undefined, undefined];
  for (let k = 0; k < 24; k++) {
    const side = k % 2 ? 1 : -1;
    const [x, y] = [
      4.9 + Math.floor(k / 2) * 0.74 + (F.chance() - 0.5) * 0.22,
      8.5 + side * (0.27 + F.chance() * 0.08),
    ];
    const [eats, drinks] = [F.chance() < 0.8, F.chance() < 0.65];
    if (eats) plate(F, x, y, 0.5, meals[Math.floor(F.chance() * meals.length)]);
    if (drinks) mug(F, x + 0.19, y - side * (0.02 + F.chance() * 0.1), 0.5);
    if (F.chance() < 0.3) morsel(F, { x: x - 0.2, y: y - side * 0.1, turn: F.chance() * 3 }, 0.05, 0.5, BREAD);
  }
  for (const x of [5.6, 8.4, 11.2]) candle(F, x, 8.5, 0.5, 2);
  for (const x of [6.5, 10.1, 12.6]) jug(F, x, 8.48, 0.5);
  // A roast on its board, and a bowl of apples.
  board(F, { x: 7.4, y: 8.5, long: 0.62, wide: 0.36, turn: 0.1 }, 0.04, { lie: 0.5, colour: [0.34, 0.26, 0.17] });
  morsel(F, { x: 7.38, y: 8.5, turn: 0.3 }, 0.19, 0.53, [0.3, 0.155, 0.08]);
  vessel(F, 9.3, 8.5, 0.5, [
    [0.2, 0.1, [0.3, 0.22, 0.14]],
    [0.17, 0.04, [0.16, 0.11, 0.07]],
  ]);
  for (let k = 0; k < 8; k++)
    morsel(
      F,
      { x: 9.3 + Math.cos(k * 2.4) * 0.1, y: 8.5 + Math.sin(k * 2.4) * 0.1 },
      0.05,
      0.56,
      k % 3 ? [0.3, 0.09, 0.06] : [0.27, 0.27, 0.1],
    );
}

/** The red rug, thrown half back from the hatch that it hid. */
function rug(F: Field): void {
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
  const fold = (x: number) => 13.0 + 0.12 * noise(x, 4);
  lay(
    F,
    { x: 13.95, y: 12.5, long: 3, wide: 2.1, turn: 0.07 },
    (u, v, _, x, y) => {
      if (u < -1.0 + 0.16 * noise(v * 1.3, 6)) return NOTHING;
      const roll = ramp(-0.72, -0.9, u);
      return 0.045 + 0.02 * noise(x * 2.5, y * 2.5) + 0.13 * Math.sin(roll * Math.PI) + 0.1 * roll + 0 * fold(x);
    },
    (u, v, x, y) => weave(u, v, x, y),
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
  const edge = Math.min(1.5 - a, 1.05 - b);
  const heart = a / 0.95 + b / 0.72;
  const corner = (1.28 - a) / 0.5 + (0.83 - b) / 0.4;
  const band = (value: number, at: number, half = 0.045) => Math.abs(value - at) < half;
  const lattice = Math.abs((((u + v) * 7) % 1) - 0) < 0.16 || Math.abs(((u - v) * 7) % 1) < 0.16;
  const knot = Math.sin(u * 34) * Math.sin(v * 34) > 0.45;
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
  block(F, { x: 20.2, y: 1.75, long: 1.6, wide: 1.5 }, 0.9, { lie: 0, paint: grained([0.33, 0.22, 0.17]), worn: 0.12 });
  vessel(F, 20.2, 1.7, 0.8, [
    [0.52, 0.2, [0.3, 0.2, 0.155]],
    [0.36, 0.3, [0.33, 0.22, 0.17]],
  ]);
  block(F, { x: 20.2, y: 2.52, long: 0.6, wide: 0.14 }, 0.5, { lie: 0, paint: () => [1.4, 0.5, 0.1], worn: 0 });
  F.flames.push({ x: 20.2, y: 2.8, z: 0.6, reach: 2.6, colour: [1, 0.48, 0.16] });
}

function kitchen(F: Field): void {
  table(F, { x: 18.5, y: 2.6, long: 2, wide: 1 }, [0.36, 0.27, 0.17]);
  vessel(F, 18.0, 2.5, 0.5, [
    [0.2, 0.16, [0.3, 0.2, 0.13]],
    [0.16, 0.1, [0.5, 0.45, 0.35]],
  ]);
  vessel(F, 18.9, 2.7, 0.5, [[0.15, 0.1, [0.48, 0.3, 0.13]]]);
  barrel(F, 16.6, 1.6);
  barrel(F, 17.45, 1.5, 0.34);
  oven(F);
  for (const [x, y, turn] of [
    [20.5, 6.3, 0.3],
    [19.8, 6.5, 1.8],
    [20.2, 5.9, 1.1],
  ] as const)
    sack(F, { x, y, turn }, 0.6);
  candle(F, 18.5, 2.3, 0.5, 2.6);
}

function round(F: Field, x: number, y: number): void {
  stool(F, x, y, 0.48, OAK);
  vessel(F, x, y, 0, [[0.48, 0.5, OAK]]);
  for (const a of [0.4, 2.2, 4.3]) stool(F, x + Math.cos(a) * 0.78, y + Math.sin(a) * 0.78, 0.18);
  mug(F, x - 0.15, y + 0.1, 0.5);
  mug(F, x + 0.2, y - 0.12, 0.5);
  candle(F, x, y - 0.05, 0.5, 1.8);
}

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
