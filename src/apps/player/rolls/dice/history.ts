// The drawer's two lists for each character: the rolls it made, and those it has saved. They never leave this device. What
// storage holds in another form counts as none, and is written over with the next change.

import { isRecord } from "../../../../character/values";
import { counted } from "../../../../core/words";
import { readKey, writeKey } from "../../app/device";
import type { SavedRoll } from "../dice";
import { forgetRolls, type RollHistoryEntry, recentRolls } from "../report";

/** Rolls kept for a character. */
const ROLLS_MAX = 60;
/** Rolls saved for a character. */
const SAVED_MAX = 24;

const rollsKey = (id: string | null) => `jwp_rolls_${id || "none"}`;
const savedKey = (id: string | null) => `jwp_macros_${id || "none"}`;

function listAt(key: string): Record<string, unknown>[] {
  try {
    const stored: unknown = JSON.parse(readKey(key) ?? "[]");
    return Array.isArray(stored) ? stored.filter(isRecord) : [];
  } catch {
    return [];
  }
}

const text = (value: unknown) => (typeof value === "string" ? value : "");
const numberOr = <Other>(value: unknown, other: Other) => (Number.isFinite(value) ? (value as number) : other);

/** The stored rolls of a character, newest first. */
function storedRolls(id: string | null): RollHistoryEntry[] {
  return listAt(rollsKey(id))
    .filter(({ what, total }) => text(what) && Number.isFinite(total))
    .map(({ who, what, total, nat, t }) => ({
      who: text(who) || "you",
      what: text(what),
      total: total as number,
      nat: numberOr(nat, null),
      t: numberOr(t, 0),
    }));
}

/** The rolls that this page made, before older ones that are not among them. */
function joinRolls(made: readonly RollHistoryEntry[], older: readonly RollHistoryEntry[]): RollHistoryEntry[] {
  const known = new Set(made.map(({ t, what }) => `${t} ${what}`));
  return [...made, ...older.filter(({ t, what }) => !known.has(`${t} ${what}`))].slice(0, ROLLS_MAX);
}

/** The last rolls of a character, newest first. Those of this page are kept on the device from now on. */
export function keepRolls(id: string | null, older = storedRolls(id)): RollHistoryEntry[] {
  const made = recentRolls(id);
  const rolls = joinRolls(made, older);
  if (made.length) writeKey(rollsKey(id), JSON.stringify(rolls));
  return rolls;
}

/** Empties a character's history. */
export function clearRolls(id: string | null): void {
  forgetRolls(id);
  writeKey(rollsKey(id), "[]");
}

/** What a list of rolls comes to: "5 rolls · d20 average 11.7 · natural 20 ×1 · natural 1 ×1"; "" for none. */
export function rollStats(rolls: readonly RollHistoryEntry[]): string {
  if (!rolls.length) return "";
  const count = counted(rolls.length, "roll");
  const naturals = rolls.flatMap(({ nat }) => nat ?? []);
  if (!naturals.length) return count;
  const sum = naturals.reduce((total, nat) => total + nat, 0);
  const average = Math.round((sum * 10) / naturals.length) / 10;
  const times = (face: number) => `natural ${face} ×${naturals.filter((nat) => nat === face).length}`;
  return [count, `d20 average ${average.toFixed(1)}`, times(20), times(1)].join(" · ");
}

// ---------------------------------------------------------------- saved rolls

/** The saved rolls of a character, oldest first. */
export function savedRolls(id: string | null): SavedRoll[] {
  return listAt(savedKey(id))
    .map(({ name, expr }) => ({ name: text(name), expr: text(expr) }))
    .filter(({ name, expr }) => name && expr);
}

/** Saves a roll in place of one of that name, in any letter case. The oldest go when there are too many. */
export function saveRoll(id: string | null, roll: SavedRoll): void {
  writeKey(savedKey(id), JSON.stringify([...withoutRoll(id, roll.name), roll].slice(-SAVED_MAX)));
}

/** Forgets a saved roll. */
export function forgetRoll(id: string | null, name: string): void {
  writeKey(savedKey(id), JSON.stringify(withoutRoll(id, name)));
}

const withoutRoll = (id: string | null, name: string) =>
  savedRolls(id).filter((saved) => saved.name.toLowerCase() !== name.toLowerCase());
