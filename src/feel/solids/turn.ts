// Vectors, and orientations as unit quaternions.
import { clamp } from "../../core/geo";

export type Vec3 = readonly [x: number, y: number, z: number];

/** An orientation, as a unit quaternion. */
export type Quat = readonly [w: number, x: number, y: number, z: number];

export const dot = (a: Vec3, b: Vec3): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
export const minus = (a: Vec3, b: Vec3): Vec3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
export const scaled = (v: Vec3, by: number): Vec3 => [v[0] * by, v[1] * by, v[2] * by];
export const cross = (a: Vec3, b: Vec3): Vec3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];
export const size = (v: Vec3): number => Math.sqrt(dot(v, v));
export const unit = (v: Vec3): Vec3 => scaled(v, 1 / (size(v) || 1));
export const mean = (all: readonly Vec3[]): Vec3 =>
  scaled(
    all.reduce((a, b) => [a[0] + b[0], a[1] + b[1], a[2] + b[2]]),
    1 / all.length,
  );

function upright(q: Quat): Quat {
  const length = Math.sqrt(q[0] * q[0] + q[1] * q[1] + q[2] * q[2] + q[3] * q[3]) || 1;
  return [q[0] / length, q[1] / length, q[2] / length, q[3] / length];
}

/** First `b`, then `a`. */
function then(a: Quat, b: Quat): Quat {
  return upright([
    a[0] * b[0] - a[1] * b[1] - a[2] * b[2] - a[3] * b[3],
    a[0] * b[1] + a[1] * b[0] + a[2] * b[3] - a[3] * b[2],
    a[0] * b[2] - a[1] * b[3] + a[2] * b[0] + a[3] * b[1],
    a[0] * b[3] + a[1] * b[2] - a[2] * b[1] + a[3] * b[0],
  ]);
}

/** A vector, turned. */
export function qRot(q: Quat, v: Vec3): Vec3 {
  const w = q[0]; // taking it apart in one go is several times slower until the browser has compiled it
  const x = q[1];
  const y = q[2];
  const z = q[3];
  const tx = 2 * (y * v[2] - z * v[1]);
  const ty = 2 * (z * v[0] - x * v[2]);
  const tz = 2 * (x * v[1] - y * v[0]);
  return [v[0] + w * tx + y * tz - z * ty, v[1] + w * ty + z * tx - x * tz, v[2] + w * tz + x * ty - y * tx];
}

/** An orientation turned further, by an angle in radians about a unit axis of the screen. */
export function qTurn(q: Quat, axis: Vec3, angle: number): Quat {
  const s = Math.sin(angle / 2);
  return then([Math.cos(angle / 2), axis[0] * s, axis[1] * s, axis[2] * s], q);
}

/** The shortest turn that takes one unit vector onto another. */
export function qFromTo(a: Vec3, b: Vec3): Quat {
  const d = dot(a, b);
  if (d > 0.999999) return [1, 0, 0, 0];
  if (d < -0.999999) {
    // Half a turn, about anything square to both.
    const axis = cross([1, 0, 0], a);
    return [0, ...unit(size(axis) < 1e-6 ? cross([0, 1, 0], a) : axis)];
  }
  return upright([1 + d, ...cross(a, b)]);
}

/** Any orientation, each as likely. `rnd` gives numbers from 0 up to 1. */
export function randQ(rnd: () => number): Quat {
  const share = rnd();
  const first = rnd() * 2 * Math.PI;
  const second = rnd() * 2 * Math.PI;
  const a = Math.sqrt(1 - share);
  const b = Math.sqrt(share);
  return [a * Math.sin(first), a * Math.cos(first), b * Math.sin(second), b * Math.cos(second)];
}

/** The orientation at `t` on the way from a to b, 0 to 1; exactly b at the end. It takes the shorter way round. */
export function qSlerp(a: Quat, b: Quat, t: number): Quat {
  if (t >= 1) return b;
  const cos = a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + a[3] * b[3];
  const side = cos < 0 ? -1 : 1;
  const angle = Math.acos(clamp(cos * side, -1, 1));
  const sin = Math.sin(angle);
  // Two that all but agree leave nothing to divide by, and a straight line between them does.
  const from = sin < 1e-6 ? 1 - t : Math.sin((1 - t) * angle) / sin;
  const to = (sin < 1e-6 ? t : Math.sin(t * angle) / sin) * side;
  return upright([a[0] * from + b[0] * to, a[1] * from + b[1] * to, a[2] * from + b[2] * to, a[3] * from + b[3] * to]);
}
