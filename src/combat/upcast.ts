// A spell's option cast with a higher slot. The phone sends and the DM's window resolves what the same function makes.

import type { SpellRow } from "../catalogue/rows";
import { atSlot, type DamageDice, upcastDamage, upcastHealing, upcastTargets } from "../core/dice/upcast";
import { markOf, spellOfMark } from "./buffs/marks";
import { damageGroups, listOf, type Option } from "./options";
import { plus, raisedAmounts } from "./spelloptions/amounts";

const TARGETS_MAX = 8;

/** Why an option cannot be cast at a level, in words; "" when it can. */
export function upcastRefusal(opt: Option | null | undefined, level: number): string {
  const cost = opt?.cost;
  if (!cost || !("slot" in cost)) return "only a spell with a slot can be cast at a higher level";
  const fits = Number.isInteger(level) && level >= Math.max(1, cost.level || 1) && level <= 9;
  return fits ? "" : `${opt?.name || "that spell"} cannot be cast at level ${level}`;
}

/**
 * A copy of the option at that level, with its cost, damage, healing and targets raised; the caster's modifier stays in the
 * damage. Targets are raised to 8 at most, and an option that has more keeps them; missiles have no such limit.
 */
export function upcastOption(opt: Option, level: number, spell?: SpellRow | null): Option {
  const grown = { ...opt, ...raisedDamage(opt, level, spell) };
  const raised: Option = { ...grown, ...raisedAmounts(grown, level, spell) };
  if (opt.cost && "slot" in opt.cost) raised.cost = { ...opt.cost, level };
  const row = spell && atSlot(spell, level);
  if (row && !row.concentration) delete raised.concentration;
  if (row?.area?.ft && row !== spell && opt.area) {
    raised.area = { ...opt.area, ft: row.area.ft };
    if (opt.range?.area) raised.range = { ...opt.range, area: { ...raised.area } };
  }
  // Each level adds a die to the breath that a mark lends.
  const more = Math.max(0, level - (spell?.level ?? level));
  if (opt.mark) raised.mark = opt.mark.replace(/^(Dragon Breath )(\d+)/, (_, name, n) => `${name}${Number(n) + more}`);
  if (opt.also) raised.also = { ...opt.also, n: level };
  if (opt.begins) raised.begins = markOf(spellOfMark(opt.begins), level);
  const targets = opt.targets ?? 0;
  if (targets < 1) return raised;
  if (opt.targetsPerLevel) {
    const own = opt.cost && "slot" in opt.cost ? opt.cost.level : level;
    const more = opt.targetsPerLevel * (level - (opt.targetsFrom || own));
    if (more > 0 && opt.also) {
      // What takes several creatures at this level cannot be twinned.
      delete raised.also;
      raised.targets = Math.min(TARGETS_MAX, targets - 1 + more);
    } else if (more > 0) raised.targets = Math.max(targets, Math.min(TARGETS_MAX, targets + more));
    return raised;
  }
  const missiles = upcastTargets(spell, level);
  if (missiles && missiles.what !== "target") {
    raised.targets = targets + missiles.n;
    if (opt.darts) raised.darts = opt.darts + missiles.n;
  }
  return raised;
}

function raisedDamage(
  opt: Option,
  level: number,
  spell: SpellRow | null | undefined,
): Pick<Option, "dmg" | "riders" | "onFail"> {
  if (opt.perSlot) return { dmg: raisedBySlot(opt, level) };
  const damage = upcastDamage(spell, level);
  if (damage) {
    const printed = damageGroups(spell?.cast?.dmg);
    const raised = damageGroups(damage.dmg);
    const same = (a: DamageDice, b: DamageDice) => a.dice === b.dice && a.type === b.type;
    const later = opt.onFail?.later;
    const apart = [...(opt.riders ?? []), ...(later ?? [])]; // not dealt by every hit or first failed save
    const isDealt = (_: unknown, i: number) => !apart.some((one) => same(one, printed[i]!));
    const dealt = raised.filter(isDealt);
    const own = printed.filter(isDealt);
    const grow = <Group extends DamageDice>(group: Group): Group => ({
      ...group,
      dice: raised[printed.findIndex((one) => same(one, group))]?.dice ?? group.dice,
    });
    return {
      dmg: dealt.map((group, i) => ({
        dice: group.dice + addedTo(own[i]?.dice, opt.dmg?.[i]?.dice),
        type: group.type ?? opt.dmg?.[i]?.type ?? null, // the caster may have chosen it
      })),
      ...(opt.riders && { riders: opt.riders.map(grow) }),
      ...(opt.onFail && later && { onFail: { ...opt.onFail, later: later.map(grow) } }),
    };
  }
  const dmg = listOf(opt.dmg).map((group) => {
    if (!spell || opt.kind !== "heal" || group.type !== "healing") return { ...group };
    const dice = upcastHealing(spell, level, group.dice) ?? group.dice;
    // Disciple of Life counts the slot's level, not the spell's.
    return { ...group, dice: opt.discipleOfLife ? plus(dice, level - (spell.level ?? 0)) : dice };
  });
  return { dmg };
}

/** A feature's damage with more dice for each level of the slot above the lowest that serves. */
function raisedBySlot({ dmg, cost, perSlot }: Option, level: number): DamageDice[] {
  const steps = cost && "slot" in cost ? Math.max(0, level - cost.level) : 0;
  const [, more, faces] = /^(\d+)d(\d+)$/.exec(perSlot?.dice ?? "") ?? [];
  return listOf(dmg).map((group) => {
    const [, n, sides] = /^(\d+)d(\d+)$/.exec(group.dice) ?? [];
    if (!perSlot || !n || sides !== faces) return { ...group };
    return {
      ...group,
      dice: `${Math.max(Number(n), Math.min(perSlot.most, Number(n) + steps * Number(more)))}d${sides}`,
    };
  });
}

/** What an option adds to a spell's printed dice: its caster's modifier, or nothing. */
function addedTo(printed: string | undefined, own: string | undefined): string {
  return printed && own?.startsWith(printed) && /^[-+]\d+$/.test(own.slice(printed.length))
    ? own.slice(printed.length)
    : "";
}
