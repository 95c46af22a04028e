// The lock of a map on the table: nothing but a second's hold on its corner opens it, so that no sleeve and no miniature does.
import type { ShowView } from "../showgeo";

const HOLD_MS = 1000;
const CLICK_WITHIN = 200; // ms after the finger has gone

/** The lock of one view. */
export interface Lock {
  close: () => void; // from now on touches do nothing
  stop: () => void; // the view goes
}

/** Whoever opened the lock still holds finger or key, above the controls that come back: letting go must press none of them. */
function ignoreRelease(): void {
  const over = new AbortController();
  const options = { capture: true, signal: over.signal };
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  const soon = () => setTimeout(() => over.abort(), CLICK_WITHIN);
  addEventListener("click", swallow, options);
  addEventListener("keydown", swallow, options); // a key that is held repeats itself
  for (const type of ["pointerup", "pointercancel", "keyup"]) addEventListener(type, soon, options);
}

/** Readies the corner of a view that is not locked. `changed` hears of every change. */
export function makeLock(v: Pick<ShowView, "s" | "root" | "say">, changed: () => void): Lock {
  const corner = v.root.querySelector<HTMLElement>("#mpUnlock")!;
  const words = corner.querySelector("span")!;
  let frame: number | null = null;

  const fill = (share: number) => corner.style.setProperty("--held", `${Math.round(share * 100)}%`);

  const letGo = () => {
    if (frame !== null) cancelAnimationFrame(frame);
    frame = null;
    fill(0);
  };

  const open = () => {
    letGo();
    ignoreRelease();
    v.s.locked = false;
    corner.hidden = true;
    v.say("Unlocked.");
    changed();
  };

  const hold = (event: Event) => {
    event.preventDefault();
    if (!v.s.locked || frame !== null) return;
    words.textContent = "Keep holding";
    const start = performance.now();
    const step = () => {
      const share = Math.min(1, (performance.now() - start) / HOLD_MS);
      fill(share);
      if (share === 1) open();
      else frame = requestAnimationFrame(step);
    };
    frame = requestAnimationFrame(step);
  };

  const release = () => {
    if (frame === null) return;
    letGo();
    words.textContent = "Hold for one second to unlock";
    v.say("Hold the lock for one second to unlock.");
  };

  const isPress = ({ key }: KeyboardEvent) => key === " " || key === "Enter";
  corner.addEventListener("pointerdown", (event) => {
    // A finger keeps its target, and would never be said to leave.
    if (corner.hasPointerCapture(event.pointerId)) corner.releasePointerCapture(event.pointerId);
    hold(event);
  });
  for (const type of ["pointerup", "pointerleave", "pointercancel", "blur"]) corner.addEventListener(type, release);
  corner.addEventListener("keydown", (event) => {
    if (!isPress(event)) return;
    if (event.repeat) event.preventDefault();
    else hold(event);
  });
  corner.addEventListener("keyup", (event) => isPress(event) && release());
  corner.addEventListener("contextmenu", (event) => event.preventDefault());

  return {
    close: () => {
      v.s.locked = true;
      corner.hidden = false;
      words.textContent = "Locked - hold to unlock";
      v.say("Locked. Touches do nothing now. Hold the lock in the corner for one second to unlock.");
      changed();
      corner.focus({ preventScroll: true });
    },
    stop: letGo,
  };
}
