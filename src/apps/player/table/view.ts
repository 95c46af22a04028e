// Where the table's picture lies on the phone, and what lies under a point of it. Changes the view and marks it; draws nothing.
import { unfogged } from "../../../core/board/fog";
import type { BoardMap, Fx, Geo, GridPoint, Mini, PixelPoint } from "../../../core/board/types";
import { $ } from "../../../core/elements";
import { clamp, gridToPx, makeGeo } from "../../../core/geo";
import { fxHit } from "../../../table/effects";
import { miniHit } from "../../../table/minis";
import { board } from "../app/app";
import { isOwn, ownZones } from "./own";
import { meanOf } from "./start";
import { tab } from "./state";

/** The smallest square that the board opens with, and that a centring leaves: below it nobody can tap one. */
const MIN_CELL_PX = 28;

/** A finger covers a target of 44 pixels. */
const HIT_RADIUS_PX = 22;

const ZOOM_MIN = 0.05;
const ZOOM_MAX = 6;

/** The board never opens nearer than this. */
const READABLE_ZOOM_MAX = 2;

/** Rings of squares that are searched for a free one. */
const FREE_WITHIN = 8;

const cellOf = () => board.grid.cell || 70;

/** Where the board falls on the canvas now, for drawing it. */
export function geo(): Geo {
  return makeGeo(board.grid, tab.zoom, tab.panX, tab.panY);
}

/** A pointer's place on the canvas. */
export function localPt(ev: MouseEvent): PixelPoint {
  const { left = 0, top = 0 } = tab.canvas?.getBoundingClientRect() ?? {};
  return { x: ev.clientX - left, y: ev.clientY - top };
}

// ---------------------------------------------------------------- the view

/** Zooms around a point of the canvas, within 0.05 and 6. */
export function zoomAt(px: number, py: number, factor: number): void {
  const zoom = clamp(tab.zoom * factor, ZOOM_MIN, ZOOM_MAX);
  const by = zoom / tab.zoom;
  tab.panX = px - (px - tab.panX) * by;
  tab.panY = py - (py - tab.panY) * by;
  tab.zoom = zoom;
  tab.framed = true;
  tab.dirty = true;
}

/** Takes the canvas's size from its pane; the middle of the view stays in the middle. Nothing while the tab is hidden. */
export function resize(): void {
  const { canvas } = tab;
  const { clientWidth: w = 0, clientHeight: h = 0 } = canvas?.parentElement ?? {};
  const dpr = Math.min(2, devicePixelRatio || 1);
  if (!canvas || !w || (w === tab.cssW && h === tab.cssH && dpr === tab.dpr)) return;
  if (tab.sizedOnce) {
    tab.panX += (w - tab.cssW) / 2;
    tab.panY += (h - tab.cssH) / 2;
  } else tab.framed = false;
  Object.assign(tab, { cssW: w, cssH: h, dpr, sizedOnce: true, dirty: true });
  canvas.width = Math.round(w * dpr);
  canvas.height = Math.round(h * dpr);
}

/** Puts a point of the table's picture in the middle of the canvas, or of what lies below `top`. */
function panTo(x: number, y: number, top = 0): void {
  tab.panX = tab.cssW / 2 - x * tab.zoom;
  tab.panY = top + (tab.cssH - top) / 2 - y * tab.zoom;
}

/** Fits the board unless the player has chosen a view: the whole table, or as much as keeps a square large enough to tap. */
export function frameBoard(trueFit = false): void {
  const { cssW, cssH, tableView } = tab;
  if (tab.framed || !cssW || !cssH) return;
  Object.assign(tab, { framed: true, framedMap: mapKey(board.map), dirty: true });
  const fit = Math.min(cssW / tableView.w, cssH / tableView.h) || 1;
  const cell = cellOf();
  const middle = { x: tableView.w / 2, y: tableView.h / 2 };
  if (trueFit || fit * cell >= MIN_CELL_PX) {
    tab.zoom = fit;
    panTo(middle.x, middle.y);
    return;
  }
  tab.zoom = Math.min(READABLE_ZOOM_MAX, MIN_CELL_PX / cell);
  const there = meanOf(shownMinis()) ?? uncovered();
  const { x, y } = there ? gridToPx(makeGeo(board.grid), there.gx, there.gy) : middle;
  panTo(x, y);
}

/** The middle of what the DM uncovered last, on a board that is black elsewhere; null where that is no one place. */
function uncovered(): GridPoint | null {
  const across = tab.tableView.w / cellOf();
  const { on, ops } = board.fog;
  const last = on ? ops.findLast(({ m, w }) => m === "r" && w < across) : undefined;
  return last ? { gx: last.x + last.w / 2, gy: last.y + last.h / 2 } : null;
}

/** How far the place bar covers the canvas from its top. */
function barBottom(): number {
  const bar = $("tvPlaceBar");
  if (!bar || bar.hidden) return 0;
  return clamp(bar.offsetTop + bar.offsetHeight, 0, Math.max(0, tab.cssH - 1));
}

/** Brings the point that was asked for to the middle of what the place bar leaves free. Run it after `frameBoard`. */
export function applyCentre(): void {
  const { wantCentre, cssW, cssH } = tab;
  if (!wantCentre || !cssW || !cssH) return;
  tab.wantCentre = null;
  if (cellOf() * tab.zoom < MIN_CELL_PX) tab.zoom = Math.min(ZOOM_MAX, MIN_CELL_PX / cellOf());
  const { x, y } = gridToPx(makeGeo(board.grid), wantCentre.gx, wantCentre.gy);
  panTo(x, y, barBottom());
  tab.framed = true;
  tab.dirty = true;
}

/** The same text for every copy of one map, however its props are numbered; "" for none. */
export function mapKey(map: BoardMap | null | undefined): string {
  if (!map) return "";
  const { name, base, props } = map;
  return JSON.stringify({
    name,
    base,
    props: props.map(({ path, gx, gy, wCells, rot }) => [path, gx, gy, wCells, rot]),
  });
}

/** Whether a square with this centre shows whole, below the place bar. */
export function spotInView(spot: GridPoint | null): boolean {
  if (!spot || !tab.cssW) return true;
  const { x, y } = gridToPx(geo(), spot.gx, spot.gy);
  const half = geo().cell / 2;
  return x - half >= 0 && x + half <= tab.cssW && y - half >= barBottom() && y + half <= tab.cssH;
}

// ---------------------------------------------------------------- what lies there

/** The tokens that the board shows this player. */
export function shownMinis(): Mini[] {
  return unfogged(board.minis, board.fog, isOwn).filter(({ hidden }) => !hidden);
}

/** The token under a press, or the nearest one within a finger's width; the player's own first. Never one that is not drawn. */
export function miniAt(p: PixelPoint): Mini | null {
  const view = geo();
  const shown = shownMinis();
  const hit = shown.filter((mini) => miniHit(mini, view, p.x, p.y));
  const top = hit.findLast(isOwn) ?? hit.at(-1);
  if (top) return top;
  let nearest: Mini | null = null;
  let within = HIT_RADIUS_PX;
  for (const mini of shown) {
    const { x, y } = gridToPx(view, mini.gx, mini.gy);
    const away = Math.hypot(x - p.x, y - p.y);
    if (away > within) continue;
    within = away;
    nearest = mini;
  }
  return nearest;
}

/** The player's own area under a tap, the topmost. */
export function ownZoneAt(p: PixelPoint): Fx | null {
  const view = geo();
  return ownZones().findLast((zone) => fxHit(zone, view, p.x, p.y)) ?? null;
}

/** Whether a token covers the square with this centre. */
export function cellTaken(x: number, y: number): boolean {
  return board.minis.some(({ gx, gy, cells }) => {
    const apart = (cells || 1) / 2 + 0.5;
    return Math.abs(gx - x) < apart && Math.abs(gy - y) < apart;
  });
}

/** The centre of the nearest square without a token; `c` itself when all within 8 squares are covered. */
export function freeCellNear(c: GridPoint): GridPoint {
  for (let r = 0; r <= FREE_WITHIN; r++) {
    for (let dy = -r; dy <= r; dy++) {
      for (let dx = -r; dx <= r; dx++) {
        if (Math.max(Math.abs(dx), Math.abs(dy)) !== r) continue;
        const spot = { gx: c.gx + dx, gy: c.gy + dy };
        if (!cellTaken(spot.gx, spot.gy)) return spot;
      }
    }
  }
  return c;
}
