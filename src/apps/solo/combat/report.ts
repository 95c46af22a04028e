// The fight's report, who still stands, and how it ends.
import type { FeedEntry, FightEnd, FightMonster, SoloFight, TurnFlags } from "../combat";
import { log } from "../engine";
import type { RunRecord } from "../run";

const MAX_FEED = 300;

/** The fight that is on. Only a programmer can ask without one. */
export function fightOf(run: RunRecord): SoloFight {
  if (!run.fight) throw new Error("no fight is on");
  return run.fight;
}

/** What the hero has done on a turn that begins: nothing. */
export const freshTurn = (): TurnFlags => ({ action: false, bonus: false, sneak: false });

/** The monsters still standing, in their order. */
export function living(fight: SoloFight): FightMonster[] {
  return fight.monsters.filter((monster) => !monster.dead);
}

/** Adds a line to the report and a copy of it to the journal. */
export function feed(run: RunRecord, entry: FeedEntry): FeedEntry {
  const lines = fightOf(run).feed;
  lines.push(entry);
  if (lines.length > MAX_FEED) lines.splice(0, lines.length - MAX_FEED);
  log(run, { ...entry, fight: true });
  return entry;
}

/** Says something in the report. */
export function say(run: RunRecord, who: string, text: string, more: { hurt?: number } = {}): void {
  feed(run, { t: "say", who, text, ...more });
}

/** An amount with its type of damage, which some spells and breaths leave open. */
export const ofType = (amount: number | string, type: string): string => (type ? `${amount} ${type}` : `${amount}`);

/** Ends the fight when the hero is dead or no monster stands; true when it is over. */
export function checkOver(run: RunRecord): boolean {
  const fight = fightOf(run);
  if (run.hero.dead) finish(run, "dead");
  else if (!living(fight).length) finish(run, "win");
  return fight.over !== null;
}

const ENDS: Readonly<Record<FightEnd, string>> = {
  win: "You win the fight.",
  flee: "You get away.",
  lose: "You lose the fight.",
  dead: "You have fallen.",
};

/** Ends the fight in the given way; nothing when it is over. */
export function finish(run: RunRecord, how: FightEnd): void {
  const fight = fightOf(run);
  if (fight.over) return;
  fight.over = how;
  fight.raging = 0;
  say(run, "hero", ENDS[how]);
  log(run, { t: "fight", text: how === "win" ? `${ENDS.win} (${fight.xp} XP)` : ENDS[how] });
}
