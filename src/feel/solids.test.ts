import { expect, it } from "vitest";
import {
  labelFor,
  lying,
  qRot,
  qSlerp,
  qTurn,
  randQ,
  shadeRamp,
  solid,
  type TrayDie,
  uprightFor,
  type Vec3,
} from "./solids";

const SIDES = [4, 6, 8, 10, 12, 20];
const dot = (a: Vec3, b: Vec3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];

it.each(SIDES)("a d%d has its faces, and opposite ones add up", (sides) => {
  const { faces, edges, verts } = solid(sides)!;
  expect(faces.map((face) => face.num).sort((a, b) => a - b)).toEqual(faces.map((_, i) => i + 1));
  expect(faces).toHaveLength(sides);
  expect(verts.length - edges.length + faces.length).toBe(2);
  const sums = faces.flatMap((face) => {
    const opposite = faces.find((other) => dot(other.n, face.n) < -0.999);
    return opposite ? [face.num + opposite.num] : [];
  });
  expect(new Set(sums)).toEqual(new Set(sides === 4 ? [] : [sides + 1]));
});

it("knows no other dice", () => {
  expect([2, 7, 100].map(solid)).toEqual([null, null, null]);
});

it.each(SIDES)("a d%d shows the chosen face upright, and more than all others", (sides) => {
  const die = solid(sides)!;
  for (const face of die.faces) {
    const q = uprightFor(face, 0);
    const seen = [...qRot(q, face.n), ...qRot(q, face.up)];
    for (const [i, value] of [0, 0, 1, 0, -1, 0].entries()) expect(seen[i]).toBeCloseTo(value, 6);
    const q2 = lying(die, face, 0.17);
    const [first, second] = die.faces.map((other) => qRot(q2, other.n)[2]).sort((a, b) => b - a);
    expect(qRot(q2, face.n)[2]).toBe(first);
    expect(first! - second!).toBeGreaterThan(0.2);
  }
});

it("turns smoothly from any orientation to exactly the last", () => {
  let seed = 5;
  const rnd = () => {
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  for (let i = 0; i < 50; i += 1) {
    const a = randQ(rnd);
    const b = randQ(rnd);
    expect(qSlerp(a, b, 1)).toEqual(b);
    const path = Array.from({ length: 21 }, (_, t) => qRot(qSlerp(a, b, t / 20), [0, 0, 1]));
    for (const [t, at] of path.slice(1).entries()) expect(dot(at, path[t]!)).toBeGreaterThan(0.98);
    const near = qTurn(b, [1, 0, 0], 1e-9);
    expect(dot(qRot(qSlerp(near, b, 0.5), [0, 1, 0]), qRot(b, [0, 1, 0]))).toBeCloseTo(1, 9);
  }
});

it("words the faces beside the one that counts", () => {
  const texts = (sides: number, die: Omit<TrayDie, "sides">) =>
    solid(sides)!
      .faces.map((face) => labelFor({ sides: 6, ...die }, face))
      .sort((a, b) => Number(a) - Number(b))
      .join(" ");
  expect(texts(10, { value: 5, label: "40", pct: "tens" })).toBe("00 10 20 30 40 50 60 70 80 90");
  expect(texts(10, { value: 8, label: "7", pct: "units" })).toBe("0 1 2 3 4 5 6 7 8 9");
  expect(texts(10, { value: 8, label: "8", real: 10 })).toBe("1 2 3 4 5 6 7 8 9 10");
  expect(texts(6, { value: null, label: "2", real: 3 })).toBe("1 1 3 3 3 3"); // 2 stands on the landing face alone
});

it("shades any colour from dark to full", () => {
  const ramp = shadeRamp("#336699");
  expect([ramp.length, ramp[0], ramp[32]]).toEqual([33, "rgb(21,43,64)", "rgb(51,102,153)"]);
  expect(shadeRamp("#369")).toEqual(ramp);
  expect(shadeRamp("red")).toEqual(shadeRamp("#a0a0a0"));
});
