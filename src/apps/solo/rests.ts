// Rests, death saves outside a fight, and taking choices back.
import { fmtMod } from "../../catalogue/data";
import type { RestKind } from "../../core/bus/types";
import { nameMap, own } from "../../rules/tables/namemap";
import { type D20Outcome, type DiceOutcome, roll } from "./dice";
import { heal, log, reachEnding, removeCond } from "./engine";
import { rise, rollDeath } from "./engine/health";
import type { Adventure } from "./format";
import type { Force, RunRecord } from "./run";

/** Conditions that a long rest ends. */
const SLEPT_OFF = ["poisoned", "frightened", "prone", "charmed", "deafened", "blinded"];

/** Whether the hero may rest so long here and now. */
export function canRest(run: RunRecord, adventure: Adventure, kind: RestKind): boolean {
  const scene = run.scene === null ? undefined : own(adventure.scenes, run.scene);
  if (!scene || run.fight || run.ended || run.hero.dying || run.hero.dead) return false;
  if (kind === "long") return scene.rest === "long";
  return scene.rest !== null || adventure.rest === "anywhere";
}

/** Spends a Hit Die; refuses when none is left or nothing is missing. */
export function spendHitDie(
  run: RunRecord,
): { ok: true; roll: DiceOutcome; healed: number } | { ok: false; reason: string } {
  const { hero, stats } = run;
  if (hero.hdLeft < 1) return { ok: false, reason: "No Hit Dice left. A long rest restores them." };
  if (hero.hp >= stats.maxHp) return { ok: false, reason: "You are already at full hit points." };
  hero.hdLeft--;
  const rolled = roll(run, `1${stats.hitDie}`);
  const con = stats.mods.con ?? 0;
  const total = Math.max(0, rolled.total + con);
  const healed = heal(run, total);
  log(run, { t: "roll", what: "Hit Die (short rest)", expr: rolled.expr + fmtMod(con), rolls: rolled.rolls, total });
  return { ok: true, roll: rolled, healed };
}

/** Ends a short rest. Hit points come back through Hit Dice alone. Ask `canRest` first, here and below. */
export function shortRest(run: RunRecord): void {
  const { hero, stats } = run;
  for (const key of ["rage", "secondWind", "layOnHands"] as const) {
    if (stats.features[key]?.per === "short") hero.uses[key] = 0;
  }
  for (const { name, free } of stats.spells) if (free?.per === "short") delete hero.casts[name];
  if (stats.pact) hero.slotsUsed.fill(0);
  log(run, { t: "rest", kind: "short", text: "You take a short rest." });
}

/** Takes a long rest. */
export function longRest(run: RunRecord): void {
  const { hero, stats } = run;
  hero.hp = stats.maxHp;
  hero.temp = 0;
  hero.slotsUsed.fill(0);
  hero.uses = {};
  hero.casts = nameMap();
  hero.hdLeft = Math.min(stats.level, hero.hdLeft + Math.max(1, Math.floor(stats.level / 2)));
  for (const cond of SLEPT_OFF) removeCond(run, cond);
  const text = "You take a long rest: hit points, spell slots and features restored.";
  log(run, { t: "rest", kind: "long", text });
}

// ---------------------------------------------------------------- between life and death

/** A death save and what it did. */
export interface DeathSave {
  roll: D20Outcome;
  text: string; // the outcome in words
  state: "dying" | "stable" | "dead" | "up"; // how it leaves the hero
}

const RESULTS = {
  back: "A natural 20: you come back with 1 hit point.",
  "two failures": "A natural 1: two failures.",
  success: "A success.",
  failure: "A failure.",
} as const;

/**
 * Rolls a death save for a dying hero; null for any other. After "stable" call `wake`, after "dead" `markDead`. A hero who
 * is up again in an ending reaches that ending.
 */
export function deathSave(run: RunRecord, adventure: Adventure, opts: { force?: Force } = {}): DeathSave | null {
  const death = rollDeath(run, opts.force);
  if (!death) return null;
  const { roll: rolled, result, state } = death;
  const { expr, rolls, keep } = rolled;
  log(run, { t: "roll", what: "Death saving throw", expr, rolls, total: keep, ok: keep >= 10 });
  if (state === "up") reachEnding(run, adventure);
  const end = state === "dead" ? " You die." : state === "stable" ? " You are stable." : "";
  return { roll: rolled, text: RESULTS[result] + end, state };
}

/** Brings a stable hero round with 1 hit point, and to the ending when the scene is one. */
export function wake(run: RunRecord, adventure: Adventure): void {
  if (run.hero.dead || run.hero.hp > 0) return;
  rise(run);
  log(run, { t: "effect", text: "Hours later you come to, with 1 hit point." });
  reachEnding(run, adventure);
}

// ---------------------------------------------------------------- taking back

/** Whether a choice can be taken back. */
export function canRewind(run: RunRecord): boolean {
  return run.story && run.history.length > 0;
}

/** The run as it was before the last choice, its journal and dice carried on; null when there is no way back. */
export function rewind(run: RunRecord): RunRecord | null {
  const before = canRewind(run) ? run.history.at(-1) : undefined;
  if (!before) return null;
  const { id, slot, created, rng, steps } = run;
  const back: RunRecord = {
    ...structuredClone(before),
    ...{ id, slot, created, rng, steps },
    history: run.history.slice(0, -1),
    rewinds: run.rewinds + 1,
    log: [...run.log],
  };
  log(back, { t: "rewind", text: "Rewound the last choice (story mode)." });
  return back;
}
