// How far an option reaches, how far creatures stand apart, and where an area that starts at a creature lies.
// A square is 5 feet, a diagonal step too. Angles are degrees: 0 toward growing gx, 90 toward growing gy.
import type { FxShape, GridPoint } from "../core/board/types";
import { asText } from "../core/read";

/** A creature's place. Its point is the centre of the base. */
export interface Body extends GridPoint {
  cells?: number; // side of the base in squares; 1 when absent
}

/** The words by which rules texts name an area. */
export type AreaShape = "cone" | "cube" | "line" | "radius" | "sphere" | "emanation" | "cylinder" | "square" | "circle";

/** An area's shape and size. */
export interface AreaSpec {
  shape: AreaShape; // as the text or the data names it
  ft: number; // its size in feet
}

/** How far an option reaches, in feet. A thrown weapon has both a reach and a range. */
export interface RangeSpec {
  reach?: number; // in melee; a touch is 5
  normal?: number; // range
  long?: number; // long range; the same as `normal` when the text gives one number
  self?: true; // starts at its user
  area?: AreaSpec; // with `self`: what it covers
}

/** Where a target stands to a range. Long range brings disadvantage; an unknown range refuses nothing. */
export type RangeBand = "in" | "long" | "out" | "unknown";

/** Where a creature's area lies: its point and direction as the board takes them. */
export interface AreaPose extends GridPoint {
  rot: number; // direction in degrees; 0 for a cube, which stays square to the grid
  dir?: number; // a cube's direction: 0, 90, 180 or 270
}

const FEET = "(?:ft|feet)";
const REACH = new RegExp(`\\breach (\\d+) ?${FEET}\\b`, "i");
const RANGE = new RegExp(`\\brange (\\d+)(?: ?/ ?(\\d+))? ?${FEET}\\b`, "i");
const LONG_LINE = /\b(\d+)-(?:foot|feet|ft\.?)-long\b[^.]*\bline\b/i;
const AREA = /\b(\d+)[- ](?:foot|feet|ft\.?)[- ](cone|cube|line|radius|sphere|emanation|cylinder|square|circle)\b/i;
const DISTANCES = [
  new RegExp(`\\bwithin (\\d+) ?${FEET}\\b`, "i"),
  new RegExp(`^(\\d+) ?${FEET}\\b`, "i"),
  /\b(\d+) feet\b/i,
];

/** The range that a rules text gives, or null. */
export function parseRange(text: string | null | undefined): RangeSpec | null {
  const t = asText(text).replace(/\s+/g, " ").trim();
  const reach = REACH.exec(t);
  const range = RANGE.exec(t);
  if (reach || range) {
    return {
      ...(reach && { reach: Number(reach[1]) }),
      ...(range && { normal: Number(range[1]), long: Number(range[2] ?? range[1]) }),
    };
  }
  const [, size, shape] = AREA.exec(t) ?? [];
  const area = size && shape ? { shape: shape.toLowerCase() as AreaShape, ft: Number(size) } : null;
  if (/^self\b/i.test(t)) return area ? { self: true, area } : { self: true };
  if (/^touch\b/i.test(t)) return { reach: 5 };
  const line = LONG_LINE.exec(t)?.[1];
  if (line) return { self: true, area: { shape: "line", ft: Number(line) } };
  if (area) return { self: true, area };
  const miles = /^(\d+) ?miles?\b/i.exec(t)?.[1];
  const feet = DISTANCES.map((form) => form.exec(t)?.[1]).find(Boolean) ?? (miles && Number(miles) * 5280);
  return feet ? { normal: Number(feet), long: Number(feet) } : null;
}

const BOARD_SHAPES: Readonly<Record<AreaShape, FxShape>> = {
  cone: "cone",
  line: "line",
  cube: "cube",
  square: "cube",
  circle: "circle",
  radius: "circle",
  sphere: "circle",
  emanation: "circle",
  cylinder: "circle",
};

/** An area's shape as the board draws it. */
export function boardShape(shape: AreaShape): FxShape {
  return BOARD_SHAPES[shape] ?? "circle";
}

/** Side of a creature's base in squares. */
export function sideOf(m: Pick<Body, "cells">): number {
  return Math.max(1, Math.round(m.cells ?? 1) || 1);
}

/** The first square that a creature's base covers on one axis, from its centre there. */
export function firstSquare(centre: number, side: number): number {
  return Math.round(centre - side / 2);
}

/** Feet between the nearest squares of two creatures: 0 when they overlap, 5 when they touch; infinite when one is missing. */
export function distFt(a: Body | null | undefined, b: Body | null | undefined): number {
  if (!a || !b) return Number.POSITIVE_INFINITY;
  const [sideA, sideB] = [sideOf(a), sideOf(b)];
  const gap = (centreA: number, centreB: number) => {
    const [fromA, fromB] = [firstSquare(centreA, sideA), firstSquare(centreB, sideB)];
    return Math.max(0, fromB - (fromA + sideA - 1), fromA - (fromB + sideB - 1));
  };
  return 5 * Math.max(gap(a.gx, b.gx), gap(a.gy, b.gy));
}

/** Where a target at that distance stands to an option's range, or to a range itself. */
export function band(opt: { range: RangeSpec | null } | RangeSpec | null | undefined, ft: number): RangeBand {
  const range = opt && "range" in opt ? opt.range : opt;
  if (!range) return "unknown";
  if (!Number.isFinite(ft)) return "out";
  if (range.self) return ft <= (range.area?.ft ?? 0) ? "in" : "out";
  if (ft <= Math.max(range.reach ?? 0, range.normal ?? 0)) return "in";
  return range.long !== undefined && ft <= range.long ? "long" : "out";
}

/** The nearest multiple of a step, from 0 up to a full turn. */
const snapped = (degrees: number, step: number) => (((Math.round(degrees / step) * step) % 360) + 360) % 360;

/** The pose of an area that starts at a creature and points that way. The creature stands outside its own cone, line or cube. */
export function selfOrigin(mini: Body, shape: FxShape, sizeFt: number, rot: number): AreaPose {
  const { gx, gy } = mini;
  if (shape === "circle") return { gx, gy, rot };
  const half = sideOf(mini) / 2;
  const cube = shape === "cube";
  const dir = cube ? snapped(rot, 90) : rot;
  const angle = (dir * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // A cube lies against the creature's side; anything else begins where its direction leaves the creature's base.
  const out = cube ? half + sizeFt / 10 : half / Math.max(Math.abs(cos), Math.abs(sin));
  const at = { gx: gx + out * cos, gy: gy + out * sin };
  return cube ? { ...at, rot: 0, dir } : { ...at, rot };
}

/**
 * The pose of an area that starts at a creature, aimed at a point in squares and snapped; `rot` holds while the point is on
 * the creature.
 */
export function anchoredPose(
  mini: Body,
  shape: FxShape,
  sizeFt: number,
  px: number,
  py: number,
  rot?: number,
): AreaPose {
  const [dx, dy] = [px - mini.gx, py - mini.gy];
  const aimed = dx * dx + dy * dy > 0.04 ? (Math.atan2(dy, dx) * 180) / Math.PI : (rot ?? 0);
  return selfOrigin(mini, shape, sizeFt, snapped(aimed, shape === "cube" ? 90 : 5));
}

/** A point in squares, pulled back to an option's range from the creature's edge; `clamped` when it had to be. */
export function clampToRange(mini: Body, px: number, py: number, rangeFt: number): GridPoint & { clamped: boolean } {
  const [dx, dy] = [px - mini.gx, py - mini.gy];
  const far = Math.hypot(dx, dy);
  const limit = rangeFt / 5 + sideOf(mini) / 2;
  if (!(rangeFt > 0) || far <= limit) return { gx: px, gy: py, clamped: false };
  return { gx: mini.gx + (dx / far) * limit, gy: mini.gy + (dy / far) * limit, clamped: true };
}
