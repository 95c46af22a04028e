// Where the picture lies on the stage. The stage counts in CSS pixels, the picture in its own.
import type { PixelPoint } from "../../core/board/types";
import { clamp } from "../../core/geo";
import type { MapPoint } from "../document";
import type { MapMount } from "../mount";

/** Largest scale, in stage pixels for one of the picture. */
const SCALE_MAX = 8;
/** Smallest scale, as a share of the one at which the whole picture shows. */
const SCALE_MIN = 0.25;
/** This much of the picture stays on the stage. */
const STRIP = 60;

/** Whether the picture on the stage is the document's; while another one loads, places on the old one mean nothing. */
export function hasPicture({ img, lifted, imgPath, state }: MapMount): boolean {
  return img !== null && lifted !== null && imgPath === state.image;
}

/** The stage's size, in CSS pixels. */
export interface StageSize {
  w: number;
  h: number;
}

/** Asks the browser for it, which may have to lay out the page first: once a frame is enough. */
export function stageSize({ els: { stage } }: MapMount): StageSize {
  return { w: stage.clientWidth, h: stage.clientHeight };
}

/** A point of the stage on the picture, not rounded. */
export function toImg({ view: { s, ox, oy } }: MapMount, x: number, y: number): MapPoint {
  return [(x - ox) / s, (y - oy) / s];
}

/** A point of the picture on the stage. */
export function toScr({ view: { s, ox, oy } }: MapMount, x: number, y: number): PixelPoint {
  return { x: x * s + ox, y: y * s + oy };
}

/** The scale at which the whole picture shows; null without a picture or a stage of any size. */
function fitScale(m: MapMount): number | null {
  const stage = stageSize(m);
  if (!m.img || !stage.w || !stage.h) return null;
  return Math.min(stage.w / m.img.w, stage.h / m.img.h);
}

/** Shows the whole picture. Without a stage of any size it waits for one. */
export function fitView(m: MapMount): void {
  const fit = fitScale(m);
  m.fitted = fit !== null;
  if (fit === null || !m.img) return;
  const { w, h } = stageSize(m);
  m.view = { s: fit, fit, ox: (w - m.img.w * fit) / 2, oy: (h - m.img.h * fit) / 2 };
}

/** Takes note of a new stage size: the picture stays where it is, or is fitted if it was not. */
export function refitView(m: MapMount): void {
  const fit = fitScale(m);
  if (fit === null) return;
  if (!m.fitted) fitView(m);
  else m.view.fit = fit;
  clampView(m);
}

/** Holds a scale within its limits. */
export function clampScale({ view: { fit } }: MapMount, s: number): number {
  return clamp(s, fit * SCALE_MIN, SCALE_MAX);
}

/** Holds the view within its limits. */
export function clampView(m: MapMount): void {
  const { view, img } = m;
  if (!img) return;
  const stage = stageSize(m);
  view.s = clampScale(m, view.s);
  const hold = (at: number, side: number, room: number) =>
    clamp(at, Math.min(STRIP - side, room - side), Math.max(room - STRIP, 0));
  view.ox = hold(view.ox, img.w * view.s, stage.w);
  view.oy = hold(view.oy, img.h * view.s, stage.h);
}

/** Zooms so that a point of the picture comes to lie at a point of the stage. */
export function zoomTo(m: MapMount, s: number, [px, py]: MapPoint, x: number, y: number): void {
  const { view } = m;
  view.s = clampScale(m, s);
  view.ox = x - px * view.s;
  view.oy = y - py * view.s;
  clampView(m);
}

/** Zooms about a point of the stage. */
export function zoomAt(m: MapMount, x: number, y: number, factor: number): void {
  zoomTo(m, m.view.s * factor, toImg(m, x, y), x, y);
}
