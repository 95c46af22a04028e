// What a character adds to a hit that it has just made.

import type { Sheet } from "../../rules/types";
import { effectOf } from "../effects";
import { type FeatureHolder, featureRule } from "../features";
import type { Option } from "../options";
import { slotCostOf, slotPoolsOf } from "./spells";

/** What joins a hit that has been dealt: it needs no roll to hit, and no part of the turn. */
const ADDED = { slot: "free", kind: "attack", autoHit: true, targets: 1, darts: 1, adds: true } as const;

/** Dice for whoever was just hit with a weapon. Without types of their own they have that of the first weapon. */
export function addedStrike(
  opt: Option,
  { who, weapons }: { who: FeatureHolder; weapons: readonly Option[] },
  ...types: readonly string[]
): Option {
  const type = types[0] ?? weapons[0]?.dmg[0]?.type ?? null;
  return {
    ...opt,
    ...ADDED,
    range: null,
    once: true,
    ...(!types.length && { magic: weapons[0]?.magic === true }),
    dmg: [{ dice: featureRule(opt.name)?.hurts?.(who) ?? "", type }],
    ...(types.length > 1 && { types: [...types] }),
  };
}

/** A pact slot's dice for whoever was just hit. */
export function eldritchSmite(s: Sheet, opt: Option): Option {
  const pools = slotPoolsOf(s).filter(({ pact }) => pact);
  const level = (pools[0]?.slots.findLastIndex((n) => n > 0) ?? -1) + 1;
  if (!level) return opt;
  return {
    ...opt,
    ...ADDED,
    range: null,
    once: true,
    dmg: [{ dice: `${1 + level}d8`, type: "force" }],
    onHit: effectOf({ conds: ["prone"], cells: 3 }),
    cost: slotCostOf(s, level, pools),
    perSlot: { dice: "1d8", most: 1 + level },
  };
}

/** 2014: a slot's dice for whoever was just hit. In 2024 it is a spell. */
export function divineSmite(s: Sheet, opt: Option): Option {
  const pools = slotPoolsOf(s);
  if (!pools.length) return opt;
  return {
    ...opt,
    ...ADDED,
    range: { reach: 5 },
    dmg: [{ dice: "2d8", type: "radiant" }],
    riders: [{ label: "if the target is a fiend or an undead", when: "ask", dice: "1d8", type: "radiant" }],
    cost: slotCostOf(s, 1, pools),
    perSlot: { dice: "1d8", most: 5 },
  };
}
