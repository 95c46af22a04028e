import { expect, test, vi } from "vitest";
import { createMapVideo } from "./video";

/** As much of a video element as a map needs. */
function element() {
  const heard = new Map<string, () => void>();
  const drawn: (() => void)[] = [];
  const el = {
    style: { opacity: "" },
    readyState: 4,
    ended: false,
    play: vi.fn(async () => {}),
    pause: vi.fn(),
    addEventListener: (type: string, fn: () => void) => heard.set(type, fn),
    requestVideoFrameCallback: (fn: () => void) => drawn.push(fn),
  };
  const draw = () => {
    for (const fn of drawn.splice(0)) fn();
  };
  return { el, heard, draw, isShown: () => el.style.opacity !== "0" };
}

test("at the end of a video its last frame stays until the first one of the next round has been drawn", () => {
  const [one, two] = [element(), element()];
  const film = createMapVideo({ video: one.el as never, video2: two.el as never, onDirty: () => {} });
  film.play("assets/river.webm");
  expect([one.isShown(), two.isShown()]).toEqual([true, false]);
  one.el.ended = true;
  one.heard.get("ended")?.();
  expect([one.isShown(), two.isShown(), two.el.play.mock.calls.length]).toEqual([true, true, 1]);
  two.draw();
  expect([one.isShown(), two.isShown()]).toEqual([false, true]);
});
