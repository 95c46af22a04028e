// What the modules of the table display share. They take this record as their first argument.
import type { BoardState } from "../../core/board/types";
import type { Bus } from "../../core/bus/types";
import type { AimOverlay } from "../../table/aim";
import type { AmbianceLayer } from "../../table/ambiance";
import type { FxLayer } from "../../table/effects";
import type { MapLayer } from "../../table/maplayer";
import type { PerfMonitor } from "../../table/perf";

/** The canvases, bottom first. */
export type LayerId = "map" | "amb" | "lights" | "fog" | "grid" | "fxa" | "fx";

/** The table display's window. */
export interface Display {
  state: BoardState; // the authority's board
  changes: number; // grows with every change of the board
  bus: Bus; // this window's
  announceView: () => void; // tells the other windows the page's size
  ctx: Readonly<Record<LayerId, CanvasRenderingContext2D>>; // what each layer is drawn with
  calib: boolean; // squares are being measured against a ruler; never saved
  aim: AimOverlay | null; // what a creature is about to do; never saved
  cssW: number; // width of the page in layout pixels; 0 until the first sizing
  cssH: number; // its height
  dpr: number; // device pixels for each
  mapDirty: boolean; // paint the map again; likewise the next four
  gridDirty: boolean; // the grid
  ambDirty: boolean; // the ambiance
  lightsDirty: boolean; // the lights
  fxDirty: boolean; // spell areas, tokens and the aim
  ambiance: AmbianceLayer; // the scene's mood
  fx: FxLayer; // spell areas
  map: MapLayer; // the battle map
  perf: PerfMonitor; // what the frames cost
}
