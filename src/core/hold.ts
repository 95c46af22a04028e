// A press that lasts: what a finger does in place of a right click. An iPhone tells a page of none, so it is timed here.

const HOLD = 500; // ms
const SLIP = 10; // px that a finger may move
const CLICK_WITHIN = 400; // ms after the finger has gone

/**
 * Swallows the click that ends a held press. What the press opened may lie under the finger by then, and would be pressed at
 * once.
 */
function swallowClick(): void {
  const done = new AbortController();
  const { signal } = done;
  const swallow = (event: MouseEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    done.abort();
  };
  addEventListener("click", swallow, { capture: true, signal });
  addEventListener("pointerdown", () => done.abort(), { capture: true, signal });
  for (const end of ["pointerup", "pointercancel"] as const) {
    addEventListener(end, () => setTimeout(() => done.abort(), CLICK_WITHIN), { capture: true, signal });
  }
}

/** Calls `fn` when the node is held for half a second; the click that follows is swallowed. Shorter taps stay taps. */
export function longPress(node: HTMLElement, fn: (event: PointerEvent) => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let from = { x: 0, y: 0 };
  const stop = () => clearTimeout(timer);

  node.style.setProperty("-webkit-user-select", "none"); // else a phone selects the text under the finger
  node.addEventListener("pointerdown", (event) => {
    stop();
    if (event.button) return;
    from = { x: event.clientX, y: event.clientY };
    timer = setTimeout(() => {
      swallowClick();
      fn(event);
    }, HOLD);
  });
  node.addEventListener("pointermove", ({ clientX, clientY }) => {
    if (Math.max(Math.abs(clientX - from.x), Math.abs(clientY - from.y)) > SLIP) stop();
  });
  for (const end of ["pointerup", "pointercancel", "pointerleave"] as const) node.addEventListener(end, stop);
  node.addEventListener("contextmenu", (event) => event.preventDefault());
}

/** Calls `fn` at a right click, and when a finger rests on the node. */
export function secondPress(node: HTMLElement, fn: () => void): void {
  let isMouse = true;
  node.addEventListener("pointerdown", ({ pointerType }) => {
    isMouse = pointerType === "mouse";
  });
  longPress(node, fn);
  node.addEventListener("contextmenu", () => isMouse && fn()); // other phones say so as well
}
