import { describe, expect, it } from "vitest";
import {
  clamp,
  esc,
  fxSnapG,
  gridToPx,
  hsla,
  isRollLine,
  makeGeo,
  miniSnapG,
  mulberry,
  newId,
  pointInPoly,
  pxToGrid,
  scrub,
  shortNames,
} from "./geo";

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

describe("texts", () => {
  it("escapes markup once and takes anything", () => {
    expect(esc(`<a b="c">'&amp;`)).toBe("&lt;a b=&quot;c&quot;&gt;&#39;&amp;amp;");
    expect([esc(null), esc(0), esc({ toString: 1 })]).toEqual(["", "0", "[object Object]"]);
  });

  it("writes colours that a browser reads", () => {
    expect(hsla(30, 80, 120, 2)).toBe("hsla(30.0,80.0%,100.0%,1.000)");
  });

  it.each([
    [
      ["Mara Quill", "Mara Stone", "Tobin"],
      ["Mara Q.", "Mara S.", "Tobin"],
    ],
    [
      ["Mara Quill", "Mara Quest"],
      ["Mara Quill", "Mara Quest"],
    ],
    [
      ["Mara", " mara  quill"],
      ["Mara", "mara Q."],
    ],
    [
      ["Tobin Ash", null],
      ["Tobin", ""],
    ],
  ])("shortens %j", (names, short) => {
    expect(shortNames(names)).toEqual(short);
  });

  it.each([
    ["Athletics: d20 (4) +2 = 6", true],
    ["2d6+3 = 10", true],
    ["1d4 - 3 = -1", true],
    ["d20x = 5", false],
    ["Wood10d6 = 3", false],
    ["roll 2d6 for damage", false],
  ])("%s: a roll line is %s", (text, is) => {
    expect(isRollLine(text)).toBe(is);
  });
});

it("scrubs dangerous keys at any depth", () => {
  const depth = 50_000;
  const deep = JSON.parse(`${'{"a":['.repeat(depth)}{"__proto__":{"x":1},"constructor":1,"ok":1}${"]}".repeat(depth)}`);
  let inner = scrub(deep);
  for (let i = 0; i < depth; i++) inner = inner.a[0];
  expect(Object.getOwnPropertyNames(inner)).toEqual(["ok"]);
  expect(scrub(null)).toBe(null);
});

it("repeats a seed's numbers, and no id", () => {
  const [one, two] = [mulberry(7), mulberry(7.9)];
  const numbers = Array.from({ length: 100 }, one);
  expect(Array.from({ length: 100 }, two)).toEqual(numbers);
  expect(numbers.every((n) => n >= 0 && n < 1)).toBe(true);
  expect(newId()).toMatch(/^[\da-z]+-[\da-z]{5}$/);
  expect(clamp(5, 3, 1)).toBe(3);
});
