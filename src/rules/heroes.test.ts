// Whole characters of either printing from the rules as they ship, worked out by hand: what the sheet shows, and what a fight
// offers.
import { join } from "node:path";
import { expect, test } from "vitest";
import { assemble } from "../../tools/data/files";
import { findEntry } from "../catalogue/data";
import type { Edition, ItemRow, SpellRow } from "../catalogue/rows";
import { setClassEntries } from "../character/charmodel";
import { blankCharacter } from "../character/record";
import type { CharacterRecord, InventoryEntry, WeaponRow } from "../character/types";
import { unarmedWeapon } from "../combat/attack";
import type { Option } from "../combat/options";
import { sheetOptions } from "../combat/sheetoptions";
import { spellIndex } from "../combat/spellpick";
import { computeAttack, featureDice } from "./attack";
import { buildSheet } from "./sheet";
import { scores } from "./sheet.fixture";
import type { RulesRefs, Sheet } from "./types";

const files = assemble(join(import.meta.dirname, "../../content"));
const rows = (file: string, list: string) => JSON.parse(files.get(file) ?? "{}")[list] ?? [];

const refs: RulesRefs = {
  classes: rows("classes.json", "classes"),
  races: rows("races.json", "races"),
  feats: rows("feats.json", "feats"),
  backgrounds: rows("backgrounds.json", "backgrounds"),
  optfeatures: rows("optionalfeatures.json", "features"),
};
const items: ItemRow[] = rows("items.json", "items");
const spells = spellIndex(rows("spells.json", "spells") as SpellRow[]);

/** A character in a few words: "Fighter 1 / Cleric 5 (Life Domain)", with tens in every ability unless told. */
interface Hero extends Omit<Partial<CharacterRecord>, "classes" | "weapons" | "inventory"> {
  mix: string;
  weapons?: (string | Partial<WeaponRow>)[]; // names of the catalogue, or rows
  wears?: string[]; // magic items, attuned and in use
}

const item = (name: string, ed: Edition): ItemRow => {
  const row = findEntry(items, name, ed, ed);
  if (!row) throw new Error(`no item "${name}"`);
  return row;
};

function weapon(one: string | Partial<WeaponRow>, ed: Edition): WeaponRow {
  const blank: WeaponRow = { ...unarmedWeapon(), unarmed: false };
  if (typeof one !== "string") return { ...blank, ...one };
  const row = item(one, ed);
  return {
    ...blank,
    name: row.name,
    cat: row.weapon_category ?? "",
    dmg1: row.dmg1 ?? "",
    dmg2: row.dmg2 ?? null,
    dmgType: row.dmg_type ?? "",
    props: (row.properties ?? []).map(String),
    range: row.range ?? "",
    ranged: /ranged/i.test(row.type ?? ""),
  };
}

/** The sheet of a hero. */
function heroSheet({ mix, weapons = [], wears = [], ...more }: Hero): Sheet {
  const ch = Object.assign(blankCharacter("Ilse"), { edition: "classic", scoreMode: "manual", race: "Human" }, more);
  const ed = ch.edition === "one" ? "one" : "classic";
  ch.weapons = weapons.map((one) => weapon(one, ed));
  ch.inventory = wears.map((name): InventoryEntry => {
    return { name, qty: 1, equipped: true, attuned: true, note: "", item: item(name, ed) };
  });
  const classes = mix.split(" / ").map((part) => {
    const [, cls = "", level, subclass = ""] = /^(\w+) (\d+)(?: \((.+)\))?$/.exec(part) ?? [];
    return { cls, level: Number(level), subclass, source: null };
  });
  return buildSheet(setClassEntries(ch, classes), refs);
}

/** What a fight offers a hero, by the options' ids. */
function _heroOptions(hero: Hero): Map<string, Option> {
  const s = heroSheet(hero);
  const spellLookup = (name: string) => spells(name, s.char.edition === "one" ? "one" : "classic");
  const list = sheetOptions(s, null, { spellLookup, computeAttack, featureDice });
  return new Map(list.map((opt) => [opt.id, opt]));
}

// ---------------------------------------------------------------- the sheet

const granted = (s: Sheet) => s.casting?.grantedNames.length;
const uses = (s: Sheet) => s.resources.map(({ name, max }) => `${name} ${max}`).join(", ");
const attack = (s: Sheet) => {
  const { atk, dmgExpr } = computeAttack(s, s.char.weapons[0]!);
  return `${atk} ${dmgExpr}`;
};
const strong = scores(16, 10, 10, 10, 10, 10);

test.each<[string, Hero, (s: Sheet) => unknown, unknown]>([
  ["a cleric's domain comes with the second class", { mix: "Fighter 1 / Cleric 5 (Life Domain)" }, granted, 6],
  ["and with the first", { mix: "Cleric 5 (Life Domain) / Fighter 1" }, granted, 6],
  ["in 2024 too", { mix: "Fighter 1 / Cleric 5 (Life Domain)", edition: "one" }, granted, 6],
  [
    "two classes keep the spells of both",
    { mix: "Cleric 3 (Life Domain) / Paladin 3 (Oath of Devotion)" },
    (s) => s.casting?.granted.map(({ name, cls }) => `${name} ${cls}`).slice(3, 5),
    ["Spiritual Weapon Cleric", "Protection from Evil and Good Paladin"],
  ],
  ["Druidic", { mix: "Druid 1", edition: "one" }, (s) => s.casting?.grantedNames, ["Speak with Animals"]],
  ["Contact Patron", { mix: "Warlock 9", edition: "one" }, (s) => s.classFreeCasts[0]?.spell, "Contact Other Plane"],
  [
    "Words of Creation",
    { mix: "Bard 20", edition: "one" },
    (s) => s.casting?.grantedNames,
    ["Power Word Heal", "Power Word Kill"],
  ],
  [
    "Dueling behind a shield, whatever the grip was",
    {
      mix: "Fighter 1",
      base: strong,
      shield: true,
      choices: { "class:fightingStyle:0": ["Dueling"] },
      weapons: [{ name: "Longsword", cat: "martial", dmg1: "1d8", dmg2: "1d10", props: ["Versatile"], grip2: true }],
    },
    attack,
    "5 1d8+5",
  ],
  [
    "Martial Arts with free limbs",
    { mix: "Monk 5", base: scores(10, 16, 10, 10, 10, 10), weapons: ["Quarterstaff"] },
    attack,
    "6 1d6+3",
  ],
  [
    "and in leather with a shield",
    { mix: "Monk 5", base: scores(10, 16, 10, 10, 10, 10), weapons: ["Quarterstaff"], armor: "leather", shield: true },
    attack,
    "3 1d6",
  ],
  [
    "each level brings a hit point",
    { mix: "Wizard 4", base: scores(10, 10, 8, 10, 10, 10), hp: { rolls: [1, 1, 1] } as never },
    (s) => s.hpMax,
    8,
  ],
  [
    "Robe of the Archmagi",
    { mix: "Wizard 5", base: scores(10, 14, 10, 10, 10, 10), wears: ["Robe of the Archmagi"] },
    (s) => s.ac,
    17,
  ],
  [
    "the robe under armour",
    { mix: "Fighter 5", base: scores(10, 14, 10, 10, 10, 10), wears: ["Robe of the Archmagi"], armor: "leather" },
    (s) => s.ac,
    13,
  ],
  [
    "Ioun Stones",
    {
      mix: "Wizard 5",
      base: scores(10, 18, 10, 10, 10, 10),
      wears: ["Ioun Stone of Agility", "Ioun Stone of Mastery"],
    },
    (s) => [s.scores.dex, s.ownScores.dex, s.prof],
    [20, 18, 4],
  ],
  [
    "Belt of Dwarvenkind",
    { mix: "Wizard 5", wears: ["Belt of Dwarvenkind"] },
    (s) => [s.scores.con, s.scoreFrom.con],
    [12, { base: 10, score: 12, from: "Belt of Dwarvenkind" }],
  ],
  [
    "a manual raises nothing by being carried",
    { mix: "Wizard 5", wears: ["Manual of Bodily Health"] },
    (s) => s.scores.con,
    10,
  ],
  [
    "increases stop at 20",
    { mix: "Bard 8", race: "Half-Elf", base: scores(10, 10, 10, 10, 10, 15), asi: scores(0, 0, 0, 0, 0, 4) },
    (s) => s.scores.cha,
    20,
  ],
  [
    "uses of a sorcerer",
    { mix: "Sorcerer 5", edition: "one" },
    uses,
    "Sorcery Points 5, Innate Sorcery 2, Sorcerous Restoration 1",
  ],
  ["of a warlock", { mix: "Warlock 2", edition: "one" }, uses, "Magical Cunning 1"],
  ["of a druid", { mix: "Druid 2 (Circle of the Land)" }, uses, "Wild Shape 2, Natural Recovery 1"],
  ["of a monk", { mix: "Monk 6 (Way of the Open Hand)" }, uses, "Ki 6, Wholeness of Body 1"],
  [
    "of a 2024 monk",
    { mix: "Monk 6 (Warrior of the Open Hand)", edition: "one", base: scores(10, 10, 10, 10, 14, 10) },
    uses,
    "Focus 6, Uncanny Metabolism 1, Wholeness of Body 2",
  ],
  ["of a rogue", { mix: "Rogue 20" }, uses, "Stroke of Luck 1"],
])("%s", (_, hero, read, expected) => {
  expect(read(heroSheet(hero))).toEqual(expected);
});
