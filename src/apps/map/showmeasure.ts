// Measuring on the table view: one ruler, and areas such as a cone or a sphere. Nothing of it is stored; a map's areas are
// there again when it is shown again in the same page.
import type { GridPoint, PixelPoint } from "../../core/board/types";
import { newId } from "../../core/chance";
import { gridToPx, pxToGrid } from "../../core/geo";
import { findById } from "../../core/read";
import type { DragClaim } from "./gestures";
import type { Template, TemplateKind } from "./scale";
import { templateHandle, templateHits, templateLabel } from "./scale";
import { geoOf, type ShowState, type ShowView } from "./showgeo";
import { rulerText } from "./showmeasure/draw";

export { drawMeasure } from "./showmeasure/draw";

/** An area that was placed. */
export interface MeasureTemplate extends Required<Template> {
  id: string; // unique on its map
}

/** The ruler, from the middle of one square to that of another, in squares. */
export interface RulerLine {
  a: GridPoint; // where it begins
  b: GridPoint; // where it ends
}

/** The measuring side of an open view. */
export interface MeasureState {
  tool: "ruler" | TemplateKind | null; // null: fingers move the map
  sel: string | null; // id of the chosen area
  ruler: RulerLine | null; // there is only one
  size: Record<TemplateKind, number>; // of the next area, feet
  lineWidth: number; // likewise, feet
  cylHeight: number; // likewise, feet
  templates: MeasureTemplate[]; // the map's own list, in the order placed
  aim: MeasureTemplate | null; // the area that the keyboard carries, not placed yet
}

/** A turn goes by 15 degrees. */
export const STEP = Math.PI / 12;
const HANDLE_PX = 26; // how near to a turning handle a finger must come
const ORIGIN_PX = 22; // and to an area's origin, where the area itself is too small

/** Each map's areas, until the page closes. */
const templatesByMap = new Map<string, MeasureTemplate[]>();

/** The state with which a map's view opens. */
export function measureState(mapId: string): MeasureState {
  const templates = templatesByMap.get(mapId) ?? [];
  templatesByMap.set(mapId, templates);
  const size = { cone: 15, sphere: 20, cube: 15, line: 30, cylinder: 10 };
  return { tool: null, sel: null, ruler: null, size, lineWidth: 5, cylHeight: 20, templates, aim: null };
}

/** The area that a tap would place, of the chosen kind; null when none is chosen. */
export function draft({ tool, size, lineWidth, cylHeight }: ShowState): Required<Template> | null {
  if (!tool || tool === "ruler") return null;
  return { type: tool, ft: size[tool], widthFt: lineWidth, heightFt: cylHeight, gx: 0, gy: 0, angle: 0 };
}

const distance = (a: PixelPoint, x: number, y: number) => Math.hypot(a.x - x, a.y - y);

/** Shows the measuring aids and how many there are. */
function changed(v: ShowView): void {
  v.layers.redraw("measure");
  const count = v.root.querySelector("#mpTemplateCount");
  if (count) count.textContent = countText(v.s);
}

// ---------------------------------------------------------------- fingers

/** Takes a first finger for turning or moving an area or for the ruler; null leaves it to the map. */
export function claim(v: ShowView, x: number, y: number): DragClaim | null {
  const { s } = v;
  if (!s.tool) return null;
  const geo = geoOf(s);
  const at = pxToGrid(geo, x, y);
  const turned = s.templates.findLast((t) => {
    const [hx, hy] = templateHandle(t);
    return distance(gridToPx(geo, t.gx + hx, t.gy + hy), x, y) <= HANDLE_PX;
  });
  if (turned) return turn(v, turned);
  const moved = s.templates.findLast(
    (t) => templateHits(t, at) || distance(gridToPx(geo, t.gx, t.gy), x, y) <= ORIGIN_PX,
  );
  if (moved) return move(v, moved, at);
  return s.tool === "ruler" ? rule(v, at) : null;
}

function choose(v: ShowView, t: MeasureTemplate): void {
  v.s.sel = t.id;
  v.layers.redraw("measure");
}

function turn(v: ShowView, t: MeasureTemplate): DragClaim {
  choose(v, t);
  return {
    move: (x, y) => {
      const at = gridToPx(geoOf(v.s), t.gx, t.gy);
      t.angle = Math.round(Math.atan2(y - at.y, x - at.x) / STEP) * STEP;
      v.layers.redraw("measure");
    },
    up: () => {},
    cancel: () => {},
  };
}

function move(v: ShowView, t: MeasureTemplate, from: GridPoint): DragClaim {
  const { gx, gy } = t;
  const put = (dx: number, dy: number) => {
    [t.gx, t.gy] = [Math.round(gx + dx), Math.round(gy + dy)];
    v.layers.redraw("measure");
  };
  choose(v, t);
  return {
    move: (x, y) => {
      const at = pxToGrid(geoOf(v.s), x, y);
      put(at.gx - from.gx, at.gy - from.gy);
    },
    up: () => {},
    cancel: () => put(0, 0),
  };
}

/** The middle of the square around a point. */
const middleOf = ({ gx, gy }: GridPoint): GridPoint => ({ gx: Math.floor(gx) + 0.5, gy: Math.floor(gy) + 0.5 });

/** Begins a new ruler in the square around a point. */
export function rule(v: ShowView, from: GridPoint): DragClaim {
  const before = v.s.ruler;
  const ruler = { a: middleOf(from), b: middleOf(from) };
  const show = (line: RulerLine | null) => {
    v.s.ruler = line;
    v.layers.redraw("measure");
  };
  show(ruler);
  return {
    move: (x, y) => {
      ruler.b = middleOf(pxToGrid(geoOf(v.s), x, y));
      v.layers.redraw("measure");
    },
    up: () => {
      v.say(`Ruler: ${rulerText(ruler)}.`);
      changed(v);
    },
    cancel: () => show(before),
  };
}

/** Places an area of the chosen kind at a tap. */
export function place(v: ShowView, x: number, y: number): void {
  const planned = draft(v.s);
  if (!planned) return;
  const { gx, gy } = pxToGrid(geoOf(v.s), x, y);
  add(v, { ...planned, gx: Math.round(gx), gy: Math.round(gy) });
}

/** Puts an area onto the map and chooses it. */
export function add(v: ShowView, area: Required<Template>): void {
  const placed = { ...area, id: `t${newId()}` };
  v.s.templates.push(placed);
  v.s.sel = placed.id;
  v.say(`${templateLabel(placed)} placed.`);
  changed(v);
}

// ---------------------------------------------------------------- the panel's buttons

/** Changes the size of the next area, and of the chosen one if it is of that kind. */
export function resizeSel(v: ShowView): void {
  const planned = draft(v.s);
  const chosen = findById(v.s.templates, v.s.sel);
  if (!planned || chosen?.type !== planned.type) return;
  const { ft, widthFt, heightFt } = planned;
  Object.assign(chosen, { ft, widthFt, heightFt });
  v.layers.redraw("measure");
}

/** Removes the newest area, or else the ruler. */
export function removeLast(v: ShowView): void {
  if (!v.s.templates.pop()) v.s.ruler = null;
  v.s.sel = null;
  changed(v);
}

/** Removes everything from this map. */
export function clearAll(v: ShowView): void {
  v.s.templates.length = 0;
  [v.s.ruler, v.s.sel] = [null, null];
  v.say("Measuring cleared.");
  changed(v);
}

/** How much lies on the map, in words. */
export function countText({ templates, ruler }: ShowState): string {
  const n = templates.length;
  return `${n} template${n === 1 ? "" : "s"}${ruler ? " and a ruler" : ""} on the map`;
}
