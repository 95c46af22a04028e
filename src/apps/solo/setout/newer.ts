// Whether a hero has gone on in the Player app since it came here.
import type { CharacterRecord } from "../../../character/types";
import { loadLate } from "../../../core/late";
import { suiteOn } from "../../../link/suite";
import { statsFor } from "../app";
import type { HeroStats } from "../hero";
import type { SoloHero } from "../store";

/** Longer than this, in ms, nobody waits for the Player's store. */
const PATIENCE = 2000;

/** The Player's copy of the hero, if it has been changed there since and plays otherwise; null for none, or when it cannot be told. */
export async function newerCopy(hero: SoloHero): Promise<CharacterRecord | null> {
  if (!suiteOn() || (hero.source !== "player" && !hero.home)) return null;
  try {
    const late = new Promise<null>((done) => setTimeout(done, PATIENCE, null));
    const copy = await Promise.race([late, savedSince(hero)]);
    if (!copy) return null;
    const { derive } = await loadLate(() => import("../hero"), "derive");
    return plays(await derive(copy)) === plays(await statsFor(hero)) ? null : copy;
  } catch {
    return null; // the adventure begins all the same
  }
}

async function savedSince({ character: { id }, updated }: SoloHero): Promise<CharacterRecord | null> {
  const { LocalStore } = await import("../../../character/store");
  const listed = (await LocalStore.list()).find((one) => one.id === id);
  if (!listed || listed.mtime * 1000 < Date.parse(updated)) return null;
  const got = await LocalStore.get(id);
  return got.ok ? got.data : null;
}

/** All that a level or another choice changes, and no wound, purse or pack does. */
const plays = (stats: HeroStats): string => JSON.stringify({ ...stats, hpCur: 0, gold: 0, potions: {}, inventory: [] });
