// The Map app's records from whatever was stored, came by link or lies in the samples' index. Pure.
import {
  asText,
  cleanList,
  isNumber,
  isRecord,
  number,
  oneOf,
  record,
  safeAssetPath,
  text,
  trimmed,
  whole,
} from "../../../core/read";
import { SAMPLE_FOLDER, type SampleEntry } from "../../../core/samplemaps";
import { MIN_CELL, mod } from "../scale";
import type {
  CalibrationMethod,
  CalibrationProfile,
  GridShape,
  InkId,
  MapGrid,
  MapPrefs,
  MapRecord,
  PictureMime,
  SampleMap,
  Scene,
  SurfaceId,
  TintId,
} from "../types";

const SHAPES: readonly (GridShape | "none")[] = ["square", "hex-flat", "hex-pointy", "none"];
const TINTS: readonly TintId[] = ["daylight", "night", "torch", "water", "eerie"];
const SURFACES: readonly SurfaceId[] = ["bone", "stone", "grass", "sand", "water", "snow", "slate"];
const INKS: readonly InkId[] = ["black", "white", "cyan", "amber"];
const MIMES: readonly PictureMime[] = ["image/png", "image/jpeg", "image/webp"];
const METHODS: readonly CalibrationMethod[] = ["card", "ruler", "diagonal"];
const KINDS: readonly MapRecord["kind"][] = ["image", "sample", "blank"];

const MAX_SIDE = 8192; // picture pixels

// ---------------------------------------------------------------- maps

const within = (value: unknown, low: number, high: number): value is number =>
  isNumber(value) && value >= low && value <= high;

/** A grid from anything. A number out of its range is no measure at all, and is not held within it. */
function readGrid(from: unknown): MapGrid {
  const r = record(from);
  const cellPx = within(r.cellPx, MIN_CELL, MAX_SIDE) ? r.cellPx : 0;
  const offset = (value: unknown) => (cellPx && within(value, -1e6, 1e6) ? mod(value, cellPx) : 0);
  return {
    type: oneOf(SHAPES, r.type) ?? "square",
    cellPx,
    offsetX: offset(r.offsetX),
    offsetY: offset(r.offsetY),
    feet: within(r.feet, 1, 100) ? r.feet : 5,
  };
}

/** A map from anything, every field within its limits; null without an id, a name or a grid. */
export function readMap(from: unknown): MapRecord | null {
  const r = record(from);
  const [id, name] = [text(r.id, 80), text(r.name, 80)];
  if (!id || !name || !isRecord(r.grid)) return null;
  const kind = oneOf(KINDS, r.kind) ?? "image";
  const side = (value: unknown) => (kind === "blank" ? 0 : whole(value, 1, MAX_SIDE, 1));
  const fields = {
    id,
    name,
    w: side(r.w),
    h: side(r.h),
    grid: readGrid(r.grid),
    tint: oneOf(TINTS, r.tint) ?? "daylight",
    notes: text(r.notes, 2000),
    created: number(r.created, 0, Number.MAX_SAFE_INTEGER, 0),
  };
  if (kind === "blank") return { ...fields, kind, surface: oneOf(SURFACES, r.surface) ?? "bone" };
  if (kind === "sample") return { ...fields, kind, file: ownPath(r.file), thumb: ownPath(r.thumb) };
  return { ...fields, kind, mime: oneOf(MIMES, r.mime) ?? "image/png", bytes: whole(r.bytes, 0, 25 * 1_048_576, 0) };
}

const ownPath = (value: unknown) => (safeAssetPath(value) ? value : "");

/** The id under which a sample stands in the library. */
export const sampleId = ({ id }: SampleEntry) => `sample-${id}`;

/** A sample as a map of the library. */
export function sampleRecord(entry: SampleEntry): SampleMap {
  const { name, file, thumb, w, h, cellPx, offsetX = 0, offsetY = 0, notes } = entry;
  return {
    id: sampleId(entry),
    name,
    kind: "sample",
    file: SAMPLE_FOLDER + file,
    thumb: SAMPLE_FOLDER + thumb,
    w,
    h,
    grid: { type: "square", cellPx, offsetX, offsetY, feet: 5 },
    tint: "daylight",
    notes,
    created: 0,
  };
}

// ---------------------------------------------------------------- scenes and calibrations

/** A scene from anything; null without an id or a list of maps. */
export function readScene(from: unknown): Scene | null {
  const r = record(from);
  const id = text(r.id, 80);
  if (!id || !Array.isArray(r.items)) return null;
  const items = cleanList(r.items, Number.POSITIVE_INFINITY, (one) => text(one, 80) || null);
  return { id, name: trimmed(r.name, 60) || "Scene", items: [...new Set(items)] };
}

/** A calibration from anything; null without an id. One whose pixels make no sense is listed, so that it can be deleted. */
export function readProfile(from: unknown): CalibrationProfile | null {
  const r = record(from);
  const id = text(r.id, 80);
  if (!id) return null;
  return {
    id,
    name: trimmed(r.name, 40) || "This screen",
    ppi: isNumber(r.ppi) ? r.ppi : 0,
    method: oneOf(METHODS, r.method) ?? (asText(r.method).slice(0, 40) as CalibrationMethod),
    display: text(r.display, 40),
    projector: r.projector === true,
    created: number(r.created, 0, Number.MAX_SAFE_INTEGER, 0),
  };
}

// ---------------------------------------------------------------- preferences

/** What a device begins with. */
export const DEFAULT_PREFS: Readonly<MapPrefs> = {
  grid: { on: true, ink: "black", opacity: 0.55, thickness: 1.5 },
  image: { brightness: 1.1, contrast: 1.05, gamma: 1 },
  boost: true,
  landscape: null,
  snap: true,
  diagonal: "five",
};

/** Stored preferences with defaults for what is missing or out of range, as a new record. */
export function mergePrefs(stored: unknown): MapPrefs {
  const { grid, image, boost, landscape, snap, diagonal } = DEFAULT_PREFS;
  const r = record(stored);
  const [g, i] = [record(r.grid), record(r.image)];
  const yes = (value: unknown, start: boolean) => (typeof value === "boolean" ? value : start);
  const between = (value: unknown, low: number, high: number, start: number) =>
    within(value, low, high) ? value : start;
  return {
    grid: {
      on: yes(g.on, grid.on),
      ink: oneOf(INKS, g.ink) ?? grid.ink,
      opacity: between(g.opacity, 0.1, 1, grid.opacity),
      thickness: between(g.thickness, 0.5, 4, grid.thickness),
    },
    image: {
      brightness: between(i.brightness, 0.6, 1.8, image.brightness),
      contrast: between(i.contrast, 0.6, 1.8, image.contrast),
      gamma: between(i.gamma, 0.5, 2, image.gamma),
    },
    boost: yes(r.boost, boost),
    landscape: typeof r.landscape === "boolean" ? r.landscape : landscape,
    snap: yes(r.snap, snap),
    diagonal: oneOf(["five", "alternate"], r.diagonal) ?? diagonal,
  };
}
