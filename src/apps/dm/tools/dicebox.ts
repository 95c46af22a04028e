// Dice for whatever nothing else rolls.
import { button, el, h, hint } from "../../../core/elements";
import { labelled, oneOf, textField } from "../../../core/fields";
import { painted } from "../../../core/repaint";
import { type DmRollResult, history, roll, show } from "../dice";

const DICE = ["d4", "d6", "d8", "d10", "d12", "d20", "d100"];
const SHOWN = 12;

const MODE_WORDS = { adv: " with advantage", dis: " with disadvantage" };

let typed = "1d20";
let mode: DmRollResult["mode"] = null;

/** Rolls in the mode that is switched on; false for what is no roll. */
function throwIt(expr: string, label: string): boolean {
  const res = roll(expr, mode);
  if (!res) return false;
  show(res, label + (res.mode ? MODE_WORDS[res.mode] : ""), res.expr.includes("d20") ? "check" : "dice");
  return true;
}

export function dice(): HTMLElement[] {
  const recent = h("ul", { class: "jw-list", "aria-label": "Recent rolls" });
  const redraw = painted(recent, () => {
    const lines = history
      .slice(0, SHOWN)
      .map(({ total, label, text }) =>
        h("li", { class: "line named" }, [el("span", null, `${label} · ${text}`), el("b", "num", total)]),
      );
    return lines.length ? lines : [el("li", "hint", "No rolls yet.")];
  });

  const quick = DICE.map((die) => {
    const made = button(die, () => throwIt(`1${die}`, die) && redraw(), "rolls");
    made.ariaLabel = `Roll a ${die}`;
    return made;
  });

  const refusal = h("p", { class: "jw-alert", role: "alert", hidden: true });
  const field = textField("Any roll (2d6+3, 4d6kh3, 1d20-1, 8d6)", typed, null, {
    maxlength: 60,
    autocapitalize: "off",
    autocomplete: "off",
    spellcheck: "false",
    oninput: () => {
      typed = field.value;
    },
    onkeydown: ({ key }) => key === "Enter" && rollTyped(),
  });
  const rollTyped = () => {
    typed = field.value.trim();
    const isRoll = throwIt(typed, typed);
    refusal.hidden = isRoll;
    refusal.textContent = isRoll ? "" : "That is not a roll this app can read. Try 2d6+3, or 1d20+5.";
    if (isRoll) redraw();
  };

  const modes = oneOf<typeof mode>(
    "Advantage",
    [
      [null, "Normal"],
      ["adv", "Advantage"],
      ["dis", "Disadvantage"],
    ],
    mode,
    (chosen) => {
      mode = chosen;
    },
  );

  return [
    h("div", { class: "jw-columns" }, [
      h("section", { class: "jw-stack" }, [
        h("div", { class: "dm-throw" }, quick),
        labelled(field),
        modes,
        button("Roll", rollTyped, "rolls primary block"),
        refusal,
        hint(
          "Advantage and disadvantage apply to a single d20. The dice tumble on screen unless the device asks for reduced motion.",
        ),
      ]),
      h("section", null, [el("h2", "jw-h2", "Recent rolls"), recent]),
    ]),
  ];
}
