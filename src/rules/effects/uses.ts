// Limited uses of classes and of species traits.

import { editionOf } from "../../catalogue/data";
import type { AbilityMap, ClassRow } from "../../catalogue/rows";
import type { RestKind } from "../../core/bus/types";
import { ONE_ON_SHORT_2024, own, SHORT_REST, SPECIES_SPELL, TABLE_RES, tableNum } from "../tables";
import type { ResourceEntry } from "../types";

type Rest = ResourceEntry["rest"];

/** A pool that no table column counts. `max` may come out below 1: then there is none. */
interface FixedPool {
  cls: string;
  from: number; // class level
  name: string;
  max: (level: number, cha: number) => number;
  rest: Rest | ((level: number) => Rest);
  ed?: "classic" | "one"; // only in that printing
  pool?: true;
}

const FIXED_POOLS: readonly FixedPool[] = [
  { cls: "Druid", from: 2, name: "Wild Shape", max: () => 2, rest: "short" },
  { cls: "Cleric", from: 2, name: "Channel Divinity", max: (n) => (n >= 18 ? 3 : n >= 6 ? 2 : 1), rest: "short" },
  { cls: "Paladin", from: 3, name: "Channel Divinity", max: () => 1, rest: "short" },
  { cls: "Paladin", from: 1, name: "Divine Sense", max: (_, cha) => 1 + cha, rest: "long", ed: "classic" },
  { cls: "Paladin", from: 1, name: "Lay on Hands", max: (n) => 5 * n, rest: "long", pool: true },
  {
    cls: "Bard",
    from: 1,
    name: "Bardic Inspiration",
    max: (_, cha) => Math.max(1, cha),
    rest: (n) => (n >= 5 ? "short" : "long"),
  },
  { cls: "Fighter", from: 1, name: "Second Wind", max: () => 1, rest: "short" },
  { cls: "Fighter", from: 2, name: "Action Surge", max: (n) => (n >= 17 ? 2 : 1), rest: "short" },
  { cls: "Fighter", from: 9, name: "Indomitable", max: (n) => (n >= 17 ? 3 : n >= 13 ? 2 : 1), rest: "long" },
  { cls: "Wizard", from: 1, name: "Arcane Recovery", max: () => 1, rest: "long" },
  { cls: "Sorcerer", from: 5, name: "Sorcerous Restoration", max: () => 1, rest: "long", ed: "one" },
];

/** The pools of one class at its own level. */
export function resources(
  cls: ClassRow | null | undefined,
  level: number,
  mods: Partial<AbilityMap<number>>,
): ResourceEntry[] {
  if (!cls) return [];
  const ed = editionOf(cls);
  const pools = new Map<string, ResourceEntry>();
  const add = (name: string, max: number | null, rest: Rest, pool?: true) => {
    if (pools.has(name) || !max || max < 1) return;
    const key = name.toLowerCase().replace(/\s+/g, "_");
    const back = ed === "one" && ONE_ON_SHORT_2024.has(name) ? "short1" : rest;
    pools.set(name, { key, name, max, rest: back, ...(pool && { pool }) });
  };

  for (const column of cls.table?.columns ?? []) {
    const name = own(TABLE_RES, String(column?.label).toLowerCase());
    if (name) add(name, tableNum(cls, column.label, level), SHORT_REST.has(name) ? "short" : "long");
  }
  for (const p of FIXED_POOLS) {
    if (p.cls !== cls.name || level < p.from || (p.ed && p.ed !== ed)) continue;
    if (p.name === "Wild Shape" && level >= 20 && ed === "classic") continue; // without limit
    add(p.name, p.max(level, mods.cha ?? 0), typeof p.rest === "function" ? p.rest(level) : p.rest, p.pool);
  }
  return [...pools.values()];
}

// ---------------------------------------------------------------- species traits

/** How often a species trait may be used. */
export interface TraitLimit {
  max: number;
  rest: RestKind; // the rest that brings the uses back
  minLevel: number; // character level from which the trait holds
  open: boolean; // that level is reached
}

const REST = "(short or long|long or short|short|long) rest";
const OPENING_LEVEL =
  /^\s*(?:when you reach|starting at|once you reach|beginning at) (?:character level (\d{1,2})|(\d{1,2})(?:st|nd|rd|th) level)/i;
const BY_PROFICIENCY = new RegExp(
  `a number of times equal to your proficiency bonus\\b[^.]*?regain all (?:expended uses|of them|uses) when you finish an? ${REST}`,
  "i",
);
const ONCE = new RegExp(
  `\\b(?:can['’]t|cannot|can not) (?:use|do so|do this)\\b[^.]*?again until you (?:finish|complete) an? ${REST}`,
  "i",
);

/** The limit that a trait states for itself; null when it states none, or one that belongs to a spell it casts. */
export function speciesResource(trait: { text?: string | null }, prof: number, level: number): TraitLimit | null {
  const text = (trait.text ?? "").replace(/\s+/g, " ");
  const byProficiency = BY_PROFICIENCY.exec(text);
  const found = byProficiency ?? ONCE.exec(text);
  if (!found) return null;
  const sentence = text.slice(text.lastIndexOf(".", found.index) + 1, found.index + found[0].length);
  const about = byProficiency ? text.slice(Math.max(0, found.index - 200), found.index) : sentence;
  if (SPECIES_SPELL.test(about)) return null;

  const opening = OPENING_LEVEL.exec(text);
  const minLevel = Number(opening?.[1] ?? opening?.[2] ?? 1);
  return {
    max: byProficiency ? Math.max(1, prof) : 1,
    rest: /short/i.test(found[1]!) ? "short" : "long",
    minLevel,
    open: level >= minLevel,
  };
}
