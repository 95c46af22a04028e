// The chip card of a choice, for the guided build and the level-up window.

import type { CharacterRecord } from "../character/types";
import { button, card, el } from "../core/elements";
import { heldElsewhere, pendingChoices } from "./choices";
import { masteryLabel } from "./classoptions";
import { EXPERTISE_ID } from "./expertise";
import { kindWord, skillName } from "./grants";
import type { ChoiceRecord, Sheet } from "./types";

type OnChange = (id: string, values: string[]) => void;
type OnFull = (why: string) => void;

/**
 * One card for each choice of the step that has values to offer, expertise aside, which has a card of its own. A tap calls
 * `onChange` with the whole new list of picks and stores nothing; `onFull` gets the words for a tap that finds no room.
 */
export function choiceRows(
  ch: CharacterRecord,
  s: Sheet,
  step: ChoiceRecord["step"],
  onChange: OnChange,
  onFull: OnFull,
): HTMLElement[] {
  return (s.pendingChoices ?? pendingChoices(ch, s))
    .filter((choice) => choice.step === step && choice.id !== EXPERTISE_ID && choice.pool?.length)
    .map((choice) => chipCard(s, choice, onChange, onFull));
}

/** From so many options on, their texts are folded away. */
const MANY_OPTIONS = 5;

function chipCard(s: Sheet, choice: ChoiceRecord, onChange: OnChange, onFull: OnFull): HTMLElement {
  const { id, label, poolNote, count, chosen, details } = choice;
  const pool = choice.pool ?? [];
  const made = card(label);
  made.classList.add("choice-card");
  if (poolNote) made.append(el("div", "hint", poolNote));
  made.append(el("div", "lvhead", `Choose ${count} · ${chosen.length} / ${count}`));

  const chips = el("div", "chips");
  const wasted: string[] = [];
  const greyed: string[] = [];
  for (const value of pool) {
    const isChosen = chosen.includes(value);
    const held = heldElsewhere(s, choice, value);
    const tap = () => {
      const picks = picksAfterTap(choice, value);
      if (picks) onChange(id, picks);
      else onFull(`${choice.sourceName} gives ${count} ${kindWord(choice.kind, count)}, untap one first`);
    };
    const chip = button(shownValue(choice, value), tap, "small choice-pick");
    chip.classList.toggle("active", isChosen);
    chip.classList.toggle("held", held !== "");
    chip.setAttribute("aria-pressed", String(isChosen));
    if (held) {
      chip.title = held;
      chip.disabled = !isChosen; // a wasted pick can still be taken back
      (isChosen ? wasted : greyed).push(`${shownValue(choice, value)} (${held})`);
    }
    chips.append(chip);
  }
  made.append(chips);
  if (wasted.length)
    made.append(el("div", "hint warn choice-dup", `Wasted pick: ${wasted.join(", ")}. Untap it and choose another.`));
  if (greyed.length) made.append(el("div", "hint choice-held", `Greyed out: ${greyed.join(", ")}.`));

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
    made.append(fold);
  }
  made.append(...told.filter((value) => !folded.includes(value)).map(textOf));
  return made;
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
