// The few readers that build a clean record from anything: from storage, files, links and other windows. None of them fails.
// A number is a finite JSON number: digits in a text are text. Only fog and terrain read numbers more freely, with
// `looseWhole`.
import { randomDigits } from "./chance";
import { clamp } from "./geo";

// Without the mark the build takes this for work to be done, and each page would load every module that reads something.
const NOTHING: Readonly<Record<string, unknown>> = /* @__PURE__ */ Object.freeze({});

/** Whether this is a record: an object, but no list. */
export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The value as a record to read fields from; an empty one for anything else, a list included. */
export function record(value: unknown): Readonly<Record<string, unknown>> {
  return isRecord(value) ? value : NOTHING;
}

/**
 * Deletes from a parsed value, at every depth and in place, the keys by which it could reach what all objects inherit. Gives
 * the value back. Every record from a file, a link, a pack or a table passes through here.
 */
export function scrub<T>(value: T): T {
  // A list instead of recursion: a hostile file may nest deeper than the stack.
  const waiting: unknown[] = [value];
  while (waiting.length) {
    const next = waiting.pop();
    if (typeof next !== "object" || next === null) continue;
    if (!Array.isArray(next)) {
      const fields = next as Record<string, unknown>;
      for (const key of ["__proto__", "constructor", "prototype"]) if (Object.hasOwn(fields, key)) delete fields[key];
    }
    for (const inner of Object.values(next)) if (typeof inner === "object" && inner !== null) waiting.push(inner);
  }
  return value;
}

/** Anything as text, null and undefined as "". A parsed record may carry a "toString" that is no function. */
export function asText(value: unknown): string {
  if (value === null || value === undefined) return "";
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}

/** The text cut to `max` characters; "" for anything else. */
export function text(value: unknown, max: number): string {
  return typeof value === "string" ? value.slice(0, max) : "";
}

/** The text trimmed and then cut to `max` characters; "" for anything else and when only white space is left. */
export function trimmed(value: unknown, max: number): string {
  // A cut may leave a blank at the end, which the next reader of the same record would take off.
  return typeof value === "string" ? value.trim().slice(0, max).trimEnd() : "";
}

/** A flag that is set, or left out. */
export function flag(value: unknown): true | undefined {
  return value === true ? true : undefined;
}

/** The first `max` entries of a list that read well; none for anything else. */
export function cleanList<Entry>(raw: unknown, max: number, read: (entry: unknown) => Entry | null): Entry[] {
  const clean: Entry[] = [];
  for (const entry of Array.isArray(raw) ? raw : []) {
    if (clean.length >= max) break;
    const kept = read(entry);
    if (kept) clean.push(kept);
  }
  return clean;
}

/** Whether this is a number that can be worked with. */
export function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

/** The number held within low and high; `fallback` for anything else. */
export function number<Else>(value: unknown, low: number, high: number, fallback: Else): number | Else {
  // Adding 0 turns -0 into 0, which is what a copy that travelled as JSON holds.
  return isNumber(value) ? clamp(value, low, high) + 0 : fallback;
}

/** The number held within low and high and made whole: halves go up, and never -0. `fallback` for anything else. */
export function whole<Else>(value: unknown, low: number, high: number, fallback: Else): number | Else {
  return isNumber(value) ? clamp(Math.round(value), low, high) + 0 : fallback;
}

/** As `whole` for a number of at least 1, such as rounds left; nothing for less. */
export function count(value: unknown, high: number): number | undefined {
  return isNumber(value) && value >= 1 ? whole(value, 1, high, undefined) : undefined;
}

/** A whole number from a number, a numeric text or null, which reads as 0; NaN for anything else. */
export function looseWhole(value: unknown): number {
  const n = typeof value === "object" && value !== null ? Number.NaN : Number(value);
  return Number.isFinite(n) ? Math.round(n) + 0 : Number.NaN;
}

/** The record without the fields that have no value. */
export function present<Fields extends object>(fields: Fields): Fields {
  const kept = {} as Fields;
  for (const key in fields) if (fields[key] !== undefined) kept[key] = fields[key];
  return kept;
}

/** A record for keys that come from outside: it inherits nothing, so every key is its own. */
export function dictionary<Value>(entries: Iterable<readonly [key: string, value: Value]>): Record<string, Value> {
  const kept: Record<string, Value> = Object.create(null);
  for (const [key, value] of entries) kept[key] = value;
  return kept;
}

/** A record's id as text of at most 80 characters; a new random one when it has none. */
export function recordId(value: unknown): string {
  return (value ? asText(value).slice(0, 80) : "") || randomDigits(11);
}

/**
 * A character's id as tokens and the order of a fight keep it. Ids may be longer: compare an `owner` or `charId` of the board
 * with this, not with the id.
 */
export function ownerTag(charId: unknown): string {
  return text(charId, 40);
}

/** The value when the list has it. */
export function oneOf<Word extends string>(list: readonly Word[], value: unknown): Word | undefined {
  return list.includes(value as Word) ? (value as Word) : undefined;
}

/** Degrees from 0 up to 360; `fallback` when the value is no number. */
export function normRot(value: unknown, fallback: number): number {
  const degrees = isNumber(value) ? value : fallback;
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

/** Whether a path has no step out of its folder, encoded or not. */
export function staysInside(path: string): boolean {
  const plain = path.replace(/%2e/gi, ".").replace(/%2f/gi, "/").replace(/%5c/gi, "\\");
  return !/\\|(?:^|\/)\.\.?(?:\/|$)/.test(plain);
}

/** The first record with exactly this id. */
export function findById<R extends { id: string }>(list: readonly R[], id: unknown): R | undefined {
  return list.find((entry) => entry.id === id);
}

/** The condition's id, of an entry or of a bare id. */
export function condId(entry: unknown): string | null {
  const id = typeof entry === "string" ? entry : record(entry).id;
  return typeof id === "string" ? id : null;
}

/** Whether two stored values say the same, in whatever order their members stand. */
export function same(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) return a.length === b.length && a.every((item, i) => same(item, b[i]));
  if (!isRecord(a) || !isRecord(b)) return false;
  return [...new Set([...Object.keys(a), ...Object.keys(b)])].every((key) => same(a[key], b[key]));
}
