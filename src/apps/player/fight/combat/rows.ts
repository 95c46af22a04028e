// What the Fight tab offers now: the character's options, judged by what the board shows of its turn.
import type { CharacterRecord } from "../../../../character/types";
import { optionsWith } from "../../../../combat/laterdeeds";
import { moveBlockedReason } from "../../../../combat/move";
import { type Option, readiedCopy } from "../../../../combat/options";
import {
  creatureFor,
  feetLeft,
  NOT_YOUR_TURN,
  type OptionRow,
  rowsFor,
  type SlotGroup,
  STRUCTURAL,
  turnFor,
  WAITING,
} from "../../../../combat/rules";
import { myTurn } from "../../../../combat/seat";
import { type CreatureState, canUse, newTurn } from "../../../../combat/turn";
import type { Mini, Turn } from "../../../../core/board/types";
import { keepDrawn } from "../../../../core/repaint";
import type { Sheet } from "../../../../rules/types";
import { board } from "../../app/app";
import { ownToken } from "../../app/header/seat";
import { act, isUnanswered, requests } from "../act";
import { optionsNow } from "./options";

/** The fight as the phone has it. */
export interface FightNow {
  mine: boolean; // it is the character's turn
  mini: Mini | null; // its token
  creature: CreatureState; // the character as the turn rules read it
  turn: Turn; // what is left; a fresh one on others' turns
  sheet: Sheet | null; // null until it is read
  options: readonly Option[]; // what the character can do at all
}

const withLent = keepDrawn<readonly Option[]>(); // its rows are drawn anew with another list

/** The running fight, from a character's side. */
export function fightNow(ch: CharacterRecord): FightNow {
  const { sheet, options } = optionsNow(ch);
  const mini = ownToken() ?? null;
  const creature = creatureFor(mini, ch, board.combat?.pcUse, board.minis);
  const fresh = () => newTurn(creature, sheet);
  const turn = turnFor(board.combat, ch, fresh) ?? fresh();
  const marks = mini?.marks?.join("|") ?? "";
  const all = withLent([options, marks, turn.flags.twinned], () => optionsWith(options, mini, turn));
  return { mine: myTurn(board.combat, ch), mini, creature, turn, sheet, options: all };
}

/** The parts of the turn that a request waits for. */
export function busySlots(): Set<string> {
  return new Set(requests.filter(isUnanswered).flatMap(({ msg }) => (msg.t === "act:req" ? [msg.slot] : [])));
}

const refused = (row: OptionRow, reason: string): OptionRow => ({ ...row, ok: false, reason, warn: "", cost: {} });

/** The rows of a group that have any use now. */
export function shownRows({ options, turn, creature, mine }: FightNow, group: SlotGroup): OptionRow[] {
  const busy = busySlots();
  return rowsFor(options, turn, creature, group, mine)
    .filter(({ reason }) => !STRUCTURAL.includes(reason))
    .map((row) => (row.ok && busy.has(row.opt.slot) ? refused(row, WAITING) : row));
}

/** The release of a readied action as a reaction; null while nothing is readied. */
export function readiedRow({ options, turn, creature, mini }: FightNow): OptionRow | null {
  const mark = mini?.marks?.find((one) => /^ready/i.test(one)) ?? "";
  const name = mark.replace(/^ready:?\s*/i, "").toLowerCase();
  if (!name) return null;
  const ready = options.filter(({ slot }) => slot === "action");
  // The mark may have been cut short.
  const base =
    ready.find((opt) => opt.name.toLowerCase() === name) ??
    ready.find((opt) => opt.name.toLowerCase().startsWith(name));
  if (!base) return null;
  const opt = readiedCopy(base);
  const { ok, reason, warn, cost } = canUse(turn, opt, creature);
  const row = { opt, ok, reason: ok ? "" : reason || "it cannot be used now", warn, cost };
  return ok && busySlots().has("reaction") ? refused(row, WAITING) : row;
}

/** What may be readied. */
export const readyChoices = (options: readonly Option[]): Option[] =>
  options.filter(
    ({ slot, std, kind, id }) =>
      slot === "action" &&
      !std &&
      kind !== "move" &&
      (["attack", "save", "heal"].includes(kind) || id.startsWith("s:")),
  );

/** Why the character cannot move on the map; "" when it can. */
export function moveRefusal({ mine, mini, turn, creature }: FightNow): string {
  if (!mine) return NOT_YOUR_TURN;
  if (!mini) return "your token is not on the board";
  return moveBlockedReason(turn, creature) || (feetLeft(turn) > 0 ? "" : "no movement left this turn");
}

/** What takes the Dash action, or as a bonus action where that is allowed; null when neither can be used. */
export function dashChoice(ch: CharacterRecord): (() => void) | null {
  const now = fightNow(ch);
  const rows = [...shownRows(now, "action"), ...shownRows(now, "bonus")];
  const dash = rows.find(({ ok, opt }) => ok && opt.std === "dash");
  return dash ? () => void act(dash.opt, dash.cost, [], null) : null;
}
