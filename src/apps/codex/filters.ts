// What each of the three browse tabs can be filtered by, and the words for it. The sheet to choose it on comes with a press.

import { crText } from "../../catalogue/data/words";
import type { AbilityCode } from "../../core/board/types";
import { capital } from "../../core/words";
import type { KindId } from "../../reading/links";
import type { BrowseFilters, FacetValues, SpellComponent, YesNo } from "./corpus";
import {
  ABILITY,
  ALIGN,
  CAST_TIME,
  DAMAGE,
  ITEM_CATS,
  type Labelled,
  RANGE,
  RARITY,
  RARITY_LABEL,
  SCHOOLS,
  SIZES,
} from "./vocabulary";

/** A kind with a tab of its own. */
export type BrowseKind = Extract<KindId, "spell" | "monster" | "item">;

/** What one entry of a kind is called, and several. */
export const NOUN: Readonly<Record<BrowseKind, readonly [one: string, many: string]>> = {
  spell: ["spell", "spells"],
  monster: ["monster", "monsters"],
  item: ["item", "items"],
};

// ---------------------------------------------------------------- what can be asked

/** Keys that hold several values, one of two words, or a bound. */
type KeyOf<Value> = {
  [Key in keyof BrowseFilters]-?: BrowseFilters[Key] extends Value | undefined ? Key : never;
}[keyof BrowseFilters];
type ListKey = KeyOf<readonly (string | number)[]>;
type YesNoKey = KeyOf<YesNo>;
export type BoundKey = KeyOf<number>;

/** A value to choose, with its word on the sheet and, where that differs, among the filters in use. */
export interface Choice {
  value: string | number;
  label: string;
  word?: string;
}

export type Field =
  | { does: "choose"; key: ListKey; legend: string; choices: (facets: FacetValues | null) => readonly Choice[] }
  | { does: "ask"; key: YesNoKey; legend: string; yes: string; no: string; word?: string }
  | { does: "rate"; min: BoundKey; max: BoundKey; legend: string }
  | { does: "bound"; min: BoundKey; max: BoundKey; legend: string; unit: string }
  | { does: "widen"; key: "variants"; legend: string; label: string; word: string };

const plain = (values: readonly string[] = []): Choice[] => values.map((value) => ({ value, label: value }));
const labelled = (values: readonly Labelled<string>[]): Choice[] =>
  values.map(({ id, label }) => ({ value: id, label }));

/** Those of the choices that the data holds; all of them where that is not known. */
const held = (choices: readonly Choice[], values: readonly string[] | undefined, facets: FacetValues | null) =>
  facets ? choices.filter(({ value }) => values?.includes(String(value))) : choices;

const LEVELS: readonly Choice[] = Array.from({ length: 10 }, (_, level) => ({
  value: level,
  label: level ? String(level) : "Cantrip",
  word: level ? `Level ${level}` : "Cantrips",
}));
const COMPONENTS: readonly (Choice & { value: SpellComponent })[] = [
  { value: "V", label: "Verbal" },
  { value: "S", label: "Somatic" },
  { value: "M", label: "Material" },
  { value: "noM", label: "No material" },
];
const DAMAGES: readonly Choice[] = DAMAGE.map((type) => ({
  value: type,
  label: capital(type),
  word: `${capital(type)} damage`,
}));
const SAVES: readonly Choice[] = (Object.entries(ABILITY) as [AbilityCode, string][]).map(([value, label]) => ({
  value,
  label,
  word: `${label} save`,
}));
const RARITIES: readonly Choice[] = RARITY.map((value) => ({ value, label: RARITY_LABEL[value] }));

/** The fields of each sheet from above down, which is also the order of the words for them. */
export const FIELDS: Readonly<Record<BrowseKind, readonly Field[]>> = {
  spell: [
    { does: "choose", key: "level", legend: "Level", choices: () => LEVELS },
    { does: "choose", key: "cls", legend: "Class", choices: (facets) => plain(facets?.cls) },
    { does: "choose", key: "school", legend: "School", choices: (facets) => plain(facets ? facets.school : SCHOOLS) },
    { does: "choose", key: "cast", legend: "Casting time", choices: () => labelled(CAST_TIME) },
    { does: "choose", key: "range", legend: "Range", choices: () => labelled(RANGE) },
    { does: "ask", key: "conc", legend: "Concentration", yes: "Concentration", no: "No concentration" },
    { does: "ask", key: "ritual", legend: "Ritual", yes: "Ritual", no: "Not a ritual" },
    { does: "choose", key: "comp", legend: "Components", choices: () => COMPONENTS },
    { does: "choose", key: "dmg", legend: "Damage type", choices: () => DAMAGES },
    { does: "choose", key: "save", legend: "Saving throw", choices: () => SAVES },
  ],
  monster: [
    { does: "rate", min: "crMin", max: "crMax", legend: "Challenge rating" },
    { does: "choose", key: "type", legend: "Type", choices: (facets) => plain(facets?.type) },
    { does: "choose", key: "size", legend: "Size", choices: () => plain(SIZES) },
    {
      does: "choose",
      key: "align",
      legend: "Alignment",
      choices: (facets) => held(plain(ALIGN), facets?.align, facets),
    },
    { does: "ask", key: "legendary", legend: "Legendary", yes: "Legendary", no: "Not legendary" },
  ],
  item: [
    { does: "choose", key: "cat", legend: "Type", choices: (facets) => held(labelled(ITEM_CATS), facets?.cat, facets) },
    { does: "choose", key: "rarity", legend: "Rarity", choices: (facets) => held(RARITIES, facets?.rarity, facets) },
    {
      does: "ask",
      key: "attune",
      legend: "Attunement",
      yes: "Needs attunement",
      no: "No attunement",
      word: "Attunement",
    },
    { does: "bound", min: "costMin", max: "costMax", legend: "Cost", unit: "gp" },
    { does: "bound", min: "weightMin", max: "weightMax", legend: "Weight", unit: "lb" },
    {
      does: "widen",
      key: "variants",
      legend: "Weapon and armor variants",
      label: "Every variant (+1 Longsword, Vorpal Scimitar…)",
      word: "Every variant",
    },
  ],
};

// ---------------------------------------------------------------- the words

function wordsOf(field: Field, filters: BrowseFilters): string[] {
  switch (field.does) {
    case "choose": {
      const values: readonly (string | number)[] = filters[field.key] ?? [];
      const choices = field.choices(null);
      const inOrder = field.key === "level" ? [...values].sort((a, b) => Number(a) - Number(b)) : values;
      return inOrder.map((value) => {
        const choice = choices.find((one) => one.value === value);
        return choice?.word ?? choice?.label ?? String(value);
      });
    }
    case "ask": {
      const value = filters[field.key];
      return value === "yes" ? [field.word ?? field.yes] : value === "no" ? [field.no] : [];
    }
    case "rate": {
      const [min, max] = [filters[field.min], filters[field.max]];
      return min === undefined && max === undefined ? [] : [`CR ${crText(min ?? 0)} to ${crText(max ?? 30)}`];
    }
    case "bound": {
      const [min, max] = [filters[field.min], filters[field.max]];
      return min === undefined && max === undefined ? [] : [`${min ?? 0} to ${max ?? "any"} ${field.unit}`];
    }
    case "widen":
      return filters[field.key] ? [field.word] : [];
  }
}

/** The filters in use, a word or two each. */
export function describe(kind: BrowseKind, filters: BrowseFilters | null | undefined): string[] {
  return FIELDS[kind].flatMap((field) => wordsOf(field, filters ?? {}));
}
