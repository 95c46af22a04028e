// The words for what the corpus holds, and the lines that say what an entry is.
// Challenge ratings and spell levels are written by the rules catalogue (crText and SPELL_ORD in catalogue/data).
import type { AbilityCode } from "../../core/board/types";
import { listOf, numberOf, recordsOf, textOf } from "../../reading/fields";
import type { KindId } from "../../reading/links";
import type {
  AlignmentName,
  CastTimeId,
  CorpusRecord,
  CreatureSize,
  ItemCatId,
  PrintingCode,
  RangeId,
  RarityId,
  SpellSchool,
} from "./corpus";

export { DAMAGE_TYPES as DAMAGE } from "../../catalogue/damage";

export interface KindInfo {
  id: KindId;
  one: string; // "Spell"
  many: string; // "Spells"
  order: number; // place in every list of kinds, from 0
}

/** A value with the words for it. */
export interface Labelled<Id extends string> {
  id: Id;
  label: string;
}

// ---------------------------------------------------------------- kinds

const KIND_WORDS: readonly (readonly [id: KindId, one: string, many: string])[] = [
  ["spell", "Spell", "Spells"],
  ["monster", "Monster", "Monsters"],
  ["item", "Item", "Items"],
  ["condition", "Condition", "Conditions"],
  ["rule", "Rule", "Rules glossary"],
  ["action", "Action", "Actions"],
  ["class", "Class", "Classes"],
  ["subclass", "Subclass", "Subclasses"],
  ["feature", "Class feature", "Class features"],
  ["species", "Species", "Species"],
  ["background", "Background", "Backgrounds"],
  ["feat", "Feat", "Feats"],
  ["option", "Class option", "Class options"],
  ["disease", "Disease", "Diseases"],
  ["table", "Table", "Tables"],
];

/** The kinds of entry, in order. The KINDS of link/link are what the apps send each other. */
export const KINDS: readonly KindInfo[] = KIND_WORDS.map(([id, one, many], order) => ({ id, one, many, order }));

/** Each kind of entry by its id. */
export const KIND = Object.fromEntries(KINDS.map((kind) => [kind.id, kind])) as Readonly<Record<KindId, KindInfo>>;

/** The word for so many entries of a kind; the id itself for an unknown one. */
export function kindWord(kind: string, n: number): string {
  const known = KINDS.find((info) => info.id === kind);
  return known ? (n === 1 ? known.one : known.many) : kind;
}

// ---------------------------------------------------------------- printings

/** The two printings. */
export const SOURCES: Readonly<Record<PrintingCode, { label: string; year: string }>> = {
  SRD51: { label: "SRD 5.1", year: "2014" },
  SRD52: { label: "SRD 5.2.1", year: "2024" },
};

const printing = (code: unknown) => (code === "SRD51" || code === "SRD52" ? SOURCES[code] : null);

/** "SRD 5.2.1"; "SRD" for an unknown printing. */
export function sourceLabel(code: unknown): string {
  return printing(code)?.label ?? "SRD";
}

/** "2024"; empty for an unknown printing. */
export function sourceYear(code: unknown): string {
  return printing(code)?.year ?? "";
}

// ---------------------------------------------------------------- values that entries are sorted into

/** Schools of magic, in the order offered, as all lists here. */
export const SCHOOLS: readonly SpellSchool[] = [
  "Abjuration",
  "Conjuration",
  "Divination",
  "Enchantment",
  "Evocation",
  "Illusion",
  "Necromancy",
  "Transmutation",
];

/** Names of the abilities. */
export const ABILITY: Readonly<Record<AbilityCode, string>> = {
  STR: "Strength",
  DEX: "Dexterity",
  CON: "Constitution",
  INT: "Intelligence",
  WIS: "Wisdom",
  CHA: "Charisma",
};

/** The words for each rarity. */
export const RARITY_LABEL: Readonly<Record<RarityId, string>> = {
  none: "Mundane",
  common: "Common",
  uncommon: "Uncommon",
  rare: "Rare",
  "very rare": "Very rare",
  legendary: "Legendary",
  artifact: "Artifact",
  varies: "Varies",
};

/** Rarities of items. */
export const RARITY: readonly RarityId[] = Object.keys(RARITY_LABEL) as RarityId[];

/** Sizes of monsters. */
export const SIZES: readonly CreatureSize[] = ["Tiny", "Small", "Medium", "Large", "Huge", "Gargantuan"];

/** Casting times. */
export const CAST_TIME: readonly Labelled<CastTimeId>[] = [
  { id: "action", label: "Action" },
  { id: "bonus", label: "Bonus action" },
  { id: "reaction", label: "Reaction" },
  { id: "minute", label: "1 minute" },
  { id: "tenmin", label: "10 minutes" },
  { id: "long", label: "1 hour or more" },
];

/** Ranges of spells. */
export const RANGE: readonly Labelled<RangeId>[] = [
  { id: "self", label: "Self" },
  { id: "touch", label: "Touch" },
  { id: "r30", label: "Up to 30 feet" },
  { id: "r60", label: "35 to 60 feet" },
  { id: "r120", label: "65 to 120 feet" },
  { id: "far", label: "Over 120 feet" },
  { id: "sight", label: "Sight, unlimited or special" },
];

/** Categories of items. */
export const ITEM_CATS: readonly Labelled<ItemCatId>[] = [
  { id: "weapon", label: "Weapons" },
  { id: "armor", label: "Armor and shields" },
  { id: "potion", label: "Potions" },
  { id: "ring", label: "Rings" },
  { id: "rod", label: "Rods, staffs and wands" },
  { id: "scroll", label: "Scrolls" },
  { id: "wondrous", label: "Wondrous items" },
  { id: "ammo", label: "Ammunition" },
  { id: "gear", label: "Adventuring gear" },
  { id: "tool", label: "Tools and instruments" },
  { id: "focus", label: "Spellcasting foci" },
  { id: "poison", label: "Poisons" },
  { id: "mount", label: "Mounts and vehicles" },
  { id: "trade", label: "Trade goods, food and drink" },
  { id: "other", label: "Other" },
];

/** Alignments of monsters. */
export const ALIGN: readonly AlignmentName[] = [
  "Lawful Good",
  "Neutral Good",
  "Chaotic Good",
  "Lawful Neutral",
  "Neutral",
  "Chaotic Neutral",
  "Lawful Evil",
  "Neutral Evil",
  "Chaotic Evil",
  "Unaligned",
  "Any alignment",
  "Varies",
];

/** A feat's category code in words: "O" is an origin feat. */
export const FEAT_CATEGORY: ReadonlyMap<string, string> = new Map([
  ["O", "Origin feat"],
  ["G", "General feat"],
  ["EB", "Epic boon"],
  ["FS", "Fighting style feat"],
  ["FS:P", "Fighting style (Paladin)"],
  ["FS:R", "Fighting style (Ranger)"],
]);

/** Challenge ratings to filter by, 0 to 30. */
export const CR_STEPS: readonly number[] = [0, 0.125, 0.25, 0.5, ...Array.from({ length: 30 }, (_, i) => i + 1)];

/** Bands of challenge ratings to pick a monster at random from. */
export const CR_BANDS: readonly { id: string; label: string; min: number; max: number }[] = [
  { id: "0-1", label: "CR 0 to 1", min: 0, max: 1 },
  { id: "2-4", label: "CR 2 to 4", min: 2, max: 4 },
  { id: "5-10", label: "CR 5 to 10", min: 5, max: 10 },
  { id: "11-16", label: "CR 11 to 16", min: 11, max: 16 },
  { id: "17-30", label: "CR 17 and up", min: 17, max: 30 },
];

// ---------------------------------------------------------------- lines

/** A price in gold, silver or copper; empty for none. */
export function gp(value: unknown): string {
  const gold = numberOf(value) ?? 0;
  if (gold <= 0) return "";
  if (gold >= 1) return `${gold.toLocaleString("en-US", { maximumFractionDigits: 2 })} gp`;
  return gold >= 0.1 ? `${Math.round(gold * 10)} sp` : `${Math.round(gold * 100)} cp`;
}

/** "Level 3 Evocation". */
export function spellLevelLine(spell: CorpusRecord): string {
  const level = numberOf(spell.level) ?? 0;
  const school = textOf(spell.school);
  if (level === 0) return school ? `${school} cantrip` : "Cantrip";
  return school ? `Level ${level} ${school}` : `Level ${level}`;
}

/** "Rare wondrous item, requires attunement". */
export function itemLine(item: CorpusRecord): string {
  const [rarity, type] = [rarityOf(item), textOf(item.type)];
  const note = textOf(item.attunement_note);
  const what = rarity === "none" ? mundaneWords(item, type) : magicWords(item, type, rarity);
  return item.attunement ? `${what}, requires attunement${note && ` ${note}`}` : what;
}

function mundaneWords(item: CorpusRecord, type: string): string {
  const category = textOf(item.weapon_category);
  if (!type) return "Item";
  return category ? `${category[0]?.toUpperCase()}${category.slice(1)} ${type.toLowerCase()}` : type;
}

function magicWords(item: CorpusRecord, type: string, rarity: RarityId): string {
  const what = type.toLowerCase() || (listOf(item.tags).includes("wondrous") ? "wondrous item" : "magic item");
  if (rarity !== "varies") return `${RARITY_LABEL[rarity]} ${what}`;
  return `${what[0]?.toUpperCase()}${what.slice(1)}, rarity varies`;
}

/** An item's rarity: a magic item without one varies, a mundane one has none. */
export function rarityOf(item: CorpusRecord): RarityId {
  const rarity = textOf(item.rarity).toLowerCase();
  return RARITY.find((id) => id === rarity) ?? (item.magic ? "varies" : "none");
}

/** Whether a monster has legendary actions. */
export function monsterLegendary(monster: CorpusRecord): boolean {
  if (monster.legendary_uses) return true;
  return recordsOf(monster.attacks).some((attack) => /^Legendary\s*:/i.test(textOf(attack.name)));
}

/** Whose subclass or feature a row is, as references name it: "Fighter", "Fighter Champion"; empty for any other row. */
export function groupOf(row: CorpusRecord): string {
  return [textOf(row.__class), textOf(row.__subclass)].filter(Boolean).join(" ");
}
