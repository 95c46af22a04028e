// The campaign's world map as the table server keeps it: one document, always saved whole. Every read of it goes through
// `sanitizeState`. Lengths and points are whole pixels of the full-size picture, from its top-left corner.
// Shapes, pins and groups are replaced and never edited in place, so that the undo history can share them.
import { randomDigits } from "../core/chance";
import { clamp } from "../core/geo";
import { PIN_PIGMENTS } from "../core/palette/pigments";
import { asText, isRecord, looseWhole, record, staysInside } from "../core/read";

/** The document. */
export interface WorldMapState {
  v: 1; // version of the format
  image: string | null; // picture path under "assets/" or "worldmap/"; null while no map is chosen
  w: number; // the picture's width, 1 to 100000; 0 without one
  h: number; // its height, likewise
  reveals: RevealShape[]; // what lifts the fog and lays it back, later ones winning; at most 2000
  pins: MapPin[]; // later ones are drawn on top; at most 500
  groups: RevealGroup[]; // in the order made; at most 100
}

/** A point on the picture. */
export type MapPoint = [x: number, y: number];

/** A shape of the fog. */
export type RevealShape = BrushShape | RectShape | PolyShape;

/** What every shape has. */
export interface ShapeBase {
  id: string; // at most 20 characters; merges find the shape by it
  m?: "hide"; // lays the fog back instead of lifting it
  g?: string; // id of its group; the shape counts only while that is on
}

/** A brush stroke. */
export interface BrushShape extends ShapeBase {
  t: "brush";
  r: number; // radius, 1 to 5000
  pts: MapPoint[]; // the line of its middle, 1 to 600 points
}

/** A rectangle. */
export interface RectShape extends ShapeBase {
  t: "rect";
  x: number; // left edge
  y: number; // top edge
  w: number; // at least 1
  h: number; // at least 1
}

/** A closed polygon. */
export interface PolyShape extends ShapeBase {
  t: "poly";
  pts: MapPoint[]; // its corners, 3 to 600
}

/** A marked place. */
export interface MapPin {
  id: string; // at most 20 characters
  x: number; // the place
  y: number; // likewise, down
  name: string; // drawn beside it, at most 60 characters; may be empty
  note: string; // the DM's own, at most 400 characters; never sent to players
  pnote: string; // for the players, at most 400 characters
  color: string; // one of the six pin colours, letter by letter
  revealed: boolean; // players see it
}

/** Shapes that are switched on and off together. */
export interface RevealGroup {
  id: string; // at most 20 characters
  name: string; // the DM's, at most 60 characters
  on: boolean; // false: its shapes count for nothing
}

/** Shapes in a document. */
export const SHAPE_CAP = 2000;
/** Points of one shape. */
export const STROKE_PT_CAP = 600;
/** Pins in a document. */
export const PIN_CAP = 500;
/** Groups in a document. */
export const GROUP_CAP = 100;
/** Largest body of a save, in bytes of UTF-8: 16 MiB. */
export const SAVE_BYTES_MAX: number = 16 * 1024 * 1024;

/** Coordinates while there is no picture to hold them. */
const SIDE_MAX = 100_000;

const ID_MAX = 20;

// ---------------------------------------------------------------- reading

type Fields = Readonly<Record<string, unknown>>;
type Size = Pick<WorldMapState, "w" | "h">;

/** A whole number within its limits, from a number, a flag or a numeric text. */
function whole(value: unknown, low: number, high: number, fallback: number): number {
  const n = looseWhole(value);
  return Number.isNaN(n) ? fallback : clamp(n, low, high);
}

/** A clean document from anything. Never fails and leaves its argument alone. The board's is in core/board/state. */
export function sanitizeState(raw: unknown): WorldMapState {
  const r = record(raw);
  const size = { w: whole(r.w, 1, SIDE_MAX, 0), h: whole(r.h, 1, SIDE_MAX, 0) };
  const picture = isMapPicture(r.image) && size.w && size.h ? { image: r.image, ...size } : null;
  const bounds = picture ?? { w: SIDE_MAX, h: SIDE_MAX };
  const groups = listOf(r.groups, GROUP_CAP, readGroup);
  const ids = new Set(groups.map(({ id }) => id));
  return {
    ...blankState(),
    ...picture,
    reveals: listOf(r.reveals, SHAPE_CAP, (shape) => readShape(shape, bounds, ids)),
    pins: listOf(r.pins, PIN_CAP, (pin) => readPin(pin, bounds)),
    groups,
  };
}

/** Whether a map may show this picture: a file of the table's two folders, and no way out of them. */
function isMapPicture(path: unknown): path is string {
  return typeof path === "string" && /^(?:assets|worldmap)\//.test(path) && staysInside(path);
}

/** The entries that read well among the first `max`. */
function listOf<Entry>(raw: unknown, max: number, read: (entry: Fields) => Entry | null): Entry[] {
  const entries = Array.isArray(raw) ? raw.slice(0, max) : [];
  return entries.flatMap((entry) => (isRecord(entry) ? (read(entry) ?? []) : []));
}

/** An id as text, or a new one. */
const readId = (id: unknown, prefix: "r" | "p" | "g") => (id ? asText(id).slice(0, ID_MAX) : "") || uid(prefix);

const readGroup = ({ id, name, on }: Fields): RevealGroup => ({
  id: readId(id, "g"),
  name: asText(name || "group").slice(0, 60),
  on: on !== false,
});

function readPin(r: Fields, { w, h }: Size): MapPin {
  const words = (value: unknown, max: number) => asText(value || "").slice(0, max);
  return {
    id: readId(r.id, "p"),
    x: whole(r.x, -w, 2 * w, 0),
    y: whole(r.y, -h, 2 * h, 0),
    name: words(r.name, 60),
    note: words(r.note, 400),
    pnote: words(r.pnote, 400),
    color: PIN_PIGMENTS.find((color) => color === r.color) ?? PIN_PIGMENTS[0],
    revealed: r.revealed === true,
  };
}

function readShape(r: Fields, size: Size, groups: ReadonlySet<string>): RevealShape | null {
  const { w, h } = size;
  const base: ShapeBase = {
    id: readId(r.id, "r"),
    ...(r.m === "hide" && { m: r.m }),
    ...(typeof r.g === "string" && groups.has(r.g) && { g: r.g }),
  };
  if (r.t === "rect")
    return {
      ...base,
      t: r.t,
      x: whole(r.x, -w, 2 * w, 0),
      y: whole(r.y, -h, 2 * h, 0),
      w: whole(r.w, 1, 2 * w, 1),
      h: whole(r.h, 1, 2 * h, 1),
    };
  const pts = readPoints(r.pts, size);
  if (r.t === "brush") return pts.length ? { ...base, t: r.t, r: whole(r.r, 1, 5000, 20), pts } : null;
  return r.t === "poly" && pts.length >= 3 ? { ...base, t: r.t, pts } : null;
}

function readPoints(raw: unknown, { w, h }: Size): MapPoint[] {
  const points: MapPoint[] = [];
  // A plain loop: a map may have a million of them, and a phone reads them again after every change.
  for (const point of Array.isArray(raw) ? raw.slice(0, STROKE_PT_CAP) : [])
    if (Array.isArray(point) && point.length >= 2)
      points.push([whole(point[0], -w, 2 * w, 0), whole(point[1], -h, 2 * h, 0)]);
  return points;
}

// ---------------------------------------------------------------- working with it

/** A document without a map. */
export function blankState(): WorldMapState {
  return { v: 1, image: null, w: 0, h: 0, reveals: [], pins: [], groups: [] };
}

/** A new id: `prefix` and seven random characters. */
export function uid(prefix: "r" | "p" | "g"): string {
  return prefix + randomDigits(7);
}

/** The shapes that count, in their order. */
export function activeShapes({ reveals, groups }: WorldMapState): RevealShape[] {
  const off = new Set(groups.filter(({ on }) => !on).map(({ id }) => id));
  return off.size ? reveals.filter(({ g }) => g === undefined || !off.has(g)) : [...reveals];
}

/** The topmost of some shapes at a point; `tolerance` widens them. Null when none is there. */
export function shapeAt(shapes: readonly RevealShape[], x: number, y: number, tolerance: number): RevealShape | null {
  return shapes.findLast((shape) => isAt(shape, x, y, tolerance)) ?? null;
}

function isAt(shape: RevealShape, x: number, y: number, tolerance: number): boolean {
  if (shape.t === "rect") {
    const within = (at: number, from: number, length: number) =>
      at >= from - tolerance && at <= from + length + tolerance;
    return within(x, shape.x, shape.w) && within(y, shape.y, shape.h);
  }
  if (shape.t === "poly") return isInside(shape.pts, x, y);
  const reach = shape.r + tolerance;
  return shape.pts.some(([ax, ay], i) => {
    const [bx, by] = shape.pts[i + 1] ?? [ax, ay];
    return distToSeg(x, y, ax, ay, bx, by) <= reach;
  });
}

/** Whether a polygon holds a point: an odd number of its edges lies to the right of it. */
function isInside(corners: readonly MapPoint[], x: number, y: number): boolean {
  let before = corners.at(-1);
  let inside = false;
  for (const corner of corners) {
    const [[ax, ay], [bx, by]] = [corner, before ?? corner];
    if (ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax) inside = !inside;
    before = corner;
  }
  return inside;
}

/** Distance of a point from a line between two others. */
export function distToSeg(px: number, py: number, ax: number, ay: number, bx: number, by: number): number {
  const [dx, dy] = [bx - ax, by - ay];
  const along = clamp(((px - ax) * dx + (py - ay) * dy) / (dx * dx + dy * dy || 1), 0, 1);
  return Math.hypot(px - ax - along * dx, py - ay - along * dy);
}

// ---------------------------------------------------------------- what the table server takes and gives

/** A copy that can be put back, by a POST of its name to "/api/worldmap-restore" with the DM's key. */
export interface WorldMapBackup {
  name: string; // names it to the server
  when?: number; // when it was made, Unix seconds
  reveals?: number; // how many shapes it has
  pins?: number; // how many pins
}
