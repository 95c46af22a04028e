import { PROVISIONAL_RE } from "../../../character/record";
import { isRecord } from "../../../character/values";

/**
 * Which character to open at the start: `want` when it is this device's, or the only one that an unnamed `want` can have
 * become. Null for the chooser.
 */
export function reopenId(list: unknown, want: unknown, chooser: boolean): string | null {
  if (chooser || typeof want !== "string" || !want) return null;
  const rows = (Array.isArray(list) ? list : []).filter(isRecord);
  const own = rows.filter((row) => row.mine === true).map((row) => row.id);
  if (own.includes(want)) return want;
  if (!PROVISIONAL_RE.test(want) || rows.some((row) => row.id === want)) return null;
  const named = own.filter((id): id is string => typeof id === "string" && id !== "");
  return named.length === 1 ? (named[0] ?? null) : null;
}
