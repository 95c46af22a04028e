// Arcane and Natural Recovery: a wizard or a druid chooses which spent slots come back.

import type { CharacterRecord } from "../../../../character/types";
import { wholeNumber } from "../../../../character/values";
import { button, el, hint, row } from "../../../../core/elements";
import { counted } from "../../../../core/words";
import { classLevel } from "../../../../rules/tables";
import type { Sheet, SheetResource } from "../../../../rules/types";
import { edit } from "../../app/edit";
import { closeSheet, sheet, toast } from "../../app/sheets";
import { leftOf, ownerOf, useResource } from "./uses";

/** Slots of higher levels never come back this way. */
const HIGHEST = 5;

/** Spent slots of spell levels 1 to 5, of those that the character has now. */
function spentSlots(c: CharacterRecord, { spellSlots }: Pick<Sheet, "spellSlots">): number[] {
  return Array.from({ length: HIGHEST }, (_, i) => Math.min(spellSlots[i] ?? 0, wholeNumber(c.slots?.[i], 0)));
}

/** Whether there is anything to recover. */
export const hasSpentSlots = (c: CharacterRecord, s: Sheet): boolean => spentSlots(c, s).some((spent) => spent > 0);

/** Opens the choice of slots. It goes by the level in the class that recovers them. */
export function openRecovery(s: Sheet, r: SheetResource, cls: "Wizard" | "Druid"): void {
  sheet(r.name, (body) => {
    const c = ownerOf(s);
    if (c) body.append(...recoverySheet(s, r, c, cls));
  });
}

function recoverySheet(s: Sheet, r: SheetResource, now: CharacterRecord, cls: "Wizard" | "Druid"): HTMLElement[] {
  const level = classLevel(s, cls) || s.level;
  const budget = Math.ceil(level / 2);
  const plan = spentSlots(now, s).map((spent, i) => ({ level: i + 1, spent, back: 0 }));
  const chosen = () => plan.reduce((sum, { level, back }) => sum + level * back, 0);

  const count = el("p");
  count.setAttribute("role", "status");
  const rows = plan
    .filter(({ spent }) => spent > 0)
    .map((slots) => {
      const change = (by: number) => {
        slots.back += by;
        draw();
      };
      const more = button(`Recover a level ${slots.level} slot`, () => change(1), "small");
      const less = button("−", () => change(-1), "small");
      less.ariaLabel = `One level ${slots.level} slot less`;
      const told = el("span", "hint");
      return {
        node: row(more, less, told),
        draw() {
          more.disabled = slots.back >= slots.spent || chosen() + slots.level > budget;
          less.disabled = slots.back < 1;
          told.textContent = `${slots.back} of ${slots.spent} spent`;
        },
      };
    });
  const draw = () => {
    count.textContent = `${chosen()} of ${budget} levels chosen`;
    for (const one of rows) one.draw();
  };
  draw();

  const recover = () => {
    const levels = chosen();
    if (!levels) return toast("choose at least one slot to recover");
    const giveBack = (c: CharacterRecord) => {
      if (leftOf(c, r) < 1) return false; // used elsewhere meanwhile
      const spent = spentSlots(c, s);
      const slots = Array.from({ length: 9 }, (_, i) => wholeNumber(c.slots?.[i], 0));
      for (const { level, back } of plan) if (back) slots[level - 1] = Math.max(0, (spent[level - 1] ?? 0) - back);
      c.slots = slots;
      useResource(c, r);
    };
    if (edit(giveBack, s)) toast(`${r.name}: ${counted(levels, "slot level")} back`);
    closeSheet();
  };
  const whose = level === s.level ? "" : ` of ${level}`;
  return [
    hint(
      `Recover spent spell slots with a combined level of up to ${budget} (half your ${cls.toLowerCase()} level${whose}, rounded up). None of 6th level or higher.`,
    ),
    count,
    ...rows.map(({ node }) => node),
    button("Recover", recover, "primary block"),
  ];
}
