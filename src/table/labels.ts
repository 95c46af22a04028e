// The names on the tokens: which text, how large, and how it is drawn once its place is chosen.
import type { Geo } from "../core/board/types";
import { alpha, BOARD_THEME, BOARD_VOID } from "../core/palette";
import { HIGHLIGHT, keepNewest, strokePath } from "./ink";
import type { LabelItem, LabelSlot } from "./labelslots";

/** Smallest size of any text on a token, in pixels. */
export const TEXT_MIN_PX = 12;
/** Font of every text on a token, at weight 700. */
export const LABEL_FACE = BOARD_THEME.faceOperate || "sans-serif";

const OUTLINE = alpha(BOARD_VOID, 0.85);
const OUTLINE_PX = 4;
const RING_GAP = 6; // between a ring and its name
const ASCENT = 0.85; // from a line's top to its baseline, as a share of the font size
const NAMES_MAX = 256;

/** A name, broken into lines and measured. */
export interface LabelLayout {
  lines: string[]; // one or two
  fs: number; // font size in pixels
  lineH: number; // from one line to the next
  w: number; // width of the widest line
  h: number; // height of all lines
}

interface Measured {
  lines: string[]; // one or two
  w: number; // width of the widest at a font size of 1
}

// A zooming board asks for another size in every frame. A width grows evenly with the size, so one measure will do.
const measured = new Map<string, Measured>();

const fontOf = (size: number) => `700 ${size}px ${LABEL_FACE}`;

// What is measured before its font has arrived would keep the stand-in's width.
if (typeof document !== "undefined" && !document.fonts?.check(fontOf(TEXT_MIN_PX))) {
  document.fonts?.load(fontOf(TEXT_MIN_PX)).then(
    () => {
      measured.clear();
      dispatchEvent(new Event("jw:mini-image"));
    },
    () => {}, // the stand-in stays, and its widths are right
  );
}

/** Size of a name that need not shrink. */
function fullSize(geo: Geo): number {
  return Math.max(TEXT_MIN_PX, Math.min(26 * geo.scale + 6, Math.round(0.42 * geo.cell)));
}

/** A long name in two lines, broken at the blank nearest before its middle, or else after it. */
function breakLines(label: string): string[] {
  if (label.length <= 16) return [label];
  const middle = Math.ceil(label.length / 2);
  const before = label.lastIndexOf(" ", middle);
  const at = before < 3 ? label.indexOf(" ", middle) : before;
  return at < 0 ? [label] : [label.slice(0, at), label.slice(at + 1)];
}

function measure(c: CanvasRenderingContext2D, geo: Geo, label: string): Measured {
  const size = fullSize(geo);
  c.font = fontOf(size);
  const lines = breakLines(label);
  const w = Math.max(...lines.map((line) => c.measureText(line).width)) / size;
  return keepNewest(measured, label, { lines, w }, NAMES_MAX);
}

/** A name's layout, in a font that shrinks for a long one. */
export function layoutLabel(c: CanvasRenderingContext2D, geo: Geo, label: string): LabelLayout {
  const { lines, w } = measured.get(label) ?? measure(c, geo, label);
  const room = Math.max(4.5 * geo.cell, 120 * Math.max(0.4, geo.scale));
  let fs = fullSize(geo);
  if (w * fs > room) fs = Math.max(TEXT_MIN_PX, Math.floor(room / w));
  return { lines, fs, w: w * fs, lineH: 1.08 * fs, h: 1.08 * fs * lines.length };
}

/** The layout of a short name, estimated from the whole name's. */
export function shortLayout(geo: Geo, L: LabelLayout, text: string): LabelLayout {
  const fs = fullSize(geo);
  const letters = Math.max(...L.lines.map((line) => line.length));
  const letter = letters ? (L.w / letters) * (fs / (L.fs || fs)) : 0.72 * fs;
  // Rather too wide than too narrow: short names have few narrow letters.
  return { lines: [text], fs, w: Math.ceil(letter * text.length * 1.15), lineH: 1.08 * fs, h: 1.08 * fs };
}

/**
 * Gives the same text again for the same name. A board asks in every frame, and the browser draws a text faster that it has
 * been given before.
 */
function kept(make: (name: string) => string): (name: string) => string {
  const made = new Map<string, string>();
  return (name) => made.get(name) ?? keepNewest(made, name, make(name), NAMES_MAX);
}

/** A name as it stands on the board. */
export const capitals = kept((name) => name.toUpperCase());

const isDigits = (word: string | undefined) => /^\d+$/.test(word ?? "");
const cut = (text: string, letters: number) => Array.from(text).slice(0, letters).join("");
const headOf = (word: string) => (word.length > 8 ? `${cut(word, 7)}.` : word);
const CREATURE = /^creature\s+(\d+)$/i;

/** A name's words, and the number that it may end in. */
function wordsOf(text: string): { words: string[]; number: string } {
  const words = text.trim().split(/\s+/);
  const number = words.length > 1 && isDigits(words.at(-1)) ? words.pop()! : "";
  return { words, number };
}

/** The short form of a name in capitals: "CREATURE 12" gives "C12". */
export function shortLabel(label: string): string {
  const text = label.trim();
  const creature = text.match(CREATURE);
  if (creature) return `C${creature[1]}`;
  const { words, number } = wordsOf(text);
  const [first = ""] = words;
  if (words.length === 1 && !number) return first.length > 10 ? `${cut(first, 9)}.` : first;
  return number ? `${headOf(first)} ${number}` : headOf(first);
}

// A board asks for the same short forms in every frame.
let lastNames: readonly string[] = [];
let lastShorts: readonly string[] = [];

/** Short forms for a whole board, in the same order; different names stay different. */
export function distinctShorts(labels: readonly (string | null | undefined)[]): readonly string[] {
  const names = labels.map((label) => label ?? "");
  if (names.length === lastNames.length && names.every((name, i) => name === lastNames[i])) return lastShorts;
  lastNames = names;
  lastShorts = shorten(names);
  return lastShorts;
}

function shorten(names: readonly string[]): string[] {
  const shorts = names.map(shortLabel);
  for (let pass = 1; pass <= 6; pass++) {
    const alike = new Map<string, number[]>();
    shorts.forEach((short, i) => {
      const group = alike.get(short);
      if (group) group.push(i);
      else alike.set(short, [i]);
    });
    const clashes = [...alike.values()].filter((group) => group.some((i) => names[i] !== names[group[0]!]));
    if (!clashes.length) break;
    for (const i of clashes.flat()) shorts[i] = longerShort(names[i]!, pass);
  }
  return shorts;
}

/** A short form with `letters` of the second word: "GIANT CRAB 2" gives "GIANT C 2". */
function longerShort(label: string, letters: number): string {
  const text = label.trim();
  const { words, number } = wordsOf(text);
  const [first, second] = words;
  if (!first || !second || CREATURE.test(text)) return text;
  const longer = [headOf(first), cut(second, letters), number].filter(Boolean).join(" ");
  return longer.length < text.length ? longer : text;
}

/** At most four characters of a short form, to print within the ring; "C" and a number stay whole. */
export const tagLabel = kept((short) => {
  const text = short.trim();
  if (/^C\d+$/.test(text) || text.length <= 3) return text;
  const { words, number } = wordsOf(text);
  if (words.length === 1 && !number) return cut(text, 3);
  const initials = words.slice(0, 2).map((word) => cut(word, 1));
  return cut(initials.join("") + number, 4);
});

/** Draws a line of text with its dark outline, in the context's font. */
function drawOutlined(c: CanvasRenderingContext2D, text: string, x: number, y: number, color: string): void {
  c.lineJoin = "round";
  c.lineWidth = OUTLINE_PX;
  c.strokeStyle = OUTLINE;
  c.strokeText(text, x, y);
  c.fillStyle = color;
  c.fillText(text, x, y);
}

/** Draws a name beside the ring around (x, y) and answers its layout: `L`, or else a new one. */
export function drawMiniLabel(
  c: CanvasRenderingContext2D,
  geo: Geo,
  x: number,
  y: number,
  r: number,
  color: string,
  A: number,
  label: string,
  below?: boolean,
  L?: LabelLayout | null,
  shift = 0,
  side?: LabelSlot["side"],
): LabelLayout {
  const layout = L ?? layoutLabel(c, geo, label);
  const { lines, fs, lineH, h } = layout;
  c.font = fontOf(fs);
  c.globalAlpha = A;
  c.textBaseline = "alphabetic";
  c.textAlign = side === "right" ? "left" : side === "left" ? "right" : "center";
  const left = side === "right" ? x + r + RING_GAP : side === "left" ? x - r - RING_GAP : x;
  let baseline = y - r - RING_GAP - (lines.length - 1) * lineH + shift;
  if (side) baseline = y - h / 2 + ASCENT * fs;
  else if (below) baseline = y + r + RING_GAP + ASCENT * fs + shift;
  lines.forEach((line, i) => {
    drawOutlined(c, line, left, baseline + i * lineH, color);
  });
  c.globalAlpha = 1;
  return layout;
}

/** Draws a tag within the token's ring. */
export function drawInsideTag(c: CanvasRenderingContext2D, geo: Geo, it: LabelItem, tag: string, A: number): void {
  const letters = Math.max(1, tag.length);
  const room = 1.7 * it.r;
  let fs = fullSize(geo);
  if (0.68 * fs * letters > room) fs = Math.max(TEXT_MIN_PX, Math.floor(room / (0.68 * letters)));
  c.font = fontOf(fs);
  c.globalAlpha = A;
  c.textBaseline = "alphabetic";
  c.textAlign = "center";
  drawOutlined(c, tag, it.x, it.y + 0.35 * fs, HIGHLIGHT);
  c.globalAlpha = 1;
}

/** Draws the line from a ring to its name, for a name that was moved away from it. */
export function drawLeader(
  c: CanvasRenderingContext2D,
  geo: Geo,
  it: LabelItem,
  slot: LabelSlot,
  color: string,
  A: number,
): void {
  const from = slot.below ? it.y + it.r : it.y - it.r;
  const to = slot.below ? from + RING_GAP + slot.shift - 2 : from - RING_GAP + slot.shift + 2;
  c.beginPath();
  c.moveTo(it.x, from);
  c.lineTo(it.x, to);
  strokePath(c, OUTLINE, Math.max(4, 5 * geo.scale), 0.9 * A);
  strokePath(c, color, Math.max(2, 2.5 * geo.scale), 0.9 * A);
}
