// Where on the board a player's eye and token begin.
import type { GridPoint, Mini } from "../../../core/board/types";

/** The point midway between tokens; null without any. */
export function meanOf(minis: readonly GridPoint[]): GridPoint | null {
  const mean = (of: (one: GridPoint) => number) => minis.reduce((sum, one) => sum + of(one), 0) / minis.length;
  return minis.length ? { gx: mean(({ gx }) => gx), gy: mean(({ gy }) => gy) } : null;
}

/** Squares that a newcomer keeps from the creatures, and how much farther out it stands. */
const CLEAR_OF = 2;
const BEYOND = 2.5;

/** Where to offer the own token first: beside the party, else clear of the creatures. `centre` is the middle of the view. */
export function selfStart(minis: readonly Mini[], centre: GridPoint): GridPoint {
  const placed = minis.filter(({ gx, gy }) => Number.isFinite(gx) && Number.isFinite(gy));
  const party = meanOf(placed.filter(({ id, owner }) => id.startsWith("pc:") || owner));
  if (party || !placed.length) return party ?? centre;
  const edge = (axis: "gx" | "gy", side: 1 | -1) =>
    side * Math.max(...placed.map((mini) => side * mini[axis] + (mini.cells || 1) / 2));
  const { gx, gy } = centre;
  const [left, right, top, bottom] = [edge("gx", -1), edge("gx", 1), edge("gy", -1), edge("gy", 1)];
  const ways = [
    { to: { gx: left - BEYOND, gy }, away: gx - (left - CLEAR_OF) },
    { to: { gx: right + BEYOND, gy }, away: right + CLEAR_OF - gx },
    { to: { gx, gy: top - BEYOND }, away: gy - (top - CLEAR_OF) },
    { to: { gx, gy: bottom + BEYOND }, away: bottom + CLEAR_OF - gy },
  ];
  if (ways.some(({ away }) => away < 0)) return centre;
  const isMiddle = gx === (left + right) / 2 && gy === (top + bottom) / 2;
  const nearest = ways.reduce((best, way) => (way.away < best.away ? way : best));
  return (isMiddle ? ways[0] : nearest)!.to;
}
