// What some class features change in the numbers of a sheet: saving throws, speed and scores.
import { ABILS, editionOf } from "../../catalogue/data";
import type { AbilityKey, Edition } from "../../catalogue/rows";
import type { Sheet } from "../types";

/** What one feature changes from a class level on. */
interface ClassGrowth {
  cls: string;
  edition?: Edition; // the printing that has the feature; both when absent
  level: number;
  saves?: readonly AbilityKey[]; // made proficient
  speed?: number; // feet more, but in heavy armour
  scores?: { of: readonly AbilityKey[]; by: number; max: number };
}

const GROWTH: readonly ClassGrowth[] = [
  { cls: "barbarian", edition: "classic", level: 20, scores: { of: ["str", "con"], by: 4, max: 24 } }, // Primal Champion
  { cls: "barbarian", edition: "one", level: 20, scores: { of: ["str", "con"], by: 4, max: 25 } },
  { cls: "monk", level: 14, saves: ABILS }, // Diamond Soul, Disciplined Survivor
  { cls: "monk", edition: "one", level: 20, scores: { of: ["dex", "wis"], by: 4, max: 25 } }, // Body and Mind
  { cls: "ranger", edition: "one", level: 6, speed: 10 }, // Roving
  { cls: "rogue", level: 15, saves: ["wis"] }, // Slippery Mind
  { cls: "rogue", edition: "one", level: 15, saves: ["cha"] },
];

/** What the character's classes have brought so far. */
export function classGrowth({ classEntries }: Pick<Sheet, "classEntries">): ClassGrowth[] {
  return GROWTH.filter(({ cls, edition, level }) =>
    classEntries.some(
      (entry) =>
        entry.def?.name.trim().toLowerCase() === cls &&
        entry.level >= level &&
        (!edition || editionOf(entry.def) === edition),
    ),
  );
}
