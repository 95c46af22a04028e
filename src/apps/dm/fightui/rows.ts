// The rows of the order of battle. One is made anew only when something in it has changed.
import { crText } from "../../../catalogue/data";
import { button, el, h, iconButton } from "../../../core/elements";
import { longPress } from "../../../core/hold";
import { keepDrawn } from "../../../core/repaint";
import { shell, wide } from "../../shared/shell";
import { byId, current, move } from "../fight";
import { amount, askInit, openMonster, rowMenu } from "../fightactions";
import { commit, desk } from "../fightdesk";
import { S } from "../store";
import type { Combatant, FightRecord } from "../types";

/** How a row stands on the screen just now. */
interface Place {
  isActing: boolean;
  isSeen: boolean; // in the second column
  isFirst: boolean;
  isLast: boolean;
  picked: boolean | null; // null while nobody is being picked
  isMoving: boolean;
}

let kept = new Map<string, ReturnType<typeof keepDrawn<HTMLElement>>>();

/** The rows, one a creature, in the order of the fight. */
export function rowsOf(f: FightRecord): HTMLElement[] {
  const acting = current(f);
  const seen = wide() ? desk.focusId : null;
  const before = kept;
  kept = new Map();
  return f.combatants.map((c, at) => {
    const place: Place = {
      isActing: c === acting,
      isSeen: c.id === seen,
      isFirst: at === 0,
      isLast: at === f.combatants.length - 1,
      picked: desk.sel?.includes(c.id) ?? null,
      isMoving: desk.orderMode,
    };
    const keep = before.get(c.id) ?? keepDrawn<HTMLElement>();
    kept.set(c.id, keep);
    const chips = chipsOf(c);
    // Creatures are changed in place: only their values tell whether a row still holds.
    const { kind, name, init, hp, temp, dead } = c;
    const values = [kind, name, init, hp.cur, hp.max, temp, dead, ...Object.values(place), ...chips.flat()];
    return keep(values, () => rowOf(c, chips, place));
  });
}

// ---------------------------------------------------------------- a row

/** A word under the name, with the class that marks it. */
type Chip = readonly [words: string, cls: string | null];

function chipsOf({ kind, ac, cr, conc, conds, exh, hp, dead, stable, saves, notes }: Combatant): Chip[] {
  const isHero = kind === "hero";
  const chips: Chip[] = [[`AC ${ac}`, "b"]];
  if (!isHero && cr !== null) chips.push([`CR ${crText(cr)}`, null]);
  if (conc) chips.push(["Concentrating", "conc"]);
  for (const { name, rounds } of conds) chips.push([rounds ? `${name} ${rounds}` : name, "held"]);
  if (exh) chips.push([`Exhaustion ${exh}`, "held"]);
  if (isHero && !hp.cur && !dead) chips.push([stable ? "Stable" : `Saves ${saves.s} · Fails ${saves.f}`, null]);
  if (dead) chips.push([isHero ? "Dead" : "Defeated", null]);
  if (notes) chips.push([notes.slice(0, 40), null]);
  return chips;
}

function rowOf(c: Combatant, chips: readonly Chip[], place: Place): HTMLElement {
  const { id, kind, name, init, hp, temp, dead } = c;
  const { isActing, isSeen, isFirst, isLast, picked, isMoving } = place;
  const marks = [
    "dm-row",
    isActing && "jw-here",
    dead && "dead",
    kind === "hero" && !hp.cur && !dead && "down",
    isSeen && "seen",
    picked !== null && "picking",
    isMoving && "moving",
  ];

  const initiative = button(init === null ? "-" : `${init}`, () => withCreature(id, askInit), "dm-init");
  initiative.ariaLabel = `Initiative for ${name}: ${init ?? "not set"}. Change it.`;

  const named = button("", () => choose(id), "dm-name");
  const turn = isActing ? ", their turn" : "";
  const opens = kind === "monster" ? "Open the stat block." : "Open actions.";
  named.ariaLabel = `${name}${turn}, ${hp.cur} of ${hp.max} hit points${dead ? ", defeated" : ""}. ${opens}`;
  named.setAttribute("aria-description", chips.map(([words]) => words).join(", "));
  named.append(
    el("b", null, name),
    h(
      "span",
      { class: "dm-chips" },
      chips.map(([words, cls]) => (cls === "b" ? el("b", null, words) : el("span", cls, words))),
    ),
  );
  longPress(named, () => rowMenu(id));

  const hurt = () => (desk.sel ? pick(id) : amount("damage", [id]));
  const life = button("", hurt, `dm-hp life${hp.cur * 2 <= hp.max ? " low" : ""}`);
  life.ariaLabel = `Hit points of ${name}: ${hp.cur} of ${hp.max}. Deal damage.`;
  life.append(el("b", null, hp.cur), ` / ${hp.max}`, ...(temp ? [" ", el("i", null, `+${temp}`)] : []));
  life.style.setProperty("--hp", (hp.cur / hp.max).toFixed(2));

  const controls = isMoving
    ? [mover(c, -1, "up", isFirst), mover(c, 1, "down", isLast)]
    : picked === null
      ? [iconButton("dots", `Actions for ${name}`, () => rowMenu(id))]
      : [];
  return h("li", { class: marks.filter(Boolean).join(" "), "aria-current": isActing && "step" }, [
    picked === null ? null : picker(c, picked),
    initiative,
    named,
    life,
    ...controls,
  ]);
}

function mover({ id, name }: Combatant, by: -1 | 1, way: "up" | "down", isEnd: boolean): HTMLElement {
  const go = () => {
    if (S.fight && move(S.fight, id, by)) commit();
  };
  const made = button(way === "up" ? "Up" : "Down", go);
  made.ariaLabel = `Move ${name} ${way}`;
  made.disabled = isEnd;
  return made;
}

function picker({ id, name }: Combatant, picked: boolean): HTMLElement {
  const box = h("input", { type: "checkbox", "aria-label": `Select ${name}`, onchange: () => pick(id) });
  box.checked = picked;
  return box;
}

// ---------------------------------------------------------------- taps

function withCreature(id: string, act: (c: Combatant) => void): void {
  const c = S.fight && byId(S.fight, id);
  if (c) act(c);
}

function pick(id: string): void {
  const picked = desk.sel ?? [];
  desk.sel = picked.includes(id) ? picked.filter((one) => one !== id) : [...picked, id];
  shell()?.rerender("fight");
}

function choose(id: string): void {
  if (desk.sel) pick(id);
  else if (wide()) {
    desk.focusId = id;
    shell()?.rerender("fight");
  } else withCreature(id, (c) => (c.kind === "monster" ? void openMonster(c) : rowMenu(id)));
}
