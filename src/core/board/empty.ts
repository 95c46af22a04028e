// The board before anything is on it.

import { GRID_PIGMENTS } from "../palette/ground";
import type { BoardState } from "./types";

/** A new, empty board. */
export function defaultState(): BoardState {
  return {
    v: 1,
    scene: "plain",
    doom: 0,
    brightness: 1,
    saturation: 1.1,
    motion: 1,
    mapTint: 0.3,
    turnStrip: false,
    fog: { on: false, ops: [] },
    tableShows: "board",
    ambiance: { dapple: false, motes: false, breath: false },
    grid: { on: true, cell: 40, ox: 0, oy: 0, lw: 2, alpha: 0.9, color: GRID_PIGMENTS[0] },
    fx: [],
    minis: [],
    lights: [],
    map: null,
    combat: null,
  };
}
