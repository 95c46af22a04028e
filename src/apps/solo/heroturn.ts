// What the hero can do on a turn, and doing it.
import { fmtMod } from "../../catalogue/data";
import type { FeedEntry } from "./combat";
import { checkOver, deathTurn, endHeroTurn, finish, heroTurn } from "./combat";
import { castSpell, spellLine, strike } from "./combat/blows";
import { feed, fightOf, say } from "./combat/report";
import { roll } from "./dice";
import { has, heal, usables, useItem } from "./engine";
import type { Adventure } from "./format";
import type { SpellShape } from "./hero";
import type { Force, RunRecord } from "./run";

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

/** An option picked, and whom it is aimed at. */
export interface HeroAction extends Pick<HeroOption, "type" | "index" | "key"> {
  target?: number; // index among the monsters; one that is down gives way to the first that stands
}

const BONUS_USED = "You have used your bonus action this turn.";
const UNHURT = "You are at full hit points.";
const NO_HANDS = ["incapacitated", "paralyzed", "stunned"];

// ---------------------------------------------------------------- options

/** Everything that the hero could do, refused options included; none without a fight. */
export function heroOptions(run: RunRecord, adventure: Adventure): HeroOption[] {
  const { fight, hero, stats } = run;
  if (!fight || fight.over) return [];
  /** An option with the first reason that speaks against it. */
  const option = (
    fields: Pick<HeroOption, "type" | "group" | "label" | "detail" | "index" | "key">,
    ...reasons: (string | false)[]
  ): HeroOption => {
    const why = reasons.find(Boolean) || "";
    return { ...fields, ok: !why, why };
  };
  if (hero.dying) return [option({ type: "death", group: "", label: "Roll a death saving throw", detail: "" })];

  const { action, bonus } = fight.turnFlags;
  const isStuck = NO_HANDS.some((cond) => has(run, cond));
  const busy = isStuck
    ? `You cannot act (${hero.conds.join(", ")}).`
    : action && "You have used your action this turn.";
  const noBonus = bonus && BONUS_USED;
  const unhurt = hero.hp >= stats.maxHp && UNHURT;

  const attacks = stats.attacks.map(({ name, atk, dmg, type }, index) =>
    option(
      { type: "attack", index, group: "Attack", label: name, detail: `${fmtMod(atk)} to hit, ${dmg} ${type}` },
      busy,
    ),
  );
  const spells = stats.spells.flatMap((spell, index) => {
    if (spell.kind === "other") return [];
    const level = spell.level ? `level ${spell.level}, ` : "cantrip, ";
    const detail = `${level}${spellLine(run, spell)}${spell.time === "bonus" ? " (bonus action)" : ""}`;
    return [
      option(
        { type: "cast", index, group: "Cast", label: spell.name, detail },
        spell.time === "bonus" ? noBonus : busy,
        spell.level > 0 &&
          freeSlot(run, spell.level) === null &&
          `No spell slots of level ${spell.level} or higher left.`,
        spell.kind === "heal" && unhurt,
      ),
    ];
  });
  const items = usables(run, adventure).map(({ key, name, qty, heal: dice }) =>
    option(
      { type: "item", key, group: "Use an item", label: `${name} (${qty})`, detail: `regain ${dice} hit points` },
      busy,
      unhurt,
    ),
  );
  const isQuick = stats.features.cunningAction === true && !bonus;
  const isHeld = has(run, "grappled") || has(run, "restrained");
  const defend = [
    option(
      {
        type: "dodge",
        group: "Defend",
        label: "Dodge",
        detail: "attacks against you have disadvantage until your next turn",
      },
      busy,
    ),
    ...(fight.flee
      ? [
          option(
            {
              type: "flee",
              group: "Defend",
              label: "Disengage and run",
              detail: isQuick ? "Cunning Action: as a bonus action" : "leave the fight",
            },
            !isQuick && busy,
            isHeld && "You are held fast.",
          ),
        ]
      : []),
  ];
  const end = option({ type: "end", group: "Turn", label: "End your turn", detail: "" });
  return [...attacks, ...spells, ...items, ...features(), ...defend, end];

  function features(): HeroOption[] {
    const { rage, secondWind, layOnHands } = stats.features;
    const list: HeroOption[] = [];
    const add = (key: string, label: string, detail: string, ...reasons: (string | false)[]) => {
      list.push(option({ type: "feature", key, group: "Feature", label, detail }, ...reasons));
    };
    if (rage) {
      const left = rage.max - (hero.uses.rage ?? 0);
      add(
        "rage",
        "Rage",
        `+${rage.dmg} melee damage, resist bludgeoning, piercing, slashing (${left} left)`,
        noBonus,
        fight!.raging > 0 && "You are already raging.",
        left < 1 && "No rages left until a long rest.",
      );
    }
    if (secondWind) {
      add(
        "secondWind",
        "Second Wind",
        `bonus action: regain 1d10${fmtMod(stats.level)} hit points`,
        noBonus,
        (hero.uses.secondWind ?? 0) >= secondWind.max && "Used. A short rest restores it.",
        unhurt,
      );
    }
    if (layOnHands) {
      const left = layOnHands.pool - (hero.uses.layOnHands ?? 0);
      add(
        "layOnHands",
        "Lay on Hands",
        `${left} hit points left in the pool`,
        busy,
        left < 1 && "The pool is empty until a long rest.",
        unhurt,
      );
    }
    return list;
  }
}

/** The lowest spell level, from `level` up, with a slot left; null for none. */
export function freeSlot(run: RunRecord, level: number): number | null {
  for (let at = level; at <= 9; at++) {
    if ((run.stats.slots[at] ?? 0) > (run.hero.slotsUsed[at] ?? 0)) return at;
  }
  return null;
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

// ---------------------------------------------------------------- doing it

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

/** Spends the time and the slot, then casts. */
function cast(run: RunRecord, spell: SpellShape, target: number | undefined, force: Force): void {
  fightOf(run).turnFlags[spell.time === "bonus" ? "bonus" : "action"] = true;
  const slot = spell.level > 0 ? freeSlot(run, spell.level) : null;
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
