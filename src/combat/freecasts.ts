// How often a spell that a feat, species or book gives may be cast without a slot. The Cast sheet and the fight offer the same.
import type { GrantEntry } from "../catalogue/rows";
import type { RestKind } from "../core/bus/types";
import type { Sheet } from "../rules/types";

/** The casts that need no slot. */
export interface FreeUse {
  max: number; // uses, or 0 without end
  back: RestKind | null; // the rest that brings them back
  ritual: boolean; // only as a ritual
}

/** What a grant's words allow; null for a spell that is only kept prepared. `prof` is the proficiency bonus. */
export function freeUse({ use, per, how }: Pick<GrantEntry, "use" | "per" | "how">, prof: number): FreeUse | null {
  const max = per === "pb" ? prof : per || 1;
  switch (use) {
    case "will":
      return { max: 0, back: null, ritual: false };
    case "ritual":
      return { max: 0, back: null, ritual: true };
    case "rest":
      return { max, back: "short", ritual: false };
    case "daily":
      return { max, back: "long", ritual: false };
    default:
      return how === "known" || how === "prepared" ? null : { max, back: "long", ritual: false };
  }
}

/** The key of a grant's free casts in the character's `res`. */
export const grantKey = (grant: string, name: string) => `feat:${grant}:${name}`;

/** The keys in `res` that a short rest clears: grants that come back with it. */
export function shortRestCasts({
  grantCasting,
  classFreeCasts,
}: Pick<Sheet, "grantCasting" | "classFreeCasts">): string[] {
  const ofGrants = grantCasting.flatMap(({ key, spells }) =>
    spells.filter(({ use }) => use === "rest").map(({ name }) => grantKey(key, name)),
  );
  return [...ofGrants, ...classFreeCasts.filter(({ back }) => back === "short").map(({ key }) => key)];
}
