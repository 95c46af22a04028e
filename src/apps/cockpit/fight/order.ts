// The order of the fight across the top: whose turn it is, how everybody stands, and who wants something of the DM.

import { downOf } from "../../../combat/down";
import { hostile } from "../../../combat/move";
import { turnKey } from "../../../combat/sneak";
import type { CombatRow, Mini } from "../../../core/board/types";
import { die } from "../../../core/chance";
import { button, el, h, iconButton } from "../../../core/elements";
import { findById } from "../../../core/read";
import { type Drawn, painted } from "../../../core/repaint";
import { counted } from "../../../core/words";
import { draftOf } from "../draft";
import { shortNames } from "../names";
import { charIdOf, heroAt } from "../people";
import { dmPrefs } from "../prefs";
import { isAway } from "../roster";
import { callInitiative, nextTurn, previousTurn } from "../turns";
import { isOut } from "../turns/change";
import type { Cockpit } from "../types";
import { begin, callOff, calls, isDecided, isStanding, stopFight } from "./begin";

/** Mounts the order, and the buttons that move it on. Answers what draws both anew. */
export function mountOrder(host: HTMLElement, buttons: HTMLElement, w: Cockpit): () => void {
  const repaints = [painted(host, () => (w.desk.board.combat ? order(w) : before(w))), painted(buttons, () => turn(w))];
  let shown = -1; // whose turn was brought into sight
  let turnSeen = turnKey(w.desk.board.combat);
  return () => {
    startWhenRolled(w);
    const now = turnKey(w.desk.board.combat);
    // Who is in turn now counts, not whom the DM looked at before. An area or a light in hand stays there.
    if (now !== turnSeen && findById(w.desk.board.minis, w.selected)) w.selected = null;
    turnSeen = now;
    for (const repaint of repaints) repaint();
    const at = w.desk.board.combat?.turnIdx ?? -1;
    if (at === shown) return;
    shown = at;
    queueMicrotask(() => host.querySelector(".now")?.scrollIntoView({ block: "nearest", inline: "nearest" }));
  };
}

// ---------------------------------------------------------------- in a fight

function order(w: Cockpit): Drawn {
  const { combat } = w.desk.board;
  const rows = (combat?.order ?? []).map((row, at) => h("li", null, [one(w, row, at === combat?.turnIdx)]));
  return [
    h("p", { class: "ck-round" }, [el("span", "lab", "Round"), el("b", "fig", combat?.round)]),
    h("ol", null, rows),
  ];
}

/** What comes from a player's phone, in a word; `asks`: the DM has to answer. */
function wordOf(w: Cockpit, charId: string): { word: string; asks: boolean } | null {
  const asks = w.desk
    .pending()
    .some(({ act, needs }) => act.charId === charId && needs.some(({ from }) => from === "dm"));
  if (asks) return { word: "asks you", asks };
  const open = w.desk.ledger.prompts.filter((p) => !p.over && p.waits.includes(charId));
  const [first] = open.map(({ msg }) => WAITS.get(msg.t));
  return first ? { word: first, asks } : null;
}

const WAITS = new Map<string, string>([
  ["roll:ask", "rolls"],
  ["react:ask", "may react"],
  ["hit:note", "takes it"],
  ["rest:call", "rests"],
]);

/** A creature's hit points, or what is left to say without any. */
function life(w: Cockpit, mini: Mini | undefined): HTMLElement {
  const { hp, maxHp } = mini ?? {};
  const down = downOf(heroAt(mini, w.desk.scene())?.ch);
  if (down) return el("span", "low", down.dead ? "dead" : down.stable ? "stable" : "dying");
  if (!mini || hp === undefined) return el("span", null, "—");
  const made = el("span", hp > 0 && hp < (maxHp ?? 0) / 2 ? "low" : null, hp);
  const isGone = isAway(charIdOf(mini) ?? "");
  if (maxHp || isGone) made.append(el("i", null, isGone ? " away" : ` / ${maxHp}`));
  return made;
}

/** Characters go by their first names. */
function shortName(w: Cockpit, name: string, charId: string | null | undefined): string {
  const party = w.desk.board.minis.filter((mini) => charIdOf(mini) !== null).map((mini) => mini.name);
  return (charId && shortNames(party)[party.indexOf(name)]) || name;
}

/** A name that may be cut short, but never its number. */
function nameOf(w: Cockpit, name: string, charId: string | undefined): HTMLElement {
  const short = shortName(w, name, charId);
  const [, words = short, number = ""] = /^(.*\D)( \d+)$/.exec(short) ?? [];
  return h("b", null, [el("span", null, words), number]);
}

function one(w: Cockpit, row: CombatRow, isNow: boolean): HTMLElement {
  const scene = w.desk.scene();
  const mini = findById(scene.board.minis, row.miniId);
  const charId = charIdOf(mini) ?? row.charId;
  const said = charId ? wordOf(w, charId) : null;
  const made = button("", () => {
    w.selected = w.selected === row.miniId ? null : row.miniId;
    w.panel = "fight";
    w.paint();
  });
  made.className = ["ck-one life", isNow && "now", isOut(row, draftOf(scene)) && "out"].filter(Boolean).join(" ");
  if (isNow) made.ariaCurrent = "step";
  made.ariaPressed = `${w.selected !== null && w.selected === row.miniId}`;
  made.style.setProperty("--hp", `${mini?.maxHp ? (mini.hp ?? 0) / mini.maxHp : 0}`);
  made.append(
    nameOf(w, mini?.name ?? row.name, charId),
    said ? el("span", said.asks ? "says asks" : "says", said.word) : life(w, mini),
  );
  return made;
}

// ---------------------------------------------------------------- before it

function before(w: Cockpit): Drawn {
  const minis = w.desk.board.minis.filter(isStanding);
  const asked = calls(w.desk.ledger.prompts);
  const heroes = minis.filter((mini) => charIdOf(mini) !== null).length;
  const rolled = asked.filter(({ total }) => total !== undefined).length;
  const words = asked.length
    ? `${rolled} of ${counted(asked.length, "player")} rolled`
    : `${counted(heroes, "hero", "heroes")}, ${counted(minis.length - heroes, "creature")} on the board`;
  return [
    h("div", { class: "ck-before" }, [
      el("h1", null, asked.length ? "Initiative" : "Before the fight"),
      el("p", null, words),
    ]),
  ];
}

/** Once everybody has rolled, nobody waits for a tap. */
function startWhenRolled(w: Cockpit): void {
  const { desk } = w;
  const asked = calls(desk.ledger.prompts);
  if (desk.board.combat || !asked.length || !desk.leads() || asked.some(({ waits }) => waits.length)) return;
  desk.commit(begin(desk.ledger.prompts, desk.scene(), die, Date.now(), dmPrefs().hidesTurn));
}

// ---------------------------------------------------------------- the buttons

function turn(w: Cockpit): Drawn {
  const { desk } = w;
  const scene = desk.scene();
  const { combat, minis } = scene.board;
  const say = (text: string) => w.say(text);
  const wide = (label: string, onTap: () => void, cls: string) => {
    const made = button("", onTap, cls);
    made.append(el("span", null, label));
    return made;
  };
  if (combat) {
    const draft = draftOf(scene);
    const later = [...combat.order.slice(combat.turnIdx + 1), ...combat.order.slice(0, combat.turnIdx)];
    const next = later.find((row) => !isOut(row, draft));
    const mini = findById(minis, next?.miniId ?? null);
    const name = next && shortName(w, mini?.name ?? next.name, charIdOf(mini) ?? next.charId);
    const go = () => {
      w.selected = null;
      w.hand = null;
      say(desk.commit(nextTurn(desk.scene(), die, Date.now())));
      w.paint();
    };
    return [
      iconButton("prev", "Back to the turn before", () => say(desk.commit(previousTurn(desk.scene())))),
      ...(isDecided(scene)
        ? [wide("End turn", go, "next"), wide("End the fight", () => stopFight(w), "primary")]
        : [wide(name ? `End turn · next ${name}` : "End turn", go, "next")]),
    ];
  }
  const asked = calls(desk.ledger.prompts);
  const start = () => {
    const deed = begin(desk.ledger.prompts, desk.scene(), die, Date.now(), dmPrefs().hidesTurn);
    say(deed.board ? desk.commit(deed) : "Nobody has rolled yet, and no creature is there to fight");
  };
  const isMissing = asked.some(({ waits }) => waits.length > 0);
  if (asked.length) {
    const cancel = () => {
      say(desk.commit(callOff(desk.ledger.prompts, desk.scene(), Date.now())) || "Nobody has to roll any more");
      w.paint();
    };
    return [wide("Cancel", cancel, ""), wide(isMissing ? "Begin anyway" : "Begin", start, "primary")];
  }
  const standing = minis.filter(isStanding);
  const hasFoes = standing.some((mini) => standing.some((other) => hostile(mini, other)));
  const call = () => {
    w.tool = "tokens";
    w.panel = "fight";
    w.hand = null;
    w.selected = null;
    const heroes = callInitiative(desk.scene(), Date.now());
    if (heroes.prompts?.length) say(desk.commit(heroes));
    else start();
    w.paint();
  };
  const made = wide("Start the fight", call, hasFoes ? "primary" : "");
  made.disabled = !hasFoes && standing.length < 2; // friends may fight each other
  return [made];
}
