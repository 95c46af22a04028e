// How a fight begins and ends: who rolls for initiative, and what is no longer wanted once nobody fights.
import { downOf } from "../../../combat/down";
import { isParty } from "../../../combat/move";
import { signed } from "../../../combat/options";
import type { Mini } from "../../../core/board/types";
import { joined } from "../draft";
import { charIdOf, heroAt } from "../people";
import { end, rolledSeats } from "../prompts";
import { roll } from "../roll";
import { creatureSeats, type Die, endFight, lifeOf, startFight } from "../turns";
import type { Cockpit, Deed, Prompt, Scene } from "../types";

/** What the DM reads of a fight's first step. */
export const BEGINS = "The fight begins.";

const isInitiative = ({ msg }: Prompt) => msg.t === "roll:ask" && msg.kind === "initiative";

/** The initiative that players are asked for, or have rolled, for the fight that is about to begin. Empty: nobody was asked. */
export const calls = (list: readonly Prompt[]): Prompt[] =>
  list.filter((p) => isInitiative(p) && (p.waits.length > 0 || p.total !== undefined));

/** Whether a token can be part of a new fight. Fallen creatures lie on the board and no longer count. */
export const isStanding = (mini: Mini): boolean => charIdOf(mini) !== null || !(mini.defeated || mini.hp === 0);

/** A roll counts for one fight. */
const used = (list: readonly Prompt[]): Prompt[] =>
  list.filter((p) => isInitiative(p) && p.total !== undefined).map(({ total: _, ...p }) => p);

/**
 * Begins the first round: players as they rolled, creatures with dice of their own. Who has not rolled yet is seated then.
 * The table tells whose turn it is, unless the DM has switched that off. Nothing begins while nobody would have a turn.
 */
export function begin(list: readonly Prompt[], scene: Scene, die: Die, now: number, hidesTurn = false): Deed {
  const creatures = scene.board.minis.filter((mini) => charIdOf(mini) === null && isStanding(mini));
  const seats = [
    ...creatureSeats(
      creatures.map(({ id }) => id),
      scene,
      die,
    ),
    ...rolledSeats(list),
  ];
  if (!seats.length) return {};
  const tells =
    hidesTurn || scene.board.turnStrip ? {} : { board: [{ t: "output", k: "turnStrip", v: true } as const] };
  const fight = startFight(seats, scene, now);
  return joined(lifeOf(creatures, scene), fight, tells, { prompts: used(list), text: BEGINS });
}

/** Rolls initiative for a player who is not there. */
export function rollFor(p: Prompt, scene: Scene, die: Die, now: number): Deed {
  const charId = p.msg.t === "roll:ask" ? p.msg.charId : "";
  const mini = scene.board.minis.find(({ id }) => id === `pc:${charId}`);
  const bonus = heroAt(mini, scene)?.sheet.init ?? 0;
  return end(p, "rolled", scene, now, roll(`1d20${signed(bonus)}`, "", die).total).deed;
}

/** Gives up a fight before it begins: nobody has to roll for it any more, and what was rolled is forgotten. */
export function callOff(list: readonly Prompt[], scene: Scene, now: number): Deed {
  const unwanted = list.filter((p) => !p.over && isInitiative(p));
  return joined(...unwanted.map((p) => end(p, null, scene, now).deed), { prompts: used(list) });
}

/** Whether nobody is left to fight against, on either side. */
export function isDecided(scene: Scene): boolean {
  const { minis } = scene.board;
  const heroes = minis.filter((mini) => charIdOf(mini) !== null);
  const isDead = (mini: Mini) => downOf(heroAt(mini, scene)?.ch)?.dead === true;
  return !minis.some((mini) => !isParty(mini) && !mini.defeated) || (heroes.length > 0 && heroes.every(isDead));
}

/** Ends the fight by the DM's hand. */
export function stopFight(w: Cockpit): void {
  const { desk } = w;
  w.selected = null;
  w.hand = null;
  w.say(desk.commit(finish(desk.ledger.prompts, desk.scene(), Date.now())));
}

/** Ends the fight, with the rolls that only it wanted. */
export function finish(list: readonly Prompt[], scene: Scene, now: number): Deed {
  const saves = list.filter(({ msg, over }) => !over && msg.t === "roll:ask" && msg.kind === "death");
  const ends = saves.map((p) => end(p, null, scene, now).deed);
  return joined(endFight(scene), ...ends, callOff(list, scene, now), { text: "The fight is over." });
}
