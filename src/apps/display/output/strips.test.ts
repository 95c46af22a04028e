import { expect, test } from "vitest";
import { freeSpot } from "./strips";

test.each([
  ["nobody there", [], 500],
  ["somebody far off", [[0, 100]], 500],
  ["somebody in the middle", [[480, 540]], 380],
  [
    "two, with too little room between them",
    [
      [350, 420],
      [520, 560],
    ],
    660,
  ],
  ["no room at all", [[0, 1000]], 500],
] as const)("a strip of 200 on an edge of 1000, with %s", (_, taken, at) => {
  expect(freeSpot(1000, 200, 40, taken)).toBe(at);
});
