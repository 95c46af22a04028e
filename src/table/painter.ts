// The whole board on one canvas, layer over layer, as phones and the DM's window show it.
import { drawFog } from "../core/board/fog";
import { sanitizeFx } from "../core/board/state";
import type { BoardState, Geo, Mini } from "../core/board/types";
import type { BusMessage } from "../core/bus/types";
import { BOARD_VOID } from "../core/palette";
import type { AimOverlay } from "./aim";
import { createAmbiance, isAnimating } from "./ambiance";
import { createFxLayer } from "./effects";
import { drawGridLayer } from "./grid";
import { drawLights, lightsAnimated } from "./lights";
import { createMapLayer, type MapRect } from "./maplayer";
import { drawMinis } from "./minis";
import type { PerfMonitor } from "./perf";
import { drawTerrain } from "./terrain";

/** What a blackout leaves of tokens and spell areas. */
const DIMMED = 0.25;

const FIRST_STEP_S = 0.033;

/** One frame of a window. */
export interface BoardFrame {
  w: number; // size of the canvas in layout pixels
  h: number; // likewise
  dpr: number; // device pixels for each
  geo: Geo; // where the board falls
  time: number; // the frame's time stamp, ms
  minis: readonly Mini[]; // the tokens, as this window's user may see them
  activeId: string | null; // whose turn it is
  hoverId?: string | null; // token with a dashed ring
  hoverFx?: string | null; // area with a dashed outline
  aim?: AimOverlay | null; // what a creature is about to do
  seesAll?: boolean; // the DM's: hidden tokens, solid squares, and the board through the fog
}

/** Draws one window's board. */
export interface BoardPainter {
  paint: (board: BoardState, frame: BoardFrame) => void;
  bodiesMove: (board: BoardState) => boolean; // the insides of spell areas do
  moves: (board: BoardState) => boolean; // something does, by itself
  mapRect: (geo: Geo) => MapRect | null; // where the map's picture lies; null without one, and until it is known
  flash: (msg: BusMessage, board: BoardState) => void; // plays what no board keeps; before the board takes the message
}

/** How much of the board shows through the fog to the DM. */
const FOG_FOR_DM = 0.5;

/** A painter for a canvas. `onDirty` asks for another frame: a picture has arrived. */
export function createBoardPainter(
  ctx: CanvasRenderingContext2D,
  onDirty: () => void,
  perf?: PerfMonitor,
): BoardPainter {
  const ambiance = createAmbiance();
  const fx = createFxLayer();
  const map = createMapLayer({ onDirty });
  let last = 0; // time stamp of the last frame, ms

  return {
    paint: (board, { w, h, dpr, geo, time, minis, activeId, hoverId, hoverFx, aim, seesAll = false }) => {
      const seconds = last ? Math.min(0.1, Math.max(0, time - last) / 1000) : FIRST_STEP_S;
      const dim = board.scene === "blackout" ? DIMMED : 1;
      last = time;
      if (map.getMap() !== board.map) map.setMap(board.map);

      ctx.setTransform(dpr, 0, 0, dpr, 0, 0);
      ctx.globalAlpha = 1;
      ctx.fillStyle = BOARD_VOID;
      ctx.fillRect(0, 0, w, h);
      map.layout(geo);
      map.draw(ctx, geo);
      perf?.layer("map");
      ambiance.render(ctx, w, h, board, seconds, time, { overlay: map.hasMap(), noClear: true, geo });
      perf?.layer("amb");
      drawLights(ctx, board.lights, geo, time, { motion: board.motion });
      perf?.layer("lights");
      drawTerrain(ctx, board.map?.terrain, geo, { solid: seesAll });
      drawFog(ctx, board.fog, geo, w, h, { dpr, ...(seesAll && { alpha: FOG_FOR_DM }) });
      drawGridLayer(ctx, w, h, board.grid, geo, false, true);
      perf?.layer("grid");
      fx.render(ctx, board, geo, time, { dim, hoverId: hoverFx });
      perf?.layer("fx");
      drawMinis(ctx, minis, geo, { dim, time, activeId, hoverId, aim, showHidden: seesAll });
      perf?.layer("minis");
    },
    bodiesMove: fx.bodiesAnimated,
    moves: (board) => fx.rimsAnimated(board) || isAnimating(board) || lightsAnimated(board) || map.isLiveVideo(),
    mapRect: map.baseRect,
    flash: (msg, board) => {
      const burst = msg.t === "fx:add" && msg.fx?.mode === "burst" ? sanitizeFx(msg.fx) : null;
      if (burst) fx.spawnBurst(burst);
      if (msg.t === "scene" && msg.v === "implosion" && board.scene !== "implosion") ambiance.triggerImplosion();
    },
  };
}
