// An entry that somebody sent.

import type { Outcome } from "../../core/outcome";
import { isRecord } from "../../core/read";
import type { CorpusRecord, EntryRef } from "./corpus";
import { refOf } from "./store";
import { KINDS, SOURCES } from "./vocabulary";

const NAME_MAX = 200;
const DEPTH_MAX = 8;
const TEXT_MAX = 20_000;
const LIST_MAX = 400;
const KEYS_MAX = 400;
const KEY_MAX = 60;

/** Keys by which a record could reach what all objects inherit. */
const UNSAFE = new Set(["__proto__", "constructor", "prototype"]);

/** A copy that holds nothing but texts, numbers, lists and records, each within bounds. */
function plain(value: unknown, depth = 0): unknown {
  if (depth > DEPTH_MAX) return null;
  if (typeof value === "string") return value.slice(0, TEXT_MAX);
  if (typeof value === "number") return Number.isFinite(value) ? value : null;
  if (typeof value === "boolean") return value;
  if (Array.isArray(value)) return value.slice(0, LIST_MAX).map((one) => plain(one, depth + 1));
  return isRecord(value) ? plainRecord(value, depth) : null;
}

const plainRecord = (value: Record<string, unknown>, depth: number): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(value)
      .slice(0, KEYS_MAX)
      .filter(([key]) => !UNSAFE.has(key))
      .map(([key, inner]) => [key.slice(0, KEY_MAX), plain(inner, depth + 1)]),
  );

/** Reads the payload of a received entry: which entry it means, and a bounded plain copy of the record where it carries one. */
export function readEntry(payload: unknown): Outcome<{ ref: EntryRef; record: CorpusRecord | null }> {
  if (!isRecord(payload)) return { ok: false, error: "That link carries no rules entry." };
  const kind = KINDS.find(({ id }) => id === payload.kind)?.id;
  if (!kind) return { ok: false, error: "That link holds a kind of entry this Codex does not know." };
  const name = typeof payload.name === "string" ? payload.name.trim().slice(0, NAME_MAX) : "";
  if (!name) return { ok: false, error: "That link is damaged: the entry has no name." };
  const code = payload.source;
  const source = typeof code === "string" && Object.hasOwn(SOURCES, code) ? code : "";
  if (!isRecord(payload.record)) return { ok: true, ref: { kind, name, source }, record: null };
  const { source: _, ...fields } = plainRecord(payload.record, 0);
  const record: CorpusRecord = { ...fields, name, ...(source && { source }) };
  const ref = refOf({ id: -1, kind, name, meta: "", record, printings: [], extra: null });
  return { ok: true, ref, record };
}
