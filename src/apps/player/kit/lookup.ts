// How the compendium finds things: the printings of one name make one entry, whose best printing is searched. Pure.

import { isRated, parseQuery } from "../../../catalogue/bestiary";
import { nameRank } from "../../../catalogue/byname";
import {
  catalogue,
  crText,
  editionLabel,
  editionOf,
  foldSearch,
  prerequisiteWords,
  printingRank,
  SPELL_ORD,
  searchText,
  spellSearchText,
} from "../../../catalogue/data";
import type { FeatRow, ItemRow, MonsterRow, SpellRow, TraitRow } from "../../../catalogue/rows";
import { CONDITION_TEXT } from "../../../core/conditions";
import { capital } from "../../../core/words";

/** What the compendium knows, by category. A condition is a name and its text. */
export interface CompendiumRows {
  spells: SpellRow;
  items: ItemRow;
  monsters: MonsterRow;
  feats: FeatRow;
  conditions: TraitRow;
}

export type CompendiumCat = keyof CompendiumRows;

/** One entry of a category. */
export interface SlotOf<Cat extends CompendiumCat> {
  cat: Cat;
  name: string; // exactly as its rows have it
  fname: string; // the same, folded
  hay: string; // all that it is found by, folded
  rows: CompendiumRows[Cat][]; // every printing, best first
  head: CompendiumRows[Cat]; // the first of them
}

/** An entry of any; `cat` tells which. */
export type CompendiumSlot = { [Cat in CompendiumCat]: SlotOf<Cat> }[CompendiumCat];

// ---------------------------------------------------------------- entries

/** What a row is found by, beside its name. */
const HAY: { [Cat in Exclude<CompendiumCat, "conditions">]: (row: CompendiumRows[Cat]) => string } = {
  spells: spellSearchText,
  feats: (row) => `${foldSearch(categoryWords(row))} ${searchText(row)}`,
  items: (row) => `${foldSearch([row.type, row.rarity].filter(Boolean).join(" "))} ${searchText(row)}`,
  monsters: (row) =>
    foldSearch(
      [row.name, row.size, row.type, row.alignment, row.source, `cr ${crText(row.cr)}`].filter(Boolean).join(" "),
    ),
};

/** The entries of a list. `ua`: playtest rows too. */
export function buildSlots<Cat extends Exclude<CompendiumCat, "conditions">>(
  cat: Cat,
  list: readonly CompendiumRows[Cat][],
  ua: boolean,
): SlotOf<Cat>[] {
  const named = new Map<string, CompendiumRows[Cat][]>();
  for (const row of catalogue(list, { ua })) {
    if (typeof row.name !== "string" || !row.name) continue;
    const same = named.get(row.name);
    if (same) same.push(row);
    else named.set(row.name, [row]);
  }
  return [...named].map(([name, found]) => {
    const rows = found.sort((a, b) => printingRank(b) - printingRank(a));
    const head = rows[0]!;
    const fname = foldSearch(name).trim();
    return { cat, name, fname, hay: `${fname} ${HAY[cat](head)}`, rows, head };
  });
}

/** The conditions, in the order of their texts. */
export function conditionSlots(): SlotOf<"conditions">[] {
  return Object.entries(CONDITION_TEXT).map(([id, text]) => {
    const head = { name: capital(id), text };
    return { cat: "conditions", name: head.name, fname: id, hay: `${id} ${foldSearch(text)}`, rows: [head], head };
  });
}

// ---------------------------------------------------------------- searching

/** Where an entry stands whose name answers less than its text. */
const TEXT_ONLY = 5;

/** Where entries that match as well as each other stand. */
const CAT_ORDER: readonly CompendiumCat[] = ["conditions", "spells", "feats", "items", "monsters"];

/**
 * The entries that hold every word of a folded search, best match of the name first. "cr 5" asks for monsters of that rating:
 * as words, they would find every row with a 5.
 */
export function search(slots: readonly CompendiumSlot[], query: string): CompendiumSlot[] {
  const { text, cr } = parseQuery(query);
  const words = text.split(" ").filter(Boolean);
  return slots
    .filter((slot) => cr === null || (slot.cat === "monsters" && isRated(slot.head.cr, cr)))
    .filter(({ hay }) => words.every((word) => hay.includes(word)))
    .map((slot) => ({ slot, rank: nameRank(slot.fname, text) ?? TEXT_ONLY, cat: CAT_ORDER.indexOf(slot.cat) }))
    .sort((a, b) => a.rank - b.rank || a.cat - b.cat || (a.slot.fname < b.slot.fname ? -1 : 1))
    .map(({ slot }) => slot);
}

// ---------------------------------------------------------------- words

const FEAT_CATEGORY = new Map([
  ["O", "Origin"],
  ["G", "General"],
  ["EB", "Epic Boon"],
  ["FS", "Fighting Style"],
  ["FS:P", "Fighting Style (Paladin)"],
  ["FS:R", "Fighting Style (Ranger)"],
  ["D", "Dragonmark"],
  ["DG", "Dark Gift"],
]);

/** "Evocation cantrip", "3rd-level evocation". */
export function spellLevelWords({ level, school }: SpellRow): string {
  if (!level) return [school, "cantrip"].filter(Boolean).join(" ");
  return `${SPELL_ORD[level] ?? level}-level ${(school ?? "").toLowerCase()}`.trim();
}

/** The classes of a spell. Rows of packs may hold anything there. */
export function classWords({ classes }: SpellRow): string {
  return Array.isArray(classes) ? classes.filter((name) => typeof name === "string" && name).join(", ") : "";
}

/** An item's rarity, unless it has none to speak of. */
export function rarityWords({ rarity }: ItemRow): string {
  return rarity && rarity !== "none" && rarity !== "unknown" ? rarity : "";
}

/** A feat's kind. */
const categoryWords = ({ category }: FeatRow): string => (category ? (FEAT_CATEGORY.get(category) ?? category) : "");

/** A feat's kind and what it asks for. */
export function featWords(feat: FeatRow): string {
  return dotted(categoryWords(feat), feat.prerequisite && `needs ${prerequisiteWords(feat.prerequisite)}`);
}

/** Its parts with a dot between them; empty ones are left out. */
export function dotted(...parts: (string | null | undefined | false)[]): string {
  return parts.filter(Boolean).join(" · ");
}

/** The line under an entry's name: "3rd-level evocation · Sorcerer, Wizard". */
export function metaOf(slot: CompendiumSlot): string {
  switch (slot.cat) {
    case "spells":
      return dotted(spellLevelWords(slot.head), classWords(slot.head));
    case "items":
      return dotted(slot.head.type, rarityWords(slot.head)) || (slot.head.magic ? "magic item" : "item");
    case "monsters":
      return dotted(`CR ${crText(slot.head.cr)}`, slot.head.type);
    case "feats":
      return featWords(slot.head);
    case "conditions":
      return "rules";
  }
}

/** Which printings it has, best first, when it has both: "2024 · also 2014"; else "". */
export function editionsOf(slot: CompendiumSlot): string {
  if (slot.cat === "conditions") return "";
  const [first, other] = new Set(slot.rows.map((row) => editionLabel(editionOf(row))));
  return other ? `${first} · also ${other}` : "";
}
