// Spell areas on the board: what lies in one. A square is 5 feet.
import type { Fx, GridPoint, Mini } from "./types";

/** An area's outline: its shape, size, place and direction. */
export type FxArea = Pick<Fx, "shape" | "sizeFt" | "gx" | "gy" | "rot">;

/**
 * Whether a point of the board lies in an area. Cones and lines hold a few pixels more than their outline, on a surface whose
 * squares have `cell` pixels a side.
 */
export function inArea(area: FxArea, point: GridPoint, cell = 100): boolean {
  const reach = area.sizeFt / 5;
  const [dx, dy] = [point.gx - area.gx, point.gy - area.gy];
  if (area.shape === "circle") return Math.hypot(dx, dy) <= reach;
  if (area.shape === "cube") return Math.max(Math.abs(dx), Math.abs(dy)) <= reach / 2;
  const angle = (area.rot * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const along = dx * cos + dy * sin;
  const across = Math.abs(dy * cos - dx * sin);
  const half = area.shape === "cone" ? along / 2 : 0.5;
  return along >= -4 / cell && along <= reach + 4 / cell && across <= half + 5 / cell;
}

/** The creatures that an area covers with their middle or the better part of a side; none that is hidden or defeated. */
export function covered<M extends Pick<Mini, "gx" | "gy" | "cells" | "hidden" | "defeated">>(
  area: FxArea,
  minis: readonly M[],
): M[] {
  return minis.filter(({ gx, gy, cells, hidden, defeated }) => {
    const off = 0.45 * cells;
    const points = [
      { gx, gy },
      { gx: gx + off, gy },
      { gx: gx - off, gy },
      { gx, gy: gy + off },
      { gx, gy: gy - off },
    ];
    return !hidden && !defeated && points.some((point) => inArea(area, point));
  });
}
