// The app's state and what every screen does with it: the adventures and the heroes.
import type { CharacterRecord } from "../../character/types";
import { loadLate } from "../../core/late";
import type { Outcome } from "../../core/outcome";
import { abandonRun } from "./app/aside";
import { changed, S } from "./app/state";
import { type BundledAdventure, bundled } from "./content";
import { type Adventure, slugify } from "./format";
import type { HeroStats } from "./hero";
import { experienceOf } from "./hero/experience";
import type { RunRecord } from "./run";
import type { HeroSource, SoloHero, StoredAdventure } from "./store";
import * as store from "./store";

export { changed, onChange, S, type SoloState } from "./app/state";

/** One adventure of the list. */
export type LibraryEntry = BundledAdventure | StoredAdventure;

const now = () => new Date().toISOString();

/**
 * Fills the state from the device. On a failure the state holds what could be read, and the sentence says what could not. The
 * bestiary is for `main` to load, once a screen shows.
 */
export async function load(): Promise<Outcome> {
  const [shipped, user, heroes, settings, progress] = await Promise.all([
    bundled(),
    store.userAdventures(),
    store.heroes(),
    store.settings(),
    store.allProgress(),
  ]);
  S.bundled = shipped;
  if (user.ok) S.user = user.list;
  if (heroes.ok) S.heroes = heroes.list;
  if (settings.ok) S.settings = settings.settings;
  if (progress.ok) S.progress = new Map(progress.list.map((run) => [run.advId, run]));
  S.stats.clear();
  S.ready = true;
  const unread = [
    !user.ok && "your adventures",
    !heroes.ok && "your heroes",
    !settings.ok && "who plays",
    !progress.ok && "your saves",
  ].filter(Boolean);
  if (!unread.length) return { ok: true };
  return { ok: false, error: `Some of your saved things could not be read (${unread.join(", ")}).` };
}

// ---------------------------------------------------------------- adventures

/** All that can be played, shipped ones first. One of the user's own is not listed under a shipped one's id. */
export function adventures(): LibraryEntry[] {
  const shipped = new Set(S.bundled.map(({ adventure }) => adventure.id));
  return [...S.bundled, ...S.user.filter(({ adventure }) => !shipped.has(adventure.id))];
}

/** The listed adventure of an id, or null. */
export function findAdventure(id: string): LibraryEntry | null {
  return adventures().find(({ adventure }) => adventure.id === id) ?? null;
}

/** Stores an adventure, over the one of its id or as a new one; `source` counts only for a new one. */
export async function saveUserAdventure(
  adventure: Adventure,
  source: StoredAdventure["source"] = "written",
): Promise<Outcome> {
  let entry = S.user.find((one) => one.adventure.id === adventure.id);
  if (!entry) {
    entry = { adventure, source, added: now() };
    S.user.push(entry);
  }
  entry.adventure = adventure;
  if (S.adv?.id === adventure.id && !S.playtest) S.adv = adventure; // whoever plays it goes on in the new one
  changed();
  return store.saveAdventure(entry);
}

/**
 * Deletes an adventure of the user's own with its saves. Its journals stay: the current one is put away first, and if that
 * fails nothing is deleted. Whatever a later failure leaves goes when it is asked for again.
 */
export async function deleteUserAdventure(id: string): Promise<Outcome> {
  const steps = [
    () => abandonRun(id),
    ...(["1", "2", "3"] as const).map((slot) => () => store.deleteRun(id, slot)),
    () => store.deleteAdventure(id),
  ];
  for (const step of steps) {
    const done = await step();
    if (!done.ok) return done;
  }
  S.user = S.user.filter(({ adventure }) => adventure.id !== id);
  changed();
  return { ok: true };
}

const MAX_ID = 64;

/** The id made from a text, numbered when a listed adventure has it. */
export function freeAdventureId(id: string): string {
  const stem = slugify(id);
  if (!findAdventure(stem)) return stem;
  for (let n = 2; ; n++) {
    const ending = `-${n}`;
    const numbered = stem.slice(0, MAX_ID - ending.length) + ending;
    if (!findAdventure(numbered)) return numbered;
  }
}

// ---------------------------------------------------------------- heroes

/** Who plays, or null. */
export function currentHero(): SoloHero | null {
  return S.heroes.find(({ id }) => id === S.settings.heroId) ?? null;
}

/** Chooses who plays. */
export function setCurrentHero(id: string | null): Promise<Outcome> {
  S.settings = { ...S.settings, heroId: id };
  changed();
  return store.saveSettings(S.settings);
}

let lastChange: Promise<unknown> = Promise.resolve();

/**
 * Changes the list of heroes as the device has it now, for another window may have changed it too. One change at a time, and
 * in memory only once it is stored. A change that answers a sentence is refused.
 */
function changeHeroes(change: (list: SoloHero[]) => SoloHero[] | string): Promise<Outcome> {
  const work = lastChange.then(async (): Promise<Outcome> => {
    const stored = await store.heroes();
    if (!stored.ok) return stored;
    const list = change(stored.list);
    if (typeof list === "string") return { ok: false, error: list };
    const saved = await store.saveHeroes(list);
    if (saved.ok) S.heroes = list;
    return saved;
  });
  lastChange = work;
  return work;
}

/** The first free one of "x", "x_2", "x_3" … */
function freeHeroId({ id, name }: CharacterRecord, taken: readonly SoloHero[]): string {
  const stem = id || name || "hero";
  let free = stem;
  for (let n = 2; taken.some((hero) => hero.id === free); n++) free = `${stem}_${n}`;
  return free;
}

/** Stores a character as a new hero, or as the new state of `replaceId`, who then plays. */
export async function addHero(
  character: CharacterRecord,
  source: HeroSource,
  replaceId?: string,
): Promise<Outcome<{ hero: SoloHero }>> {
  let hero: SoloHero | undefined;
  const saved = await changeHeroes((list) => {
    const old = list.find(({ id }) => id === replaceId);
    hero = old
      ? { ...old, character, updated: now() }
      : { id: freeHeroId(character, list), source, character, added: now(), updated: now() };
    const added = hero;
    return old ? list.map((one) => (one === old ? added : one)) : [...list, added];
  });
  if (!saved.ok) return saved;
  if (!hero) throw new Error("a stored list has its new hero");
  S.stats.delete(hero.id);
  await setCurrentHero(hero.id);
  return { ok: true, hero };
}

/** A hero's experience with what a play-through brings. */
export function earned({ character, xp }: SoloHero, run: RunRecord): number {
  return Math.max(0, experienceOf(character, xp) + run.hero.xp);
}

/** Stores what a play-through has made of its hero, with the note that its gains are in, in one write. */
export async function bringHome(hero: SoloHero, character: CharacterRecord, run: RunRecord): Promise<Outcome> {
  const saved = await changeHeroes((list) => {
    const stored = list.find(({ id }) => id === hero.id);
    if (!stored) return "This hero is no longer in Solo, so there is nothing to send back.";
    if (stored.home?.includes(run.created)) return list; // its gains are in
    if (stored.updated !== hero.updated) return `${hero.character.name} has changed in the meantime. Open this again.`;
    const home = [...(stored.home ?? []), run.created];
    const xp = earned(stored, run);
    return list.map((one) => (one === stored ? { ...one, character, updated: now(), home, xp } : one));
  });
  if (saved.ok) S.stats.delete(hero.id);
  changed();
  return saved;
}

/** Removes a hero. Where it was playing, the first of the others takes over. */
export async function removeHero(id: string): Promise<Outcome> {
  const saved = await changeHeroes((list) => list.filter((hero) => hero.id !== id));
  if (!saved.ok) return saved;
  S.stats.delete(id);
  changed();
  return S.settings.heroId === id ? setCurrentHero(S.heroes[0]?.id ?? null) : saved;
}

/** A hero's numbers, worked out once a page. Rejects with a sentence, as `derive` does. */
export async function statsFor(hero: SoloHero): Promise<HeroStats> {
  const known = S.stats.get(hero.id);
  if (known) return known;
  const { derive } = await loadLate(() => import("./hero"), "derive"); // with the rules, which are large
  const stats = await derive(hero.character);
  S.stats.set(hero.id, stats);
  return stats;
}
