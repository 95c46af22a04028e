// The dice's own colour, which the settings show without any dice.
import { palette } from "../../core/palette";
import type { DiceColor } from "../prefs";

/** The theme's series colour of each choice, counted from 0. Bone is the ink. */
const SERIES: ReadonlyMap<DiceColor, number> = new Map([
  ["oxblood", 1],
  ["slate", 2],
  ["umber", 3],
  ["verdigris", 4],
  ["brass", 5],
]);

/** The colour that the theme in force gives to the dice. */
export function bodyColor(choice: DiceColor): string {
  const { series, ink } = palette();
  return series[SERIES.get(choice) ?? -1] || ink;
}
