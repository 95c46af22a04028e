import type { ConditionEntry } from "../../../../core/board/types";
import { conditionHelp } from "../../../../core/conditions";
import { el, hint } from "../../../../core/elements";
import { char } from "../app";
import { sheet } from "../sheets";
import { exhaustionEffect, levelOf } from "./exhaustion";

/** Opens a condition's rules under the chip's label; `c` adds the rounds, the ending save and the DM's note. */
export function openCondition(label: string, id: string, c?: ConditionEntry): void {
  sheet(label, (body) => {
    const rules =
      id === "exhaustion" ? exhaustionEffect(levelOf(char?.exhaustion), char?.edition ?? "classic") : conditionHelp(id);
    if (rules) body.append(el("p", "reading", rules));
    if (c?.rounds) body.append(hint(`Rounds left: ${c.rounds}`));
    if (c?.save) body.append(hint(`Ends with a ${c.save.abil} save (DC ${c.save.dc})`));
    if (c?.note) body.append(hint(`The DM’s note: ${c.note}`));
  });
}
