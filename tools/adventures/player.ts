// A player who needs no screen: takes a hero through an adventure by the app's own rules, from a seed, carefully or not.
import { conclude, living, startFight } from "../../src/apps/solo/combat";
import { average } from "../../src/apps/solo/dice";
import {
  applyEffects,
  checkMath,
  choicesFor,
  enterScene,
  markDead,
  newRun,
  type OfferedChoice,
  take,
  usables,
  useItem,
} from "../../src/apps/solo/engine";
import type { Adventure, CheckSpec, FightSpec } from "../../src/apps/solo/format";
import type { HeroStats, SpellShape } from "../../src/apps/solo/hero";
import { act, type HeroAction, heroOptions } from "../../src/apps/solo/heroturn";
import { profile } from "../../src/apps/solo/profile";
import { canRest, deathSave, longRest, shortRest, spendHitDie, wake } from "../../src/apps/solo/rests";
import type { RunRecord } from "../../src/apps/solo/run";
import type { MonsterRow } from "../../src/catalogue/rows";
import { mulberry } from "../../src/core/chance";
import { clamp } from "../../src/core/geo";
import { own } from "../../src/rules/tables";

/** Steps after which a run counts as endless. */
export const MAX_STEPS = 600;

/** How a player plays. */
export interface Habit {
  isCareful: boolean; // rests, heals, flees, and weighs every choice; the other one takes what comes
  promise: (place: string) => number; // how well it tends to end for who comes to a scene or takes a choice, 0 to 1
}

/** One play-through. */
export interface Played {
  run: RunRecord;
  end: string; // "victory", "neutral", "defeat", "fallen", "stuck" or "endless"
  taken: string[]; // choices, each as its scene and index: "gate/0"
  fights: { key: string; over: string }[]; // how each fight ended
}

export interface Table {
  adventure: Adventure;
  lookup: (name: string) => MonsterRow | null;
}

/** Plays from the first scene to the end. The same seed gives the same run. */
export function play({ adventure, lookup }: Table, stats: HeroStats, seed: number, habit: Habit): Played {
  const run = newRun(adventure, null, stats, { seed, id: `run-${seed}`, now: "" });
  const chance = mulberry(seed);
  const played: Played = { run, end: "", taken: [], fights: [] };
  const go = (to: string) => {
    const entered = enterScene(run, adventure, to);
    if (!entered.ok) throw new Error(entered.error);
  };
  go(adventure.start);
  while (!run.ended) {
    if (run.steps > MAX_STEPS) return { ...played, end: "endless" };
    if (run.hero.dying || run.hero.hp === 0) {
      const state = deathSave(run, adventure)?.state ?? "stable";
      if (state === "stable") wake(run, adventure);
      if (state === "dead") markDead(run);
      continue;
    }
    if (habit.isCareful) recover(run, adventure);
    const offered = choicesFor(run, adventure).filter((choice) => choice.ok);
    if (!offered.length) return { ...played, end: "stuck" };
    const { index } = habit.isCareful
      ? weigh(run, adventure, offered, lookup, habit, chance)
      : offered[Math.floor(chance() * offered.length)]!;
    const key = `${run.scene}/${index}`;
    played.taken.push(key);
    const taken = take(run, adventure, index);
    if (taken.kind === "blocked") throw new Error(taken.reason);
    if (taken.kind !== "fight") {
      if (!run.ended) go(taken.to);
      continue;
    }
    const started = startFight(run, adventure, taken.choice, lookup);
    if (!started.ok) throw new Error(started.error);
    for (let turns = 0; !started.fight.over; turns++) {
      if (turns > 500) return { ...played, end: "endless" };
      const action = habit.isCareful ? carefulTurn(run, adventure) : carelessTurn(run, adventure, chance);
      const { error } = act(run, adventure, action);
      if (error) throw new Error(`${error} ${JSON.stringify(action)}`);
    }
    played.fights.push({ key, over: started.fight.over! });
    const ended = conclude(run, adventure, applyEffects);
    if (ended && !ended.dead) go(ended.to);
  }
  return { ...played, end: run.ended.kind };
}

// ---------------------------------------------------------------- between scenes

/** Rests where the story lets the hero, and drinks when it does not. */
function recover(run: RunRecord, adventure: Adventure): void {
  const { hero, stats } = run;
  const isHurt = (share: number) => hero.hp < stats.maxHp * share;
  if (canRest(run, adventure, "long") && (isHurt(0.8) || hero.slotsUsed.some(Boolean))) longRest(run);
  else if (canRest(run, adventure, "short") && isHurt(0.8)) {
    while (isHurt(0.8) && spendHitDie(run).ok);
    shortRest(run);
  }
  for (const item of usables(run, adventure)) if (isHurt(0.45)) useItem(run, adventure, item.key);
}

/** Picks by what each choice promises; where two promise much the same, either may be taken. */
function weigh(
  run: RunRecord,
  adventure: Adventure,
  offered: readonly OfferedChoice[],
  lookup: Table["lookup"],
  { promise }: Habit,
  chance: () => number,
): OfferedChoice {
  const worth = (scene: string | undefined) => {
    if (!scene) return 0;
    const harm = (own(adventure.scenes, scene)?.enter ?? []).reduce(
      (sum, effect) => sum + ("hp" in effect ? -(typeof effect.hp === "number" ? effect.hp : average(effect.hp)) : 0),
      0,
    );
    // Nobody walks in circles for long.
    const weariness = 0.25 * (own(run.visited, scene) ?? 0);
    return promise(scene) - weariness - clamp(harm / run.hero.hp, 0, 1);
  };
  const scores = offered.map(({ choice, index }) => {
    const { check, fight, to } = choice;
    const odds = check ? oddsOf(run, check) : fight ? oddsInFight(run, adventure, fight, lookup) : 1;
    const leadsTo = odds * worth(fight?.win ?? to) + (1 - odds) * worth(check?.fail ?? fight?.lose);
    return (leadsTo + promise(`${run.scene}/${index}`)) / 2;
  });
  const best = Math.max(...scores);
  const weights = scores.map((score) => Math.exp((score - best) * 15));
  let left = chance() * weights.reduce((sum, weight) => sum + weight, 0);
  for (const [at, weight] of weights.entries()) {
    left -= weight;
    if (left <= 0) return offered[at]!;
  }
  return offered[0]!;
}

function oddsOf(run: RunRecord, check: CheckSpec): number {
  const { mod, mode, autoFail } = checkMath(run, check);
  const one = clamp((21 + mod - check.dc) / 20, 0, 1);
  if (autoFail) return 0;
  return mode === "adv" ? 1 - (1 - one) ** 2 : mode === "dis" ? one ** 2 : one;
}

/** A guess from how long the foes last and what they deal meanwhile. */
function oddsInFight(run: RunRecord, adventure: Adventure, { monsters }: FightSpec, lookup: Table["lookup"]): number {
  const { stats, hero } = run;
  const blow = Math.max(...stats.attacks.map(({ dmg }) => average(dmg)), ...stats.spells.map(spellDamage));
  let rounds = 0;
  let harm = 0;
  for (const { name, count } of monsters) {
    const monster = own(adventure.monsters, name) ?? lookup(name);
    if (!monster) continue;
    const { hp, attacks, plan } = profile(monster);
    const deals = plan.reduce((sum, index) => {
      const { hit, dmg } = attacks[index]!;
      const odds = clamp((21 + (hit ?? 0) - stats.ac) / 20, 0.05, 0.95);
      return sum + odds * dmg.reduce((all, part) => all + average(part.dice), 0);
    }, 0);
    for (let n = 0; n < count; n++) {
      rounds += Math.ceil(hp / Math.max(1, blow * 0.65));
      harm += rounds * deals;
    }
  }
  return clamp(1.4 - harm / Math.max(1, hero.hp), 0.02, 0.98);
}

const spellDamage = (spell: SpellShape): number =>
  spell.kind === "heal" || spell.kind === "other" ? 0 : average(spell.dice) * spell.rays;

// ---------------------------------------------------------------- in a fight

const isStrike = ({ type }: HeroAction) => type === "attack" || type === "cast";

function carelessTurn(run: RunRecord, adventure: Adventure, chance: () => number): HeroAction {
  const open = heroOptions(run, adventure).filter((option) => option.ok);
  const strikes = open.filter(isStrike);
  return strikes[Math.floor(chance() * strikes.length)] ?? open.find(({ type }) => type === "death") ?? { type: "end" };
}

/** Heals in time, runs when it is lost, and otherwise hits the weakest foe as hard as it can. */
function carefulTurn(run: RunRecord, adventure: Adventure): HeroAction {
  const { hero, stats, fight } = run;
  const open = heroOptions(run, adventure).filter((option) => option.ok);
  const death = open.find(({ type }) => type === "death");
  if (death) return death;
  const share = hero.hp / stats.maxHp;
  const heals = open.filter(
    ({ type, key, index }) =>
      type === "item" ||
      key === "secondWind" ||
      key === "layOnHands" ||
      (type === "cast" && stats.spells[index!]?.kind === "heal"),
  );
  const quick = heals.find(({ key, index }) => key === "secondWind" || stats.spells[index ?? -1]?.time === "bonus");
  const rage = open.find(({ key }) => key === "rage");
  if (rage) return rage;
  if (share <= 0.6 && quick) return quick;
  if (share <= 0.4 && heals[0]) return heals[0];
  const foes = living(fight!);
  const flee = open.find(({ type }) => type === "flee");
  if (flee && share <= 0.35 && foes.reduce((sum, foe) => sum + foe.hp, 0) > 6) return flee;

  const weakest = foes.reduce((least, foe) => (foe.hp < least.hp ? foe : least));
  const value = ({ type, index }: HeroAction): number => {
    if (type === "attack") {
      const { atk, dmg } = stats.attacks[index!]!;
      return clamp((21 + atk - weakest.p.ac) / 20, 0.05, 0.95) * average(dmg);
    }
    const spell = stats.spells[index!]!;
    if (spell.kind === "heal" || spell.kind === "other") return 0;
    const odds =
      spell.kind === "auto"
        ? 1
        : spell.kind === "attack"
          ? clamp((21 + (stats.spellAtk ?? 0) - weakest.p.ac) / 20, 0.05, 0.95)
          : clamp(((stats.spellDc ?? 0) - 1 - weakest.p.saves[spell.save]) / 20, 0, 1) * (spell.half ? 0.5 : 1) +
            (spell.half ? 0.5 : 0);
    return odds * spellDamage(spell) * (spell.area ? foes.length : 1);
  };
  const strikes = open.filter(isStrike).filter((option) => value(option) > 0);
  if (!strikes.length) return { type: "end" };
  const best = strikes.reduce((most, option) => (value(option) > value(most) ? option : most));
  return { type: best.type, index: best.index, target: fight!.monsters.indexOf(weakest) };
}
