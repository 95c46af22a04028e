import { expect, test, vi } from "vitest";
import { roll } from "./dice";

let faces: number[] = [];
vi.mock("../../core/chance", async (original) => ({
  ...(await original<typeof import("../../core/chance")>()),
  die: () => faces.shift(),
}));

test.each([
  ["2d6+3", null, [4, 2], "2d6+3", 9, "[4, 2] + 3"],
  ["d20+5", "adv", [7, 15], "1d20+5", 20, "[7, 15] + 5"],
  ["4d6kh3", null, [6, 3, 2, 5], "4d6kh3", 14, "[6, 3, 2, 5]"],
  ["2d6*100", null, [3, 4], "2d6*100", 700, "[3, 4] x 100"],
  ["1d8-1d4", null, [5, 2], "1d8-1d4", 3, "[5] - [2]"],
  ["1d20+1d4", "adv", [6, 3], "1d20+1d4", 9, "[6] + [3]"],
] as const)("%s with %s shows its working", (typed, mode, fallen, expr, total, text) => {
  faces = [...fallen];
  const isPair = typed === "d20+5";
  expect(roll(typed, mode)).toMatchObject({ expr, total, text, rolls: fallen, mode: isPair ? mode : null });
});

test("text that is no roll gives none", () => {
  for (const typed of ["", "abc", "2d", "d1", "1d6kh2", "4d6kh3*2"]) expect(roll(typed)).toBeNull();
});
