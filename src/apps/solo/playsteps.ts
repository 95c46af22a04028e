// The steps that every screen of the Play tab takes: change the run, save it, draw it.
import { swapped } from "../../core/taps";
import type { ThrownRoll } from "../../feel/tray";
import { throwDice } from "../shared/rollcard";
import { shell, toast } from "../shared/shell";
import { changed, S } from "./app";
import { enterScene } from "./engine";
import { playState, type StepTold } from "./playstate";
import { rewind } from "./rests";
import type { EffectEvent, Force } from "./run";
import { saveCurrent } from "./runs";

// ---------------------------------------------------------------- what a step leads to

/** Draws the tab where it stands, as after each turn of a fight. The second tap of a double tap is not meant for what it shows. */
export function redraw(): void {
  changed();
  swapped();
}

/** Draws a new page from its top. The focus leaves the choice taken, or it would stand on a choice that nobody has read. */
export function arrive(): void {
  const pane = shell()?.pane("play");
  // Both while the page still stands as it was laid out: after the change the browser would have to do that first.
  pane?.scrollTo(0, 0);
  const { activeElement } = document;
  if (activeElement instanceof HTMLElement && pane?.contains(activeElement)) activeElement.blur();
  redraw();
}

// ---------------------------------------------------------------- steps

let due: (() => void) | null = null;

/** Saves once the step shows, for after hundreds of steps a save alone fills a frame. A page that is left saves at once. */
export function saveSoon(): void {
  const save = () => {
    if (due !== save) return;
    due = null;
    void saveCurrent();
  };
  due = save;
  if (document.hidden) save();
  else requestAnimationFrame(() => setTimeout(save));
}

for (const type of ["pagehide", "visibilitychange"]) globalThis.addEventListener?.(type, () => due?.(), true);

/** Enters a scene and tells there what led to it; a missing one is a toast and nothing else. To another app: link/suite's `go`. */
export function go(to: string, events: EffectEvent[], card: StepTold["card"] = null): void {
  const { run, adv } = S;
  if (!run || !adv) return;
  const entered = enterScene(run, adv, to);
  if (!entered.ok) {
    toast(entered.error, { kind: "warn" });
    return;
  }
  playState.last = { events: [...events, ...entered.events], card };
  arrive();
  saveSoon();
}

/**
 * A step that may throw dice: one at a time, saved before they fly, drawn once they lie. `step` changes the run and answers
 * the roll to show, or null.
 */
export async function throwing(step: () => { roll: ThrownRoll; kind: string } | null): Promise<void> {
  if (playState.busy || !S.run) return;
  playState.busy = true;
  try {
    const thrown = step();
    const saving = saveCurrent();
    if (thrown) {
      await saving;
      await throwDice(thrown.roll, thrown.kind);
    }
  } finally {
    playState.busy = false;
    // A rolled check and the end of a fight are pages of their own; the next turn is the same one.
    if (S.run?.pending || S.run?.fight?.over) arrive();
    else redraw();
  }
}

/** Takes the last choice back. */
export function doRewind(): void {
  const back = S.run && rewind(S.run);
  if (!back) return;
  S.run = back;
  const text = "You took back your last choice. The journal notes it.";
  playState.last = { events: [{ t: "effect", text, kind: "flag" }], card: null };
  arrive();
  saveSoon();
}

/** What the engine is to be asked for: empty except in a playtest that permits everything. */
export function forced(): Force {
  return S.playtest?.god ? playState.force : "";
}
