// Real fingers on a phone's screen, as many as needed: the browser makes every event of them, the clicks of a tap included.
import type { Page } from "@playwright/test";

export interface Point {
  x: number; // pixels from the screen's left edge
  y: number; // from its top
}

export interface Fingers {
  /** The fingers that are on the screen now, and where. One more comes down, one less has lifted. */
  touch: (...points: Point[]) => Promise<void>;
  /** A still tap. */
  tap: (at: Point) => Promise<void>;
  /** A tap of somebody who has looked at what is new there: sooner it would be the second tap of a double tap. */
  lookAndTap: (at: Point) => Promise<void>;
  /** One finger, down at the first point and up at the last. */
  pull: (points: Point[], pauseMs?: number) => Promise<void>;
}

export async function fingersOn(page: Page): Promise<Fingers> {
  const devtools = await page.context().newCDPSession(page);
  let down: (Point & { id: number })[] = [];
  const touch = async (...points: Point[]) => {
    const before = down;
    down = points.map((point, id) => ({ ...point, id }));
    const lifted = before.slice(points.length);
    const [type, touchPoints] = lifted.length
      ? (["touchEnd", points.length ? lifted : []] as const)
      : ([points.length > before.length ? "touchStart" : "touchMove", down] as const);
    await devtools.send("Input.dispatchTouchEvent", { type, touchPoints });
  };
  const pull = async ([first, ...rest]: Point[], pauseMs = 0) => {
    if (!first) return;
    // A finger does not wait for the phone.
    const events = [touch(first)];
    for (const point of rest) {
      if (pauseMs) await new Promise((later) => setTimeout(later, pauseMs));
      events.push(touch(point));
    }
    await Promise.all([...events, touch()]);
  };
  const tap = (at: Point) => pull([at]);
  const lookAndTap = async (at: Point) => {
    await page.waitForTimeout(420);
    await tap(at);
  };
  return { touch, pull, tap, lookAndTap };
}
