import { expect, it } from "vitest";
import { firstState, resultOf, resultText, takeCorner } from "./state";

const grid = { type: "square", cellPx: 0, offsetX: 0, offsetY: 0, feet: 5 } as const;

it("begins with a guess, or on the grid as it was", () => {
  expect(firstState(grid, 1500, 1000)).toMatchObject({ old: 67, cols: 22, method: "points" });
  const s = firstState({ ...grid, cellPx: 50, offsetX: 10 }, 1000, 800);
  expect(s).toMatchObject({ method: "box", box: { x: 460, y: 350, side: 150 } });
  expect(resultOf(s)).toEqual({ cellPx: 50, offsetX: 10, offsetY: 0 });
});

it("takes corners in pairs, and only on the picture", () => {
  const s = firstState(grid, 1500, 1000);
  expect(takeCorner(s, { x: 1501, y: 5 })).toBe(false);
  takeCorner(s, { x: 1500, y: 0 });
  takeCorner(s, { x: 1300, y: 4 });
  expect(s.n).toBe(3);
  expect(resultText(s)).toBe("Squares are 66.7 px in this picture: 22.5 x 15.0 squares.");
  s.n = 40;
  expect(resultText(s)).toContain("too close together");
  takeCorner(s, { x: 7, y: 7 });
  expect([s.a, s.b, resultText(s)]).toEqual([{ x: 7, y: 7 }, null, ""]);
});
