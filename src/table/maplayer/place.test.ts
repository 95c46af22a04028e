import { expect, test } from "vitest";
import type { MapBase } from "../../core/board/types";
import { rectOf } from "./place";

const base: MapBase = {
  path: "assets/cave.png",
  kind: "map-image",
  gx: 1,
  gy: 2,
  cellsAcross: 20,
  rot: 0,
  flip: false,
  crop: { l: 0, t: 0, r: 0, b: 0 },
};
const geo = { cell: 40, ox: 5, oy: 0, scale: 1 };

test.each<[string, Partial<MapBase>, { w: number; h: number } | null, number]>([
  ["16 to 9 until its size is known", {}, null, 450],
  ["as its picture", {}, { w: 1600, h: 800 }, 400],
  ["a portrait on its side", { rot: 90 }, { w: 1500, h: 2000 }, 600],
  ["what the crop leaves", { crop: { l: 25, t: 0, r: 25, b: 40 } }, { w: 1200, h: 1000 }, 800],
  ["cropped, then turned", { rot: 270, crop: { l: 40, t: 0, r: 0, b: 0 } }, { w: 1000, h: 1200 }, 400],
  ["a sliver at least", { crop: { l: 60, t: 0, r: 49, b: 49 } }, { w: 1020, h: 20 }, 400],
])("a map of 20 squares is as high as %s", (_, changes, size, height) => {
  const rect = rectOf({ ...base, ...changes }, size, geo);
  expect(rect).toMatchObject({ x: 45, y: 80, w: 800 });
  expect(rect.h).toBeCloseTo(height);
});
