// What is in the dice drawer. Each character has its own history and saved rolls, which never leave this device.
import { type DiceExpr, parseDiceExpr } from "../../core/dice";
import { clamp } from "../../core/geo";
import { getFaces, isPhysical, setPhysical } from "../../core/physdice";
import { char, clear, el, onChar } from "../app/app";
import { closeSheet, sheet, toast } from "../app/sheets";
import { clearRolls, forgetRoll, keepRolls, rollStats, savedRolls, saveRoll } from "./dice/history";
import { exprWith } from "./dice/typed";
import { forSameCharacter, onRoll, type RollHistoryEntry, report } from "./report";
import { type ModeChoice, ROLL_MODES, type RollResult, rollAsk, rollModeWord, rollNote } from "./rolls";

export { exprWith } from "./dice/typed";

/** One saved roll. At most 24 are kept under "jwp_macros_" and the character's id, oldest first. */
export interface SavedRoll {
  name: string; // at most 32 characters, unique in any letter case
  expr: string; // as typed, at most 64 characters
}

const DICE = [4, 6, 8, 10, 12, 20, 100];
/** Rolls listed until all are asked for. */
const SHOWN = 8;
const NAME_MAX = 32;
const EXPR_MAX = 64;

// What the next press of a die rolls, for the page's life.
let count = 1;
let modifier = 0;
let mode: ModeChoice = 0;

let owner: string | null = null; // whose rolls are listed
let rolls: RollHistoryEntry[] = []; // newest first
let showsAll = false;

// ---------------------------------------------------------------- elements

function button(cls: string, words: string, act: () => void, name?: string): HTMLButtonElement {
  const made = el("button", cls, words);
  made.type = "button";
  if (name) made.ariaLabel = name;
  made.addEventListener("click", act);
  return made;
}

function row(cls: string, ...parts: (Node | string)[]): HTMLElement {
  const made = el("div", cls);
  made.append(...parts);
  return made;
}

/** A field for a whole number, which it holds within its limits and hands on when the player leaves it. */
function numberField(name: string, start: number, min: number, max: number, take: (n: number) => void) {
  const field = el("input", "short");
  Object.assign(field, { type: "number", min, max, value: start, ariaLabel: name });
  field.addEventListener("change", () => {
    const n = clamp(Number.parseInt(field.value, 10) || start, min, max);
    field.value = `${n}`;
    take(n);
  });
  field.addEventListener("focus", () => field.select());
  return field;
}
