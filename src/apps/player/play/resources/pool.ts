// Pools of points, such as Lay on Hands, spent by the amount.

import type { CharacterRecord } from "../../../../character/types";
import { button, el, hint, row } from "../../../../core/elements";
import { numberField } from "../../../../core/fields";
import type { Sheet, SheetResource } from "../../../../rules/types";
import { edit } from "../../app/edit";
import { closeSheet, sheet, toast } from "../../app/sheets";
import { hpBounds, takeHealing } from "../hp";
import { currentHp } from "../hp/rules";
import type { Live } from "../pips";
import { leftOf, ownerOf, useResource } from "./uses";

/** What it takes to end a poison or disease. */
const CURE = 5;

/** The button that opens a pool. */
export function poolButton(s: Sheet, r: SheetResource): Live {
  const made = button("Spend…", () => openPool(s, r), "small");
  const show = () => {
    made.disabled = leftOf(s.char, r) < 1;
    made.title = made.disabled ? "the pool is empty until a long rest" : "spend from the pool";
  };
  return { made, show };
}

function openPool(s: Sheet, r: SheetResource): void {
  sheet(r.name, (body) => {
    const c = ownerOf(s);
    if (c) body.append(...poolSheet(s, r, c));
  });
}

function poolSheet(s: Sheet, r: SheetResource, now: CharacterRecord): HTMLElement[] {
  const left = leftOf(now, r);
  const missing = s.hpMax - currentHp(now, hpBounds(s));
  const start = Math.min(left, Math.max(1, missing));
  const field = numberField("Hit points to spend", start, null, { class: "short", min: 1 });

  /** The amount in the field, when the pool holds that much; else says why not. */
  const amountFor = (c: CharacterRecord): number | null => {
    const amount = Math.floor(Number(field.value) || 0);
    const held = leftOf(c, r);
    if (amount < 1) toast("how many hit points?");
    else if (amount > held) toast(`only ${held} left in the pool`, "warn");
    else return amount;
    return null;
  };
  const spend = (amount: number, told: string) => {
    edit((c) => useResource(c, r, amount), s);
    toast(`${r.name}: ${told}`);
    closeSheet();
  };

  const healMe = () => {
    const c = ownerOf(s);
    const amount = c && amountFor(c);
    if (!c || !amount) return;
    const done = takeHealing(amount, hpBounds(s));
    if (done?.dead) toast("dead - Lay on Hands cannot bring you back");
    if (!done || done.dead) return;
    const over = amount - done.healed;
    spend(amount, `+${done.healed} hit points${over ? ` (${over} over your maximum, still spent)` : ""}`);
  };
  const healOther = () => {
    const c = ownerOf(s);
    const amount = c && amountFor(c);
    if (c && amount) spend(amount, `${amount} hit points spent - tell the DM who you touch`);
  };
  const cure = button(`Cure a poison (${CURE} from the pool)`, () => {
    const c = ownerOf(s);
    if (c && leftOf(c, r) >= CURE) spend(CURE, `${CURE} hit points spent to end a poison - tell the DM`);
  });
  cure.disabled = left < CURE;

  return [
    el("p", null, `${left} of ${r.max} hit points left in the pool.`),
    row(field, button("Heal me", healMe, "primary"), button("On someone else", healOther)),
    cure,
    hint("The pool comes back on a long rest."),
  ];
}
