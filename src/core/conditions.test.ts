import { expect, it } from "vitest";
import { CONDS } from "./board/limits";
import { CONDITION_TEXT, conditionHelp } from "./conditions";

it("explains every condition of the board, and nothing that objects inherit", () => {
  expect(Object.keys(CONDITION_TEXT)).toEqual([...CONDS, "concentrating"]);
  expect(conditionHelp("PRONE")).toBe(CONDITION_TEXT.prone);
  for (const other of [" prone", "exhaustion", "", null, "constructor", "toString"])
    expect(conditionHelp(other)).toBe("");
});
