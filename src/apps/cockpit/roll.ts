// The dice that fall in the DM's window.
import type { RollMode } from "../../combat/modes";
import { flatValue } from "../../combat/options";
import type { DiceTotal } from "../../core/bus/types";
import { parseDiceExpr } from "../../core/dice";
import { rollDice } from "../../core/dice/fall";
import type { Die } from "./turns";

/** Rolls an expression, never below 0. With a mode its d20 falls twice. A plain number needs no dice. */
export function roll(expr: string, mode: RollMode, die: Die): DiceTotal {
  const read = parseDiceExpr(expr);
  if (!read) return { total: Math.max(0, flatValue(expr) ?? 0), faces: [] };
  const { faces, total } = rollDice(read, mode, die);
  return { total: Math.max(0, total), faces: faces.flat() };
}
