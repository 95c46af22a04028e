// What happens to the creatures of a fight: hit points, death saves, conditions and what they can still use.
import { concDC } from "../../../combat/resolve";
import { whole } from "../../../core/read";
import type { Combatant, FightCondition, FightRecord, LegendCount } from "../types";
import { byId, remember, tell } from "./record";

const UNCONSCIOUS = "Unconscious";

const amountOf = (n: number) => whole(n, 0, 9999, 0);

/** Those of the ids that are in the fight, in that order. */
const those = (f: FightRecord, ids: readonly string[]) => ids.map((id) => byId(f, id)).filter((c) => c !== null);

const namesOf = (list: readonly Combatant[]) => list.map(({ name }) => name).join(", ");

/** Changes one creature as a step of its own; null for one that has left. */
function change(f: FightRecord, id: string, label: (c: Combatant) => string, work: (c: Combatant) => string) {
  const c = byId(f, id);
  if (!c) return null;
  remember(f, label(c));
  const sentence = work(c);
  tell(f, [sentence]);
  return sentence;
}

const drop = (c: Combatant, condition: string) => {
  c.conds = c.conds.filter(({ name }) => name !== condition);
};

/** A hero is out of danger or up again. */
function restart(c: Combatant): void {
  c.saves = { s: 0, f: 0 };
  c.stable = false;
}

// ---------------------------------------------------------------- hit points

/** Deals damage to each, temporary hit points first. `half` after a save; `crit` counts twice against a hero at 0. */
export function damage(
  f: FightRecord,
  ids: readonly string[],
  amount: number,
  opts: { half?: boolean; crit?: boolean } = {},
): string[] {
  const hit = those(f, ids);
  if (!hit.length) return [];
  remember(f, `damage ${namesOf(hit)}`);
  const dealt = opts.half ? Math.floor(amountOf(amount) / 2) : amountOf(amount);
  return tell(
    f,
    hit.flatMap((c) => strike(c, dealt, opts.crit === true)),
  );
}

function strike(c: Combatant, dealt: number, crit: boolean): string[] {
  const { name, hp } = c;
  const wasUp = hp.cur > 0;
  const taken = Math.min(c.temp, dealt);
  const rest = dealt - taken;
  const over = Math.max(0, rest - hp.cur);
  c.temp -= taken;
  hp.cur = Math.max(0, hp.cur - rest);

  const absorbed = taken ? ` (${taken} from temporary HP)` : "";
  const told = [`${name} takes ${dealt} damage${absorbed}: ${hp.cur} / ${hp.max}.`];
  if (c.dead) return told;
  if (dealt && c.conc && hp.cur) told.push(`${name} is concentrating: Constitution save, DC ${concDC(dealt)}.`);
  if (c.kind === "monster") {
    if (!hp.cur) {
      c.dead = true;
      told.push(`${name} is defeated.`);
    }
  } else if (dealt && !hp.cur) told.push(...(wasUp ? fall(c, over) : hurtWhileDown(c, rest, crit)));
  return told;
}

function fall(c: Combatant, over: number): string[] {
  const { name, hp } = c;
  if (over >= hp.max) {
    c.dead = true;
    return [`${name} dies outright: the damage left over is at least their hit point maximum.`];
  }
  restart(c);
  if (!c.conds.some((cond) => cond.name === UNCONSCIOUS)) c.conds.push({ name: UNCONSCIOUS, rounds: 0, ends: "start" });
  const told = [`${name} drops to 0 hit points and falls unconscious.`];
  if (c.conc) told.push(`${name}'s concentration ends.`);
  c.conc = false;
  return told;
}

function hurtWhileDown(c: Combatant, rest: number, crit: boolean): string[] {
  const { name, hp } = c;
  if (rest >= hp.max) {
    c.dead = true;
    return [`${name} dies: the damage is at least their hit point maximum.`];
  }
  c.stable = false;
  const failures = crit ? "two death save failures" : "a death save failure";
  return [`${name} takes damage while down: ${failures}.`, ...fail(c, crit ? 2 : 1)];
}

/** Counts failed death saves; the third kills. */
function fail(c: Combatant, count: number): string[] {
  c.saves.f = Math.min(3, c.saves.f + count);
  c.dead = c.saves.f === 3;
  return c.dead ? [`${c.name} dies.`] : [];
}

/** Heals each. The dead stay dead. */
export function heal(f: FightRecord, ids: readonly string[], amount: number): string[] {
  const healed = those(f, ids);
  const given = amountOf(amount);
  if (!healed.length || !given) return [];
  remember(f, `heal ${namesOf(healed)}`);
  const mend = (c: Combatant) => {
    const { name, kind, hp } = c;
    if (kind === "hero" && c.dead) return `${name} is dead; healing does not bring them back.`;
    const before = hp.cur;
    hp.cur = Math.min(hp.max, before + given);
    if (!before) {
      restart(c);
      c.dead = false;
      drop(c, UNCONSCIOUS);
    }
    return `${name} heals ${hp.cur - before}: ${hp.cur} / ${hp.max}.`;
  };
  return tell(f, healed.map(mend));
}

/** Gives each temporary hit points, which do not add up. */
export function giveTemp(f: FightRecord, ids: readonly string[], amount: number): string[] {
  const given = those(f, ids);
  if (!given.length) return [];
  remember(f, "temporary HP");
  const give = (c: Combatant) => {
    const isMore = amountOf(amount) > c.temp;
    if (isMore) c.temp = amountOf(amount);
    return isMore
      ? `${c.name} has ${c.temp} temporary hit points.`
      : `${c.name} keeps ${c.temp} temporary hit points (they do not stack).`;
  };
  return tell(f, given.map(give));
}

// ---------------------------------------------------------------- conditions

/** Puts a condition on a creature, in place of one of the same name; 0 rounds last until ended by hand. */
export function setCondition(
  f: FightRecord,
  id: string,
  name: string,
  rounds: number,
  ends: FightCondition["ends"],
): string | null {
  const lasts = amountOf(rounds);
  const put = (c: Combatant) => {
    drop(c, name);
    c.conds.push({ name, rounds: lasts, ends });
    const time = lasts && ` for ${lasts} ${lasts === 1 ? "round" : "rounds"}`;
    return `${c.name} is ${name}${time || ""}.`;
  };
  return change(f, id, (c) => `${name} on ${c.name}`, put);
}

/** Ends a condition. */
export function clearCondition(f: FightRecord, id: string, name: string): string | null {
  const end = (c: Combatant) => {
    drop(c, name);
    return `${name} ends on ${c.name}.`;
  };
  return change(f, id, () => `end ${name}`, end);
}

/** Sets the exhaustion, 0 to 6; 6 kills. */
export function setExhaustion(f: FightRecord, id: string, level: number): string | null {
  const tire = (c: Combatant) => {
    c.exh = whole(level, 0, 6, 0);
    if (c.exh === 6) c.dead = true;
    return `${c.name}: exhaustion ${c.exh}${c.exh === 6 ? " - that is death." : "."}`;
  };
  return change(f, id, (c) => `exhaustion on ${c.name}`, tire);
}

/** Whether the creature keeps a spell going. */
export function setConc(f: FightRecord, id: string, on: boolean): string | null {
  const turn = (c: Combatant) => {
    c.conc = on;
    return on ? `${c.name} is concentrating.` : `${c.name} stops concentrating.`;
  };
  return change(f, id, () => "concentration", turn);
}

// ---------------------------------------------------------------- between life and death

/** Counts a death save by the face of its d20. Only for a living hero at 0 hit points. */
export function deathSave(f: FightRecord, id: string, d20: number): string[] {
  const c = byId(f, id);
  if (c?.kind !== "hero" || c.hp.cur || c.dead) return [];
  remember(f, "death save");
  return tell(f, saved(c, whole(d20, 1, 20, 10)));
}

function saved(c: Combatant, face: number): string[] {
  const { name, hp, saves } = c;
  if (face === 20) {
    hp.cur = 1;
    restart(c);
    drop(c, UNCONSCIOUS);
    return [`${name} rolls a natural 20 on a death save: back up with 1 hit point.`];
  }
  if (face === 1) return [`${name} rolls a natural 1 on a death save: two failures.`, ...fail(c, 2)];
  if (face < 10) return [`${name} fails a death save (${face}).`, ...fail(c, 1)];
  const told = [`${name} succeeds on a death save (${face}).`];
  saves.s++;
  if (saves.s < 3) return told;
  restart(c);
  c.stable = true;
  return [...told, `${name} is stable.`];
}

/** Marks a creature dead, or brings it back with at least 1 hit point. */
export function setDead(f: FightRecord, id: string, dead: boolean): string | null {
  const mark = (c: Combatant) => {
    c.dead = dead;
    if (dead) return `${c.name} is marked defeated.`;
    c.hp.cur = Math.max(1, c.hp.cur);
    restart(c);
    return `${c.name} is back in the fight.`;
  };
  return change(f, id, () => (dead ? "defeated" : "restore"), mark);
}

// ---------------------------------------------------------------- the DM's own

/** Stores the DM's note on a creature. */
export function setNotes(f: FightRecord, id: string, text: string): void {
  const c = byId(f, id);
  if (!c) return;
  remember(f, "notes");
  c.notes = text.slice(0, 500);
}

const COUNTERS = {
  action: { used: "used", most: "actions", words: "legendary actions left." },
  resist: { used: "usedR", most: "resist", words: "legendary resistances left today." },
} as const satisfies Record<string, { used: keyof LegendCount; most: keyof LegendCount; words: string }>;

/** Spends legendary actions or resistances; a negative `delta` gives them back. */
export function useLegend(f: FightRecord, id: string, which: "action" | "resist", delta: number): string | null {
  const { used, most, words } = COUNTERS[which];
  const legend = byId(f, id)?.legend;
  if (!legend) return null;
  const spend = ({ name }: Combatant) => {
    legend[used] = whole(legend[used] + delta, 0, legend[most], 0);
    return `${name}: ${legend[most] - legend[used]} of ${legend[most]} ${words}`;
  };
  return change(f, id, () => "legendary", spend);
}

/** Marks a recharge ability ready or spent. */
export function spendRecharge(f: FightRecord, id: string, name: string, ready: boolean): string | null {
  const recharge = byId(f, id)?.recharge ?? {};
  const state = Object.hasOwn(recharge, name) ? recharge[name] : null;
  if (!state) return null;
  const spend = (c: Combatant) => {
    state.ready = ready;
    return ready
      ? `${c.name}: ${name} is ready.`
      : `${c.name} uses ${name}; it recharges on ${state.min}+ at the start of its turn.`;
  };
  return change(f, id, () => name, spend);
}
