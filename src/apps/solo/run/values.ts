// Readers that the parts of a stored run share.
import { isRecord, number, oneOf, present, text } from "../../../core/read";
import type { D20Mode } from "../dice";

export type Loose = Readonly<Record<string, unknown>>;

/** Larger than any count that play arrives at. */
export const LARGE = 1e9;

/** A list's first `max` values; none for anything else. */
export const listOf = (value: unknown, max: number): unknown[] => (Array.isArray(value) ? value.slice(0, max) : []);

/** The numbers of a list. */
export const numbersOf = (value: unknown, max: number): number[] =>
  listOf(value, max).map((n) => number(n, -LARGE, LARGE, 0));

/** The texts of a list, each cut to `max` characters. */
export const textsOf = (value: unknown, max: number): string[] =>
  listOf(value, 100).flatMap((word) => text(word, max) || []);

/** A record's own keys and values. */
export const entries = (value: unknown): [string, unknown][] => (isRecord(value) ? Object.entries(value) : []);

const MODES = ["adv", "dis"] as const;
const FORCED = ["pass", "fail"] as const;

/** What every roll has, and what only some have. */
export interface StoredRoll {
  expr: string;
  rolls: number[];
  total: number;
  keep?: number;
  mod?: number;
  mode?: D20Mode;
  dc?: number;
  raw?: number;
  ok?: boolean;
  crit?: boolean;
  why?: string[];
  forced?: "pass" | "fail" | null;
}

export function readRoll(from: Loose): StoredRoll {
  const amount = (key: string) => number(from[key], -LARGE, LARGE, undefined);
  const truth = (key: string) => (typeof from[key] === "boolean" ? from[key] : undefined);
  return present<StoredRoll>({
    expr: text(from.expr, 300),
    rolls: numbersOf(from.rolls, 10_000),
    total: amount("total") ?? 0,
    keep: amount("keep"),
    mod: amount("mod"),
    mode: from.mode === null ? null : oneOf(MODES, from.mode),
    dc: amount("dc"),
    raw: amount("raw"),
    ok: truth("ok"),
    crit: truth("crit"),
    why: Array.isArray(from.why) ? textsOf(from.why, 200) : undefined,
    forced: from.forced === null ? null : oneOf(FORCED, from.forced),
  });
}
