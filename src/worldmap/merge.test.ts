import { expect, test } from "vitest";
import { sanitizeState } from "./document";
import { merge3, mergeList } from "./merge";

/** Lists in short: "a1 b1" are the records a and b, each with its version. */
const list = (text: string) =>
  text
    .split(" ")
    .filter(Boolean)
    .map(([id = "", v]) => ({ id, v }));

test.each([
  ["a1 b1", "a1 b1", "a1 b1", "a1 b1"],
  ["a1 b1", "b1", "a1 b2", "b2"], // deleted here, changed there
  ["a1 b1", "a2 b1", "b1", "b1"], // changed here, deleted there
  ["a1 b1", "a2 b1", "b2 a3", "b2 a2"], // both changed a
  ["a1", "a1 m1", "t1 a1", "t1 a1 m1"], // added on both sides
  ["", "x1", "x2", "x2"], // the same id on both sides
])("from %j, %j and %j become %j", (base, mine, theirs, merged) => {
  expect(mergeList(list(base), list(mine), list(theirs))).toEqual(list(merged));
});

test("a switch of pictures wins with its whole document; else a deleted group frees its shapes", () => {
  const doc = (image: string, more: object = {}) =>
    sanitizeState({ image: `assets/${image}.jpg`, w: 9, h: 9, ...more });
  const shape = { id: "r1", t: "rect", x: 0, y: 0, w: 1, h: 1, g: "g1" };
  const base = doc("a", { groups: [{ id: "g1" }], reveals: [shape] });
  const mine = doc("b");
  expect(merge3(base, mine, base)).toBe(mine);
  expect(merge3(base, base, mine)).toEqual(mine);
  const { reveals, groups } = merge3(base, doc("a", { reveals: [shape] }), doc("a", base));
  expect([reveals[0]?.g, groups]).toEqual([undefined, []]);
});
