// What an adventure does to the hero, and what the hero carries against it.
import { own } from "../../../rules/tables/namemap";
import { type DiceOutcome, roll } from "../dice";
import type { Adventure, AdventureEffect, SignedName } from "../format";
import type { EffectEvent, RunRecord } from "../run";
import { addCond, has, heal, hurt, removeCond } from "./health";
import { goldNow, log, markDead } from "./record";

/** Applies effects in order and tells what came of them. One that changes nothing is not told. */
export function applyEffects(run: RunRecord, adventure: Adventure, list: readonly AdventureEffect[]): EffectEvent[] {
  const events: EffectEvent[] = [];
  for (const effect of list) {
    const event = apply(run, adventure, effect);
    if (!event) continue;
    if (event.roll) {
      const { expr, rolls, total } = event.roll;
      const what = effect.why ? `Hit points: ${effect.why}` : "Hit points";
      log(run, { t: "roll", what, expr, rolls, total: Math.abs(total) });
    }
    if (effect.why && !event.text.includes("(")) event.why = effect.why;
    const text = event.why ? `${event.text.slice(0, -1)} (${event.why}).` : event.text;
    log(run, { t: "effect", text, kind: event.kind });
    events.push(event);
  }
  if (run.hero.dead) markDead(run);
  return events;
}

const tell = (kind: EffectEvent["kind"], text: string): EffectEvent => ({ t: "effect", text, kind });
const isGiven = (name: SignedName) => name.startsWith("+");

function apply(run: RunRecord, adventure: Adventure, effect: AdventureEffect): EffectEvent | null {
  const { hero } = run;
  if ("item" in effect) return changeItem(run, adventure, effect.item.slice(1), isGiven(effect.item));
  if ("flag" in effect) {
    const name = effect.flag.slice(1);
    const isSet = isGiven(effect.flag);
    if (isSet) run.flags[name] = true;
    else delete run.flags[name];
    return run.god ? tell("flag", `Flag ${isSet ? "set" : "cleared"}: ${name}.`) : null;
  }
  if ("cond" in effect) {
    const name = effect.cond.slice(1);
    if (isGiven(effect.cond)) {
      addCond(run, name);
      return tell("loss", `You are ${name}.`);
    }
    if (!has(run, name)) return null;
    removeCond(run, name);
    return tell("gain", `You are no longer ${name}.`);
  }
  if ("gold" in effect) {
    const before = goldNow(run);
    hero.gold += effect.gold;
    // Debts are forgiven: the next coin found is the hero's own.
    if (effect.gold < 0 && !goldNow(run)) hero.gold = -(run.stats.gold || 0) + 0;
    const change = goldNow(run) - before;
    if (!change) return null;
    return change > 0 ? tell("gain", `You gain ${change} gold.`) : tell("loss", `You spend ${-change} gold.`);
  }
  if ("xp" in effect) {
    hero.xp += effect.xp;
    return tell("gain", `You earn ${effect.xp} XP.`);
  }
  return changeHitPoints(run, effect.hp, effect.why);
}

function changeItem(run: RunRecord, adventure: Adventure, id: string, isGain: boolean): EffectEvent | null {
  const name = own(adventure.items, id)?.name || id;
  if (isGain) {
    run.hero.items[id] = (own(run.hero.items, id) ?? 0) + 1;
    return tell("gain", `You gain: ${name}.`);
  }
  if (!spendItem(run, id)) return null;
  const left = own(run.hero.items, id);
  return { ...tell("loss", `You lose: ${name}.`), ...(left && { left }) };
}

/** Takes one of an item away; false when the hero has none. */
function spendItem(run: RunRecord, id: string): boolean {
  const held = own(run.hero.items, id) ?? 0;
  if (held > 1) run.hero.items[id] = held - 1;
  else delete run.hero.items[id];
  return held > 0;
}

function changeHitPoints(run: RunRecord, amount: number | string, why?: string): EffectEvent | null {
  // The sign stands for the whole roll: "-1d6+2" hurts by 1d6+2.
  const rolled = typeof amount === "string" ? roll(run, amount.replace(/^\s*[+-]/, "")) : null;
  const isLoss = typeof amount === "string" && amount.trim().startsWith("-");
  const total = typeof amount === "string" ? (isLoss ? -1 : 1) * (rolled?.total ?? 0) : amount;
  const reason = why ? ` (${why})` : "";
  if (total > 0) {
    const healed = heal(run, total);
    return healed ? { ...tell("gain", `You regain ${healed} hit points${reason}.`), roll: rolled } : null;
  }
  if (!total || run.hero.dead) return null;
  const { taken, down, dead } = hurt(run, -total);
  const end = dead ? " It is too much." : down ? " You fall." : "";
  return { ...tell("loss", `You take ${taken} damage${reason}.${end}`), roll: rolled };
}

// ---------------------------------------------------------------- healing items

/** Something that heals when used. */
export interface Usable {
  key: string; // "adv:" or "own:" and its id or name
  name: string;
  heal: string; // dice
  qty: number; // held
  own?: true; // the hero brought it
}

/** What the hero can use, the adventure's items first. */
export function usables(run: RunRecord, adventure: Adventure): Usable[] {
  const found = Object.entries(run.hero.items).flatMap(([id, qty]): Usable[] => {
    const item = own(adventure.items, id);
    return item?.use && qty > 0 ? [{ key: `adv:${id}`, name: item.name, heal: item.use.heal, qty }] : [];
  });
  const brought = Object.entries(run.hero.potions)
    .filter(([, { qty }]) => qty > 0)
    .map(([name, { qty, heal }]): Usable => ({ key: `own:${name}`, name, heal, qty, own: true }));
  return [...found, ...brought];
}

/** Uses up one thing that heals, also at full hit points. */
export function useItem(
  run: RunRecord,
  adventure: Adventure,
  key: string,
): { ok: true; roll: DiceOutcome; healed: number; name: string } | { ok: false; reason: string } {
  const usable = usables(run, adventure).find((item) => item.key === key);
  if (!usable) return { ok: false, reason: "You do not have that." };
  if (run.hero.dead) return { ok: false, reason: "You are dead." };
  const { name } = usable;
  if (usable.own) run.hero.potions[name]!.qty--;
  else spendItem(run, key.slice("adv:".length));
  const rolled = roll(run, usable.heal);
  const healed = heal(run, rolled.total);
  const { expr, rolls, total } = rolled;
  log(run, { t: "roll", what: name, expr, rolls, total });
  log(run, { t: "effect", text: `You use the ${name} and regain ${healed} hit points.`, kind: "gain" });
  return { ok: true, roll: rolled, healed, name };
}
