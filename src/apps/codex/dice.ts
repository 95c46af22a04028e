// Dice in records: rolled, thrown on screen and shown on a card.

import { parseDiceExpr } from "../../core/dice";
import { rollDice } from "../../core/dice/fall";
import { button } from "../../core/elements";
import { rollCard, throwDice } from "../shared/rollcard";
import { toast } from "../shared/shell";

export interface CodexRoll {
  total: number;
  rolls: number[]; // every face in order
  expr: string; // as the dice grammar spells it
  mod: number; // sum of the plain numbers
  label: string; // what it was for; may be empty
  mode: ""; // never two d20s
}

const HISTORY_MAX = 20;
const CARD_MS = 9000;

let rolled: CodexRoll[] = [];

/** Rolls an expression at once; the dice on screen and the card follow. Null, with a toast, when it cannot be read. */
export function rollExpr(expr: string | null | undefined, label?: string): CodexRoll | null {
  const read = parseDiceExpr(expr ?? "");
  if (!read) {
    toast("That cannot be rolled.", { kind: "warn" });
    return null;
  }
  const { faces, total } = rollDice(read);
  const roll: CodexRoll = { total, rolls: faces.flat(), expr: read.text, mod: read.mod, label: label ?? "", mode: "" };
  rolled = [roll, ...rolled].slice(0, HISTORY_MAX);
  card.noteOpener();
  void throwDice(roll, d20Of(roll) === null ? "damage" : "attack").then(() => showCard(roll));
  return roll;
}

/** The face of a roll that begins with a single d20; null for any other. */
const d20Of = ({ expr, rolls }: CodexRoll) => (/^1d20(?!\d)/.test(expr) ? rolls[0]! : null);

/** The last 20 rolls, newest first. */
export function rollHistory(): CodexRoll[] {
  return structuredClone(rolled);
}

/** The card of the last roll. */
export const card = rollCard("cxRoll", CARD_MS);

function showCard(roll: CodexRoll): void {
  const { label, expr, total, rolls, mod } = roll;
  const added = mod ? ` ${mod < 0 ? "−" : "+"} ${Math.abs(mod)}` : "";
  card.show({
    title: label || "Roll",
    expr,
    total,
    working: rolls.join(" · ") + added,
    natural: d20Of(roll),
    acts: [button("Roll again", () => void rollExpr(expr, label)), button("Done", card.hide, "quiet")],
  });
}
