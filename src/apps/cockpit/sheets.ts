// What the window knows of characters and creatures. Characters are read from the table server and again after each
// "char:saved"; a read that failed keeps the sheet that was there and is tried again.

import { findByName, loadFailed, loadMonsters, loadSpells } from "../../catalogue/data";
import type { MonsterRow, SpellRow } from "../../catalogue/rows";
import { migrate } from "../../character/record";
import type { CharacterRecord } from "../../character/types";
import { defencesOf, immuneTo, strikeReach } from "../../combat/creature";
import { monsterOptions } from "../../combat/monsteroptions";
import { sheetOptions } from "../../combat/sheetoptions";
import { editionOfCaster, spellIndex } from "../../combat/spellpick";
import type { Outcome } from "../../core/outcome";
import { computeAttack, featureDice } from "../../rules/attack";
import { loadSheet } from "../../rules/sheet";
import type { Beast, Hero, Scene } from "./types";

/** All of them. */
export interface Sheets extends Pick<Scene, "heroes" | "beasts" | "spell"> {
  want: (charIds: readonly string[], monsters: readonly string[]) => void; // those on the board or in the fight
  saved: (charId: string, rev: number) => void; // a newer sheet is there
  isFailed: (charId: string) => boolean; // its sheet could not be read
  isSettled: () => boolean; // nothing that is wanted is being read for the first time
  onRead: (fn: (charId: string | null) => void) => () => void; // a sheet came, or with null a stat block
}

/** Where they come from. */
export interface SheetSources {
  read: (charId: string) => Promise<Outcome<{ ch: CharacterRecord }>>;
  after?: (ms: number, fn: () => void) => () => void; // a timer; the page's own when absent
  hero?: typeof heroOf; // the rules' view of a character
  spells?: () => Promise<SpellRow[]>; // the catalogue's
  monsters?: () => Promise<MonsterRow[]>; // likewise
}

const RETRY_FIRST_MS = 2000;
const RETRY_MAX_MS = 30_000;

const pageTimer = (ms: number, fn: () => void) => {
  const timer = setTimeout(fn, ms);
  return () => clearTimeout(timer);
};

/** Sheets that are read as they are wanted. */
export function createSheets(from: SheetSources): Sheets {
  const { read, after = pageTimer, hero = heroOf, spells = loadSpells, monsters = loadMonsters } = from;
  const heroes = new Map<string, Hero>();
  const beasts = new Map<string, Beast>();
  const failures = new Map<string, number>(); // how often in a row
  const reading = new Map<string, { isOld: boolean }>(); // old: a newer sheet was saved since it was asked for
  const listeners = new Set<(charId: string | null) => void>();
  const unknown = new Set<string>(); // names of stat blocks that are wanted, or that the catalogue does not have
  let spell: Scene["spell"] = () => null;
  let index: Promise<void> | null = null;
  let bestiary = 0; // times that it is being read

  const tell = (charId: string | null) => {
    for (const fn of [...listeners]) fn(charId);
  };

  /** Spells are needed for both, and are there before either. */
  const withSpells = () => {
    index ??= spells().then((rows) => {
      if (rows.length) spell = spellIndex(rows);
      else index = null; // the download did not arrive: the next one asks again
    });
    return index;
  };

  const tryAgain = (charId: string) => {
    const times = (failures.get(charId) ?? 0) + 1;
    failures.set(charId, times);
    after(Math.min(RETRY_MAX_MS, RETRY_FIRST_MS * 2 ** (times - 1)), () => failures.has(charId) && void load(charId));
  };

  const load = async (charId: string): Promise<void> => {
    const known = reading.get(charId);
    if (known) {
      known.isOld = true;
      return;
    }
    const own = { isOld: false };
    reading.set(charId, own);
    const found = await read(charId);
    await withSpells();
    const made = found.ok ? await hero(found.ch, spell).catch(() => null) : null;
    reading.delete(charId);
    if (made) {
      heroes.set(charId, made);
      failures.delete(charId);
    } else tryAgain(charId);
    if (own.isOld) void load(charId);
    tell(charId);
  };

  const loadBeasts = async () => {
    bestiary++;
    const [rows] = await Promise.all([monsters(), withSpells()]);
    bestiary--;
    for (const name of [...unknown]) {
      const row = findByName(rows, name);
      if (row) beasts.set(name, beastOf(row, spell));
      if (row) unknown.delete(name);
    }
    tell(null);
  };

  return {
    heroes,
    beasts,
    spell: (...asked) => spell(...asked),
    want: (charIds, names) => {
      for (const id of charIds) if (!heroes.has(id) && !reading.has(id) && !failures.has(id)) void load(id);
      const fresh = names.filter((name) => !beasts.has(name) && !unknown.has(name));
      for (const name of fresh) unknown.add(name);
      if (fresh.length) void loadBeasts();
    },
    saved: (charId, rev) => {
      const isKnown = heroes.has(charId) || reading.has(charId) || failures.has(charId);
      if (isKnown && heroes.get(charId)?.ch._rev !== rev) void load(charId);
    },
    isFailed: (charId) => failures.has(charId),
    isSettled: () => bestiary === 0 && [...reading.keys()].every((id) => heroes.has(id) || failures.has(id)),
    onRead: (fn) => {
      listeners.add(fn);
      return () => {
        listeners.delete(fn);
      };
    },
  };
}

/** A character as the rules are asked about it. */
export async function heroOf(stored: CharacterRecord, spell: Scene["spell"]): Promise<Hero> {
  const ch = migrate(stored);
  const sheet = await loadSheet(ch);
  // Without its rules texts a character would be judged by half a sheet.
  if ((["classes.json", "races.json", "feats.json"] as const).some(loadFailed))
    throw new Error("the rules did not load");
  const spellLookup = (name: string) => spell(name, editionOfCaster(ch));
  return { ch, sheet, options: sheetOptions(sheet, ch, { spellLookup, computeAttack, featureDice }) };
}

/** A creature likewise. */
export function beastOf(row: MonsterRow, spell: Scene["spell"]): Beast {
  const options = monsterOptions(row, { spellLookup: (name) => spell(name, editionOfCaster(row)) });
  const { wri } = row;
  return { row, options, defences: defencesOf(wri), immune: immuneTo(wri), reach: strikeReach(options) };
}
