// For tests: whole characters from the rules as they ship, told in a few words.
import { join } from "node:path";
import { findEntry } from "../src/catalogue/data";
import type { Edition, ItemRow, SpellRow } from "../src/catalogue/rows";
import { setClassEntries } from "../src/character/charmodel";
import { blankCharacter } from "../src/character/record";
import type { CharacterRecord, InventoryEntry, WeaponRow } from "../src/character/types";
import { unarmedWeapon } from "../src/combat/attack";
import { spellIndex } from "../src/combat/spellpick";
import { buildSheet } from "../src/rules/sheet";
import type { RulesRefs, Sheet } from "../src/rules/types";
import { assemble } from "../tools/data/files";

const files = assemble(join(import.meta.dirname, "../content"));
export const rows = (file: string, list: string) => JSON.parse(files.get(file) ?? "{}")[list] ?? [];

export const refs: RulesRefs = {
  classes: rows("classes.json", "classes"),
  races: rows("races.json", "races"),
  feats: rows("feats.json", "feats"),
  backgrounds: rows("backgrounds.json", "backgrounds"),
  optfeatures: rows("optionalfeatures.json", "features"),
};
export const items: ItemRow[] = rows("items.json", "items");
export const spells = spellIndex(rows("spells.json", "spells") as SpellRow[]);

/** A character in a few words: "Fighter 1 / Cleric 5 (Life Domain)", with tens in every ability unless told. */
export interface Hero extends Omit<Partial<CharacterRecord>, "classes" | "weapons" | "inventory"> {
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
export function heroSheet({ mix, weapons = [], wears = [], ...more }: Hero): Sheet {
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
