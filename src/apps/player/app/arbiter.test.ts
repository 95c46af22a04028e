import { expect, test, vi } from "vitest";
import { type CardKind, current, mayShow, onChange, want } from "./arbiter";

test("the most urgent card owns the screen, and the others hear of it after the task", async () => {
  const failed = vi.spyOn(console, "error").mockImplementation(() => {});
  const heard: (CardKind | null)[] = [];
  onChange(() => {
    throw new Error("a broken card");
  });
  onChange((owner) => heard.push(owner));

  expect(want("hit", true)).toBe(true);
  expect(want("ask", true)).toBe(true);
  expect(want("hit", true)).toBe(false);
  expect(heard).toEqual([]);
  await null;
  expect(heard).toEqual(["hit", "ask"]);

  want("react", true);
  expect([current(), mayShow("ask")]).toEqual(["react", false]);
  want("react", false);
  expect(mayShow("ask")).toBe(true);
  want("ask", false);
  want("hit", false);
  expect(want("toString" as CardKind, true)).toBe(false);
  await null;
  expect(heard.slice(2)).toEqual(["react", "ask", "hit", null]);
  expect(failed).toHaveBeenCalledTimes(6);
});
