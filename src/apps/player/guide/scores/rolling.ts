// Rolling six ability scores, and telling the table of every one.
import type { CharacterRecord } from "../../../../character/types";
import { type DiceSource, getFacesEach } from "../../../../core/physdice";
import { savedPlayerName } from "../../app/about/name";
import { bus } from "../../app/app";

/** One rolled score. */
export interface ScoreRoll {
  faces: number[]; // four dice, as they fell
  total: number; // of the highest three
  phys: boolean; // typed from real dice
}

const EXPR = "4d6kh3";
const DICE: DiceSource = [{ n: 4, sides: 6, keep: 3, high: true }];

/** Rolls six scores one after another, under the label that each is given; null when a dice box was closed. */
export async function rollSix(label: (i: number) => string): Promise<ScoreRoll[] | null> {
  const asked = Array.from({ length: 6 }, (_, i) => ({
    parsed: DICE,
    opts: { label: label(i), expr: "4d6, the lowest dropped" },
  }));
  const got = await getFacesEach(asked);
  return (
    got?.map(({ faces, phys }) => {
      const dice = faces[0] ?? [];
      return { faces: dice, phys, total: dice.reduce((sum, face) => sum + face, 0) - Math.min(...dice) };
    }) ?? null
  );
}

/** Reports each score to the DM, without a card or dice on this phone. */
export function announceRolls(c: CharacterRecord, rolls: readonly ScoreRoll[]): void {
  const set = c.rolledSets ?? 1;
  for (const [i, { faces, total, phys }] of rolls.entries())
    bus.send({
      t: "roll:report",
      who: (c.name || savedPlayerName() || "player").slice(0, 40),
      ...(c.id && { owner: c.id }),
      expr: EXPR,
      total,
      rolls: faces,
      kind: "ability score",
      note: `Score ${i + 1} of 6${set > 1 ? `, set ${set}` : ""} (4d6, the lowest dropped)`,
      ...(phys && { src: "phys" as const }),
    });
}
