// The maps that come with the suite, for every app that shows one.
import { cleanList, isNumber, number, record, text } from "./read";

/** Where they lie, with their index. */
export const SAMPLE_FOLDER = "assets/maps/";

const MAX_SIDE = 8192; // picture pixels
const MIN_CELL = 8; // likewise

/** The file "assets/maps/index.json". */
export interface SampleIndex {
  maps: SampleEntry[]; // in the order of the library
}

/** A map that comes with the app; it joins the library under "sample-" and its id. */
export interface SampleEntry {
  id: string; // a short lower-case word
  name: string; // as shown
  file: string; // names in the index's own folder
  thumb: string; // likewise
  w: number; // picture pixels
  h: number; // likewise
  cols: number; // squares across, for people
  rows: number; // and down
  cellPx: number; // side of a square, picture pixels
  offsetX?: number; // 0 when absent
  offsetY?: number; // likewise
  notes: string; // a sentence about the place
}

const within = (value: unknown, low: number, high: number): value is number =>
  isNumber(value) && value >= low && value <= high;

/** An entry of the samples' index; null without what a map needs. */
function readSample(from: unknown): SampleEntry | null {
  const r = record(from);
  const { id, name, file, thumb, w, h, cols, rows, cellPx, offsetX, offsetY, notes } = r;
  if (!within(w, 1, MAX_SIDE) || !within(h, 1, MAX_SIDE) || !within(cellPx, MIN_CELL, MAX_SIDE)) return null;
  const entry: SampleEntry = {
    id: text(id, 40),
    name: text(name, 80),
    file: text(file, 80),
    thumb: text(thumb, 80),
    ...{ w, h, cellPx },
    cols: number(cols, 1, MAX_SIDE, 1),
    rows: number(rows, 1, MAX_SIDE, 1),
    offsetX: number(offsetX, 0, cellPx, 0),
    offsetY: number(offsetY, 0, cellPx, 0),
    notes: text(notes, 2000),
  };
  return entry.id && entry.name && entry.file ? entry : null;
}

/** All of them; none while their index cannot be had. */
export async function readSamples(): Promise<SampleEntry[]> {
  try {
    const answer = await fetch(`${SAMPLE_FOLDER}index.json`);
    return answer.ok ? cleanList(record(await answer.json()).maps, Number.POSITIVE_INFINITY, readSample) : [];
  } catch {
    return []; // the next reading has them
  }
}
