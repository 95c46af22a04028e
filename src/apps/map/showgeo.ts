// An open table view as a record, and where its map lies on the screen. The functions change numbers and draw nothing:
// whoever calls one asks for a redraw.
import type { Geo } from "../../core/board/types";
import { clamp } from "../../core/geo";
import type { CalibrationInForce } from "./calib";
import type { DecodedPicture } from "./images";
import { mod } from "./scale";
import type { ShowLayers } from "./showdraw";
import type { MeasureState } from "./showmeasure";
import { prefs } from "./store";
import type { MapRecord, SceneStep, TintId } from "./types";

/** The side panels. */
export type PanelName = "grid" | "light" | "measure";

/** One open table view. Picture pixels and px as in the map's record. */
export interface ShowState extends MeasureState {
  rec: MapRecord; // the map
  pic: DecodedPicture | null; // null for a blank grid
  calib: CalibrationInForce; // read again whenever the view changes its size
  W: number; // the view's width, px; 0 before the first layout
  H: number; // its height
  z: number; // zoom; 1 is true scale
  tx: number; // left edge of the picture on screen, px
  ty: number; // its upper edge
  cell: number; // side of a drawn square, picture pixels
  offX: number; // origin of the drawn grid, picture pixels
  offY: number; // likewise, down
  aligned: boolean; // the squares drawn are the picture's own; always so for a blank grid
  locked: boolean; // touches do nothing
  moving: boolean; // fingers or the wheel are at the map, which is painted the quick way
  panel: PanelName | null; // the open one
  tint: TintId; // the wash
  flash: number; // opacity of the lightning, 0 to 1
}

/** What the view is opened with. */
export interface ShowOptions {
  scene?: SceneStep | null; // where it was opened from
  onExit?: () => void; // it was left
  onAlign?: (rec: MapRecord) => void; // it was left to align the map's grid
}

/** The view as its panels and layers see it. Elements are found in `root` by their ids. */
export interface ShowView {
  s: ShowState; // the state
  opts: ShowOptions; // as opened
  root: HTMLElement; // the whole view
  layers: ShowLayers; // what it paints on
  say: (text: string) => void; // to screen readers
  showRail: () => void; // shows the controls, which hide again by themselves
  lightning: () => void; // at most one flash pattern a second
  exit: (silent?: boolean) => void; // once; `silent`: another map follows at once
}

const Z_MIN = 0.1;
const Z_MAX = 10;
const KEPT_ON_SCREEN = 96; // px of a picture that cannot be pushed away
const NEARLY_TRUE = 0.04; // a zoom this close to 1 is meant to be 1

/** Px a picture pixel. */
const pixelPx = (s: ShowState) => (s.z * s.calib.ppi) / s.cell;

/** Where the squares fall on screen, px: for `gridToPx` and `pxToGrid` of core/geo. */
export function geoOf(s: ShowState): Geo {
  const k = pixelPx(s);
  return { cell: s.z * s.calib.ppi, ox: s.offX * k + s.tx, oy: s.offY * k + s.ty, scale: k };
}

// ---------------------------------------------------------------- where the map lies

/** Px a picture pixel at which the whole picture fits the view. */
const fitting = (s: ShowState) => Math.min(s.W / s.rec.w, s.H / s.rec.h);

/** Settles the drawn grid, once the view's size is known. */
export function setupGeometry(s: ShowState): void {
  const { cellPx, offsetX, offsetY } = s.rec.grid;
  s.aligned = !s.pic || cellPx > 0;
  if (!s.pic) Object.assign(s, { cell: 100, offX: 0, offY: 0 });
  else if (s.aligned) Object.assign(s, { cell: cellPx, offX: offsetX, offY: offsetY });
  // The whole picture shows, under the screen's own inches.
  else Object.assign(s, { cell: s.calib.ppi / fitting(s), offX: 0, offY: 0 });
}

/** Puts the middle of a picture into the middle of the view; a blank grid begins in its corner. */
function centre(s: ShowState): void {
  const k = pixelPx(s);
  s.tx = s.pic ? (s.W - s.rec.w * k) / 2 : 0;
  s.ty = s.pic ? (s.H - s.rec.h * k) / 2 : 0;
}

/** Puts the map where it opens, at true scale. */
export function home(s: ShowState): void {
  s.z = 1;
  centre(s);
  snap(s);
}

/** Takes a new calibration. What lies in the middle of the view stays there. */
export function recalibrate(s: ShowState, calib: CalibrationInForce): void {
  const by = calib.ppi / s.calib.ppi;
  s.calib = calib;
  if (by === 1) return;
  if (s.aligned) scaleAbout(s, by, s.W / 2, s.H / 2);
  else s.cell *= by; // the picture keeps its size: its squares were the screen's inches, not its own
  snap(s);
}

// ---------------------------------------------------------------- moving the map

/** Keeps some of the picture on screen. The `clampPan` of core/camera is for previews of the shared board. */
export function clampPan(s: ShowState): void {
  if (!s.pic) return;
  const k = pixelPx(s);
  const [w, h] = [s.rec.w * k, s.rec.h * k];
  const rest = Math.min(KEPT_ON_SCREEN, w / 2, h / 2);
  s.tx = clamp(s.tx, rest - w, s.W - rest);
  s.ty = clamp(s.ty, rest - h, s.H - rest);
}

function scaleAbout(s: ShowState, by: number, cx: number, cy: number): void {
  s.tx = cx - (cx - s.tx) * by;
  s.ty = cy - (cy - s.ty) * by;
}

/** Zooms by a factor about a point, the view's middle when none is given. */
export function zoomAt(s: ShowState, f: number, cx = s.W / 2, cy = s.H / 2): void {
  const z = clamp(s.z * f, Z_MIN, Z_MAX);
  scaleAbout(s, z / s.z, cx, cy);
  s.z = z;
  clampPan(s);
}

/** Back to true scale about the middle. */
export function trueScale(s: ShowState): void {
  scaleAbout(s, 1 / s.z, s.W / 2, s.H / 2);
  s.z = 1;
  clampPan(s);
  snap(s);
}

/** Shows the whole picture. */
export function fit(s: ShowState): void {
  s.z = s.pic ? (fitting(s) * s.cell) / s.calib.ppi : 1;
  centre(s);
}

/** Whether a square is an inch. */
export function isTrue(s: ShowState): boolean {
  return Math.abs(s.z - 1) < 0.005;
}

/** How far to the nearest whole multiple; from halfway, back. */
function toLine(at: number, step: number): number {
  const past = mod(at, step);
  return past > step / 2 ? step - past : -past;
}

/** Brings the map's squares onto the screen's inches, where that is wanted and possible. */
export function snap(s: ShowState): void {
  if (!prefs().snap || !isTrue(s) || !s.aligned || s.rec.grid.type !== "square") return;
  const { cell, ox, oy } = geoOf(s);
  s.tx += toLine(ox, cell);
  s.ty += toLine(oy, cell);
}

/** The end of a gesture: what is almost true scale becomes it, then the map snaps. */
export function settle(s: ShowState): void {
  if (s.z !== 1 && Math.abs(s.z - 1) < NEARLY_TRUE) trueScale(s);
  else snap(s);
}
