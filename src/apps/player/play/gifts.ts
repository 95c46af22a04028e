// The gifts and options that a DM grants: which ones the open character holds, and what a picker tells of them.

import type { CharOptionRow } from "../../../catalogue/rows";
import { el } from "../../../core/elements";
import { rulesText } from "../../../reading/typeset";
import { char } from "../app/app";
import { kv } from "../app/frame";

/** What the card, its picker and the line in the details are called. */
export const CHAROPT_TITLE = "Gifts & options";

/** What makes two gifts the same, a row's or a character's: name and source. */
export function charOptionKey({ name, source }: Pick<CharOptionRow, "name" | "source">): string {
  return `${name ?? ""}\0${source ?? ""}`;
}

/** Whether the open character holds this gift. */
export function hasCharOption(x: CharOptionRow): boolean {
  const held = Array.isArray(char?.charOptions) ? char.charOptions : [];
  return held.some((option) => charOptionKey(option) === charOptionKey(x));
}

/** Fills an opened row of the picker. A prerequisite is shown and never tested. */
export function charOptionDetail(x: CharOptionRow, box: HTMLElement): void {
  kv(box, "Type", x.type_label || x.type);
  kv(box, "Prerequisite", x.prerequisite || "none");
  if (x.prerequisite) box.append(el("p", "hint", "Shown, not checked: your DM decides."));
  if (x.text) box.append(rulesText(x.text));
}
