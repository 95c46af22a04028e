// What protects the character, on the Sheet tab and in the build, and its inspiration.

import { button, h, hint } from "../../../core/elements";
import type { Sheet } from "../../../rules/types";
import { edit } from "../app/edit";
import { toast } from "../app/sheets";
import { type Live, say } from "./pips";
import { hasResourceful, inspirationName } from "./rests/rest";

/** The button that takes and spends inspiration, with its rule. */
export function inspirationRow(s: Sheet): Live {
  const name = inspirationName(s.char);
  const is2024 = s.char.edition === "one";
  const flip = () => {
    const c = edit((open) => {
      open.inspiration = !open.inspiration;
    });
    const use = is2024
      ? "reroll one die you just rolled and use the new roll"
      : "advantage on one attack roll, saving throw or ability check";
    if (c) toast(c.inspiration ? `${name} gained` : `${name} spent - ${use}`);
  };
  const toggle = button("", flip);
  const use = is2024 ? "to reroll any one die you roll" : "for advantage on one attack, save or check";
  const more = hasResourceful(s) ? "; Resourceful gives it after every long rest." : ".";
  const rule = hint(`Spend it ${use}. The DM gives it${more}`);
  rule.classList.add("tight");
  const made = h("div", { class: "stack" }, [toggle, rule]);
  const show = () => {
    const isHeld = !!s.char.inspiration;
    say(toggle, `${name}: ${isHeld ? "yes - tap to spend" : "none - tap if you gain it"}`);
    if (toggle.ariaPressed !== `${isHeld}`) toggle.ariaPressed = `${isHeld}`;
  };
  show();
  return { made, show };
}
