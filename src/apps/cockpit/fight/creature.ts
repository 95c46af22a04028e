// One creature's page: whose turn it is, or whoever is selected.

import { downOf } from "../../../combat/down";
import { heldBy } from "../../../combat/held";
import type { Option } from "../../../combat/options";
import { feetLeft } from "../../../combat/rules";
import { isCharacterRow } from "../../../combat/seat";
import type { CombatRow, Mini, Turn } from "../../../core/board/types";
import { die } from "../../../core/chance";
import { button, el, h } from "../../../core/elements";
import { take } from "../board";
import { who } from "../parts";
import { armourOf, beastAt, charIdOf, creatureAt, freshTurn, heroAt, optionsAt, turnOf } from "../people";
import { phoneOf } from "../roster";
import { joinFight } from "../turns";
import type { Cockpit, Prompt } from "../types";
import { blockOf } from "./block";
import { conditionsPart, lifePart, marksPart, tokenPart } from "./body";
import { deedsPart } from "./deeds";

let read: string | null = null; // stat block that is open, by its creature's name

/** What is left of a turn, as squares: a filled one is still there. */
function marks(name: string, left: number, all: number): HTMLElement | null {
  if (!all) return null;
  const squares = Array.from({ length: Math.max(all, left) }, (_, at) => el("i", at < left ? "left" : null));
  const made = h("span", null, [`${name} `, h("span", { class: "jw-marks" }, squares)]);
  made.title = `${left} of ${all} left`;
  return made;
}

function leftOf(mini: Mini, turn: Turn | null, fresh: Turn, options: readonly Option[]): HTMLElement {
  const hasBonus = options.some(({ slot }) => slot === "bonus");
  const parts = [
    turn && marks("Action", turn.action, fresh.action),
    turn && turn.attacks > 0 ? marks("Attacks", turn.attacks, turn.attacks) : null,
    turn && hasBonus ? marks("Bonus", turn.bonus, fresh.bonus) : null,
    marks("Reaction", mini.react ? 0 : 1, 1),
    marks("Legendary", fresh.laMax - (mini.uses?.la ?? 0), fresh.laMax),
  ];
  return h("p", { class: "ck-left" }, parts);
}

/** What gives whoever came during the fight, such as a summoned creature, its turns; null where nothing is missing. */
function joinButton(w: Cockpit, mini: Mini): HTMLElement | null {
  const { board, ledger, scene } = w.desk;
  const charId = charIdOf(mini) ?? "";
  const isIn = (row: CombatRow) => row.miniId === mini.id || isCharacterRow(row, { id: charId, name: "" });
  const isAsked = ({ over, msg }: Prompt) =>
    !over && msg.t === "roll:ask" && msg.kind === "initiative" && msg.charId === charId;
  const isOut = mini.defeated === true || downOf(heroAt(mini, scene())?.ch)?.dead === true;
  if (!board.combat || isOut || board.combat.order.some(isIn) || ledger.prompts.some(isAsked)) return null;
  const join = () => {
    const joins = joinFight(mini.id, scene(), die, Date.now());
    w.say(w.desk.commit({ ...joins, ...(!charId && { text: `${mini.name} joins the fight.` }) }));
  };
  return button(charId ? "Ask for initiative" : "Give it a turn", join, "block");
}

/** The page of a creature or a character. What is seldom changed by hand stands open for whoever is selected. */
export function creaturePart(w: Cockpit, mini: Mini): HTMLElement[] {
  const scene = w.desk.scene();
  const { combat } = scene.board;
  const [hero, beast] = [heroAt(mini, scene), beastAt(mini, scene)];
  const turn = turnOf(mini, scene);
  const fresh = freshTurn(mini, scene);
  const figures: (Node | string)[] = [];
  const say = (...content: (Node | string)[]) => void figures.push(...(figures.length ? [" · "] : []), ...content);
  const num = (n: string | number) => el("b", "num", n);
  if (mini.hp !== undefined) say(num(`${mini.hp} / ${mini.maxHp ?? "?"}`), mini.temp ? ` +${mini.temp} HP` : " HP");
  const armour = armourOf(mini, scene);
  if (armour !== null) say("AC ", num(armour));
  const isHeld = heldBy(creatureAt(mini, scene)) !== "";
  say(num(isHeld ? 0 : turn ? feetLeft(turn) : fresh.move.speed), " ft");

  const { row } = beast ?? {};
  const open = () => {
    read = read === mini.monster ? null : (mini.monster ?? null);
    w.paint();
  };
  const isRead = row !== undefined && read === mini.monster;
  const book = row && button(isRead ? "Back" : "Stat block", open, "small");
  const head = who(mini.name, figures, ...(book ? [book] : []));
  if (isRead) return [head, blockOf(row)];

  const walks = w.hand?.does === "walk" && w.hand.by === mini.id;
  const move = button("Move", () => take(w, walks ? null : { does: "walk", by: mini.id, to: null }), "small");
  move.ariaPressed = `${walks}`;
  const join = joinButton(w, mini);
  const charId = charIdOf(mini);
  const options = optionsAt(mini, scene);
  const isDown = mini.defeated === true && !charId;
  const deeds = isDown ? [el("p", "hint", "It is out of the fight.")] : deedsPart(w, mini, options, move);
  const unread = !hero && !beast && (mini.monster || charId) ? [el("p", "hint", "What it can do is being read.")] : [];
  const body = [...lifePart(w, mini), ...conditionsPart(w, mini), ...tokenPart(w, mini)];
  return [
    head,
    ...(combat && !isDown ? [leftOf(mini, turn, fresh, options)] : []),
    ...marksPart(w, mini),
    ...(join ? [join] : []),
    ...unread,
    ...(charId ? [playedPart(charId, mini.name, deeds)] : deeds),
    ...(w.selected === mini.id ? body : [opens("Hit points, conditions, token", body)]),
  ];
}

const opens = (name: string, content: HTMLElement[], isOpen = false): HTMLElement =>
  h("details", { open: isOpen }, [el("summary", null, name), ...content]);

/** What a character does comes from its phone. The DM may do it for a player who is not there. */
function playedPart(charId: string, name: string, deeds: HTMLElement[]): HTMLElement {
  const phone = phoneOf(charId);
  const hurt = "Damage is taken on a phone: open the players' address in another tab and claim the character there.";
  if (!phone) return opens(`Nobody plays ${name}: play it here`, [...deeds, el("p", "hint", hurt)], true);
  const player = phone.name || "A player";
  if (!phone.online) return opens(`The phone of ${player} is away: play ${name} here`, deeds, true);
  return opens(`${player} plays ${name}. Play it here`, deeds);
}
