// How thrown dice move. A throw is worked out whole before it starts: the dice fly, strike and roll to a stop, and each is
// then turned back from the face that it has to show. So it lands there by itself, and a frame only looks up where all are.
// Lengths are in pixels, times in seconds.
import { clamp, lerp } from "../../core/geo";
import { type DieSolid, lying, type Quat, qRot, qSlerp, qTurn, randQ, type SolidFace, type Vec3 } from "../solids";

/** How long every throw takes to land. */
export const FLIGHT = 0.9;
const STEPS = 60;

/** A die to throw. */
export interface Thrown {
  solid: DieSolid;
  face: SolidFace; // lands on it
  r: number; // radius
}

/** Where a die is at one moment. */
export interface Pose {
  x: number; // centre
  y: number;
  high: number; // above the table, in radii
  q: Quat;
}

/** A die that strikes the table, an edge or another die. */
export interface Impact {
  at: number; // from the start
  force: number; // speed, in heights of the window a second
}

/** The window, and where dice may come to rest in it. */
export interface Table {
  w: number;
  h: number;
  top: number; // what is written above the dice ends here
}

/** A throw from beginning to end. */
export interface Flight {
  paths: Pose[][]; // a list of poses for each die, one a step
  impacts: Impact[]; // in order
}

/** Where a die lies. */
interface Spot {
  x: number;
  y: number;
  r: number;
}

interface Body extends Thrown, Spot {
  vx: number;
  vy: number;
  high: number; // above the table, in radii
  rise: number; // radii a second
  twist: Vec3; // what keeps its roll from being true
  spin: number; // radians a second at full speed
  axis: Vec3; // of its turn in this step
  turn: number; // radians
  lastHit: number;
}

/** What is left of a die's speed after a second on the table, and after an edge. */
const GLIDE = 0.18;
const BOUNCE = 0.62;
/** The tray is a shallow bowl, so that dice come to rest in the middle and not where they struck. */
const BOWL = 13;
const GRAVITY = 60; // radii a second, each second
/** Dice keep this far from the lower edge. */
const FOOT = 24;

function unit(x: number, y: number, z: number): Vec3 {
  const length = Math.sqrt(x * x + y * y + z * z) || 1;
  return [x / length, y / length, z / length];
}

/** A die as it leaves the hand, the `i`-th of `n` side by side at the lower edge. */
function launch(die: Thrown, i: number, n: number, { w, h }: Table, rnd: () => number): Body {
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
    twist: qRot(randQ(rnd), [0, 0, 1]),
    spin: 16 + 10 * rnd(),
    axis: [1, 0, 0],
    turn: 0,
    lastHit: 0,
  };
}

/** Moves a die for a moment. Answers the speed at which it struck an edge, and at which it struck the table; else 0. */
function glide(body: Body, dt: number, { w, h, top }: Table): [edge: number, table: number] {
  const { r } = body;
  const ceiling = Math.max(56, 0.08 * h) + r;
  const floor = h - FOOT - r;
  body.vx = body.vx * GLIDE ** dt + (w / 2 - body.x) * 0.5 * BOWL * dt;
  body.vy = body.vy * GLIDE ** dt + ((top + h - FOOT) / 2 - body.y) * BOWL * dt;
  body.x += body.vx * dt;
  body.y += body.vy * dt;

  let edge = 0;
  if (body.x < r || body.x > w - r) {
    edge = Math.abs(body.vx);
    body.vx = (body.x < r ? 1 : -1) * edge * BOUNCE;
    body.x = clamp(body.x, r, w - r);
  }
  if (body.y < ceiling || (body.y > floor && body.vy > 0)) {
    const speed = Math.abs(body.vy);
    edge = Math.max(edge, speed);
    body.vy = (body.y < ceiling ? 1 : -1) * speed * BOUNCE;
    body.y = clamp(body.y, ceiling, floor);
  }

  body.rise -= GRAVITY * dt;
  body.high += body.rise * dt;
  if (body.high > 0) return [edge, 0];
  const table = -body.rise * r;
  body.high = 0;
  body.rise = body.rise < -2 ? -0.42 * body.rise : 0;
  return [edge, table];
}

/** Notes how a die turns in this moment: it rolls the way it goes, more or less. */
function roll(body: Body, dt: number, h: number): void {
  const speed = Math.hypot(body.vx, body.vy) || 1;
  const [x, y, z] = body.twist;
  body.axis = unit(0.6 * x - body.vy / speed, 0.6 * y + body.vx / speed, 0.6 * z);
  body.turn = body.spin * Math.min(1.4, 0.25 + speed / h) * dt;
}

function forPairs<Die>(dice: readonly Die[], meet: (a: Die, b: Die) => void): void {
  for (let i = 0; i < dice.length; i += 1) {
    for (let j = i + 1; j < dice.length; j += 1) meet(dice[i]!, dice[j]!);
  }
}

/** Whether two dice are nearer than `gap`. Most are not, and there are many pairs. */
function isNear(a: Spot, b: Spot, gap: number): boolean {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  return dx * dx + dy * dy < gap * gap;
}

/** Parts two dice by what is missing of `gap`. Answers the direction from the first to the second. */
function part(a: Spot, b: Spot, gap: number): [number, number] {
  const away = Math.sqrt((b.x - a.x) ** 2 + (b.y - a.y) ** 2);
  const nx = away ? (b.x - a.x) / away : 1;
  const ny = away ? (b.y - a.y) / away : 0;
  const half = (gap - away) / 2;
  a.x -= nx * half;
  a.y -= ny * half;
  b.x += nx * half;
  b.y += ny * half;
  return [nx, ny];
}

/** Lets two dice bounce off each other. Answers the speed at which they met, else 0. */
function collide(a: Body, b: Body): number {
  const gap = 0.92 * (a.r + b.r);
  if (!isNear(a, b, gap)) return 0;
  const [nx, ny] = part(a, b, gap);
  const closing = (b.vx - a.vx) * nx + (b.vy - a.vy) * ny;
  if (closing >= 0) return 0;
  a.vx += 0.85 * closing * nx;
  a.vy += 0.85 * closing * ny;
  b.vx -= 0.85 * closing * nx;
  b.vy -= 0.85 * closing * ny;
  a.twist = unit(a.twist[0] + ny, a.twist[1] - nx, a.twist[2]);
  return -closing;
}

/** Works a throw out. `rnd` gives numbers from 0 up to 1. */
export function fly(dice: readonly Thrown[], table: Table, rnd: () => number): Flight {
  const bodies = dice.map((die, i) => launch(die, i, dice.length, table, rnd));
  const steps: Pick<Body, "x" | "y" | "high" | "axis" | "turn">[][] = bodies.map(() => []);
  const impacts: Impact[] = [];

  for (let step = 1; step <= STEPS; step += 1) {
    const at = (step / STEPS) * FLIGHT;
    // Time runs out for all dice together, so that they lie still when it ends.
    const pace = 1 - (step / STEPS) ** 3;
    const dt = (FLIGHT / STEPS) * pace;
    const strike = (body: Body, speed: number, least: number) => {
      if (speed * pace < least || at - body.lastHit < 0.07) return;
      body.lastHit = at;
      impacts.push({ at, force: (speed * pace) / table.h });
    };
    for (const body of bodies) {
      const [edge, below] = glide(body, dt, table);
      roll(body, dt, table.h);
      strike(body, edge, 120);
      strike(body, below, 120);
    }
    forPairs(bodies, (a, b) => {
      const speed = collide(a, b);
      if (speed) strike(a, 0.7 * speed, 112);
    });
    for (const [i, { x, y, high, axis, turn }] of bodies.entries()) steps[i]!.push({ x, y, high, axis, turn });
  }

  const rest = bodies.map(({ x, y, r }) => ({ x, y, r }));
  spread(rest, table);
  const paths = bodies.map((body, i) => {
    const aside = rest[i]!.x - body.x;
    const down = rest[i]!.y - body.y;
    let q = lying(body.solid, body.face, (rnd() - 0.5) * 0.35);
    const path: Pose[] = [];
    for (let step = STEPS - 1; step >= 0; step -= 1) {
      const { x, y, high, axis, turn } = steps[i]![step]!;
      const there = smooth((step / (STEPS - 1) - 0.3) / 0.7);
      path[step] = { x: x + aside * there, y: y + down * there, high, q };
      q = qTurn(q, axis, -turn);
    }
    return path;
  });
  return { paths, impacts };
}

/** Moves dice apart, and out from under what is written above them, so that every number can be read. */
export function spread(dice: Spot[], { w, h, top }: Table): void {
  for (let round = 0, isMoving = true; isMoving && round < 60; round += 1) {
    isMoving = false;
    for (const die of dice) {
      die.x = clamp(die.x, die.r + 4, w - die.r - 4);
      die.y = clamp(die.y, top + die.r, h - FOOT - die.r);
    }
    forPairs(dice, (a, b) => {
      if (!isNear(a, b, a.r + b.r)) return;
      part(a, b, 1.02 * (a.r + b.r));
      isMoving = true;
    });
  }
}

/** 0 to 1, slow at both ends. */
export function smooth(x: number): number {
  const t = clamp(x, 0, 1);
  return t * t * (3 - 2 * t);
}

/** Where a die is at a time from the start. */
export function poseAt(path: readonly Pose[], at: number): Pose {
  const step = clamp((at / FLIGHT) * STEPS - 1, 0, STEPS - 1);
  const a = path[Math.floor(step)]!;
  const b = path[Math.ceil(step)]!;
  const t = step % 1;
  return { x: lerp(a.x, b.x, t), y: lerp(a.y, b.y, t), high: lerp(a.high, b.high, t), q: qSlerp(a.q, b.q, t) };
}
