import { expect, test, vi } from "vitest";
import { onCutOff } from "./cutoff";
import type { LinkState } from "./types";

test("a link that is lost for a moment is no news, one that stays away is told once, and so is its return", () => {
  vi.useFakeTimers();
  let link: (state: LinkState) => void = () => {};
  const told: boolean[] = [];
  const onLinkChange = (fn: typeof link) => {
    link = fn;
    return () => {};
  };
  onCutOff({ onLinkChange }, (isCutOff) => told.push(isCutOff));
  link("lost");
  vi.advanceTimersByTime(2000);
  link("up");
  vi.advanceTimersByTime(9000);
  expect(told).toEqual([]);
  link("lost");
  vi.advanceTimersByTime(9000);
  link("up");
  link("up");
  expect(told).toEqual([true, false]);
  vi.useRealTimers();
});
