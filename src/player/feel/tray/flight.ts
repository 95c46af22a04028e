// How thrown dice move. A throw is worked out whole before it starts: the dice fly, strike and roll to a stop, and each is
// then turned back from the face that it has to show. So it lands there by itself, and no frame has more to do than to look
// up where everything is.
import { clamp, lerp } from "../../../core/geo";
import { type DieSolid, lying, type Quat, qSlerp, qTurn, type SolidFace, type Vec3 } from "../solids";

/** Seconds that every throw takes to land. */
export const FLIGHT = 0.9;
const STEPS = 108;

/** A die to throw. */
export interface Thrown {
  solid: DieSolid;
  face: SolidFace; // lands on it
  r: number; // radius, pixels
}

/** Where a die is at one moment. */
export interface Pose {
  x: number; // centre, pixels
  y: number;
  high: number; // above the table, in radii
  q: Quat;
}

/** A die that strikes an edge or another one. */
export interface Impact {
  at: number; // seconds from the start
  force: number; // speed, in heights of the window a second
}

/** The part of the window in which dice may come to rest, pixels. */
export interface Table {
  w: number;
  h: number; // of the whole window
  top: number; // what is written above the dice ends here
}

/** A throw from beginning to end. */
export interface Flight {
  paths: Pose[][]; // a list of poses for each die, one a step
  impacts: Impact[]; // in order
}

interface Body extends Thrown {
  x: number;
  y: number;
  vx: number; // pixels a second
  vy: number;
  high: number; // radii above the table
  rise: number; // radii a second
  twist: Vec3; // keeps its roll from being perfectly true
  spin: number; // radians a second
  lastHit: number; // seconds from the start
}

/** One step's turn of a die, to be taken back afterwards. */
interface Turn {
  axis: Vec3;
  angle: number;
}

const unit = ([x, y, z]: Vec3): Vec3 => {
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
};

/** A die as it leaves the hand at the bottom edge, the `i`-th of `n` side by side. */
function launch(die: Thrown, i: number, n: number, w: number, h: number, rnd: () => number): Body {
  const place = (i - (n - 1) / 2) / n;
  const speed = h * (3 + 0.8 * rnd());
  const angle = -Math.PI / 2 + place * 0.9 + (rnd() - 0.5) * 0.5;
  return {
    ...die,
    x: w / 2 + (place * w) / 2 + (rnd() - 0.5) * die.r,
    y: h - 1.2 * die.r,
    vx: Math.cos(angle) * speed,
    vy: Math.sin(angle) * speed,
    high: 1.2,
    rise: 2,
    twist: unit([rnd() - 0.5, rnd() - 0.5, rnd() - 0.5]),
    spin: 16 + 10 * rnd(),
    lastHit: 0,
  };
}

const BOWL = 13;

/** Works a throw out. `rnd` gives numbers from 0 up to 1. */
export function fly(dice: readonly Thrown[], { w, h, top }: Table, rnd: () => number): Flight {
  const bodies = dice.map((die, i) => launch(die, i, dice.length, w, h, rnd));
  const spots: { x: number; y: number; high: number }[][] = dice.map(() => []);
  const turns: Turn[][] = dice.map(() => []);
  const impacts: Impact[] = [];
  const ceiling = Math.max(56, 0.08 * h);
  const floor = h - 24;

  for (let step = 1; step <= STEPS; step += 1) {
    const at = (step / STEPS) * FLIGHT;
    // The table takes the speed out of everything on it, more and more, so that all dice lie still at the end.
    const pace = 1 - (step / STEPS) ** 3;
    const dt = (FLIGHT / STEPS) * pace;
    const hit = (body: Body, speed: number, least: number) => {
      if (speed * pace < least || at - body.lastHit < 0.07) return;
      body.lastHit = at;
      impacts.push({ at, force: (speed * pace) / h });
    };

    for (const [i, body] of bodies.entries()) {
      const { r } = body;
      body.vx = body.vx * 0.18 ** dt + (w / 2 - body.x) * BOWL * 0.5 * dt;
      body.vy = body.vy * 0.18 ** dt + ((top + floor) / 2 - body.y) * BOWL * dt;
      body.x += body.vx * dt;
      body.y += body.vy * dt;
      let struck = 0;
      if (body.x < r || body.x > w - r) {
        const inward = body.x < r ? 1 : -1;
        struck = Math.abs(body.vx);
        body.x = clamp(body.x, r, w - r);
        body.vx = inward * struck * 0.62;
      }
      if (body.y < ceiling + r || (body.y > floor - r && body.vy > 0)) {
        const down = body.y < ceiling + r ? 1 : -1;
        struck = Math.max(struck, Math.abs(body.vy));
        body.y = clamp(body.y, ceiling + r, floor - r);
        body.vy = down * Math.abs(body.vy) * 0.62;
      }
      hit(body, struck, 120);

      body.rise -= 60 * dt;
      body.high += body.rise * dt;
      if (body.high < 0) {
        body.high = 0;
        hit(body, -body.rise * r * 2, 200);
        body.rise = body.rise < -2 ? -0.42 * body.rise : 0;
      }

      const speed = Math.hypot(body.vx, body.vy);
      const along: Vec3 = [-body.vy / (speed || 1), body.vx / (speed || 1), 0];
      const axis = unit([along[0] + 0.6 * body.twist[0], along[1] + 0.6 * body.twist[1], 0.6 * body.twist[2]]);
      turns[i]!.push({ axis, angle: body.spin * Math.min(1.4, 0.25 + speed / h) * dt });
    }

    for (const [i, a] of bodies.entries()) {
      for (let j = i + 1; j < bodies.length; j += 1) {
        const b = bodies[j]!;
        const away = Math.hypot(b.x - a.x, b.y - a.y) || 0.001;
        const lap = 0.92 * (a.r + b.r) - away;
        if (lap <= 0) continue;
        const nx = (b.x - a.x) / away;
        const ny = (b.y - a.y) / away;
        a.x -= (nx * lap) / 2;
        a.y -= (ny * lap) / 2;
        b.x += (nx * lap) / 2;
        b.y += (ny * lap) / 2;
        const closing = (b.vx - a.vx) * nx + (b.vy - a.vy) * ny;
        if (closing >= 0) continue;
        a.vx += 0.85 * closing * nx;
        a.vy += 0.85 * closing * ny;
        b.vx -= 0.85 * closing * nx;
        b.vy -= 0.85 * closing * ny;
        a.twist = unit([a.twist[0] + ny, a.twist[1] - nx, a.twist[2]]);
        hit(a, -closing * 0.7, 112);
      }
    }
    for (const [i, { x, y, high }] of bodies.entries()) spots[i]!.push({ x, y, high });
  }

  const ends = bodies.map(({ x, y, r }) => ({ x, y, r }));
  spread(ends, { w, h, top });
  const paths = bodies.map((body, i) => {
    const off = { x: ends[i]!.x - body.x, y: ends[i]!.y - body.y };
    let q = lying(body.solid, body.face, (rnd() - 0.5) * 0.35);
    const path: Pose[] = [];
    for (let step = STEPS - 1; step >= 0; step -= 1) {
      const { x, y, high } = spots[i]![step]!;
      const eased = smooth((step / (STEPS - 1) - 0.3) / 0.7);
      path[step] = { x: x + off.x * eased, y: y + off.y * eased, high, q };
      const { axis, angle } = turns[i]![step]!;
      q = qTurn(q, axis, -angle);
    }
    return path;
  });
  return { paths, impacts };
}

/** Moves dice apart, and out from under what is written above them. */
export function spread(dice: { x: number; y: number; r: number }[], { w, h, top }: Table): void {
  for (let round = 0; round < 60; round += 1) {
    let isApart = true;
    for (const die of dice) {
      die.x = clamp(die.x, die.r + 4, w - die.r - 4);
      die.y = clamp(die.y, top + die.r, h - 24 - die.r);
    }
    for (const [i, a] of dice.entries()) {
      for (let j = i + 1; j < dice.length; j += 1) {
        const b = dice[j]!;
        const away = Math.hypot(b.x - a.x, b.y - a.y);
        const lap = 1.02 * (a.r + b.r) - away;
        if (lap <= 0.5) continue;
        isApart = false;
        const nx = away ? (b.x - a.x) / away : 1;
        const ny = away ? (b.y - a.y) / away : 0;
        a.x -= (nx * lap) / 2;
        a.y -= (ny * lap) / 2;
        b.x += (nx * lap) / 2;
        b.y += (ny * lap) / 2;
      }
    }
    if (isApart) return;
  }
}

/** 0 to 1, slow at both ends. */
export const smooth = (x: number): number => {
  const t = clamp(x, 0, 1);
  return t * t * (3 - 2 * t);
};

/** Where a die is, seconds from the start. */
export function poseAt(path: readonly Pose[], at: number): Pose {
  const step = clamp((at / FLIGHT) * STEPS - 1, 0, STEPS - 1);
  const a = path[Math.floor(step)]!;
  const b = path[Math.ceil(step)]!;
  const t = step % 1;
  return { x: lerp(a.x, b.x, t), y: lerp(a.y, b.y, t), high: lerp(a.high, b.high, t), q: qSlerp(a.q, b.q, t) };
}
