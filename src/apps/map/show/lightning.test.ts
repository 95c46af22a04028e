import { expect, it, vi } from "vitest";
import type { ShowState } from "../showgeo";
import { makeLightning } from "./lightning";

it("flashes twice and fades, and never begins again within a second", () => {
  let now = 5000;
  let next = () => {};
  vi.spyOn(performance, "now").mockImplementation(() => now);
  vi.stubGlobal("requestAnimationFrame", (step: () => void) => {
    next = step;
    return 1;
  });
  const s = { flash: 0 } as ShowState;
  const { strike } = makeLightning({ s, layers: { redraw: () => {}, resize() {}, applyImage() {}, stop() {} } });
  const bright: boolean[] = [];
  for (let ms = 0; ms < 2000; ms += 10, now += 10) {
    strike(); // somebody hammers at the button
    next();
    bright.push(s.flash > 0.5);
  }
  const flashes = (part: boolean[]) => part.filter((is, i) => is && !part[i - 1]).length;
  expect([flashes(bright.slice(0, 100)), flashes(bright)]).toEqual([2, 4]);
});
