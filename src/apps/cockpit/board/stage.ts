// What the parts of the drawn board share. They take this record as their first argument.
import type { Fx, Geo, GridPoint, Light, Mini, Square } from "../../../core/board/types";
import type { Camera } from "../../../core/camera";
import { gridToPx, makeGeo } from "../../../core/geo";
import { findById } from "../../../core/read";
import { fxHit } from "../../../table/effects";
import { miniHit } from "../../../table/minis";
import type { BoardPainter } from "../../../table/painter";
import type { Brush } from "../ground";
import type { Cockpit } from "../types";

/** Something on the board that can be picked up. */
export type Thing = { kind: "mini"; one: Mini } | { kind: "fx"; one: Fx } | { kind: "light"; one: Light };

/** A part of the board, in pixels of the table display. */
type Extent = { x: number; y: number; w: number; h: number };

/** The drawn board with the state of its tools. None of it outlives a reload. */
export interface Stage {
  w: Cockpit;
  canvas: HTMLCanvasElement;
  camera: Camera;
  painter: BoardPainter;
  cssW: number; // size of the canvas in layout pixels
  cssH: number; // likewise
  dpr: number; // device pixels for each
  extent: Extent | null; // what the window fitted last
  carried: { id: string; at: GridPoint } | null; // what follows the pointer, and where it is
  pointer: GridPoint | null; // where the pointer is over the board; null beside it
  cursor: Square | null; // the square that the arrow keys have come to; null while they are not used
  fog: Brush; // the brush of each tool
  ground: Brush;
  area: Pick<Fx, "shape" | "sizeFt" | "style" | "mode">; // the next area
  light: Light["kind"]; // the next light
}

/**
 * The part of the board that the window fits, in pixels of the table display: all that the display shows, all of the map, and
 * the tokens that would lie beyond the canvas, as after a map with larger squares. Nothing shifts under a drag.
 */
function extentOf(stage: Stage): Extent {
  const { w, painter, cssW, cssH } = stage;
  if (stage.carried && stage.extent) return stage.extent;
  const geo = makeGeo(w.desk.board.grid);
  const map = painter.mapRect(geo);
  let left = Math.min(0, map?.x ?? 0);
  let top = Math.min(0, map?.y ?? 0);
  let right = Math.max(w.view.w, map ? map.x + map.w : 0);
  let bottom = Math.max(w.view.h, map ? map.y + map.h : 0);
  const fit = Math.min(cssW / (right - left), cssH / (bottom - top)) || 1;
  const aside = (cssW / fit - (right - left)) / 2;
  const above = (cssH / fit - (bottom - top)) / 2;
  const seen = { left: left - aside, top: top - above, right: right + aside, bottom: bottom + above };
  for (const { gx, gy, cells } of w.desk.board.minis) {
    const { x, y } = gridToPx(geo, gx, gy);
    const isSeen = x >= seen.left && x <= seen.right && y >= seen.top && y <= seen.bottom;
    if (isSeen) continue;
    const half = (cells * geo.cell) / 2;
    [left, right] = [Math.min(left, x - half), Math.max(right, x + half)];
    [top, bottom] = [Math.min(top, y - half), Math.max(bottom, y + half)];
  }
  stage.extent = { x: left, y: top, w: right - left, h: bottom - top };
  return stage.extent;
}

/** How much smaller than on the table display the whole board is here. */
export function fitOf(stage: Stage): number {
  const whole = extentOf(stage);
  return Math.min(stage.cssW / whole.w, stage.cssH / whole.h) || 1;
}

/** The grid as the camera takes it, so that the whole board stands in the middle of the canvas. */
export function gridOf(stage: Stage): { cell: number; ox: number; oy: number } {
  const { cell, ox, oy } = stage.w.desk.board.grid;
  const whole = extentOf(stage);
  const fit = fitOf(stage);
  return {
    cell,
    ox: ox - whole.x + (stage.cssW / fit - whole.w) / 2,
    oy: oy - whole.y + (stage.cssH / fit - whole.h) / 2,
  };
}

/** A finger covers this much around its middle, in pixels. */
const FINGER_PX = 22;

/** The token under a point of the canvas, or the nearest one under a finger. */
export function miniUnder(minis: readonly Mini[], geo: Geo, x: number, y: number, isFinger = false): Mini | null {
  const hit = minis.findLast((mini) => miniHit(mini, geo, x, y));
  if (hit || !isFinger) return hit ?? null;
  const away = (mini: Mini) => Math.hypot(geo.ox + mini.gx * geo.cell - x, geo.oy + mini.gy * geo.cell - y);
  const near = minis.filter((mini) => away(mini) <= FINGER_PX).sort((a, b) => away(a) - away(b));
  return near[0] ?? null;
}

/** What the tool in use can take up there: an area, a light, or else a token. */
export function thingUnder({ w, camera }: Stage, x: number, y: number, isFinger: boolean): Thing | null {
  const { fx, lights, minis } = w.desk.board;
  const geo = camera.geo();
  if (w.tool === "areas") {
    const one = fx.findLast((area) => fxHit(area, geo, x, y));
    return one ? { kind: "fx", one } : null;
  }
  if (w.tool === "lights") {
    const away = ({ gx, gy }: Light) => Math.hypot(geo.ox + gx * geo.cell - x, geo.oy + gy * geo.cell - y);
    const one = lights.findLast((light) => away(light) <= FINGER_PX);
    return one ? { kind: "light", one } : null;
  }
  const one = miniUnder(minis, geo, x, y, isFinger);
  return one && { kind: "mini", one };
}

/** What is selected, if it is still there. */
export function selectedThing({ desk, selected }: Cockpit): Thing | null {
  const { minis, fx, lights } = desk.board;
  const [mini, area, light] = [findById(minis, selected), findById(fx, selected), findById(lights, selected)];
  if (mini) return { kind: "mini", one: mini };
  if (area) return { kind: "fx", one: area };
  return light ? { kind: "light", one: light } : null;
}
