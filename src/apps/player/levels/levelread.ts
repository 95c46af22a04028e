// What a class gives at one of its own levels, reached or not, read off its rows. Pure.

import { SPELL_ORD } from "../../../catalogue/data";
import type { AbilityMap, BackgroundRow, ClassRow, SubclassRow } from "../../../catalogue/rows";
import type { CharacterRecord } from "../../../character/types";
import { nameKey } from "../../../rules/grants";
import { castingOne } from "../../../rules/sheet/casting";
import {
  casterLevelContribution,
  classGrantsAt,
  grantedSpells,
  isPact,
  withBackgroundList,
} from "../../../rules/spellcasting";
import type { CastingClass, GrantedSpell, Sheet } from "../../../rules/types";

/** A feature that a level brings. */
export interface GainedFeature {
  name: string;
  text: string;
  src: string; // the class or subclass
  slot?: boolean; // a class's own words on the subclass to choose
}

/** A class's spellcasting at one of its levels. */
export interface ClassCasting
  extends Pick<
    CastingClass,
    | "listName"
    | "maxLevel"
    | "cantripsMax"
    | "hasCantrips"
    | "knownMax"
    | "preparedMax"
    | "prepares"
    | "listKey"
    | "max"
    | "secrets"
    | "book"
    | "bookMax"
    | "savant"
    | "swap"
    | "pact"
    | "adds"
  > {
  slots: number[]; // from spell level 1; a missing entry counts 0
  granted: GrantedSpell[]; // always prepared
  expanded: GrantedSpell[]; // only widen what may be picked
}

/** A shorter text only says that a subclass feature arrives. */
const SLOT_TEXT = 60;

/** The features that arrive at exactly this level, the class's first. Mere announcements of subclass features are left out. */
export function featuresAt(cls: ClassRow | null, subclass: SubclassRow | null, level: number): GainedFeature[] {
  if (!cls) return [];
  const own = (cls.features ?? []).filter(
    (feature) => feature.level === level && !(feature.subclass_feature && (feature.text ?? "").length < SLOT_TEXT),
  );
  const further = (subclass?.features ?? []).filter((feature) => feature.level === level);
  return [
    ...own.map(({ name, text, subclass_feature }) => ({
      name,
      text: text ?? "",
      src: cls.name,
      slot: subclass_feature === true,
    })),
    ...further.map(({ name, text }) => ({ name, text: text ?? "", src: subclass?.name ?? "" })),
  ];
}

/** The spellcasting at a level; null for a class that never casts, by itself or through the subclass. */
export function castingAt(
  cls: ClassRow | null,
  subclass: SubclassRow | null,
  level: number,
  mods: Partial<AbilityMap<number>>,
  bg: BackgroundRow | null,
  spellOptions: CharacterRecord["spellOptions"],
): ClassCasting | null {
  const numbers = castingOne(cls, subclass, level, mods);
  if (!numbers) return null;
  const { def, ownSlots, ...counts } = numbers;
  const spells = grantedSpells(subclass, level, spellOptions).map((spell) => ({ ...spell, subclass: subclass?.name }));
  const held = new Set(spells.map(({ name }) => nameKey(name)));
  const ofClass = classGrantsAt(cls, level).filter(({ name }) => !held.has(nameKey(name)));
  return {
    ...counts,
    listName: def.spellcasting?.list || def.name,
    pact: isPact(def),
    adds: casterLevelContribution(def, level),
    slots: ownSlots,
    granted: [...spells.filter(({ kind }) => kind === "granted"), ...ofClass],
    expanded: withBackgroundList(
      spells.filter(({ kind }) => kind === "expanded"),
      bg,
    ),
  };
}

/**
 * What level `next` of the first class changes in its spellcasting: " · +1 cantrip, +1 known". "" for nothing, and for a
 * mix of casters.
 */
export function spellDeltaSummary(s: Sheet, next: number): string {
  if (!s.casting || s.casting.multiclass) return "";
  const at = (level: number) => castingAt(s.cls, s.subclass, level, s.mods, null, s.char.spellOptions);
  const [before, after] = [at(next - 1), at(next)];
  if (!before || !after) return "";
  const cantrips = after.cantripsMax - before.cantripsMax;
  const spells = after.max - before.max;
  const parts = [
    cantrips > 0 && `+${cantrips} cantrip`,
    spells > 0 && `+${spells} ${after.prepares ? "prepared" : "known"}`,
    after.book && "+2 spellbook",
    after.maxLevel > before.maxLevel && `${SPELL_ORD[after.maxLevel]}-level slots`,
  ].filter(Boolean);
  return parts.length ? ` · ${parts.join(", ")}` : "";
}
