// Gear and magic items.

import type { Year } from "../cards";
import type { Pair, Shipped } from "../compare";
import { nameKey, type Reference, type Row, tableRows } from "./reference";

const editionOf = (year: Year) => (year === 2014 ? "classic" : "one");
/**
 * The worth of one coin in gold pieces, the unit of value_gp.
 */
const COINS: Readonly<Record<string, number>> = { cp: 0.01, sp: 0.1, ep: 0.5, gp: 1, pp: 10 };

/** What our catalogue calls otherwise, as keys. */
const CALLED = new Map(
  Object.entries({
    Bolts: "Crossbow Bolts",
    Needles: "Blowgun Needles",
    "Hammer, sledge": "Sledgehammer",
    "Flask or tankard": "Flask",
    "Jug or pitcher": "Jug",
    "Mirror, steel": "Mirror",
    "Tent, two-person": "Tent",
    "Clothes, costume": "Costume",
    "Animal Feed": "Feed",
    "Feed per day": "Feed",
    "Stabling per day": "Stabling",
    "Three-Dragon Ante": "Three-Dragon Ante Set",
    Dragonchess: "Dragonchess Set",
    "Playing Cards": "Playing Card Set",
    Dice: "Dice Set",
  }).map(([printed, ours]) => [nameKey(printed), nameKey(ours)]),
);
const ITS_KIND = /^(?:Gaming Set|Musical Instrument) \((.+)\)$/; // the printed list groups them
/**
 * The group goes first, then the key is made, then the other name is looked up: "Gaming Set
 * (Dice)" becomes "Dice" and ends as the key of "Dice Set". CALLED is keyed by nameKey, so a raw
 * name would not be found in it.
 */
const itemKey = (name: string) => {
  const key = nameKey(name.replace(ITS_KIND, "$1"));
  return CALLED.get(key) ?? key;
};

/**
 * For 2014 the reference's rows are walked. For 2024 the printed tables give names and figures,
 * and the rows add descriptions and pack contents.
 */
export function gearPairs(book: Reference, shipped: Shipped): Pair[] {
  const own = (year: Year) =>
    new Map(
      shipped("items")
        .filter((row) => !row.magic && row.edition === editionOf(year))
        .map((row) => [nameKey(row.name), row]),
    );
  const [old, recent] = [own(2014), own(2024)];
  // Keyed by itemKey, like the lookups below, so that a table's name and a row's name for the same
  // thing meet.
  const described = new Map(book.rows(2024, "equipment").map((row) => [itemKey(row.name), row]));
  const printed = book.passages("equipment_rules").find((passage) => passage.depth === 1)!;
  // Among the printed tables a row counts as gear if it has more than two cells and a cost of
  // whole CP, SP or GP: "1,500 GP" passes, "Varies" does not. Tables headed by a level or rarity
  // are dropped, as are potions and spell scrolls.
  return [
    ...book.rows(2014, "equipment").map((row): Pair => {
      // The second try puts "armor" before the key, for a suit that the reference names without
      // that word.
      const mine = old.get(itemKey(row.name)) ?? old.get(`armor ${itemKey(row.name)}`);
      return {
        name: `${row.name} (2014)`,
        ours: mine ? mine.text : null,
        theirs: (row.desc ?? []).join("\n"),
        facts: mine && gearFacts(mine, row),
      };
    }),
    ...tableRows(printed.text)
      .filter(
        (cells) =>
          cells.size > 2 &&
          /^[\d,]+ [CSG]P$/.test(cells.get("Cost") ?? "") &&
          !/Level|Rarity/.test([...cells.keys()][0] ?? "") &&
          !/^(?:Potion|Spell Scroll)\b/.test([...cells.values()][0] ?? ""),
      )
      .map((cells): Pair => {
        // The name is in the first column, whose heading changes from table to table, so it is
        // taken by position.
        const name = [...cells.values()][0]!;
        const mine = recent.get(itemKey(name));
        const row = described.get(itemKey(name));
        // For a pack the description is left empty, because its contents are compared as a fact
        // and would otherwise be judged twice.
        return {
          name: `${name} (2024)`,
          ours: mine ? mine.text : null,
          theirs: row?.contents ? "" : (row?.description ?? ""),
          facts: mine && [
            ...printedFacts(mine, cells),
            ["contents", contents(mine), row?.contents && printedContents(row)],
          ],
        };
      }),
  ];
}

/**
 * Undefined must stay undefined and not become the word "undefined", or missesOf would compare a
 * value that the reference does not give.
 */
const lower = (value: unknown) => (value === undefined ? undefined : String(value).toLowerCase());
/**
 * Sorted, so that two lists differ by what they hold and not by their order.
 */
const listed = (values: readonly string[]) => values.map(lower).sort().join(", ");
/**
 * Gives "20/60" from a normal and a long range. Without a long range the result is falsy, and
 * gearFacts then leaves the range out.
 */
const thrown = (range: Row) => range?.long && `${range.normal}/${range.long}`;
/**
 * Rounded to thousandths, since 3 × 0.1 is 0.30000000000000004 in floating point and would not
 * equal a stored 0.3. An unknown coin gives 0.
 */
const worth = (amount: number, coin: string) => Math.round(amount * (COINS[coin.toLowerCase()] ?? 0) * 1000) / 1000;
const contents = (mine: Row) => listed((mine.pack_contents ?? []).map(nameAndCount));
/**
 * Only the reference's names go through itemKey, which turns them into our names; ours need just
 * the key.
 */
const printedContents = (row: Row) => listed(row.contents.map((c: Row) => `${itemKey(c.item)} ${c.quantity}`));
/**
 * "Torch x10" becomes the key of "Torch" and 10; a thing without a count is counted as 1.
 */
const nameAndCount = (thing: string) => `${nameKey(thing.replace(/ x\d+$/, ""))} ${/ x(\d+)$/.exec(thing)?.[1] ?? 1}`;

/**
 * Fields that the reference lacks come out undefined and are passed over. So does a price of 0.
 * The property "Monk" is taken out before the lists are compared.
 */
function gearFacts(mine: Row, row: Row): Pair["facts"] {
  return [
    ["price", mine.value_gp, worth(row.cost.quantity, row.cost.unit) || undefined],
    ["weight", mine.weight, row.weight],
    ["damage", mine.dmg1, row.damage?.damage_dice],
    ["damage type", mine.dmg_type, lower(row.damage?.damage_type)],
    ["two-handed damage", mine.dmg2, row.two_handed_damage?.damage_dice],
    ["range", mine.range, thrown(row.throw_range) || thrown(row.range) || undefined],
    ["properties", listed(mine.properties ?? []), listed((row.properties ?? []).filter((p: string) => p !== "Monk"))],
    ["armour class", mine.ac, row.armor_class?.base],
    ["strength", mine.strength ?? 0, row.str_minimum],
    ["noisy", mine.stealth_disadvantage, row.stealth_disadvantage],
    ["contents", contents(mine), row.contents && printedContents(row)],
  ];
}

/** "1 1/2 lb." or "2½" */
const amount = (text: string) => {
  // "2½" splits into 2 and ½ and gives 2.5. A bare "½" has an empty whole part, which counts as 0,
  // and the comma in "1,500" is removed before it is read.
  const [, whole = "", part = ""] = /^([\d,]*)(?:\b *)?(1\/2|1\/4|½|¼)?/.exec(text) ?? [];
  // A text such as "1/4 lb." is caught first, because the pattern would take its 1 for a whole
  // number. The third character is the divisor, so the result is 0.25.
  return text.startsWith("1/")
    ? 1 / Number(text[2])
    : Number(whole.replace(/,/g, "")) + ({ "½": 0.5, "¼": 0.25 }[part] ?? 0);
};

function printedFacts(mine: Row, cells: ReadonlyMap<string, string>): [string, unknown, unknown][] {
  // Two kinds of nothing must stay apart: undefined means that the table has no such column and
  // the fact is skipped, while "" stands for a printed dash and is compared, so a value of ours is
  // then reported.
  const cell = (name: string) => cells.get(name)?.replace(/^—$/, "");
  const [cost = "", coin = ""] = (cell("Cost") ?? "").split(" ");
  const weight = cell("Weight");
  const damage = cell("Damage");
  // Brackets are removed before the split at commas, leaving bare property names. The range and
  // the versatile damage stand inside those brackets and are read from the full cell: "Versatile
  // (1d10)" gives "1d10".
  const properties = cell("Properties")?.replace(/ \([^)]*\)/g, "");
  // Also decides whether the row is armour: without this cell the strength and stealth facts are
  // undefined too. From "14 + Dex modifier (max 2)" just the leading 14 is compared.
  const armor = cell("Armor Class (AC)");
  return [
    ["price", mine.value_gp, worth(amount(cost), coin)],
    ["weight", mine.weight ?? 0, weight === undefined ? undefined : amount(weight || "0")],
    ["damage", damage && `${mine.dmg1} ${mine.dmg_type}`, damage],
    [
      "two-handed damage",
      mine.dmg2 ?? "",
      properties === undefined ? undefined : (/Versatile \((.+?)\)/.exec(cell("Properties")!)?.[1] ?? ""),
    ],
    [
      "range",
      mine.range ?? "",
      properties === undefined ? undefined : (/Range ([\d/]+)/.exec(cell("Properties")!)?.[1] ?? ""),
    ],
    [
      "properties",
      listed(mine.properties ?? []),
      properties === undefined ? undefined : listed(properties.split(", ").filter(Boolean)),
    ],
    ["mastery", mine.text?.match(/(\w+) \(mastery\)/)?.[1], cell("Mastery")],
    ["armour class", mine.ac, armor && Number.parseInt(armor.replace("+", ""), 10)],
    ["strength", mine.strength ?? "", armor && (cell("Strength")?.replace("Str ", "") ?? "")],
    ["noisy", mine.stealth_disadvantage === true, armor && cell("Stealth") === "Disadvantage"],
  ];
}

/** The 2024 magic items, which the reference prints as text. */
export function magicPairs(book: Reference, shipped: Shipped): Pair[] {
  const magic = shipped("items").filter((row) => row.magic);
  // The reference prints one entry where we may have several rows: those made from a generic item,
  // and the potions whose names end in "Healing". Their texts count together, so a figure in one
  // of them is not lost.
  const kinds = ({ name }: Row) =>
    magic.filter((row) => row.generic_variant === name || (name === "Potion of Healing" && / Healing$/.test(row.name)));
  return book
    .passages("magic_items")
    .filter((passage) => passage.under === "Magic Items A–Z")
    .map((passage): Pair => {
      const key = nameKey(passage.name);
      // A 2024 row is preferred; failing that, a row of another edition with the same name is
      // compared with the 2024 text.
      const mine =
        magic.find((row) => nameKey(row.name) === key && row.edition === "one") ??
        magic.find((row) => nameKey(row.name) === key);
      // Splits the line of kind and rarity: "Weapon (Any Sword), Rare (Requires Attunement)" gives
      // "Weapon" and "Rare (Requires Attunement)".
      const [, type = "", rest = ""] = /^\s*([\w ]+?)(?: \([^)]*\))?, ([^\n]+)/.exec(passage.text) ?? [];
      // Accepted only when nothing but an attunement note follows. "Uncommon (+1), Rare (+2)"
      // names several rarities, gives undefined and is not compared.
      const rarity = /^(common|uncommon|rare|very rare|legendary|artifact)(?= *(?:$|\(req))/i.exec(rest)?.[1];
      const texts = mine ? [mine, ...kinds(mine)].map((row) => row.text).join("\n") : null;
      // A printed type of Weapon or Armor is turned into undefined and not compared. Attunement is
      // compared either way, since the absence of the phrase means false.
      return {
        name: `${passage.name} (2024)`,
        ours: texts,
        theirs: passage.text,
        facts: mine && [
          ["rarity", mine.rarity, lower(rarity)],
          ["attunement", mine.attunement === true, /requires attunement/i.test(rest)],
          ["type", mine.type, type && !/^(weapon|armor)$/i.test(type) ? type : undefined],
        ],
      };
    });
}
