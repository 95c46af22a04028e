// What stands on tables: what a potter turned, what a cook made, and candles.
import { type Colour, type Field, grain, lay, NOTHING, noise, put, shade } from "./field";
import { WOOD } from "./ground";
import type { Stand } from "./things";

/** Something turned on a wheel: `rings` give its radius, height and colour, from the outside in. */
export function vessel(
  F: Field,
  x: number,
  y: number,
  lie: number,
  rings: readonly (readonly [r: number, high: number, colour: Colour])[],
): void {
  const r = rings[0]![0];
  const at = (px: number, py: number) => rings.findLast(([ring]) => Math.hypot(px - x, py - y) <= ring);
  put(
    F,
    [x - r, y - r, x + r, y + r],
    (px, py) => (at(px, py) ? lie + at(px, py)![1] : NOTHING),
    (px, py) => shade(at(px, py)![2], 0.95 + 0.5 * grain(px * 14, py * 14, 3)),
  );
}

/** Something to eat: a lump that no potter made. */
export function morsel(F: Field, at: Stand, r: number, lie: number, colour: Colour): void {
  const id = F.chance() * 50;
  lay(
    F,
    { ...at, long: r * 2.4, wide: r * 2 },
    (u, v) => {
      const lump = 1 - Math.hypot(u / 1.2, v) / r - 0.3 * Math.abs(noise((u / r) * 1.4 + id, (v / r) * 1.4));
      return lump < 0 ? NOTHING : lie + r * 0.9 * Math.sqrt(lump);
    },
    (u, v, x, y) => shade(colour, 1.15 - 0.5 * (Math.hypot(u, v) / r) + 0.6 * grain(x * 18, y * 18, 2)),
  );
}

const CLAY: Colour = [0.42, 0.3, 0.2];
const PEWTER: Colour = [0.34, 0.35, 0.35];
export const BREAD: Colour = [0.4, 0.265, 0.14];

export function plate(F: Field, x: number, y: number, lie: number, food?: Colour): void {
  vessel(F, x, y, lie, [
    [0.135, 0.03, shade(PEWTER, 0.8)],
    [0.115, 0.025, PEWTER],
    [0.09, 0.012, shade(PEWTER, 0.7)],
  ]);
  if (food) morsel(F, { x: x + 0.01, y, turn: F.chance() * 3 }, 0.065, lie + 0.01, food);
}
export const mug = (F: Field, x: number, y: number, lie: number): void =>
  vessel(F, x, y, lie, [
    [0.065, 0.15, shade(WOOD, 1.3)],
    [0.045, 0.12, [0.5, 0.38, 0.2]],
  ]);
export const jug = (F: Field, x: number, y: number, lie: number): void =>
  vessel(F, x, y, lie, [
    [0.11, 0.14, CLAY],
    [0.07, 0.22, shade(CLAY, 1.15)],
    [0.045, 0.16, [0.08, 0.05, 0.04]],
  ]);

/** A candle in the wax that ran from it. Its flame lights what is near; with no reach it is one of a group that another one lights. */
export function candle(F: Field, x: number, y: number, lie: number, reach = 1.6): void {
  vessel(F, x, y, lie, [
    [0.085, 0.015, [0.36, 0.33, 0.27]],
    [0.052, 0.2, [0.47, 0.43, 0.35]],
    [0.034, 0.18, [0.4, 0.3, 0.17]],
  ]);
  // The flame leans in the draught.
  lay(
    F,
    { x: x + 0.012, y: y - 0.012, long: 0.09, wide: 0.05, turn: -0.7 },
    (u, v) => (Math.hypot(u / 1.8, v) > 0.022 ? NOTHING : lie + 0.26),
    (u) => [1.9, 1.35 - 9 * Math.max(0, u), 0.5],
  );
  const light = { z: lie + 0.5, colour: [0.62, 0.42, 0.22], halo: reach ? 0.24 : 0.13 } as const;
  F.flames.push({ x, y, reach, ...light });
}
