import { expect, test } from "vitest";
import { parseDiceExpr } from "../../../core/dice";
import { exprWith } from "./dice/typed";

test.each([
  ["4d6kh3", [[2, 6, 3, 5]], 14, 14, "4d6kh3 [2, 6, 3, 5] keeps 6, 5, 3"],
  ["2d20kl1+5", [[17, 3]], 8, 3, "2d20kl1 [17, 3] keeps 3  + 5"],
  ["3+d6", [[4]], 7, 4, "1d6 [4]  + 3"],
  ["-1d4+2d8-2", [[3], [5, 6]], 6, 8, "- 1d4 [3]  + 2d8 [5, 6]  - 2"],
])("%s", (typed, faces, total, keep, line) => {
  const parsed = parseDiceExpr(typed, { allowKeep: true })!;
  const { res, parts } = exprWith(parsed, faces);
  expect(res).toEqual({ total, rolls: faces.flat(), expr: parsed.text, note: "", keep, bonus: parsed.mod });
  expect(parts.join("  ")).toBe(line);
});
