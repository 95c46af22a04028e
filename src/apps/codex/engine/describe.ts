// What an entry says about itself in a list, and what a search finds it by.

import { prerequisiteWords } from "../../../catalogue/data/abilities";
import { crText } from "../../../catalogue/data/words";
import { record } from "../../../core/read";
import { listOf, numberOf, recordsOf, textOf, textsOf } from "../../../reading/fields";
import type { KindId } from "../../../reading/links";
import { featWords } from "../backgrounds";
import type { CorpusRecord } from "../corpus";
import { FEAT_CATEGORY, itemLine, spellLevelLine } from "../vocabulary";

/** Pieces of a line, without the empty ones. */
const line = (...pieces: (string | null | undefined | false)[]): string => pieces.filter(Boolean).join(" · ");

/** The one line about an entry, from its leading row. `levels`: those at which a feature comes, in any printing. */
export function metaLine(kind: KindId, row: CorpusRecord, levels: readonly number[]): string {
  return META[kind](row, levels);
}

const needs = (row: CorpusRecord) => textOf(row.prerequisite) && `needs ${prerequisiteWords(textOf(row.prerequisite))}`;

const META: Readonly<Record<KindId, (row: CorpusRecord, levels: readonly number[]) => string>> = {
  spell: (row) => line(spellLevelLine(row), textsOf(row.classes).join(", ")),
  monster: (row) =>
    line(`CR ${crText(numberOf(row.cr))}`, [textOf(row.size), textOf(row.type)].filter(Boolean).join(" ")),
  item: itemLine,
  condition: () => "Condition",
  disease: () => "Disease",
  action: (row) => line("Action", textOf(row.time)),
  rule: () => "Rules glossary",
  class: (row) => `Class · hit die ${textOf(row.hit_die)}`,
  subclass: (row) => `${textOf(row.__class)} subclass`,
  feature(row, levels) {
    const [cls, subclass] = [textOf(row.__class), textOf(row.__subclass)];
    const whose = subclass ? `${subclass} (${cls})` : cls;
    return line(`${whose} feature`, levels.length > 0 && `level ${levels.join(", ")}`);
  },
  species(row) {
    const walk = textOf(record(row.speed).walk);
    return line("Species", textOf(row.size), walk && `speed ${walk} ft`);
  },
  background: (row) => line("Background", textsOf(row.feats).map(featWords).join(", ")),
  feat: (row) => line(FEAT_CATEGORY.get(textOf(row.category)) ?? "Feat", needs(row)),
  option: (row) => line(textOf(row.type_label) || "Class option", needs(row)),
  table: (row) => line("Table", textOf(row.dice)),
};

// ---------------------------------------------------------------- search

/** All that a row can be found by besides its name. */
export function searchText(kind: KindId, row: CorpusRecord): string {
  const pieces = TEXTS[kind]?.(row) ?? fields(row, "text", "prerequisite", "type_label");
  return pieces.filter(Boolean).join(" ");
}

const fields = (row: CorpusRecord, ...names: string[]): string[] => names.map((name) => textOf(row[name]));
const named = (list: unknown): string[] => recordsOf(list).flatMap((entry) => fields(entry, "name", "text"));

/** Named paragraphs, or the one text that stands for them. */
const paragraphs = (list: unknown, text: unknown): string[] => {
  const found = named(list).filter(Boolean);
  return found.length ? found : [textOf(text)];
};

const TEXTS: Readonly<Partial<Record<KindId, (row: CorpusRecord) => string[]>>> = {
  spell: (row) => [
    ...fields(row, "description", "school", "casting_time", "range", "duration"),
    ...textsOf(row.classes),
  ],
  monster: (row) => [
    ...fields(row, "type", "size", "alignment", "senses", "languages", "skills", "wri"),
    ...paragraphs(row.traits_list, row.traits),
    ...paragraphs(row.attacks, row.actions),
    ...recordsOf(row.spell_blocks).flatMap((block) => recordsOf(block.lines).flatMap(({ spells }) => textsOf(spells))),
  ],
  item: (row) => [...fields(row, "type", "rarity", "dmg_type", "text"), ...textsOf(row.properties)],
  class: (row) => [...recordsOf(row.features), ...recordsOf(row.subclasses)].map(({ name }) => textOf(name)),
  subclass: (row) => named(row.features),
  species: (row) => named(row.traits),
  table: (row) => listOf(row.rows).flatMap(textsOf),
};
