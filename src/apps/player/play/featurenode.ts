// How a feature looks on the Traits tab.

import { el, hint, row } from "../../../core/elements";
import { rulesText } from "../../../reading/typeset";
import { splitFeatureText } from "../../../rules/tables";
import type { Sheet, SheetFeature } from "../../../rules/types";
import { diceChip } from "../rolls/report";
import { featureRolls } from "./featuredice";

/** A closed entry with the feature's text and, where it has any, its dice. */
export function featureNode(f: SheetFeature, s: Sheet): HTMLElement {
  const head = el("span");
  head.append(el("span", "name", f.name));
  if (f.level > 0) head.append(el("span", "badge", `lv ${f.level}`), " ");
  if (f.optional) head.append(el("span", "badge", "optional"));
  if (f.src) head.append(el("span", "src", f.src));
  const summary = el("summary");
  summary.append(head);

  const { meta, body } = splitFeatureText(f.text);
  const made = el("details", "entry");
  made.append(summary);
  if (meta) made.append(hint(meta));
  made.append(rulesText(body || "No text in the dataset for this feature."));
  const chips = chipRow(f, s);
  if (chips) made.append(chips);
  return made;
}

/** A feature's dice, each a chip that rolls, and its figures; null when it has neither. */
export function chipRow(f: SheetFeature, s: Sheet): HTMLElement | null {
  const { rolls, badges } = featureRolls(f, s);
  if (!rolls.length && !badges.length) return null;
  const chips = rolls.map(({ expr, label }) => {
    const chip = diceChip(expr, "feature", label);
    if (label !== f.name) chip.title = label;
    return chip;
  });
  return row(...chips, ...badges.map((badge) => el("span", "badge", badge)));
}
