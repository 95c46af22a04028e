// How a map's picture and the squares come together.
import type { BoardGrid, BoardMap, MapBase } from "../../../core/board/types";
import type { TableView } from "../../../core/bus/types";
import { clamp } from "../../../core/geo";
import type { Asset } from "./assets";

const ACROSS_MIN = 2;
const ACROSS_MAX = 400;
const USUAL_ACROSS = 30;

/** Pixels that makers of maps give a square. */
const SQUARE_PX = [140, 100, 70, 50];

/** How many squares a map has from left to right, as far as its name ("Mill 32x18") or its size in pixels tells. */
export function guessAcross({ name, w, h }: Pick<Asset, "name" | "w" | "h">): number {
  const [, across = "", down = ""] = /(\d{1,3}) *[x×] *(\d{1,3})(?!\d)/i.exec(name) ?? [];
  const [a, d] = [Number(across), Number(down)];
  const fits = !w || !h || Math.abs(a / d - w / h) < 0.1 * (w / h);
  if (a >= ACROSS_MIN && d >= ACROSS_MIN && fits) return a;
  const fitting = SQUARE_PX.flatMap((px) => (w > 0 && w % px === 0 && h % px === 0 ? w / px : []));
  const far = (squares: number) => Math.abs(squares - USUAL_ACROSS);
  const likely = fitting.sort((one, other) => far(one) - far(other))[0] ?? USUAL_ACROSS;
  return clamp(likely, ACROSS_MIN, ACROSS_MAX);
}

/** A map with this picture, its corner on the grid's origin. Terrain belongs to the picture that it was painted on. */
export function mapWith(asset: Asset): BoardMap {
  const base: MapBase = {
    path: asset.path,
    kind: /\.(?:webm|mp4)$/i.test(asset.path) ? "map-video" : "map-image",
    gx: 0,
    gy: 0,
    cellsAcross: guessAcross(asset),
    ...asset.squares,
    rot: 0,
    flip: false,
    crop: { l: 0, t: 0, r: 0, b: 0 },
  };
  return { v: 2, name: asset.name.slice(0, 64), base, props: [] };
}

/** The grid with which a map fills the table display, in its middle. `ratio`: the picture's width by its height. */
export function fillTable(across: number, ratio: number, view: TableView): Pick<BoardGrid, "cell" | "ox" | "oy"> {
  const down = across / ratio;
  const cell = clamp(Math.min(view.w / across, view.h / down), 10, 160);
  const middle = (page: number, squares: number) => Math.max(0, Math.round((page - squares * cell) / 2));
  return { cell: Math.round(cell * 100) / 100, ox: middle(view.w, across), oy: middle(view.h, down) };
}
