// The arithmetic of true scale: how large a screen's pixels are, where a picture's own grid lies, how far a move is, and
// what an area covers. Pure.
import type { GridPoint, PixelPoint } from "../../core/board/types";
import { pointInPoly } from "../../core/geo";
import type { DiagonalRule, MapGrid } from "./types";

/** The remainder, from 0 up to m for negative values too. An ability's modifier is the `mod` of catalogue/data. */
export function mod(v: number, m: number): number {
  return ((v % m) + m) % m;
}

// ---------------------------------------------------------------- pixels an inch

const MM_PER_INCH = 25.4;
const CM_PER_INCH = 2.54;

/** Fewest px an inch that a screen can have: 30. */
export const PPI_MIN = 30;
/** Most px an inch that a screen can have: 600. */
export const PPI_MAX = 600;
/** A bank card in millimetres. */
export const CARD_MM: Readonly<{ w: number; h: number }> = { w: 85.6, h: 53.98 };

/** Whether a screen can have so many px an inch. */
export function validPpi(ppi: unknown): ppi is number {
  return typeof ppi === "number" && ppi >= PPI_MIN && ppi <= PPI_MAX;
}

/** What to assume before any calibration, by whether fingers point at the screen. */
export function guessPpi(coarsePointer: boolean): number {
  return coarsePointer ? 160 : 96;
}

/** The side of a card that lies across, in inches. */
const across = (portrait: boolean) => (portrait ? CARD_MM.h : CARD_MM.w) / MM_PER_INCH;

/** Px an inch, from the width of a box that a card covers. `portrait`: its short side lies across. */
export function ppiFromCard(boxWidthCss: number, portrait: boolean): number {
  return boxWidthCss / across(portrait);
}

/** Width of the box that a card covers, px. */
export function cardBoxWidth(ppi: number, portrait: boolean): number {
  return ppi * across(portrait);
}

/** Height of the box that a card covers, px. */
export function cardBoxHeight(ppi: number, portrait: boolean): number {
  return ppi * across(!portrait);
}

/** Px an inch, from the distance between two marks of a ruler. */
export function ppiFromRuler(markSpacingCss: number, unit: "in" | "cm"): number {
  return unit === "cm" ? markSpacingCss * CM_PER_INCH : markSpacingCss;
}

/** Distance between two marks of a ruler, px. */
export function rulerSpacing(ppi: number, unit: "in" | "cm"): number {
  return unit === "cm" ? ppi / CM_PER_INCH : ppi;
}

/** Px an inch, from the screen's size in px and its diagonal in inches; NaN for a diagonal that is none. */
export function ppiFromDiagonal(screenWCss: number, screenHCss: number, diagonalIn: number): number {
  return diagonalIn > 0 ? Math.hypot(screenWCss, screenHCss) / diagonalIn : Number.NaN;
}

/** What tells one screen from another, however it is turned: "1280x800@2". */
export function displayKey(screenW: number, screenH: number, dpr: number | undefined): string {
  const [w, h] = [Math.round(screenW), Math.round(screenH)];
  return `${Math.max(w, h)}x${Math.min(w, h)}@${Math.round((dpr || 1) * 100) / 100}`;
}

/** The scale in words. */
export function readout(zoom: number, calibrated: boolean): string {
  const scale = `1 square = ${zoom.toFixed(2)} in on this screen`;
  if (!calibrated) return `${scale} (estimated - calibrate for true scale)`;
  return Math.abs(zoom - 1) > 0.005 ? `${scale} (zoomed, not true scale)` : scale;
}

// ---------------------------------------------------------------- a picture's own grid

/** Smallest square that counts as a battle grid: 8 picture pixels. */
export const MIN_CELL = 8;

/** Where a picture's squares lie. */
export type Alignment = Pick<MapGrid, "cellPx" | "offsetX" | "offsetY">;

/** The grid of squares that large with a corner at a point; null when they are too small, or no number. */
const gridAt = (x: number, y: number, cellPx: number): Alignment | null =>
  cellPx >= MIN_CELL ? { cellPx, offsetX: mod(x, cellPx), offsetY: mod(y, cellPx) } : null;

/** How far two corners of one row or column are apart. The smaller difference is what the finger missed. */
const apart = (a: PixelPoint, b: PixelPoint) => Math.max(Math.abs(b.x - a.x), Math.abs(b.y - a.y));

/** The grid through two corners of one row or column, n squares apart; null when its squares come out too small. */
export function alignFromTwoPoints(a: PixelPoint | null, b: PixelPoint | null, n: number): Alignment | null {
  const squares = Math.round(n);
  return a && b && squares >= 1 ? gridAt(a.x, a.y, apart(a, b) / squares) : null;
}

/** How many squares probably lie between two corners; at least 1. */
export function squaresBetween(a: PixelPoint, b: PixelPoint, cellPx: number): number {
  return cellPx > 0 ? Math.max(1, Math.round(apart(a, b) / cellPx)) : 1;
}

/** The grid of a box over three by three squares, by its top-left corner and side; null when too small. */
export function alignFromBox(x: number, y: number, side: number): Alignment | null {
  return gridAt(x, y, side / 3);
}

/** The grid of a picture that is so many squares wide; null when they are too small. */
export function alignFromCount(imageW: number, cols: number): Alignment | null {
  const squares = Math.round(cols);
  return squares >= 1 ? gridAt(0, 0, imageW / squares) : null;
}

// ---------------------------------------------------------------- moves and areas, in squares

/** How many squares a move counts. */
export function squaresMoved(dx: number, dy: number, rule: DiagonalRule): number {
  const [x, y] = [Math.abs(Math.round(dx)), Math.abs(Math.round(dy))];
  const diagonals = Math.min(x, y);
  return Math.max(x, y) + (rule === "alternate" ? Math.floor(diagonals / 2) : 0);
}

/** The shapes of an area. */
export type TemplateKind = "cone" | "sphere" | "cube" | "line" | "cylinder";

/** Names of an area's shapes, in the order to offer them. */
export const TEMPLATE_NAMES: Readonly<Record<TemplateKind, string>> = {
  cone: "Cone",
  sphere: "Sphere",
  cube: "Cube",
  line: "Line",
  cylinder: "Cylinder",
};

/** An area on the map. It begins on a crossing of lines: its point, in squares from the grid's origin. */
export interface Template extends GridPoint {
  type: TemplateKind; // its shape
  ft: number; // length, side or radius, feet
  widthFt?: number; // a line's width, feet; 5
  heightFt?: number; // a cylinder's height, feet; its radius
  angle?: number; // direction in radians, 0 to the right and growing clockwise on screen
}

/** An outline around the area's origin, squares. */
export type TemplateShape =
  | { circle: number; poly?: undefined } // radius
  | { poly: [x: number, y: number][]; circle?: undefined };

/** Areas measure 5 feet a square on every map. */
const squares = (ft: number) => ft / 5;

/** The corners of an area that points to the right, for its length and a line's width in squares. */
const CORNERS: Readonly<Record<"cone" | "cube" | "line", (s: number, w: number) => [x: number, y: number][]>> = {
  cone: (s) => [
    [0, 0],
    [s, -s / 2],
    [s, s / 2],
  ],
  cube: (s) => [
    [0, 0],
    [s, 0],
    [s, s],
    [0, s],
  ],
  line: (s, w) => [
    [0, -w / 2],
    [s, -w / 2],
    [s, w / 2],
    [0, w / 2],
  ],
};

/** An area's outline. */
export function templateShape(t: Template): TemplateShape {
  const { type, ft, widthFt, angle = 0 } = t;
  if (type === "sphere" || type === "cylinder") return { circle: squares(ft) };
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const corners = CORNERS[type](squares(ft), squares(widthFt || 5));
  return { poly: corners.map(([x, y]) => [x * cos - y * sin, x * sin + y * cos]) };
}

/** Where an area's turning handle stands, from its origin. */
export function templateHandle({ ft, angle = 0 }: Template): [x: number, y: number] {
  return [squares(ft) * Math.cos(angle), squares(ft) * Math.sin(angle)];
}

/** Whether a point of the map lies in an area. The board's areas have another cube and no wide line: see core/board/areas. */
export function templateHits(t: Template, at: GridPoint): boolean {
  const [x, y] = [at.gx - t.gx, at.gy - t.gy];
  const { circle, poly } = templateShape(t);
  return poly ? pointInPoly(x, y, poly) : x * x + y * y <= circle * circle;
}

/** An area's name: "20 ft radius sphere". */
export function templateLabel({ type, ft, widthFt, heightFt }: Template): string {
  if (type === "sphere") return `${ft} ft radius sphere`;
  if (type === "cylinder") return `${ft} ft radius, ${heightFt || ft} ft high cylinder`;
  if (type === "line") return `${ft} x ${widthFt || 5} ft line`;
  return `${ft} ft ${type}`;
}
