// What drifts and flickers in a scene. Places are shares of the area's width and height, radii of its shorter side.
import { rnd } from "../../core/chance";
import { TAU } from "../../core/geo";

/** Light that falls through leaves. */
export interface Blob {
  x0: number; // where it rests
  y0: number;
  ax: number; // how far it sways
  ay: number;
  w1: number; // how fast, in radians a second
  w2: number;
  p1: number; // where it is in its sway, in radians
  p2: number;
  r: number; // radius
  a: number; // strength, 0 to 1
  isSecond: boolean; // takes the second hue
}

/** A firefly. */
export interface Mote {
  x: number;
  y: number;
  vx: number; // shares a second
  vy: number; // mostly upward
  r: number; // radius in the surface's units
  tw: number; // where it is in its twinkling, in radians
  tws: number; // how fast it twinkles
}

/** A glow that stays where it is. */
export interface Spot {
  x: number;
  y: number;
  phase: number; // where its flicker starts, in radians
  r: number; // radius
}

export const makeBlobs = (): Blob[] =>
  Array.from({ length: 7 }, (_, i) => ({
    x0: rnd(0.12, 0.88),
    y0: rnd(0.12, 0.88),
    ax: rnd(0.08, 0.22),
    ay: rnd(0.06, 0.18),
    w1: rnd(0.025, 0.06),
    w2: rnd(0.02, 0.055),
    p1: rnd(0, TAU),
    p2: rnd(0, TAU),
    r: rnd(0.34, 0.58),
    a: rnd(0.55, 1),
    isSecond: i % 2 === 1,
  }));

export const makeMotes = (): Mote[] =>
  Array.from({ length: 34 }, () => ({
    x: rnd(0, 1),
    y: rnd(0, 1),
    vx: rnd(-0.012, 0.012),
    vy: rnd(-0.01, 0.006),
    r: rnd(1.1, 2.6),
    tw: rnd(0, TAU),
    tws: rnd(0.4, 1.4),
  }));

/** Where tension beats. */
export const makePulses = (): Spot[] => [
  { x: 0.32, y: 0.56, phase: 0, r: 0.42 },
  { x: 0.66, y: 0.38, phase: 2.1, r: 0.48 },
  { x: 0.5, y: 0.72, phase: 4.2, r: 0.4 },
];

/** The lamps of the scene after the shock. */
export const LAMPS: readonly Spot[] = [
  { x: 0.24, y: 0.3, phase: 0, r: 0.3 },
  { x: 0.74, y: 0.26, phase: 1.7, r: 0.26 },
  { x: 0.3, y: 0.74, phase: 3.1, r: 0.28 },
  { x: 0.72, y: 0.7, phase: 4.6, r: 0.32 },
];
