// What fingers, keys and the device itself do to a map that shows.
import { gestures } from "../gestures";
import { tableScreen } from "../screen";
import { clampPan, type ShowView, settle, snap, trueScale, zoomAt } from "../showgeo";
import { claim, place } from "../showmeasure";
import { measureKeys } from "../showmeasure/keys";
import type { Rail } from "./rail";

/** What each key does; `step` is a square on the screen, px. */
const KEYS: Readonly<Record<string, (v: ShowView, step: number) => void>> = {
  ArrowLeft: ({ s }, step) => {
    s.tx += step;
  },
  ArrowRight: ({ s }, step) => {
    s.tx -= step;
  },
  ArrowUp: ({ s }, step) => {
    s.ty += step;
  },
  ArrowDown: ({ s }, step) => {
    s.ty -= step;
  },
  "+": ({ s }) => zoomAt(s, 1.25),
  "=": ({ s }) => zoomAt(s, 1.25),
  "-": ({ s }) => zoomAt(s, 0.8),
  "1": ({ s }) => trueScale(s),
};

/** Calls back whenever the screen's density changes: a window moved to another screen, or a page that is zoomed. */
function watchDensity(changed: () => void, signal: AbortSignal): void {
  const again = () => {
    changed();
    watchDensity(changed, signal);
  };
  globalThis
    .matchMedia?.(`(resolution: ${devicePixelRatio}dppx)`)
    .addEventListener("change", again, { once: true, signal });
}

/** Lets a view be moved until the signal comes. */
export function handle(v: ShowView, rail: Rail, signal: AbortSignal): void {
  const { s, root, layers } = v;

  const moved = () => {
    s.moving = true;
    layers.redraw();
  };
  const hands = gestures(root.querySelector<HTMLElement>("#mpSurface")!, {
    enabled: () => !s.locked,
    down: (x, y) => claim(v, x, y),
    pan: (dx, dy) => {
      s.tx += dx;
      s.ty += dy;
      clampPan(s);
      moved();
    },
    zoom: (factor, x, y) => {
      zoomAt(s, factor, x, y);
      moved();
    },
    tap: (x, y) => {
      if (s.tool && s.tool !== "ruler") place(v, x, y);
      else rail.toggle();
    },
    end: () => {
      s.moving = false;
      settle(s);
      layers.redraw();
      if (s.tool) rail.show(); // taps place areas now: the way to stop that must not stay hidden
    },
  });

  measureKeys(v, root.querySelector<HTMLElement>("#mpSurface")!);

  const press = (event: KeyboardEvent) => {
    const { key, target, defaultPrevented, altKey, ctrlKey, metaKey } = event;
    if (s.locked || defaultPrevented || altKey || ctrlKey || metaKey || !Object.hasOwn(KEYS, key)) return;
    if (target instanceof Element && target.matches("input, select, textarea")) return;
    event.preventDefault();
    KEYS[key]?.(v, s.z * s.calib.ppi);
    clampPan(s);
    snap(s);
    layers.redraw();
  };

  const size = new ResizeObserver(layers.resize);
  size.observe(root);
  watchDensity(layers.resize, signal);
  document.addEventListener("keydown", press, { signal });
  // The readout tells of a page that is pinched larger.
  globalThis.visualViewport?.addEventListener("resize", () => layers.redraw("measure"), { signal });
  document.addEventListener("visibilitychange", () => document.hidden || void tableScreen(), { signal }); // it was dropped
  signal.addEventListener("abort", () => {
    size.disconnect();
    hands.destroy();
  });
}
