import { expect, it } from "vitest";
import {
  lineBlocked,
  sanitizeTerrain,
  TERRAIN_MAX,
  terrainCount,
  terrainIndex,
  terrainMap,
  terrainPaint,
} from "./terrain";

it("keeps each square once, solid first", () => {
  const squares = [[3.4, 2.6], [5], [2001, 0], ["4", "5"], [4, 5, 9], null, [null, 0]];
  expect(sanitizeTerrain({ s: [[4, 5]], d: squares })).toEqual({
    s: [[4, 5]],
    d: [
      [3, 3],
      [0, 0],
    ],
  });
  const many = Array.from({ length: 7000 }, (_, i) => [i % 100, Math.floor(i / 100)]);
  expect(terrainCount(sanitizeTerrain({ s: many, d: [[-1, -1]] }))).toEqual({ s: TERRAIN_MAX, d: 0 });
  expect([sanitizeTerrain({ d: [], s: [] }), sanitizeTerrain([[1, 1]])]).toEqual([null, null]);
});

it("paints, clears and moves without touching the old terrain", () => {
  const old = {
    d: [
      [0, 0],
      [1, 0],
    ] as [number, number][],
    s: [],
  };
  const walled = terrainPaint(old, 1, 0, 1, 1, "s");
  expect(walled).toEqual({
    d: [[0, 0]],
    s: [
      [1, 0],
      [1, 1],
    ],
  });
  expect([terrainIndex(walled).at(1, 0), terrainIndex(walled).at(0, 0), terrainIndex(walled).at(5, 5)]).toEqual([
    "s",
    "d",
    "",
  ]);
  for (const clear of ["", "water" as ""] as const) expect(terrainPaint(walled, -5, -5, 5, 5, clear)).toBe(null);
  expect(terrainPaint(null, 2000, 0, 2005, 0, "d")).toEqual({ d: [[2000, 0]], s: [] });
  expect(terrainPaint(null, 2500, 0, 2600, 0, "d")).toBe(null);
  expect(terrainMap(walled, (gx, gy) => ({ x: 4 - gx, y: 4 - gy }))).toEqual({
    d: [[3, 3]],
    s: [
      [2, 3],
      [2, 2],
    ],
  });
  expect(terrainMap(walled, () => ({ x: 0.5, y: 0.5 }))).toEqual({ d: [], s: [[0, 0]] });
  expect(old.d).toHaveLength(2);
});

it("paints a rectangle of any size at once", () => {
  const painted = terrainPaint({ d: [], s: [[1999, 1999]] }, -1e9, -1e9, 1e9, 1e9, "d");
  expect(terrainCount(painted)).toEqual({ d: TERRAIN_MAX, s: 0 });
  expect(painted?.d[0]).toEqual([1999, 1999]);
});

it.each([
  [[1, 0], true],
  [[0, 0], false],
  [[4, 0], false],
])("a wall at %j between two creatures blocks: %s", (square, blocked) => {
  const s = [square as [number, number]];
  const [a, b] = [
    { gx: 0.5, gy: 0.5 },
    { gx: 4.5, gy: 0.5 },
  ];
  expect([lineBlocked({ d: [], s }, a, b), lineBlocked({ d: s, s: [] }, a, b)]).toEqual([blocked, false]);
  expect(lineBlocked({ d: [], s }, a, { gx: 1.5, gy: 0.5 })).toBe(false);
});
