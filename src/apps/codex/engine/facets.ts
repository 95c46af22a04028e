// What the entries of a kind are filtered and sorted by, read from a row.
import type { AbilityCode } from "../../../core/board/types";
import { oneOf } from "../../../core/read";
import { listOf, numberOf, recordsOf, textOf, textsOf } from "../../../reading/fields";
import type { KindId } from "../../../reading/links";
import type { DamageType } from "../../../rules/types";
import type {
  AlignmentName,
  CastTimeId,
  CorpusRecord,
  EntryFacets,
  ItemCatId,
  ItemFacets,
  MonsterFacets,
  RangeId,
  SpellFacets,
} from "../corpus";
import { ABILITY, ALIGN, DAMAGE, monsterLegendary, rarityOf, SIZES } from "../vocabulary";

/** The facets of an entry's leading row; null for a kind without any. */
export function facetsOf(kind: KindId, row: CorpusRecord, levels: number[]): EntryFacets | null {
  if (kind === "spell") return spellFacets(row);
  if (kind === "monster") return monsterFacets(row);
  if (kind === "item") return itemFacets(row);
  return kind === "feature" ? { levels, cls: textOf(row.__class) } : null;
}

// ---------------------------------------------------------------- spells

function spellFacets(spell: CorpusRecord): SpellFacets {
  const parts = textOf(spell.components).toUpperCase();
  return {
    level: numberOf(spell.level) ?? 0,
    school: textOf(spell.school),
    classes: textsOf(spell.classes),
    cast: castTime(textOf(spell.casting_time).toLowerCase()),
    range: rangeBand(textOf(spell.range).toLowerCase()),
    conc: Boolean(spell.concentration),
    ritual: Boolean(spell.ritual),
    v: /\bV\b/.test(parts),
    s: /\bS\b/.test(parts),
    m: /\bM\b/.test(parts),
    ...whatItDoes(spell),
  };
}

function castTime(time: string): CastTimeId {
  if (time.includes("bonus action")) return "bonus";
  if (time.includes("reaction")) return "reaction";
  if (time.includes("action")) return "action";
  const minutes = /(\d{1,4})\s?minute/.exec(time)?.[1];
  if (minutes) return Number(minutes) >= 10 ? "tenmin" : "minute";
  return time.includes("hour") ? "long" : "action";
}

function rangeBand(range: string): RangeId {
  if (range.startsWith("self")) return "self";
  if (range.startsWith("touch")) return "touch";
  if (/sight|unlimited|special/.test(range)) return "sight";
  if (range.includes("mile")) return "far";
  const feet = Number(/(\d{1,6})\s?(?:feet|foot|ft)/.exec(range)?.[1] ?? Number.NaN);
  if (Number.isNaN(feet)) return "sight";
  return feet <= 30 ? "r30" : feet <= 60 ? "r60" : feet <= 120 ? "r120" : "far";
}

const DAMAGE_WORDS = new RegExp(`\\b(${DAMAGE.join("|")}) damage`, "gi");
const SAVE_WORDS = new RegExp(`(${Object.values(ABILITY).join("|")}) saving throw`, "gi");
const ABILITY_CODES = Object.keys(ABILITY) as AbilityCode[];

/** Damage types and saves: those of its figures first, then those that its text names. */
function whatItDoes(spell: CorpusRecord): { dmg: DamageType[]; saves: AbilityCode[] } {
  const text = textOf(spell.description);
  const named = (pattern: RegExp) => Array.from(text.matchAll(pattern), ([, word = ""]) => word.toLowerCase());
  const [figures = {}] = recordsOf([spell.cast]);
  const types = [...recordsOf(figures.dmg).map(({ type }) => textOf(type).toLowerCase()), ...named(DAMAGE_WORDS)];
  const codes = named(SAVE_WORDS).map((word) => ABILITY_CODES.find((code) => ABILITY[code].toLowerCase() === word));
  return {
    dmg: known(DAMAGE, types),
    saves: known(ABILITY_CODES, [textOf(figures.save).toUpperCase(), ...codes]),
  };
}

/** The values that the list has, each once, as they come. */
function known<Word extends string>(list: readonly Word[], values: readonly unknown[]): Word[] {
  return [...new Set(values.flatMap((value) => oneOf(list, value) ?? []))];
}

// ---------------------------------------------------------------- monsters

function monsterFacets(monster: CorpusRecord): MonsterFacets {
  const [type = ""] = (textOf(monster.base_type) || textOf(monster.type)).toLowerCase().split(/[ (/]/, 1);
  return {
    cr: numberOf(monster.cr),
    type: type.charAt(0).toUpperCase() + type.slice(1),
    sizes: known(SIZES, textOf(monster.size).split(/[, ]/)),
    align: alignment(textOf(monster.alignment).trim().toLowerCase()),
    legendary: monsterLegendary(monster),
  };
}

function alignment(text: string): AlignmentName {
  if (text.startsWith("any")) return "Any alignment";
  return ALIGN.find((name) => name.toLowerCase() === text) ?? "Varies";
}

// ---------------------------------------------------------------- items

/** The first line that fits decides: by a word of the item's type, or by a tag. */
const ITEM_RULES: readonly (readonly [cat: ItemCatId, type: RegExp | null, ...tags: string[]])[] = [
  ["poison", null, "poison"],
  ["weapon", /\bweapon/i],
  ["armor", /\b(?:armor|shield)/i, "armor", "shield"],
  ["potion", /\bpotion/i, "potion"],
  ["ring", /\bring/i],
  ["rod", /\b(?:rod|staff|wand)/i],
  ["scroll", /\bscroll/i, "scroll"],
  ["ammo", /\bammunition/i, "ammunition"],
  ["wondrous", null, "wondrous"],
  ["tool", /\b(?:tool|instrument|gaming)/i],
  ["focus", /\bfocus/i],
  ["mount", /\b(?:mount|vehicle|ship|tack)/i],
  ["trade", /\b(?:trade|food)/i],
  ["gear", /\bgear/i],
];

function itemFacets(item: CorpusRecord): ItemFacets {
  const tags = listOf(item.tags);
  return {
    cat: category(item, textOf(item.type), tags),
    rarity: rarityOf(item),
    attune: Boolean(item.attunement),
    cost: numberOf(item.value_gp),
    weight: numberOf(item.weight),
    variant: tags.includes("variant"),
    magic: Boolean(item.magic),
  };
}

function category(item: CorpusRecord, type: string, tags: readonly unknown[]): ItemCatId {
  const rule = ITEM_RULES.find(
    ([cat, word, ...marks]) =>
      word?.test(type) ||
      marks.some((mark) => tags.includes(mark)) ||
      (cat === "weapon" && !type && tags.includes(cat)),
  );
  return rule?.[0] ?? (item.magic ? "wondrous" : "other");
}
