// Limited uses on the Traits tab: spent and given back by tapping, and put to work where the resource does something.

import { el, h, row } from "../../../core/elements";
import { fill, keepDrawn } from "../../../core/repaint";
import type { Sheet, SheetResource } from "../../../rules/types";
import { edit } from "../app/edit";
import { chipRow } from "./featurenode";
import { type Live, pips, say } from "./pips";
import { resourceAction } from "./resources/actions";
import { poolButton } from "./resources/pool";
import { setSpent, spentOf } from "./resources/uses";

/** The row of one resource. It writes to the open character and reports each edit. */
export function resourceRow(s: Sheet, r: SheetResource): Live {
  const { name, max, rest } = r;
  const c = s.char;
  const back = rest === "short1" ? "short rest: 1" : rest;
  const count = el("span", "hint");
  const uses = r.pool ? poolButton(s, r) : squares(s, r);
  const made = h("div", { class: "line" }, [h("span", null, [el("b", null, name), el("br"), count]), uses.made]);

  const under = (r.feature && chipRow(r.feature, s)) ?? row();
  const dice = [...under.children] as HTMLElement[];
  const actions = keepDrawn<HTMLElement[]>();
  const show = () => {
    const left = max - spentOf(c, r);
    say(count, r.pool ? `${left} / ${max} hit points · ${back}` : `${left}/${max} · ${back}`);
    uses.show();
    const spent = JSON.stringify([c.res, c.slots, c.pactSlots]); // one may bring another back
    fill(under, [...dice, ...actions([spent], () => resourceAction(s, r, c))]);
  };
  show();
  if (under.childElementCount) made.append(under);
  return { made, show };
}

/** A square for each use. A tap spends up to it, or gives back from it on. */
function squares(s: Sheet, r: SheetResource): Live {
  const { name, max } = r;
  const drawn = pips({
    max,
    name: `${name} use`,
    spent: () => spentOf(s.char, r),
    tap: (i) => void edit((c) => setSpent(c, r, i < spentOf(c, r) ? i : i + 1), s),
  });
  drawn.made.setAttribute("role", "group");
  drawn.made.ariaLabel = name;
  for (const square of drawn.made.querySelectorAll("button")) square.title = name;
  return drawn;
}
