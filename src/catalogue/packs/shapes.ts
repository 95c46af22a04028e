// What the rules read of a pack's rows, brought to the shape they rely on. A pack is checked field by field, but what lies
// inside a field may be of any kind, and one odd value there would leave every character without a sheet.
import { isRecord } from "../../character/values";
import type { PackTypeKey } from "../rows";

/** Gives what can be used of a value; undefined for nothing. */
type Fit = (value: unknown) => unknown;

const text: Fit = (value) => (typeof value === "string" ? value : undefined);
const number: Fit = (value) => (typeof value === "number" ? value : undefined);

const list =
  (item: Fit): Fit =>
  (value) =>
    Array.isArray(value) ? value.map(item).filter((one) => one !== undefined) : undefined;

const record =
  (fields: Readonly<Record<string, Fit>>): Fit =>
  (value) => {
    if (!isRecord(value)) return undefined;
    for (const [field, usableIn] of Object.entries(fields)) {
      if (value[field] == null) continue;
      const usable = usableIn(value[field]);
      if (usable === undefined) delete value[field];
      else value[field] = usable;
    }
    return value;
  };

/** Records that are found by their name: one without is of no use. */
const named = (fields: Readonly<Record<string, Fit>>): Fit => {
  const usableIn = record(fields);
  return (value) => (isRecord(value) && typeof value.name === "string" && value.name ? usableIn(value) : undefined);
};

const either =
  (one: Fit, other: Fit): Fit =>
  (value) =>
    one(value) ?? other(value);

/** Some importers write a proficiency as a record that holds its name. */
const words = list(either(text, (value) => (isRecord(value) ? text(value.proficiency) : undefined)));

const features = list(named({ level: number, text }));

const progressions = list(
  record({ name: text, type: text, types: words, type_label: text, level_counts: list((count) => count) }),
);

const spellGrants = list(
  record({
    name: text,
    ability: either(text, words),
    spells: list(record({ lv: number, name: text, choose: text, from: words, count: number })),
  }),
);

const species = {
  speed: record({ walk: number }),
  ability: text,
  darkvision: number,
  traits: list(either(text, named({ text }))),
  languages: words,
  skills: words,
  tools: words,
  spell_grants: spellGrants,
};

const printing = { source: text, edition: text };

const paragraphs = list(record({ name: text, text }));

const SHAPES: Partial<Record<PackTypeKey, Fit>> = {
  spells: record({ classes: words }),
  monsters: record({ spells_known: words, traits_list: paragraphs, attacks: paragraphs }),
  classes: record({
    saves: words,
    proficiencies: record({ armor: words, weapons: words, tools: words, skills: words }),
    spellcasting: record({ ability: text, progression: text, model: text, prepared_formula: text }),
    features,
    optional_progression: progressions,
    subclasses: list(named({ ...printing, short_name: text, features, optional_progression: progressions })),
  }),
  races: record({ ...species, subraces: list(named({ ...printing, ...species })) }),
  backgrounds: record({ skills: words, tools: words, languages: words, feats: words }),
  feats: record({ tools: words, spell_grants: spellGrants }),
};

/** Takes out of a loaded row, in place, what the rules could not read. The stored pack keeps it. */
export function fitRow(type: PackTypeKey, row: object): void {
  SHAPES[type]?.(row);
}
