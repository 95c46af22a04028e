// How often each layer of a board is really painted, and what a frame costs.
import { h } from "../core/elements";

const KEPT = 12_000; // frames: a minute, on any screen
const REFRESH_MS = 500;

/** The counters that a view has from the start. */
export const LAYER_KEYS: Readonly<Record<string, readonly string[]>> = {
  table: ["map", "amb", "lights", "grid", "fxa", "minis", "filterWrites"],
  player: ["map", "amb", "lights", "grid", "fx", "minis"],
  dm: ["map", "amb", "lights", "grid", "fx", "minis"],
};

/** What was measured. Times are those of the last 12000 frames. */
export interface PerfStats {
  view: string; // whose
  frames: number; // since the page loaded, those that painted nothing too
  fps: number; // frames a second
  p50: number; // ms that half of the frames stay within
  p95: number; // ms that 95 of 100 stay within
  repaints: Record<string, number>; // layer to paints, since the page loaded
}

/** One view's monitor. */
export interface PerfMonitor {
  frameStart: (time: number) => void; // at the top of each frame that runs, with its time stamp in ms
  layer: (name: string) => void; // once for each real paint of that layer
  frameEnd: () => void; // closes the frame, also when it painted nothing
  stats: () => PerfStats; // until now
  hud: (on: boolean) => void; // shows or removes the readout in the page's corner
}

/** A monitor. Its readout shows at once when the page's address has perf=1 or the device's `jw_perf` is "1". */
export function createPerfMon(viewName: string): PerfMonitor {
  const known = Object.hasOwn(LAYER_KEYS, viewName) ? LAYER_KEYS[viewName] : [];
  const repaints = new Map((known ?? []).map((name) => [name, 0]));
  const intervals = new Float64Array(KEPT);
  const costs = new Float64Array(KEPT);
  let frames = 0;
  let lastTime = 0; // time stamp of the frame before; 0 before the first
  let startedAt = 0;
  let readout: HTMLElement | null = null;
  let refresh: ReturnType<typeof setInterval> | undefined;

  const stats = (): PerfStats => {
    const n = Math.min(frames, KEPT);
    const steps = intervals.subarray(0, n).filter((ms) => ms > 0);
    const mean = steps.reduce((sum, ms) => sum + ms, 0) / steps.length;
    return {
      view: viewName,
      frames,
      fps: steps.length ? Math.round(10_000 / mean) / 10 : 0,
      p50: percentile(costs, n, 0.5),
      p95: percentile(costs, n, 0.95),
      repaints: Object.fromEntries(repaints),
    };
  };

  const write = () => {
    if (!readout) return;
    const { fps, p50, p95 } = stats();
    const counts = [...repaints].map(([name, count]) => `${name}:${count}`).join(" ");
    readout.textContent = `${viewName} ${fps}fps  p50 ${p50}ms  p95 ${p95}ms  frames ${frames}\n${counts}`;
  };

  const hud = (on: boolean) => {
    if (!on) {
      clearInterval(refresh);
      refresh = undefined;
      readout?.remove();
      readout = null;
      return;
    }
    readout ??= makeReadout();
    write();
    refresh ??= setInterval(write, REFRESH_MS);
  };

  if (isWanted()) hud(true);
  return {
    frameStart: (time) => {
      startedAt = performance.now();
      intervals[frames % KEPT] = lastTime ? time - lastTime : 0;
      lastTime = time;
    },
    layer: (name) => {
      repaints.set(name, (repaints.get(name) ?? 0) + 1);
    },
    frameEnd: () => {
      costs[frames % KEPT] = performance.now() - startedAt;
      frames++;
    },
    stats,
    hud,
  };
}

/** The value that the share `p` of the first `n` stays below, to two decimals; 0 without any. Changes nothing. */
export function percentile(values: ArrayLike<number>, n: number, p: number): number {
  if (!n) return 0;
  const sorted = Float64Array.from(values).subarray(0, n).sort();
  return Math.round(100 * (sorted[Math.min(n - 1, Math.floor(n * p))] ?? 0)) / 100;
}

function isWanted(): boolean {
  try {
    return new URLSearchParams(location.search).get("perf") === "1" || localStorage.getItem("jw_perf") === "1";
  } catch {
    return false; // a page without storage has no switch there
  }
}

function makeReadout(): HTMLElement {
  const style =
    "position: fixed; z-index: 2147483647; top: 6px; left: 6px; padding: 4px 6px; white-space: pre; pointer-events: none; font: var(--t-meta)/1.4 var(--qd-measure); color: var(--qd-ok); background: var(--qd-recess)";
  const readout = h("div", { id: "jwPerfHud", style });
  document.body.append(readout);
  return readout;
}
