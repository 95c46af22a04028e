// Stored and parsed values, read whatever they are. Nothing here throws.

/** Whether a value holds named members: no list, and not null. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** A value in words: text as it is, nothing for null and undefined. A record that cannot be worded gives nothing too. */
export function textOf(value: unknown): string {
  if (typeof value === "string") return value;
  if (value == null) return "";
  try {
    return String(value); // a parsed record may bring a `toString` of its own that is no function
  } catch {
    return "";
  }
}

/** The integer that a value's text begins with, at least `floor`; `floor` too when there is none. "3rd" reads 3, 2.7 reads 2. */
export function wholeNumber(value: unknown, floor: number): number {
  return Math.max(Number.parseInt(textOf(value), 10) || floor, floor);
}
