// What the faces of a rolled die say.
import type { SolidFace, SolidSides } from "./shapes";

/** One die of a roll. */
export interface TrayDie {
  sides: SolidSides; // the solid it is drawn on
  value: number | null; // face it lands on; null for any, on a solid that is not its own
  label: string; // text of the landing face
  pct?: "tens" | "units"; // one of the two dice of a d100
  real?: number; // faces of the die that was rolled; absent for a d100
  dropped?: boolean; // the d20 of a pair that does not count
}

/** The text of a face that the die does not land on. */
export function labelFor(die: TrayDie, face: SolidFace): string {
  if (die.pct === "units") return String(face.num - 1);
  if (die.pct === "tens") return face.num === 1 ? "00" : String((face.num - 1) * 10);
  if (die.value !== null) return String(face.num);
  // A die of an odd size borrows a solid, and no face but the landing one may show what was rolled.
  const real = die.real ?? die.sides;
  const number = ((face.num - 1) % real) + 1;
  return String(number === Number(die.label) ? (number % real) + 1 : number);
}
