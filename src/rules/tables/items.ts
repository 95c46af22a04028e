// What an item does to a sheet. Catalogue rows say it only in prose, which is read here as the books word it; nothing is
// guessed from an item's rarity or kind.

import { packMark } from "../../catalogue/packs/marks";
import type { AbilityKey, AbilityMap, ItemRow } from "../../catalogue/rows";
import type { CharacterRecord, InventoryEntry, ItemSnapshot, ItemSnapshotField } from "../../character/types";
import { asText } from "../../core/read";
import type { DamageType, ItemBonus, ItemEffect } from "../types";
import { damageTypesIn } from "./uses";

/** Whether an item, in the Pack or in the catalogue, works only for who is attuned to it. */
export function needsAttunement({ attunement }: Pick<ItemRow, "attunement">): boolean {
  if (typeof attunement === "boolean") return attunement;
  return !["", "false", "no"].includes(asText(attunement).trim().toLowerCase()); // older copies hold words: "by a wizard"
}

/** Whether an item, in the Pack or in the catalogue, is a weapon. */
export function isWeapon(it: Pick<ItemRow, "weapon_category" | "type">): boolean {
  return !!it.weapon_category || /weapon/i.test(it.type ?? "");
}

const KEPT: readonly ItemSnapshotField[] = [
  "name",
  "source",
  "edition",
  "type",
  "type_code",
  "rarity",
  "magic",
  "attunement",
  "attunement_note",
  "value_gp",
  "weight",
  "weapon_category",
  "dmg1",
  "dmg2",
  "dmg_type",
  "range",
  "properties",
  "ac",
  "strength",
  "stealth_disadvantage",
  "tier",
  "charges",
  "pack_contents",
  "base_item",
  "generic_variant",
  "tags",
  "text",
];

/** A catalogue row as an entry keeps it. */
export function snapshot(it: ItemRow): ItemSnapshot {
  const isEmpty = (value: unknown) => value == null || value === "" || (Array.isArray(value) && !value.length);
  const kept = KEPT.flatMap((field) => {
    const value = field === "attunement" ? needsAttunement(it) : it[field];
    return isEmpty(value) ? [] : [[field, value]];
  });
  const mark = packMark(it);
  // The mark of a loaded row is hidden from every copy, so it is written out.
  if (mark) kept.push(["__pack", { id: mark.id, name: mark.pack, ...(mark.table && { table: true }) }]);
  return Object.fromEntries(kept);
}

const SHIELD_WORD = /(?:^|\s)shield(?=\s|,|$)/i;

/** Whether an item is a shield, by its type or by the entry's name. */
export function isShield(e: InventoryEntry): boolean {
  return /shield/i.test(e.item?.type ?? "") || SHIELD_WORD.test(nameOf(e));
}

const isArmor = (e: InventoryEntry): boolean => /armou?r/i.test(e.item?.type ?? "") || isShield(e);

const nameOf = (e: InventoryEntry): string => e.name || e.item?.name || "";

/** Whether an item counts now: attuned where it asks for that, equipped otherwise; armour and shields always equipped. */
export function itemInUse(e: InventoryEntry): boolean {
  if (!e.item) return false;
  return needsAttunement(e.item) ? e.attuned && (e.equipped || !isArmor(e)) : e.equipped;
}

// ---------------------------------------------------------------- reading the text

const ARMOR_TEXT = /\+(\d) bonus to (?:your )?(?:AC|Armor Class)\b(?!\s+(?:against|until|if|when|for)\b)/i;
const ARMOR_NAME = /(?:^|\s)\+(\d)(?=\s|,|$)/;
const AC_AND_SAVES = /\+(\d) bonus to (?:your )?(?:AC|Armor Class) and saving throws/i;
const AC_UNARMORED = /\+(\d) bonus to (?:your )?(?:AC|Armor Class) if you are wearing no armou?r and using no shield/i;
const CHECKS_AND_SAVES = /\+(\d) bonus to ability checks and saving throws/i;
const SAVES = /\+(\d) bonus to (?:all )?saving throws/i;
const SPELL_ATTACK = /\+(\d) bonus to spell attack rolls/i;
const SPELL_DC = /\+\d bonus to spell attack rolls and (?:to )?(?:the )?saving throw DCs/i;
const SCORE =
  /your (Strength|Dexterity|Constitution|Intelligence|Wisdom|Charisma) score (?:is|changes to|becomes) (\d{1,2})\b/i;

const ABILITY = "(Strength|Dexterity|Constitution|Intelligence|Wisdom|Charisma)";
const RAISE = new RegExp(`your ${ABILITY}(?: score)? increases by (\\d), to a maximum of (\\d{2})\\b`, "i");
const BASE_AC =
  /aren['’]t wearing armou?r, your (?:base )?(?:AC|Armor Class) is (\d{2}) (?:\+|plus) your Dexterity modifier/i;
const PROFICIENCY = /your proficiency bonus increases by (\d)/i;
const SPEED = /your (?:walking )?speed is (\d{2}) feet if it would be lower/i;

const NO_BONUS: ItemBonus = { ac: 0, acNoArmor: 0, saves: 0, checks: 0, spellAtk: 0, spellDc: 0, prof: 0 };
const NOTHING: ItemEffect = { ...NO_BONUS, parts: [] };

function readEffect(e: InventoryEntry): ItemEffect {
  const effect: ItemEffect = { ...NOTHING, parts: [] };
  const text = e.item.text ?? "";
  const bonus = (pattern: RegExp, from = text) => Number(pattern.exec(from)?.[1] ?? 0);
  const add = (n: number, what: string, ...to: (keyof ItemBonus)[]) => {
    for (const field of to) effect[field] += n;
    if (n) effect.parts.push(`+${n} ${what}`);
    return n > 0;
  };

  if (isWeapon(e.item)) {
    add(bonus(SAVES), "saving throws", "saves"); // a Luck Blade's; what it adds to attacks is on its attack row
    return effect;
  }
  if (isArmor(e)) {
    add(bonus(ARMOR_TEXT) || bonus(ARMOR_NAME, nameOf(e)), "AC", "ac");
    return effect;
  }
  if (!add(bonus(AC_AND_SAVES), "AC and saving throws", "ac", "saves"))
    if (!add(bonus(AC_UNARMORED), "AC with no armor or shield", "acNoArmor"))
      // "+1 Armor" in general has no type: only the armour made from it is worn.
      add(e.item.type ? bonus(ARMOR_TEXT) : 0, "AC", "ac");
  if (!add(bonus(CHECKS_AND_SAVES), "ability checks and saving throws", "checks", "saves") && !effect.saves)
    add(bonus(SAVES), "saving throws", "saves");
  if (SPELL_DC.test(text)) add(bonus(SPELL_ATTACK), "spell attack and spell save DC", "spellAtk", "spellDc");
  else add(bonus(SPELL_ATTACK), "spell attack", "spellAtk");

  const set = /potion/i.test(e.item.type ?? "") || /^\s*potion\b/i.test(nameOf(e)) ? null : SCORE.exec(text);
  if (set) {
    effect.setScore = { [set[1]!.slice(0, 3).toLowerCase()]: Math.min(30, Number(set[2])) };
    effect.parts.push(`${set[1]} ${set[2]} (when yours is lower)`);
  }
  // A manual raises a score for good, and the player notes it: only what one is attuned to does so while it is worn.
  if (needsAttunement(e.item)) readWorn(effect, text);
  return effect;
}

const RESISTANCE = /\byou\b[^.]{0,200}?\b(?:have|and) resistance to ([a-z, ]{3,80}) damage\b/i;
const NOT_ALWAYS = /\b(?:if|once|until|as long as|ignores|for \d+)\b/i;

/** The damage that whoever wears or holds an item resists at all times. */
function resistedBy(e: InventoryEntry): DamageType[] {
  if (/potion/i.test(e.item.type ?? "")) return [];
  const sentences = asText(e.item.text)
    .split(/\.\s+/)
    .filter((sentence) => !NOT_ALWAYS.test(sentence));
  return [...new Set(sentences.flatMap((sentence) => damageTypesIn(RESISTANCE.exec(sentence)?.[1] ?? "")))];
}

/** What an item changes for as long as it is worn. */
function readWorn(effect: ItemEffect, text: string): void {
  const [, ability, by, max] = RAISE.exec(text) ?? [];
  if (ability) {
    effect.raise = { abil: ability.slice(0, 3).toLowerCase() as AbilityKey, by: Number(by), max: Number(max) };
    effect.parts.push(`${ability} +${by} (up to ${max})`);
  }
  const number = (pattern: RegExp) => Number(pattern.exec(text)?.[1] ?? 0);
  const [baseAC, prof, leastSpeed] = [number(BASE_AC), number(PROFICIENCY), number(SPEED)];
  if (baseAC) {
    effect.baseAC = baseAC;
    effect.parts.push(`AC ${baseAC} + Dexterity with no armor`);
  }
  if (prof) {
    effect.prof = prof;
    effect.parts.push(`+${prof} proficiency bonus`);
  }
  if (leastSpeed) {
    effect.leastSpeed = leastSpeed;
    effect.parts.push(`speed ${leastSpeed} ft. (when yours is lower)`);
  }
}

// Every repaint asks for every item in the Pack, and a text takes long to read: the answer stays with the item for as long
// as what it was read from is the same.
const known = new WeakMap<ItemSnapshot, { name: string; type: unknown; text: unknown; effect: ItemEffect }>();

/** What an item does to a sheet while it is in use. What a weapon adds to attacks and damage is on its attack row. */
export function itemEffect(e: InventoryEntry | null): ItemEffect {
  if (!e?.item) return NOTHING;
  const { type, text } = e.item;
  const name = nameOf(e);
  const before = known.get(e.item);
  if (before && before.text === text && before.name === name && before.type === type) return before.effect;
  const effect = readEffect(e);
  const resists = resistedBy(e);
  if (resists.length) {
    effect.resists = resists;
    effect.parts.push(`resistance to ${resists.join(", ")} damage`);
  }
  known.set(e.item, { name, type, text, effect });
  return effect;
}

/** What an item does while it is in use, in words, with when it counts: "+1 AC and saving throws while attuned"; "" for nothing. */
export function itemEffectText(e: InventoryEntry | null): string {
  const { parts } = itemEffect(e);
  if (!e || !parts.length) return "";
  return `${parts.join("; ")} while ${needsAttunement(e.item) ? "attuned" : "equipped"}`;
}

// ---------------------------------------------------------------- all items in use

const BONUSES = Object.keys(NO_BONUS) as (keyof ItemBonus)[];

/** What each item in use does. */
export const effectsInUse = (ch: Pick<CharacterRecord, "inventory"> | null): ItemEffect[] =>
  (ch?.inventory ?? []).flatMap((e) => (itemInUse(e) ? itemEffect(e) : []));

/** What the items in use add together. */
export function itemBonuses(ch: Pick<CharacterRecord, "inventory"> | null): ItemBonus {
  const total = { ...NO_BONUS };
  for (const effect of effectsInUse(ch)) {
    for (const field of BONUSES) total[field] += effect[field];
  }
  return total;
}

/** The highest score that an item in use sets for each ability, and the item's name. */
export function itemScoreSets(
  ch: Pick<CharacterRecord, "inventory"> | null,
): Partial<AbilityMap<{ score: number; from: string }>> {
  const sets: Partial<AbilityMap<{ score: number; from: string }>> = {};
  for (const e of ch?.inventory ?? []) {
    const { setScore } = itemInUse(e) ? itemEffect(e) : NOTHING;
    for (const ability in setScore) {
      const score = setScore[ability as AbilityKey]!;
      if (score > (sets[ability as AbilityKey]?.score ?? 0)) sets[ability as AbilityKey] = { score, from: nameOf(e) };
    }
  }
  return sets;
}

/** The scores that items in use raise by some points, with their names. */
export function itemRaises(
  ch: Pick<CharacterRecord, "inventory"> | null,
): (NonNullable<ItemEffect["raise"]> & { from: string })[] {
  return (ch?.inventory ?? []).flatMap((e) => {
    const { raise } = itemInUse(e) ? itemEffect(e) : NOTHING;
    return raise ? { ...raise, from: nameOf(e) } : [];
  });
}

// ---------------------------------------------------------------- potions and charges

/** The dice that drinking an item heals, such as "2d4+2"; "" for none. */
export function itemHealDice(it: ItemSnapshot | null | undefined): string {
  const dice = /\bregains? (\d+d\d+(?:\s*\+\s*\d+)?) hit points/i.exec(it?.text ?? "")?.[1] ?? "";
  return dice.replace(/\s/g, "");
}

/** The charges that an item regains: dice, a number or "all"; "" when its text does not tell. */
export function itemRechargeDice(it: ItemSnapshot | null | undefined): string {
  const text = it?.text ?? "";
  const some = /\bregains? (\d+(?:d\d+(?:\s*\+\s*\d+)?)?) (?:expended )?charges?\b/i.exec(text)?.[1];
  if (some) return some.replace(/\s/g, "");
  return /\bregains? all (?:of )?(?:its )?(?:expended )?charges\b/i.test(text) ? "all" : "";
}
