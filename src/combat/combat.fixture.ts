// For tests: a token and an option with what the test is about.
import type { ConditionEntry, ConditionId, Mini } from "../core/board/types";
import type { Option } from "./options";

/** A token with what the test is about. Conditions may be written as ids. */
export function mini({
  conds,
  ...given
}: Partial<Omit<Mini, "conds">> & { conds?: (ConditionId | ConditionEntry)[] } = {}): Mini {
  return {
    id: "goblin",
    name: "Goblin",
    gx: 0.5,
    gy: 0.5,
    cells: 1,
    color: "#888888",
    ...(conds && { conds: conds.map((c) => (typeof c === "string" ? { id: c, rounds: null, save: null } : c)) }),
    ...given,
  };
}

/** An option with what the test is about. */
export function option(given: Partial<Option> = {}): Option {
  return { id: "m:test", name: "Test", slot: "action", kind: "effect", range: null, dmg: [], text: "", ...given };
}
