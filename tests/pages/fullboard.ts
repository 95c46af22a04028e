// The fullest board there can be, and what paints each layer of it: for the bench.

import { defaultState } from "../../src/core/board/empty";
import { CONDS, FX_MAX, FX_STYLE_IDS, LIGHT_KINDS, LIGHT_MAX, MINI_MAX } from "../../src/core/board/limits";
import { sanitizeFx } from "../../src/core/board/state";
import { TERRAIN_MAX, terrainPaint } from "../../src/core/board/terrain";
import type { BoardState, BoardTerrain, Fx, Geo, Light, Mini, Square } from "../../src/core/board/types";
import { mulberry } from "../../src/core/chance";
import { makeGeo } from "../../src/core/geo";
import { HOMEBREW_MINI_PIGMENTS } from "../../src/core/palette";
import { AIM_CELLS_MAX, type AimOverlay, drawAim } from "../../src/table/aim";
import { createAmbiance } from "../../src/table/ambiance";
import { createFxLayer } from "../../src/table/effects";
import { drawGridLayer } from "../../src/table/grid";
import { drawLights } from "../../src/table/lights";
import { drawMinis } from "../../src/table/minis";
import { drawTerrain } from "../../src/table/terrain";
import { portrait } from "./faces";

const ACROSS = 60; // squares
const DOWN = 100;

const random = mulberry(20);
const upTo = (n: number) => Math.floor(random() * n);
const times = <Made>(count: number, make: (i: number) => Made) => Array.from({ length: count }, (_, i) => make(i));
const pick = <Item>(list: readonly Item[]) => list[upTo(list.length)]!;

function fullBoard(): BoardState {
  const names = ["Goblin", "Giant Spider", "Skeleton Archer", "Creature", "Wolf"];
  const faces = times(4, portrait);
  const minis = times(MINI_MAX, (i): Mini => {
    const [gx, gy] = [upTo(ACROSS) + 0.5, upTo(DOWN) + 0.5];
    const mini: Mini = {
      id: `m${i}`,
      name: `${pick(names)} ${i}`,
      cells: 1,
      color: pick(HOMEBREW_MINI_PIGMENTS),
      gx,
      gy,
    };
    if (i % 4 === 0) mini.conds = [{ id: pick(CONDS), rounds: 3, save: null }];
    if (i % 5 === 0) mini.img = pick(faces);
    return mini;
  });
  const fx = times(FX_MAX, (i): Fx => {
    const [gx, gy] = [upTo(ACROSS), upTo(DOWN)];
    return sanitizeFx({
      id: `f${i}`,
      shape: i % 3 ? "circle" : "cone",
      sizeFt: 20,
      style: pick(FX_STYLE_IDS),
      gx,
      gy,
    })!;
  });
  const lights = times(LIGHT_MAX, (i): Light => {
    return { id: `l${i}`, kind: pick(LIGHT_KINDS), gx: upTo(ACROSS), gy: upTo(DOWN) };
  });
  const ambiance = { dapple: true, motes: true, breath: true };
  return { ...defaultState(), scene: "parlor", ambiance, minis, fx, lights };
}

const board = fullBoard();
const terrain: BoardTerrain = terrainPaint(
  terrainPaint(null, 0, 0, ACROSS - 1, TERRAIN_MAX / ACROSS - 1, "d"),
  0,
  0,
  29,
  29,
  "s",
)!;
const aim: AimOverlay = {
  at: { gx: 25.5, gy: 25.5, cells: 1 },
  rings: [{ ft: 30, dashed: false }],
  cells: times(AIM_CELLS_MAX, (i): Square => [i % 51, Math.floor(i / 51)]),
  marks: [],
};
const effects = createFxLayer();
const mood = createAmbiance();

/** Each layer's repaint. A new layer gets a line here. */
export const LAYERS: Readonly<Record<string, (ctx: CanvasRenderingContext2D, geo: Geo, time: number) => void>> = {
  grid: (ctx, geo) => drawGridLayer(ctx, innerWidth, innerHeight, board.grid, geo, false, true),
  terrain: (ctx, geo) => drawTerrain(ctx, terrain, geo),
  "spell areas": (ctx, geo, time) => effects.render(ctx, board, geo, time),
  tokens: (ctx, geo, time) => drawMinis(ctx, board.minis, geo, { activeId: "m0", time }),
  aim: (ctx, geo) => drawAim(ctx, geo, aim),
  lights: (ctx, geo, time) => drawLights(ctx, board.lights, geo, time),
  mood: (ctx, geo, time) => void mood.render(ctx, innerWidth, innerHeight, board, 0.03, time, { overlay: true, geo }),
};

/** Paints one layer so many times, a frame each. `zooms` changes the scale from one to the next. */
export function paintLayer(name: string, frames: number, zooms: boolean): Promise<void> {
  const ctx = document.querySelector("canvas")!.getContext("2d")!;
  const fit = innerWidth / (board.grid.cell * ACROSS);
  let left = frames;
  return new Promise((done) => {
    const next = (time: number) => {
      LAYERS[name]?.(ctx, makeGeo(board.grid, fit * (zooms ? 1 + left / 50 : 1)), time);
      left--;
      if (left > 0) requestAnimationFrame(next);
      else done();
    };
    requestAnimationFrame(next);
  });
}
