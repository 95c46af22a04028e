// The dice that fall in the DM's window.
import type { RollMode } from "../../combat/modes";
import type { DiceTotal } from "../../core/bus/types";
import { parseDiceExpr } from "../../core/dice";
import type { Die } from "./turns";

/** Rolls an expression, never below 0. With a mode its d20 falls twice. A plain number needs no dice. */
export function roll(expr: string, mode: RollMode, die: Die): DiceTotal {
  const { terms, mod } = parseDiceExpr(expr) ?? { terms: [], mod: Number(expr) || 0 };
  const faces: number[] = [];
  let total = mod;
  for (const { n, sides, sign } of terms) {
    const isPair = mode !== "" && sides === 20;
    const fallen = Array.from({ length: isPair ? 2 : n }, () => die(sides));
    faces.push(...fallen);
    const counted = isPair ? Math[mode === "adv" ? "max" : "min"](...fallen) : fallen.reduce((a, b) => a + b, 0);
    total += sign * counted;
  }
  return { total: Math.max(0, total), faces };
}
