// Physical dice without the page: what to ask for a roll, and how to read what was typed.
import { type DiceSource, type PairOptions, type PhysTerm, pairApplies, termsOf } from "./entry";

/** A term of more dice than this is typed as one sum. */
export const SUM_OVER = 6;

/** One field of the entry box. */
export interface EntryField {
  term: number; // index of its term
  sides: number; // faces of the die
  count: number; // dice it stands for
  sum: boolean; // takes the sum of a whole term
  sign: 1 | -1; // its term's
  label: string; // "d6", "sum of 8d6"
}

/** What the entry box asks for. */
export interface EntryLayout {
  terms: PhysTerm[]; // what is rolled
  fields: EntryField[]; // in the order shown
  pair: "adv" | "dis" | null; // two d20s, and which of them counts
}

/** What was typed, or the indexes of the fields that hold no whole number in range. */
export type Entry = { ok: true; faces: number[][]; summed: number[] } | { ok: false; errors: number[] };

/** The fields to ask for a roll. */
export function layoutFor(parsed: DiceSource, opts?: PairOptions | null): EntryLayout {
  const terms = termsOf(parsed);
  if (pairApplies(parsed, opts)) {
    const d20: EntryField = { term: 0, sides: 20, count: 1, sum: false, sign: 1, label: "d20" };
    return { terms, fields: [d20, { ...d20 }], pair: opts?.adv ? "adv" : "dis" };
  }
  const fields = terms.flatMap(({ n, sides, sign, keep }, term): EntryField[] => {
    const minus = sign < 0 ? "−" : "";
    // A keep rule needs every face.
    if (n > SUM_OVER && !keep) {
      return [{ term, sides, count: n, sum: true, sign, label: `${minus}sum of ${n}d${sides}` }];
    }
    return Array.from({ length: n }, () => ({ term, sides, count: 1, sum: false, sign, label: `${minus}d${sides}` }));
  });
  return { terms, fields, pair: null };
}

/** Smallest and largest value that a field takes. */
export function fieldRange(field: EntryField): { min: number; max: number } {
  return { min: field.count, max: field.count * field.sides };
}

/** `count` faces that add up to a typed total. */
export function splitSum(total: number, count: number, _sides: number): number[] {
  const base = Math.floor(total / count);
  const extra = total - base * count;
  return Array.from({ length: count }, (_, i) => (i < extra ? base + 1 : base));
}

/** Reads the texts typed into the entry box, in the order of its fields. */
export function readEntry(layout: EntryLayout, values: readonly string[]): Entry {
  const faces: number[][] = layout.terms.map(() => []);
  const summed: number[] = [];
  const errors: number[] = [];
  layout.fields.forEach((field, i) => {
    const typed = (values[i] ?? "").trim();
    const { min, max } = fieldRange(field);
    const value = /^\d{1,4}$/.test(typed) ? Number(typed) : Number.NaN;
    if (!(value >= min && value <= max)) {
      errors.push(i);
      return;
    }
    faces[field.term]?.push(...(field.sum ? splitSum(value, field.count, field.sides) : [value]));
    if (field.sum) summed.push(field.term);
  });
  return errors.length ? { ok: false, errors } : { ok: true, faces, summed };
}
