// Stored runs. They come from this device or from a backup, so each field is rebuilt, and a run that could not go on is none.
import { flag, isNumber, isRecord, number, oneOf, present, record, text, whole } from "../../../core/read";
import { nameMap } from "../../../rules/tables/namemap";
import { readFight } from "../combat/read";
import { ENDS, type IdMap, isKey, MAX } from "../format";
import { readStats } from "../hero/read";
import type { CheckOutcome, EffectEvent, HeroState, LogEntry, PendingCheck, RunEnd, RunRecord, SaveSlot } from "../run";
import { entries, LARGE, type Loose, listOf, numbersOf, readRoll, textsOf } from "./values";

const SLOTS: readonly SaveSlot[] = ["auto", "1", "2", "3"];
const MAX_NOTE = 4000;

/** Rebuilds a stored run; null when it lacks what playing on needs. */
export function readRun(value: unknown): RunRecord | null {
  const from = record(value);
  const run = readMoment(from);
  if (!run) return null;
  run.log = readLog(from.log);
  const history = listOf(from.history, 30).map((moment) => readMoment(record(moment)));
  // Behind a moment that cannot be read, taking back would leap over a choice.
  run.history = history.slice(history.lastIndexOf(null) + 1).filter((moment) => moment !== null);
  return run;
}

/** A run without its journal and its earlier selves. */
function readMoment(from: Loose): RunRecord | null {
  const id = text(from.id, 80);
  const advId = text(from.advId, MAX.title);
  const stats = readStats(from.stats);
  const fight = from.fight ? readFight(from.fight) : null;
  if (from.v !== 1 || !id || !advId || !stats || !isRecord(from.hero) || !isNumber(from.rng)) return null;
  if (from.fight && !fight) return null;
  const scene = isKey(from.scene) ? from.scene : null;
  return present<RunRecord>({
    v: 1,
    id,
    advId,
    advTitle: text(from.advTitle, MAX.title),
    advVersion: text(from.advVersion, MAX.version),
    slot: oneOf(SLOTS, from.slot) ?? "auto",
    created: text(from.created, 40),
    updated: text(from.updated, 40),
    savedAt: text(from.savedAt, 40) || undefined,
    heroId: text(from.heroId, 200) || null,
    stats,
    hero: readHero(from.hero, stats.maxHp),
    scene,
    flags: nameMap(entries(from.flags).flatMap(([name, set]) => (set === true ? [[name, true]] : []))),
    visited: readCounts(from.visited),
    steps: whole(from.steps, 0, LARGE, 0),
    log: [],
    story: from.story === true,
    rewinds: whole(from.rewinds, 0, LARGE, 0),
    history: [],
    rng: from.rng >>> 0,
    fight,
    ended: from.ended ? readEnd(record(from.ended)) : null,
    god: from.god === true,
    pending: isRecord(from.pending) ? readPending(from.pending) : undefined,
  });
}

const readCounts = (value: unknown): IdMap<number> =>
  nameMap(entries(value).flatMap(([name, n]) => (isNumber(n) && n >= 1 ? [[name, whole(n, 1, LARGE, 1)]] : [])));

function readHero(from: Loose, maxHp: number): HeroState {
  const dying = isRecord(from.dying) ? from.dying : null;
  const uses = record(from.uses);
  const used = (key: string) => whole(uses[key], 0, LARGE, undefined);
  const slots = numbersOf(from.slotsUsed, 10);
  return {
    hp: whole(from.hp, 0, maxHp, maxHp),
    temp: whole(from.temp, 0, LARGE, 0),
    conds: [...new Set(textsOf(from.conds, 40))],
    slotsUsed: Array.from({ length: 10 }, (_, level) => slots[level] ?? 0),
    uses: present({ rage: used("rage"), secondWind: used("secondWind"), layOnHands: used("layOnHands") }),
    casts: readCounts(from.casts),
    hdLeft: whole(from.hdLeft, 0, 20, 0),
    dying: dying && { succ: whole(dying.succ, 0, 2, 0), fail: whole(dying.fail, 0, 2, 0) },
    dead: from.dead === true,
    xp: whole(from.xp, -LARGE, LARGE, 0),
    gold: whole(from.gold, -LARGE, LARGE, 0),
    items: readCounts(from.items),
    potions: nameMap(
      entries(from.potions).map(([name, potion]) => {
        const { qty, heal } = record(potion);
        return [name, { qty: whole(qty, 0, LARGE, 0), heal: text(heal, 200) }];
      }),
    ),
  };
}

function readEnd(from: Loose): RunEnd {
  return {
    kind: oneOf(ENDS, from.kind) ?? "fallen",
    scene: isKey(from.scene) ? from.scene : null,
    title: text(from.title, MAX.sceneTitle),
  };
}

function readPending(from: Loose): PendingCheck | undefined {
  const { roll, to } = from;
  if (!isRecord(roll) || !isKey(to)) return undefined;
  const { why = [], ...rolled } = readRoll(roll);
  const check: CheckOutcome = {
    ...{ keep: 0, mod: 0, mode: null, dc: 0, ok: false, ...rolled },
    parts: textsOf(roll.parts, 200),
    why,
    autoFail: roll.autoFail === true,
    forced: rolled.forced ?? null,
  };
  const events = listOf(from.events, 100).map((event) => readEvent(record(event)));
  return { to, events, roll: check, name: text(from.name, 200) };
}

const KINDS = ["gain", "loss", "flag"] as const;

function readEvent(from: Loose): EffectEvent {
  return present<EffectEvent>({
    t: "effect",
    text: text(from.text, 2000),
    kind: oneOf(KINDS, from.kind),
    roll: isRecord(from.roll) ? { mod: 0, ...readRoll(from.roll) } : undefined,
    why: text(from.why, MAX.why) || undefined,
    left: whole(from.left, 0, 9999, 0) || undefined,
  });
}

// ---------------------------------------------------------------- the journal

/** The texts that a line of each kind is told by; the others may be missing. */
const TEXTS: Readonly<Record<LogEntry["t"], readonly string[]>> = {
  scene: ["id", "title"],
  choice: ["label", "scene"],
  roll: ["what"],
  effect: ["text"],
  end: ["kind", "title"],
  rest: ["kind", "text"],
  rewind: ["text"],
  fight: ["text"],
  say: ["who", "text"],
  note: ["text"],
};

/** A stored journal's lines. */
export function readLog(value: unknown): LogEntry[] {
  return listOf(value, 5000).flatMap((line) => readLine(record(line)) ?? []);
}

/** One line of the journal; null for one that says nothing. */
function readLine(from: Loose): LogEntry | null {
  const t = text(from.t, 10) as LogEntry["t"];
  const needed = Object.hasOwn(TEXTS, t) ? TEXTS[t] : null;
  if (!needed?.every((key) => typeof from[key] === "string")) return null;
  const words = [...needed, "text", "who", "vs", "kind", "scene"].flatMap((key) =>
    typeof from[key] === "string" ? [[key, text(from[key], MAX_NOTE)]] : [],
  );
  return present({
    t,
    at: whole(from.at, 0, LARGE, 0),
    ...Object.fromEntries(words),
    ...(t === "roll" && readRoll(from)),
    ...(t === "say" && isRecord(from.roll) && { roll: { mod: 0, ...readRoll(from.roll) } }),
    ...(t === "note" && { scene: isKey(from.scene) ? from.scene : null }),
    hurt: number(from.hurt, 0, LARGE, undefined),
    fight: flag(from.fight),
  }) as unknown as LogEntry;
}
