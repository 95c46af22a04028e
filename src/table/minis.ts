// The tokens as every board draws them, and what else can be asked of a drawn token.
// A name is drawn as the record has it: where players look, pass the public records.
import { isFootprint, miniCells } from "../core/board/minis";
import type { Footprint, Geo, Mini } from "../core/board/types";
import { gridToPx } from "../core/geo";
import { BOARD_THEME, type SixColours } from "../core/palette";
import { type AimOverlay, drawAim } from "./aim";
import { isInView, lineScale, viewOf } from "./ink";
import {
  capitals,
  distinctShorts,
  drawInsideTag,
  drawLeader,
  drawMiniLabel,
  type LabelLayout,
  layoutLabel,
  shortLayout,
  tagLabel,
} from "./labels";
import { type LabelBox, type LabelItem, labelSlots } from "./labelslots";
import { drawMarks, pipBoxes } from "./minis/pips";
import { drawPortrait } from "./minis/portraits";
import { DOWN_ALPHA, drawDownCross, drawHalo, drawMiniShape, miniRadius } from "./minis/ring";

export { distinctShorts, shortLabel, tagLabel } from "./labels";
export { COND_META } from "./minis/pips";
export { drawMiniGhost, drawMiniShape, miniRadius } from "./minis/ring";

declare global {
  interface WindowEventMap {
    /** A token's picture is ready: boards that paint only on changes paint their tokens again. */
    "jw:mini-image": Event;
  }
}

/** The sizes offered for a token, smallest first. */
export const MINI_SIZES: readonly { cells: Footprint; label: string }[] = [
  { cells: 1, label: "S/M" },
  { cells: 2, label: "Large" },
  { cells: 3, label: "Huge" },
  { cells: 4, label: "Garg" },
];

/** The ring colours offered: the dark theme's series colours. */
export const MINI_COLORS: SixColours = [...BOARD_THEME.series];

/** The side of a base, from its squares or from a size's word or letter; 1 for anything else. */
export function sizeToCells(size: number | string | null | undefined): Footprint {
  if (typeof size === "number") return isFootprint(size) ? size : 1;
  return miniCells(size);
}

const HIDDEN_ALPHA = 0.4;
const NAME_MAX = 40;

/** How to draw a list of tokens. */
export interface MiniPaint {
  showHidden?: boolean; // draws hidden ones too, faintly
  dim?: number; // factor on every opacity; 1
  time?: number; // of the frame in ms, for the pulse of the halo; 0
  activeId?: string | null; // whose turn it is: gets the halo
  hoverId?: string | null; // gets a dashed ring
  aim?: AimOverlay | null; // drawn over the rings, but under the names, which it would cut
}

/** One token on a surface. */
interface Placed {
  mini: Mini;
  name: string; // in capitals
  short: string; // its short form
  x: number; // centre
  y: number;
  r: number; // radius of the ring
  A: number; // opacity of its halo
  down: boolean; // at 0 hit points, or out of the fight
  seen: number; // opacity of all the rest, fainter for one that is down
}

/** Draws the tokens and then, over all rings, their names. */
export function drawMinis(ctx: CanvasRenderingContext2D, minis: readonly Mini[], geo: Geo, opts: MiniPaint = {}): void {
  const { showHidden, dim = 1, time = 0, activeId, hoverId, aim } = opts;
  const view = viewOf(ctx);
  const shown = showHidden ? minis : minis.filter(({ hidden }) => !hidden);
  const names = shown.map(({ name }) => capitals(name));
  const shorts = distinctShorts(names);
  const tokens: Placed[] = [];
  shown.forEach((mini, i) => {
    const { x, y } = gridToPx(geo, mini.gx, mini.gy);
    const r = miniRadius(geo, mini.cells);
    const reach = r + 40 * Math.max(1, geo.scale); // with its halo and pips
    if (!isInView(view, x - reach, y - reach, 2 * reach, 2 * reach)) return;
    const A = mini.hidden ? HIDDEN_ALPHA * dim : dim;
    const down = (typeof mini.hp === "number" && mini.hp <= 0) || mini.defeated === true;
    const seen = down ? DOWN_ALPHA * A : A;
    tokens.push({ mini, name: names[i]!, short: shorts[i]!, x, y, r, A, down, seen });
  });
  for (const token of tokens) {
    if (activeId && token.mini.id === activeId) drawHalo(ctx, geo, token.x, token.y, token.r, token.A, time);
    drawToken(ctx, geo, token, token.mini.id === hoverId);
  }
  drawAim(ctx, geo, aim);
  drawNames(ctx, geo, tokens, view);
}

function drawToken(ctx: CanvasRenderingContext2D, geo: Geo, token: Placed, hovered: boolean): void {
  const { mini, x, y, r, A, down, seen } = token;
  drawMiniShape(ctx, geo, x, y, mini.cells, mini.color, A, null, hovered, down, !!mini.img);
  if (mini.img) {
    drawPortrait(ctx, mini.img, x, y, r - 2.5 * lineScale(geo), seen);
    if (down) drawDownCross(ctx, geo, x, y, r, mini.color, seen);
  }
  if (mini.conc || mini.conds?.length || mini.exh || mini.marks?.length) drawMarks(ctx, mini, geo, x, y, r, seen);
}

function drawNames(ctx: CanvasRenderingContext2D, geo: Geo, tokens: readonly Placed[], view: LabelBox | null): void {
  const pips: LabelBox[] = [];
  const labels = tokens.map(({ mini, name, short, x, y, r }) => {
    const whole = layoutLabel(ctx, geo, name);
    const brief = short === name ? null : shortLayout(geo, whole, short);
    const item: LabelItem = { x, y, r, w: whole.w, h: whole.h, sw: brief?.w, sh: brief?.h };
    pips.push(...pipBoxes(mini, geo, x, y, r));
    return { item, whole, brief };
  });
  const items = labels.map(({ item }) => item);
  const slots = labelSlots(items, pips, { crowd: true, bounds: view ?? undefined });

  // Every line first, so that none crosses another token's name.
  tokens.forEach(({ mini, seen }, i) => {
    const slot = slots[i]!;
    if (slot.shift) drawLeader(ctx, geo, items[i]!, slot, mini.color, seen);
  });
  tokens.forEach(({ mini, name, short, x, y, r, seen }, i) => {
    const [slot, { item, whole, brief }] = [slots[i]!, labels[i]!];
    if (slot.inside) {
      drawInsideTag(ctx, geo, item, tagLabel(short), seen);
      return;
    }
    const [text, layout]: [string, LabelLayout] = slot.short && brief ? [short, brief] : [name, whole];
    drawMiniLabel(ctx, geo, x, y, r, mini.color, seen, text, slot.below, layout, slot.shift, slot.side);
  });
}

/** Draws the halo alone, for a board that keeps what moves on a surface of its own; nothing for a hidden token. */
export function drawActiveHalo(
  ctx: CanvasRenderingContext2D,
  geo: Geo,
  minis: readonly Mini[],
  activeId: string | null,
  dim = 1,
  time = 0,
): void {
  const mini = activeId ? minis.find(({ id }) => id === activeId) : undefined;
  if (!mini || mini.hidden) return;
  const { x, y } = gridToPx(geo, mini.gx, mini.gy);
  drawHalo(ctx, geo, x, y, miniRadius(geo, mini.cells), dim, time);
}

/** Whether the surface's point (x, y) is on the token. */
export function miniHit(m: Pick<Mini, "gx" | "gy" | "cells">, geo: Geo, x: number, y: number): boolean {
  const middle = gridToPx(geo, m.gx, m.gy);
  return Math.hypot(x - middle.x, y - middle.y) <= miniRadius(geo, m.cells) + 4;
}

/** A name that no token has yet, in any letter case: `base`, or `base` and a number, within 40 characters. */
export function uniqueMiniName(minis: readonly Pick<Mini, "name">[], base: string): string {
  const wanted = base.trim() || "Token";
  const taken = new Set(minis.map(({ name }) => name.toLowerCase()));
  let name = wanted;
  for (let n = 2; taken.has(name.toLowerCase()); n++) {
    const ending = ` ${n}`;
    name = wanted.slice(0, NAME_MAX - ending.length).trim() + ending;
  }
  return name;
}
