import { describe, expect, it } from "vitest";
import { clamp, fxSnapG, gridToPx, hsla, makeGeo, miniSnapG, pointInPoly, pxToGrid } from "./geo";

describe("the board on a surface", () => {
  it("finds its way there and back", () => {
    const geo = makeGeo({ cell: 40, ox: 10, oy: -20 }, 0.5, 3, 4);
    expect(geo).toEqual({ cell: 20, ox: 8, oy: -6, scale: 0.5 });
    expect(gridToPx(geo, 2, 3)).toEqual({ x: 48, y: 54 });
    expect(pxToGrid(geo, 48, 54)).toEqual({ gx: 2, gy: 3 });
    expect(makeGeo({ cell: 40, ox: 1, oy: 2 }, 0)).toEqual({ cell: 40, ox: 1, oy: 2, scale: 1 });
  });

  it.each([
    [fxSnapG(-0.25, 0.75), 0, 1],
    [fxSnapG(-0.25, 0.75, true), -0.25, 0.75],
    [miniSnapG(2.5, 2.5, 1), 2.5, 2.5],
    [miniSnapG(2.5, 2.5, 2), 3, 3],
    [miniSnapG(1.2, -0.5, 2), 1, 0],
    [miniSnapG(1.2, -0.5, 2, true), 1.2, -0.5],
  ])("snaps to %j", (point, gx, gy) => {
    expect(point).toEqual({ gx, gy });
  });

  it("tells inside from outside, a hollow star's middle included", () => {
    const star = [0, 2, 4, 1, 3].map((i) => [Math.sin(i * 1.2566) * 10, Math.cos(i * 1.2566) * 10] as const);
    expect(pointInPoly(0, 8, star)).toBe(true);
    expect(pointInPoly(0, 0, star)).toBe(false);
    expect(pointInPoly(0, -8, star)).toBe(false);
  });
});

it("keeps numbers and colours within their limits", () => {
  expect(clamp(5, 3, 1)).toBe(3);
  expect(hsla(30, 80, 120, 2)).toBe("hsla(30.0,80.0%,100.0%,1.000)");
});
