// Typed rolls, which the drawer adds up itself, since they may keep only the highest or the lowest dice.
import type { DiceExpr, DiceTerm } from "../../../../core/dice";
import type { RollResult } from "../../../../core/dice/rolls";

const sum = (faces: readonly number[]) => faces.reduce((total, face) => total + face, 0);

/** The faces that count, best first where the term keeps some. */
function keptOf({ keep, high }: DiceTerm, faces: readonly number[]): readonly number[] {
  return keep ? [...faces].sort((a, b) => (high ? b - a : a - b)).slice(0, keep) : faces;
}

/** The result of a typed roll's faces, one list a dice term; `parts` word it: "4d6kh3 [2, 6, 3, 5] keeps 6, 5, 3", "+ 3". */
export function exprWith(
  parsed: DiceExpr,
  faces: readonly (readonly number[])[],
): { res: RollResult; parts: string[] } {
  const { terms, mod, text } = parsed;
  const parts = terms.map((term, i) => {
    const rolled = faces[i] ?? [];
    const { n, sides, sign, keep, high } = term;
    const joint = sign < 0 ? "- " : i ? "+ " : "";
    const rule = keep ? `k${high ? "h" : "l"}${keep}` : "";
    const kept = keep ? ` keeps ${keptOf(term, rolled).join(", ")}` : "";
    return `${joint}${n}d${sides}${rule} [${rolled.join(", ")}]${kept}`;
  });
  if (mod) parts.push(`${mod < 0 ? "-" : "+"} ${Math.abs(mod)}`);
  const keep = sum(terms.map((term, i) => term.sign * sum(keptOf(term, faces[i] ?? []))));
  return { res: { total: keep + mod, rolls: faces.flat(), expr: text, note: "", keep, bonus: mod }, parts };
}
