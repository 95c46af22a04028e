// What lies on the board's squares: the grid, marked ground, and what a creature aims at.
import { expect, test } from "vitest";
import { notedCanvas } from "../../tests/canvas";
import { defaultState } from "../core/board/empty";
import type { Geo } from "../core/board/types";
import { drawAim, sanitizeAim } from "./aim";
import { drawGridLayer } from "./grid";
import { drawTerrain } from "./terrain";

const GEO: Geo = { cell: 40, ox: 0, oy: 0, scale: 1 };

test("the grid covers the whole surface, and calibration measures ten squares in its middle", () => {
  const { grid } = defaultState();
  const lines = (ox: number) => {
    const { ctx, ink } = notedCanvas();
    drawGridLayer(ctx, 100, 100, grid, { ...GEO, ox, oy: 7 }, false);
    return ink
      .at(-1)!
      .path.filter(([step, , y]) => step === "moveTo" && y === 0)
      .map(([, x]) => x);
  };
  expect(lines(10)).toEqual([-30, 10, 50, 90, 130]);
  expect(lines(-10)).toEqual([-10, 30, 70, 110]);

  const calls = (on: boolean, calib: boolean) => {
    const { ctx, ink } = notedCanvas();
    drawGridLayer(ctx, 1920, 1080, { ...grid, on }, GEO, calib, true);
    return ink.map(({ call, args }) => [call, ...args]);
  };
  expect(calls(false, false)).toEqual([]);
  const box = [760, 360, 400, 400];
  expect(calls(false, true)).toEqual([["stroke"], ["fillRect", ...box], ["strokeRect", ...box], ["stroke"]]);
});

test("marked ground is drawn where it can be seen, neighbours in one piece", () => {
  const terrain = {
    d: [
      [1, 1],
      [2, 1],
      [5, 1],
      [900, 1],
    ],
    s: [[3, 3]],
  } as Parameters<typeof drawTerrain>[1];
  const { ctx, ink } = notedCanvas();
  drawTerrain(ctx, terrain, GEO, { solid: false, alpha: 0.5 });
  expect(ink[0]).toMatchObject({
    call: "fill",
    fillStyle: "rgba(214,168,60,0.110)",
    path: [
      ["rect", 40, 40, 80, 40],
      ["rect", 200, 40, 40, 40],
    ],
  });
  expect(ink).toHaveLength(2);
  drawTerrain(ctx, terrain, GEO);
  expect(ink.at(-1)?.path[0]).toEqual(["rect", 121, 121, 38, 38]);
  drawTerrain(ctx, null, GEO);
  drawTerrain(ctx, { d: [[900, 900]], s: [[-9, 0]] }, GEO);
  expect(ink).toHaveLength(6);
});

test("an aim keeps positions only, and only sound ones", () => {
  const at = { gx: 1, gy: 2, cells: 2.6, name: "Strahl" };
  const ring = { ft: 30.4, dashed: 1 };
  const aim = sanitizeAim({
    t: "aim:set",
    at,
    rings: [{ ft: 0.5 }, ring, ring, ring, ring, ring],
    cells: [[3, 2, 1], [3.5, 2], [2001, 0], "x"],
    marks: [
      { gx: 3, gy: 4, kind: "ok", cells: 11, id: "m1" },
      { gx: 3, gy: 4, kind: "no" },
    ],
    name: "Strahl",
  });
  expect(aim).toEqual({
    at: { gx: 1, gy: 2, cells: 3 },
    rings: Array(4).fill({ ft: 30, dashed: true }),
    cells: [[3, 2]],
    marks: [{ gx: 3, gy: 4, cells: 1, kind: "ok" }],
  });
  expect(sanitizeAim({ t: "aim:set", at })).toMatchObject({ rings: [], cells: [], marks: [] });
  for (const bad of [null, { t: "aim:clear", at }, { t: "aim:set" }, { t: "aim:set", at: { gx: "1", gy: 2 } }])
    expect(sanitizeAim(bad)).toBeNull();
});

test("an aim's outlines are squares around their bodies, over a dark stroke", () => {
  const outlines = (cell: number) => {
    const { ctx, ink } = notedCanvas();
    const marks = [{ gx: 6, gy: 6, cells: 2, kind: "ok" }];
    const rings = [{ ft: 5 }, { ft: 30, dashed: true }];
    drawAim(ctx, { ...GEO, cell }, sanitizeAim({ t: "aim:set", at: { gx: 5.5, gy: 5.5 }, rings, marks }));
    return ink.map(({ args, lineWidth, dash }) => [(args[2] as number) / cell, lineWidth, dash.length]);
  };
  expect(outlines(100)).toEqual([
    [3, 12, 0],
    [3, 8, 0],
    [13, 12, 2],
    [13, 8, 2],
    [2.16, 12, 0],
    [2.16, 8, 0],
  ]);
  expect(outlines(20)[0]).toEqual([3, 7, 0]);
});
