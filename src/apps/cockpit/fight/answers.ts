import { downOf } from "../../../combat/down";
import type { MessageOf } from "../../../core/bus/types";
import { die } from "../../../core/chance";
import { button, el, h } from "../../../core/elements";
import { numberField } from "../../../core/fields";
import { findById } from "../../../core/read";
import { namedLine } from "../../shared/parts";
import { REACT_MS } from "../ask";
import { verdict } from "../judge/suffer";
import { three, two, who } from "../parts";
import { backWords, canLeaveOut, passOver, rollFor } from "../prompts";
import { nameAt, phoneOf, roster } from "../roster";
import type { Act, Cockpit, Prompt } from "../types";
import { rollFor as rollInitiative } from "./begin";

let typing: string | null = null; // prompt whose roll the DM types

const nameOf = (w: Cockpit, charId: string) =>
  findById(w.desk.board.minis, `pc:${charId}`)?.name ??
  w.desk.scene().heroes.get(charId)?.ch.name ??
  nameAt(charId) ??
  "A player";

/** What a player has still to do, in words. */
function wordsOf(p: Prompt): string {
  const { msg, at, took } = p;
  if (msg.t === "roll:ask") return `${askWords(msg)}: has the request`;
  if (msg.t === "react:ask") return `may react, ${Math.max(0, Math.ceil((at + REACT_MS - Date.now()) / 1000))} s left`;
  if (msg.t === "rest:call") return `has not taken the ${msg.kind} rest yet`;
  if (msg.undoes) return `gets ${backWords(p)} as soon as the phone hears of it`;
  const { kind, n, type, src, cond } = msg;
  const what =
    kind === "heal"
      ? `${n} hit points back`
      : kind === "temp"
        ? `${n} temporary hit points`
        : `${n} ${type ?? "damage"}`;
  const stands = took === 0 ? "has put off" : "has yet to take";
  return [stands, n > 0 ? what : (cond ?? kind), src && `from ${src}`].filter(Boolean).join(" ");
}

/** What a roll is for. */
export function askWords({ kind, ability, label }: MessageOf<"roll:ask">): string {
  if (kind === "initiative") return "Initiative";
  if (kind === "death") return "Death save";
  if (kind === "concentration") return "Concentration";
  const what = ability
    ? ability.length === 3
      ? ability.toUpperCase()
      : ability.replace(/([A-Z])/g, " $1").toLowerCase()
    : "";
  return [what, kind, label && `(${label})`].filter(Boolean).join(" ");
}

/** What the DM can do about a player who takes long. */
function controls(w: Cockpit, p: Prompt, charId: string): HTMLElement[] {
  const { desk } = w;
  const { msg } = p;
  const end = (label: string) => button(label, () => w.say(desk.withdraw(p.id)), "small");
  if (msg.t === "react:ask") return [end("Go on")];
  if (msg.t === "rest:call")
    return [button("Pass over", () => w.say(desk.commit(passOver(p, charId, Date.now()))), "small")];
  if (msg.t !== "roll:ask") return [end("Never mind")];
  if (msg.kind === "death") return [end("Never mind")];
  if (msg.kind === "initiative") {
    const rollIt = () => w.say(desk.commit(rollInitiative(p, desk.scene(), die, Date.now())));
    return [button("Roll it here", rollIt, "small rolls")];
  }
  const type = () => {
    typing = p.id;
    w.paint();
  };
  const canRoll = rollFor(p, desk.scene()) !== null;
  return [
    button("Type it", type, "small"),
    ...(canRoll ? [button("Roll it here", () => w.say(desk.answerFor(p.id, null)), "small rolls")] : []),
    ...(canLeaveOut(p) ? [end("Leave out")] : p.act ? [] : [end("Never mind")]),
  ];
}

function typed(w: Cockpit, p: Prompt): HTMLElement {
  const field = numberField("The total", null, null, { max: 99 });
  const enter = () => {
    if (field.value === "") return;
    typing = null;
    w.say(w.desk.answerFor(p.id, Number(field.value)));
    w.paint();
  };
  field.addEventListener("keydown", ({ key }) => key === "Enter" && enter());
  return two(field, button("That is the total", enter, "primary small"));
}

function waiting(w: Cockpit, p: Prompt): HTMLElement[] {
  return p.waits.flatMap((charId) => {
    const all = controls(w, p, charId);
    const name = nameOf(w, charId);
    for (const one of all) one.ariaLabel = `${one.textContent}: ${name}`;
    if (typing === p.id) return [namedLine(name, wordsOf(p)), typed(w, p)];
    return all.length === 1
      ? [namedLine(name, wordsOf(p), all[0]!)]
      : [namedLine(name, wordsOf(p), el("span", "lab", "waits")), (all.length > 2 ? three : two)(...all)];
  });
}

/** An act that players have in hand: what it is, and how it went for whoever is done. */
function actPart(w: Cockpit, act: Act): HTMLElement[] {
  const scene = w.desk.scene();
  const { opt, dmg, targets } = act;
  const save =
    opt.kind === "save" && opt.ability
      ? `${opt.ability.toUpperCase()} saves, DC ${opt.dc ?? "?"}${opt.halfOnSave ? ", half on a save" : ""}`
      : "";
  const rolled =
    dmg && h("div", { class: "ck-sum" }, [h("p", null, [el("span", null, "Rolled"), el("b", "fig", dmg.total)])]);
  const done = targets.flatMap((target) => {
    const mini = findById(scene.board.minis, target.id);
    const { hit } = verdict(act, target, scene);
    // A hit is one before its save is rolled, or its reaction taken.
    if (!mini || !(target.done || (opt.kind === "attack" && hit !== null))) return [];
    const words = opt.kind === "save" ? (hit ? "failed" : "saved") : hit ? "hit" : "missed";
    return [namedLine(mini.name, target.d20 ? `${words} with ${target.d20.total}` : words)];
  });
  const by = findById(scene.board.minis, act.by)?.name;
  return [who(opt.name, [by, save].filter(Boolean).join(" · ")), ...(rolled ? [rolled] : []), ...done];
}

/** Hits and heals that players have put off, which their hit points do not show yet. */
function putOff(w: Cockpit): HTMLElement[] {
  const { heroes } = w.desk.scene();
  return w.desk.ledger.prompts.flatMap((p) => {
    if (p.over || p.took !== 0 || p.msg.t !== "hit:note") return [];
    const { charId } = p.msg;
    return downOf(heroes.get(charId)?.ch)?.dead ? [] : [namedLine(nameOf(w, charId), wordsOf(p))];
  });
}

/** The reactions that players may take now, whose seconds run. */
export const offered = ({ ledger }: Cockpit["desk"]): Prompt[] =>
  ledger.prompts.filter(({ msg, over }) => !over && msg.t === "react:ask");

/** What players have still to answer: `first` holds up an act or is about to pass, `later` holds up nobody. */
export function answersPart(w: Cockpit): { first: HTMLElement[]; later: HTMLElement[] } {
  const open = w.desk.ledger.prompts.filter((p) => !p.over && p.waits.length > 0);
  const acts = w.desk.pending().flatMap(({ act, needs }) => {
    const isHeld = act.state !== "offered" && needs.some(({ from }) => from === "player");
    return isHeld ? [{ act, own: open.filter((p) => p.act?.id === act.id) }] : [];
  });
  const held = new Set(acts.flatMap(({ own }) => own));
  const brief = offered(w.desk).filter((p) => !held.has(p));
  const rest = open.filter((p) => !held.has(p) && !brief.includes(p));
  const later = [...rest.flatMap((p) => waiting(w, p)), ...putOff(w)];
  return {
    first: [
      ...brief.flatMap((p) => waiting(w, p)),
      ...acts.flatMap(({ act, own }) => [...actPart(w, act), ...own.flatMap((p) => waiting(w, p))]),
    ],
    later: later.length ? [el("h3", null, "Still open on the players' phones"), ...later] : [],
  };
}

/** Nobody waits for the reaction of a character that nobody plays. */
export function passAbsent({ desk }: Cockpit): void {
  if (!roster.at || !desk.leads()) return;
  for (const { id, msg, over } of desk.ledger.prompts) {
    if (!over && msg.t === "react:ask" && !phoneOf(msg.charId)) desk.withdraw(id);
  }
}

/** What became of the rolls that the DM asked for, the newest first. */
export function rolledLately(w: Cockpit): { at: number; name: string; words: string }[] {
  return w.desk.ledger.prompts.flatMap((p) => {
    const { msg, total, over, dc, took } = p;
    if (!over) return [];
    if (msg.t === "hit:note" && msg.undoes) {
      return [{ at: over.at, name: nameOf(w, msg.charId), words: `has ${backWords(p)}: the hit was undone` }];
    }
    if (msg.t === "hit:note" && took) {
      const what = msg.kind === "heal" ? " hit points back" : msg.kind === "temp" ? " temporary hit points" : "";
      return [{ at: over.at, name: nameOf(w, msg.charId), words: `took ${took}${what} on the phone` }];
    }
    if (msg.t !== "roll:ask" || total === undefined) return [];
    const ok = dc === undefined ? "" : total >= dc ? ", made it" : `, missed DC ${dc}`;
    return [{ at: over.at, name: nameOf(w, msg.charId), words: `${askWords(msg)}: ${total}${ok}` }];
  });
}
