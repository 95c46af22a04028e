// What the guided build, its pickers, the level-up window and the Sheet tab's cards are drawn with. It knows no screen, so that
// every screen may load it.

import { fmtMod } from "../../../catalogue/data";
import type { PackMark } from "../../../catalogue/packs";
import { button, el } from "../../../core/elements";
import { rulesText } from "../../../reading/typeset";
import { splitFeatureText } from "../../../rules/tables";
import type { Sheet, SheetWarning } from "../../../rules/types";

// ---------------------------------------------------------------- cards and rows

/** Rows that a picker shows at first. */
export const PAGE = 30;

/**
 * A row for one choice: its label, a button with the value that calls `onOpen`, and `extra` behind it. `unset` marks a
 * choice still to make, whose text then says so.
 */
export function chooserRow(
  label: string,
  valueText: string,
  onOpen: () => void,
  extra?: HTMLElement | null,
  unset = false,
): HTMLElement {
  const made = el("div", "chooser");
  const value = button(valueText, onOpen, unset ? "unset" : null);
  value.ariaLabel = `${label}: ${valueText}`;
  made.append(el("span", "hint", label), value, ...(extra ? [extra] : []));
  return made;
}

/** The chip on everything that comes from a content pack. Not a control. */
export function markChip(mark: PackMark): HTMLElement {
  const chip = el("span", "badge pack", mark.text);
  chip.title = mark.note;
  return chip;
}

/** Adds a line of label and value; none for null, an empty text or an empty list. 0 is shown. */
export function kv(
  box: HTMLElement,
  key: string,
  value: string | number | readonly (string | number)[] | null | undefined,
): void {
  const text = typeof value === "object" ? (value?.join(", ") ?? "") : `${value ?? ""}`;
  if (!text) return;
  const last = box.lastElementChild;
  const lines = last?.matches("dl.facts") ? last : el("dl", "facts");
  lines.append(el("dt", null, key), el("dd", null, text));
  if (lines !== last) box.append(lines);
}

/** A modifier as screens show it, with a true minus sign. Dice and spoken names keep the hyphen of `fmtMod`. */
export function modText(mod: number): string {
  return fmtMod(mod).replace("-", "−");
}

/** A feature: its name, the line that tells its origin, and its rules. */
export function featBox(title: string, text?: string | null): HTMLElement {
  const made = el("div", "feat stack");
  const { meta, body } = splitFeatureText(text);
  made.append(el("b", null, title));
  if (meta) made.append(el("p", "hint tight", meta));
  if (body) made.append(rulesText(body));
  return made;
}

/** Opens the sheet that holds `body` at full height, however short its list is. */
export function tallSheet(body: HTMLElement): void {
  body.closest(".sheet")?.classList.add("tall");
}

/** Adds the sheet's warnings that belong at this place. `skipUnset` leaves out those that only say that nothing is chosen. */
export function sheetWarnings(
  box: HTMLElement,
  s: Pick<Sheet, "warningsAt">,
  at: SheetWarning["at"],
  skipUnset = false,
): void {
  for (const { at: place, text, unset } of s.warningsAt) {
    if (place === at && !(skipUnset && unset)) box.append(el("p", "hint warn", sentence(text)));
  }
}

/** A text with a capital in front and a full stop behind. */
function sentence(text: string): string {
  return `${text.charAt(0).toUpperCase()}${text.slice(1)}${/[.!?]$/.test(text) ? "" : "."}`;
}
