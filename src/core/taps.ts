// The second tap of a double tap belongs to the first. It does nothing to what was not there then: a sheet that slid under the
// finger, the page that one uncovered, the next row of a list. And whatever spends something is pressed by it once.

/** How soon after a tap the next one is its second, ms. */
const SOON = 400;

/** For how long a tap is still meant for a button that has just gone by itself, ms. */
const LATE = 400;

/** How far from it at most, px. A finger that went elsewhere had something else in mind. */
const NEAR = 32;

const page = globalThis.window;
let last = { at: -SOON, x: 0, y: 0 };
let isSpent = false; // what lies under the finger is no longer what the last tap found, or has had its press
let seenAt = 0; // when it was drawn, ms; a finger that came down before that meant what was there
let isMouse = false;
let gone: { until: number; places: DOMRect[] } = { until: 0, places: [] }; // buttons that went by themselves

/** To be called when something else lies under the finger: a sheet opened or closed, or its content is another. */
export function swapped(): void {
  isSpent = true;
  seenAt = Number.POSITIVE_INFINITY;
  page?.requestAnimationFrame((now) => {
    seenAt = now;
  });
}

/**
 * To be called before something goes, or shows something else: unless a tap sent it away, one that comes too late for its
 * buttons presses nothing else.
 */
export function leaving(box: HTMLElement): void {
  const now = page?.performance.now() ?? 0;
  if (!page || now - last.at < SOON) return;
  gone = { until: now + LATE, places: [...box.querySelectorAll("button")].map((one) => one.getBoundingClientRect()) };
}

/** Has a double tap press an element once, or what stands in it. Not for what counts taps, such as "+". Answers the element. */
export function once<Made extends HTMLElement>(made: Made): Made {
  made.dataset.once = "";
  return made;
}

page?.addEventListener(
  "pointerdown",
  ({ pointerType }) => {
    isMouse = pointerType === "mouse";
  },
  { capture: true, passive: true },
);
page?.addEventListener(
  "click",
  (event) => {
    const { detail, timeStamp: at, clientX: x, clientY: y, target } = event;
    if (!detail) return; // a key, or the page itself
    const isNear = Math.hypot(x - last.x, y - last.y) < NEAR;
    // With a mouse the browser knows what a double click is, as its user has set it.
    const isSecond = isMouse ? detail > 1 : isNear && (at - last.at < SOON || at < seenAt);
    const isLate =
      at < gone.until &&
      gone.places.some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom);
    const isLost = isLate || (isSpent && isSecond);
    last = { at, x, y };
    if (isLost) {
      event.preventDefault();
      event.stopPropagation();
    } else isSpent = !!(target as Element).closest?.("[data-once]");
  },
  { capture: true },
);
