// The rules of the initiative tracker. Each operation remembers the fight for Undo, changes it in place and answers sentences
// for the DM, which the log gets too. For a creature that has left nothing happens, and the answer is null, false or an empty
// list. Pure but for the dice; the caller saves.
import type { FightRecord } from "./types";

export {
  clearCondition,
  damage,
  deathSave,
  giveTemp,
  heal,
  setConc,
  setCondition,
  setDead,
  setExhaustion,
  setNotes,
  spendRecharge,
  useLegend,
} from "./fight/harm";
export { byId, current, isBeginning, newFight, repair, undo } from "./fight/record";
export { addHeroes, addMonster, remove } from "./fight/roster";
export { move, next, order, prev, rollMonsters, setInit, sort, start } from "./fight/turns";

/** What a fight came to. */
export interface FightSummary {
  rounds: number; // reached
  defeated: { name: string; cr: number | null; xp: number }[]; // in the order of battle
  xp: number; // of the defeated together
  heroes: string[]; // names, the dead included
  perHero: number; // rounded down; all of it without heroes
}

/** The figures so far; changes nothing. */
export function summary({ round, combatants }: FightRecord): FightSummary {
  const heroes = combatants.filter(({ kind }) => kind === "hero").map(({ name }) => name);
  const defeated = combatants
    .filter(({ kind, dead }) => kind === "monster" && dead)
    .map(({ name, cr, xp }) => ({ name, cr, xp }));
  const xp = defeated.reduce((sum, one) => sum + one.xp, 0);
  return { rounds: round, defeated, xp, heroes, perHero: Math.floor(xp / Math.max(1, heroes.length)) };
}
