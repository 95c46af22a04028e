import { expect, it } from "vitest";
import { fogCovers, sanitizeFog, unfogged } from "./fog";
import type { Mini } from "./types";

const op = (m: string, x: number, y: number, w: number, h: number) => ({ m, x, y, w, h });

it("shows what the last painted rectangle opened", () => {
  const fog = sanitizeFog({ on: true, ops: [op("r", 0, 0, 10, 10), op("c", 2, 2, 2, 2), op("r", 3, 3, 1, 1)] });
  const covered = [
    [3.5, 3.5],
    [2.5, 2.5],
    [1.5, 1.5],
    [0, 5],
    [10, 5],
  ].map(([x = 0, y = 0]) => fogCovers(fog, x, y));
  expect(covered).toEqual([false, true, false, false, true]);
  const minis = [
    { id: "a", gx: 1, gy: 1 },
    { id: "b", gx: 50, gy: 1 },
    { id: "c", gx: 50, gy: 1 },
  ] as Mini[];
  expect(unfogged(minis, fog, (mini) => mini.id === "c").map((mini) => mini.id)).toEqual(["a", "c"]);
  expect(unfogged(minis, { ...fog, on: false })).toBe(minis);
});

it("keeps the newest rectangles that read well", () => {
  const ops = Array.from({ length: 450 }, (_, i) => op("r", i, 0, 1, 1));
  const broken = [{ ...op("x", 0, 0, 1, 1) }, { m: "r", y: 0, w: 1, h: 1 }, { ...op("r", 0, 0, 1, 1), w: "wide" }];
  const fog = sanitizeFog({ on: 1, ops: [...ops, ...broken] });
  expect([fog.on, fog.ops.length, fog.ops[0]?.x]).toEqual([false, 397, 53]);
  expect(sanitizeFog({ ops: [{ m: "c", x: -2.5, y: "5000", w: 0, h: null, z: 1 }] }).ops).toEqual([
    op("c", -2, 2000, 1, 1),
  ]);
});
