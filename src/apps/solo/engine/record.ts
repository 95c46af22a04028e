// A run's beginning, its journal and its end by death.
import { die as fairDie } from "../../../core/chance";
import { nameMap } from "../../../rules/tables/namemap";
import { seedFrom } from "../dice";
import type { Adventure } from "../format";
import type { HeroStats } from "../hero";
import type { HeroState, LogEntry, LogLine, RunRecord } from "../run";
import type { SoloHero } from "../store";

const MAX_LOG = 5000;

export interface NewRunOptions {
  id?: string; // else one made from the time
  now?: string; // ISO time, else the clock's
  seed?: number; // for the dice, else a random one
  story?: boolean; // choices may be taken back
  god?: boolean; // everything shows and is permitted
  rested?: boolean; // false keeps the wounds that the hero brings
}

/** A run that has not entered its first scene. */
export function newRun(
  adventure: Adventure,
  hero: Pick<SoloHero, "id"> | null,
  stats: HeroStats,
  opts: NewRunOptions = {},
): RunRecord {
  const now = opts.now ?? new Date().toISOString();
  return {
    v: 1,
    id: opts.id ?? `run-${Date.now().toString(36)}`,
    advId: adventure.id,
    advTitle: adventure.title,
    advVersion: adventure.version || "",
    slot: "auto",
    created: now,
    updated: now,
    heroId: hero?.id ?? null,
    stats,
    hero: freshHero(stats, opts.rested),
    scene: null,
    flags: nameMap(),
    visited: nameMap(),
    steps: 0,
    log: [],
    story: opts.story === true,
    rewinds: 0,
    history: [],
    rng: seedFrom(opts.seed ?? fairDie(2 ** 32) - 1),
    fight: null,
    ended: null,
    god: opts.god === true,
  };
}

/** The hero at the start. */
export function freshHero(stats: HeroStats, rested = true): HeroState {
  return {
    hp: rested ? stats.maxHp : Math.min(stats.hpCur ?? stats.maxHp, stats.maxHp),
    temp: 0,
    conds: [],
    slotsUsed: Array(10).fill(0),
    uses: {},
    casts: nameMap(),
    hdLeft: stats.level,
    dying: null,
    dead: false,
    xp: 0,
    gold: 0,
    items: nameMap(),
    potions: nameMap(Object.entries(stats.potions ?? {}).map(([name, potion]) => [name, { ...potion }])),
  };
}

/** Gold pieces held. */
export function goldNow(run: RunRecord): number {
  return Math.max(0, (run.stats.gold || 0) + run.hero.gold);
}

/** Stamps a line, adds it to the journal and gives it back; the oldest goes when the journal is full. */
export function log(run: RunRecord, entry: LogLine): LogEntry {
  const stamped: LogEntry = { ...entry, at: run.steps };
  run.log.push(stamped);
  if (run.log.length > MAX_LOG) run.log.splice(0, run.log.length - MAX_LOG);
  return stamped;
}

/** Ends the run with the hero's death; nothing when it has ended. */
export function markDead(run: RunRecord): void {
  if (run.ended) return;
  const title = "Your story ends here";
  run.fight = null;
  run.ended = { kind: "fallen", scene: run.scene, title };
  log(run, { t: "end", kind: "fallen", title });
}
