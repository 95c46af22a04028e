// Difficult and solid squares. No function changes the terrain it is given; null means that no square is left.
import { looseWhole, record } from "../read";
import type { BoardTerrain, GridPoint, PixelPoint, Square } from "./types";

/** Marked squares of both kinds on one map. */
export const TERRAIN_MAX = 6000;

const LOWEST = -1000;
const HIGHEST = 2000;

/** What a marked square is: difficult or solid. */
export type TerrainKind = "d" | "s";

/** A terrain to ask square by square. Made once for a walk, not for each step. */
export interface TerrainIndex {
  any: boolean; // there is at least one marked square
  at: (x: number, y: number) => TerrainKind | ""; // by the square's top-left corner; "" for open ground
}

/** One number for a square: a text would be built anew for each of the many look-ups of a walk. */
const keyOf = (x: number, y: number) => x * 1_000_000 + y;

/** A clean terrain from anything. */
export function sanitizeTerrain(raw: unknown): BoardTerrain | null {
  const { s, d } = record(raw);
  const taken = new Set<number>();
  const read = (list: unknown) => {
    const squares: Square[] = [];
    for (const entry of Array.isArray(list) ? list : []) {
      if (taken.size >= TERRAIN_MAX) break;
      if (!Array.isArray(entry) || entry.length < 2) continue;
      const [x, y] = [looseWhole(entry[0]), looseWhole(entry[1])];
      if (!isOnMap(x) || !isOnMap(y) || taken.has(keyOf(x, y))) continue;
      taken.add(keyOf(x, y));
      squares.push([x, y]);
    }
    return squares;
  };
  const solid = read(s); // first, so that a square in both lists is solid
  const difficult = read(d);
  return taken.size ? { d: difficult, s: solid } : null;
}

const isOnMap = (n: number) => n >= LOWEST && n <= HIGHEST;

interface MarkedSquare {
  x: number; // top-left corner
  y: number; // likewise
  kind: TerrainKind; // a square in both lists is solid
}

function marked(t: BoardTerrain | null | undefined): Map<number, MarkedSquare> {
  const squares = new Map<number, MarkedSquare>();
  for (const kind of ["d", "s"] as const) {
    const list = t?.[kind];
    for (const square of Array.isArray(list) ? list : []) {
      if (Array.isArray(square) && square.length > 1)
        squares.set(keyOf(square[0], square[1]), { x: square[0], y: square[1], kind });
    }
  }
  return squares;
}

function listed(squares: Iterable<MarkedSquare>): BoardTerrain | null {
  const lists: BoardTerrain = { d: [], s: [] };
  for (const { x, y, kind } of squares) lists[kind].push([x, y]);
  return sanitizeTerrain(lists);
}

/** The lookup of a terrain. A square in both lists is solid. */
export function terrainIndex(t: BoardTerrain | null | undefined): TerrainIndex {
  const squares = marked(t);
  return { any: squares.size > 0, at: (x, y) => squares.get(keyOf(x, y))?.kind ?? "" };
}

/** How many squares there are of each kind. */
export function terrainCount(t: BoardTerrain | null | undefined): { d: number; s: number } {
  return { d: t?.d?.length ?? 0, s: t?.s?.length ?? 0 };
}

/** The terrain with a rectangle painted, both corners included; "" clears it. */
export function terrainPaint(
  t: BoardTerrain | null | undefined,
  x0: number,
  y0: number,
  x1: number,
  y1: number,
  kind: TerrainKind | "",
): BoardTerrain | null {
  // A rectangle may span the whole board or lie beside it: only its part on the map is walked.
  const [left, right] = [Math.max(Math.min(x0, x1), LOWEST), Math.min(Math.max(x0, x1), HIGHEST)];
  const [top, bottom] = [Math.max(Math.min(y0, y1), LOWEST), Math.min(Math.max(y0, y1), HIGHEST)];
  const squares = marked(t);
  const isMark = kind === "d" || kind === "s"; // a caller's other word clears too
  for (const [key, square] of squares) {
    if (square.x < left || square.x > right || square.y < top || square.y > bottom) continue;
    if (isMark) square.kind = kind;
    else squares.delete(key);
  }
  if (isMark) {
    // And of that, no more new squares than a map can hold.
    let room = TERRAIN_MAX;
    for (let y = top; y <= bottom && room > 0; y++) {
      for (let x = left; x <= right && room > 0; x++) {
        if (squares.has(keyOf(x, y))) continue;
        squares.set(keyOf(x, y), { x, y, kind });
        room--;
      }
    }
  }
  return listed(squares.values());
}

/** The terrain moved with a turned or mirrored map: `fn` says where a square's centre goes, in squares. */
export function terrainMap(
  t: BoardTerrain | null | undefined,
  fn: (gx: number, gy: number) => PixelPoint,
): BoardTerrain | null {
  const moved = new Map<number, MarkedSquare>();
  for (const { x, y, kind } of marked(t).values()) {
    const centre = fn(x + 0.5, y + 0.5);
    const to = { x: Math.floor(centre.x), y: Math.floor(centre.y) };
    const key = keyOf(to.x, to.y);
    moved.set(key, { ...to, kind: moved.get(key)?.kind === "s" ? "s" : kind });
  }
  return listed(moved.values());
}

// An aim asks for one line after another over the same walls.
const walls = new WeakMap<readonly Square[], Set<number>>();

function wallsOf(solid: readonly Square[]): Set<number> {
  const known = walls.get(solid);
  if (known) return known;
  const squares = new Set(solid.map(([x, y]) => keyOf(x, y)));
  walls.set(solid, squares);
  return squares;
}

/** Whether a solid square stands between two creatures' centres. Neighbours always reach each other. */
export function lineBlocked(
  t: BoardTerrain | null | undefined,
  a: GridPoint | null | undefined,
  b: GridPoint | null | undefined,
): boolean {
  if (!t?.s?.length || !a || !b) return false;
  const distance = Math.hypot(b.gx - a.gx, b.gy - a.gy);
  if (distance <= 1) return false;
  const solid = wallsOf(t.s);
  // Half a square at each end is left out, so that both may stand on a painted edge.
  for (let along = 0.5; along <= distance - 0.5; along += 0.2) {
    const x = a.gx + ((b.gx - a.gx) * along) / distance;
    const y = a.gy + ((b.gy - a.gy) * along) / distance;
    if (solid.has(keyOf(Math.floor(x), Math.floor(y)))) return true;
  }
  return false;
}
