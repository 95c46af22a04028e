// The typed rolls of the drawer: the field for them, and those that the character has saved.

import { parseDiceExpr } from "../../../../core/dice";
import { button, el, hint, row } from "../../../../core/elements";
import { char } from "../../app/app";
import { closeSheet, sheet, toast } from "../../app/sheets";
import { forgetRoll, savedRolls, saveRoll } from "./history";
import { rollTyped } from "./result";

const NAME_MAX = 32;
const EXPR_MAX = 64;

const parse = (expr: string) => parseDiceExpr(expr, { allowKeep: true });

// ---------------------------------------------------------------- typing one

const field = el("input", "wide num");
Object.assign(field, {
  type: "text",
  placeholder: "2d6+1d4+3",
  maxLength: EXPR_MAX,
  autocomplete: "off",
  autocapitalize: "off",
  spellcheck: false,
  enterKeyHint: "go",
  ariaLabel: "dice to roll, like 2d6+1d4+3 or 4d6kh3",
});
field.setAttribute("autocorrect", "off");

/** Never hidden, or screen readers would not hear what comes into it. */
const said = el("div", "dice-said");
said.id = "diceSaid";
said.setAttribute("aria-live", "polite");

/** Says what is wrong with the typed roll; "" when nothing is. */
function complain(why: string): void {
  said.replaceChildren(...(why ? [el("p", "hint warn", why)] : []));
  field.setAttribute("aria-invalid", `${why !== ""}`);
}

function rollField(): void {
  const typed = field.value.trim();
  const parsed = parse(typed);
  if (!typed) complain("Type the dice to roll, like 2d6+1d4+3.");
  else if (!parsed) complain("Not a roll - try 2d6+1d4+3 or 4d6kh3 (60 dice at most, d2 to d100).");
  else {
    complain("");
    if (document.documentElement.classList.contains("kb-open")) field.blur(); // it would cover the result
    void rollTyped(parsed);
  }
}

function saveField(): void {
  const expr = field.value.trim();
  if (parse(expr)) askName(expr);
  else complain(expr ? "Not a roll - try 2d6+1d4+3 or 4d6kh3." : "Type the roll first, then Save.");
}

/** The field with its buttons, and the line for what is wrong. */
export function typedRow(): HTMLElement[] {
  const form = el("form", "row");
  const roll = el("button", "rolls", "Roll");
  const save = button("Save", saveField);
  save.ariaLabel = "Save this roll";
  form.append(field, roll, save);
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    rollField();
  });
  field.setAttribute("aria-describedby", said.id);
  field.addEventListener("input", () => complain(""));
  complain("");
  return [form, said];
}

// ---------------------------------------------------------------- saving it

function askName(expr: string): void {
  const owner = char?.id ?? null;
  sheet("Save this roll", (body) => {
    const name = el("input", "wide");
    Object.assign(name, {
      type: "text",
      placeholder: "a name, like Smite",
      maxLength: NAME_MAX,
      enterKeyHint: "done",
      ariaLabel: "Name for this roll",
    });
    const save = () => {
      const given = (name.value.trim() || expr).slice(0, NAME_MAX);
      saveRoll(owner, { name: given, expr });
      closeSheet();
      drawSaved();
      toast(`saved ${given}`);
    };
    name.addEventListener("keydown", (event) => {
      if (event.key !== "Enter" || event.isComposing) return;
      event.preventDefault();
      event.stopPropagation(); // in a sheet, Enter would only leave the field
      save();
    });
    body.append(hint(expr), row(name, button("Save", save, "primary")));
    setTimeout(() => name.focus(), 60);
  });
}

// ---------------------------------------------------------------- the saved ones

/** The character's saved rolls, each a press to roll. */
export const savedList: HTMLElement = el("div", "chips");
savedList.setAttribute("role", "group");
savedList.ariaLabel = "Saved rolls";

/** Draws the saved rolls of the open character. */
export function drawSaved(): void {
  const id = char?.id ?? null;
  const chips = savedRolls(id).map(({ name, expr }) => {
    const roll = button(name, () => rollSaved(name, expr), "rolls");
    roll.title = expr;
    roll.ariaLabel = `Roll ${name}, ${expr}`;
    const forget = button("×", () => {
      forgetRoll(id, name);
      drawSaved();
      savedList.querySelector("button")?.focus({ preventScroll: true }); // the pressed one is gone
      toast(`forgot ${name}`);
    });
    forget.ariaLabel = `Forget ${name}`;
    const chip = el("span", "chip");
    chip.append(roll, forget);
    return chip;
  });
  savedList.replaceChildren(...(chips.length ? chips : [hint("Type a roll and press Save to keep it here.")]));
}

function rollSaved(name: string, expr: string): void {
  const parsed = parse(expr);
  if (parsed) void rollTyped(parsed, name);
  else toast(`cannot roll "${expr}"`, "bad");
}
