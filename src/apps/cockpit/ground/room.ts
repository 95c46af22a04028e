// Where tokens can stand: on what the table shows.
import { anchorOf, centreOf } from "../../../combat/move";
import { sideOf } from "../../../combat/range";
import { terrainIndex } from "../../../core/board/terrain";
import type { BoardGrid, BoardMap, GridPoint, MapBase, Mini } from "../../../core/board/types";
import type { BoardMessage, TableView } from "../../../core/bus/types";
import { clamp } from "../../../core/geo";

/** A rectangle of whole squares. */
export interface Room {
  x: number; // first column
  y: number; // first row
  w: number; // columns
  h: number; // rows
}

/** The squares that the table shows whole: of the map, where there is one. `ratio`: its picture's width by its height. */
export function roomOf(
  { cell, ox, oy }: Pick<BoardGrid, "cell" | "ox" | "oy">,
  view: TableView,
  base: Pick<MapBase, "gx" | "gy" | "cellsAcross"> | null = null,
  ratio: number | null = null,
): Room {
  const [far, near] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  const left = Math.max(-ox / cell, base?.gx ?? near);
  const top = Math.max(-oy / cell, base?.gy ?? near);
  const right = Math.min((view.w - ox) / cell, base ? base.gx + base.cellsAcross : far);
  const bottom = Math.min((view.h - oy) / cell, base && ratio ? base.gy + base.cellsAcross / ratio : far);
  const SLACK = 0.1; // a sliver that is cut off costs nobody a square
  const [x, y] = [Math.ceil(left - SLACK) || 0, Math.ceil(top - SLACK) || 0]; // never -0
  return { x, y, w: Math.max(1, Math.floor(right + SLACK) - x), h: Math.max(1, Math.floor(bottom + SLACK) - y) };
}

const isWithin = ({ x, y, w, h }: Room, at: { x: number; y: number }, side: number) =>
  at.x >= x && at.y >= y && at.x + side <= x + w && at.y + side <= y + h;

/** The free place in a room that is nearest to a point; where all is full, the nearest one. */
function placeNear(
  room: Room,
  side: number,
  { gx, gy }: GridPoint,
  others: readonly Mini[],
  terrain: BoardMap["terrain"],
): GridPoint {
  const taken = others.map((mini) => ({ ...anchorOf(mini), side: sideOf(mini) }));
  const ground = terrainIndex(terrain);
  const isFree = (x: number, y: number) =>
    !taken.some((one) => x < one.x + one.side && one.x < x + side && y < one.y + one.side && one.y < y + side) &&
    !Array.from({ length: side * side }).some((_, i) => ground.at(x + (i % side), y + Math.floor(i / side)) === "s");
  const columns = Math.max(1, room.w - side + 1);
  const all = Array.from({ length: columns * Math.max(1, room.h - side + 1) }, (_, i) => {
    const at = { x: room.x + (i % columns), y: room.y + Math.floor(i / columns) };
    const centre = centreOf(at, side);
    return { at, centre, far: Math.hypot(centre.gx - gx, centre.gy - gy) };
  }).sort((a, b) => a.far - b.far);
  return (all.find(({ at }) => isFree(at.x, at.y)) ?? all[0]!).centre;
}

/** Stands these tokens around a point, each on a place of its own. */
export function gathered(
  party: readonly Mini[],
  to: GridPoint,
  minis: readonly Mini[],
  room: Room,
  terrain?: BoardMap["terrain"],
): Mini[] {
  const standing = minis.filter(({ id }) => !party.some((one) => one.id === id));
  return party.map((mini) => {
    const there = { ...mini, ...placeNear(room, sideOf(mini), to, standing, terrain) };
    standing.push(there);
    return there;
  });
}

/** Brings in whoever stands outside of a room, to the nearest free places. */
export function broughtIn(minis: readonly Mini[], room: Room): BoardMessage[] {
  const isInside = (mini: Mini) => isWithin(room, anchorOf(mini), sideOf(mini));
  const standing = minis.filter(isInside);
  return minis
    .filter((mini) => !isInside(mini))
    .map((mini) => {
      const { x, y, w, h } = room;
      const near = { gx: clamp(mini.gx, x, x + w), gy: clamp(mini.gy, y, y + h) };
      const there = { ...mini, ...placeNear(room, sideOf(mini), near, standing, undefined) };
      standing.push(there);
      return { t: "mini:move", id: mini.id, gx: there.gx, gy: there.gy };
    });
}
