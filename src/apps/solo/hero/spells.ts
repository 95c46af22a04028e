// Spells as a fight for one sees them, read from their rows' own words.
import type { AbilityKey, SpellRow } from "../../../catalogue/rows";
import { beamsAt } from "../../../combat/cantrip";
import { spellHeal } from "../../../combat/spelloptions";
import type { RestKind } from "../../../core/bus/types";
import { upcastTargets } from "../../../core/dice/upcast";

/** How a spell plays in a fight. `mod`, `atk` and `dc` are those of a feat, species or book that gives it, if not the hero's. */
export type SpellShape = SpellCommon &
  (
    | { kind: "heal"; dice: string; addMod: boolean; mod?: number } // with the casting modifier
    | ({ kind: "attack"; marks: boolean; atk?: number } & SpellDamage) // a hit helps the next attack
    | ({ kind: "save"; save: AbilityKey; half: boolean; dc?: number } & SpellDamage) // half on a success
    | ({ kind: "auto" } & SpellDamage) // never misses
    | { kind: "other" } // of no use there
  );

export interface SpellCommon {
  name: string;
  level: number; // 0 for a cantrip
  time: "action" | "bonus" | null; // null for anything slower or a reaction
  upcast: string | null; // dice added a slot level above its own
  cantripScale: boolean; // a cantrip that grows with the hero
  free?: { max: number; per: RestKind }; // casts that take no slot, and the rest that brings them back
}

export interface SpellDamage {
  dice: string;
  type: string; // of damage
  rays: number; // separate ones, 1 to 4
  more?: number; // of them for each slot level above its own
  area: boolean; // hits every foe
}

const MORE_A_SLOT = /increases? by (\d*d\d+) for (?:each|every) (?:spell )?slot (?:level )?above/i;
const GROWS = /increases? by \d*d\d+ when you reach/i;
const RAYS = /\b(two|three|four) (?:glowing )?(?:rays|darts|beams)\b/i;
const MARKS = /next attack roll (?:made )?against/i;

/** A spell as a fight sees it, in the hands of a hero of this level; null without one. */
export function spellShape(spell: SpellRow | null | undefined, level = 1): SpellShape | null {
  if (!spell) return null;
  const text = (spell.description ?? "").replace(/\s+/g, " ");
  const common: SpellCommon = {
    name: spell.name,
    level: spell.level ?? 0,
    time: timeOf(spell.casting_time ?? ""),
    upcast: MORE_A_SLOT.exec(text)?.[1] ?? null,
    cantripScale: !spell.level && GROWS.test(text),
  };
  const healing = common.time && spellHeal(spell, 0, 0);
  if (healing) return { ...common, kind: "heal", dice: healing.dice, addMod: healing.withMod };

  const { cast } = spell;
  const dice = cast?.dmg?.[0]?.dice?.replace(/\s/g, "");
  if (!cast || !dice || common.time !== "action") return { ...common, kind: "other" };
  // A cantrip's beams grow with its caster; the text counts those of later levels too.
  const rays = beamsAt(text, level) || ["two", "three", "four"].indexOf(RAYS.exec(text)?.[1]?.toLowerCase() ?? "") + 2;
  const above = upcastTargets(spell, common.level + 1);
  const damage: SpellDamage = {
    dice,
    type: cast.dmg?.[0]?.type ?? "",
    rays: Math.max(1, rays),
    ...(above && above.what !== "target" && { more: above.n }),
    area: Boolean(spell.area),
  };
  if (cast.attack) return { ...common, kind: "attack", ...damage, marks: MARKS.test(text) };
  if (!cast.save) return { ...common, kind: "auto", ...damage };
  const save = cast.save.slice(0, 3).toLowerCase() as AbilityKey;
  return { ...common, kind: "save", ...damage, save, half: cast.halfOnSave === true };
}

function timeOf(castingTime: string): SpellCommon["time"] {
  if (/bonus/i.test(castingTime)) return "bonus";
  return /action/i.test(castingTime) && !/reaction/i.test(castingTime) ? "action" : null;
}
