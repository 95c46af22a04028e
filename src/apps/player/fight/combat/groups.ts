// The Fight tab's groups: what can be done, by the part of the turn that it takes.
import { heldBy } from "../../../../combat/held";
import { costText, feetLeft, type OptionRow, optDetail, WAITING } from "../../../../combat/rules";
import { button, card, el, h, hint } from "../../../../core/elements";
import { keepDrawn } from "../../../../core/repaint";
import { once } from "../../../../core/taps";
import { speedNote } from "../../../../rules/load";
import { moveUndoable, sendUndoMove } from "../act";
import { canSneak, sneakSwitch, sneakUsed } from "../actroll";
import { choose } from "./choose";
import { busySlots, type FightNow, moveRefusal, readiedRow, shownRows } from "./rows";
import { walkOnMap } from "./walk";

/** Everything listed now, in its groups. */
interface Groups {
  weapons: OptionRow[];
  spells: OptionRow[]; // those of an action first
  bonus: OptionRow[]; // bonus actions that are no spells
  moves: OptionRow[];
  others: OptionRow[]; // actions that are neither weapons nor spells
  reactions: OptionRow[]; // what was readied first
  move: string; // why the character cannot move on the map; "" when it can
  undo: boolean; // the last move can be taken back
}

const isSpell = ({ opt }: OptionRow) => opt.id.startsWith("s:");
const isWeapon = ({ opt }: OptionRow) => opt.id.startsWith("w:");

/** Sorts what can be done now. */
function groupsOf(now: FightNow): Groups {
  const [actions, bonus, moves] = (["action", "bonus", "move"] as const).map((group) => shownRows(now, group));
  const readied = readiedRow(now);
  const isMoving = busySlots().has("move");
  return {
    weapons: actions!.filter(isWeapon),
    spells: [...actions!, ...bonus!].filter(isSpell),
    bonus: bonus!.filter((row) => !isSpell(row)),
    moves: moves!,
    others: actions!.filter((row) => !isSpell(row) && !isWeapon(row)),
    reactions: [...(readied ? [readied] : []), ...shownRows(now, "reaction")],
    move: moveRefusal(now) || (isMoving ? WAITING : ""),
    undo: moveUndoable() && !isMoving,
  };
}

// ---------------------------------------------------------------- rows

interface RowWords {
  name: string;
  detail: string; // read aloud as a whole
  what?: string; // shown under the name, when what it costs stands beside that
  cost?: string;
  tag?: string;
  why: string; // refuses; "" when it can be used
  warn?: string;
}

function rowOf({ name, detail, what = detail, cost, tag, why, warn }: RowWords, onTap: () => void): HTMLElement {
  const made = once(button("", why ? null : onTap, "way opt"));
  made.ariaLabel = `${name}${detail && `, ${detail}`}${why && `. ${why}`}`;
  if (why) made.ariaDisabled = "true";
  const title = h("b", null, [name, tag && " ", tag && el("span", "badge", tag)]);
  const note = why || warn;
  made.append(title, ...(cost ? [el("span", "cost", cost)] : []), ...(what ? [hintIn(what)] : []));
  if (note) made.append(el("span", "why", note));
  return made;
}

const hintIn = (text: string) => el("span", "hint", text);

function optRow(row: OptionRow): HTMLElement {
  const { opt, ok, reason, warn } = row;
  const tag = isSpell(row) && opt.slot === "bonus" ? "Bonus action" : "";
  const words = { name: opt.name, detail: optDetail(opt), what: optDetail({ ...opt, cost: undefined }) };
  return rowOf({ ...words, cost: costText(opt.cost), tag, why: ok ? "" : reason, warn }, () => choose(row));
}

/** A group under its heading, to be found by its part of the turn. */
function group(slot: string, title: string, ...content: HTMLElement[]): HTMLElement {
  const made = card(title, ...content);
  made.dataset.slot = slot;
  return made;
}

// ---------------------------------------------------------------- groups

let kept = new Map<string, ReturnType<typeof keepDrawn<HTMLElement>>>();

/** Has every group drawn afresh. */
export function forgetGroups(): void {
  kept = new Map();
}

/** A group as it was last drawn, while nothing that it shows has changed: every message of the table asks. */
function keep(name: string, shows: unknown, { options, sheet }: FightNow, draw: () => HTMLElement): HTMLElement {
  const own = kept.get(name) ?? keepDrawn<HTMLElement>();
  kept.set(name, own);
  return own([JSON.stringify(shows), options, sheet], draw);
}

/** What a row shows of an option whose words stand. */
const shown = (rows: readonly OptionRow[]) =>
  rows.map(({ opt, reason, warn, cost }) => [opt.id, opt.name, reason, warn, cost]);

/** What can be done on others' turns. */
function reactionGroup({ reactions }: Groups): HTMLElement {
  const rows = reactions.length ? reactions.map(optRow) : [hint("No reaction you can use.")];
  return group("reaction", "Reaction", hint("Only a reaction can be used until your turn."), ...rows);
}

function attackGroup({ options }: FightNow, { weapons }: Groups): HTMLElement {
  const [first] = weapons;
  const isOne = weapons.length > 1 && weapons.every(({ reason }) => reason && reason === first?.reason);
  const rows = isOne ? [hint(`${weapons.length} weapons - ${first?.reason}`)] : weapons.map(optRow);
  const sneak = options.some(canSneak) ? [sneakSwitch()] : [];
  return group("attack", "Attack", ...sneak, ...(first ? rows : [hint("No weapon on your sheet.")]));
}

function moveGroup({ turn, sheet, creature }: FightNow, { move, moves, undo }: Groups): HTMLElement {
  const feet = heldBy(creature) ? 0 : feetLeft(turn);
  const onMap = rowOf({ name: "Move on the map", detail: `${feet} ft left`, why: move }, walkOnMap);
  onMap.ariaLabel = `Move on the map, ${feet} feet left${move && `. ${move}`}`;
  const back = { name: "Undo move", detail: "back where you stood, with the feet", why: "" };
  const slowed = sheet ? speedNote(sheet) : "";
  return group(
    "move",
    "Move",
    onMap,
    ...(undo ? [rowOf(back, () => void sendUndoMove())] : []),
    ...(slowed ? [hint(`Speed ${sheet?.speed} ft - ${slowed}`)] : []),
    ...moves.map(optRow),
  );
}

let isMoreOpen = false;

/** Opens "More actions" with the next drawing. */
export function openMore(): void {
  isMoreOpen = true;
}

function moreActions({ others, reactions }: Groups): HTMLElement {
  const fold = h("details", { class: "card fold" }, [
    h("summary", null, [el("h3", null, `More actions (${others.length + reactions.length})`)]),
    others.length > 0 && group("action", "Action", ...others.map(optRow)),
    reactions.length > 0 && group("reaction", "Reaction", ...reactions.map(optRow)),
  ]);
  fold.open = isMoreOpen;
  fold.addEventListener("toggle", () => {
    isMoreOpen = fold.open;
  });
  return fold;
}

/** What can be done now. */
export function groupsFor(now: FightNow): HTMLElement[] {
  const groups = groupsOf(now);
  const { weapons, spells, bonus, moves, others, reactions, move, undo } = groups;
  if (!now.mine) return [keep("reactions", shown(reactions), now, () => reactionGroup(groups))];
  return [
    keep("attack", [shown(weapons), sneakUsed()], now, () => attackGroup(now, groups)),
    ...(spells.length
      ? [keep("cast", shown(spells), now, () => group("cast", "Cast a spell", ...spells.map(optRow)))]
      : []),
    ...(bonus.length
      ? [keep("bonus", shown(bonus), now, () => group("bonus", "Bonus action", ...bonus.map(optRow)))]
      : []),
    keep("move", [shown(moves), move, undo, feetLeft(now.turn)], now, () => moveGroup(now, groups)),
    keep("more", [shown(others), shown(reactions)], now, () => moreActions(groups)),
  ];
}
