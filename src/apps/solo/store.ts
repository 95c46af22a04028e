// What the app keeps on this device, key by key. Nothing here rejects. What cannot be read is a failure, never empty, and
// until it has been read nothing is written in its place.
import type { CharacterRecord } from "../../character/types";
import type { Outcome } from "../../core/outcome";
import { cleanList, isRecord, oneOf, present, record, scrub, text, whole } from "../../core/read";
import { openStore } from "../shared/store";
import { readDraft } from "./adventurejson";
import type { Adventure } from "./format";
import { ENDS, MAX } from "./format";
import { readCharacter } from "./hero/character";
import type { OracleJournal } from "./oraclelog";
import { readOracle } from "./oraclelog/read";
import { type LogEntry, type RunEnd, type RunRecord, readLog, readRun, type SaveSlot } from "./run";

/** An adventure of the user's own. */
export interface StoredAdventure {
  adventure: Adventure;
  source: "imported" | "written"; // how it first came here
  added: string; // ISO time of its first save
  updated?: string; // of its last; absent before the first
}

/** How a hero came: from the Player app, ready-made, or made here in three taps. */
export type HeroSource = "player" | "pregen" | "quick";

export interface SoloHero {
  id: string; // unique among the heroes
  source: HeroSource;
  character: CharacterRecord; // as taken, or as the last adventure left it
  added: string; // ISO time
  updated: string; // when the character was last set
  home?: string[]; // play-throughs whose gains the character has, by their `created`, which every copy of a run shares
  xp?: number; // experience in all, for a character whose sheet counts none
}

export interface SoloSettings {
  heroId: string | null; // who plays
  [other: string]: unknown; // carried along
}

/** A play-through to read. The current one is made from its run, an earlier one was stored when it was set aside. */
export interface PlayJournal {
  runId: string;
  advId: string;
  advTitle: string;
  hero: string; // name; may be empty
  started: string; // ISO time
  rewinds: number; // choices taken back
  story: boolean; // they could be
  log: LogEntry[];
  ended?: RunEnd["kind"] | null; // this and the rest: earlier ones only; null when it did not end
  endTitle?: string | null; // title of the last scene
  updated?: string; // ISO time when it was stored
}

const kv = openStore("solo");

const now = () => new Date().toISOString();

// ---------------------------------------------------------------- what is written

let tell: (sentence: string) => void = () => {};

/** Sets who is told, in a sentence, of each write that failed. Its change lasts as long as the page. */
export function onError(fn: (sentence: string) => void): void {
  tell = fn;
}

async function telling(work: Promise<Outcome>): Promise<Outcome> {
  const done = await work;
  if (!done.ok) tell(done.error);
  return done;
}

const write = (key: string, value: object) => telling(kv.set(key, value));
const remove = (key: string) => telling(kv.del(key));

// ---------------------------------------------------------------- what is read

/** One value, rebuilt; null for none, and for one that is damaged. */
async function readOne<Kept extends object>(key: string): Promise<Outcome<{ kept: Kept | null }>> {
  const got = await kv.read(key);
  return got.ok ? { ok: true, kept: readStored(key, got.value) as Kept | null } : got;
}

/** The keys that begin so. A device that cannot be read has none either, so one value is tried as well. */
async function keysOf(...prefixes: string[]): Promise<Outcome<{ keys: string[] }>> {
  const keys = await kv.keys();
  const tried = await kv.read("settings");
  return tried.ok ? { ok: true, keys: keys.filter((key) => prefixes.some((prefix) => key.startsWith(prefix))) } : tried;
}

/** Every sound value whose key begins so and ends so. */
async function readAll<Kept extends object>(prefix: string, ending = ""): Promise<Outcome<{ list: Kept[] }>> {
  const found = await keysOf(prefix);
  if (!found.ok) return found;
  const list: Kept[] = [];
  for (const got of await Promise.all(found.keys.filter((key) => key.endsWith(ending)).map(readOne<Kept>))) {
    if (!got.ok) return got;
    if (got.kept) list.push(got.kept);
  }
  return { ok: true, list };
}

const newestFirst = <Kept extends { updated?: string }>(list: Kept[]) =>
  list.sort((a, b) => ((a.updated ?? "") < (b.updated ?? "") ? 1 : -1));

/** Who plays. */
export async function settings(): Promise<Outcome<{ settings: SoloSettings }>> {
  const got = await readOne<SoloSettings>("settings");
  return got.ok ? { ok: true, settings: got.kept ?? { heroId: null } } : got;
}

export const saveSettings = (changed: SoloSettings): Promise<Outcome> => write("settings", changed);

export async function heroes(): Promise<Outcome<{ list: SoloHero[] }>> {
  const got = await readOne<{ list: SoloHero[] }>("heroes");
  return got.ok ? { ok: true, list: got.kept?.list ?? [] } : got;
}

/** Stores the whole list. */
export const saveHeroes = (list: readonly SoloHero[]): Promise<Outcome> => write("heroes", { list });

// ---------------------------------------------------------------- adventures

export const userAdventures = (): Promise<Outcome<{ list: StoredAdventure[] }>> => readAll("adv:");

/** Stamps it and stores it under its adventure's id. */
export function saveAdventure(rec: StoredAdventure): Promise<Outcome> {
  rec.updated = now();
  return write(`adv:${rec.adventure.id}`, rec);
}

export const deleteAdventure = (id: string): Promise<Outcome> => remove(`adv:${id}`);

// ---------------------------------------------------------------- play-throughs

const progressKey = (advId: string, slot: SaveSlot) => `progress:${advId}:${slot}`;

/** The run in a slot, the autosave unless told otherwise; null for an empty one. */
export async function loadRun(advId: string, slot: SaveSlot = "auto"): Promise<Outcome<{ run: RunRecord | null }>> {
  const got = await readOne<RunRecord>(progressKey(advId, slot));
  return got.ok ? { ok: true, run: got.kept } : got;
}

/** Stores a run in its own slot. */
export function saveRun(run: RunRecord): Promise<Outcome> {
  if (run.slot === "auto") run.updated = now(); // a copy tells by `savedAt` when it was made
  return write(progressKey(run.advId, run.slot), run);
}

export const deleteRun = (advId: string, slot: SaveSlot = "auto"): Promise<Outcome> => remove(progressKey(advId, slot));

/** Every autosave. */
export const allProgress = (): Promise<Outcome<{ list: RunRecord[] }>> => readAll("progress:", ":auto");

// ---------------------------------------------------------------- journals

/** Whether a journal goes on where this one, perhaps the same, stops. */
export function goesOn(log: readonly LogEntry[], from: readonly LogEntry[]): boolean {
  const text = (lines: readonly LogEntry[]) => JSON.stringify(readLog(lines));
  return log.length >= from.length && text(log.slice(0, from.length)) === text(from);
}

/**
 * Keeps a run's journal; nothing to do for an empty one. What a journal says is never taken back: a run that took another way
 * from an older save gets a journal of its own.
 */
export async function archiveJournal(run: RunRecord): Promise<Outcome> {
  const { advId, advTitle, stats, created, ended, rewinds, story, log } = run;
  if (!log.length) return { ok: true };
  let runId = run.id;
  for (let n = 2; ; n++) {
    const found = await readOne<PlayJournal>(`journal:${runId}`);
    if (!found.ok) return found;
    const known = found.kept?.log;
    if (!known || goesOn(log, known)) break;
    if (goesOn(known, log)) return { ok: true };
    runId = `${run.id}-${n}`;
  }
  const journal: Required<PlayJournal> = {
    ...{ runId, advId, advTitle, hero: stats.name, started: created },
    ...{ ended: ended?.kind ?? null, endTitle: ended?.title ?? null },
    ...{ rewinds, story, log, updated: now() },
  };
  return write(`journal:${runId}`, journal);
}

/** The earlier play-throughs, last stored first. */
export async function journals(): Promise<Outcome<{ list: PlayJournal[] }>> {
  const got = await readAll<PlayJournal>("journal:");
  return got.ok ? { ok: true, list: newestFirst(got.list) } : got;
}

export const deleteJournal = (runId: string): Promise<Outcome> => remove(`journal:${runId}`);

/** Last saved first. */
export async function oracleJournals(): Promise<Outcome<{ list: OracleJournal[] }>> {
  const got = await readAll<OracleJournal>("oracle:");
  return got.ok ? { ok: true, list: newestFirst(got.list) } : got;
}

/** Stamps it and stores it. */
export function saveOracle(journal: OracleJournal): Promise<Outcome> {
  journal.updated = now();
  return write(`oracle:${journal.id}`, journal);
}

export const deleteOracle = (id: string): Promise<Outcome> => remove(`oracle:${id}`);

// ---------------------------------------------------------------- everything at once

const FAMILIES = ["adv:", "progress:", "journal:", "oracle:", "heroes", "settings"];

/** Every record by its key, for a backup: one that cannot be read fails it. */
export async function everything(): Promise<Outcome<{ records: Map<string, unknown> }>> {
  const found = await keysOf(...FAMILIES);
  if (!found.ok) return found;
  const records = new Map<string, unknown>();
  for (const key of found.keys) {
    const got = await kv.read(key);
    if (!got.ok) return got;
    records.set(key, got.value);
  }
  return { ok: true, records };
}

/** Stores records as `readStored` gave them, journals before the play-throughs that go on from them, until one is refused. */
export async function putBack(records: ReadonlyMap<string, object>): Promise<Outcome> {
  for (const key of [...records.keys()].sort()) {
    const done = await kv.set(key, records.get(key));
    if (!done.ok) return done;
  }
  return { ok: true };
}

/**
 * The record that may stand under a key, rebuilt field by field; null when the key is none of the store's or the value is
 * not what belongs there. Everything read from the device or from a backup passes through here.
 */
export function readStored(key: string, value: unknown): object | null {
  if (!isRecord(value)) return null;
  if (key === "settings") return readSettings(value);
  if (key === "heroes") return Array.isArray(value.list) ? { list: cleanList(value.list, MAX_HEROES, readHero) } : null;
  if (key.startsWith("adv:")) return under(key, readAdventure(value), (rec) => `adv:${rec.adventure.id}`);
  if (key.startsWith("progress:")) return under(key, readRun(value), (run) => progressKey(run.advId, run.slot));
  if (key.startsWith("journal:")) return under(key, readJournal(value), (journal) => `journal:${journal.runId}`);
  if (key.startsWith("oracle:")) return under(key, readOracle(value), (journal) => `oracle:${journal.id}`);
  return null;
}

/** A record that stands under another's key would be saved over that one. */
const under = <Kept>(key: string, kept: Kept | null, keyOf: (kept: Kept) => string): Kept | null =>
  kept && keyOf(kept) === key ? kept : null;

type Loose = Readonly<Record<string, unknown>>;

const MAX_HEROES = 500;
const SOURCES: readonly HeroSource[] = ["player", "pregen", "quick"];

function readSettings(from: Loose): SoloSettings {
  return { ...scrub(structuredClone(from)), heroId: text(from.heroId, 200) || null };
}

function readHero(value: unknown): SoloHero | null {
  const { id, source, character, added, updated, home, xp } = record(value);
  const read = readCharacter(character);
  if (!read.ok || typeof id !== "string" || !id) return null;
  return present<SoloHero>({
    id: text(id, 200),
    source: oneOf(SOURCES, source) ?? "player",
    character: read.character,
    added: text(added, 40),
    updated: text(updated, 40),
    home: Array.isArray(home) ? home.map((created) => text(created, 40)) : undefined,
    xp: whole(xp, 0, 1e9, undefined),
  });
}

function readAdventure(from: Loose): StoredAdventure | null {
  const adventure = readDraft(from.adventure);
  if (!adventure) return null;
  return present<StoredAdventure>({
    adventure,
    source: from.source === "imported" ? "imported" : "written",
    added: text(from.added, 40),
    updated: text(from.updated, 40) || undefined,
  });
}

const RUN_ENDS = [...ENDS, "fallen"] as const;

function readJournal(from: Loose): PlayJournal | null {
  const runId = text(from.runId, 80);
  const log = readLog(from.log);
  if (!runId || !log.length) return null;
  return {
    runId,
    advId: text(from.advId, MAX.title),
    advTitle: text(from.advTitle, MAX.title),
    hero: text(from.hero, 200),
    started: text(from.started, 40),
    ended: oneOf(RUN_ENDS, from.ended) ?? null,
    endTitle: text(from.endTitle, MAX.sceneTitle) || null,
    rewinds: whole(from.rewinds, 0, 1e9, 0),
    story: from.story === true,
    log,
    updated: text(from.updated, 40),
  };
}
