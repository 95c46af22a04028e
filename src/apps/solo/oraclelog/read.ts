// Stored journals, rebuilt: they come from this device or from a backup.
import { cleanList, isNumber, isRecord, oneOf, present, record, text, trimmed, whole } from "../../../core/read";
import type { Encounter, RandomEvent } from "../oracle";
import type { OracleEntry, OracleJournal } from "../oraclelog";

/** Entries in one journal: 3,000. The oldest go. */
export const MAX_ENTRIES = 3000;
/** Longest texts, in characters. */
export const LONGEST = { title: 80, question: 200, note: 4000, thing: 160 } as const;

/** What each kind of entry is told by: texts, and whether an event may come with it. */
const TEXTS: Readonly<Record<OracleEntry["t"], readonly string[]>> = {
  ask: ["q", "odds", "answer"],
  scene: ["expect", "kind", "text"],
  meaning: ["which", "words"],
  npc: ["name", "role", "trait", "want"],
  location: ["mood", "kind", "feature"],
  encounter: ["setting", "text"],
  thread: ["text"],
  character: ["text"],
  note: ["text"],
};

const SCENES = ["expected", "altered", "interrupted"] as const;
const MAX_LIST = 1000;

function readEntry(value: unknown): OracleEntry | null {
  const from = record(value);
  const t = text(from.t, 20) as OracleEntry["t"];
  const keys = Object.hasOwn(TEXTS, t) ? TEXTS[t] : null;
  if (!keys?.every((key) => typeof from[key] === "string")) return null;
  return present({
    at: text(from.at, 40),
    t,
    ...Object.fromEntries(keys.map((key) => [key, text(from[key], LONGEST.note)])),
    ...((t === "ask" || t === "scene") && { roll: whole(from.roll, 1, 100, 1), event: readEvent(from.event) }),
    ...(t === "scene" && { kind: oneOf(SCENES, from.kind) ?? "expected" }),
    ...(t === "thread" && { open: from.open === true }),
    ...(t === "encounter" && { level: whole(from.level, 1, 20, 1), monsters: cleanList(from.monsters, 12, readFoe) }),
  }) as unknown as OracleEntry;
}

function readEvent(value: unknown): RandomEvent | null {
  if (!isRecord(value)) return null;
  return { focus: text(value.focus, 200), hint: text(value.hint, 600), words: text(value.words, 200) };
}

function readFoe(value: unknown): Encounter["monsters"][number] | null {
  const { name, count, cr } = record(value);
  return typeof name === "string"
    ? { name: text(name, 80), count: whole(count, 1, 12, 1), cr: isNumber(cr) ? cr : 0 }
    : null;
}

const readThing = (value: unknown) => {
  const said = trimmed(record(value).text, LONGEST.thing);
  return said ? { text: said } : null;
};

/** Rebuilds a stored journal; null for anything else. */
export function readOracle(value: unknown): OracleJournal | null {
  const from = record(value);
  const id = text(from.id, 80);
  if (!id || !isNumber(from.rng)) return null;
  const entries = Array.isArray(from.entries) ? from.entries.slice(-MAX_ENTRIES) : [];
  return present<OracleJournal>({
    id,
    title: text(from.title, LONGEST.title) || "Untitled journal",
    created: text(from.created, 40),
    updated: text(from.updated, 40),
    rng: from.rng >>> 0,
    level: whole(from.level, 1, 20, 1),
    hero: text(from.hero, 200),
    entries: cleanList(entries, MAX_ENTRIES, readEntry),
    threads: cleanList(from.threads, MAX_LIST, (thread) => {
      const thing = readThing(thread);
      return thing && { ...thing, open: record(thread).open === true };
    }),
    characters: cleanList(from.characters, MAX_LIST, readThing),
    lastOdds: text(from.lastOdds, 40) || undefined,
    lastSetting: text(from.lastSetting, 40) || undefined,
  });
}
