// A fight that two windows changed at once.
import { same } from "../../../core/read";
import { merge } from "../../shared/merge";
import type { FightRecord, FightSnapshot } from "../types";
import { newFight } from "./record";

type State = Omit<FightSnapshot, "logLen">;

/** Keeps what changed from `base` to `mine` and to `theirs`; where both meet, it is as in `mine`. */
export function mergeFights(
  base: FightRecord | null,
  mine: FightRecord | null,
  theirs: FightRecord | null,
): FightRecord | null {
  if (!mine || !theirs || same(base, mine) || same(base, theirs)) return merge(base, mine, theirs);
  // Whoever ended the fight and began another is further on.
  if (base && theirs.started !== mine.started) return theirs.started === base.started ? mine : theirs;
  const from = base ?? newFight();
  const undo = newIn(mine.undo, theirs.undo).map(({ label, snap }) => ({
    label, // and it takes back nothing of theirs
    snap: { ...mergeStates(from, snap, theirs), logLen: snap.logLen - from.log.length + theirs.log.length },
  }));
  return {
    ...mergeStates(from, mine, theirs),
    log: [...theirs.log, ...newIn(mine.log, theirs.log)],
    undo: [...theirs.undo, ...undo],
    started: theirs.started,
  };
}

const actingIn = ({ turn, combatants }: State) => combatants[turn]?.id;

function mergeStates(base: State, mine: State, theirs: State): State {
  const combatants = merge(base.combatants, mine.combatants, theirs.combatants);
  const turnOf = (state: State) => [state.running, state.round, actingIn(state)];
  const led = same(turnOf(base), turnOf(mine)) ? theirs : mine;
  const turn = combatants.findIndex(({ id }) => id === actingIn(led));
  return { round: led.round, turn: Math.max(0, turn), running: led.running, combatants };
}

/** The entries that the other list does not have. */
function newIn<Entry>(list: readonly Entry[], other: readonly Entry[]): Entry[] {
  const known = other.map((entry) => JSON.stringify(entry));
  return list.filter((entry) => {
    const at = known.indexOf(JSON.stringify(entry));
    if (at >= 0) known.splice(at, 1);
    return at < 0;
  });
}
