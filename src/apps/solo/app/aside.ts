// Setting a play-through aside: its journal first, so that a device that refuses to store loses nothing.
import type { Outcome } from "../../../core/outcome";
import type { RunRecord } from "../run";
import * as store from "../store";
import { changed, S } from "./state";

/**
 * An adventure's play-through as it stands: in memory it is ahead of its save when that failed, and behind it when another
 * window went on.
 */
export async function latestRun(advId: string): Promise<Outcome<{ run: RunRecord | null }>> {
  const found = await store.loadRun(advId);
  const known = S.progress.get(advId) ?? null;
  if (!found.ok) return known ? { ok: true, run: known } : found;
  const isAhead = known && known.updated >= (found.run?.updated ?? "");
  return isAhead ? { ok: true, run: known } : found;
}

/** Puts the journal of an adventure's run away. */
export async function keepJournal(advId: string): Promise<Outcome> {
  const found = await latestRun(advId);
  if (!found.ok) return found;
  return found.run ? store.archiveJournal(found.run) : { ok: true };
}

/** Puts the journal of an adventure's run away, and only then deletes its autosave. The player's copies stay. */
export async function abandonRun(advId: string): Promise<Outcome> {
  const kept = await keepJournal(advId);
  if (!kept.ok) return kept;
  const deleted = await store.deleteRun(advId);
  if (!deleted.ok) return deleted;
  S.progress.delete(advId);
  if (S.run?.advId === advId && !S.playtest) {
    S.run = null;
    S.adv = null;
  }
  changed();
  return { ok: true };
}
