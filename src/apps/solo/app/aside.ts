// Setting a play-through aside: its journal first, so that a device that refuses to store loses nothing.
import type { Outcome } from "../../../core/outcome";
import type { RunRecord } from "../run";
import * as store from "../store";
import { changed, S } from "./state";

/** The play-through of an adventure as it stands, also when its last save failed. */
async function runOf(advId: string): Promise<Outcome<{ run: RunRecord | null }>> {
  if (S.run?.advId === advId && !S.playtest) return { ok: true, run: S.run };
  return store.loadRun(advId);
}

/** Puts the journal of an adventure's run away. */
export async function keepJournal(advId: string): Promise<Outcome> {
  const found = await runOf(advId);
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
