// The few things that the display does by itself: full screen, two keys, and a pointer that hides.
import { isLead } from "../authority";
import type { Display } from "../display";
import { isZoomOff } from "./calibration";
import { toast } from "./toast";
import { requestWake } from "./wake";

const HINT_MS = 8000;
const POINTER_MS = 3000;

const RESET_KEYS: ReadonlySet<string> = new Set(["0", "Digit0", "Numpad0"]);
const ZOOM_KEYS: ReadonlySet<string> = new Set([
  ...RESET_KEYS,
  ...["+", "-", "=", "Equal", "Minus", "NumpadAdd", "NumpadSubtract"],
]);

function enterFullscreen(): void {
  if (document.fullscreenElement) return;
  // A browser may refuse or know no full screen; the hint stays.
  document.documentElement.requestFullscreen?.().catch(() => {});
}

function hideHint(): void {
  setTimeout(() => {
    document.getElementById("hint")?.classList.add("gone");
  }, HINT_MS);
}

function toggleGrid({ bus, state }: Display): void {
  if (!isLead(bus)) return;
  bus.send({ t: "grid", g: { on: !state.grid.on } });
  toast(state.grid.on ? "GRID ON" : "GRID OFF"); // the message has reached this window's board already
}

function onKey(d: Display, event: KeyboardEvent): void {
  const isOneOf = (keys: ReadonlySet<string>) => keys.has(event.key) || keys.has(event.code);
  if (event.ctrlKey || event.metaKey) {
    // Zoom would change how large a square is; only the way back to the calibrated one is open.
    if (isOneOf(ZOOM_KEYS) && !(isZoomOff() && isOneOf(RESET_KEYS))) event.preventDefault();
    return;
  }
  if (event.altKey) return;
  const key = event.key.toLowerCase();
  if (key === "f") enterFullscreen();
  else if (key === "g" && event.shiftKey && !event.repeat) toggleGrid(d);
  else return;
  event.preventDefault();
}

/** Wires keys, clicks, the pointer that hides itself, and full screen. Once, at the start. */
export function wireControls(d: Display): void {
  let hiding: ReturnType<typeof setTimeout> | undefined;
  const showPointer = () => {
    document.body.classList.remove("nocursor");
    clearTimeout(hiding);
    hiding = setTimeout(() => document.body.classList.add("nocursor"), POINTER_MS);
  };
  showPointer();
  hideHint();
  addEventListener("mousemove", showPointer);
  addEventListener("click", enterFullscreen);
  addEventListener("keydown", (event) => onKey(d, event));
  addEventListener("wheel", (event) => event.ctrlKey && event.preventDefault(), { passive: false });
  addEventListener("pointerdown", () => void requestWake());
  document.addEventListener("visibilitychange", () => void requestWake());
  document.addEventListener("fullscreenchange", () => {
    if (document.fullscreenElement) return;
    document.getElementById("hint")?.classList.remove("gone");
    hideHint();
  });
}
