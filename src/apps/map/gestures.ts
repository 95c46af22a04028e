// Touch, pen, mouse and wheel on a map, read as taps, drags and pinches. Positions in px from the element's top-left corner.
import type { PixelPoint } from "../../core/board/types";

/** A drag that the owner takes for itself. */
export interface DragClaim {
  move: (x: number, y: number) => void; // at every move
  up: (x: number, y: number, tap: boolean) => void; // lifted; `tap`: it never travelled
  cancel: () => void; // a second finger made it a pinch
}

/** What the owner hears; leave out what it does not need. */
export interface GestureHandlers {
  enabled?: () => boolean; // false swallows everything
  ignored?: (event: PointerEvent) => void; // a press swallowed that way
  down?: (x: number, y: number) => DragClaim | null; // first finger down; null leaves the drag to `pan`
  pan?: (dx: number, dy: number) => void; // move the view, px
  zoom?: (factor: number, cx: number, cy: number) => void; // scale it about a point
  tap?: (x: number, y: number) => void; // a short press on one spot
  end?: () => void; // the last finger is up, or the wheel has stopped
}

/** How far a finger may travel and still tap, px. */
const TAP_SLOP = 8;
const WHEEL_REST_MS = 180;
const LINE_PX = 16; // a wheel that counts in lines

/** Two fingers: how far apart, and what lies between them. */
interface Pinch extends PixelPoint {
  apart: number;
}

/** Watches an element until `destroy`. */
export function gestures(element: HTMLElement, handlers: GestureHandlers): { destroy: () => void } {
  const fingers = new Map<number, PixelPoint>(); // in the order they came down
  let mode: "none" | "pan" | "claim" | "pinch" = "none";
  let claim: DragClaim | null = null;
  let hasTravelled = false;
  let start: PixelPoint = { x: 0, y: 0 };
  let pinch: Pinch = { x: 0, y: 0, apart: 1 };
  let resting: ReturnType<typeof setTimeout> | undefined;

  const isEnabled = () => handlers.enabled?.() !== false;
  const pointOf = (event: MouseEvent): PixelPoint => {
    const box = element.getBoundingClientRect();
    return { x: event.clientX - box.left, y: event.clientY - box.top };
  };
  const measure = (): Pinch => {
    const [a, b] = [...fingers.values()] as [PixelPoint, PixelPoint];
    return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2, apart: Math.hypot(b.x - a.x, b.y - a.y) || 1 };
  };

  const down = (event: PointerEvent) => {
    event.preventDefault();
    if (!isEnabled()) return handlers.ignored?.(event);
    if (event.pointerType === "mouse" && event.button !== 0) return;
    try {
      element.setPointerCapture(event.pointerId);
    } catch {
      // It has lifted already, or a script made it.
    }
    const at = pointOf(event);
    fingers.set(event.pointerId, at);
    if (fingers.size === 1) {
      [hasTravelled, start] = [false, at];
      claim = handlers.down?.(at.x, at.y) ?? null;
      mode = claim ? "claim" : "pan";
    } else if (fingers.size === 2) {
      claim?.cancel();
      [claim, mode, hasTravelled, pinch] = [null, "pinch", true, measure()];
    }
  };

  const move = (event: PointerEvent) => {
    const before = fingers.get(event.pointerId);
    if (!before) return;
    event.preventDefault();
    if (!isEnabled()) return;
    const at = pointOf(event);
    fingers.set(event.pointerId, at);
    hasTravelled ||= Math.hypot(at.x - start.x, at.y - start.y) > TAP_SLOP;
    if (mode === "claim") claim?.move(at.x, at.y);
    else if (mode === "pan" && hasTravelled) handlers.pan?.(at.x - before.x, at.y - before.y);
    else if (mode === "pinch" && fingers.size > 1) {
      const last = pinch;
      pinch = measure();
      handlers.zoom?.(pinch.apart / last.apart, pinch.x, pinch.y);
      handlers.pan?.(pinch.x - last.x, pinch.y - last.y);
    }
  };

  const lift = (event: PointerEvent) => {
    if (!fingers.delete(event.pointerId)) return;
    const [ended, held] = [mode, claim];
    if (!isEnabled()) {
      [mode, claim] = ["none", null];
      return;
    }
    if (fingers.size === 1 && mode === "pinch") mode = "pan"; // the finger that stays goes on pulling
    if (mode === "pinch") pinch = measure();
    if (fingers.size) return;
    [mode, claim] = ["none", null];
    const isTap = !hasTravelled && event.type === "pointerup";
    const { x, y } = pointOf(event);
    if (ended === "claim") held?.up(x, y, isTap);
    else if (ended === "pan" && isTap) handlers.tap?.(x, y);
    handlers.end?.();
  };

  const wheel = (event: WheelEvent) => {
    event.preventDefault();
    if (!isEnabled()) return;
    const { x, y } = pointOf(event);
    const px = event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? event.deltaY : event.deltaY * LINE_PX;
    handlers.zoom?.(1.0015 ** -px, x, y);
    clearTimeout(resting);
    resting = setTimeout(() => handlers.end?.(), WHEEL_REST_MS);
  };

  const ended = new AbortController();
  const options = { signal: ended.signal, passive: false };
  /** Nothing can be done about a finger that comes down while the browser still scrolls. */
  const swallow = (event: Event) => event.cancelable && event.preventDefault();
  element.addEventListener("pointerdown", down, options);
  element.addEventListener("pointermove", move, options);
  element.addEventListener("pointerup", lift, options);
  element.addEventListener("pointercancel", lift, options);
  element.addEventListener("wheel", wheel, options);
  for (const type of ["contextmenu", "touchstart"]) element.addEventListener(type, swallow, options);

  return {
    destroy: () => {
      ended.abort();
      clearTimeout(resting);
    },
  };
}
