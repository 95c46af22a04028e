// Stored and parsed values, read whatever they are. Nothing here throws.
import { asText } from "../core/read";

/** Whether a value holds named members: no list, and not null. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** The integer that a value's text begins with, at least `floor`; `floor` too when there is none. "3rd" reads 3, 2.7 reads 2. */
export function wholeNumber(value: unknown, floor: number): number {
  return Math.max(Number.parseInt(asText(value), 10) || floor, floor);
}
