import { expect, test } from "vitest";
import { anchoredPose, band, clampToRange, distFt, parseRange, selfOrigin } from "./range";

const at = (gx: number, gy: number, cells = 1) => ({ gx, gy, cells });

test.each([
  ["Melee Weapon Attack: +9 to hit, reach 10 ft., one target.", { reach: 10 }],
  ["Melee or Ranged Attack Roll: +5, reach 5 ft. or range 80/320 ft.", { reach: 5, normal: 80, long: 320 }],
  ["Ranged Attack Roll: +7, range 120 ft.", { normal: 120, long: 120 }],
  ["Self (15-feet cone)", { self: true, area: { shape: "cone", ft: 15 } }],
  ["Self", { self: true }],
  ["Self, in a 60-foot-long, 5-foot-wide line", { self: true }],
  ["Each creature in a 60-foot-long, 5-foot-wide Line.", { self: true, area: { shape: "line", ft: 60 } }],
  ["Each creature in a 30-foot\nCone", { self: true, area: { shape: "cone", ft: 30 } }],
  ["Touch", { reach: 5 }],
  ["one creature it can see within 60 ft.", { normal: 60, long: 60 }],
  ["30 feet", { normal: 30, long: 30 }],
  ["1 mile", { normal: 5280, long: 5280 }],
  ["Sight", null],
  ["", null],
])("the range of: %s", (text, range) => {
  expect(parseRange(text)).toEqual(range);
});

test("distance counts between the nearest squares, diagonals like the rest", () => {
  expect(distFt(at(0.5, 0.5), at(1.5, 1.5))).toBe(5);
  expect(distFt(at(1, 1, 2), at(3.5, 0.5))).toBe(10);
  expect(distFt(at(2, 2, 4), at(0.5, 0.5))).toBe(0);
  expect(distFt(at(2, 2), null)).toBe(Number.POSITIVE_INFINITY);
});

test.each([
  [{ reach: 5 }, 5, "in"],
  [{ reach: 5 }, 10, "out"],
  [{ normal: 80, long: 320 }, 81, "long"],
  [{ normal: 80, long: 320 }, 321, "out"],
  [{ self: true, area: { shape: "cone", ft: 15 } }, 20, "out"],
  [{ range: null }, 5, "unknown"],
  [{ range: { reach: 10 } }, 10, "in"],
  [{ reach: 5 }, Number.POSITIVE_INFINITY, "out"],
  [{ reach: 5 }, null as never, "out"],
] as const)("%o at %d feet: %s", (range, ft, expected) => {
  expect(band(range, ft)).toBe(expected);
});

test("areas start at the edge of their creature", () => {
  const caster = at(3.5, 3.5);
  expect(selfOrigin(caster, "cone", 15, 0)).toEqual({ gx: 4, gy: 3.5, rot: 0 });
  const corner = selfOrigin(caster, "line", 15, 45);
  expect([corner.gx, corner.gy]).toEqual([expect.closeTo(4), expect.closeTo(4)]);
  expect(selfOrigin(caster, "cube", 15, 20)).toEqual({ gx: 5.5, gy: 3.5, rot: 0, dir: 0 });
  const pointer = [3.5 + Math.cos((100 / 180) * Math.PI), 3.5 + Math.sin((100 / 180) * Math.PI)] as const;
  expect(anchoredPose(caster, "cube", 15, ...pointer).dir).toBe(90);
  expect(anchoredPose(caster, "cone", 15, ...pointer).rot).toBe(100);
  expect(anchoredPose(caster, "cone", 15, 3.5, 3.6, 183).rot).toBe(185);
});

test("a ranged area's point is pulled back into range", () => {
  expect(clampToRange(at(3.5, 3.5), 13.5, 3.5, 30)).toEqual({ gx: 10, gy: 3.5, clamped: true });
  expect(clampToRange(at(3.5, 3.5), 13.5, 3.5, 0)).toEqual({ gx: 13.5, gy: 3.5, clamped: false });
});
