// What the hero can do on a turn, and doing it.
import { fmtMod } from "../../catalogue/data";
import { checkOver, deathTurn, endHeroTurn, type FeedEntry, finish, heroTurn } from "./combat";
import { feed, fightOf, say } from "./combat/report";
import { roll } from "./dice";
import { heal, useItem } from "./engine";
import type { Adventure } from "./format";
import type { SpellShape } from "./hero";
import { castSpell, strike } from "./heroturn/blows";
import { freeSlot, type HeroOption, hasFreeCast, heroOptions } from "./heroturn/options";
import type { Force, RunRecord } from "./run";

export { freeSlot, type HeroOption, type HeroOptionType, heroOptions } from "./heroturn/options";

/** An option picked, and whom it is aimed at. */
export interface HeroAction extends Pick<HeroOption, "type" | "index" | "key"> {
  target?: number; // index among the monsters; one that is down gives way to the first that stands
}

/** Whether a bonus action is left that a player would want to be asked about. */
function hasBonusLeft(run: RunRecord, adventure: Adventure): boolean {
  return heroOptions(run, adventure).some(({ ok, type, key, index }) => {
    if (!ok) return false;
    if (type === "cast") return run.stats.spells[index!]?.time === "bonus";
    if (type === "flee") return run.stats.features.cunningAction === true;
    return type === "feature" && key !== "layOnHands";
  });
}

/**
 * Does one thing, and ends the turn when nothing worth doing is left. Gives the lines that it added to the report, the
 * monsters' among them. A refusal changes nothing and says why in `error`.
 */
export function act(
  run: RunRecord,
  adventure: Adventure,
  action: HeroAction,
  ctx: { force?: Force } = {},
): { events: FeedEntry[]; error?: string } {
  const { fight } = run;
  if (!fight || fight.over) return { events: [] };
  const before = new Set(fight.feed);
  const done = () => ({ events: fight.feed.filter((entry) => !before.has(entry)) });
  if (action.type === "death") {
    deathTurn(run, adventure, ctx);
    return done();
  }
  if (!heroTurn(run)) return { events: [], error: "It is not your turn." };
  const option = heroOptions(run, adventure).find(
    ({ type, index, key }) => type === action.type && index === action.index && key === action.key,
  );
  if (!option) return { events: [], error: "You cannot do that now." };
  if (!option.ok) return { events: [], error: option.why };
  if (action.type === "end") {
    endHeroTurn(run, adventure);
    return done();
  }
  perform(run, adventure, option, action.target, ctx.force ?? "");
  const { turnFlags } = fight;
  if (!checkOver(run) && turnFlags.action && (turnFlags.bonus || !hasBonusLeft(run, adventure))) {
    endHeroTurn(run, adventure);
  }
  return done();
}

function perform(
  run: RunRecord,
  adventure: Adventure,
  { type, index = 0, key = "" }: HeroOption,
  target: number | undefined,
  force: Force,
): void {
  const fight = fightOf(run);
  const { turnFlags } = fight;
  if (type === "attack") {
    turnFlags.action = true;
    strike(run, run.stats.attacks[index]!, target, force);
  } else if (type === "cast") cast(run, run.stats.spells[index]!, target, force);
  else if (type === "feature") useFeature(run, key);
  else if (type === "item") {
    turnFlags.action = true;
    const used = useItem(run, adventure, key);
    if (!used.ok) return;
    const text = `You use the ${used.name}: +${used.healed} hit points.`;
    feed(run, { t: "say", who: "hero", text, roll: used.roll });
  } else if (type === "dodge") {
    turnFlags.action = true;
    fight.dodging = true;
    say(run, "hero", "You take the Dodge action: guard up, footing set.");
  } else if (type === "flee") {
    const isQuick = run.stats.features.cunningAction && !turnFlags.bonus;
    turnFlags[isQuick ? "bonus" : "action"] = true;
    say(run, "hero", "You disengage and run.");
    finish(run, "flee");
  }
}

/** Spends the time and a free cast or a slot, then casts. */
function cast(run: RunRecord, spell: SpellShape, target: number | undefined, force: Force): void {
  fightOf(run).turnFlags[spell.time === "bonus" ? "bonus" : "action"] = true;
  const isFree = spell.level > 0 && hasFreeCast(run, spell);
  const slot = spell.level > 0 && !isFree ? freeSlot(run, spell.level) : null;
  if (isFree) run.hero.casts[spell.name] = (run.hero.casts[spell.name] ?? 0) + 1;
  if (slot !== null) run.hero.slotsUsed[slot]!++;
  say(run, "hero", `You cast ${spell.name}${slot === null ? "" : ` with a level ${slot} slot`}.`);
  castSpell(run, spell, slot === null ? 0 : slot - spell.level, target, force);
}

function useFeature(run: RunRecord, key: string): void {
  const { hero, stats } = run;
  const fight = fightOf(run);
  const { rage, layOnHands } = stats.features;
  if (key === "rage" && rage) {
    fight.turnFlags.bonus = true;
    fight.raging = 10;
    hero.uses.rage = (hero.uses.rage ?? 0) + 1;
    say(run, "hero", `You rage: +${rage.dmg} to melee damage, and blades and blows land half as hard.`);
  } else if (key === "secondWind") {
    fight.turnFlags.bonus = true;
    hero.uses.secondWind = (hero.uses.secondWind ?? 0) + 1;
    const { expr, rolls, total } = roll(run, `1d10${fmtMod(stats.level)}`);
    const text = `You regain ${heal(run, total)} hit points.`;
    feed(run, { t: "roll", who: "hero", what: "Second Wind", expr, rolls, total, text });
  } else if (layOnHands) {
    fight.turnFlags.action = true;
    const used = hero.uses.layOnHands ?? 0;
    const healed = heal(run, Math.min(stats.maxHp - hero.hp, layOnHands.pool - used));
    hero.uses.layOnHands = used + healed;
    say(run, "hero", `Lay on Hands: you regain ${healed} hit points.`);
  }
}
