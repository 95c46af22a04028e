// What a creature can do: the name to press, the figures it throws, and beneath the one in hand whom it is meant for.

import type { Option } from "../../../combat/options";
import { signed } from "../../../combat/options";
import { distFt } from "../../../combat/range";
import { areaOf, damageExpr, needsTarget, optDetail, rangeText, STRUCTURAL } from "../../../combat/rules";
import { covered } from "../../../core/board/areas";
import type { Mini } from "../../../core/board/types";
import { button, el, h } from "../../../core/elements";
import { check } from "../../../core/fields";
import { findById } from "../../../core/read";
import { counted } from "../../../core/words";
import { namedLine } from "../../shared/parts";
import { take } from "../board";
import { type Aim, aimed, areaAt, picked, reachedBy } from "../board/aim";
import { isCoveredSave, modeAgainst } from "../judge/outcome";
import { three } from "../parts";
import { charIdOf, turnOf, usable } from "../people";
import type { Cockpit } from "../types";
import { coverButton, stancePart } from "./stance";

/** The standard actions that creatures take often, in the order of their buttons. */
const OFTEN = ["dash", "disengage", "dodge", "hide", "help", "stand", "escape-grapple"];

/** Targets that are listed to pick from; the board has them all. */
const LISTED = 6;

/** What an option throws. */
function figure(opt: Option): string {
  if (typeof opt.hit === "number") return signed(opt.hit) || "+0";
  if (opt.n) return `${opt.n} attacks`;
  const dice = damageExpr(opt.dmg);
  return dice || (opt.dc ? `DC ${opt.dc}` : "");
}

/** Does it, or says why not. */
function use(w: Cockpit, by: Mini, opt: Option, aim: Aim | null): void {
  const refused = w.desk.use({
    by: by.id,
    opt,
    targets: aim?.picks ?? [],
    area: aim?.area ?? null,
    ticks: aim?.ticks ?? [],
    how: aim?.how ?? {},
    covers: aim?.covers ?? {},
  });
  if (refused) w.say(refused);
  else take(w, null);
}

/** Whether it has to be aimed before it is used. */
const isAimed = (opt: Option) => opt.std !== "attack" && (needsTarget(opt) || areaOf(opt) !== null);

function press(w: Cockpit, by: Mini, opt: Option): void {
  const { hand } = w;
  if (hand?.does === "aim" && hand.opt.id === opt.id && hand.by === by.id) take(w, null);
  else if (isAimed(opt)) take(w, aimed(by, opt, w.desk.scene()));
  else use(w, by, opt, null);
}

/** One option. Out of reach of the turn it says why. */
function deed(w: Cockpit, by: Mini, opt: Option): HTMLElement[] {
  const check = usable(by, opt, w.desk.scene());
  const { hand } = w;
  const aim = hand?.does === "aim" && hand.opt.id === opt.id && hand.by === by.id ? hand : null;
  const made = button("", () => press(w, by, opt), "ck-deed");
  const slot = opt.slot === "action" || opt.slot === "free" ? "" : opt.slot === "bonus" ? "bonus action" : opt.slot;
  made.append(
    el("b", null, opt.name),
    el("span", "num", figure(opt)),
    el(
      "small",
      null,
      check.ok ? [slot, optDetail(opt).replace(/^[+-]\d+ to hit · /, "")].filter(Boolean).join(" · ") : check.reason,
    ),
  );
  made.disabled = !check.ok && !aim;
  made.ariaPressed = `${aim !== null}`;
  return aim ? [made, aimPart(w, by, aim)] : [made];
}

/** What the button says that throws the dice. */
function rollWords({ opt, picks }: Aim, minis: readonly Mini[]): string {
  const names = picks.flatMap((id) => minis.find((mini) => mini.id === id)?.name ?? []);
  const whom = names.length === 1 ? names[0]! : `${names.length} targets`;
  if (opt.kind === "attack")
    return `Roll ${opt.autoHit ? damageExpr(opt.dmg) : `d20${signed(opt.hit ?? 0)}`} on ${whom}`;
  const asked = picks.filter((id) => id.startsWith("pc:")).length;
  const dice = damageExpr(opt.dmg);
  if (opt.kind !== "save") return `${opt.name} on ${whom}`;
  const saves = asked ? `ask for ${counted(asked, "save")}` : "with their saves";
  return dice ? `Roll ${dice}, ${saves}` : `${opt.name}: ${saves}`;
}

/** Damage that a trait of the creature may add: a tick for it, which holds up nothing. */
function ticksPart(w: Cockpit, aim: Aim): HTMLElement[] {
  const { opt, ticks = [] } = aim;
  return (opt.riders ?? []).flatMap(({ when, label, dice, type }, i) => {
    const change = (on: boolean) => take(w, { ...aim, ticks: on ? [...ticks, i] : ticks.filter((one) => one !== i) });
    const words = `${label}: ${[dice, type].filter(Boolean).join(" ")} more`;
    return when === "tick" ? [check(words, ticks.includes(i), change)] : [];
  });
}

/** Whom the option in hand is meant for. */
function aimPart(w: Cockpit, by: Mini, aim: Aim): HTMLElement {
  const { board } = w.desk;
  const { opt, picks, area } = aim;
  const outline = areaAt(aim, board);
  const inside = outline && covered(outline, board.minis).filter(({ id }) => id !== by.id);
  const near = inside ?? reachedBy(by, opt, board).slice(0, LISTED);
  const far = board.minis.filter(({ id }) => picks.includes(id) && !near.some((mini) => mini.id === id));
  const lines = [...near, ...far].map((mini) => {
    const isPicked = picks.includes(mini.id);
    const words =
      mini.conc && mini.concOn ? `concentrates on ${mini.concOn}` : area ? "" : `${distFt(by, mini)} ft away`;
    const label = isPicked ? "Leave out" : area ? "Take in" : "Pick";
    const pick = button(label, () => take(w, picked(aim, mini.id)), "small");
    pick.ariaLabel = `${label} ${mini.name}`;
    return namedLine(mini.name, words, isPicked && isCoveredSave(opt) ? coverOf(w, aim, mini) : null, pick);
  });
  const go = button(
    picks.length ? rollWords(aim, board.minis) : area ? "Nobody is in it" : "Pick a target",
    () => use(w, by, opt, aim),
    "rolls primary block",
  );
  go.disabled = !picks.length && (!area || (inside?.length ?? 0) > 0);
  if (!picks.length && area && !inside?.length) go.textContent = "Use it on nobody";
  const nobody = !lines.length && !area ? [el("p", "hint", `Nobody is in reach (${rangeText(opt.range)}).`)] : [];
  return h("div", { class: "ck-aim" }, [...lines, ...nobody, ...ticksPart(w, aim), ...howPart(w, by, aim), go]);
}

/** What stands between an area's origin and somebody in it: only the DM sees that. */
function coverOf(w: Cockpit, aim: Aim, { id, name }: Mini): HTMLElement {
  const { covers = {} } = aim;
  return coverButton(covers[id] ?? 0, name, (cover) => take(w, { ...aim, covers: { ...covers, [id]: cover } }));
}

/** How an attack is struck: as the board shows it, or as the DM says. */
function howPart(w: Cockpit, by: Mini, aim: Aim): HTMLElement[] {
  const { opt, picks, how = {} } = aim;
  const target = findById(w.desk.board.minis, picks[0] ?? null);
  if (opt.kind !== "attack" || opt.autoHit || !target) return [];
  const ofBoard = modeAgainst(by, target, opt, w.desk.scene()).mode;
  const now = { mode: how.mode ?? ofBoard, cover: how.cover ?? 0 };
  return [stancePart(now, target.name, (change) => take(w, { ...aim, how: { ...how, ...change } }))];
}

const rank = ({ slot }: Option) => (slot === "bonus" ? 0 : 1);

/** Everything that a creature can do now, and what everybody can: `move` is the first button there. */
export function deedsPart(w: Cockpit, by: Mini, options: readonly Option[], move: HTMLElement): HTMLElement[] {
  const scene = w.desk.scene();
  const isTurn = !scene.board.combat || turnOf(by, scene) !== null;
  const own = options.filter((opt) => {
    const { slot, std } = opt;
    if (slot === "passive" || std || STRUCTURAL.includes(usable(by, opt, scene).reason)) return false;
    return isTurn ? slot !== "reaction" || charIdOf(by) === null : slot === "reaction" || slot === "legendary";
  });
  const often = OFTEN.flatMap((std) => {
    // Who can do it as a bonus action, as goblins hide, keeps the action for a blow.
    const ways = options.filter((opt) => opt.std === std).sort((a, b) => rank(a) - rank(b));
    return ways.find((opt) => usable(by, opt, scene).ok) ?? ways.at(-1) ?? [];
  }).flatMap((opt) => {
    const check = usable(by, opt, scene);
    if (!isTurn || STRUCTURAL.includes(check.reason)) return [];
    const made = button(opt.slot === "bonus" ? `${opt.name} (bonus)` : opt.name, () => press(w, by, opt), "small");
    made.disabled = !check.ok;
    if (!check.ok) made.title = check.reason;
    return [made];
  });
  const { hand } = w;
  const inHand = hand?.does === "aim" && hand.by === by.id && hand.opt.std ? [aimPart(w, by, hand)] : [];
  return [
    ...(own.length
      ? [
          h(
            "div",
            { class: "ck-deeds" },
            own.flatMap((opt) => deed(w, by, opt)),
          ),
        ]
      : []),
    three(move, ...often),
    ...inHand,
  ];
}
