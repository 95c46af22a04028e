// An entry as plain text, to be pasted into any message.

import { ABILS, fmtMod, mod, prerequisiteWords } from "../../catalogue/data/abilities";
import { crText } from "../../catalogue/data/words";
import { record as asRecord } from "../../core/read";
import { capital } from "../../core/words";
import { listOf, numberOf, recordsOf, textOf, textsOf } from "../../reading/fields";
import type { KindId } from "../../reading/links";
import { untag } from "../../reading/prose";
import { backgroundFacts } from "./backgrounds";
import type { CorpusRecord, EntryView, PrintingCode } from "./corpus";
import { gp, itemLine, sourceLabel, spellLevelLine } from "./vocabulary";

/** The words that the licence asks for, by printing. */
export const ATTRIBUTION: Readonly<Record<PrintingCode, string>> = {
  SRD51:
    "This work includes material taken from the System Reference Document 5.1 (“SRD 5.1”) by Wizards of the Coast LLC and " +
    "available at https://dnd.wizards.com/resources/systems-reference-document. The SRD 5.1 is licensed under the " +
    "Creative Commons Attribution 4.0 International License available at " +
    "https://creativecommons.org/licenses/by/4.0/legalcode.",
  SRD52:
    "This work includes material from the System Reference Document 5.2.1 (“SRD 5.2.1”) by Wizards of the Coast LLC, " +
    "available at https://www.dndbeyond.com/srd. The SRD 5.2.1 is licensed under the Creative Commons Attribution 4.0 " +
    "International License, available at https://creativecommons.org/licenses/by/4.0/legalcode.",
};

/** An entry as plain text for a message, with its source and attribution. */
export function textCard(view: EntryView): string {
  const { name, kind, meta } = view;
  const record = asRecord(view.record);
  const lines = (CARDS.get(kind) ?? otherCard)(record, meta);
  const source = `Source: ${sourceLabel(record.source)}. ${ATTRIBUTION[record.source === "SRD51" ? "SRD51" : "SRD52"]}`;
  return [name.toUpperCase(), ...lines, "", source, "Shared from Kestrelon Codex."]
    .join("\n")
    .replace(/\n{3,}/g, "\n\n");
}

// ---------------------------------------------------------------- pieces

/** "Range: 60 feet"; nothing without a value. */
function labelled(label: string, value: unknown): string[] {
  const shown = untag(textOf(value));
  return shown ? [`${label}: ${shown}`] : [];
}

/** A blank line and a text; nothing without one. */
function paragraph(text: unknown, before = ""): string[] {
  const shown = untag(textOf(text));
  return shown ? ["", `${before}${shown}`] : [];
}

/** Named paragraphs under a heading, or the one text that stands for them. */
function section(heading: string, list: unknown, text: unknown): string[] {
  const entries = recordsOf(list).map((entry) => untag(`${textOf(entry.name)}. ${textOf(entry.text)}`));
  const body = entries.length ? entries : [untag(textOf(text))].filter(Boolean);
  return body.length ? ["", heading, ...body] : [];
}

const joined = (separator: string, ...parts: unknown[]): string => parts.map(textOf).filter(Boolean).join(separator);

const level = (feature: CorpusRecord): string => `Level ${numberOf(feature.level) ?? "?"}`;

// ---------------------------------------------------------------- cards

type Card = (record: CorpusRecord, meta: string) => string[];

const otherCard: Card = (record, meta) => [
  ...(meta ? [meta] : []),
  ...labelled("Prerequisite", capital(prerequisiteWords(textOf(record.prerequisite)))),
  ...paragraph(record.text),
];

const backgroundCard: Card = (background, meta) => [
  ...(meta ? [meta] : []),
  ...backgroundFacts(background).flatMap(([label, value]) => labelled(label, value)),
  ...paragraph(background.text),
];

const spellCard: Card = (spell) => {
  const [duration, materials] = [textOf(spell.duration), textOf(spell.materials)];
  const isToldTwice = /concentration/i.test(duration);
  return [
    `${spellLevelLine(spell)}${spell.ritual ? " (ritual)" : ""}`,
    ...labelled("Casting time", spell.casting_time),
    ...labelled("Range", spell.range),
    ...labelled("Components", `${textOf(spell.components)}${materials && ` (${materials})`}`),
    ...labelled("Duration", `${spell.concentration && !isToldTwice ? "Concentration, " : ""}${duration}`),
    ...paragraph(spell.description),
    ...paragraph(textsOf(spell.classes).join(", "), "Classes: "),
  ];
};

function score(monster: CorpusRecord, ability: string): string {
  const value = numberOf(monster[ability]);
  return `${ability.toUpperCase()} ${value === null ? "-" : `${value} (${fmtMod(mod(value))})`}`;
}

const monsterCard: Card = (monster) => [
  joined(", ", joined(" ", monster.size, monster.type), monster.alignment),
  ...labelled("Armor Class", monster.ac_text || monster.ac),
  ...labelled("Hit Points", monster.hp_text || monster.hp),
  ...labelled("Speed", monster.speed),
  ABILS.map((ability) => score(monster, ability)).join("  "),
  ...labelled("Saving Throws", monster.saves),
  ...labelled("Skills", monster.skills),
  ...labelled("Resistances and immunities", monster.wri),
  ...labelled("Senses", monster.senses),
  ...labelled("Languages", monster.languages),
  ...labelled("Challenge", crText(numberOf(monster.cr))),
  ...section("TRAITS", monster.traits_list, monster.traits),
  ...section("ACTIONS", monster.attacks, monster.actions),
];

const itemCard: Card = (item) => [
  itemLine(item),
  ...labelled("Damage", item.dmg1 && joined(" ", item.dmg1, item.dmg_type)),
  ...labelled("Properties", textsOf(item.properties).join(", ")),
  ...labelled("Armor Class", item.ac),
  ...labelled("Cost", gp(item.value_gp)),
  ...labelled("Weight", numberOf(item.weight) ? `${item.weight} lb` : ""),
  ...paragraph(item.text),
];

const classCard: Card = (cls) => [
  ...labelled("Hit die", cls.hit_die),
  ...labelled("Saving throws", textsOf(cls.saves).join(", ")),
  "",
  ...recordsOf(cls.features).map((feature) => untag(`${level(feature)}: ${textOf(feature.name)}`)),
];

const subclassCard: Card = (subclass) => [
  joined(" ", subclass.__class, "subclass"),
  ...recordsOf(subclass.features).flatMap((feature) => [
    "",
    untag(`${level(feature)} - ${textOf(feature.name)}`),
    untag(textOf(feature.text)),
  ]),
];

const speciesCard: Card = (species) => [
  ...labelled("Size", species.size),
  ...recordsOf(species.traits).flatMap((trait) => paragraph(`${textOf(trait.name)}. ${textOf(trait.text)}`)),
];

const tableCard: Card = (table) =>
  [table.columns, ...listOf(table.rows)].map((cells) => untag(listOf(cells).map(textOf).join(" | ")));

const CARDS: ReadonlyMap<KindId, Card> = new Map([
  ["spell", spellCard],
  ["monster", monsterCard],
  ["item", itemCard],
  ["class", classCard],
  ["subclass", subclassCard],
  ["species", speciesCard],
  ["table", tableCard],
  ["background", backgroundCard],
]);
