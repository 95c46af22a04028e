// The Tools tab: generators, the rules to look up, and dice.
import { h } from "../../core/elements";
import { type Choices, oneOf } from "../../core/fields";
import type { Drawn } from "../../core/repaint";
import { shell } from "../shared/shell";
import { dice } from "./tools/dicebox";
import { generators } from "./tools/generators";
import { rules } from "./tools/lookup";

const VIEWS = { gen: generators, rules, dice };

const NAMES: Choices<keyof typeof VIEWS> = [
  ["gen", "Generators"],
  ["rules", "Rules"],
  ["dice", "Dice"],
];

let view: keyof typeof VIEWS = "gen";

/** What stands in the tab. */
export function draw(): Drawn {
  const show = (chosen: typeof view) => {
    view = chosen;
    shell()?.rerender("tools");
  };
  return [h("div", { class: "jw-stack" }, [oneOf("Tools", NAMES, view, show), ...VIEWS[view]()])];
}
