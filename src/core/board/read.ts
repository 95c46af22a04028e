// The few readers that build a clean board record from anything. None of them fails.
// A number is a finite JSON number: digits in a text are text. Fog, terrain and purses read numbers more freely, and do so
// themselves.
import { asText, clamp, randomDigits } from "../geo";

const NOTHING: Readonly<Record<string, unknown>> = Object.freeze({});

/** The value as a record to read fields from; an empty one for anything else, a list included. */
export function record(value: unknown): Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : NOTHING;
}

/** The text cut to `max` characters; "" for anything else. */
export function text(value: unknown, max: number): string {
  return typeof value === "string" ? value.slice(0, max) : "";
}

/** The text trimmed and then cut to `max` characters; "" for anything else and when only white space is left. */
export function trimmed(value: unknown, max: number): string {
  return typeof value === "string" ? value.trim().slice(0, max) : "";
}

/** The number held within low and high; `fallback` for anything else. */
export function number(value: unknown, low: number, high: number, fallback: number): number {
  // Adding 0 turns -0 into 0, which is what a copy that travelled as JSON holds.
  return Number.isFinite(value) ? clamp(value as number, low, high) + 0 : fallback;
}

/** The number held within low and high and made whole: halves go up, and never -0. `fallback` for anything else. */
export function whole(value: unknown, low: number, high: number, fallback: number): number {
  return Number.isFinite(value) ? clamp(Math.round(value as number), low, high) + 0 : fallback;
}

/** A record's id as text of at most 80 characters; a new random one when it has none. */
export function recordId(value: unknown): string {
  return (value ? asText(value).slice(0, 80) : "") || randomDigits(11);
}

/** Degrees from 0 up to 360; `fallback` when the value is no number. */
export function normRot(value: unknown, fallback: number): number {
  const degrees = Number.isFinite(value) ? (value as number) : fallback;
  return ((degrees % 360) + 360) % 360;
}

/** Whether a token may have this colour: hex, a colour name, or rgb() or hsl() text. */
export function isCssColor(value: unknown): value is string {
  if (typeof value !== "string" || value.length > 40) return false;
  return /^(?:#[\da-f]{3,8}|[a-z]{3,25})$/i.test(value) || /^(?:rgb|hsl)a?\([\d\s.,%/]{1,32}\)$/.test(value);
}

/** Whether this is a hex colour of 3, 4, 6 or 8 digits, the only kind that drawing code can fade. */
export function isHexColor(value: unknown): value is string {
  return typeof value === "string" && /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.test(value);
}

/** Whether this path can only lead to the table server's own files. White space that a browser would drop makes it unsafe. */
export function safeAssetPath(value: unknown): value is string {
  if (typeof value !== "string" || !value || value.length > 512) return false;
  const leavesHost = /^[a-z][a-z\d+.-]*:|^\/\/|\\/i.test(value);
  return !leavesHost && value.charCodeAt(0) > 0x20 && !/[\t\r\n]/.test(value);
}

/** The first record with exactly this id. */
export function findById<R extends { id: string }>(list: readonly R[], id: unknown): R | undefined {
  return list.find((entry) => entry.id === id);
}
