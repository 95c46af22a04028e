// content/monsters/FAMILY.md: one heading a creature, a "##" for each trait and action. Texts that many creatures share
// stand once in content/monsters/shared.md.

import { CREATURE_TYPES } from "../../src/catalogue/bestiary";
import type { MonsterRow, MonsterSpellBlock, TraitRow } from "../../src/catalogue/rows";
import { ABILS } from "../../src/core/board/limits";
import type { AbilityCode } from "../../src/core/board/types";
import { actionRow, type Creature, partText } from "./actions";
import {
  type Card,
  fault,
  field,
  list,
  need,
  numberField,
  oneOf,
  rowHead,
  splitList,
  type Year,
  yearsOf,
} from "./cards";
import { spellBlock } from "./monsterspells";
import { average, modifier, SIZES, spacedDice } from "./words";

/** The ring of a creature's token, by its type. */
const COLOURS: Readonly<Record<(typeof CREATURE_TYPES)[number], string>> = {
  Aberration: "#7e57c2",
  Beast: "#8d6e63",
  Celestial: "#ffd54f",
  Construct: "#90a4ae",
  Dragon: "#e53935",
  Elemental: "#26c6da",
  Fey: "#ab47bc",
  Fiend: "#b71c1c",
  Giant: "#ef6c00",
  Humanoid: "#a1887f",
  Monstrosity: "#66bb6a",
  Ooze: "#4dd0e1",
  Plant: "#66bb6a",
  Undead: "#546e7a",
};
/**
 * `Number("1/4")` is NaN, so fractions are looked up here before a rating is read as a number.
 */
const FRACTIONS: Readonly<Record<string, number>> = { "1/8": 0.125, "1/4": 0.25, "1/2": 0.5 };

/** What a text of another card needs to know. */
export interface Bestiary {
  shared: ReadonlyMap<string, Card>; // by lower-case name
  spells: ReadonlyMap<string, string>; // spell names by lower-case name
}

export function monsterRows(cards: readonly Card[], book: Bestiary): MonsterRow[] {
  // A creature gets one row, for the first of its years, unlike gear, which has a row for each.
  return cards.map((card) => monsterRow(card, yearsOf(card)[0]!, book));
}

function monsterRow(card: Card, year: Year, book: Bestiary): MonsterRow {
  const type = need(card, "type", year);
  // The bracket goes first, so "Humanoid (elf)" becomes "Humanoid" and the swarm pattern can match
  // to the end: "Swarm of Tiny Beasts" gives "Beast", its plural s dropped.
  const base = oneOf(
    card,
    "the type",
    type.replace(/ \(.*$/, "").replace(/^Swarm of \w+ (\w+?)s?$/, "$1"),
    CREATURE_TYPES,
  );
  const size = oneOf(card, "the size", need(card, "size", year).replace(/ or .*$/, ""), SIZES);
  const scores = scoresOf(card, year);
  const skills = field(card, "skills", year);
  // Passed to the part texts and spell blocks. Without a "called" line the name's last word
  // serves, so "Adult Red Dragon" is called "dragon".
  const creature: Creature = {
    card,
    year,
    called: field(card, "called", year) ?? card.name.split(" ").at(-1)!.toLowerCase(),
    book,
  };

  const hp = need(card, "hp", year);
  const ac = need(card, "ac", year);
  const cr = need(card, "cr", year);
  // Spellcasting parts go to `spellBlock` alone. Of the rest, a heading with "Trait: " makes a
  // trait and any other an attack row, so a mistyped prefix would turn a trait into an action.
  const parts = card.parts.filter((part) => !isSpellcasting(part));
  const blocks = card.parts.filter(isSpellcasting).map((part) => spellBlock(part, creature));
  const traits = traitsOf(card, creature, parts);
  const attacks = parts.filter((p) => !p.name.startsWith("Trait: ")).map((part) => actionRow(part, creature));
  const legendary = attacks.some((a) => a.name?.startsWith("Legendary: "));

  // An AC such as "15 (shield)" gives the number 15 and keeps the whole as text. Spell DC and
  // attack come from the first block that has one. Spell blocks shown as traits join the running
  // `traits` text but not `traits_list`. The token size is the first letter from Large up, "S/M"
  // below.
  const row: MonsterRow = {
    ...rowHead(card, year),
    size,
    type,
    base_type: base,
    alignment: need(card, "alignment", year),
    ac: Number.parseInt(ac, 10),
    ac_text: ac,
    hp: average(hp),
    hp_text: hp.includes("d") ? `${average(hp)} (${spacedDice(hp)})` : hp,
    hp_formula: spacedDice(hp),
    speed: need(card, "speed", year),
    str: scores.STR,
    dex: scores.DEX,
    con: scores.CON,
    int: scores.INT,
    wis: scores.WIS,
    cha: scores.CHA,
    saves: field(card, "saves", year),
    skills,
    wri: defences(card, year),
    senses: sensesOf(card, year, scores, skills),
    languages: field(card, "languages", year) ?? "",
    cr: cr === "none" ? null : (FRACTIONS[cr] ?? Number(cr)),
    traits: running([...traits, ...blocks.filter((b) => b.block.shows === "trait").map((b) => b.short)]),
    actions: running(attacks.map((a) => ({ name: a.name ?? "", text: a.text }))),
    traits_list: traits,
    attacks,
    spells_known: [...new Set(blocks.flatMap((b) => b.spells))],
    spell_dc: blocks.find((b) => b.dc !== null)?.dc ?? null,
    spell_atk: blocks.find((b) => b.attack !== null)?.attack ?? null,
    notes: null,
    author: null,
    pack: "srd",
    mini_size: ["Gargantuan", "Huge", "Large"].includes(size) ? size.charAt(0) : "S/M",
    mini_color: COLOURS[base] ?? COLOURS.Monstrosity,
  };
  // `parseInt` gives NaN if the AC doesn't start with a number, and `Number` does so for an
  // unreadable rating. A null rating means "none" and is let through.
  if (!Number.isFinite(row.ac)) fault(card, `armour class "${ac}" does not begin with a number`);
  if (row.cr !== null && !Number.isFinite(row.cr)) fault(card, `challenge rating "${cr}" is no number`);
  // The spell keys are set just for casters, so other rows lack them. If two blocks share a key in
  // `often`, the later block's entry wins.
  if (blocks.length) {
    row.spell_blocks = blocks.map((b): MonsterSpellBlock => b.block);
    row.spell_freq = Object.assign({}, ...blocks.map((b) => b.often));
  }
  if (legendary) row.legendary_uses = { n: numberField(card, "legendary", year) ?? 3 };
  const initiative = numberField(card, "initiative", year);
  // Compared with null so that a stated bonus of 0 is kept.
  if (initiative !== null) row.init_bonus = initiative;
  return row;
}

const isSpellcasting = (part: Card): boolean => part.fields.some((f) => f.name === "caster");

const running = (entries: readonly TraitRow[]): string => entries.map((e) => `${e.name}. ${e.text}`).join("\n");

/** "STR 25, DEX 10, CON 23, INT 16, WIS 15, CHA 19" */
function scoresOf(card: Card, year: Year): Record<AbilityCode, number> {
  const scores = { STR: 10, DEX: 10, CON: 10, INT: 10, WIS: 10, CHA: 10 };
  const given = splitList(need(card, "abilities", year));
  for (const part of given) {
    const [ability = "", score] = part.split(" ");
    scores[oneOf(card, "the ability", ability as AbilityCode, ABILS)] = Number(score);
  }
  // The negated range also catches NaN, for which both comparisons are false, so a score that is
  // no number fails too.
  if (given.length !== 6 || Object.values(scores).some((s) => !(s >= 1 && s <= 30)))
    fault(card, "needs six ability scores from 1 to 30");
  return scores;
}

/**
 * Joins what is stated, as in "Resistances: cold; Immunities: fire", or gives null if there is
 * nothing.
 */
function defences(card: Card, year: Year): string | null {
  const kinds = [
    ["Vulnerabilities", "vulnerable"],
    ["Resistances", "resistant"],
    ["Immunities", "immune"],
    ["Condition Immunities", "immune to conditions"],
  ] as const;
  const parts = kinds.flatMap(([label, name]) => {
    const value = field(card, name, year);
    return value ? [`${label}: ${value}`] : [];
  });
  return parts.length ? parts.join("; ") : null;
}

/** Passive Perception follows from Wisdom and the skill; a line "passive perception" states another. */
function sensesOf(card: Card, year: Year, scores: Record<AbilityCode, number>, skills: string | null): string {
  // With "Perception +5" among the skills the result is 15; without it the Wisdom modifier is
  // added to 10.
  const skill = /Perception ([+-]\d+)/.exec(skills ?? "")?.[1];
  const passive = numberField(card, "passive perception", year) ?? 10 + (skill ? Number(skill) : modifier(scores.WIS));
  const senses = field(card, "senses", year);
  return `${senses ? `${senses}, ` : ""}passive Perception ${passive}`;
}

/** The traits named in the "traits" line, whose texts are shared, then the creature's own. */
function traitsOf(card: Card, creature: Creature, parts: readonly Card[]): TraitRow[] {
  const shared = list(card, "traits", creature.year).map((name) => {
    // A shared trait has no card here, so one is made for `partText`. Its fields, body, parts and
    // read set are new, or the creature's own would be taken for the trait's.
    const part: Card = { ...card, name: `Trait: ${name}`, fields: [], body: [], parts: [], read: new Set() };
    return { name, text: partText(part, creature) };
  });
  const own = parts
    .filter((part) => part.name.startsWith("Trait: "))
    .map((part) => ({ name: part.name.slice("Trait: ".length), text: partText(part, creature) }));
  return [...shared, ...own];
}

/** One row a name: two creatures of one name would hide each other. */
export function checkMonsters(cards: readonly Card[]): void {
  const seen = new Map<string, Card>();
  for (const card of cards) {
    // Names are compared in lower case, so "Orc" and "orc" clash. A clash is reported on the later
    // card, with the file of the earlier.
    const other = seen.get(card.name.toLowerCase());
    if (other) fault(card, `stands in ${other.file} too`);
    seen.set(card.name.toLowerCase(), card);
  }
}
