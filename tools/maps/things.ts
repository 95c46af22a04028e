// What people left: boards and what is made of them, cloth and rope, boats and carts.
import {
  type Box,
  type Colour,
  clamp,
  type Field,
  grain,
  hash,
  heightAt,
  lay,
  NOTHING,
  noise,
  type Place,
  put,
  ramp,
  scatter,
  shade,
} from "./field";
import { IRON, OLDWOOD, STRAW, WOOD, woodGrain } from "./ground";
import { type Knot, rod } from "./growth";

/** Where a thing stands and how far it is turned, in radians clockwise. */
export interface Stand {
  x: number;
  y: number;
  turn?: number;
}

/** A point given along a thing's length and width, on the map. */
export function beside({ x, y, turn = 0 }: Stand, u: number, v: number): { x: number; y: number; turn: number } {
  // Since y grows downwards on the map, a positive turn is clockwise: with a quarter turn, u = 1
  // leads to (x, y + 1). The turn is handed on, so the answer can be spread into a Place or used
  // as a Stand again.
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  return { x: x + u * cos - v * sin, y: y + u * sin + v * cos, turn };
}

// ---------------------------------------------------------------- wood

export interface Board {
  lie?: number; // height of its underside
  colour?: Colour;
  ragged?: number; // how far its ends are broken
}

/** One board, as high as it is thick. */
export function board(F: Field, place: Place, high: number, { lie, colour = WOOD, ragged = 0 }: Board = {}): void {
  // Without `lie` the board rests level at the height under its middle, whatever lies below its
  // ends. A `lie` of 0 counts as given.
  const base = lie ?? heightAt(F, place.x, place.y);
  // One random number for the whole board: it shifts the breaks and the grain and sets the tone,
  // so that neighbours differ.
  const id = F.chance();
  lay(
    F,
    place,
    (u, v, _, x, y) => {
      // Distance to the nearer end, less what broke off there. The two ends read different noise,
      // and with `ragged` at 0 they stay straight.
      const end = place.long / 2 - Math.abs(u) - ragged * (0.5 + 0.5 * noise(v * 24 + id * 9, u > 0 ? 3 : 7));
      const inward = Math.min(end, place.wide / 2 - Math.abs(v)) + 0.006 * noise(x * 12, y * 12);
      // The top drops by up to 0.03 in the outermost 0.025, which rounds the edge.
      return inward < 0 ? NOTHING : base + high - 0.03 * ramp(0.025, 0, inward);
    },
    (u, v) => {
      const [line, knot] = woodGrain(u + id * 50, v, id);
      // Measured from the unbroken outline, so the pale, worn edge doesn't follow the breaks of a
      // ragged end.
      const edge = ramp(0.03, 0.01, Math.min(place.long / 2 - Math.abs(u), place.wide / 2 - Math.abs(v)));
      return shade(colour, (0.82 + 0.34 * id) * (1 + line) * (1 - 0.35 * knot) * (1 + 0.12 * edge));
    },
  );
}

/** Boards side by side: a table's top, a hatch, a landing. */
export function boarding(F: Field, place: Place, count: number, high: number, how: Board = {}): void {
  // Settled once for all the boards. Left to themselves they would read the ground under their own
  // middles and come to lie at different heights.
  const lie = how.lie ?? heightAt(F, place.x, place.y);
  for (let k = 0; k < count; k++) {
    // Boards sit at the middles of equal strips: four over a width of 0.8 lie at -0.3, -0.1, 0.1
    // and 0.3, and are 0.184 wide, which leaves gaps of 0.016. Lengthwise they shift by up to half
    // of `ragged`, or 0.015 where none is given.
    const at = beside(place, (F.chance() - 0.5) * (how.ragged ?? 0.03), ((k + 0.5) / count - 0.5) * place.wide);
    board(F, { ...at, long: place.long, wide: place.wide / count - 0.016 }, high + (F.chance() - 0.5) * 0.012, {
      ...how,
      lie,
    });
  }
}

/**
 * Two dark crosspieces go under the top, 0.04 lower and 0.05 wider, so that just their ends show.
 * Heights count from 0 here and not from the ground below.
 */
export function table(F: Field, place: Place, colour = WOOD, high = 0.5): void {
  for (const u of [-0.36, 0.36])
    board(F, { ...beside(place, u * place.long, 0), long: 0.1, wide: place.wide + 0.05 }, high - 0.04, {
      colour: shade(colour, 0.7),
      lie: 0,
    });
  // About one board for 0.3 of width, but at least two: a width of 0.8 gets three.
  boarding(F, place, Math.max(2, Math.round(place.wide / 0.3)), high, { colour, lie: 0 });
}

export const bench = (F: Field, place: Place, colour = WOOD): void => boarding(F, place, 1, 0.28, { colour, lie: 0 });

/** A round post, up to the height of its top. */
export function stake(F: Field, x: number, y: number, r: number, top: number, colour = OLDWOOD): void {
  // `top` is a height on the map and not a length: the ground under the post isn't read. The sine
  // of the distance from the middle paints the rings of the cut wood.
  put(
    F,
    [x - r, y - r, x + r, y + r],
    (px, py) => (Math.hypot(px - x, py - y) > r ? NOTHING : top - 0.05 * ramp(0.6 * r, r, Math.hypot(px - x, py - y))),
    (px, py) =>
      shade(colour, 0.85 + 0.3 * Math.sin((Math.hypot(px - x, py - y) / r) * 11) + 0.4 * grain(px * 12, py * 12, 2)),
  );
}

/** A stool, or a round table: what is wide is made of several boards. */
export function stool(F: Field, x: number, y: number, r = 0.2, colour = WOOD, lie = 0, high = 0.3): void {
  // Up to a radius of 0.3 the board is 1 wide, so no joint falls within the circle and the seat is
  // one piece. A table with r = 0.6 reaches from -2 to 3 in widths of 0.24 and gets five boards.
  const [id, width] = [F.chance(), r > 0.3 ? 0.24 : 1];
  put(
    F,
    [x - r, y - r, x + r, y + r],
    (px, py) => {
      const inward = r - Math.hypot(px - x, py - y);
      return inward < 0 ? NOTHING : lie + high - 0.03 * ramp(0.03, 0, inward);
    },
    (px, py) => {
      const at = (py - y) / width + 0.5;
      const joint = ramp(0.012, 0.004, Math.abs(at - Math.round(at)) * width);
      const tone = 0.85 + 0.25 * hash(Math.floor(at) + 9, Math.floor(id * 99));
      return shade(colour, tone * (1 + woodGrain(px + id * 30, py - y, id)[0]) * (1 - 0.6 * joint));
    },
  );
}

/** A barrel that stands, with its head of boards between hoops. */
export function barrel(
  F: Field,
  x: number,
  y: number,
  r = 0.37,
  { lie = heightAt(F, x, y), high = 0.85, colour = WOOD, open = false as false | Colour } = {},
): void {
  const [turn, id] = [F.chance() * 3, F.chance()];
  put(
    F,
    [x - r, y - r, x + r, y + r],
    (px, py) => {
      const d = Math.hypot(px - x, py - y) / r;
      if (d > 1) return NOTHING;
      // From outside in: the hoop, which slopes from 0.05 to 0.12 below the top, the ends of the
      // staves at full height, and the head, sunk by 0.06 or, in an open barrel, the contents at
      // 0.16.
      return lie + high - (d > 0.86 ? 0.05 + 0.5 * (d - 0.86) : d < 0.74 ? (open ? 0.16 : 0.06) : 0);
    },
    (px, py) => {
      const d = Math.hypot(px - x, py - y) / r;
      const v = (py - y) * Math.cos(turn) - (px - x) * Math.sin(turn);
      const u = (px - x) * Math.cos(turn) + (py - y) * Math.sin(turn);
      if (d > 0.87) return shade(IRON, 1.3 + grain(px * 12, py * 12, 2));
      // This reaches 0 eighteen times around the rim, and those are the dark joints between the
      // staves.
      const stave = Math.abs(Math.sin(Math.atan2(py - y, px - x) * 9));
      if (d > 0.74) return shade(colour, 1.15 * (0.75 + 0.3 * ramp(0, 0.3, stave)));
      if (open) return shade(open, 1 + 0.5 * grain(px * 9, py * 9, 2));
      // Head boards are 0.36 r wide, with joints at whole multiples. The rounding after the added
      // 0.5 below changes at the same multiples, so the tone switches exactly at a joint.
      const joint = ramp(0.07, 0, Math.abs(v / (r * 0.36) - Math.round(v / (r * 0.36))));
      return shade(
        colour,
        (0.82 + 0.25 * hash(Math.round(v / (r * 0.36) + 0.5), Math.floor(id * 99))) *
          (1 + woodGrain(u, v, id)[0]) *
          (1 - 0.5 * joint),
      );
    },
  );
}

/** A barrel on its side. */
export function cask(F: Field, at: Stand, long = 0.95, r = 0.36, lie = 0, colour = WOOD): void {
  const id = F.chance();
  lay(
    F,
    { ...at, long, wide: r * 2 },
    (u, v) => {
      // The belly narrows by 22 percent towards the ends: from 0.36 in the middle to about 0.28.
      const here = r * (1 - 0.22 * (u / (long / 2)) ** 2);
      const hoop = hoops(u, long) ? 0.015 : 0;
      // The axis lies 0.8 r above `lie`, so the middle's highest line is at 1.8 r. The test
      // against `here` comes first and keeps the root from a negative number.
      return Math.abs(v) > here || Math.abs(u) > long / 2
        ? NOTHING
        : lie + 0.8 * r + Math.sqrt(here * here - v * v) + hoop;
    },
    (u, v) => {
      if (hoops(u, long)) return shade(IRON, 1.4);
      // Staves are counted by the angle around the cask, so they look narrower towards its sides,
      // as round things do from above. The clamp keeps the arcsine within its range.
      const stave = Math.asin(clamp(v / r, -1, 1)) * 4.2;
      const joint = ramp(0.09, 0, Math.abs(stave - Math.round(stave)));
      return shade(
        colour,
        (0.85 + 0.25 * hash(Math.round(stave + 0.5), Math.floor(id * 99))) *
          (1 + woodGrain(u, v, id)[0]) *
          (1 - 0.5 * joint),
      );
    },
  );
}
/**
 * Four bands at 0.2 and 0.43 of the length on either side of the middle, 0.056 wide. Height and
 * colour both ask here, so the iron lies where the bulge is.
 */
const hoops = (u: number, long: number) => [0.2, 0.43].some((at) => Math.abs(Math.abs(u) - at * long) < 0.028);

export function crate(F: Field, at: Stand, size = 0.8, high = 0.65, lie?: number, colour = OLDWOOD): void {
  // Read before anything is laid: afterwards the height at this spot could be that of the crate's
  // own lid.
  const base = lie ?? heightAt(F, at.x, at.y);
  boarding(F, { ...at, long: size, wide: size }, 4, high, { lie: base, colour });
  for (const side of [-1, 1]) {
    board(F, { ...beside(at, 0, side * (size / 2 - 0.06)), long: size + 0.03, wide: 0.11 }, high + 0.04, {
      lie: base,
      colour,
    });
    // The other two battens are turned by a quarter and shorter by two widths of 0.11, so that
    // they fit between the first pair. All four stand 0.04 above the lid.
    board(
      F,
      {
        ...beside({ ...at, turn: (at.turn ?? 0) + Math.PI / 2 }, 0, side * (size / 2 - 0.06)),
        long: size - 0.22,
        wide: 0.11,
      },
      high + 0.04,
      { lie: base, colour },
    );
  }
}

/** A door that stands open: `x` and `y` are its hinge, and `turn` the way it points. */
export function door(F: Field, { x, y, turn = 0 }: Stand, lie = heightAt(F, x, y), long = 0.92, colour = WOOD): void {
  // A board is placed by its middle, so the door moves half its length away from the hinge.
  const middle = beside({ x, y, turn }, long / 2, 0);
  board(F, { ...middle, long, wide: 0.13 }, 1.05, { lie, colour });
  // The iron bands are wider and a little higher than the door, or it would hide them.
  for (const u of [-0.3, 0.3])
    board(F, { ...beside(middle, u * long, 0), long: 0.07, wide: 0.17 }, 1.07, { lie, colour: shade(IRON, 1.3) });
}

// ---------------------------------------------------------------- cloth and rope

/** A full sack that lies on its side, tied at one end. */
export function sack(F: Field, at: Stand, size = 0.62, lie?: number, colour: Colour = [0.4, 0.34, 0.24]): void {
  const base = lie ?? heightAt(F, at.x, at.y);
  const [id, half] = [F.chance() * 30, size / 2];
  lay(
    F,
    { ...at, long: size * 1.3, wide: size * 0.8 },
    (u, v) => {
      const neck = u > half * 0.78;
      // 1 in the middle and 0 at the outline; the high powers make a plump shape with blunt
      // corners. Below 0 no root is taken.
      const body = 1 - Math.abs(u / half) ** 3.2 - Math.abs(v / (size * 0.36)) ** 2.6;
      // The cloth beyond the tie flares out until 1.25 times the half length, which still fits the
      // 1.3 for which the patch is laid out.
      const ear = neck && u < half * 1.25 && Math.abs(v) < 0.05 + (u - half * 0.78) * 0.55 ? 0.12 : NOTHING;
      const creases = 0.03 * noise(u * 7 + id, v * 9) + 0.03 * Math.sin(v * 60) * ramp(0.3 * half, half, u);
      // This needs NOTHING to be lower than any height, and to remain nothing when `base` is
      // added.
      return body > 0 ? base + Math.max(ear, size * 0.46 * Math.sqrt(body) + creases) : base + ear;
    },
    (u, v, x, y) => {
      const tie = Math.abs(u - half * 0.9) < 0.022;
      const weave = 0.1 * Math.sin(u * 190) * Math.sin(v * 190);
      return shade(colour, tie ? 0.45 : 0.95 + weave + 0.4 * grain(x * 6, y * 6, 3));
    },
  );
}

export const ROPE: Colour = [0.4, 0.32, 0.2];

/** Twisted rope along a way. */
export const rope = (F: Field, knots: readonly Knot[], colour = ROPE): void =>
  rod(F, knots, (along, across) => shade(colour, 0.72 + 0.45 * ramp(-0.4, 0.4, Math.sin(along * 60 + across * 2))), 0);

// ---------------------------------------------------------------- carts and lamps

/** A wheel that stands, seen from above: a narrow board that is highest in its middle. */
function wheel(F: Field, at: Stand, r: number, lie: number): void {
  // From above a wheel is a strip, so its height follows the upper half of the circle: r at both
  // ends and 2 r in the middle, which is 1.04 for a cart's wheel of 0.52.
  lay(
    F,
    { ...at, long: r * 2, wide: 0.13 },
    (u, v) => (Math.abs(u) > r || Math.abs(v) > 0.065 ? NOTHING : lie + r + Math.sqrt(r * r - u * u)),
    (u, v) => (Math.abs(v) > 0.04 ? shade(IRON, 1.7) : shade(OLDWOOD, 0.8 + 0.3 * noise(u * 9, v * 40))),
  );
  // The hub is wider than the wheel, so it shows on both sides of it.
  board(F, { ...at, long: 0.14, wide: 0.24 }, r + 0.12, { lie, colour: shade(WOOD, 0.8) });
}

/** A wheel that came off and leans on what lies beneath it, with its spokes. */
export function fallenWheel(F: Field, x: number, y: number, r = 0.48, lie = heightAt(F, x, y)): void {
  const turn = F.chance() * 3;
  const isWood = (px: number, py: number) => {
    const away = Math.hypot(px - x, py - y) / r;
    // Zero along eight directions, which makes eight spokes. Multiplying by the distance from the
    // hub keeps them about equally wide all the way instead of spreading like wedges.
    const spoke = Math.abs(Math.sin((Math.atan2(py - y, px - x) + turn) * 4)) * away * r;
    return away < 1 && (away > 0.8 || away < 0.24 || spoke < 0.13);
  };
  // Between the spokes nothing is put, so what lies beneath shows through. The wheel rises towards
  // greater x whatever `turn` is, for that turns just the spokes.
  put(
    F,
    [x - r, y - r, x + r, y + r],
    (px, py) =>
      isWood(px, py) ? lie + 0.3 + 0.32 * (px - x) + (Math.hypot(px - x, py - y) < r * 0.24 ? 0.09 : 0) : NOTHING,
    (px, py) =>
      Math.hypot(px - x, py - y) > r * 0.93 ? shade(IRON, 1.9) : shade(WOOD, 1.05 + 0.4 * grain(px * 12, py * 12, 2)),
  );
}

/** A cart of two wheels; its shafts point along `turn`. Answers the height of its floor. `lost` is the side, -1 or 1, without a wheel. */
export function cart(
  F: Field,
  at: Stand,
  { long = 2.3, wide = 1.25, lie = heightAt(F, at.x, at.y), colour = OLDWOOD, lost = 0 } = {},
): number {
  // The boards of the floor lie 0.06 lower and are 0.06 thick, so their tops come out at about
  // this height. The sides stand on it, and it is what the caller gets to load the cart.
  const floor = lie + 0.5;
  // The shafts start below the middle of the floor and run 1.5 past its front, coming closer
  // together and down almost to the ground.
  for (const v of [-0.42, 0.42])
    rod(
      F,
      [
        [...xy(beside(at, 0, v * wide)), 0.06, floor - 0.12],
        [...xy(beside(at, long / 2 + 1.5, v * wide * 0.8)), 0.045, lie + 0.05],
      ] as Knot[],
      (along, across) => shade(colour, 0.8 + 0.4 * noise(along * 3, across * 6)),
    );
  boarding(F, { ...at, long, wide }, 5, 0.06, { lie: floor - 0.06, colour });
  // With the default of 0 `lost` matches neither side, and both wheels are drawn. The side boards
  // are there in any case.
  for (const side of [-1, 1]) {
    if (side !== lost) wheel(F, beside(at, -0.1, side * (wide / 2 + 0.14)), 0.52, lie);
    board(F, { ...beside(at, 0, side * (wide / 2)), long: long + 0.06, wide: 0.08 }, 0.3, { lie: floor, colour });
  }
  // Turned by a quarter, a width of -long / 2 leads forwards: this board closes the end where the
  // shafts are, and the back stays open.
  board(F, { ...beside({ ...at, turn: (at.turn ?? 0) + Math.PI / 2 }, 0, -long / 2), long: wide, wide: 0.08 }, 0.26, {
    lie: floor,
    colour,
  });
  return floor;
}
const xy = (p: { x: number; y: number }): [number, number] => [p.x, p.y];

/** A lamp on a low post: told by its arm and its light. */
export function lamp(F: Field, { x, y, turn = 0 }: Stand, lie = heightAt(F, x, y), isLit = true): void {
  stake(F, x, y, 0.08, lie + 0.62, shade(OLDWOOD, 0.75));
  board(F, { ...beside({ x, y, turn }, 0.22, 0), long: 0.62, wide: 0.08 }, 0.08, {
    lie: lie + 0.45,
    colour: shade(OLDWOOD, 0.85),
  });
  // The lantern hangs near the arm's tip, which reaches 0.53 from the post.
  const at = beside({ x, y, turn }, 0.48, 0);
  lay(
    F,
    { ...at, long: 0.3, wide: 0.3 },
    (u, v) =>
      Math.hypot(u, v) > 0.14 ? NOTHING : lie + 0.66 - Math.hypot(u, v) * (Math.hypot(u, v) < 0.075 ? 0.5 : 1),
    (u, v) => {
      // A cap of iron, and around it the panes between their bars.
      const away = Math.hypot(u, v);
      // Panes fill a ring from 0.074 to 0.122, broken by six bars where the sine comes near 0.
      const isPane = Math.abs(away - 0.098) < 0.024 && Math.abs(Math.sin(Math.atan2(v, u) * 3)) * away > 0.035;
      if (!isPane) return shade(IRON, away < 0.025 ? 2.4 : 1.3);
      return isLit ? shade([1.3, 0.72, 0.24], 1.7 - 7 * away) : [0.3, 0.3, 0.25];
    },
  );
  // The light itself burns higher than the lantern's body. An unlit lamp keeps its shape, gets
  // dull panes and adds no flame.
  const light = { z: lie + 1.5, reach: 3, colour: [0.66, 0.43, 0.2], free: 0.75, halo: 0.34 } as const;
  if (isLit) F.flames.push({ x: at.x, y: at.y, ...light });
}

/** A rowing boat; its bow points along `turn`. */
export function boat(F: Field, at: Stand, lie: number, long = 3, wide = 1.25, colour = OLDWOOD): void {
  const half = (u: number) => {
    const t = (2 * u) / long;
    // The bow narrows to a point, while the stern keeps 0.55 of the width: 0.34 to either side for
    // a boat 1.25 wide. The stern's branch takes the absolute value, because a negative number to
    // a broken power would give NaN.
    return (wide / 2) * (t > 0 ? 1 - t ** 2.6 : 1 - 0.45 * Math.abs(t) ** 3);
  };
  lay(
    F,
    { ...at, long, wide },
    (u, v) => {
      // The stern needs its own limit, as the boat is cut off flat there; at the bow the half
      // width runs out by itself.
      const inward = Math.min(half(u) - Math.abs(v), u + long / 2);
      if (inward < 0) return NOTHING;
      // The outer 0.09 is the rim, which rises from 0.42 amidships to 0.52 at bow and stern.
      // Inside it lies the low floor.
      return lie + (inward < 0.09 ? 0.42 + 0.1 * Math.abs((2 * u) / long) ** 3 : 0.1 - 0.04 * ramp(0.5, 0, inward));
    },
    (u, v) => {
      const inward = Math.min(half(u) - Math.abs(v), u + long / 2);
      if (inward < 0.09) return shade(colour, 1.05 + woodGrain(u, 0, 0.3)[0]);
      const joint = ramp(0.1, 0, Math.abs(v * 6 - Math.round(v * 6)));
      return shade(colour, (0.72 + woodGrain(u, v, 0.7)[0]) * (1 - 0.5 * joint));
    },
  );
  for (const u of [-0.3, 0.02, 0.28]) {
    // A thwart's length comes from the hull's width at its place, so it stays within the boat: its
    // ends reach 0.04 into the rim on both sides.
    const thwart = {
      ...beside(at, u * long, 0),
      turn: (at.turn ?? 0) + Math.PI / 2,
      long: 2 * half(u * long) - 0.1,
      wide: 0.24,
    };
    board(F, thwart, 0.05, { lie: lie + 0.28, colour });
  }
  for (const side of [-0.16, 0.2]) {
    const [a, b] = [beside(at, -0.4 * long, side), beside(at, 0.26 * long, side * 0.4)];
    // An oar: the blade is the first sixth, which tapers from 0.06 to 0.03. At 0.34 it rests just
    // above the thwarts, whose tops are at 0.33.
    rod(
      F,
      [
        [a.x, a.y, 0.06, lie + 0.34],
        [(a.x * 5 + b.x) / 6, (a.y * 5 + b.y) / 6, 0.03, lie + 0.34],
        [b.x, b.y, 0.028, lie + 0.34],
      ],
      () => shade(colour, 1.2),
    );
  }
}

/** Loose straw on whatever lies there. */
export function straw(
  F: Field,
  count: number,
  box: Box,
  where: (x: number, y: number, z: number) => number,
  colour = STRAW,
): void {
  scatter(F, count, box, (x, y, chance) => {
    // Read for every straw anew, so one that falls on another lies on top of it. `where` answers
    // the chance that a straw stays.
    const z = heightAt(F, x, y);
    if (chance() > where(x, y, z)) return;
    const [turn, long, tone] = [chance() * 3.2, 0.1 + chance() * 0.14, 0.7 + chance() * 0.6];
    lay(
      F,
      { x, y, long, wide: 0.02, turn },
      (u, v) => (Math.abs(u) > long / 2 || Math.abs(v) > 0.009 ? NOTHING : z + 0.02),
      () => shade(colour, tone),
    );
  });
}
