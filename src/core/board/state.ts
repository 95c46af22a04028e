// The whole board, read from anything: storage, a file, a message. What is unusable is dropped, and nothing is shared with
// the input.
import { GRID_PIGMENTS } from "../palette/ground";
import {
  cleanList,
  isHexColor,
  isNumber,
  normRot,
  number,
  oneOf,
  present,
  record,
  recordId,
  safeAssetPath,
  whole,
} from "../read";
import { readRevision, sanitizeCombat } from "./combat";
import { defaultState } from "./empty";
import { sanitizeFog } from "./fog";
import { AMB_KEYS, FX_MAX, FX_STYLE_IDS, LIGHT_KINDS, LIGHT_MAX, MINI_MAX, SCENES } from "./limits";
import { sanitizeMini } from "./minis";
import { sanitizeTerrain } from "./terrain";
import type { Ambiance, BoardGrid, BoardMap, BoardState, Fx, FxShape, Light, MapBase, MapProp } from "./types";

const SHAPES: readonly FxShape[] = ["circle", "cone", "line", "cube"];
const MAP_PROPS_MAX = 64;

/** The grid inks that the DM may choose: the palette's GRID_PIGMENTS. */
export const GRID_COLORS: readonly string[] = GRID_PIGMENTS;

/** Limits of the table display's picture. */
export const OUTPUT_RANGES: Readonly<
  Record<"brightness" | "saturation" | "motion" | "mapTint", readonly [low: number, high: number]>
> = {
  brightness: [0.4, 2],
  saturation: [0.5, 1.6],
  motion: [0, 2],
  mapTint: [0, 1],
};

/** A clean and complete board; the empty one for anything but a record. */
export function sanitizeState(raw: unknown): BoardState {
  const r = record(raw);
  const board = defaultState();
  const picture = (key: keyof typeof OUTPUT_RANGES) => number(r[key], ...OUTPUT_RANGES[key], board[key]);
  return present<BoardState>({
    v: 1,
    scene: oneOf(SCENES, r.scene) ?? board.scene,
    doom: whole(r.doom, 0, 8, 0),
    brightness: picture("brightness"),
    saturation: picture("saturation"),
    motion: picture("motion"),
    mapTint: picture("mapTint"),
    turnStrip: r.turnStrip === true,
    fog: sanitizeFog(r.fog),
    tableShows: r.tableShows === "world" ? "world" : "board",
    ambiance: readAmbiance(r.ambiance, board.ambiance),
    grid: readGrid(r.grid, board.grid),
    fx: cleanList(r.fx, FX_MAX, (fx) => {
      const area = sanitizeFx(fx);
      return area?.mode === "zone" ? area : null;
    }),
    minis: cleanList(r.minis, MINI_MAX, sanitizeMini),
    lights: cleanList(r.lights, LIGHT_MAX, sanitizeLight),
    map: sanitizeMap(r.map),
    combat: sanitizeCombat(r.combat),
    combatRev: readRevision(r.combatRev) || undefined,
  });
}

function readAmbiance(raw: unknown, base: Ambiance): Ambiance {
  const r = record(raw);
  const ambiance = { ...base };
  for (const key of AMB_KEYS) if (typeof r[key] === "boolean") ambiance[key] = r[key];
  return ambiance;
}

/** The grid `base` with what `raw` changes of it. */
export function readGrid(raw: unknown, base: BoardGrid): BoardGrid {
  const r = record(raw);
  return {
    on: typeof r.on === "boolean" ? r.on : base.on,
    cell: number(r.cell, 10, 160, base.cell),
    ox: number(r.ox, -4000, 4000, base.ox),
    oy: number(r.oy, -4000, 4000, base.oy),
    lw: number(r.lw, 1, 4, base.lw),
    alpha: number(r.alpha, 0.1, 1, base.alpha),
    color: isHexColor(r.color) && r.color.length === 7 ? r.color : base.color,
  };
}

/** A clean area, lasting or a burst; null without a shape or a position. */
export function sanitizeFx(raw: unknown): Fx | null {
  const r = record(raw);
  const shape = oneOf(SHAPES, r.shape);
  if (!shape || !isNumber(r.gx) || !isNumber(r.gy)) return null;
  return {
    id: recordId(r.id),
    shape,
    sizeFt: number(r.sizeFt, 5, 120, 15),
    style: oneOf(FX_STYLE_IDS, r.style) ?? "fire",
    mode: r.mode === "burst" ? "burst" : "zone",
    scorch: !!r.scorch,
    gx: number(r.gx, -1000, 1000, 0),
    gy: number(r.gy, -1000, 1000, 0),
    rot: normRot(r.rot, 0),
  };
}

/** A clean light; null without a kind or a position. */
export function sanitizeLight(raw: unknown): Light | null {
  const r = record(raw);
  const kind = oneOf(LIGHT_KINDS, r.kind);
  if (!kind || !isNumber(r.gx) || !isNumber(r.gy)) return null;
  return present<Light>({
    id: recordId(r.id),
    kind,
    gx: number(r.gx, -1000, 1000, 0),
    gy: number(r.gy, -1000, 1000, 0),
    color: isHexColor(r.color) ? r.color : undefined,
  });
}

/** A clean map; null without a picture, props or terrain. */
export function sanitizeMap(raw: unknown): BoardMap | null {
  const r = record(raw);
  const base = readBase(r.base);
  const props = cleanList(r.props, MAP_PROPS_MAX, readProp);
  const terrain = sanitizeTerrain(r.terrain) ?? undefined;
  if (!base && !props.length && !terrain) return null;
  const name = typeof r.name === "string" ? r.name.slice(0, 64) : "untitled";
  return present<BoardMap>({ v: 2, name, base, props, terrain });
}

function readBase(raw: unknown): MapBase | null {
  const r = record(raw);
  if (!safeAssetPath(r.path)) return null;
  const crop = record(r.crop);
  return {
    path: r.path,
    kind: r.kind === "map-video" ? "map-video" : "map-image",
    cellsAcross: number(r.cellsAcross, 2, 400, 30),
    gx: number(r.gx, -1000, 1000, 0),
    gy: number(r.gy, -1000, 1000, 0),
    rot: r.rot === 90 || r.rot === 180 || r.rot === 270 ? r.rot : 0,
    flip: !!r.flip,
    crop: {
      l: number(crop.l, 0, 49, 0),
      t: number(crop.t, 0, 49, 0),
      r: number(crop.r, 0, 49, 0),
      b: number(crop.b, 0, 49, 0),
    },
  };
}

function readProp(raw: unknown): MapProp | null {
  const r = record(raw);
  if (!safeAssetPath(r.path)) return null;
  return {
    id: recordId(r.id),
    path: r.path,
    gx: number(r.gx, -1000, 1000, 0),
    gy: number(r.gy, -1000, 1000, 0),
    wCells: number(r.wCells, 0.25, 400, 4),
    rot: number(r.rot, -360, 360, 0),
  };
}
