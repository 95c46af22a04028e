// A monster's stat block with its dice as buttons, by the readers of reading/creature and the pieces of reading/blocks.
import { crText, findDice, fmtMod } from "../../catalogue/data";
import type { MonsterRow } from "../../catalogue/rows";
import { rechargeOf } from "../../combat/creature";
import { button, type Child, el, h } from "../../core/elements";
import { isNumber } from "../../core/read";
import { fact, facts, section, subLine } from "../../reading/blocks";
import { actionsOf, type CreatureAction, scoreTiles, spellLinesOf, type Trait, traitsOf } from "../../reading/creature";
import { textOf } from "../../reading/fields";
import { openSheet, toast } from "../shared/shell";
import { monster, monsters } from "./data";
import { type DmRollKind, diceButton, rollAndShow } from "./dice";
import { xpOf } from "./encmath";
import type { Combatant } from "./types";

/** The creature in the fight whose counters and recharges a stat block shows, and what changes them. */
export interface Fighter {
  c: Combatant;
  onLegend: (which: "action" | "resist", delta: number) => void; // spend, or give back when negative
  onRecharge: (name: string, ready: boolean) => void; // mark ready or spent
}

/** Makes a button that rolls for a creature; `what` names the roll on its card. */
type Thrower = (expr: string, what: string, kind: DmRollKind, face: readonly (Node | string)[]) => HTMLButtonElement;

/** Draws a stat block. Without a fighter it is for reading and rolling only. */
export function statblock(m: MonsterRow, fighter?: Fighter): HTMLElement {
  const throws: Thrower = (expr, what, kind, face) => diceButton(expr, `${m.name} ${what}`, kind, face);
  const known = el("div", "dm-known");
  const does = el("div", "dm-does");
  describe(known, m, throws);
  if (fighter) known.append(...counters(fighter));
  traits(known, m, throws);
  actions(does, m, throws, fighter);
  spellcasting(does, m, throws);
  legendaryActions(does, m, throws, fighter);
  return h("article", { class: "record dm-block", "aria-label": `${m.name} stat block` }, [known, does]);
}

/** Opens a monster's stat block for reading. For a name that the bestiary lacks it says so. */
export async function openStatblock(m: MonsterRow | string): Promise<void> {
  if (typeof m === "string") await monsters();
  const row = typeof m === "string" ? monster(m) : m;
  if (row) openSheet(row.name, (body) => body.append(statblock(row)), { wide: true });
  else toast(NOT_THERE, { kind: "warn" });
}

/** Said where a creature's stat block should stand. */
export const NOT_THERE = "That creature is not in the bestiary on this device.";

// ---------------------------------------------------------------- what it is

function describe(host: HTMLElement, m: MonsterRow, throws: Thrower): void {
  const { size, type, alignment, ac_text, ac, hp_text, hp, hp_formula, speed, saves, cr } = m;
  // A longer one is a list of several that was flattened.
  const leaning = textOf(alignment).split(" ").length > 3 ? "" : textOf(alignment);
  subLine(host, [textOf(size), textOf(type), leaning].filter(Boolean).join(" · "));

  const life = fact("Hit Points", textOf(hp_text) || textOf(hp) || "-");
  const formula = textOf(hp_formula).replace(/\s+/g, "");
  if (formula) {
    const roll = throws(formula, "hit points", "dice", ["Roll"]);
    roll.classList.add("inline");
    life[1]?.append(" ", roll);
  }
  facts(host, fact("Armor Class", textOf(ac_text) || textOf(ac)), life, fact("Speed", speed));

  const check = (ability: string, modifier: number) => {
    rollAndShow(`1d20${fmtMod(modifier)}`, `${m.name} ${ability.toUpperCase()} check`, "check");
  };
  host.append(scoreTiles(m, "score", check));
  if (saves) {
    const rolls = [...saves.matchAll(/([a-z]{3})\s*([+-]\d+)/gi)].map(([, ability = "", bonus = ""]) =>
      throws(`1d20${bonus}`, `${ability.toUpperCase()} save`, "save", [
        `${ability.toUpperCase()} `,
        el("b", null, bonus),
      ]),
    );
    section(host, "Saving Throws").append(h("div", { class: "dm-dice dm-saves" }, rolls));
  }
  const worth = isNumber(cr) ? ` (${xpOf(cr).toLocaleString("en-US")} XP)` : "";
  facts(
    host,
    fact("Skills", m.skills),
    fact("Damage", m.wri),
    fact("Senses", m.senses),
    fact("Languages", m.languages),
    fact("Challenge", crText(cr) + worth),
  );
}

// ---------------------------------------------------------------- what a boss has left

function counters({ c, onLegend }: Fighter): HTMLElement[] {
  const { legend } = c;
  if (!legend) return [];
  const count = (label: string, left: number, total: number, which: "action" | "resist") => {
    if (!total) return null;
    const marks = Array.from({ length: total }, (_, at) => el("i", at < left ? "left" : null));
    const use = button("Use one", () => onLegend(which, 1), "small");
    const back = button("Give back", () => onLegend(which, -1), "quiet small");
    use.disabled = !left;
    back.disabled = left === total;
    return h("div", null, [
      h("span", null, [
        label,
        h("span", { class: "jw-marks", role: "img", "aria-label": `${left} of ${total} left` }, [
          ...marks,
          el("b", null, `${left} / ${total}`),
        ]),
      ]),
      back,
      use,
    ]);
  };
  const { actions, used, resist, usedR } = legend;
  return [
    h("div", { class: "dm-count", role: "group", "aria-label": "Legendary counters" }, [
      count("Legendary actions", actions - used, actions, "action"),
      count("Legendary resistance", resist - usedR, resist, "resist"),
    ]),
  ];
}

// ---------------------------------------------------------------- what it can do

/** A trait or an action, with what it throws and what can be done about it. */
function deed({ name, text }: Trait, ...controls: readonly Child[]): HTMLElement {
  const some = controls.filter(Boolean);
  return h("div", { class: "dm-deed" }, [
    h("p", null, [el("b", null, `${name}.`), ` ${text}`]),
    some.length ? h("div", { class: "dm-dice" }, some) : null,
  ]);
}

const paragraphs = (text: string) =>
  text
    .split("\n")
    .filter(Boolean)
    .map((line) => el("p", null, line));

function traits(host: HTMLElement, m: MonsterRow, throws: Thrower): void {
  const named = traitsOf(m).filter(({ name }) => name);
  if (!named.length && !m.traits) return;
  const made = section(host, "Traits");
  const dice = ({ name, text }: Trait) =>
    findDice(text).map((expr) => throws(expr, name, "damage", [el("b", null, expr)]));
  if (named.length) made.append(...named.map((trait) => deed(trait, ...dice(trait))));
  else made.append(...paragraphs(textOf(m.traits)));
}

const LEGENDARY = /^legendary:\s*/i;

const isLegendary = ({ name }: Trait) => LEGENDARY.test(name);

function actions(host: HTMLElement, m: MonsterRow, throws: Thrower, fighter?: Fighter): void {
  const own = actionsOf(m).filter((action) => !isLegendary(action));
  if (!own.length && !m.actions) return;
  const made = section(host, "Actions");
  if (own.length) {
    made.append(...own.map((one) => deed(one, ...thrown(one, throws), ...(fighter ? recharge(one, fighter) : []))));
  } else made.append(...paragraphs(textOf(m.actions)));
}

function thrown({ name, hit, dc, damage }: CreatureAction, throws: Thrower): Child[] {
  return [
    hit !== null && throws(`1d20${fmtMod(hit)}`, name, "attack", ["Attack ", el("b", null, fmtMod(hit))]),
    dc && el("span", "dm-tag", `DC ${dc}`),
    ...damage.map(({ dice, type }) =>
      throws(dice, `${name} ${type}`.trim(), "damage", [el("b", null, dice), ...(type ? [` ${type}`] : [])]),
    ),
  ];
}

function recharge({ name }: CreatureAction, { c, onRecharge }: Fighter): Child[] {
  const ability = rechargeOf(name)?.name ?? "";
  const state = Object.hasOwn(c.recharge, ability) ? c.recharge[ability] : null;
  if (!state) return [];
  const { ready, min } = state;
  return [
    ready ? el("span", "dm-tag ok", "Ready") : el("span", "dm-tag warn", `Spent - recharges on ${min}+`),
    button(ready ? `Use ${ability}` : "Mark ready", () => onRecharge(ability, !ready), "small"),
  ];
}

function legendaryActions(host: HTMLElement, m: MonsterRow, throws: Thrower, fighter?: Fighter): void {
  const own = actionsOf(m).filter(isLegendary);
  if (!own.length) return;
  const legend = fighter?.c.legend;
  const count = legend?.actions || m.legendary_uses?.n || 3;
  const note = `The creature can take ${count} legendary actions, one at a time, at the end of another creature's turn. Spent actions return at the start of its turn.`;
  const made = section(host, "Legendary Actions");
  made.append(el("p", "dm-spent", note));
  for (const action of own) {
    const cost = Number(/\(costs (\d) actions?\)/i.exec(action.name)?.[1] ?? 1);
    const one = { ...action, name: action.name.replace(LEGENDARY, "") };
    const take = legend?.actions ? button(`Take it (${cost})`, () => fighter?.onLegend("action", cost), "small") : null;
    if (take && legend) take.disabled = legend.actions - legend.used < cost;
    made.append(deed(one, ...thrown(one, throws), take));
  }
}

// ---------------------------------------------------------------- its spells

function spellcasting(host: HTMLElement, m: MonsterRow, throws: Thrower): void {
  const { spell_dc: dc, spell_atk: attack } = m;
  const spells = spellLinesOf(m);
  if (!spells.length && !dc) return;
  const made = section(host, "Spellcasting");
  const roll =
    isNumber(attack) && throws(`1d20${fmtMod(attack)}`, "spell attack", "attack", [el("b", null, fmtMod(attack))]);
  if (dc) made.append(h("p", { class: "dm-dice" }, [el("b", null, `Spell save DC ${dc}`), roll && " · attack ", roll]));
  made.append(...paragraphs(spells.join("\n")));
}
