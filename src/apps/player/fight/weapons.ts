// The card with the open character's attacks. Several tabs draw it; they share the roll mode and the critical hits that
// still wait for their damage, which last until another character opens.

import type { WeaponRow } from "../../../character/types";
import { unarmedWeapon } from "../../../combat/attack";
import { flatValue } from "../../../combat/options";
import {
  type ModeChoice,
  parseDice,
  type RollResult,
  remark,
  rollAsk,
  rollLine,
  rollNote,
} from "../../../core/dice/rolls";
import { $, button, card, el, h, hint, row } from "../../../core/elements";
import { icon } from "../../../core/icons";
import { loadLate } from "../../../core/late";
import { keepDrawn } from "../../../core/repaint";
import { motionOK } from "../../../feel/prefs";
import { whenSettled } from "../../../feel/tray";
import { computeAttack } from "../../../rules/attack";
import type { Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { edit } from "../app/edit";
import { modText } from "../app/frame";
import { toast } from "../app/sheets";
import { modeRow, showMode } from "../rolls/moderow";
import { conditionNote, hasDmToken, rollModeWith } from "../rolls/modes";
import { forSameCharacter, report, rollAndReport } from "../rolls/report";
import { damageOf, damageText, gripsOf, styleSources, styleStatus, weaponFacts } from "./weapons/words";

// ---------------------------------------------------------------- for the next roll

/** What waits for the next rolls of one character. */
interface Waiting {
  of: string; // its id
  mode: ModeChoice;
  doublesDice: boolean; // the player's own switch, for hits that the app did not see
  crits: Set<string>; // rows whose critical hit still waits for its damage
}

let kept: Waiting | null = null;

/** What waits for the open character; another one begins with nothing. */
function waiting(): Waiting {
  const of = char?.id ?? "";
  if (kept?.of !== of) kept = { of, mode: 0, doublesDice: false, crits: new Set() };
  return kept;
}

const painters = new WeakMap<Element, () => void>(); // by row on the page: writes its damage buttons

/** Writes the damage of every row on the page: a card may have been drawn anew while the dice were rolled. */
function paintDamage(): void {
  for (const shown of document.querySelectorAll(".weapon")) painters.get(shown)?.();
}

function setMode(next: ModeChoice): void {
  waiting().mode = next;
  for (const shown of document.querySelectorAll(".attack-modes")) showMode(shown, next);
}

/** The player's choice for the next attack roll, which this call uses up. */
export function useAdvMode(): ModeChoice {
  const used = waiting().mode;
  setMode(0);
  return used;
}

/** The player's choice for the next attack roll, left as it is. */
export function getAdvMode(): ModeChoice {
  return waiting().mode;
}

// ---------------------------------------------------------------- the card

/** The card of each tab, by what draws the tab anew. */
const cards = new WeakMap<() => void, ReturnType<typeof keepDrawn<HTMLElement>>>();

/**
 * The card "Attacks & weapons", the same one again while nothing on it changes. `onChange` draws the tab anew after each
 * change that the card makes.
 */
export function attacksCard(s: Sheet, onChange: () => void): HTMLElement {
  const weapons = s.char.weapons ?? [];
  const drawn = cards.get(onChange) ?? keepDrawn<HTMLElement>();
  cards.set(onChange, drawn);
  return drawn([s, ...weapons, conditionNote("attack"), hasDmToken()], () => drawCard(s, weapons, onChange));
}

function drawCard(s: Sheet, weapons: readonly WeaponRow[], onChange: () => void): HTMLElement {
  const rows = weapons.map((w, index) => attackRow(s, w, index, onChange));

  const modes = modeRow("short", waiting().mode, setMode);
  modes.classList.add("attack-modes", "wide");
  const crit = button("✦ crit dmg", () => {
    const now = waiting();
    now.doublesDice = !now.doublesDice;
    crit.ariaPressed = `${now.doublesDice}`;
    paintDamage();
  });
  crit.title = "damage rolls double their dice";
  crit.ariaPressed = `${waiting().doublesDice}`;

  const made = card(
    "Attacks & weapons",
    row(modes, crit),
    hint("Advantage or Disadvantage is for the next attack roll only."),
  );
  const conditions = conditionNote("attack");
  if (conditions) made.append(hint(`${conditions} on attack rolls${hasDmToken() ? " (from the DM)" : ""}`));
  if (s.critMin < 20) made.append(hint(`Your weapon attacks score a critical hit on a ${s.critMin} or higher.`));
  if (!rows.length) {
    made.append(
      hint(
        "No weapons yet. Add one below — the attack bonus and damage are worked out from your ability scores, your proficiency bonus and your class’s weapon proficiencies.",
      ),
    );
  }
  made.append(...rows);
  const ways = row(button("+ Add weapon", () => withSheets((sheets) => sheets.weaponPicker(s, onChange))));
  if (!weapons.some(({ unarmed }) => unarmed)) {
    const addStrike = () => {
      edit((c) => {
        c.weapons = [...(c.weapons ?? []), unarmedWeapon()];
      });
      onChange();
    };
    ways.append(button("+ Unarmed strike", addStrike));
  }
  made.append(ways);
  if (s.fightingStyles.length) made.append(styleNotes(s, weapons));
  return made;
}

function styleNotes(s: Sheet, weapons: readonly WeaponRow[]): HTMLElement {
  const styles = s.fightingStyles;
  const made = el("div", "stack apart");
  made.append(el("h4", null, styles.length > 1 ? "Fighting styles" : "Fighting style"));
  for (const style of styles) {
    const head = el("p");
    head.append(el("b", null, style.name), ` · ${styleSources(style)}`);
    made.append(head);
    if (style.text) made.append(hint(style.text));
    made.append(hint(styleStatus(s, style, weapons)));
  }
  return made;
}

// ---------------------------------------------------------------- adding and editing

/** Opens one of the sheets for that, which come with their first use. */
function withSheets(use: (sheets: typeof import("./weaponsheets")) => void): void {
  loadLate(() => import("./weaponsheets"), "weaponPicker").then(use, (failure) => {
    console.error("[player] weapon sheets not loaded", failure);
    toast("that could not be loaded - try again once the connection is back", "bad");
  });
}

// ---------------------------------------------------------------- one weapon

function attackRow(s: Sheet, w: WeaponRow, index: number, onChange: () => void): HTMLElement {
  const n = computeAttack(s, w);
  const crit = `${index}|${w.name}`;

  const head = el("div", "weapon-head");
  const gear = button("", () => withSheets((sheets) => sheets.weaponEditor(s, w, onChange)), "weapon-edit");
  gear.title = `edit ${w.name}`;
  gear.ariaLabel = gear.title;
  gear.append(icon("gear"));
  // The sign keeps to the name's last word, however narrow the line is.
  const [, first = "", last = w.name] = /^(.* )(\S+)$/.exec(w.name) ?? [];
  head.append(first, h("span", { class: "whole" }, [last, gear]));
  if (n.prof) head.append(" ", el("span", "badge", "PROF"));

  const attack = button(`ATK ${modText(n.atk)}`, () => void rollAttack(), "rolls num");
  attack.ariaLabel = `${w.name}: ATK ${modText(n.atk)}`;
  attack.addEventListener("animationend", () => attack.classList.remove("struck")); // else it plays again with the tab
  const damage = [false, ...(n.thrownExpr ? [true] : [])].map((isThrown) => ({
    isThrown,
    made: button("", () => void rollDamage(isThrown), "rolls num"),
  }));
  if (n.thrownExpr)
    for (const { isThrown, made } of damage) made.title = `damage ${isThrown ? "when thrown" : "in melee"}`;

  const paint = () => {
    const { crits, doublesDice } = waiting();
    const isWaiting = crits.has(crit);
    for (const { isThrown, made } of damage) {
      const text = damageText(damageOf(n, isThrown, isWaiting || doublesDice));
      made.textContent = isThrown ? `thrown ${text}` : text;
      made.ariaLabel = `${w.name}: ${made.textContent} damage${isWaiting ? ", critical hit" : ""}`;
      made.classList.toggle("on", isWaiting);
    }
  };
  paint();

  /** Notes whether a hit was critical, also when the roll is made again from its card. */
  const settle = (res: RollResult): "crit" | "fumble" | "" => {
    const isCrit = res.keep >= s.critMin;
    if (isCrit) waiting().crits.add(crit);
    else waiting().crits.delete(crit);
    const struck = isCrit ? "crit" : res.keep === 1 ? "fumble" : "";
    setTimeout(() => void show(struck !== "")); // the running task throws the dice
    return struck;
  };

  const show = async (isStruck: boolean) => {
    await whenSettled();
    paintDamage();
    attack.classList.remove("struck");
    void attack.offsetWidth; // the browser takes note, and the animation starts over
    attack.classList.toggle("struck", isStruck);
    keepInSight(node);
  };

  const rollAttack = async () => {
    const expr = `1d20${n.atk < 0 ? "" : "+"}${n.atk}`;
    if (!parseDice(expr)) return toast(`cannot roll ${expr}`, "bad");
    const { why, ...how } = rollModeWith(useAdvMode(), "attack");
    const label = `${w.name} attack${why && ` (${why})`}`;
    const res = await forSameCharacter(rollAsk(expr, how, { label }));
    if (!res) return;
    const struck = settle(res);
    const again = (next: RollResult) => {
      if (settle(next) === "crit") remark(next, "✦ CRITICAL HIT");
    };
    const marks = { crit: [" — CRIT", "  ✦ CRITICAL HIT"], fumble: [" — nat 1", "  ✖ natural 1"], "": ["", ""] };
    const [told, shown] = marks[struck];
    const note = rollNote(res);
    void report(res, "attack", `${label}${told}`, { adjust: again });
    toast(`${w.name} attack: ${rollLine(res)}${note && ` ${note}`}${shown}`);
  };

  const rollDamage = async (isThrown: boolean) => {
    const { crits, doublesDice } = waiting();
    const wasWaiting = crits.has(crit);
    const isCrit = wasWaiting || doublesDice;
    const expr = damageOf(n, isThrown, isCrit);
    if (!expr) return toast(`no damage dice on ${w.name}`);
    const type = n.dmgType && ` (${n.dmgType})`;
    const label = `${w.name}${isThrown ? " thrown" : ""} damage${type}${isCrit ? " — CRIT" : ""}`;
    const flat = flatValue(expr);
    if (flat !== null) reportFlat(expr, flat, label);
    else if (!parseDice(expr)) return toast(`cannot roll ${expr}`, "bad");
    else if (!(await rollAndReport(expr, "damage", label))) return;
    if (!wasWaiting) return;
    crits.delete(crit);
    paintDamage();
  };

  const rolls = el("div", "weapon-rolls");
  rolls.append(attack, ...damage.map(({ made }) => made));
  const node = el("article", "weapon");
  node.append(head, factsLine(weaponFacts(s, w, n)), rolls);
  const grip = gripNote(s, w, onChange);
  if (grip) node.append(grip);
  painters.set(node, paint);
  return node;
}

/** Short facts side by side. No line breaks within one, or begins with a dot, or leaves a number behind. */
function factsLine(facts: readonly string[]): HTMLElement {
  const made = hint("");
  for (const [i, said] of facts.entries()) {
    const fact = said.replace(/^(\d+) /, "$1\u00a0");
    const isLast = i === facts.length - 1;
    made.append(el("span", fact.length > 12 ? null : "whole", isLast ? fact : `${fact} ·`), isLast ? "" : " ");
  }
  return made;
}

/** Moves a row out from under the card that shows its roll: what comes next is tapped there. */
function keepInSight(shown: Element): void {
  const [pane, over] = [shown.closest(".pane"), $("rollCard")];
  if (!pane || !over || over.hidden) return;
  const hidden = shown.getBoundingClientRect().bottom - over.getBoundingClientRect().top;
  if (hidden > 0) pane.scrollBy({ top: hidden + 8, behavior: motionOK() ? "smooth" : "auto" });
}

/** An amount that needs no dice. */
function reportFlat(expr: string, amount: number, label: string): void {
  const note = amount < 0 ? "(minimum 0)" : "";
  const total = Math.max(0, amount);
  void report({ total, rolls: [], expr, note, keep: 0, bonus: amount }, "damage", label);
  toast(`${label}: ${total}${note && ` ${note}`}`);
}

/** Which hands a weapon needs, and the switch between the grips of a versatile one. */
function gripNote(s: Sheet, w: WeaponRow, onChange: () => void): HTMLElement | null {
  const { twoHanded, versatile, grip2, altDice } = computeAttack(s, w);
  const hasShield = s.shieldFx.on;
  if (twoHanded) return hasShield ? hint("Two-handed: needs the shield off") : null;
  if (!versatile) return null;
  const { one, two } = gripsOf(s, w);
  if (hasShield) return hint(`One hand ${one} · two hands (${two}) needs the shield off`);
  const words = grip2 ? `Two hands ${two} · tap for one hand ${one}` : `One hand ${one} · tap for two hands ${two}`;
  const made = button(
    words,
    () => {
      edit(() => {
        w.grip2 = !w.grip2;
      }, s);
      onChange();
    },
    grip2 ? "small held" : "small",
  );
  made.title = `versatile — alternate grip is ${altDice}`;
  return made;
}
