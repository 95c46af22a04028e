// content/items/ holds mundane gear, content/magic/ magic items. A weapon, an armour or a pack is worded from its figures;
// "+1 Longsword" and its like are made from the plain item and the magic one.
import { DAMAGE } from "../../src/apps/codex/vocabulary";
import type { ItemRow } from "../../src/catalogue/rows";
import {
  type Card,
  edition,
  fault,
  field,
  flag,
  hasField,
  list,
  need,
  numberField,
  oneOf,
  rowHead,
  splitList,
  textMissing,
  textOf,
  type Words,
  type Year,
  yearsOf,
} from "./cards";
import { capital } from "./words";

/** Each kind of item with the code that readers know it by. */
const TYPES = new Map([
  ["Melee Weapon", "M"],
  ["Ranged Weapon", "R"],
  ["Ammunition", "A"],
  ["Light Armor", "LA"],
  ["Medium Armor", "MA"],
  ["Heavy Armor", "HA"],
  ["Shield", "S"],
  ["Adventuring Gear", "G"],
  ["Spellcasting Focus", "SCF"],
  ["Artisan's Tools", "AT"],
  ["Musical Instrument", "INS"],
  ["Gaming Set", "GS"],
  ["Tool", "T"],
  ["Mount", "MNT"],
  ["Tack and Harness", "TAH"],
  ["Land Vehicle", "VEH"],
  ["Ship", "SHP"],
  ["Potion", "P"],
  ["Ring", "RG"],
  ["Rod", "RD"],
  ["Staff", "ST"],
  ["Wand", "WD"],
  ["Scroll", "SC"],
  ["Wondrous Item", "W"],
]);
const RARITIES = ["common", "uncommon", "rare", "very rare", "legendary", "artifact", "varies"] as const;
const PROPERTIES = [
  "Ammunition",
  "Finesse",
  "Heavy",
  "Light",
  "Loading",
  "Reach",
  "Special",
  "Thrown",
  "Two-Handed",
  "Versatile",
] as const;
const COINS: Readonly<Record<string, number>> = { cp: 0.01, sp: 0.1, ep: 0.5, gp: 1, pp: 10 };

/** Drops what is not stated: an item row leaves out its empty fields. */
function tidy(row: ItemRow): ItemRow {
  // Drops null and undefined alone; false, 0, blank text and empty lists stay, so a row can still
  // say that `stealth_disadvantage` is false. Later code must therefore expect a missing key, not
  // null.
  return Object.fromEntries(
    Object.entries(row).filter(([, value]) => value !== null && value !== undefined),
  ) as unknown as ItemRow;
}

// ---------------------------------------------------------------- mundane gear

export function gearRows(cards: readonly Card[], properties: ReadonlyMap<string, Card>): ItemRow[] {
  return cards.flatMap((card) => yearsOf(card).map((year) => gearRow(card, year, properties)));
}

/**
 * Figures are worked out before the text because `gearText` words the row's contents, AC, range,
 * properties and two-handed damage. `tidy` comes last, so a missing price or weight leaves no key.
 */
function gearRow(card: Card, year: Year, properties: ReadonlyMap<string, Card>): ItemRow {
  const type = need(card, "type", year);
  if (!TYPES.has(type)) fault(card, `the type "${type}" is not one of ${[...TYPES.keys()].join(", ")}`);
  const row: ItemRow = {
    ...rowHead(card, year),
    type,
    type_code: TYPES.get(type) ?? null,
    rarity: "none",
    magic: false,
    attunement: false,
    value_gp: priceOf(card, year),
    weight: numberField(card, "weight", year),
    ...weaponFigures(card, year),
    ...armourFigures(card, year),
    pack_contents: hasField(card, "contents") ? list(card, "contents", year) : null,
    tags: tagsOf(card, year, type),
  };
  row.text = gearText(card, year, row, properties);
  return tidy(row);
}

/**
 * Price in gold pieces, or null where none is stated. "1,500 gp" loses its comma and gives 1500;
 * "5 cp" gives 0.05. Rounding to thousandths clears binary fractions: 3 sp is 3 × 0.1 =
 * 0.30000000000000004, which becomes 0.3.
 */
function priceOf(card: Card, year: Year): number | null {
  const value = field(card, "price", year);
  if (!value) return null;
  const [, amount = "", coin = ""] = /^([\d,.]+) (\w\w)$/.exec(value) ?? [];
  const worth = COINS[coin];
  if (!worth) fault(card, `price "${value}" does not read like "15 gp"`);
  return Math.round(Number(amount.replace(/,/g, "")) * (worth ?? 1) * 1000) / 1000;
}

/**
 * Either a category or damage makes a card a weapon here. Others get an empty object, so that the
 * spread in `gearRow` adds no weapon keys, not even an empty property list.
 */
function weaponFigures(card: Card, year: Year): Partial<ItemRow> {
  const category = field(card, "category", year);
  if (!category && !field(card, "damage", year)) return {};
  if (category) oneOf(card, "the category", category, ["simple", "martial"]);
  return {
    weapon_category: category as "simple" | "martial" | null,
    ...damageOf(card, year),
    range: field(card, "range", year),
    properties: propertiesOf(card, year),
  };
}

function damageOf(card: Card, year: Year): Pick<ItemRow, "dmg1" | "dmg2" | "dmg_type"> {
  const damage = field(card, "damage", year);
  // From "1d8 slashing, 1d10 with two hands" come `one` 1d8, `type` slashing and `two` 1d10. The
  // dice part is optional, so a flat "1 piercing" passes too. With no damage the pattern meets an
  // empty string, and the three names fall back to null.
  const [, one = null, type = null, two = null] =
    /^(\d+(?:d\d+)?) (\w+)(?:, (\d+d\d+) with two hands)?$/.exec(damage ?? "") ?? [];
  if (damage && !one) fault(card, `damage "${damage}" does not read like "1d8 slashing, 1d10 with two hands"`);
  if (type) oneOf(card, "the damage type", type, DAMAGE);
  return { dmg1: one, dmg2: two, dmg_type: type };
}

function propertiesOf(card: Card, year: Year): string[] {
  const properties = list(card, "properties", year);
  for (const name of properties) oneOf(card, "the property", name, PROPERTIES);
  return properties;
}

/**
 * The presence of an `ac` line decides, not the type, so shields come through here as well.
 * Strength is kept as text, AC as a number.
 */
function armourFigures(card: Card, year: Year): Partial<ItemRow> {
  if (!hasField(card, "ac")) return {};
  return {
    ac: numberField(card, "ac", year),
    strength: field(card, "strength", year),
    stealth_disadvantage: flag(card, "noisy", year),
  };
}

function tagsOf(card: Card, year: Year, type: string): string[] {
  const tags = list(card, "tags", year);
  // The weapon tag follows the category alone, unlike `weaponFigures`, which also takes a card
  // with just damage. `sharedTags` looks for the exact words "weapon", "armor" and "shield" set
  // here.
  if (field(card, "category", year)) tags.push("weapon");
  if (type.endsWith("Armor")) tags.push("armor");
  if (type === "Shield") tags.push("shield");
  if (type === "Ammunition") tags.push("ammunition");
  if (["Artisan's Tools", "Musical Instrument", "Gaming Set", "Tool"].includes(type)) tags.push("tool");
  return tags;
}

const TOOL_CHECKS =
  "If you are proficient with it, add your proficiency bonus to ability checks that use it. You also have advantage if you are proficient in a skill that the check uses.";
const MASTERY_NEEDS = "You need a feature such as Weapon Mastery for this.";

function gearText(card: Card, year: Year, row: ItemRow, properties: ReadonlyMap<string, Card>): string {
  const parts: string[] = [];
  const mastery = field(card, "mastery", year);
  const rules = [
    ...((row.properties as string[] | undefined) ?? []).filter((p) => p !== "Special"),
    ...(mastery ? [mastery] : []),
  ];
  const body = textOf(card, year);
  if (body.includes("TODO")) textMissing(card);
  else if (body) parts.push(body);
  if (row.pack_contents) parts.push(`Holds ${row.pack_contents.join(", ")}.`);
  if (row.ac != null) parts.push(...armourText(row, year));
  const uses = [
    ["ability", "Ability"],
    ["utilize", "Use"],
    ["craft", "Makes"],
    ["carries", "Carries"],
    ["speed", "Speed"],
  ] as const;
  for (const [name, label] of uses) {
    const value = field(card, name, year);
    if (value) parts.push(`${label}: ${value}.`);
  }
  if (hasField(card, "ability") && year === 2024) parts.push(TOOL_CHECKS);
  for (const name of rules) {
    const rule = properties.get(name);
    if (!rule) fault(card, `content/items/properties.md has no "${name}"`);
    else {
      // A shared rule can hold the weapon's own figures: its word "two hands" becomes `dmg2`, such
      // as 1d10, and "range" the row's range, blank if there is none. Null leaves other words to
      // `textOf`.
      const text = textOf(rule, year, (word) =>
        word === "range" ? (row.range ?? "") : word === "two hands" ? (row.dmg2 ?? "") : null,
      );
      if (!text) textMissing(rule);
      else if (name === mastery) parts.push(`${name} (mastery). ${text} ${MASTERY_NEEDS}`);
      else parts.push(`${name}. ${text}`);
    }
  }
  return parts.join("\n\n");
}

/** What each kind of armour adds to its AC, and how long it takes to put on and to take off. */
const WORN: Readonly<Record<string, readonly [agile: string, on: string, off: string]>> = {
  "Light Armor": [" plus your Dexterity modifier", "1 minute", "1 minute"],
  "Medium Armor": [" plus your Dexterity modifier, at most 2", "5 minutes", "1 minute"],
  "Heavy Armor": ["", "10 minutes", "5 minutes"],
};

/**
 * Needs a row with an AC. The type picks the wording from `WORN`; any type not listed there is
 * worded as a shield, whose `ac` is a bonus: 2 reads "your AC is 2 higher".
 */
function armourText(row: ItemRow, year: Year): string[] {
  const untrained = year === 2014 ? "Without proficiency with" : "Without training in";
  const kind = row.type?.toLowerCase();
  const hampered =
    "you have disadvantage on attack rolls, ability checks, and saving throws with Strength or Dexterity";
  const worn = WORN[row.type ?? ""];
  if (!worn) {
    return [
      `While you carry it, your AC is ${row.ac} higher.`,
      year === 2014
        ? `${untrained} shields, ${hampered}, and you can't cast spells.`
        : `${untrained} shields, it doesn't raise your AC.`,
      `Putting it on or taking it off takes ${year === 2014 ? "an action" : "a Utilize action"}.`,
    ];
  }
  const [agile, on, off] = worn;
  // A missing strength or a quiet armour yields undefined or false, which the filter removes
  // before the join. Plate with AC 18 and strength 15 thus reads as one paragraph: its AC, the
  // speed rule, then the Stealth rule if noisy.
  const drawbacks = [
    row.strength && `Your speed drops by 10 feet unless your Strength is ${row.strength} or higher.`,
    row.stealth_disadvantage && "You have disadvantage on Dexterity (Stealth) checks.",
  ].filter(Boolean);
  return [
    [`Your AC is ${row.ac}${agile}.`, ...drawbacks].join(" "),
    `${untrained} ${kind}, ${hampered} while you wear it, and you can't cast spells.`,
    `Putting it on takes ${on}, and taking it off ${off}.`,
  ];
}

// ---------------------------------------------------------------- magic items

/** Magic items, with the kinds that stand as "##" below some, and the weapons and armours made from others. */
export function magicRows(cards: readonly Card[], gear: readonly ItemRow[]): ItemRow[] {
  // The same printing is preferred, but an item known from the other one alone still serves as a
  // base. With several matches the first in `gear` wins.
  const plain = (name: string, year: Year) =>
    gear.find((g) => g.name === name && g.edition === edition(year)) ?? gear.find((g) => g.name === name);
  const rows: ItemRow[] = [];
  for (const card of cards) {
    const first = rows.length;
    for (const year of yearsOf(card)) {
      const row = magicRow(card, null, year, plain);
      if (card.parts.length || (hasField(card, "made from") && !row.base_item))
        row.tags = [...(row.tags ?? []), card.parts.length ? "group" : "generic-variant"];
      rows.push(row);
      for (const part of card.parts) if (yearsOf(part).includes(year)) rows.push(magicRow(part, card, year, plain));
    }
    // Made rows cover all the years at once, so they are worked out after the year loop. They are
    // pushed after the tagging below, which reaches to the end of `rows` and would otherwise take
    // them in with the card's own rows.
    const made = [...madeFrom(card, gear, plain), ...card.parts.flatMap((part) => madeFrom(part, gear, plain, card))];
    for (const row of rows.slice(first)) if (!row.type) row.tags = [...sharedTags(made), ...(row.tags ?? [])];
    rows.push(...made);
  }
  return rows;
}

/** What all things made from a card are: "Flame Tongue" has no type of its own, but every one of them is a weapon. */
function sharedTags(made: readonly ItemRow[]): string[] {
  // `every` is true for an empty list, so without the length check a card from which nothing is
  // made would be tagged as all three.
  return ["weapon", "armor", "shield"].filter((tag) => made.length && made.every((row) => row.tags?.includes(tag)));
}

type FindPlain = (name: string, year: Year) => ItemRow | undefined;

/** A row of its own, or one kind ("Potion of Fire Resistance") of the group that it stands under. */
function magicRow(card: Card, group: Card | null, year: Year, plain: FindPlain, made = false): ItemRow {
  const get = (name: string) => field(card, name, year) ?? (group && field(group, name, year));
  const type = get("type");
  if (type && !TYPES.has(type)) fault(card, `the type "${type}" is not one of ${[...TYPES.keys()].join(", ")}`);
  const base = get("base");
  if (!type && !base && !get("made from") && !card.parts.some((part) => hasField(part, "made from")))
    fault(card, 'has no "type"');
  const basic = base ? plain(base, year) : undefined;
  if (base && !basic) fault(card, `there is no item "${base}" in content/items`);
  const attunement = get("attunement");
  const charges = get("charges");
  const text = magicText(card, group, year, made);
  // The base's type wins over the card's own. Attunement "yes" sets the flag, "no" clears it, and
  // other wording sets it and is kept as the note. Charges become a number if they read as one:
  // "7" gives 7, while "1d4" gives NaN and stays text.
  const row: ItemRow = {
    ...rowHead(card, year),
    type: basic?.type ?? type,
    type_code: basic?.type_code ?? (type ? (TYPES.get(type) ?? null) : null),
    rarity: oneOf(card, "the rarity", get("rarity") ?? "", RARITIES),
    magic: true,
    attunement: Boolean(attunement && attunement !== "no"),
    attunement_note: attunement && attunement !== "yes" && attunement !== "no" ? attunement : null,
    value_gp: priceOf(card, year),
    weight: numberField(card, "weight", year) ?? weightIn(text),
    ...(basic ? figuresOf(card, year, basic) : {}),
    charges: charges ? Number(charges) || charges : null,
    base_item: base,
    generic_variant: group?.name ?? null,
    tags: [...(basic?.tags ?? []), ...(group ? ["variant"] : [])],
    text,
  };
  return tidy(row);
}

/** Pounds, where a magic item's text tells them: "The bag weighs 1/2 pound". */
function weightIn(text: string): number | null {
  // "weighs 1/2 pound" gives 1 and 2, so 0.5; without a fraction `part` is 1, so "weighing about 5
  // pounds" gives 5. The word "weighs" or "weighing" must lead, which keeps out a capacity such as
  // "holds 500 pounds". The first match counts.
  const [, pounds, part = 1] = /\bweigh(?:s|ing) (?:about )?(\d+)(?:\/(\d+))? pounds?\b/.exec(text) ?? [];
  return pounds ? Number(pounds) / Number(part) : null;
}

/** The plain item's figures, but for those that the magic item states for itself. */
const figuresOf = (card: Card, year: Year, item: ItemRow): Partial<ItemRow> => ({
  weight: item.weight,
  weapon_category: item.weapon_category,
  dmg1: item.dmg1,
  dmg2: item.dmg2,
  dmg_type: item.dmg_type,
  range: item.range,
  properties: item.properties,
  ac: item.ac,
  strength: item.strength,
  stealth_disadvantage: item.stealth_disadvantage,
  ...(hasField(card, "damage") ? damageOf(card, year) : {}),
  ...(hasField(card, "range") ? { range: field(card, "range", year) } : {}),
  ...(hasField(card, "properties") ? { properties: propertiesOf(card, year) } : {}),
  ...(hasField(card, "strength") ? { strength: field(card, "strength", year) || null } : {}),
  ...(hasField(card, "noisy") ? { stealth_disadvantage: flag(card, "noisy", year) } : {}),
});

/** Figures that only a magic item's text uses, so that one text serves all of its kinds. */
const FIGURES = ["bonus", "heals", "element", "score", "size", "colour", "kinds", "spell", "effect"];

function magicText(card: Card, group: Card | null, year: Year, made: boolean): string {
  const words: Words = (name) =>
    name === "name" ? card.name : (field(card, name, year) ?? (group && field(group, name, year)));
  for (const figure of FIGURES) field(card, figure, year);
  const own = textOf(card, year, words);
  // A kind without text of its own takes its group's, filled with the kind's words. If that is
  // missing too, the group is the card reported.
  const text = own || (group ? textOf(group, year, words) : "");
  if (!text || text.includes("TODO")) textMissing(own || !group ? card : group);
  const kind = field(card, "kind", year);
  return (kind && text && !made ? `${capital(kind)}. ` : "") + text.replace(/\s*TODO.*$/s, "");
}

/** "made from: Longsword, Rapier" with "named: Flame Tongue {base}": a row for each plain item, one for both printings where they agree. */
function madeFrom(card: Card, gear: readonly ItemRow[], plain: FindPlain, group: Card | null = null): ItemRow[] {
  const years = group ? yearsOf(group) : yearsOf(card);
  // Maps a plain item's name to the years it was picked for, so +1 Weapon in the test gives
  // Longsword and Trident, both with 2014 and 2024.
  const names = new Map<string, Year[]>();
  for (const year of years) {
    for (const name of pick(card, year, gear)) names.set(name, [...(names.get(name) ?? []), year]);
  }
  return [...names].flatMap(([base, printed]) => {
    const rows = printed.map((year) => madeRow(card, group, base, year, plain));
    // Equal rows merge into the first, which takes the edition marks of both: Longsword deals 1d8
    // in both years and gives one row. Trident deals 1d6, then 1d8, and keeps two. An item picked
    // for one year has no `second` and stays as it is.
    const [first, second] = rows;
    return first && second && saysOf(first) === saysOf(second)
      ? [{ ...first, srd_editions: rows.flatMap((row) => row.srd_editions ?? []) }]
      : rows;
  });
}

/** All that a row says of its thing, whatever the printing. */
const saysOf = ({ source: _, srd_editions: __, edition: ___, ...row }: ItemRow) => JSON.stringify(row);

function madeRow(card: Card, group: Card | null, base: string, year: Year, plain: FindPlain): ItemRow {
  const basic = plain(base, year);
  // Without a "named" line "Flame Tongue" makes "Flame Tongue Longsword". The pattern is taken
  // raw, since `{base}` is filled in below; the card's `read` set is therefore marked by hand.
  const pattern = card.fields.find((f) => f.name === "named")?.value ?? `${card.name} {base}`;
  card.read.add("named");
  // Starts as the magic item's own row, and the later keys override it: type, figures and tags
  // come from the plain item. `generic_variant` is the card itself here, even if it stands in a
  // group.
  return tidy({
    ...magicRow(card, group, year, plain, true),
    name: pattern.replace("{base}", base),
    type: basic?.type,
    type_code: basic?.type_code,
    ...(basic ? figuresOf(card, year, basic) : {}),
    base_item: base,
    generic_variant: card.name,
    tags: [...(basic?.tags ?? []), "variant"],
  });
}

/** The plain items that "made from" names, one by one or as "any weapon", "any armor". */
function pick(card: Card, year: Year, gear: readonly ItemRow[]): string[] {
  const known = gear.filter((g) => g.edition === edition(year));
  return splitList(field(card, "made from", year)).flatMap((name) => {
    const wanted: Record<string, (g: ItemRow) => boolean> = {
      "any weapon": (g) => Boolean(g.weapon_category) && g.type !== "Spellcasting Focus",
      "any melee weapon": (g) => Boolean(g.weapon_category) && g.type === "Melee Weapon",
      "any armor": (g) => g.type?.endsWith("Armor") === true,
      "any medium or heavy armor": (g) => /^(Medium|Heavy) Armor/.test(g.type ?? "") && g.name !== "Hide Armor",
    };
    // `hasOwn` keeps a name such as "constructor" from finding a function inherited from
    // Object.prototype.
    const test = Object.hasOwn(wanted, name) ? wanted[name] : undefined;
    if (test) return known.filter(test).map((g) => g.name);
    if (!known.some((g) => g.name === name)) fault(card, `there is no item "${name}" in content/items for ${year}`);
    return [name];
  });
}

/** Whatever a pack holds must be an item, or plainly described. */
export function checkContents(cards: readonly Card[], gear: readonly ItemRow[]): void {
  // Both sides lose case and any bracketed ending, so "Arrows (20)" is known as "arrows"; a pack's
  // count goes too, and "Torch x10" is looked up as "torch". Printings aren't told apart.
  const names = new Set(gear.map((g) => g.name.toLowerCase().replace(/ \(.*$/, "")));
  for (const card of cards) {
    for (const year of yearsOf(card)) {
      for (const thing of list(card, "contents", year)) {
        const name = thing
          .replace(/ x\d+$/, "")
          .toLowerCase()
          .replace(/ \(.*$/, "");
        if (!names.has(name)) fault(card, `holds "${thing}", which is no item`);
      }
    }
  }
}
