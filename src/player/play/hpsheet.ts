// The sheet for changing hit points, death saves, exhaustion and the player's own conditions by hand.

import { isDead } from "../../character/record";
import type { CharacterRecord } from "../../character/types";
import { wholeNumber } from "../../character/values";
import { CONDS } from "../../core/board/limits";
import type { ConditionId } from "../../core/board/types";
import { conditionHelp } from "../../core/conditions";
import { button, card, el, hint, row } from "../../core/elements";
import { check, numberField } from "../../core/fields";
import { haptic } from "../../feel/feel";
import { moment } from "../../feel/moments";
import { loadSheet } from "../../rules/sheet";
import { char, onChar } from "../app/app";
import { exhaustionEffect, paintConds } from "../app/header";
import { markDirty } from "../app/save";
import { confirmSheet, sheet, toast } from "../app/sheets";
import { hasDmToken, selfConditions } from "../rolls/modes";
import { rollAndReport } from "../rolls/report";
import { applyDeathSave, type HpBounds, hpBounds, takeDamage, takeHealing } from "./hp";
import { currentHp, deathSaves, hpOf } from "./hp/rules";

/** A part of the sheet. It stands as long as the sheet does, so that no change takes the focus from a control. */
interface Part {
  nodes: HTMLElement[];
  draw: (c: CharacterRecord) => void;
}

let bounds: HpBounds = { max: 1 }; // of the open character
let parts: Part[] = [];
let unfollow: (() => void) | null = null;
let isOpening = false;

/** Opens the sheet for the open character, and nothing without one. The header's hit point plate calls it. */
export async function openHitPoints(): Promise<void> {
  if (isOpening) return; // pressed again while the rules are still on their way
  isOpening = true;
  try {
    if (await measure()) sheet("Hit points", build, () => follow());
  } catch (failure) {
    console.error("[player] no sheet for the hit points", failure);
    toast(`could not work out your hit points: ${failure instanceof Error ? failure.message : failure}`, "bad");
  }
  isOpening = false;
}

/** Draws the sheet again whenever the character changes, from now on; without `how`, no longer. */
function follow(how?: () => void): void {
  unfollow?.();
  unfollow = how ? onChar(how) : null;
}

/** Works out the maximum: another window may have added a level. False without a character. */
async function measure(): Promise<boolean> {
  const c = char;
  if (!c) return false;
  const s = await loadSheet(c);
  if (char !== c) return measure(); // another record has taken its place
  bounds = hpBounds(s);
  return true;
}

function build(body: HTMLElement): void {
  parts = [hitPoints(), deathCard(), exhaustionCard(), conditionsCard()];
  body.append(...parts.flatMap(({ nodes }) => nodes));
  draw();
  follow(() => {
    measure().then(draw, (failure) => console.error("[player] hit points not followed", failure));
  });
}

function draw(): void {
  if (char) for (const part of parts) part.draw(char);
}

/** Reports an edit. A read-only sheet tells nobody, so the parts and the chips are drawn from here too. */
function changed(): void {
  markDirty();
  draw();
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
  const hurt = (n: number) => {
    if (!takeDamage(n, { ...bounds, crit: critBox.checked })) return;
    critBox.checked = false; // it was that hit
    draw();
  };
  const change = el("div", "hp-change");
  change.append(
    button("− damage", () => hurt(typed())),
    amount,
    button("+ heal", () => heal(typed())),
  );
  const steps = el("div", "hp-steps");
  for (const n of [1, 5, 10]) steps.append(button(`−${n}`, () => hurt(n), "small num"));
  for (const n of [1, 5, 10]) steps.append(button(`+${n}`, () => heal(n), "small num"));

  const keepTemp = (n: number) => {
    if (!char) return;
    hpOf(char).temp = n;
    changed();
  };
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
      figure.textContent = `${currentHp(c, bounds)} / ${bounds.max}`;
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
  draw();
}

// ---------------------------------------------------------------- death saves

function deathCard(): Part {
  const count = el("p");
  const verdict = el("p");
  const roll = button("Roll death save", () => void rollDeathSave(), "rolls");
  const clear = button(
    "Clear",
    () => {
      if (char) hpOf(char).deathSaves = { s: 0, f: 0 };
      changed();
    },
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
  draw();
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
      level.textContent = `level ${n}`;
      less.disabled = n === 0;
      more.disabled = n === 6;
      effect.textContent = exhaustionEffect(n, c.edition || "classic");
    },
  };
}

function exhaust(by: 1 | -1): void {
  const c = char;
  if (!c) return;
  const to = exhaustionOf(c) + by;
  if (to < 6) {
    c.exhaustion = to;
    changed();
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
    char.exhaustion = to;
    changed();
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
    nodes: [card("Conditions", words, grid)],
    draw() {
      const held = selfConditions();
      grid.hidden = hasDmToken();
      words.textContent = grid.hidden
        ? "The DM keeps your conditions on your token; they show under your name."
        : "Tap what affects you. Your rolls apply it; tap again when it ends.";
      for (const [i, id] of CONDS.entries()) toggles[i]?.setAttribute("aria-pressed", `${held.includes(id)}`);
    },
  };
}

const labelOf = (id: ConditionId) => id.charAt(0).toUpperCase() + id.slice(1);

function toggle(id: ConditionId): void {
  if (!char) return;
  const held = selfConditions();
  const isNew = !held.includes(id);
  char.conds = isNew ? [...held, id] : held.filter((other) => other !== id);
  haptic("select");
  changed();
  if (isNew) toast(`${labelOf(id)}: ${conditionHelp(id)}`);
}
