// content/spells/LEVEL.md: one heading a spell, for both printings.

import { ABILITY, DAMAGE, SCHOOLS } from "../../src/apps/codex/vocabulary";
import type { SpellArea, SpellCast, SpellRow } from "../../src/catalogue/rows";
import { DAMAGE_LOOK } from "../../src/combat/effects";
import { ABILS, FX_STYLE_IDS } from "../../src/core/board/limits";
import type { AbilityCode, FxShape, FxStyle } from "../../src/core/board/types";
import {
  type Card,
  fault,
  field,
  flag,
  hasField,
  list,
  need,
  oneOf,
  rowHead,
  splitList,
  textMissing,
  textOf,
  type Words,
  type Year,
  yearsOf,
} from "./cards";
import { CLASSES, capital, compareNames, ordinal } from "./words";

const AREA_WORDS: Readonly<Record<string, FxShape>> = {
  sphere: "circle",
  cylinder: "circle",
  circle: "circle",
  radius: "circle",
  emanation: "circle",
  cone: "cone",
  cube: "cube",
  square: "cube",
  line: "line",
  wall: "line",
};
const LASTS = /^(Instantaneous|special|until dispelled( or triggered)?|(up to )?\d+ (round|minute|hour|day)s?)$/i;
const TIERS = [5, 11, 17];

export function spellRows(cards: readonly Card[], level: number): SpellRow[] {
  return cards.flatMap((card) => yearsOf(card).map((year) => spellRow(card, level, year)));
}

function spellRow(card: Card, level: number, year: Year): SpellRow {
  const concentration = flag(card, "concentration", year);
  const lasts = field(card, "duration", year) ?? "Instantaneous";
  if (!LASTS.test(lasts)) fault(card, `duration "${lasts}" is none that the rules know`);
  const damage = damageOf(card, year);
  const area = areaOf(card, year, damage?.[0]?.type ?? null);
  const classes = list(card, "classes", year);
  for (const name of classes) oneOf(card, "the class", name, CLASSES);
  const materials = field(card, "materials", year);
  const parts = need(card, "components", year);
  if (parts.includes("M") !== Boolean(materials))
    fault(card, `components "${parts}" and materials do not fit together`);
  const when = field(card, "trigger", year);
  const row: SpellRow = {
    ...rowHead(card, year),
    level,
    school: oneOf(card, "the school", need(card, "school", year), SCHOOLS),
    casting_time: (field(card, "time", year) ?? "1 action") + (when ? `, which you take when ${when}` : ""),
    range: rangeOf(card, year, area),
    components: parts,
    materials,
    duration: concentration ? `Concentration, up to ${lasts}` : capital(lasts),
    classes,
    known_by: null,
    ritual: flag(card, "ritual", year),
    concentration,
    description: description(card, level, year, damage),
    area,
    cast: castOf(card, year, damage),
    pack: "srd",
    preferred: year === 2014 || yearsOf(card).length === 1,
  };
  checkFigures(card, row);
  return row;
}

function rangeOf(card: Card, year: Year, area: SpellArea | null): string {
  const range = need(card, "range", year);
  if (range !== "Self" || !area) return range;
  return `Self (${area.ft}-foot ${area.shape === "circle" ? "radius" : area.shape})`;
}

interface Damage {
  dice: string;
  type: string | null; // null: the caster chooses, or the dice do
}

/** "8d6 fire + 2d6 cold"; "3d8 varied" when the type is not fixed */
function damageOf(card: Card, year: Year): Damage[] | null {
  const value = field(card, "damage", year);
  if (!value) return null;
  return splitList(value, / \+ /).map((group) => {
    const [, dice = "", type = ""] = /^(\S+) (\w+)$/.exec(group) ?? [];
    if (!/^\d+(d\d+([+-]\d+)?)?$/.test(dice)) fault(card, `damage "${group}" does not read like "8d6 fire"`);
    else oneOf(card, "the damage type", type, [...DAMAGE, "varied"]);
    return { dice, type: type === "varied" ? null : type };
  });
}

/** "20-foot sphere", with the look in brackets where the damage does not tell it: "20-foot sphere (fog)" */
function areaOf(card: Card, year: Year, damageType: string | null): SpellArea | null {
  const value = field(card, "area", year);
  if (!value || value === "none") return null;
  const [, feet, word = "", look] = /^(\d+)-foot (\w+)(?: \((\w+)\))?$/.exec(value) ?? [];
  const shape = AREA_WORDS[word];
  if (!feet || !shape) {
    fault(card, `area "${value}" does not read like "20-foot sphere"`);
    return null;
  }
  const style = look
    ? oneOf(card, "the look", look as FxStyle, FX_STYLE_IDS)
    : (DAMAGE_LOOK.get(damageType ?? "") ?? "fey");
  return { shape, ft: Number(feet), style };
}

/** "DEX, half": the save, and that a success halves the damage */
function castOf(card: Card, year: Year, damage: Damage[] | null): SpellCast | null {
  const attack = field(card, "attack", year);
  if (attack !== null) oneOf(card, "the attack", attack, ["melee", "ranged", "none"]);
  const [save = null, success] = list(card, "save", year);
  if (save) oneOf(card, "the save", save, [...ABILS, "none"]);
  if (success && success !== "half") fault(card, `the save's "${success}" is not "half"`);
  const ability = save === "none" ? null : (save as AbilityCode | null);
  const attacks = attack !== null && attack !== "none";
  if (!attacks && !ability && !damage) return null;
  return { attack: attacks, save: ability, dmg: damage ?? [], halfOnSave: success === "half" };
}

function description(card: Card, level: number, year: Year, damage: Damage[] | null): string {
  const words: Words = (name) => {
    if (name === "per slot")
      return year === 2014 ? `for each slot level above ${ordinal(level)}` : `for each spell slot level above ${level}`;
    if (name === "per 2 slots")
      return year === 2014
        ? `for every two slot levels above ${ordinal(level)}`
        : `for every two spell slot levels above ${level}`;
    if (name === "damage" && damage)
      return damage.map((d) => `${d.dice.replace(/[+-]/, " $& ")} ${d.type ? `${d.type} ` : ""}damage`).join(" and ");
    return null;
  };
  const text = textOf(card, year, words);
  const last = level === 0 ? upgrade(card, year, damage) : higher(card, level, year, words);
  if (!text) {
    textMissing(card);
    return "";
  }
  return last ? `${text}\n\n${last}` : text;
}

/** What a higher slot adds, opened the way each printing does. */
function higher(card: Card, level: number, year: Year, words: Words): string {
  if (!hasField(card, "higher")) return "";
  const raw = field(card, "higher", year, words);
  if (raw === "none") return "";
  if (!raw) {
    textMissing(card, 'no text after "higher:" yet');
    return "";
  }
  if (year === 2024) return `Using a Higher-Level Spell Slot. ${capital(raw)}`;
  if (/^(if|when) you/i.test(raw)) return `At Higher Levels. ${capital(raw)}`;
  const rest = /^(I|[A-Z]{2})/.test(raw) ? raw : raw.charAt(0).toLowerCase() + raw.slice(1);
  return `At Higher Levels. When you cast this spell using a spell slot of ${ordinal(level + 1)} level or higher, ${rest}`;
}

/** A cantrip's growing damage: "upgrade: damage" counts the dice up at levels 5, 11 and 17. */
function upgrade(card: Card, year: Year, damage: Damage[] | null): string {
  const value = field(card, "upgrade", year);
  if (value === null || value === "none") return "";
  if (!value) {
    textMissing(card, 'no text after "upgrade:" yet');
    return "";
  }
  if (value !== "damage") return year === 2014 ? value : `Cantrip Upgrade. ${value}`;
  const die = /^1(d\d+)$/.exec(damage?.[0]?.dice ?? "")?.[1];
  if (!die) fault(card, '"upgrade: damage" needs a damage of one die');
  const steps = TIERS.map((tier, i) => `${year === 2014 ? `${ordinal(tier)} level` : tier} (${i + 2}${die})`);
  const at = `${steps[0]}, ${steps[1]}, and ${steps[2]}`;
  return year === 2014
    ? `This spell's damage increases by 1${die} when you reach ${at}.`
    : `Cantrip Upgrade. The damage increases by 1${die} when you reach levels ${at}.`;
}

/** A figure that the text lost would be a wrong ruling at someone's table. */
function checkFigures(card: Card, row: SpellRow): void {
  const text = row.description ?? "";
  if (!text) return;
  const year = row.edition === "one" ? 2024 : 2014;
  for (const group of row.cast?.dmg ?? []) {
    const dice = group.dice?.replace(/[+-]/g, " ?$& ?").replace("+", "\\+") ?? "";
    if (!new RegExp(`\\b${dice}\\b`).test(text))
      fault(card, `the ${year} text does not name its damage, ${group.dice}`);
    if (group.type && !text.toLowerCase().includes(group.type))
      fault(card, `the ${year} text does not name ${group.type} damage`);
  }
  const save = row.cast?.save as AbilityCode | null | undefined;
  if (save && !new RegExp(`${ABILITY[save]} (saving throw|save)`, "i").test(text))
    fault(card, `the ${year} text does not name its ${ABILITY[save]} saving throw`);
  if (row.cast?.attack && !/spell attack/i.test(text)) fault(card, `the ${year} text does not name its spell attack`);
}

export const spellSort = (a: SpellRow, b: SpellRow): number =>
  (a.level ?? 0) - (b.level ?? 0) || compareNames(a.name, b.name) || (a.edition === "one" ? -1 : 1);
