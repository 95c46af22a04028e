// The conditions and marks that a creature on the board has, and what groups of them mean.

import type { ConditionEntry, ConditionId, Mini } from "../core/board/types";

/** Conditions that take a creature's actions and reactions. */
export const INCAP: readonly ConditionId[] = ["incapacitated", "stunned", "paralyzed", "unconscious", "petrified"];
/** Conditions that hold a creature in place. */
export const SPEED_ZERO: readonly ConditionId[] = ["grappled", "restrained"];

/** Conditions under which a creature does not move at all, whatever else holds it. */
const LIFELESS: readonly ConditionId[] = ["unconscious", "paralyzed", "petrified"];

/** A creature's conditions as entries. Another window may write a bare id. */
export function conditionsOf(m: Pick<Mini, "conds"> | null | undefined): ConditionEntry[] {
  const list: readonly (ConditionEntry | ConditionId)[] = m?.conds ?? [];
  return list.map((entry) => (typeof entry === "string" ? { id: entry, rounds: null, save: null } : entry));
}

/** The conditions that take a creature's speed, in words; "" while it can move. */
export function heldBy(m: Pick<Mini, "conds"> | null | undefined): string {
  const ids = conditionsOf(m).map(({ id }) => id);
  return LIFELESS.find((id) => ids.includes(id)) ?? ids.filter((id) => SPEED_ZERO.includes(id)).join(", ");
}

/** Whether a token carries a mark that this attacker laid; one whose setter nobody noted counts for all. */
export function markedBy(
  target: Mini | null | undefined,
  mark: string,
  by: Pick<Mini, "id"> | null | undefined,
): boolean {
  const setter = Object.entries(target?.markBy ?? {}).find(([name]) => name.toLowerCase() === mark.toLowerCase())?.[1];
  return hasMark(target, mark) && (!setter || setter === by?.id);
}

/** Whether a token carries a mark, in any letter case. */
export function hasMark(m: Pick<Mini, "marks"> | null | undefined, name: string): boolean {
  return (m?.marks ?? []).some((mark) => mark.toLowerCase() === name.toLowerCase());
}
