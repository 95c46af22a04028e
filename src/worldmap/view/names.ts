// The pins' names as small pictures: each is written once, and copied from then on. Writing hundreds of them in every frame is
// more than a phone can do.
import type { PlacedLabel } from "../labels";
import { type MapMount, ratioOf } from "../mount";
import { inSlices, type Steps } from "../slices";
import { WM_LABEL, WM_LABEL_FONT, WM_LABEL_HALO } from "./colours";
import { surface } from "./fog";

const HALO = 3; // CSS pixels: a line this wide, half of it outside the letters
const SPARE = 1; // CSS pixels round it, for soft edges
// Of a sheet of names, in pixels of the device.
const SHEET_W = 2048;
const SHEET_H = 512;
/** Names beyond these are written anew in every frame. */
const SHEETS_MAX = 12;

/** Where a written name is, in pixels of the device. */
interface Stamp {
  sheet: HTMLCanvasElement;
  x: number; // its place on the sheet
  y: number;
  w: number;
  h: number;
  left: number; // from there to where the text begins
  up: number; // from there to its middle line
}

/** The names written so far. */
export interface NameSheets {
  ratio: number; // the device's pixels for one of CSS
  isInFont: boolean; // the theme's font was there
  pen: CanvasRenderingContext2D; // measures
  widths: Map<string, number>; // of names, and of what they were cut to, in CSS pixels
  stamps: Map<string, Stamp | null>; // null: no room for it
  sheets: CanvasRenderingContext2D[];
  x: number; // where the next one goes on the last sheet
  y: number;
  rowH: number; // height of the row that it goes in
}

let isFontThere = false;
let font: Promise<void> | null = null;

/** Sees to it that the font is there, or is known not to come. */
function loadFont(): Promise<void> {
  const load = async () => {
    await document.fonts?.load(WM_LABEL_FONT).catch(() => {}); // another font stays
    isFontThere = true;
  };
  font ??= load();
  return font;
}

function newNames(ratio: number): NameSheets | null {
  const pen = surface(1, 1);
  if (!pen) return null;
  dress(pen);
  const [widths, stamps] = [new Map(), new Map()];
  return { ratio, isInFont: isFontThere, pen, widths, stamps, sheets: [], x: 0, y: SHEET_H, rowH: 0 };
}

/** Gives the names' memory back. */
export function dropNames(m: MapMount): void {
  for (const { canvas } of m.names?.sheets ?? []) canvas.width = 0;
  m.names = null;
}

/** The names for a device of that ratio; those in another font stay until they are written anew. */
export function namesFor(m: MapMount, ratio: number): NameSheets | null {
  if (m.names?.ratio === ratio) return m.names;
  dropNames(m);
  m.names = newNames(ratio);
  return m.names;
}

/**
 * Writes the pins' names before a frame needs them, while the picture is on its way or nothing moves. Answers whether frames
 * have other ones now.
 */
export async function writeNames(m: MapMount): Promise<boolean> {
  await loadFont();
  const texts = new Set(m.state.pins.map(({ name }) => name).filter(Boolean));
  const ratio = ratioOf(m);
  const isFit = m.names?.ratio === ratio && m.names.isInFont && m.names.stamps.size <= 2 * texts.size + 100;
  const names = isFit ? m.names : newNames(ratio);
  if (!names) return false;
  const steps = function* (): Steps {
    for (const text of texts) {
      widthOf(names, text);
      stampOf(names, text);
      yield undefined;
    }
  };
  if (!(await inSlices(steps(), () => !m.destroyed)) || names === m.names) return false;
  dropNames(m);
  m.names = names;
  return true;
}

// ---------------------------------------------------------------- measuring and writing

function dress(ctx: CanvasRenderingContext2D): void {
  ctx.font = WM_LABEL_FONT;
  ctx.textBaseline = "middle";
  ctx.lineJoin = "round";
  ctx.lineWidth = HALO;
  ctx.strokeStyle = WM_LABEL_HALO;
  ctx.fillStyle = WM_LABEL;
}

function write(ctx: CanvasRenderingContext2D, text: string, x: number, y: number): void {
  ctx.strokeText(text, x, y);
  ctx.fillText(text, x, y);
}

/** A text's width in CSS pixels. */
export function widthOf({ pen, widths }: NameSheets, text: string): number {
  const known = widths.get(text);
  if (known !== undefined) return known;
  const { width } = pen.measureText(text);
  widths.set(text, width);
  return width;
}

function stampOf(names: NameSheets, text: string): Stamp | null {
  const known = names.stamps.get(text);
  if (known !== undefined) return known;
  const stamp = makeStamp(names, text);
  names.stamps.set(text, stamp);
  return stamp;
}

function makeStamp(names: NameSheets, text: string): Stamp | null {
  const { ratio, sheets } = names;
  const box = names.pen.measureText(text);
  const reach = (length: number) => Math.ceil((length + HALO / 2 + SPARE) * ratio);
  const [left, up] = [reach(box.actualBoundingBoxLeft), reach(box.actualBoundingBoxAscent)];
  const [w, h] = [left + reach(box.actualBoundingBoxRight), up + reach(box.actualBoundingBoxDescent)];
  if (w > SHEET_W || h > SHEET_H) return null;
  if (names.x + w > SHEET_W) Object.assign(names, { x: 0, y: names.y + names.rowH, rowH: 0 });
  if (names.y + h > SHEET_H) {
    const sheet = sheets.length < SHEETS_MAX ? surface(SHEET_W, SHEET_H) : null;
    if (!sheet) return null;
    dress(sheet);
    sheets.push(sheet);
    Object.assign(names, { x: 0, y: 0, rowH: 0 });
  }
  const { x, y } = names;
  const ctx = sheets.at(-1)!;
  ctx.setTransform(ratio, 0, 0, ratio, x + left, y + up);
  write(ctx, text, 0, 0);
  names.x += w;
  names.rowH = Math.max(names.rowH, h);
  return { sheet: ctx.canvas, x, y, w, h, left, up };
}

/** Draws names at their left ends and middle lines. They lie on whole pixels of the device, and are as sharp as written there. */
export function drawNames(
  ctx: CanvasRenderingContext2D,
  names: NameSheets,
  labels: readonly PlacedLabel[],
  opacities: readonly number[],
): void {
  const { ratio } = names;
  const { e, f } = ctx.getTransform();
  ctx.save();
  ctx.setTransform(1, 0, 0, 1, e, f);
  ctx.imageSmoothingEnabled = false;
  for (const [i, { text, x, y }] of labels.entries()) {
    const stamp = stampOf(names, text);
    const [atX, atY] = [Math.round(x * ratio), Math.round(y * ratio)];
    ctx.globalAlpha = opacities[i]!;
    if (stamp) {
      const { sheet, w, h } = stamp;
      ctx.drawImage(sheet, stamp.x, stamp.y, w, h, atX - stamp.left, atY - stamp.up, w, h);
    } else {
      dress(ctx);
      ctx.setTransform(ratio, 0, 0, ratio, e + atX, f + atY);
      write(ctx, text, 0, 0);
      ctx.setTransform(1, 0, 0, 1, e, f);
    }
  }
  ctx.restore();
}
