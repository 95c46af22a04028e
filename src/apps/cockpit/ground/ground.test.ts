import { expect, test } from "vitest";
import { fogCovers } from "../../../core/board/fog";
import type { BoardFog, FogOp } from "../../../core/board/types";
import { mulberry } from "../../../core/chance";
import { sampleAsset } from "./assets";
import { fillTable, guessAcross, mapWith } from "./grid";
import { tidied } from "./strokes";

test("fog that is laid anew covers the same squares with fewer rectangles", () => {
  for (let seed = 1; seed <= 20; seed++) {
    const random = mulberry(seed);
    const upTo = (n: number) => Math.floor(random() * n);
    const ops = Array.from({ length: 390 }, (): FogOp => {
      const side = 1 + 2 * upTo(3);
      return { m: upTo(3) ? "r" : "c", x: upTo(24) - 3, y: upTo(24) - 3, w: side, h: side };
    });
    const fog: BoardFog = { on: true, ops };
    const after = tidied(fog);
    expect(after.ops.length).toBeLessThan(fog.ops.length);
    const covered = (one: BoardFog) =>
      Array.from({ length: 900 }, (_, i) => fogCovers(one, (i % 30) - 4.5, Math.floor(i / 30) - 4.5));
    expect(covered(after), `seed ${seed}`).toEqual(covered(fog));
  }
});

test.each([
  [{ name: "Mill 32x18", w: 4480, h: 2520 }, 32],
  [{ name: "cave_20 x 30", w: 0, h: 0 }, 20],
  [{ name: "1920x1080", w: 1920, h: 1080 }, 30],
  [{ name: "tavern", w: 2100, h: 1400 }, 30],
  [{ name: "tavern", w: 2800, h: 1400 }, 28],
  [{ name: "photo", w: 1234, h: 777 }, 30],
])("a map's squares are read from its name or its pixels: %o", (asset, across) => {
  expect(guessAcross(asset)).toBe(across);
});

test("a map that comes along has the squares of its index", () => {
  const entry = {
    id: "mill",
    name: "Mill",
    file: "mill.webp",
    thumb: "mill.thumb.webp",
    notes: "",
    cols: 20,
    rows: 10,
  };
  const { name, base } = mapWith(sampleAsset({ ...entry, w: 2870, h: 1470, cellPx: 140, offsetX: 70, offsetY: 0 }));
  expect([name, base]).toMatchObject(["Mill", { path: "assets/maps/mill.webp", gx: -0.5, gy: 0, cellsAcross: 20.5 }]);
});

test("a map fills the table and stands in its middle", () => {
  expect(fillTable(32, 16 / 9, { w: 1920, h: 1080 })).toEqual({ cell: 60, ox: 0, oy: 0 });
  expect(fillTable(20, 1, { w: 1920, h: 1080 })).toEqual({ cell: 54, ox: 420, oy: 0 });
  expect(fillTable(4, 1, { w: 1920, h: 1080 }).cell).toBe(160); // the largest square there is
});
