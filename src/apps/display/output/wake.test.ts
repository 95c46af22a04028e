import { expect, test, vi } from "vitest";
import { requestWake, wake } from "./wake";

test("the word that the screen may sleep goes by itself: nobody has a mouse there", async () => {
  vi.useFakeTimers();
  const plate = { hidden: true, textContent: "", addEventListener: () => {} };
  vi.stubGlobal("document", { visibilityState: "visible", createElement: () => plate, body: { append: () => {} } });
  vi.stubGlobal("navigator", {});
  await requestWake();
  expect([wake.warned, plate.hidden, plate.textContent]).toEqual([true, false, expect.stringContaining("may sleep")]);
  vi.advanceTimersByTime(60_000);
  await requestWake();
  expect(plate.hidden).toBe(true);
  vi.useRealTimers();
});
