// The chip card of a choice, for the guided build and the level-up window. The page hands in what the cards are made of.

import type { CharacterRecord } from "../character/types";
import { heldElsewhere, pendingChoices } from "./choices";
import { masteryLabel } from "./classoptions";
import { EXPERTISE_ID } from "./expertise";
import { kindWord, skillName } from "./grants";
import type { ChoiceRecord, Sheet } from "./types";

/** What the cards are made of. */
export interface ChoiceHelpers {
  el<Tag extends keyof HTMLElementTagNameMap>(
    tag: Tag,
    cls?: string | null,
    txt?: string | null,
  ): HTMLElementTagNameMap[Tag];
  card?(title?: string): HTMLElement; // a plain element without it
  toast?(message: string): void; // says that a card is full
}

let handedIn: ChoiceHelpers | null = null;

/** Hands in what the cards are made of, once, for as long as the page lives. */
export function useHelpers(helpers: ChoiceHelpers): void {
  handedIn = helpers;
}

type OnChange = (id: string, values: string[]) => void;

/**
 * One card for each choice of the step that has values to offer, expertise aside, which has a card of its own. A tap calls
 * `onChange` with the whole new list of picks and stores nothing. `helpers` replace, for this call, what was handed in.
 */
export function choiceRows(
  ch: CharacterRecord,
  s: Sheet,
  step: ChoiceRecord["step"],
  onChange: OnChange,
  helpers: ChoiceHelpers | null = handedIn,
): HTMLElement[] {
  if (!helpers?.el) return [];
  return (s.pendingChoices ?? pendingChoices(ch, s))
    .filter((choice) => choice.step === step && choice.id !== EXPERTISE_ID && choice.pool?.length)
    .map((choice) => chipCard(s, choice, onChange, helpers));
}

/** From so many options on, their texts are folded away. */
const MANY_OPTIONS = 5;

function chipCard(s: Sheet, choice: ChoiceRecord, onChange: OnChange, helpers: ChoiceHelpers): HTMLElement {
  const { el } = helpers;
  const { id, label, poolNote, count, chosen, details } = choice;
  const pool = choice.pool ?? [];
  const card = helpers.card?.() ?? el("div");
  card.className = "card choice-card";
  card.append(el("h3", null, label));
  if (poolNote) card.append(el("div", "hint", poolNote));
  card.append(el("div", "lvhead", `Choose ${count} · ${chosen.length} / ${count}`));

  const chips = el("div", "chips");
  const wasted: string[] = [];
  const greyed: string[] = [];
  for (const value of pool) {
    const isChosen = chosen.includes(value);
    const held = heldElsewhere(s, choice, value);
    const chip = el("button", "small choice-pick", shownValue(choice, value));
    chip.type = "button";
    chip.classList.toggle("active", isChosen);
    chip.classList.toggle("held", held !== "");
    chip.setAttribute("aria-pressed", String(isChosen));
    if (held) {
      chip.title = held;
      chip.disabled = !isChosen; // a wasted pick can still be taken back
      (isChosen ? wasted : greyed).push(`${shownValue(choice, value)} (${held})`);
    }
    chip.onclick = () => {
      const picks = picksAfterTap(choice, value);
      if (picks) onChange(id, picks);
      else helpers.toast?.(`${choice.sourceName} gives ${count} ${kindWord(choice.kind, count)}, untap one first`);
    };
    chips.append(chip);
  }
  card.append(chips);
  if (wasted.length)
    card.append(el("div", "hint warn choice-dup", `Wasted pick: ${wasted.join(", ")}. Untap it and choose another.`));
  if (greyed.length) card.append(el("div", "hint choice-held", `Greyed out: ${greyed.join(", ")}.`));

  const textOf = (value: string) => {
    const line = el("div", "hint choice-detail");
    line.append(el("b", null, `${value}. `), details?.[value] ?? "");
    return line;
  };
  const told = pool.filter((value) => details?.[value]);
  const folded = pool.length < MANY_OPTIONS ? [] : told.filter((value) => !chosen.includes(value));
  if (folded.length) {
    const fold = el("details", "entry choice-details");
    fold.append(el("summary", null, "What each option does"), ...folded.map(textOf));
    card.append(fold);
  }
  card.append(...told.filter((value) => !folded.includes(value)).map(textOf));
  return card;
}

/** A value as its chip shows it. */
function shownValue({ kind }: ChoiceRecord, value: string): string {
  if (kind === "skill" || kind === "expertise") return skillName(value);
  return kind === "weaponMastery" ? masteryLabel(value) : value;
}

/** The picks once a chip was tapped; null when there is no room. Of two options a tap takes the other one at once. */
function picksAfterTap({ kind, count, chosen }: ChoiceRecord, value: string): string[] | null {
  if (chosen.includes(value)) return chosen.filter((pick) => pick !== value);
  if (chosen.length < count) return [...chosen, value];
  return kind === "featureOption" && count === 1 ? [value] : null;
}
