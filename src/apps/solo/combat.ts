// A fight of one hero against an adventure's foes: its state, whose turn it is, what the monsters do, and how it ends.
// The fight lives in its run. The monsters act before a call returns, so nobody has to wait for them.
import type { MonsterRow } from "../../catalogue/rows";
import type { Outcome } from "../../core/outcome";
import { own } from "../../rules/tables/namemap";
import { monstersTurn } from "./combat/monsters";
import { checkOver, feed, fightOf, finish, freshTurn } from "./combat/report";
import { type D20Mode, type DiceOutcome, d20 } from "./dice";
import { type applyEffects, log, markDead } from "./engine";
import { rise, rollDeath } from "./engine/health";
import { untake } from "./engine/story";
import type { Adventure, AdventureChoice, AdventureEffect } from "./format";
import { type MonsterProfile, profile } from "./profile";
import type { EffectEvent, Force, RunRecord } from "./run";

export { checkOver, feed, finish, living } from "./combat/report";

export type FightEnd = "win" | "lose" | "flee" | "dead";

export interface SoloFight {
  label: string; // of the choice that began it
  win: string; // scene of a victory
  lose: string | null; // of a defeat; null ends the story
  flee: string | null; // where running leads; null: the hero cannot
  xp: number; // for a victory
  effects: AdventureEffect[]; // of a victory
  monsters: FightMonster[]; // in the order named
  order: { who: "hero" | number; init: number }[]; // turn order: the hero or a monster's index, and its initiative
  turn: number; // index in `order`
  round: number; // from 1
  turnFlags: TurnFlags; // of the hero's turn
  dodging: boolean; // until the hero's next turn
  raging: number; // hero's turns of rage left
  over: FightEnd | null; // null while it goes on
  feed: FeedEntry[]; // the report, oldest first, at most 300
}

/** What the hero has done this turn. */
export interface TurnFlags {
  action: boolean; // used
  bonus: boolean; // used
  sneak: boolean; // Sneak Attack was dealt
}

export interface FightMonster {
  label: string; // its name, numbered when there are several
  p: MonsterProfile;
  hp: number; // left
  maxHp: number;
  dead: boolean;
  used: Record<number, number>; // attack index to uses
  spent: Record<number, true>; // attack index of powers that must recharge
  marked: boolean; // the hero's next attack on it has advantage
  saveDone?: true; // it has used a power in this fight
}

/** A line of the report: something said, or something rolled. */
export type FeedEntry = FeedSay | FeedRoll;

export interface FeedSay {
  t: "say";
  who: string; // "hero", or the acting monster's label
  text: string; // a whole sentence
  roll?: DiceOutcome; // dice behind it
  hurt?: number; // damage that the hero took
}

export interface FeedRoll {
  t: "roll";
  who: string; // as above
  what: string; // what was rolled
  expr: string; // the dice
  rolls: number[]; // their faces
  total: number; // what counts: of damage, what was dealt
  keep?: number; // the face that counts of two
  mod?: number; // added
  mode?: D20Mode; // of a d20
  vs?: string; // "AC 13", "your AC 16", "DC 12"
  ok?: boolean; // hit or success; absent for damage
  crit?: boolean; // a critical hit
  why?: string[]; // reasons for advantage and disadvantage
  forced?: "pass" | "fail" | null; // a playtest decided
  raw?: number; // damage before the target's resistances
  text?: string; // what came of it
}

/**
 * Begins the fight of a choice; faster monsters act at once. Refuses when a foe is neither the adventure's nor known to
 * `lookup`, and then leaves the run as it was before the choice, journal and snapshots included.
 */
export function startFight(
  run: RunRecord,
  adventure: Adventure,
  choice: AdventureChoice,
  lookup: (name: string) => MonsterRow | null | undefined,
): Outcome<{ fight: SoloFight }> {
  const named = (choice.fight?.monsters ?? []).map(({ name, count }) => {
    const monster = own(adventure.monsters, name) ?? lookup(name);
    return { name, count, p: monster ? profile(monster) : null };
  });
  const missing = named.filter(({ p }) => !p).map(({ name }) => name);
  if (missing.length) {
    untake(run, choice);
    const error = `This fight needs ${missing.join(", ")}, which is not in the SRD bestiary or the adventure.`;
    return { ok: false, error };
  }
  const monsters = named.flatMap(({ count, p }) =>
    Array.from({ length: count }, (_, i) => newFoe(p!, count > 1 ? `${p!.name} ${i + 1}` : p!.name)),
  );
  const { win, lose, flee, xp } = choice.fight ?? {};
  const fight: SoloFight = {
    label: choice.label,
    win: win || choice.to,
    lose: lose ?? null,
    flee: flee ?? null,
    xp: xp ?? monsters.reduce((sum, monster) => sum + monster.p.xp, 0),
    effects: choice.effects ?? [],
    monsters,
    order: [],
    turn: 0,
    round: 1,
    turnFlags: freshTurn(),
    dodging: false,
    raging: 0,
    over: null,
    feed: [],
  };
  run.fight = fight;
  fight.order = rollOrder(run, fight);
  log(run, { t: "fight", text: `A fight: ${monsters.map((monster) => monster.label).join(", ")}.` });
  runMonstersUntilHero(run, adventure);
  return { ok: true, fight };
}

function newFoe(p: MonsterProfile, label: string): FightMonster {
  return { label, p, hp: p.hp, maxHp: p.hp, dead: false, used: {}, spent: {}, marked: false };
}

/** Initiative: the hero rolls first, then each monster. Ties go to the hero, then to the nimbler, then to the first named. */
function rollOrder(run: RunRecord, fight: SoloFight): SoloFight["order"] {
  const { expr, rolls, total } = d20(run, run.stats.init);
  feed(run, { t: "roll", who: "hero", what: "Initiative", expr, rolls, total });
  const monsters = fight.monsters.map(({ p }, who) => ({ who, init: d20(run, p.init).total, dex: p.dex }));
  monsters.sort((a, b) => b.init - a.init || b.dex - a.dex || a.who - b.who);
  const order: SoloFight["order"] = monsters.map(({ who, init }) => ({ who, init }));
  const place = monsters.filter(({ init }) => init > total).length;
  order.splice(place, 0, { who: "hero", init: total });
  return order;
}

// ---------------------------------------------------------------- turns

/** Whose turn it is. */
export function current(fight: SoloFight): SoloFight["order"][number] {
  return fight.order[fight.turn]!;
}

/** Whether the hero can act. */
export function heroTurn(run: RunRecord): boolean {
  return run.fight !== null && !run.fight.over && current(run.fight).who === "hero";
}

/** Ends the hero's turn and lets the monsters act. */
export function endHeroTurn(run: RunRecord, adventure: Adventure): void {
  const fight = fightOf(run);
  if (fight.raging > 0) fight.raging--;
  advance(run);
  runMonstersUntilHero(run, adventure);
}

/** Passes the turn to the next in order, dead or alive. */
export function advance(run: RunRecord): void {
  const fight = fightOf(run);
  fight.turn++;
  if (fight.turn < fight.order.length) return;
  fight.turn = 0;
  fight.round++;
}

/** Lets the monsters act until it is the hero's turn or the fight is over, however many there are. */
export function runMonstersUntilHero(run: RunRecord, _adventure: Adventure): void {
  const fight = fightOf(run);
  while (!fight.over) {
    const { who } = current(fight);
    if (who === "hero") {
      fight.turnFlags = freshTurn();
      fight.dodging = false;
      return;
    }
    const monster = fight.monsters[who]!;
    if (!monster.dead) monstersTurn(run, monster);
    if (!checkOver(run)) advance(run);
  }
}

/** A dying hero's turn: one death save. */
export function deathTurn(run: RunRecord, adventure: Adventure, ctx: { force?: Force } = {}): void {
  const death = rollDeath(run, ctx.force);
  if (!death) return;
  const { roll, result, state, succ, fail } = death;
  const text = {
    back: "A natural 20! You surge back up with 1 hit point.",
    "two failures": "A natural 1: two failures.",
    success: `A success (${succ} of 3).`,
    failure: `A failure (${fail} of 3).`,
  }[result];
  const { expr, rolls, keep } = roll;
  feed(run, { t: "roll", who: "hero", what: "Death saving throw", expr, rolls, total: keep, ok: keep >= 10, text });
  if (state === "dead") {
    feed(run, { t: "say", who: "hero", text: "You die." });
    finish(run, "dead");
  } else if (state === "stable") {
    feed(run, { t: "say", who: "hero", text: "You are stable, but the fight is lost." });
    finish(run, "lose");
  } else if (state === "up") fightOf(run).turnFlags = freshTurn();
  else endHeroTurn(run, adventure);
}

// ---------------------------------------------------------------- the end

/**
 * Takes the end to the run, once the player has seen it: the scene to enter, or the hero's death. Null while the fight goes
 * on. The engine's `applyEffects` comes along for the spoils.
 */
export function conclude(
  run: RunRecord,
  adventure: Adventure,
  apply: typeof applyEffects,
): { to: string; events: EffectEvent[]; dead?: false } | { dead: true; events: EffectEvent[] } | null {
  const { fight } = run;
  if (!fight?.over) return null;
  run.fight = null;
  const events: EffectEvent[] = [];
  if (fight.over === "win") {
    run.hero.xp += fight.xp;
    events.push({ t: "effect", text: `You earn ${fight.xp} XP.`, kind: "gain" });
    events.push(...apply(run, adventure, fight.effects));
    return run.hero.dead ? { dead: true, events } : { to: fight.win, events };
  }
  if (fight.over === "flee" && fight.flee) return { to: fight.flee, events };
  if (fight.over === "lose" && fight.lose) {
    if (run.hero.hp === 0) {
      rise(run);
      events.push({ t: "effect", text: "You come to with 1 hit point.", kind: "loss" });
    }
    return { to: fight.lose, events };
  }
  markDead(run);
  return { dead: true, events };
}
