// What a row can be found by.

import { isRecord } from "../../character/values";
import { asText } from "../../core/read";
import type { CatalogueRow, SpellRow } from "../rows";

/** The one form in which a search and the text it looks through are compared. Fold what was typed once a search. */
export function foldSearch(text: unknown): string {
  return asText(text)
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase()
    .replace(/[‘’ʼ`]/g, "'")
    .replace(/[-_\u2010-\u2015]+/g, " ")
    .replace(/[^\S ]\s*| \s+/g, " "); // most white space is one space already
}

/** Pickers filter all rows on every keystroke, so a row is folded once. Kept beside the rows: no copy takes it along. */
const folded = new WeakMap<object, string>();

function remembered(row: object, pieces: () => unknown[]): string {
  let text = folded.get(row);
  if (text === undefined) {
    text = foldSearch(
      pieces()
        .filter((piece) => typeof piece === "string" && piece)
        .join(" "),
    );
    folded.set(row, text);
  }
  return text;
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const recordsOf = (value: unknown): Record<string, unknown>[] => listOf(value).filter(isRecord);

/** All that a row can be found by, folded. Worked out once a row and kept on it, hidden. Empty without a row. */
export function searchText(row: CatalogueRow | null | undefined): string {
  if (!row) return "";
  const r = row as unknown as Record<string, unknown>;
  return remembered(row, () => {
    const proficiencies = isRecord(r.proficiencies) ? r.proficiencies : {};
    return [
      ...[r.name, r.source, r.ability, r.prerequisite, r.size, r.text, r.category, r.type_label],
      ...listOf(r.traits).flatMap((trait) => (isRecord(trait) ? [trait.name, trait.text] : [trait])),
      ...recordsOf(r.features).flatMap((feature) => [feature.name, feature.text]),
      ...recordsOf(r.subclasses).map((subclass) => subclass.name),
      ...recordsOf(r.subraces).map((subrace) => subrace.name),
      ...listOf(r.skills),
      ...listOf(r.languages),
      ...["armor", "weapons", "tools", "skills"].flatMap((kind) => listOf(proficiencies[kind])),
    ];
  });
}

/** All that a spell can be found by, folded. Spells never go through `searchText`. */
export function spellSearchText(spell: SpellRow | null | undefined): string {
  if (!spell) return "";
  return remembered(spell, () => [
    ...[spell.name, spell.school, spell.casting_time, spell.range, spell.duration, spell.components, spell.source],
    ...listOf(spell.classes),
    spell.description,
  ]);
}
