// 2024: features that offer a fixed choice, such as a Cleric's order. Each option is a feature of its own in the class row,
// among others of that level, so that the sets are listed here.

import type { AbilityKey, ClassRow, SkillId } from "../../catalogue/rows";
import { entryLevel, type GrantReader, isFromBook, nameKey } from "../grants";
import { nameMap } from "../tables";
import type { NameMap } from "../types";

/** A feature that offers a fixed choice. */
export interface OptionSet {
  cls: string;
  source: string; // book that prints it; rows of the SRD of the same rules count too
  feature: string;
  level: number; // class level
  count: number;
  options: string[]; // each is a feature of the same level
}

/** Every feature that offers a fixed choice. */
export const OPTION_SETS: readonly OptionSet[] = [
  {
    cls: "Cleric",
    source: "XPHB",
    feature: "Divine Order",
    level: 1,
    count: 1,
    options: ["Protector", "Thaumaturge"],
  },
  { cls: "Druid", source: "XPHB", feature: "Primal Order", level: 1, count: 1, options: ["Magician", "Warden"] },
  {
    cls: "Cleric",
    source: "XPHB",
    feature: "Blessed Strikes",
    level: 7,
    count: 1,
    options: ["Divine Strike", "Potent Spellcasting"],
  },
  {
    cls: "Druid",
    source: "XPHB",
    feature: "Elemental Fury",
    level: 7,
    count: 1,
    options: ["Potent Spellcasting", "Primal Strike"],
  },
];

/** A feature's fixed choice as a class row offers it. */
export interface ClassOptionSet extends Omit<OptionSet, "source"> {
  id: string; // of the choice that stores the pick
  details: NameMap<string>; // option to its text
  intro: string; // text of the offering feature
}

/** The fixed choices of a class row; none when it lacks the feature or has fewer than two of the options. */
export function classOptionSets(classRow: ClassRow | null | undefined): ClassOptionSet[] {
  if (!classRow) return [];
  const sets = OPTION_SETS.filter((set) => set.cls === classRow.name && isFromBook(classRow, set.source));
  return sets.flatMap(({ source: _, ...set }) => {
    const ofLevel = (classRow.features ?? []).filter((feature) => feature.level === set.level);
    const texts = nameMap(ofLevel.map((feature) => [feature.name, feature.text ?? ""]));
    const intro = texts[set.feature];
    const options = set.options.filter((option) => texts[option] !== undefined);
    if (intro === undefined || options.length < 2) return [];
    const details = nameMap(options.map((option) => [option, texts[option] ?? ""]));
    return [{ ...set, id: optionChoiceId(set.cls, set.feature), options, details, intro }];
  });
}

/** What an option changes on the sheet. */
export interface OptionEffect {
  armor?: string[]; // training gained
  weapons?: string[];
  cantrips?: number; // more for the class's own allowance
  checkBonus?: SkillId[]; // skills whose checks gain the modifier of …
  bonusAbil?: AbilityKey; // … this ability, at least 1
}

/** By class, feature and option, joined by "|". */
export const OPTION_EFFECTS: Readonly<NameMap<OptionEffect>> = nameMap<OptionEffect>([
  ["Cleric|Divine Order|Protector", { armor: ["heavy"], weapons: ["martial"] }],
  ["Cleric|Divine Order|Thaumaturge", { cantrips: 1, checkBonus: ["arcana", "religion"], bonusAbil: "wis" }],
  ["Druid|Primal Order|Magician", { cantrips: 1, checkBonus: ["arcana", "nature"], bonusAbil: "wis" }],
  ["Druid|Primal Order|Warden", { armor: ["medium"], weapons: ["martial"] }],
]);

/** The effect of an option, or null. */
export function optionEffect(className: string, feature: string, option: string): OptionEffect | null {
  return OPTION_EFFECTS[[className, feature, option].join("|")] ?? null;
}

/** Where the pick of a fixed option is stored. */
export function optionChoiceId(className: string, feature: string): string {
  return `class:option:${nameKey(className)}:${nameKey(feature)}`;
}

/** 2024: one of a feature's fixed options, such as a Cleric's order. */
export const classFeatureOptions: GrantReader = (ctx) =>
  ctx.s.classEntries.flatMap(({ def }, i) =>
    classOptionSets(def)
      .filter((set) => set.level <= entryLevel(ctx, i))
      .map(({ id, cls, feature, count, options, details, intro }) => ({
        id,
        source: "class",
        sourceName: cls,
        kind: "featureOption",
        count,
        pool: options,
        label: `${cls}: ${feature} - choose ${count === 1 ? "one" : count}`,
        poolNote: intro,
        step: "class",
        details,
        optionOf: feature,
        className: cls,
      })),
  );
