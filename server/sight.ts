// What a player's window may see of the board. The DM hides creatures and names; so their phones never get them.
import { publicName } from "../src/core/board/publicnames";
import type { BoardCombat, BoardState, CombatRow, ConditionEntry, GridPoint, Mini } from "../src/core/board/types";
import { subjectOf } from "../src/core/bus/messages";
import type { BusMessage, MessageOf } from "../src/core/bus/types";
import { findById, present } from "../src/core/read";

/** Whether a character is this player's. */
export type Owns = (charId: string) => boolean;

const PC = "pc:";
const isPlayers = (mini: Mini) => mini.id.startsWith(PC) || Boolean(mini.owner);

const visibleConds = (conds: readonly ConditionEntry[]) => conds.map(({ by, esc, cby, ...seen }) => seen);

/** How a creature looks, as its hit points: 4 unhurt, 3 hurt, 2 at half or less, 0 down. Nothing when nobody counts them. */
function visibleHealth({ hp, maxHp = hp }: Mini): Pick<Mini, "hp" | "maxHp"> {
  if (hp === undefined || maxHp === undefined) return {};
  return { hp: hp <= 0 ? 0 : hp >= maxHp ? 4 : hp * 2 > maxHp ? 3 : 2, maxHp: 4 };
}

/**
 * A token without who holds it, who marked it, what it concentrates on and the DM's notes; and a creature without its hit
 * points, and without what it has used up, which names it.
 */
function visibleMini(mini: Mini, combat: BoardCombat | null, minis: readonly Mini[]): Mini {
  const { markBy, concOn, note, monster, sneakAt, hp, maxHp, temp, uses, spent, ...seen } = mini;
  if (mini.conds) seen.conds = visibleConds(mini.conds);
  const sneak = sneakAt && visibleSneak(sneakAt, combat, minis);
  return {
    ...seen,
    name: publicName(mini),
    ...(isPlayers(mini) ? present({ monster, hp, maxHp, temp, uses, spent }) : visibleHealth(mini)),
    ...(sneak && { sneakAt: sneak }),
  };
}

/** The turn of a Sneak Attack, counted in the order that the players see; "" when that turn is over. */
function visibleSneak(sneakAt: string, combat: BoardCombat | null, minis: readonly Mini[]): string {
  if (!combat || sneakAt !== `${combat.round}:${combat.turnIdx}`) return "";
  const earlier = combat.order.slice(0, combat.turnIdx);
  return `${combat.round}:${earlier.filter((row) => !isHiddenRow(row, minis)).length}`;
}

/** Whether a row's creature is not there for the players: a phone drops a row whose token it does not have. */
function isHiddenRow({ miniId }: CombatRow, minis: readonly Mini[]): boolean {
  const mini = findById(minis, miniId);
  return miniId !== null && (!mini || mini.hidden === true);
}

/**
 * The fight without its hidden creatures. While one of them acts, the turn before stays on show and `gap` says that it is
 * over: the same turn that `publicTurnStrip` finds on the whole board.
 */
function visibleCombat({ combat, combatRev, minis }: BoardState, owns: Owns): BoardCombat | null {
  if (!combat) return null;
  const { ticked, turn, pcUse, ...rest } = combat;
  // The newest revision that the table took: a phone refuses an order with an older one.
  const seen: BoardCombat = { ...rest, ...(combatRev !== undefined && { rev: combatRev }) };
  const shown = combat.order.map((row) => !isHiddenRow(row, minis));
  if (!shown.includes(true)) return null;
  let at = combat.turnIdx;
  if (!shown[at]) {
    const acts = combat.order.map((row, i) => shown[i] && !row.skip && !findById(minis, row.miniId)?.defeated);
    const isAnyone = acts.includes(true);
    while (!(isAnyone ? acts : shown)[at]) {
      at = (at || shown.length) - 1;
      if (at === shown.length - 1) seen.round--;
    }
    seen.gap = true;
    if (!isAnyone || seen.round < 1) seen.early = true;
    seen.round = Math.max(1, seen.round);
  }
  seen.turnIdx = shown.slice(0, at).filter(Boolean).length;
  seen.order = combat.order
    .filter((_, index) => shown[index])
    .map((row) => {
      const mini = row.miniId ? findById(minis, row.miniId) : undefined;
      return mini ? { ...row, name: publicName(mini) } : row;
    });
  if (!seen.gap && turn?.miniId?.startsWith(PC) && owns(turn.miniId.slice(PC.length))) seen.turn = turn;
  const spent = Object.entries(pcUse ?? {}).filter(([charId]) => owns(charId));
  if (spent.length > 0) seen.pcUse = Object.fromEntries(spent);
  return seen;
}

/**
 * The characters of whose fight the board holds something that only their player may see. Whoever owns the same of them sees
 * the same board.
 */
export function secretsOf({ combat }: BoardState): string[] {
  const acting = combat?.turn?.miniId;
  return [...Object.keys(combat?.pcUse ?? {}), ...(acting?.startsWith(PC) ? [acting.slice(PC.length)] : [])];
}

/** An aim on a display with the players' key: nothing of a hidden creature, neither its own nor one on it. */
export function visibleAim(msg: MessageOf<"aim:set">, { minis }: BoardState): BusMessage {
  const isHidden = ({ gx, gy }: GridPoint) => {
    const there = minis.filter((mini) => mini.gx === gx && mini.gy === gy);
    return there.length > 0 && there.every((mini) => mini.hidden);
  };
  if (msg.at && isHidden(msg.at)) return { t: "aim:clear", ...(msg.pc && { pc: true }) };
  return Array.isArray(msg.marks) ? { ...msg, marks: msg.marks.filter((mark) => !isHidden(mark)) } : msg;
}

/** The fight as a message to a player's window. */
export function visibleOrder(board: BoardState, owns: Owns): MessageOf<"combat:set"> {
  const combat = visibleCombat(board, owns);
  return { t: "combat:set", combat, ...(!combat && board.combatRev !== undefined && { rev: board.combatRev }) };
}

/** The whole board as a player may see it. */
export function visibleBoard(board: BoardState, owns: Owns): BoardState {
  return {
    ...board,
    minis: board.minis.filter((mini) => !mini.hidden).map((mini) => visibleMini(mini, board.combat, board.minis)),
    combat: visibleCombat(board, owns),
  };
}

function visibleUpdate(msg: MessageOf<"mini:update">, wasSeen: boolean, board: BoardState): BusMessage | null {
  const mini = findById(board.minis, msg.id);
  if (!mini) return null;
  if (mini.hidden) return wasSeen ? { t: "mini:del", id: mini.id } : null;
  const visible = visibleMini(mini, board.combat, board.minis);
  if (!wasSeen) return { t: "mini:update", id: mini.id, hidden: false, reveal: visible };
  const { reveal, markBy, concOn, note, ...seen } = msg;
  if (!isPlayers(mini)) {
    const isHurt = "hp" in msg || "maxHp" in msg;
    for (const secret of ["hp", "maxHp", "temp", "uses", "spent"] as const) delete seen[secret];
    if (isHurt) Object.assign(seen, visibleHealth(mini));
  }
  if (seen.conds) seen.conds = visible.conds ?? [];
  if (seen.sneakAt) seen.sneakAt = visible.sneakAt ?? "";
  if (changesNames(msg)) seen.name = visible.name;
  return seen;
}

const changesNames = (msg: MessageOf<"mini:update">) => "name" in msg || "nameShown" in msg || "tag" in msg;

/** Whether the players' order of a fight looks different after this change, although the fight itself did not change. */
export function changesOrder(msg: BusMessage, wasSeen: boolean): boolean {
  if (msg.t === "mini:update") return "hidden" in msg || "defeated" in msg || changesNames(msg);
  return msg.t === "mini:del" && !wasSeen;
}

/**
 * A change of the board as a player's window gets it, once the server's own board has taken it; null when the player is
 * not to know. `wasSeen` tells of the message's token before the change.
 */
export function visibleChange(msg: BusMessage, wasSeen: boolean, board: BoardState, owns: Owns): BusMessage | null {
  switch (msg.t) {
    case "state:full":
      return { ...msg, s: visibleBoard(board, owns) };
    case "mini:add": {
      const mini = findById(board.minis, subjectOf(msg));
      return mini && !mini.hidden ? { ...msg, mini: visibleMini(mini, board.combat, board.minis) } : null;
    }
    case "mini:update":
      return visibleUpdate(msg, wasSeen, board);
    case "mini:move":
    case "mini:del":
      return wasSeen ? msg : null;
    case "combat:set":
      return visibleOrder(board, owns);
    default:
      return msg;
  }
}
