// Initiative and turns.
import { stepOrder } from "../../../combat/order";
import { die } from "../../../core/chance";
import { whole } from "../../../core/read";
import type { Combatant, FightCondition, FightRecord } from "../types";
import { byId, current, isBeginning, remember, tell } from "./record";

// ---------------------------------------------------------------- the order

/** Whoever has no total yet comes last. */
const UNROLLED = -99_999;

/** The creatures in the order of their initiative, as a new list. While setting up, assign it: that is no step to undo. */
export function order(list: readonly Combatant[]): Combatant[] {
  return [...list].sort(
    (a, b) =>
      (b.init ?? UNROLLED) - (a.init ?? UNROLLED) ||
      (b.initBonus ?? 0) - (a.initBonus ?? 0) ||
      b.dex - a.dex ||
      b.tie - a.tie,
  );
}

/** Puts the creatures in another order; whose turn it is stays. */
function arrange(f: FightRecord, list: Combatant[]): void {
  const acting = f.combatants[f.turn];
  f.combatants = list;
  f.turn = acting ? list.indexOf(acting) : 0;
}

/** Puts the fight in the order of initiative as a step of its own; whose turn it is stays. */
export function sort(f: FightRecord): void {
  remember(f, "sort the order");
  arrange(f, order(f.combatants));
}

/** Moves a creature one place up or down; false when there is none. */
export function move(f: FightRecord, id: string, delta: -1 | 1): boolean {
  const at = f.combatants.findIndex((one) => one.id === id);
  const [one, other] = [f.combatants[at], f.combatants[at + delta]];
  if (!one || !other) return false;
  remember(f, `move ${one.name}`);
  const list = [...f.combatants];
  [list[at], list[at + delta]] = [other, one];
  arrange(f, list);
  return true;
}

/** Sets a creature's total. Only a running fight is put in order by it. */
export function setInit(f: FightRecord, id: string, n: number): void {
  const c = byId(f, id);
  if (!c) return;
  remember(f, `initiative for ${c.name}`);
  c.init = whole(n, -9999, 9999, 0);
  c.tie = die(20);
  if (f.running) arrange(f, order(f.combatants));
}

/** Rolls for the monsters: once a kind with `group`, and only for those without a total with `onlyMissing`. */
export function rollMonsters(f: FightRecord, group = false, onlyMissing = false): { name: string; total: number }[] {
  remember(f, "roll initiative");
  const rolling = f.combatants.filter(({ kind, init }) => kind === "monster" && !(onlyMissing && init !== null));
  const totals = new Map<string, number>();
  for (const c of rolling) {
    c.init = (group ? totals.get(c.ref) : undefined) ?? die(20) + (c.initBonus ?? 0);
    c.tie = die(20);
    totals.set(c.ref, c.init);
  }
  if (f.running) arrange(f, order(f.combatants));
  return rolling.map(({ name, init }) => ({ name, total: init ?? 0 }));
}

// ---------------------------------------------------------------- turns

/** Begins round 1, or begins it again. */
export function start(f: FightRecord): string[] {
  if (!f.combatants.length) return [];
  remember(f, "start the fight");
  f.combatants = order(f.combatants);
  f.running = true;
  f.round = 1;
  f.turn = Math.max(
    0,
    f.combatants.findIndex(({ dead }) => !dead),
  );
  tell(f, ["Round 1 begins."]);
  return tell(f, beginTurn(f.combatants[f.turn]!));
}

/** Ends the turn and begins the next living creature's. */
export function next(f: FightRecord): string[] {
  const acting = current(f);
  if (!acting) return [];
  remember(f, "next turn");
  const ended = countDown(acting, "end");
  const { round } = f;
  step(f, 1);
  const news = f.round > round ? [`Round ${f.round} begins.`] : [];
  return tell(f, [...ended, ...news, ...beginTurn(f.combatants[f.turn]!)]);
}

/** Gives the turn back to the living creature before, and nothing else; false at the very beginning. */
export function prev(f: FightRecord): boolean {
  if (!current(f) || isBeginning(f)) return false;
  remember(f, "previous turn");
  step(f, -1);
  return true;
}

function step(f: FightRecord, by: 1 | -1): void {
  const { combatants, turn, round } = f;
  const place = stepOrder({ at: turn, round }, by, combatants.length, (at) => combatants[at]!.dead);
  f.turn = place.at;
  f.round = place.round;
}

function beginTurn(c: Combatant): string[] {
  const told = countDown(c, "start");
  if (c.legend) c.legend.used = 0;
  for (const [ability, state] of Object.entries(c.recharge)) {
    if (state.ready) continue;
    const face = die(6);
    state.ready = face >= state.min;
    told.push(
      state.ready
        ? `${c.name}: ${ability} recharges (rolled ${face}).`
        : `${c.name}: ${ability} does not recharge (rolled ${face}, needs ${state.min}+).`,
    );
  }
  if (c.kind === "hero" && c.hp.cur <= 0 && !c.dead && !c.stable) told.push(`${c.name} is down: roll a death save.`);
  return told;
}

/** Takes a round off what counts at this end of the creature's turn. */
function countDown(c: Combatant, end: FightCondition["ends"]): string[] {
  const timed = c.conds.filter(({ rounds, ends }) => rounds > 0 && ends === end);
  for (const cond of timed) cond.rounds--;
  const over = timed.filter(({ rounds }) => !rounds);
  c.conds = c.conds.filter((cond) => !over.includes(cond));
  return over.map(({ name }) => `${name} ends on ${c.name}.`);
}
