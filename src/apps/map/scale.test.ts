import { describe, expect, it } from "vitest";
import * as scale from "./scale";

describe("how large a screen's pixels are", () => {
  it("measures with a card in both ways, a ruler and the diagonal", () => {
    for (const portrait of [false, true]) {
      expect(scale.ppiFromCard(scale.cardBoxWidth(149.5, portrait), portrait)).toBeCloseTo(149.5);
      expect(scale.cardBoxHeight(160, portrait)).toBe(scale.cardBoxWidth(160, !portrait));
    }
    expect(scale.ppiFromRuler(scale.rulerSpacing(160, "cm"), "cm")).toBeCloseTo(160);
    expect(scale.ppiFromDiagonal(1280, 800, 10.1)).toBeCloseTo(149.45);
    for (const none of [0, -5, Number.NaN]) expect(scale.ppiFromDiagonal(1280, 800, none)).toBeNaN();
    const asked = [30, 600, 29.99, 600.01, Number.NaN, Number.POSITIVE_INFINITY, "160"];
    expect(asked.map(scale.validPpi)).toEqual([true, true, false, false, false, false, false]);
  });

  it("knows a screen again however it is turned", () => {
    expect(scale.displayKey(800, 1280, 2.625)).toBe("1280x800@2.63");
    expect(scale.displayKey(1280, 800, undefined)).toBe("1280x800@1");
  });

  it("says when a square is no inch", () => {
    expect(scale.readout(1.004, true)).toBe("1 square = 1.00 in on this screen");
    expect(scale.readout(1.006, true)).toContain("(zoomed, not true scale)");
    expect(scale.readout(1, false)).toContain("(estimated - calibrate for true scale)");
  });
});

const at = (x: number, y: number) => ({ x, y });

it.each([
  ["two corners", scale.alignFromTwoPoints(at(-3, 0), at(47, 4), 5), { cellPx: 10, offsetX: 7, offsetY: 0 }],
  ["half a square more", scale.alignFromTwoPoints(at(0, 0), at(0, 30), 2.5), { cellPx: 10, offsetX: 0, offsetY: 0 }],
  ["squares too small", scale.alignFromTwoPoints(at(0, 0), at(15.9, 0), 2), null],
  ["no squares at all", scale.alignFromTwoPoints(at(0, 0), at(16, 0), 0.4), null],
  ["a second corner to come", scale.alignFromTwoPoints(at(0, 0), null, 1), null],
  ["a box", scale.alignFromBox(20, -1, 24), { cellPx: 8, offsetX: 4, offsetY: 7 }],
  ["a box too small", scale.alignFromBox(0, 0, 23.9), null],
  ["a count", scale.alignFromCount(800, 100), { cellPx: 8, offsetX: 0, offsetY: 0 }],
  ["too many", scale.alignFromCount(800, 101), null],
])("lays a grid by %s", (_, found, grid) => {
  expect(found).toEqual(grid);
});

it("counts diagonals by either rule", () => {
  const count = (x: number, y: number) => [scale.squaresMoved(x, y, "five"), scale.squaresMoved(x, y, "alternate")];
  expect([count(3, 2), count(-2, 2), count(4, 4)]).toEqual([
    [3, 4],
    [2, 3],
    [4, 6],
  ]);
});

it("knows what an area covers, and what it is called", () => {
  const cone = { type: "cone", ft: 10, gx: 0, gy: 0 } as const;
  const hits = (t: scale.Template, gx: number, gy: number) => scale.templateHits(t, { gx, gy });
  expect([hits(cone, 1.5, 0.7), hits(cone, 1.5, 0.8)]).toEqual([true, false]);
  const down = { ...cone, angle: Math.PI / 2 };
  expect([hits(down, 0.7, 1.5), hits(down, -0.7, 1.5), hits(down, 1.5, 0.7)]).toEqual([true, true, false]);
  const ball = { type: "sphere", ft: 20, gx: 1, gy: 0 } as const;
  expect([hits(ball, 5, 0), hits(ball, 5, 0.01)]).toEqual([true, false]);
  expect(scale.templateLabel({ type: "cylinder", ft: 10, heightFt: 20, gx: 0, gy: 0 })).toBe(
    "10 ft radius, 20 ft high cylinder",
  );
  expect(scale.templateLabel({ type: "line", ft: 30, gx: 0, gy: 0 })).toBe("30 x 5 ft line");
});
