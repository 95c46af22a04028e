import { el, h } from "../../../core/elements";
import { choiceRows } from "../../../rules/choicecards";
import type { ChoiceRecord, Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { edit } from "../app/edit";
import { toast } from "../app/sheets";
import { MASTERIES } from "./glossary";

/** Adds a card for each choice that the character owes on a step and that has values to offer. */
export function choiceStep(pane: HTMLElement, s: Sheet, step: ChoiceRecord["step"]): void {
  const store = (id: string, values: string[]) => {
    edit((c) => {
      c.choices = { ...c.choices, [id]: values };
    });
  };
  if (!char) return;
  const cards = choiceRows(char, s, step, store, toast);
  const mastery = s.pendingChoices.find((choice) => choice.step === step && choice.kind === "weaponMastery");
  cards.find((one) => one.firstElementChild?.textContent === mastery?.label)?.append(masteryWords());
  pane.append(...cards);
}

/** The words behind the weapons, for whoever meets them here first. */
function masteryWords(): HTMLElement {
  const terms = MASTERIES.slice(1).flatMap(([word, meaning]) => [el("dt", null, word), el("dd", null, meaning)]);
  const told = h("dl", { class: "facts" }, terms);
  return h("details", { class: "entry" }, [el("summary", null, "What the words in brackets do"), told]);
}
