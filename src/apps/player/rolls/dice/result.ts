// What the drawer rolls, and where it shows what came out. No card and no toast: the drawer says it itself.

import type { DiceExpr } from "../../../../core/dice";
import {
  type ModeChoice,
  ROLL_MODES,
  type RollResult,
  rollAsk,
  rollModeWord,
  rollNote,
} from "../../../../core/dice/rolls";
import { button, el } from "../../../../core/elements";
import { getFaces } from "../../../../core/physdice";
import { forSameCharacter, report } from "../report";
import { exprWith } from "./typed";

/** The drawer's last result. It is announced, and kept while the drawer is closed. */
export const resultArea: HTMLElement = el("div");
resultArea.id = "diceResult";
resultArea.setAttribute("role", "status");

/** Shows a result. `again` asks for the faces of real dice; a typed result has no such way on. */
function show(name: string, res: RollResult, line: readonly string[], again: () => void): void {
  const hadFocus = resultArea.contains(document.activeElement);
  const words = el("span", "dr-line num", line.filter(Boolean).join("  "));
  if (name) words.prepend(el("b", "dr-name", name));
  resultArea.replaceChildren(el("b", "dr-total", res.total), words);
  if (!res.phys) {
    const typeIt = button("✎", again, "quiet");
    typeIt.title = "I rolled real dice";
    typeIt.ariaLabel = "I rolled real dice - type what they show";
    resultArea.append(typeIt);
  }
  // The pressed button is gone, and the keyboard would have to start from the top of the page.
  if (hadFocus) resultArea.closest('[role="dialog"]')?.querySelector("button")?.focus({ preventScroll: true });
  resultArea.scrollIntoView?.({ block: "nearest" });
}

/** Rolls dice of one kind. The mode counts only for a single d20. */
export async function rollDice(n: number, sides: number, flat: number, mode: ModeChoice, ask = false): Promise<void> {
  const expr = `${n}d${sides}${flat ? `${flat > 0 ? "+" : ""}${flat}` : ""}`;
  const word = ROLL_MODES.find(([value]) => value === mode)?.[1];
  const unused = sides === 20 && n > 1 && mode ? `${word} applies to a single d20 - rolled normally` : "";
  const label = ask ? `${expr} - re-entered` : `d${sides}`;
  const res = await forSameCharacter(rollAsk(expr, { adv: mode > 0, dis: mode < 0 }, { label, ask }));
  if (!res) return;
  void report(res, "dice", ask ? "re-entered" : "");
  const words = `${rollModeWord(res)} ${rollNote(res)}`.trim();
  show("", res, [expr, `[${res.rolls.join(", ")}]`, words, unused], () => void rollDice(n, sides, flat, mode, true));
}

/** Rolls what the player typed, now or when it was saved under `name`. */
export async function rollTyped(parsed: DiceExpr, name = "", ask = false): Promise<void> {
  const { text } = parsed;
  const label = ask ? `${text} - re-entered` : name || "Dice";
  const got = await forSameCharacter(getFaces(parsed, { label, expr: text, ask, noDigital: ask }));
  if (!got) return;
  const { res, parts } = exprWith(parsed, got.faces);
  if (got.phys) res.phys = true;
  if (got.summed.length) parts.push("(a sum was typed; the dice shown add up to it)");
  void report(res, "dice", ask ? "re-entered" : name);
  show(name, res, parts, () => void rollTyped(parsed, "", true));
}
