// Hit points, conditions, and the way between life and death.
import { type D20Outcome, d20 } from "../dice";
import type { Force, RunRecord } from "../run";

/** Whether the hero has a condition. */
export function has(run: RunRecord, cond: string): boolean {
  return run.hero.conds.includes(cond);
}

/** Gives the hero a condition, once. */
export function addCond(run: RunRecord, cond: string): void {
  if (!has(run, cond)) run.hero.conds.push(cond);
}

/** Takes a condition from the hero. */
export function removeCond(run: RunRecord, cond: string): void {
  run.hero.conds = run.hero.conds.filter((held) => held !== cond);
}

/** What damage did to the hero. */
export interface Hurt {
  taken: number; // past the temporary hit points, however few were left
  down: boolean; // at 0
  dead: boolean; // for good
  massive?: true; // killed outright
}

/** Damages the hero; `crit` counts twice against one who is dying. */
export function hurt(run: RunRecord, n: number, opts: { crit?: boolean } = {}): Hurt {
  const { hero } = run;
  const { maxHp } = run.stats;
  const amount = hero.dead ? 0 : Math.max(0, Math.floor(n));
  const taken = Math.max(0, amount - hero.temp);
  hero.temp = Math.max(0, hero.temp - amount);
  if (!taken) return { taken, down: false, dead: hero.dead };

  if (hero.dying && hero.hp === 0) {
    hero.dying.fail += opts.crit ? 2 : 1;
    if (taken >= maxHp || hero.dying.fail >= 3) die(run);
    return { taken, down: true, dead: hero.dead };
  }
  const past = taken - hero.hp;
  hero.hp = Math.max(0, hero.hp - taken);
  if (hero.hp > 0) return { taken, down: false, dead: false };
  if (past >= maxHp) {
    die(run);
    return { taken, down: true, dead: true, massive: true };
  }
  hero.dying = { succ: 0, fail: 0 };
  addCond(run, "unconscious");
  return { taken, down: true, dead: false };
}

function die(run: RunRecord): void {
  run.hero.dead = true;
  run.hero.dying = null;
}

/** Heals the hero and says by how much. Nobody comes back from the dead. */
export function heal(run: RunRecord, n: number): number {
  const { hero } = run;
  if (hero.dead) return 0;
  const before = hero.hp;
  hero.hp = Math.min(run.stats.maxHp, before + Math.max(0, Math.floor(n)));
  if (hero.dying && hero.hp > 0) rise(run);
  return hero.hp - before;
}

/** Brings a hero who was down back to their feet. */
export function rise(run: RunRecord): void {
  run.hero.dying = null;
  run.hero.hp = Math.max(1, run.hero.hp);
  removeCond(run, "unconscious");
}

/** A death save, and how it leaves the hero. */
export interface DeathRoll {
  roll: D20Outcome;
  result: "back" | "two failures" | "success" | "failure"; // of the die alone
  succ: number; // successes so far, this one included
  fail: number; // failures likewise
  state: "dying" | "stable" | "dead" | "up";
}

/** Rolls a death save for a dying hero; null, and no draw, for any other. A playtest's "pass" makes it at least a 10. */
export function rollDeath(run: RunRecord, force: Force = ""): DeathRoll | null {
  const { dying } = run.hero;
  if (!dying) return null;
  const roll = d20(run, 0);
  if (force === "pass") roll.keep = roll.total = Math.max(10, roll.keep);
  const done = (result: DeathRoll["result"], state: DeathRoll["state"]): DeathRoll => ({
    ...{ roll, result, state },
    ...dying,
  });
  if (roll.keep === 20) {
    rise(run);
    return done("back", "up");
  }
  const isSuccess = roll.keep >= 10;
  if (isSuccess) dying.succ++;
  else dying.fail += roll.keep === 1 ? 2 : 1;
  const result = isSuccess ? "success" : roll.keep === 1 ? "two failures" : "failure";
  if (dying.fail >= 3) {
    die(run);
    return done(result, "dead");
  }
  if (dying.succ < 3) return done(result, "dying");
  run.hero.dying = null; // stable, and still unconscious
  return done(result, "stable");
}
