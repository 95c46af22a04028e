import { choiceRows } from "../../../rules/choicecards";
import type { ChoiceRecord, Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { edit } from "../app/edit";
import { toast } from "../app/sheets";

/** Adds a card for each choice that the character owes on a step and that has values to offer. */
export function choiceStep(pane: HTMLElement, s: Sheet, step: ChoiceRecord["step"]): void {
  const store = (id: string, values: string[]) => {
    edit((c) => {
      c.choices = { ...c.choices, [id]: values };
    });
  };
  if (char) pane.append(...choiceRows(char, s, step, store, toast));
}
