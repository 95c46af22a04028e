import { expect, test } from "vitest";
import { activeShapes, blankState, distToSeg, sanitizeState, shapeAt, type WorldMapState } from "./document";

const MAP = { image: "assets/worldmap/coast.jpg", w: 1000, h: 500 };
const read = (more: object) => sanitizeState({ ...MAP, ...more });

test.each([{}, null, 7, [], "map"])("%j is a document without a map", (raw) => {
  expect(sanitizeState(raw)).toEqual(blankState());
});

test.each([
  ["assets/a.jpg", 10, 10],
  ["worldmap/a.jpg", "70", 70],
  ["worldmap/a.jpg", null, 1],
  ["worldmap/a.jpg", -5, 1],
  ["other/a.jpg", 10, 0],
  ["assets/a.jpg", "wide", 0],
  ["assets/a.jpg", {}, 0],
  ["assets/a.jpg", undefined, 0],
  ["assets/../keys.json", 10, 0],
  ["worldmap/%2E%2e/keys.json", 10, 0],
  ["worldmap/..%5ckeys.json", 10, 0],
])("the picture %s of width %j is %i wide, 0 for none", (image, w, width) => {
  const state = sanitizeState({ image, w, h: 10, pins: [{ x: 5e9 }] });
  expect([state.image, state.w]).toEqual(width ? [image, width] : [null, 0]);
  expect(state.pins[0]?.x).toBe(2 * (width || 100_000));
});

test("a shape keeps what can be read of it, or goes", () => {
  const long = Array.from({ length: 700 }, (_, i) => (i < 10 ? "bad" : [i, 0]));
  const { reveals } = read({
    groups: [{ id: "g1" }],
    reveals: [
      { id: "a", t: "brush", pts: long, m: "hide", g: "g1", r: 0 },
      { id: "b", t: "brush", pts: [[null, null], [5]], m: "HIDE", g: "gone" },
      { id: "c", t: "rect", x: -3000, y: 4, w: 0 },
      {
        id: "d".repeat(21),
        t: "poly",
        pts: [
          [0, 0],
          [1.5, "2"],
          [9, 9, 9],
        ],
      },
      ...[{ t: "brush", pts: [] }, { t: "poly", pts: [[1, 1], [2, 2], [5]] }, { t: "star" }, null, 7],
    ],
  });
  const [a, ...others] = reveals;
  expect(a).toMatchObject({ id: "a", t: "brush", m: "hide", g: "g1", r: 1 });
  expect(a?.t === "brush" && a.pts.length).toBe(590);
  expect(others).toEqual([
    { id: "b", t: "brush", r: 20, pts: [[0, 0]] },
    { id: "c", t: "rect", x: -1000, y: 4, w: 1, h: 1 },
    {
      id: "d".repeat(20),
      t: "poly",
      pts: [
        [0, 0],
        [2, 2],
        [9, 9],
      ],
    },
  ]);
  expect(read({ reveals: Array(2001).fill({ t: "rect" }) }).reveals).toHaveLength(2000);
});

test("pins and groups get what they lack", () => {
  const { pins, groups } = read({
    pins: [{ id: 0, color: "#E05548", revealed: "true", name: "x".repeat(70), _new: true }],
    groups: [
      { id: 12, on: 0 },
      { id: "b", name: "Isles", on: false },
    ],
  });
  expect(pins).toEqual([
    {
      ...{ id: expect.stringMatching(/^p\w{7}$/), x: 0, y: 0, name: "x".repeat(60), note: "", pnote: "" },
      ...{ color: "#e05548", revealed: false },
    },
  ]);
  expect(groups).toEqual([
    { id: "12", name: "group", on: true },
    { id: "b", name: "Isles", on: false },
  ]);
});

test("a point finds the topmost shape that counts", () => {
  const state: WorldMapState = read({
    groups: [{ id: "off", on: false }],
    reveals: [
      {
        id: "line",
        t: "brush",
        r: 5,
        pts: [
          [0, 0],
          [100, 0],
        ],
      },
      { id: "box", t: "rect", x: 50, y: -20, w: 20, h: 40 },
      {
        id: "bow",
        t: "poly",
        pts: [
          [200, 0],
          [300, 100],
          [300, 0],
          [200, 100],
        ],
      },
      { id: "hidden", t: "rect", x: 0, y: 0, w: 1000, h: 500, g: "off" },
    ],
  });
  const at = (x: number, y: number, tolerance = 0) => shapeAt(activeShapes(state), x, y, tolerance)?.id;
  expect([at(60, 0), at(20, 5), at(20, 7), at(20, 7, 2), at(48, 12, 2)]).toEqual([
    "box",
    "line",
    undefined,
    "line",
    "box",
  ]);
  expect([at(210, 50), at(290, 50), at(250, 10)]).toEqual(["bow", "bow", undefined]);
  expect([distToSeg(3, 4, 0, 0, 0, 0), distToSeg(20, 5, 0, 0, 10, 0)]).toEqual([5, Math.hypot(10, 5)]);
});
