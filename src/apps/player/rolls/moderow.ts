// The row that chooses disadvantage, neither or advantage.
import { type ModeChoice, ROLL_MODES } from "../../../core/dice/rolls";
import { markChoice, oneOf } from "../../../core/fields";

/** The row, in long or short words. */
export function modeRow(words: "long" | "short", now: ModeChoice, onPick: (mode: ModeChoice) => void): HTMLElement {
  const choices = ROLL_MODES.map(([mode, long, short]) => [mode, words === "long" ? long : short] as const);
  const made = oneOf("Roll mode", choices, now, onPick);
  made.classList.add("modes");
  if (words === "short") for (const [i, [, long]] of ROLL_MODES.entries()) made.children[i]!.ariaLabel = long;
  return made;
}

/** Marks the mode in force on such a row: a roll uses it up. */
export function showMode(row: Element, now: ModeChoice): void {
  markChoice(
    row,
    ROLL_MODES.findIndex(([mode]) => mode === now),
  );
}
