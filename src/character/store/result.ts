// What operations on characters and packs answer, and the words that their sentences share.
import { asText } from "../../core/read";

/** What an operation on characters or packs resolves to. `Details` is what a refusal may carry. */
export type StoreResult<Data = unknown, Details = unknown> = StoreSuccess<Data> | StoreRefusal<Details>;

export interface StoreSuccess<Data = unknown> {
  ok: true;
  status: number; // the table's answer, 200 for the device
  code: null;
  data: Data;
  error: null;
}

export interface StoreRefusal<Details = unknown> {
  ok: false;
  status: number; // the table's answer; 0 when nothing was asked or nobody answered
  code: string | null; // why, in one word: see `fail`
  data: Details | null;
  error: string | null; // a sentence for the player; null on a refused save at a table, the caller decides
}

/** A success; status 200 unless given. */
export function ok<Data>(data: Data, status = 200): StoreSuccess<Data> {
  return { ok: true, status, code: null, data, error: null };
}

/**
 * A refusal without details; the caller may set `data` on it. Codes in use: "invalid", "missing", "collision", "quota"
 * (the device is full), "unavailable" (the device or the table's list cannot be read), "unsupported", "offline",
 * "unclaimed", "forbidden", "stale", "claim", "conflict", "registry", "error". A table may answer with codes of its own.
 */
export function fail<Details = unknown>(status: number, code: string, error: string): StoreRefusal<Details> {
  return { ok: false, status, code, data: null, error };
}

/** The text of any failure, to stand inside a sentence. */
export function storeErrorText(failure: unknown): string {
  if (!failure) return "unknown error";
  const { message, name } = failure as { message?: unknown; name?: unknown };
  return asText(message) || asText(name) || asText(failure);
}

/** Bytes as megabytes with one decimal: "4.0 MB". */
export function mb(bytes: number): string {
  return `${(bytes / 1_048_576).toFixed(1)} MB`;
}
