// A swipe sideways over the panes: to the next tab, or the one before.
import { $ } from "../../../../core/elements";
import { sheetOpen } from "../sheets";

const LEAST = 70; // px sideways
const MOST_DRIFT = 45; // px up or down
const LONGEST = 600; // ms
const EDGE = 20; // px at both sides, where the phone's own gesture begins

const NOT_HERE = "input, textarea, select, canvas, [contenteditable], .no-swipe";

/** Whether something around the touched element scrolls sideways by itself. */
function scrollsSideways(touched: Element): boolean {
  for (let at: Element | null = touched; at && at !== document.body; at = at.parentElement) {
    if (at.scrollWidth - at.clientWidth > 4 && /auto|scroll/.test(getComputedStyle(at).overflowX)) return true;
  }
  return false;
}

/** Whether a finger that came down there and went aside meant the tabs. */
function meansTabs(x: number, touched: Element): boolean {
  if (x < EDGE || x > innerWidth - EDGE || touched.closest(NOT_HERE)) return false;
  return (visualViewport?.scale ?? 1) <= 1.01 && !scrollsSideways(touched);
}

/** Calls `go` with 1 for a swipe to the left, which brings what lies to the right, and with -1 for one to the right. */
export function watchSwipes(go: (way: 1 | -1) => void): void {
  const panes = $("panes");
  let start: { x: number; y: number; at: number; touched: Element } | null = null;
  panes?.addEventListener(
    "touchstart",
    ({ touches: [touch, second], target, timeStamp: at }) => {
      // No more than this: every tap begins so, and asking for a place has the browser lay out the page.
      const isAlone = touch && !second && target instanceof Element;
      start = isAlone ? { x: touch.clientX, y: touch.clientY, at, touched: target } : null;
    },
    { passive: true },
  );
  panes?.addEventListener(
    "touchend",
    (event) => {
      const [touch] = event.changedTouches;
      const from = start;
      start = null;
      if (!from || !touch || event.timeStamp - from.at > LONGEST || sheetOpen()) return;
      const [dx, dy] = [touch.clientX - from.x, touch.clientY - from.y];
      if (Math.abs(dx) < LEAST || Math.abs(dy) > MOST_DRIFT || !meansTabs(from.x, from.touched)) return;
      go(dx < 0 ? 1 : -1);
    },
    { passive: true },
  );
}
