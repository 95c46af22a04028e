// How the effects of one window move and pass. Nothing here is sent or kept.
import type { Fx, FxStyle } from "../../core/board/types";
import { mulberry } from "../../core/chance";
import { clamp, TAU } from "../../core/geo";

const BURST_MS = 1500;
const SCORCH_MS = 10_000;
const FADE_MS = 650;

/** A spark, a glint or a puff. */
export interface Particle {
  a: number; // angle, radians
  d: number; // distance from the middle, as a share of the radius
  sp: number; // speed
  ph: number; // phase, radians
  r: number; // size, 0.5 to 1.5
}

/** A bolt of lightning, from the middle outward. */
export interface Bolt {
  a: number; // direction, radians
  pts: readonly { f: number; o: number }[]; // how far out, and how far aside, as shares of the radius
}

/** One effect as a window plays it. */
export interface FxRuntime {
  fx: Fx; // the board's current record
  born: number; // ms, on the clock of the frames
  seed: number; // sets its time apart from its neighbours', radians
  fade0: number; // when it left the board, ms; 0 while it is there
  scorch: boolean; // the burst is over, this is its burnt ground
  parts: readonly Particle[];
  bolts: readonly Bolt[]; // of lightning only
}

const PARTICLES: Readonly<Partial<Record<FxStyle, number>>> = { fire: 9, ice: 6, fog: 6, radiant: 6, fey: 4 };

/** An effect that begins now. */
export function makeRuntime(fx: Fx): FxRuntime {
  const random = mulberry(Math.floor(Math.random() * 1e9));
  const times = <Made>(count: number, make: (i: number) => Made) => Array.from({ length: count }, (_, i) => make(i));
  const seed = random() * TAU;
  const parts = times(PARTICLES[fx.style] ?? 0, () => ({
    a: random() * TAU,
    d: 0.15 + random() * 0.72,
    sp: 0.05 + random() * 0.14,
    ph: random() * TAU,
    r: 0.5 + random(),
  }));
  const bolts = times(fx.style === "lightning" ? 3 : 0, () => {
    const pts = times(7, (j) => ({ f: j / 6, o: (random() - 0.5) * 0.35 }));
    return { pts, a: random() * TAU };
  });
  return { fx, born: performance.now(), seed, fade0: 0, scorch: false, parts, bolts };
}

/** How a burst looks at a moment. */
export interface Envelope {
  scale: number; // of its full size
  alpha: number; // opacity
  bloom: number; // strength of its flash
}

/** What a burst looks like `age` ms after it began. */
export function burstEnvelope(age: number): Envelope {
  const p = Math.min(1, age / BURST_MS);
  const grown = 1 - (1 - Math.min(1, 1.4 * p)) ** 3;
  const alpha = p < 0.12 ? p / 0.12 : 1 - Math.max(0, p - 0.55) / 0.45;
  return { scale: 0.15 + 0.85 * grown, alpha: Math.max(0, alpha), bloom: Math.max(0, 1 - p / 0.5) };
}

/** What is left of an effect's opacity since it left the board, or since it burnt the ground. */
export function remaining(rt: FxRuntime, now: number): number {
  const faded = rt.fade0 ? clamp(1 - (now - rt.fade0) / FADE_MS, 0, 1) : 1;
  return rt.scorch ? faded * clamp(1 - (now - rt.born) / SCORCH_MS, 0, 1) : faded;
}

/** The effects of one window. */
export interface Stage {
  zones: Map<string, FxRuntime>; // by id, in the order in which they appeared
  passing: FxRuntime[]; // bursts, burnt ground, and zones that fade out
}

/** Moves a window's effects on to the board as it is now. */
export function tick(stage: Stage, areas: readonly Fx[], now: number): void {
  const seen = new Set<string>();
  for (const fx of areas) {
    seen.add(fx.id);
    const known = stage.zones.get(fx.id);
    if (known) known.fx = fx;
    else stage.zones.set(fx.id, makeRuntime(fx));
  }
  for (const [id, rt] of stage.zones) {
    if (seen.has(id)) continue;
    stage.zones.delete(id);
    rt.fade0 = now;
    stage.passing.push(rt);
  }
  stage.passing = stage.passing.filter((rt) => {
    if (rt.fade0) return now - rt.fade0 <= FADE_MS;
    if (rt.scorch) return now - rt.born <= SCORCH_MS;
    if (now - rt.born <= BURST_MS) return true;
    rt.scorch = rt.fx.scorch;
    rt.born = now;
    return rt.scorch;
  });
}
