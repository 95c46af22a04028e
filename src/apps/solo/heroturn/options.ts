// What the hero may do on a turn, and why not.
import { fmtMod } from "../../../catalogue/data";
import { own } from "../../../rules/tables/namemap";
import { has, usables } from "../engine";
import type { Adventure } from "../format";
import type { SpellShape } from "../hero";
import type { RunRecord } from "../run";
import { spellLine } from "./blows";

export type HeroOptionType = "death" | "attack" | "cast" | "item" | "feature" | "dodge" | "flee" | "end";

export interface HeroOption {
  type: HeroOptionType;
  index?: number; // attacks and spells: place in the hero's list
  key?: string; // items: the usable's; features: "rage", "secondWind" or "layOnHands"
  group: string; // heading to list it under; empty for none
  label: string;
  detail: string; // one line; may be empty
  ok: boolean; // it can be taken now
  why: string; // why not; empty when it can
}

/** A reason that speaks against an option; false or empty when it does not. */
type Reason = string | false;

/** What speaks against many of the options at once. */
interface Limits {
  action: Reason; // the action is used, or the hero cannot act
  bonus: Reason; // the bonus action is used
  healing: Reason; // nothing is missing
}

const NO_HANDS = ["incapacitated", "paralyzed", "stunned"];

/** An option with the first reason that speaks against it. */
function option(fields: Omit<HeroOption, "ok" | "why">, ...reasons: Reason[]): HeroOption {
  const why = reasons.find(Boolean) || "";
  return { ...fields, ok: !why, why };
}

/** Everything that the hero could do, refused options included; none without a fight. */
export function heroOptions(run: RunRecord, adventure: Adventure): HeroOption[] {
  const { fight, hero, stats } = run;
  if (!fight || fight.over) return [];
  if (hero.dying) return [option({ type: "death", group: "", label: "Roll a death saving throw", detail: "" })];
  const isStuck = NO_HANDS.some((cond) => has(run, cond));
  const limits: Limits = {
    action: isStuck
      ? `You cannot act (${hero.conds.join(", ")}).`
      : fight.turnFlags.action && "You have used your action this turn.",
    bonus: fight.turnFlags.bonus && "You have used your bonus action this turn.",
    healing: hero.hp >= stats.maxHp && "You are at full hit points.",
  };
  return [
    ...attackOptions(run, limits),
    ...spellOptions(run, limits),
    ...itemOptions(run, adventure, limits),
    ...featureOptions(run, limits),
    ...defenceOptions(run, limits),
    option({ type: "end", group: "Turn", label: "End your turn", detail: "" }),
  ];
}

function attackOptions({ stats }: RunRecord, { action }: Limits): HeroOption[] {
  return stats.attacks.map(({ name, atk, dmg, type }, index) => {
    const detail = `${fmtMod(atk)} to hit, ${dmg} ${type}`;
    return option({ type: "attack", index, group: "Attack", label: name, detail }, action);
  });
}

function spellOptions(run: RunRecord, { action, bonus, healing }: Limits): HeroOption[] {
  return run.stats.spells.flatMap((spell, index) => {
    if (spell.kind === "other") return [];
    const { name, level } = spell;
    const isBonus = spell.time === "bonus";
    const kind = level ? `level ${level}` : "cantrip";
    const detail = `${kind}, ${spellLine(run, spell)}${isBonus ? " (bonus action)" : ""}`;
    const hasSlot = !level || hasFreeCast(run, spell) || freeSlot(run, level) !== null;
    const isOnlyFree = spell.free && !run.stats.slots.some((count, at) => at >= level && count > 0);
    const spent = isOnlyFree
      ? `Used. A ${spell.free?.per} rest restores it.`
      : `No spell slots of level ${level} or higher left.`;
    return option(
      { type: "cast", index, group: "Cast", label: name, detail },
      isBonus ? bonus : action,
      !hasSlot && spent,
      spell.kind === "heal" && healing,
    );
  });
}

/** Whether the spell can be cast without a slot, as a feat, species or feature allows. */
export function hasFreeCast({ hero }: RunRecord, { name, free }: SpellShape): boolean {
  return free !== undefined && (own(hero.casts, name) ?? 0) < free.max;
}

/** The lowest spell level, from `level` up, with a slot left; null for none. */
export function freeSlot(run: RunRecord, level: number): number | null {
  for (let at = level; at <= 9; at++) {
    if ((run.stats.slots[at] ?? 0) > (run.hero.slotsUsed[at] ?? 0)) return at;
  }
  return null;
}

function itemOptions(run: RunRecord, adventure: Adventure, { action, healing }: Limits): HeroOption[] {
  return usables(run, adventure).map(({ key, name, qty, heal }) => {
    const detail = `regain ${heal} hit points`;
    return option({ type: "item", key, group: "Use an item", label: `${name} (${qty})`, detail }, action, healing);
  });
}

function featureOptions({ stats, hero, fight }: RunRecord, { action, bonus, healing }: Limits): HeroOption[] {
  const { rage, secondWind, layOnHands } = stats.features;
  const feature = (key: string, label: string, detail: string, ...reasons: Reason[]) =>
    option({ type: "feature", key, group: "Feature", label, detail }, ...reasons);
  const options: HeroOption[] = [];
  if (rage) {
    const left = rage.max - (hero.uses.rage ?? 0);
    const detail = `+${rage.dmg} melee damage, resist bludgeoning, piercing, slashing (${left} left)`;
    const isRaging = fight !== null && fight.raging > 0;
    const reasons = [isRaging && "You are already raging.", left < 1 && "No rages left until a long rest."];
    options.push(feature("rage", "Rage", detail, bonus, ...reasons));
  }
  if (secondWind) {
    const detail = `bonus action: regain 1d10${fmtMod(stats.level)} hit points`;
    const isUsed = (hero.uses.secondWind ?? 0) >= secondWind.max;
    const reason = isUsed && "Used. A short rest restores it.";
    options.push(feature("secondWind", "Second Wind", detail, bonus, reason, healing));
  }
  if (layOnHands) {
    const left = layOnHands.pool - (hero.uses.layOnHands ?? 0);
    const reason = left < 1 && "The pool is empty until a long rest.";
    const detail = `${left} hit points left in the pool`;
    options.push(feature("layOnHands", "Lay on Hands", detail, action, reason, healing));
  }
  return options;
}

function defenceOptions(run: RunRecord, { action }: Limits): HeroOption[] {
  const dodge = "attacks against you have disadvantage until your next turn";
  const options = [option({ type: "dodge", group: "Defend", label: "Dodge", detail: dodge }, action)];
  if (!run.fight?.flee) return options;
  const isQuick = run.stats.features.cunningAction === true && !run.fight.turnFlags.bonus;
  const isHeld = has(run, "grappled") || has(run, "restrained");
  const detail = isQuick ? "Cunning Action: as a bonus action" : "leave the fight";
  const flee = { type: "flee", group: "Defend", label: "Disengage and run", detail } as const;
  return [...options, option(flee, !isQuick && action, isHeld && "You are held fast.")];
}
