// The sheet for changing hit points, death saves, exhaustion and the player's own conditions by hand.

import { fmtMod } from "../../../catalogue/data";
import { isDead } from "../../../character/record";
import type { CharacterRecord } from "../../../character/types";
import { wholeNumber } from "../../../character/values";
import { CONDS } from "../../../core/board/limits";
import type { ConditionId } from "../../../core/board/types";
import { conditionHelp } from "../../../core/conditions";
import { button, card, el, h, hint, row } from "../../../core/elements";
import { check, numberField } from "../../../core/fields";
import { byKeys } from "../../../core/keyboard";
import type { Repaint } from "../../../core/repaint";
import { haptic } from "../../../feel/feel";
import { moment } from "../../../feel/moments";
import type { SheetResource } from "../../../rules/types";
import { char } from "../app/app";
import { derived, followed, renewRules } from "../app/derived";
import { type Change, edit } from "../app/edit";
import { exhaustionEffect, paintConds } from "../app/header";
import { ownToken } from "../app/header/seat";
import { confirmSheet, keepAhead, sheet, toast } from "../app/sheets";
import { hasDmToken, rollModeWith, selfConditions } from "../rolls/modes";
import { rollAndReport } from "../rolls/report";
import { applyDeathSave, enduranceFor, type HpBounds, hpBounds, takeDamage, takeHealing } from "./hp";
import { currentHp, deathSaves, hpOf } from "./hp/rules";

/** A part of the sheet. Its elements stand as long as the sheet does: what was typed is kept nowhere else. */
interface Part {
  nodes: HTMLElement[];
  draw: (c: CharacterRecord) => void;
}

let bounds: HpBounds = { max: 1 }; // of the open character
let repaint: Repaint = () => {};
let isOpening = false;
const TITLE = "Hit points";

/** Has the sheet stand before it opens. */
export const keepHitPoints = () => keepAhead(TITLE, build);

/** Opens the sheet for the open character, and nothing without one. The header's hit point plate calls it. */
export async function openHitPoints(): Promise<void> {
  if (isOpening) return; // pressed again while the rules are still on their way
  isOpening = true;
  try {
    await renewRules();
    if (derived()) sheet(TITLE, build);
    repaint(); // it may have been built before the board changed
  } catch (failure) {
    console.error("[player] no sheet for the hit points", failure);
    toast(`could not work out your hit points: ${failure instanceof Error ? failure.message : failure}`, "bad");
  }
  isOpening = false;
}

function build(body: HTMLElement): void {
  const parts: Part[] = [hitPoints(), concentrationCard(), deathCard(), exhaustionCard(), conditionsCard()];
  repaint = followed(body, (s) => {
    bounds = hpBounds(s);
    for (const part of parts) part.draw(s.char);
    return parts.flatMap(({ nodes }) => nodes);
  });
}

/** A browser lays out anew whatever is written, the same words too. */
function write(where: HTMLElement, words: string): void {
  if (where.textContent !== words) where.textContent = words;
}

/** An edit. A read-only sheet tells nobody, so this one and the chips are drawn from here too. */
function alter(what: Change): void {
  edit(what);
  repaint();
  paintConds();
}

// ---------------------------------------------------------------- hit points

function hitPoints(): Part {
  const figure = el("b");
  const now = el("p", "hp-now");
  now.append(figure, " ", el("span", "hint", "current hit points"));

  const amount = numberField("amount of damage or healing", 1);
  const crit = check("critical hit", false);
  const critBox = crit.control as HTMLInputElement;
  const typed = () => wholeNumber(amount.value, 0);
  const take = (n: number, endures: SheetResource | null = null) => {
    const taken = takeDamage(n, { ...bounds, crit: critBox.checked, endures });
    if (!taken) return;
    if (taken.conc === "save" && char?.concentration && !ownToken()?.conc)
      owed = { id: char.id, spell: char.concentration, dc: taken.dc };
    critBox.checked = false; // it was that hit
    repaint();
  };
  const hurt = (n: number) => {
    const endures = enduranceFor(n, derived());
    if (!endures) return take(n);
    const id = char?.id;
    const question = {
      title: endures.name,
      text: "This damage brings you to 0 hit points. Keep 1 instead?",
      yes: "Keep 1 hit point",
      no: "Fall",
    };
    const then = (how: SheetResource | null) => () => char?.id === id && take(n, how);
    confirmSheet(question, then(endures), then(null));
  };
  const change = el("div", "hp-change");
  const damage = button("− damage", () => hurt(typed()));
  // Enter would go on to the next field, which has nothing to do with this one.
  amount.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" || event.isComposing || !byKeys()) return;
    event.preventDefault();
    event.stopPropagation();
    damage.focus();
  });
  change.append(
    damage,
    amount,
    button("+ heal", () => heal(typed())),
  );
  const steps = el("div", "hp-steps");
  for (const n of [1, 5, 10]) steps.append(button(`−${n}`, () => hurt(n), "small num"));
  for (const n of [1, 5, 10]) steps.append(button(`+${n}`, () => heal(n), "small num"));

  const keepTemp = (n: number) =>
    alter((c) => {
      hpOf(c).temp = n;
    });
  const temp = numberField("temporary hit points", 0, keepTemp, { class: "short" });
  const tempLabel = el("label", "check", "temp HP ");
  tempLabel.append(temp);
  const last = row(
    button("Full HP", () => heal(bounds.max)),
    tempLabel,
  );
  last.classList.add("spread");

  return {
    nodes: [now, change, crit, steps, last],
    draw(c) {
      write(figure, `${currentHp(c, bounds)} / ${bounds.max}`);
      if (document.activeElement !== temp) temp.value = `${wholeNumber(c.hp?.temp, 0)}`;
    },
  };
}

function heal(n: number): void {
  if (takeHealing(n, bounds)?.dead) {
    const isExhausted = wholeNumber(char?.exhaustion, 0) >= 6;
    toast(
      isExhausted
        ? "dead - exhaustion level 6; lower it first if that was a mistake"
        : "dead - healing needs a revival spell; press Clear on the death saves first",
      "bad",
    );
  }
  repaint();
}

// ---------------------------------------------------------------- concentration

/** The save that the last damage left to roll. Where the DM's window watches over the spell, that asks for it. */
let owed: { id: CharacterRecord["id"]; spell: string; dc: number } | null = null;

function concentrationCard(): Part {
  const words = el("p");
  const made = card(
    "Concentration",
    words,
    button("Roll CON save", () => void rollConcentration(), "rolls primary block"),
  );
  return {
    nodes: [made],
    draw(c) {
      made.hidden = owed?.id !== c.id || owed.spell !== c.concentration;
      if (owed) write(words, `Roll ${owed.dc} or higher, or ${owed.spell} ends.`);
    },
  };
}

async function rollConcentration(): Promise<void> {
  const save = owed;
  const s = derived();
  if (!save || !s) return;
  const { why, ...how } = rollModeWith(0, "save", "con");
  const label = `Constitution save${why && ` (${why})`}`;
  const res = await rollAndReport(`1d20${fmtMod(s.saves.con)}`, "save", label, how);
  if (!res || owed !== save) return;
  owed = null;
  const isKept = res.total >= save.dc;
  if (!isKept)
    alter((c) => {
      delete c.concentration;
    });
  toast(isKept ? `you keep concentrating on ${save.spell}` : `concentration on ${save.spell} ends`);
  repaint();
}

// ---------------------------------------------------------------- death saves

function deathCard(): Part {
  const count = el("p");
  const verdict = el("p");
  const roll = button("Roll death save", () => void rollDeathSave(), "rolls");
  const clear = button(
    "Clear",
    () =>
      alter((c) => {
        hpOf(c).deathSaves = { s: 0, f: 0 };
      }),
    "small",
  );
  const made = card("Death saves", count, verdict, row(roll, clear));
  return {
    nodes: [made],
    draw(c) {
      const { s, f } = deathSaves(c);
      made.hidden = currentHp(c, bounds) > 0;
      count.textContent = `successes ${s} / 3 · failures ${f} / 3`;
      verdict.textContent =
        f === 3
          ? `Dead: ${c.hp?.deathCause === "massive" ? "massive damage" : "three failed death saves"}.`
          : s === 3
            ? "Stable: at 0 hit points, no longer rolling."
            : "";
      verdict.hidden = !verdict.textContent;
      roll.hidden = f === 3 || s === 3 || isDead(c);
    },
  };
}

async function rollDeathSave(): Promise<void> {
  // Healing may have come from another screen while the button stood.
  const res = char && currentHp(char, bounds) === 0 ? await rollAndReport("1d20", "death save") : null;
  if (res && char) applyDeathSave(res, currentHp(char, bounds));
  repaint();
}

// ---------------------------------------------------------------- exhaustion

const exhaustionOf = (c: CharacterRecord) => Math.min(6, wholeNumber(c.exhaustion, 0));

function exhaustionCard(): Part {
  const less = button("−", () => exhaust(-1), "small");
  less.ariaLabel = "one level less exhaustion";
  const more = button("+", () => exhaust(1), "small");
  more.ariaLabel = "one level more exhaustion";
  const level = el("b");
  const effect = hint("");
  return {
    nodes: [card("Exhaustion", row(less, level, more), effect)],
    draw(c) {
      const n = exhaustionOf(c);
      write(level, `level ${n}`);
      less.disabled = n === 0;
      more.disabled = n === 6;
      write(effect, exhaustionEffect(n, c.edition || "classic"));
    },
  };
}

function exhaust(by: 1 | -1): void {
  const c = char;
  if (!c) return;
  const to = exhaustionOf(c) + by;
  const exhausted: Change = (open) => {
    open.exhaustion = to;
  };
  if (to < 6) {
    alter(exhausted);
    return;
  }
  const question = {
    title: "Exhaustion level 6",
    text: `Level 6 is death. Mark ${c.name || "this character"} as dead?`,
    yes: "Mark as dead",
    no: "Keep level 5",
    danger: true,
  };
  confirmSheet(question, () => {
    if (char?.id !== c.id) return;
    alter(exhausted);
    void moment("Dead", "Exhaustion level 6", "bad");
  });
}

// ---------------------------------------------------------------- conditions

function conditionsCard(): Part {
  const words = hint("");
  const toggles = CONDS.map((id) => {
    const made = button(labelOf(id), () => toggle(id), "small");
    made.title = conditionHelp(id);
    return made;
  });
  const grid = el("div", "grid3");
  grid.append(...toggles);
  return {
    nodes: [card("Conditions", words, grid, meanings())],
    draw() {
      const held = selfConditions();
      grid.hidden = hasDmToken();
      write(
        words,
        grid.hidden
          ? "The DM keeps your conditions on your token; they show under your name."
          : "Tap what affects you. Your rolls apply it; tap again when it ends.",
      );
      for (const [i, id] of CONDS.entries()) toggles[i]?.setAttribute("aria-pressed", `${held.includes(id)}`);
    },
  };
}

/** What each condition does, for whoever is not under it. */
function meanings(): HTMLElement {
  const terms = CONDS.flatMap((id) => [el("dt", null, labelOf(id)), el("dd", null, conditionHelp(id))]);
  return h("details", { class: "entry" }, [el("summary", null, "What they do"), h("dl", { class: "facts" }, terms)]);
}

const labelOf = (id: ConditionId) => id.charAt(0).toUpperCase() + id.slice(1);

function toggle(id: ConditionId): void {
  const held = selfConditions();
  const isNew = !held.includes(id);
  haptic("select");
  alter((c) => {
    c.conds = isNew ? [...held, id] : held.filter((other) => other !== id);
  });
  if (isNew) toast(`${labelOf(id)}: ${conditionHelp(id)}`);
}
