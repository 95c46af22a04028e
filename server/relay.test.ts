import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Guest } from "./keys";
import { openRelay } from "./relay";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const dm: Guest = { device: "desk", role: "dm" };
const mira: Guest = { device: "mira", role: "player" };
const rude: Guest = { device: "rude", role: "player" };

test("nobody speaks as another's window, also while that one sleeps", () => {
  const relay = openRelay(() => []);
  const isTaken = (cid: string, by: Guest) => relay.listener(cid, by, null) !== null;
  expect([isTaken("cdm", dm), isTaken("cmira", mira)]).toEqual([true, true]);
  vi.advanceTimersByTime(3_600_000);
  expect([...relay.listeners()]).toEqual([]);
  expect([isTaken("cdm", rude), isTaken("cmira", rude), isTaken("cmira", mira)]).toEqual([false, false, true]);
  // After a restart the first one to come has an id, but for the DM's.
  const again = openRelay(() => []);
  again.listener("cdm", rude, null);
  expect(again.listener("cdm", dm, null)?.guest).toBe(dm);
  expect(again.listener("cdm", rude, null)).toBeNull();
});
