// What the open character has spent of a resource, and why it may not use it now.

import type { CharacterRecord } from "../../../../character/types";
import { wholeNumber } from "../../../../character/values";
import { downOf } from "../../../../combat/down";
import { own } from "../../../../rules/tables";
import type { ResourceEntry, Sheet } from "../../../../rules/types";
import { char } from "../../app/app";

type Resource = Pick<ResourceEntry, "key" | "max">;

/** The open character, as long as it is the one of this sheet: another may have opened before the tab was drawn anew. */
export const ownerOf = (s: Pick<Sheet, "char">): CharacterRecord | null => (char?.id === s.char.id ? char : null);

/** Uses spent, or points of a pool. */
export const spentOf = (c: CharacterRecord, { key, max }: Resource): number =>
  Math.min(max, wholeNumber(own(c.res, key), 0));

/** Uses left, or points of a pool. */
export const leftOf = (c: CharacterRecord, r: Resource): number => r.max - spentOf(c, r);

/** Notes how many uses are spent. */
export function setSpent(c: CharacterRecord, { key, max }: Resource, spent: number): void {
  c.res = { ...c.res, [key]: Math.min(max, Math.max(0, spent)) };
}

/** Notes further uses as spent. */
export function useResource(c: CharacterRecord, r: Resource, uses = 1): void {
  setSpent(c, r, spentOf(c, r) + uses);
}

/** Why a character can do nothing at all: "dead", or `unconscious`; "" when it can. */
export function helpless(c: CharacterRecord, unconscious: string): string {
  const down = downOf(c);
  return !down ? "" : down.dead ? "dead" : unconscious;
}
