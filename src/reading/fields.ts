// Fields of a record, read whatever they hold: the wrong kind of value counts as none.
import { isNumber, record } from "../core/read";

/** A text, or a number as text; else empty. */
export function textOf(value: unknown): string {
  return typeof value === "string" ? value : isNumber(value) ? `${value}` : "";
}

/** A number that can be worked with; else null. */
export function numberOf(value: unknown): number | null {
  return isNumber(value) ? value : null;
}

/** A list; else an empty one. */
export function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The texts of a list, without empty ones. */
export function textsOf(value: unknown): string[] {
  return listOf(value).map(textOf).filter(Boolean);
}

/** The records of a list; anything else in it reads as an empty record. */
export function recordsOf(value: unknown): Fields[] {
  return listOf(value).map(record);
}

/** A record that may hold anything. */
export type Fields = Readonly<Record<string, unknown>>;

/** A list's records that have a name. */
export function namedOf(value: unknown): (Fields & { name: string })[] {
  return recordsOf(value)
    .map((one) => ({ ...one, name: textOf(one.name) }))
    .filter(({ name }) => name);
}
