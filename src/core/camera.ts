// Zoom and pan of a board's preview. Every canvas has a camera of its own, and nothing of it is stored or sent.
import type { BoardGrid, Geo } from "./board/types";
import { clamp, makeGeo } from "./geo";

/** Smallest zoom, at which the whole board fits the canvas. */
export const ZOOM_MIN = 1;
/** Largest zoom. */
export const ZOOM_MAX = 8;
/** What one notch of the wheel multiplies the zoom by. */
export const ZOOM_STEP = 1.25;

/** How far the board is moved. Never so far that the canvas shows more than the board, so 0 at zoom 1. */
export interface CameraPan {
  panX: number; // layout pixels, 0 or less
  panY: number; // likewise, down
}

/** What a camera keeps. */
export interface CameraState extends CameraPan {
  z: number; // zoom, 1 to 8
}

/** The pan held within what a canvas of w by h shows at zoom `z`; never -0. */
export function clampPan(panX: number, panY: number, w: number, h: number, z: number): CameraPan {
  return { panX: clamp(panX, -w * (z - 1), 0) + 0, panY: clamp(panY, -h * (z - 1), 0) + 0 };
}

/** A new state, zoomed by `factor`. What lies under the canvas's point (cx, cy) stays there, as far as the edges allow. */
export function zoomAnchored(
  state: Readonly<CameraState>,
  cx: number,
  cy: number,
  factor: number,
  w: number,
  h: number,
): CameraState {
  const z = clamp(state.z * factor, ZOOM_MIN, ZOOM_MAX);
  const r = z / state.z;
  return { z, ...clampPan(cx * (1 - r) + state.panX * r, cy * (1 - r) + state.panY * r, w, h, z) };
}

/** What a camera may be asked for while the view is locked. */
export type CameraGesture = "zoom" | "pan";

/** What the canvas's owner tells its camera. */
export interface CameraOptions {
  getSize: () => { w: number; h: number }; // the canvas now, in layout pixels
  getGrid: () => Pick<BoardGrid, "cell" | "ox" | "oy">; // the board's grid
  getFit: () => number; // scale at which the whole board fits the canvas
  canvas?: HTMLCanvasElement | null; // where to read wheel and pointer; none reads no input
  isLocked?: () => boolean; // gestures and calls change nothing now
  onLockedAttempt?: (kind: CameraGesture) => void; // one was refused for that
  onChange?: () => void; // zoom or pan changed: paint again
  canPanFrom?: (press: PointerEvent) => boolean; // whether a left-button press may pan; without it none does
}

/** One canvas's camera. It paints nothing. */
export interface Camera {
  geo: () => Geo; // for drawing the board now
  z: () => number; // the zoom
  isFit: () => boolean; // the whole board shows
  zoomAt: (cx: number, cy: number, factor: number) => void; // around a point of the canvas
  zoomBy: (factor: number) => void; // around its middle
  panBy: (dx: number, dy: number) => void; // layout pixels
  fit: () => void; // back to the whole board, locked or not
  rescale: (k: number) => void; // the canvas became k times as large; locked or not
  dispose: () => void; // stops reading input
}

/** A camera that shows the whole board. */
export function createCamera(opts: CameraOptions): Camera {
  const { getSize, getGrid, getFit, canvas, onChange } = opts;
  let state: CameraState = { z: ZOOM_MIN, panX: 0, panY: 0 };

  const commit = (next: CameraState) => {
    const isSame = next.z === state.z && next.panX === state.panX && next.panY === state.panY;
    state = next;
    if (!isSame) onChange?.();
  };
  const moveTo = (panX: number, panY: number) => {
    const { w, h } = getSize();
    commit({ z: state.z, ...clampPan(panX, panY, w, h, state.z) });
  };
  const isRefused = (kind: CameraGesture) => {
    if (!opts.isLocked?.()) return false;
    opts.onLockedAttempt?.(kind);
    return true;
  };

  const camera: Omit<Camera, "dispose"> = {
    geo: () => makeGeo(getGrid(), getFit() * state.z, state.panX, state.panY),
    z: () => state.z,
    isFit: () => state.z === ZOOM_MIN && state.panX === 0 && state.panY === 0,
    zoomAt: (cx, cy, factor) => {
      if (isRefused("zoom")) return;
      const { w, h } = getSize();
      commit(zoomAnchored(state, cx, cy, factor, w, h));
    },
    zoomBy: (factor) => {
      const { w, h } = getSize();
      camera.zoomAt(w / 2, h / 2, factor);
    },
    panBy: (dx, dy) => {
      if (!isRefused("pan")) moveTo(state.panX + dx, state.panY + dy);
    },
    fit: () => commit({ z: ZOOM_MIN, panX: 0, panY: 0 }),
    rescale: (k) => {
      if (Number.isFinite(k) && k > 0 && k !== 1) moveTo(state.panX * k, state.panY * k);
    },
  };
  const release = canvas ? readInput(canvas, camera, isRefused, opts.canPanFrom) : () => {};
  return { ...camera, dispose: release };
}

/** Pixels that one unit of a wheel's delta stands for: a pixel, a line or a page. */
const WHEEL_PX = [1, 33, 400];

/** Lets a canvas's wheel and pointer move its camera. Gives back what ends that. */
function readInput(
  canvas: HTMLCanvasElement,
  camera: Pick<Camera, "zoomAt" | "panBy">,
  isRefused: (kind: CameraGesture) => boolean,
  canPanFrom: CameraOptions["canPanFrom"],
): () => void {
  const stop = new AbortController();
  const { signal } = stop;
  let last: { x: number; y: number } | null = null; // where the drag is, while there is one

  canvas.addEventListener(
    "wheel",
    (turn) => {
      if (!turn.ctrlKey && !turn.metaKey) return; // the page scrolls
      turn.preventDefault();
      const px = turn.deltaY * (WHEEL_PX[turn.deltaMode] ?? 1);
      if (!px) return;
      const { left, top } = canvas.getBoundingClientRect();
      camera.zoomAt(turn.clientX - left, turn.clientY - top, ZOOM_STEP ** clamp(-px / 100, -1, 1));
    },
    { signal, passive: false },
  );
  canvas.addEventListener(
    "pointerdown",
    (press) => {
      const pans = press.button === 1 || (press.button === 0 && canPanFrom?.(press) === true);
      if (!pans || isRefused("pan")) return;
      last = { x: press.clientX, y: press.clientY };
      try {
        canvas.setPointerCapture(press.pointerId);
      } catch {
        // The pointer has gone already; the drag ends with its release.
      }
      press.preventDefault();
    },
    { signal },
  );
  canvas.addEventListener(
    "pointermove",
    (move) => {
      if (!last) return;
      const [dx, dy] = [move.clientX - last.x, move.clientY - last.y];
      last = { x: move.clientX, y: move.clientY };
      camera.panBy(dx, dy);
    },
    { signal },
  );
  const end = () => {
    last = null;
  };
  canvas.addEventListener("pointerup", end, { signal });
  canvas.addEventListener("pointercancel", end, { signal });
  return () => stop.abort();
}
