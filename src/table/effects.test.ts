import { beforeEach, expect, test, vi } from "vitest";
import { notedCanvas } from "../../tests/canvas";
import { sanitizeFx } from "../core/board/state";
import type { Fx, Geo } from "../core/board/types";
import { createFxLayer, drawFxGhost, type FxPaint, fxHit } from "./effects";

const GEO: Geo = { cell: 40, ox: 0, oy: 0, scale: 1 };
const area = (more: Partial<Fx> = {}): Fx => {
  const fx: Fx = {
    id: "a",
    shape: "circle",
    sizeFt: 20,
    style: "fire",
    mode: "zone",
    scorch: false,
    gx: 9,
    gy: 9,
    rot: 0,
  };
  return { ...fx, ...more };
};

let now = 0;
beforeEach(() => {
  now = 1000;
  vi.spyOn(performance, "now").mockImplementation(() => now);
});

/** A window's layer, and what it draws of these areas at the present moment. */
function stage() {
  const layer = createFxLayer();
  const draw = (fx: Fx[], opts?: FxPaint) => {
    const { ctx, ink } = notedCanvas();
    layer.render(ctx, { fx }, GEO, now, opts);
    return ink;
  };
  return { layer, draw };
}

test("an area's outline follows its shape, size and direction", () => {
  const outline = (more: Partial<Fx>) => {
    const { ctx, ink } = notedCanvas();
    drawFxGhost(ctx, GEO, area({ gx: 0, gy: 0, ...more }), 0);
    return ink[0]!.path.map(([, ...at]) => at.map((n) => Math.round(n as number) + 0));
  };
  expect(outline({ shape: "cone", sizeFt: 15 })).toEqual([
    [0, 0],
    [120, 60],
    [120, -60],
  ]);
  expect(outline({ shape: "line", sizeFt: 30, rot: 90 })).toEqual([
    [-20, 0],
    [-20, 240],
    [20, 240],
    [20, 0],
  ]);
  expect(outline({ shape: "cube", sizeFt: 10, rot: 45 })).toEqual([[-40, -40, 80, 80]]);
  expect(outline({})[0]?.slice(0, 3)).toEqual([0, 0, 160]);

  const cone = area({ shape: "cone", sizeFt: 15, gx: 0, gy: 0 });
  const points: [number, number][] = [
    [-4, 0],
    [-5, 0],
    [120, 64],
    [120, 66],
  ];
  expect(points.map(([x, y]) => fxHit(cone, GEO, x, y))).toEqual([true, false, true, false]);
});

test("a zone that leaves the board fades, and one that is sent again plays on", () => {
  const { layer, draw } = stage();
  const sparks = () => draw([area()], { pass: "bodies" }).map(({ path }) => path);
  const first = sparks();
  expect(structuredClone(sparks())).toEqual(first);
  const rim = () => draw([area()], { pass: "rims", dim: 0.25 }).at(-1)?.globalAlpha;
  expect(rim()).toBeCloseTo(0.23);

  expect(layer.hasContent({ fx: [] })).toBe(false);
  draw([]);
  expect(layer.hasContent({ fx: [] })).toBe(true);
  now += 325;
  expect(draw([], { pass: "rims" }).at(-1)?.globalAlpha).toBeCloseTo(0.46);
  now += 330;
  expect(draw([])).toEqual([]);
  expect(layer.hasContent({ fx: [] })).toBe(false);
});

test("a burst grows, fades, and leaves burnt ground where it should", () => {
  for (const scorch of [false, true]) {
    const { layer, draw } = stage();
    const born = now;
    layer.spawnBurst(area({ mode: "burst", scorch }));
    expect(draw([])).toEqual([]);
    const radius = () => draw([], { pass: "rims" })[0]?.path[0]?.[3];
    now = born + 300;
    expect(radius()).toBeLessThan(150);
    now = born + 1100;
    expect(radius()).toBe(160);
    now = born + 1510;
    expect(draw([]).length > 0).toBe(scorch);
    expect(layer.hasContent({ fx: [] })).toBe(scorch);
    expect(draw([], { pass: "rims" })).toEqual([]);
    now += 10_010;
    draw([]);
    expect(layer.hasContent({ fx: [] })).toBe(false);
    now = born;
  }
});

test("a board says what of it moves", () => {
  const { layer } = stage();
  const moves = (style: Fx["style"]) => {
    const state = { fx: [area({ style })] };
    return [layer.bodiesAnimated(state), layer.rimsAnimated(state)];
  };
  expect(moves("silence")).toEqual([false, true]);
  expect([moves("darkness"), moves("shadow")]).toEqual([
    [false, false],
    [false, false],
  ]);
  expect(moves("fire")).toEqual([true, false]);
});

test("every style and every shape can be drawn, each in its colours", () => {
  const { draw } = stage();
  const styles = ["fire", "ice", "lightning", "poison", "silence", "fey", "radiant", "shadow", "fog", "darkness"];
  const shapes = ["circle", "cone", "line", "cube"];
  const rims = new Set<unknown>();
  for (const style of styles)
    for (const shape of shapes) {
      const fx = sanitizeFx({ id: `${style}${shape}`, style, shape, gx: 9, gy: 9, sizeFt: 15 })!;
      expect(draw([fx], { pass: "bodies" }).length, `${style} ${shape}`).toBeGreaterThan(0);
      rims.add(draw([fx], { pass: "rims", skipTick: true }).at(-1)?.strokeStyle);
    }
  expect(rims.size).toBe(10);
});
