// Limited uses on the Traits tab: spent and given back by tapping, and put to work where the resource does something.

import { button, el, row } from "../../core/elements";
import type { Sheet, SheetResource } from "../../rules/types";
import { edit } from "../app/edit";
import { chipRow } from "./featurenode";
import { resourceAction } from "./resources/actions";
import { poolButton } from "./resources/pool";
import { setSpent, spentOf } from "./resources/uses";

/** The row of one resource. It writes to the open character and reports each edit. */
export function resourceRow(s: Sheet, r: SheetResource): HTMLElement {
  const { name, max, rest } = r;
  const spent = spentOf(s.char, r);
  const left = max - spent;
  const back = rest === "short1" ? "short rest: 1" : rest;
  const count = r.pool ? `${left} / ${max} hit points · ${back}` : `${left}/${max} · ${back}`;
  const head = el("span");
  head.append(el("b", null, name), el("br"), el("span", "hint", count));
  const made = el("div", "line");
  made.append(head, r.pool ? poolButton(s, r, left) : pips(s, r, spent));

  const chips = r.feature && chipRow(r.feature, s);
  const action = resourceAction(s, r, s.char);
  if (chips || action.length) {
    const under = chips ?? row();
    under.append(...action);
    made.append(under);
  }
  return made;
}

/** A square for each use, those spent first. A tap spends up to it, or gives back from it on. */
function pips(s: Sheet, r: SheetResource, spent: number): HTMLElement {
  const made = el("div", "pips");
  made.setAttribute("role", "group");
  made.ariaLabel = r.name;
  for (let i = 0; i < r.max; i++) {
    const isSpent = i < spent;
    const tap = () => void edit((c) => setSpent(c, r, i < spentOf(c, r) ? i : i + 1), s);
    const pip = button("", tap, isSpent ? "pip spent" : "pip");
    pip.title = r.name;
    pip.ariaLabel = `${r.name} use ${i + 1} of ${r.max}, ${isSpent ? "spent" : "available"}`;
    made.append(pip);
  }
  return made;
}
