// Play-throughs: beginning one, saving it after every step, keeping copies and setting it aside.
import { newId } from "../../core/chance";
import type { Failure, Outcome } from "../../core/outcome";
import { own } from "../../rules/tables/namemap";
import { findAdventure, type LibraryEntry, S, statsFor } from "./app";
import { keepJournal, latestRun } from "./app/aside";
import { changed } from "./app/state";
import { enterScene, newRun } from "./engine";
import { clearLast, playState } from "./playstate";
import type { RunRecord, SaveSlot } from "./run";
import type { PlayJournal, SoloHero } from "./store";
import * as store from "./store";

export { abandonRun } from "./app/aside";

/** One of the player's own three saves. */
export type CopySlot = Exclude<SaveSlot, "auto">;

/** The player's own saves, in order. */
export const COPIES: readonly CopySlot[] = ["1", "2", "3"];

export interface StartOptions {
  story?: boolean; // choices may be taken back
  rested?: boolean; // false keeps the hero's wounds
  seed?: number; // for the dice
  from?: string; // first scene, else the adventure's own
  playtest?: boolean; // nothing is saved
  god?: boolean; // the same, and everything shows and is permitted
}

const newRunId = () => `run-${newId()}`;

const refuse = (error: string): Failure => ({ ok: false, error });

/**
 * Begins an adventure. The new run stands in its first scene before an earlier one of the same adventure is set aside, so
 * that a failure leaves everything as it was. This and `resumeRun` forget what the Play tab still told of another run.
 */
export async function startRun(
  { adventure }: Pick<LibraryEntry, "adventure">,
  hero: SoloHero,
  options: StartOptions = {},
): Promise<Outcome<{ run: RunRecord }>> {
  const { from, playtest, god, ...rest } = options;
  const isTrial = playtest === true || god === true;
  let run: RunRecord;
  try {
    run = newRun(adventure, hero, await statsFor(hero), { ...rest, god, id: newRunId() });
  } catch (failure) {
    return refuse(failure instanceof Error ? failure.message : String(failure));
  }
  const first = from !== undefined && own(adventure.scenes, from) ? from : adventure.start;
  const entered = enterScene(run, adventure, first);
  if (!entered.ok) return entered;
  if (!isTrial) {
    const kept = await keepJournal(adventure.id);
    if (!kept.ok) return kept;
  }
  S.run = run;
  S.adv = adventure;
  S.playtest = isTrial ? { advId: adventure.id, god: god === true } : null;
  clearLast();
  // What the first scene does to the hero is news as in any other.
  if (entered.events.length) playState.last = { events: entered.events, card: null };
  changed();
  await saveCurrent();
  return { ok: true, run };
}

/** Saves the current run; a playtest is never saved and counts as done. */
export async function saveCurrent(): Promise<Outcome> {
  const { run } = S;
  if (!run || S.playtest) return { ok: true };
  S.progress.set(run.advId, run); // what the device refuses lasts as long as the page
  return store.saveRun(run);
}

/** Goes on from a save, which becomes the autosave; a copy becomes a run of its own, so that the journals stay apart. */
export async function resumeRun(advId: string, slot: SaveSlot = "auto"): Promise<Outcome<{ run: RunRecord }>> {
  const entry = findAdventure(advId);
  if (!entry) return refuse("That adventure is no longer here.");
  const found = await (slot === "auto" ? latestRun(advId) : store.loadRun(advId, slot));
  if (!found.ok) return found;
  const { run } = found;
  if (!run) return refuse("There is no save to go on from.");
  if (run.scene === null || !own(entry.adventure.scenes, run.scene)) {
    return refuse("This adventure has changed since that save; its scene is gone. Start it again.");
  }
  if (slot !== "auto") {
    run.id = newRunId();
    run.slot = "auto";
    delete run.savedAt;
  }
  S.run = run;
  S.adv = entry.adventure;
  S.playtest = null;
  clearLast();
  changed();
  await saveCurrent();
  return { ok: true, run };
}

/** Keeps a copy of the current run. Refuses during a playtest. */
export async function saveSlot(slot: CopySlot): Promise<Outcome> {
  if (!S.run || S.playtest) return refuse("Nothing to save.");
  return store.saveRun({ ...S.run, slot, savedAt: new Date().toISOString() });
}

/** The copies in slots 1 to 3; null for an empty one. */
export async function slots(advId: string): Promise<Outcome<{ runs: (RunRecord | null)[] }>> {
  const runs: (RunRecord | null)[] = [];
  for (const found of await Promise.all(COPIES.map((slot) => store.loadRun(advId, slot)))) {
    if (!found.ok) return found;
    runs.push(found.run);
  }
  return { ok: true, runs };
}

/** The journals of play-throughs that are over, last stored first. One that was put away may go on all the same. */
export async function earlierJournals(): Promise<Outcome<{ list: PlayJournal[] }>> {
  const found = await store.journals();
  if (!found.ok) return found;
  const going = new Map([...S.progress.values()].map((run) => [run.id, run.log]));
  const isOver = ({ runId, log }: PlayJournal) => !store.goesOn(going.get(runId) ?? [], log);
  return { ok: true, list: found.list.filter(isOver) };
}

/** The hero that a run is played with; null when it has been removed. */
export function heroOfRun(run: RunRecord): SoloHero | null {
  return S.heroes.find(({ id }) => id === run.heroId) ?? null;
}
