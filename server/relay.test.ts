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
  const isTaken = (cid: string, by: Guest) => relay.listener(cid, by) !== null;
  expect([isTaken("cdm", dm), isTaken("cmira", mira)]).toEqual([true, true]);
  vi.advanceTimersByTime(3_600_000);
  expect([...relay.listeners()]).toEqual([]);
  expect([isTaken("cdm", rude), isTaken("cmira", rude), isTaken("cmira", mira)]).toEqual([false, false, true]);
  // After a restart the first one to come has an id, but for the DM's.
  const again = openRelay(() => []);
  again.listener("cdm", rude);
  expect(again.listener("cdm", dm)?.guest).toBe(dm);
  expect(again.listener("cdm", rude)).toBeNull();
});

test("however many windows come, nobody gets another's, and a new key hears nothing through an old window", () => {
  const relay = openRelay(() => []);
  const desk = relay.listener("cdm", dm);
  for (let n = 0; n < 430; n++)
    for (let m = 0; m < 24; m++) relay.listener(`c${n}-${m}`, { device: `rude${n}`, role: "player" });
  expect(relay.listener("cdm", rude)).toBeNull();
  expect(relay.listener("cdm", dm)).toBe(desk);
  // A display that was opened with the players' key, in a browser that now has the DM's too.
  const screen = relay.listener("cscreen", { device: "desk", role: "player" });
  expect(relay.listener("cscreen", dm)).not.toBe(screen);
  expect(screen?.guest.role).toBe("player");
  // Nor once all of them are asleep.
  vi.advanceTimersByTime(3_600_000);
  expect([...relay.listeners()]).toEqual([]);
  expect(relay.listener("cdm", rude)).toBeNull();
});
