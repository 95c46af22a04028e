import { expect, test, vi } from "vitest";
import { createPerfMon, percentile } from "./perf";

test("a monitor counts paints and frames, and knows what the last minute's frames cost", () => {
  let clock = 0;
  vi.spyOn(performance, "now").mockImplementation(() => clock);
  const perf = createPerfMon("player");
  const repaints = { map: 0, amb: 0, lights: 0, grid: 0, fx: 0, minis: 0 };
  expect(perf.stats()).toEqual({ view: "player", frames: 0, fps: 0, p50: 0, p95: 0, repaints });
  const frames = (count: number, cost: (n: number) => number) => {
    for (let n = 1; n <= count; n++) {
      clock += 20;
      perf.frameStart(clock);
      clock += cost(n);
      perf.frameEnd();
      clock -= cost(n);
    }
  };
  frames(10, (n) => n);
  perf.layer("map");
  perf.layer("new");
  expect(perf.stats()).toMatchObject({ frames: 10, fps: 50, p50: 6, p95: 10, repaints: { map: 1, fx: 0, new: 1 } });
  frames(12_000, () => 3);
  expect(perf.stats()).toMatchObject({ frames: 12_010, fps: 50, p50: 3, p95: 3 });
  expect(createPerfMon("toString").stats().repaints).toEqual({});
  expect(percentile([3, 1, 9], 2, 0.99)).toBe(3);
});
