// A spell's option cast with a higher slot. The phone sends and the DM's window resolves what the same function makes.

import type { SpellRow } from "../catalogue/rows";
import { upcastDamage, upcastHealing, upcastTargets } from "../core/dice";
import { damageGroups, listOf, type Option, signed } from "./options";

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
 * damage. Targets are raised to 8 at most, and an option that has more keeps them.
 */
export function upcastOption(opt: Option, level: number, spell?: SpellRow | null): Option {
  const raised: Option = { ...opt, ...raisedDamage(opt, level, spell) };
  if (opt.cost && "slot" in opt.cost) raised.cost = { ...opt.cost, level };
  const targets = opt.targets ?? 0;
  const more = targets >= 1 ? addedTargets(opt, level, spell) : 0;
  if (more > 0) raised.targets = Math.max(targets, Math.min(TARGETS_MAX, targets + more));
  return raised;
}

function raisedDamage(opt: Option, level: number, spell: SpellRow | null | undefined): Pick<Option, "dmg" | "riders"> {
  const damage = upcastDamage(spell, level);
  if (damage) {
    const printed = damageGroups(spell?.cast?.dmg);
    const raised = damageGroups(damage.dmg);
    const isDealt = (_: unknown, i: number) => !opt.riders?.some((rider) => rider.dice === printed[i]?.dice);
    const dealt = raised.filter(isDealt);
    const own = printed.filter(isDealt);
    return {
      dmg: dealt.map((group, i) => ({ ...group, dice: group.dice + addedTo(own[i]?.dice, opt.dmg?.[i]?.dice) })),
      ...(opt.riders && {
        riders: opt.riders.map((rider) => ({
          ...rider,
          dice: raised[printed.findIndex(({ dice }) => dice === rider.dice)]?.dice ?? rider.dice,
        })),
      }),
    };
  }
  const dmg = listOf(opt.dmg).map((group) => {
    if (!spell || opt.kind !== "heal" || group.type !== "healing") return { ...group };
    const dice = upcastHealing(spell, level, group.dice) ?? group.dice;
    // Disciple of Life counts the slot's level, not the spell's.
    return { ...group, dice: opt.discipleOfLife ? addFlat(dice, level - (spell.level ?? 0)) : dice };
  });
  return { dmg };
}

/** What an option adds to a spell's printed dice: its caster's modifier, or nothing. */
function addedTo(printed: string | undefined, own: string | undefined): string {
  return printed && own?.startsWith(printed) && /^[-+]\d+$/.test(own.slice(printed.length))
    ? own.slice(printed.length)
    : "";
}

/** Dice with `n` more in their flat part. */
function addFlat(dice: string, n: number): string {
  const [, before, flat] = /^(.*d.*?)([-+]\d+)$/i.exec(dice) ?? [];
  return flat ? before + signed(Number(flat) + n) : dice + signed(n);
}

function addedTargets(opt: Option, level: number, spell: SpellRow | null | undefined): number {
  if (opt.targetsPerLevel) {
    const own = opt.cost && "slot" in opt.cost ? opt.cost.level : level;
    return opt.targetsPerLevel * (level - (opt.targetsFrom || own));
  }
  const missiles = upcastTargets(spell, level);
  return missiles && missiles.what !== "target" ? missiles.n : 0;
}
