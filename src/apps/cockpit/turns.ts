// A fight's order and its turns: who comes next, and what ends or begins with that. Nothing here keeps anything.
import { endsAtStart } from "../../combat/buffs";
import { blowEnds, isLasting } from "../../combat/buffs/marks";
import { initBonus } from "../../combat/creature";
import { downOf } from "../../combat/down";
import { checkMode } from "../../combat/modes";
import { stepOrder } from "../../combat/order";
import { downConds } from "../../combat/rules";
import type { CombatRow, ConditionEntry, ConditionId, Mini } from "../../core/board/types";
import { ownerTag } from "../../core/read";
import { askRoll } from "./ask";
import { draftOf, joined, type MiniChange, nextRevision } from "./draft";
import { AREA, dropConcentration, dropMarks, endConditions, endKeptUp } from "./lasting";
import { beastAt, charIdOf, editionOf, freshTurn, heroAt, turnOf } from "./people";
import { beginTurn, type Die, endTurn, isOut, judgeSave } from "./turns/change";
import type { Deed, Hero, Prompt, Scene } from "./types";

export type { Die };

/** Somebody's place in the order. */
export interface Seat {
  miniId: string | null; // token; null for a character that is not on the board
  charId?: string; // of a character
  init: number; // its initiative
}

/** Asks for initiative, as a player rolls it. */
function callOf(mini: Mini, charId: string, scene: Scene, now: number): Prompt {
  const { mode } = checkMode({ actor: mini, edition: editionOf(mini, scene) || null });
  return askRoll({ charId, kind: "initiative", label: "Initiative", ...(mode && { adv: mode }) }, {}, now);
}

/** Asks every character on the board for initiative. Creatures have `creatureSeats`. */
export function callInitiative(scene: Scene, now: number): Deed {
  const draft = draftOf(scene);
  for (const mini of scene.board.minis) {
    const charId = charIdOf(mini);
    if (charId === null || downOf(heroAt(mini, scene)?.ch)?.dead) continue;
    draft.ask(callOf(mini, charId, scene, now));
  }
  return draft.deed();
}

/** Gives a token that has none a place in the running fight: a creature rolls at once, a character's player is asked. */
export function joinFight(id: string, scene: Scene, die: Die, now: number): Deed {
  const mini = scene.board.minis.find((one) => one.id === id);
  if (!mini || !scene.board.combat) return {};
  const charId = charIdOf(mini);
  if (charId !== null) return { prompts: [callOf(mini, charId, scene, now)] };
  return joined(lifeOf([mini], scene), seat(creatureSeats([id], scene, die), scene));
}

/** The hit points of creatures that came without, as those do that a player summons: by their stat blocks. */
export function lifeOf(creatures: readonly Mini[], scene: Scene): Deed {
  const draft = draftOf(scene);
  for (const mini of creatures) {
    const hp = Math.min(999, beastAt(mini, scene)?.row.hp ?? 0);
    if (mini.hp === undefined && hp > 0) draft.set(mini.id, { hp, maxHp: hp });
  }
  return draft.deed();
}

/** Rolls for creatures, once for all of one stat block. */
export function creatureSeats(ids: readonly string[], scene: Scene, die: Die): Seat[] {
  const rolls = new Map<string, number>();
  return ids.flatMap((id) => {
    const mini = scene.board.minis.find((one) => one.id === id);
    if (!mini) return [];
    const kind = mini.monster || id;
    const row = beastAt(mini, scene)?.row;
    const init = rolls.get(kind) ?? die(20) + initBonus(row ?? {});
    rolls.set(kind, init);
    return [{ miniId: id, init }];
  });
}

/** A row of the order, with what decides between equals: Dexterity, then being a character. */
function rowOf(seat: Seat, scene: Scene): { row: CombatRow; rank: number } | null {
  const { miniId, init } = seat;
  const mini = scene.board.minis.find((one) => one.id === miniId) ?? null;
  const charId = ownerTag(seat.charId ?? charIdOf(mini)) || undefined;
  const hero = charId ? scene.heroes.get(charId) : undefined;
  const name = mini?.name ?? hero?.ch.name;
  if (!name) return null;
  const dex = hero?.sheet.scores.dex ?? beastAt(mini, scene)?.row.dex ?? 10;
  const row: CombatRow = { miniId: mini?.id ?? null, name, init, ...(charId && { charId }) };
  return { row, rank: 100 * init + dex + (charId ? 0.5 : 0) };
}

/** Begins round 1 with these, highest first; of equals the higher Dexterity, then characters. */
export function startFight(seats: readonly Seat[], scene: Scene, now: number): Deed {
  const rows = seats.flatMap((seat) => rowOf(seat, scene) ?? []).sort((a, b) => b.rank - a.rank);
  if (!rows.length) return {};
  const combatRev = nextRevision(scene) - 1;
  const draft = draftOf({ ...scene, board: { ...scene.board, combat: null, combatRev } });
  for (const { id, react } of scene.board.minis) if (react) draft.set(id, { react: false });
  draft.fight({ order: rows.map(({ row }) => row) });
  const first = rows.findIndex(({ row }) => !isOut(row, draft));
  draft.fight({ turnIdx: Math.max(0, first) });
  beginTurn(draft, null, now);
  return draft.deed();
}

/** Seats some more, or again where their initiative puts them. Whose turn it is stays. */
export function seat(some: readonly Seat[], scene: Scene): Deed {
  const { combat } = scene.board;
  const all = some.flatMap((one) => rowOf(one, scene) ?? []);
  if (!combat || !all.length) return {};
  const rank = (row: CombatRow) => rowOf(row, scene)?.rank ?? 100 * row.init;
  let { order } = combat;
  let current = order[combat.turnIdx];
  for (const made of all) {
    const isSame = (row: CombatRow) =>
      row.miniId === null ? Boolean(row.charId) && row.charId === made.row.charId : row.miniId === made.row.miniId;
    const others = order.filter((row) => !isSame(row));
    const at = others.findIndex((row) => rank(row) < made.rank);
    order = others.toSpliced(at < 0 ? others.length : at, 0, made.row);
    if (current && isSame(current)) current = made.row;
  }
  const draft = draftOf(scene);
  draft.fight({ order, turnIdx: current ? order.indexOf(current) : 0 });
  return draft.deed();
}

/**
 * Ends the turn and begins the next one that is not skipped. Rounds of conditions and marks run out once a turn, saves at its
 * end are rolled or asked for, a dying character is asked for a death save, and whoever begins has everything back.
 */
export function nextTurn(scene: Scene, die: Die, now: number): Deed {
  const draft = draftOf(scene);
  if (!scene.board.combat?.order.length) return {};
  endTurn(draft, die, now);
  step(draft, 1);
  beginTurn(draft, die, now);
  return draft.deed();
}

/** Gives the turn back to the one before, and nothing else. */
export function previousTurn(scene: Scene): Deed {
  const { combat, minis } = scene.board;
  if (!combat || (combat.round === 1 && combat.turnIdx === 0)) return {};
  const draft = draftOf(scene);
  step(draft, -1);
  const { order, turnIdx } = draft.scene.board.combat!;
  const mini = minis.find((one) => one.id === order[turnIdx]?.miniId);
  draft.fight({ turn: mini && freshTurn(mini, draft.scene) });
  return draft.deed();
}

/** Moves the turn on or back to the next one who has one. */
function step(draft: ReturnType<typeof draftOf>, by: 1 | -1): void {
  const { round, turnIdx, order } = draft.scene.board.combat!;
  const to = stepOrder({ at: turnIdx, round }, by, order.length, (at) => isOut(order[at]!, draft));
  if (by < 0 && round === 1 && to.at >= turnIdx) return; // before the first turn there was none
  draft.fight({ round: Math.min(999, to.round), turnIdx: to.at });
}

/** Ends the fight. Rolls that only it wanted are withdrawn by the caller. */
export function endFight(scene: Scene): Deed {
  const draft = draftOf({ ...scene, board: { ...scene.board, combat: null } });
  for (const { id, react, sneakAt } of scene.board.minis) {
    if (react || sneakAt) draft.set(id, { react: false, sneakAt: "" });
    dropMarks(
      draft,
      id,
      (mark) => endsAtStart(mark) || mark === "Rage" || isLasting(mark) || blowEnds(mark) !== undefined,
    );
  }
  // What no concentration keeps up lasts for a minute or so.
  for (const { id } of scene.board.fx) if (id.startsWith(AREA)) draft.send({ t: "fx:del", id });
  draft.send({ t: "combat:set", combat: null, rev: nextRevision(scene) });
  return draft.deed();
}

/** Brings a character's token up to its sheet: hit points, death saves, concentration. No step of Undo. */
export function mirror(charId: string, scene: Scene): Deed {
  const draft = draftOf(scene);
  const hero = scene.heroes.get(charId);
  const mini = draft.mini(`pc:${charId}`);
  if (!hero || !mini) return {};
  const concOn = (hero.ch.concentration ?? "").slice(0, 40).trim();
  if (mini.conc && !concOn) dropConcentration(draft, mini.id);
  else if (concOn !== (mini.concOn ?? "")) {
    if (mini.concOn) endKeptUp(draft, mini.id, mini.concOn);
    draft.set(mini.id, { conc: true, concOn });
  }
  draft.set(mini.id, bodyOf(hero, draft.mini(mini.id)!));
  const turn = turnOf(mini, draft.scene);
  // Whoever wakes in its own turn, by a natural 20 or by help, has the whole of it still to come.
  if (turn?.flags.down && hero.sheet.hpCur > 0) draft.fight({ turn: freshTurn(draft.mini(mini.id)!, draft.scene) });
  return draft.deed();
}

/** What a token lacks of its character's body. */
function bodyOf({ ch, sheet }: Hero, mini: Mini): MiniChange {
  const { hpCur: hp, hpMax: maxHp, hpTemp } = sheet;
  const { s = 0, f = 0 } = ch.hp?.deathSaves ?? {};
  const exh = Number(ch.exhaustion) || 0;
  const conds = mini.conds ?? [];
  const fell = hp === 0 && !conds.some(({ id }) => id === "unconscious");
  const rose = hp > 0 && conds.some(isFainted);
  return {
    ...(hp !== mini.hp && { hp }),
    ...(maxHp !== mini.maxHp && { maxHp }),
    ...(hpTemp !== (mini.temp ?? 0) && { temp: hpTemp }),
    ...(exh !== (mini.exh ?? 0) && { exh }),
    ...((s !== (mini.ds?.s ?? 0) || f !== (mini.ds?.f ?? 0)) && { ds: s || f ? { s, f } : null }),
    ...(fell && { conds: downConds(conds) }),
    ...(rose && { conds: conds.filter((entry) => !isFainted(entry)) }),
  };
}

/** Whoever is healed wakes, and lies on the ground until it stands up. */
const isFainted = ({ id, note }: ConditionEntry) => id === "unconscious" && note === "0 HP";

/** Ends a creature's concentration, with the conditions, marks and areas that it kept up. */
export function endConcentration(miniId: string, scene: Scene): Deed {
  const draft = draftOf(scene);
  dropConcentration(draft, miniId);
  return draft.deed();
}

/** What a save at the end of a turn does to the condition that asked for it. */
export function saveEnded(miniId: string, cond: ConditionId, ok: boolean, scene: Scene): Deed {
  const draft = draftOf(scene);
  judgeSave(draft, miniId, cond, ok);
  return draft.deed();
}

/** Ends what a rest ends on a character's token: all that lasts for minutes, and after a long one its marks too. */
export function rested(charId: string, kind: "short" | "long", scene: Scene): Deed {
  const draft = draftOf(scene);
  const id = `pc:${charId}`;
  if (!draft.mini(id)) return {};
  const passes = new Set<ConditionId>(["prone", "grappled", "restrained", "frightened", "unconscious", "stunned"]);
  endConditions(draft, id, (entry) => entry.rounds !== null || (kind === "long" && passes.has(entry.id)));
  if (kind === "long") {
    dropConcentration(draft, id);
    dropMarks(draft, id, () => true);
  }
  return draft.deed();
}
