// The one state of the page, and word of its changes.
import type { BundledAdventure } from "../content";
import type { Adventure } from "../format";
import type { HeroStats } from "../hero";
import type { RunRecord } from "../run";
import type { SoloHero, SoloSettings, StoredAdventure } from "../store";

export interface SoloState {
  ready: boolean; // `load` is through
  bundled: BundledAdventure[]; // in the order shipped
  user: StoredAdventure[];
  heroes: SoloHero[]; // in the order added
  settings: SoloSettings;
  progress: Map<string, RunRecord>; // adventure id to its autosave
  run: RunRecord | null; // the play-through on the Play tab
  adv: Adventure | null; // and its adventure
  stats: Map<string, HeroStats>; // by hero id, never stored
  playtest: { advId: string; god: boolean } | null; // while the author tries an adventure: nothing is saved
}

export const S: SoloState = {
  ready: false,
  bundled: [],
  user: [],
  heroes: [],
  settings: { heroId: null },
  progress: new Map(),
  run: null,
  adv: null,
  stats: new Map(),
  playtest: null,
};

let redraw: () => void = () => {};

/** Has the masthead and the tab that shows drawn again, at the end of the task. Call it after every change. */
export function changed(): void {
  redraw();
}

/** Sets what `changed` does. */
export function onChange(fn: () => void): void {
  redraw = fn;
}
