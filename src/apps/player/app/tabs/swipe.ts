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

function mayStart({ touches, target }: TouchEvent): boolean {
  const [touch, second] = touches;
  if (!touch || second || !(target instanceof Element) || target.closest(NOT_HERE)) return false;
  if (touch.clientX < EDGE || touch.clientX > innerWidth - EDGE) return false;
  return (visualViewport?.scale ?? 1) <= 1.01 && !scrollsSideways(target);
}

/** Calls `go` with 1 for a swipe to the left, which brings what lies to the right, and with -1 for one to the right. */
export function watchSwipes(go: (way: 1 | -1) => void): void {
  const panes = $("panes");
  let start: { x: number; y: number; at: number } | null = null;
  panes?.addEventListener(
    "touchstart",
    (event) => {
      const [touch] = event.touches;
      start = touch && mayStart(event) ? { x: touch.clientX, y: touch.clientY, at: event.timeStamp } : null;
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
      if (Math.abs(dx) >= LEAST && Math.abs(dy) <= MOST_DRIFT) go(dx < 0 ? 1 : -1);
    },
    { passive: true },
  );
}
