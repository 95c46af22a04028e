// Each kind of compendium record as the catalogue row that says the same. What the format does not carry is left out.
import type {
  AbilityKey,
  BackgroundRow,
  CatalogueRow,
  ClassRow,
  FeatRow,
  ItemRow,
  MonsterRow,
  RaceRow,
  SpellRow,
} from "../rows";
import type { XmlElement } from "./xml";

// ---------------------------------------------------------------- reading a record

const isElement = (part: XmlElement | string): part is XmlElement => typeof part !== "string";

const wholeText = (element: XmlElement): string =>
  element.content.map((part) => (isElement(part) ? wholeText(part) : part)).join("");

function firstNamed(element: XmlElement, name: string): XmlElement | null {
  for (const part of element.content) {
    if (!isElement(part)) continue;
    const found = part.name === name ? part : firstNamed(part, name);
    if (found) return found;
  }
  return null;
}

/** The text of the first element of this name, at any depth; empty when there is none. */
function textIn(element: XmlElement, name: string): string {
  const found = firstNamed(element, name);
  return found ? wholeText(found).trim() : "";
}

const childrenOf = (element: XmlElement, name: string): XmlElement[] =>
  element.content.filter(isElement).filter((child) => child.name === name);

const BETWEEN = "\n\n";

/** The record's own paragraphs; a text may end in empty ones, which go. */
const paragraphs = (element: XmlElement): string =>
  childrenOf(element, "text")
    .map((child) => wholeText(child).trim())
    .join(BETWEEN)
    .trimEnd();

const named = (element: XmlElement): { name: string; text: string } => ({
  name: textIn(element, "name"),
  text: paragraphs(element),
});

/** "Keen Smell. The wolf has advantage …" for each trait, action and the like. */
const blocks = (element: XmlElement, kind: string, before = ""): string[] =>
  childrenOf(element, kind)
    .map(named)
    .map(({ name, text }) => [name, text].filter(Boolean).join(". "))
    .filter(Boolean)
    .map((block) => before + block);

function numberIn(text: string, pattern: RegExp): number | null {
  const found = pattern.exec(text);
  const value = found ? Number(found[0]) : Number.NaN;
  return Number.isFinite(value) ? value : null;
}

const integerIn = (text: string): number | null => numberIn(text, /^-?\d+/);
const decimalIn = (text: string): number | null => numberIn(text, /^-?(?:\d+(?:\.\d*)?|\.\d+)/);

const isYes = (text: string): boolean => ["yes", "true", "1"].includes(text.toLowerCase());

const listIn = (text: string): string[] =>
  text
    .split(",")
    .map((piece) => piece.trim())
    .filter(Boolean);

// ---------------------------------------------------------------- the format's codes

type Codes = ReadonlyMap<string, string>;

/** The word of a code in any case; other texts stay as they are written. */
const worded = (codes: Codes, text: string): string => codes.get(text.toUpperCase()) ?? text;

const SIZES: Codes = new Map([
  ["T", "Tiny"],
  ["S", "Small"],
  ["M", "Medium"],
  ["L", "Large"],
  ["H", "Huge"],
  ["G", "Gargantuan"],
]);

const SCHOOLS: Codes = new Map([
  ["A", "Abjuration"],
  ["C", "Conjuration"],
  ["D", "Divination"],
  ["EN", "Enchantment"],
  ["EV", "Evocation"],
  ["I", "Illusion"],
  ["N", "Necromancy"],
  ["T", "Transmutation"],
]);

const ITEM_TYPES: Codes = new Map([
  ["LA", "Light Armor"],
  ["MA", "Medium Armor"],
  ["HA", "Heavy Armor"],
  ["S", "Shield"],
  ["M", "Melee Weapon"],
  ["R", "Ranged Weapon"],
  ["A", "Ammunition"],
  ["RD", "Rod"],
  ["ST", "Staff"],
  ["WD", "Wand"],
  ["RG", "Ring"],
  ["P", "Potion"],
  ["SC", "Scroll"],
  ["W", "Wondrous Item"],
  ["G", "Adventuring Gear"],
  ["$", "Money"],
]);

const PROPERTIES: Codes = new Map([
  ["A", "Ammunition"],
  ["F", "Finesse"],
  ["H", "Heavy"],
  ["L", "Light"],
  ["LD", "Loading"],
  ["R", "Reach"],
  ["S", "Special"],
  ["T", "Thrown"],
  ["2H", "Two-Handed"],
  ["V", "Versatile"],
]);

const DAMAGE_TYPES: Codes = new Map([
  ["B", "bludgeoning"],
  ["P", "piercing"],
  ["S", "slashing"],
]);

// ---------------------------------------------------------------- records

const SOURCE = "FC5 import";

/** Nothing in the format tells the printings apart. */
const EDITION = "classic";

/** What every record but spells and monsters ends in. */
const MARKS = { source: SOURCE, edition: EDITION, ua: false } as const;

function spell(element: XmlElement): SpellRow {
  const text = (name: string) => textIn(element, name);
  return {
    name: text("name"),
    level: integerIn(text("level")) ?? 0,
    school: worded(SCHOOLS, text("school")),
    casting_time: text("time"),
    range: text("range"),
    components: text("components"),
    duration: text("duration"),
    classes: listIn(text("classes")),
    ritual: isYes(text("ritual")),
    concentration: /concentration/i.test(text("duration")),
    description: paragraphs(element),
    source: text("source") || SOURCE,
    edition: EDITION,
  };
}

/** "1/4" or ".25"; a fraction of nothing counts as 0. */
function challenge(text: string): number {
  const fraction = /^(\d+)\s*\/\s*(\d+)/.exec(text);
  const rating = fraction ? Number(fraction[1]) / Number(fraction[2]) : Number.parseFloat(text);
  return Number.isFinite(rating) ? rating : 0;
}

function insideBrackets(text: string): string {
  const opens = text.indexOf("(");
  const closes = text.indexOf(")", opens);
  return opens >= 0 && closes >= 0 ? text.slice(opens + 1, closes) : "";
}

const RESISTANCES = [
  ["resist", "Resistances"],
  ["vulnerable", "Vulnerabilities"],
  ["immune", "Immunities"],
  ["conditionImmune", "Condition Immunities"],
] as const;

function monster(element: XmlElement): MonsterRow {
  const text = (name: string) => textIn(element, name);
  const score = (ability: AbilityKey) => integerIn(text(ability)) ?? 10;
  const environment = text("environment");
  const actions = [
    ...blocks(element, "action"),
    ...blocks(element, "reaction", "Reaction. "),
    ...blocks(element, "legendary", "Legendary. "),
  ];
  return {
    name: text("name"),
    size: worded(SIZES, text("size")),
    type: text("type"),
    alignment: text("alignment"),
    ac: integerIn(text("ac")) ?? 10,
    ac_text: text("ac"),
    hp: integerIn(text("hp")) ?? 1,
    hp_text: text("hp"),
    hp_formula: insideBrackets(text("hp")),
    speed: text("speed"),
    str: score("str"),
    dex: score("dex"),
    con: score("con"),
    int: score("int"),
    wis: score("wis"),
    cha: score("cha"),
    saves: text("save"),
    skills: text("skill"),
    wri: RESISTANCES.flatMap(([name, kind]) => (text(name) ? [`${kind}: ${text(name)}`] : [])).join("; "),
    senses: text("senses"),
    languages: text("languages"),
    cr: challenge(text("cr")),
    traits: blocks(element, "trait").join(BETWEEN),
    actions: actions.join(BETWEEN),
    notes: environment && `Environment: ${environment}`,
    source: SOURCE,
    edition: EDITION,
  };
}

/** "rare (requires attunement by a wizard)" as the rarity and the condition. */
function splitDetail(detail: string): { rarity: string; note: string } {
  const found = /\(\s*requires attunement/i.exec(detail);
  const closes = found ? detail.indexOf(")", found.index) : -1;
  if (!found || closes < 0) return { rarity: detail, note: "" };
  const rarity = `${detail.slice(0, found.index)} ${detail.slice(closes + 1)}`.replace(/\s+/g, " ").trim();
  return { rarity, note: detail.slice(found.index + 1, closes).trim() };
}

function item(element: XmlElement): ItemRow {
  const text = (name: string) => textIn(element, name);
  const code = text("type").toUpperCase();
  const isWeapon = code === "M" || code === "R";
  const pieces = listIn(text("property"));
  const properties = pieces.filter((piece) => piece.toUpperCase() !== "M"); // M marks a martial weapon
  const { rarity, note } = splitDetail(text("detail"));
  return {
    name: text("name"),
    type: worded(ITEM_TYPES, text("type")),
    type_code: ITEM_TYPES.has(code) ? code : "",
    weapon_category: isWeapon ? (properties.length < pieces.length ? "martial" : "simple") : "",
    magic: isYes(text("magic")),
    rarity,
    attunement: note !== "",
    attunement_note: note,
    weight: decimalIn(text("weight")) ?? 0,
    value_gp: decimalIn(text("value")) ?? 0,
    text: paragraphs(element),
    ac: integerIn(text("ac")),
    dmg1: text("dmg1"),
    dmg2: text("dmg2"),
    dmg_type: worded(DAMAGE_TYPES, text("dmgType")),
    properties: properties.map((piece) => worded(PROPERTIES, piece)),
    range: text("range"),
    strength: text("strength"),
    stealth_disadvantage: isYes(text("stealth")),
    ...MARKS,
  };
}

/** "Str 2, Cha 1" as "+2 STR; +1 CHA"; a text that is in that form already, or in none, stays. */
function abilityLine(text: string): string {
  if (/[+-]\d+\s*(?:str|dex|con|int|wis|cha)\b/i.test(text)) return text;
  const found = [...text.matchAll(/\b(str|dex|con|int|wis|cha)[a-z]*\s*([+-]?)(\d+)/gi)];
  const increases = found.map(
    ([, code, sign, amount]) => `${sign === "-" && Number(amount) ? "-" : "+"}${Number(amount)} ${code!.toUpperCase()}`,
  );
  return increases.join("; ") || text;
}

function race(element: XmlElement): RaceRow {
  const text = (name: string) => textIn(element, name);
  return {
    name: text("name"),
    size: worded(SIZES, text("size")),
    speed: { walk: integerIn(text("speed")) ?? 30 },
    ability: abilityLine(text("ability")),
    darkvision: 0,
    traits: childrenOf(element, "trait").map(named),
    languages: [],
    subraces: [],
    ...MARKS,
  };
}

function background(element: XmlElement): BackgroundRow {
  return {
    name: textIn(element, "name"),
    skills: listIn(textIn(element, "proficiency").toLowerCase()),
    tools: [],
    languages: [],
    feats: [],
    ability: "",
    text: blocks(element, "trait").join(BETWEEN),
    ...MARKS,
  };
}

/** Text only: the format has no level table, so such a class drives no slots or proficiencies. */
function characterClass(element: XmlElement): ClassRow {
  return {
    name: textIn(element, "name"),
    hit_die: `d${integerIn(textIn(element, "hd")) ?? 8}`,
    saves: [],
    features: childrenOf(element, "autolevel").flatMap((level) =>
      childrenOf(level, "feature").map((feature) => ({
        level: integerIn((level.attributes.get("level") ?? "").trim()) ?? 0,
        ...named(feature),
      })),
    ),
    subclasses: [],
    ...MARKS,
  };
}

function feat(element: XmlElement): FeatRow {
  return {
    name: textIn(element, "name"),
    prerequisite: textIn(element, "prerequisite"),
    text: paragraphs(element),
    category: "",
    ability: "",
    ...MARKS,
  };
}

/** Element name to the pack's list and the reader of a record, in the order of the lists in a pack. */
export const KINDS: ReadonlyMap<
  string,
  {
    key: "monsters" | "spells" | "items" | "races" | "classes" | "backgrounds" | "feats";
    read: (element: XmlElement) => CatalogueRow;
  }
> = new Map([
  ["monster", { key: "monsters", read: monster }],
  ["spell", { key: "spells", read: spell }],
  ["item", { key: "items", read: item }],
  ["race", { key: "races", read: race }],
  ["class", { key: "classes", read: characterClass }],
  ["background", { key: "backgrounds", read: background }],
  ["feat", { key: "feats", read: feat }],
]);
