// A damage cantrip at its caster's level, as its own text tells.

import type { MonsterRow, SpellRow } from "../catalogue/rows";
import type { DamageDice } from "../core/dice/upcast";
import { damageGroups, listOf } from "./options";
import { oneLine } from "./text";

/** The dice of a cantrip at one level. */
export interface CantripDice {
  dmg: DamageDice[]; // its damage
  beams: number; // separate attacks, each with that damage; 0 when it has no beams
  also: string[]; // other dice that the text offers at this level
  level: number; // the caster's level, 0 when it does not matter
}

/** The caster levels at which a cantrip grows. */
export type Tier = 5 | 11 | 17;

/** "5th level (2d8)", "levels 5 (2d6), 11 (3d6), and 17 (4d6)": the level, and the dice in parentheses. */
const TIER =
  /(?:\b(5|11|17)(?:st|nd|rd|th)?[- ]level|\blevels? (5|11|17)|, (11|17)|\band (17))(?:st|nd|rd|th)? ?\(([^()]*d\d[^()]*)\)/gi;

/** The dice that a cantrip's text prints for caster levels 5, 11 and 17, such as "2d8"; null when it prints none. */
export function cantripTiers(text: string | null | undefined): Partial<Record<Tier, string[]>> | null {
  const tiers: Partial<Record<Tier, string[]>> = {};
  for (const found of oneLine(text).matchAll(TIER)) {
    const tier = Number(found.slice(1, 5).find(Boolean)) as Tier;
    const pieces = found[5]!.split(/ or | and |,/i).map((piece) => /^(\d*)d(\d+)$/i.exec(piece.replace(/\s+/g, "")));
    const dice = pieces.flatMap((term) => (term ? [`${term[1] || 1}d${term[2]}`] : []));
    if (dice.length) tiers[tier] ??= dice;
  }
  return Object.keys(tiers).length ? tiers : null;
}

const BEAMS = /\bbeams? at (?:5th level|level 5)\b|\btwo beams\b/i;

/** How many beams a cantrip's text gives at a caster's level; 0 when it has no beams. */
export function beamsAt(text: string | null | undefined, level: number): number {
  if (!BEAMS.test(text ?? "")) return 0;
  return 1 + [5, 11, 17].filter((from) => level >= from).length;
}

/** The caster level that a 2014 stat block names; 0 for none and for the 2024 ones, which print their damage as it is. */
export function casterLevel(monster: MonsterRow | null | undefined): number {
  if (!monster || monster.edition === "one") return 0;
  const texts = [monster.traits, ...listOf(monster.traits_list).map((trait) => trait?.text)];
  const level = /\b(\d{1,2})(?:st|nd|rd|th)[- ]level spellcaster\b/i.exec(texts.filter(Boolean).join("\n"))?.[1];
  return level ? Math.min(20, Math.max(1, Number(level))) : 0;
}

/** A spell's damage at the given level, or else at the monster's. Anything but a damage cantrip keeps what is printed. */
export function statblockCantrip(
  monster: MonsterRow | null | undefined,
  spell: SpellRow | null | undefined,
  level?: number | null,
): CantripDice {
  const printed: CantripDice = { dmg: damageGroups(spell?.cast?.dmg), beams: 0, also: [], level: 0 };
  if (!spell || spell.level || !printed.dmg.length) return printed;
  const at = level && level > 0 ? Math.min(20, Math.trunc(level)) : casterLevel(monster);
  const tier = ([17, 11, 5] as const).find((from) => at >= from);
  if (!tier) return { ...printed, level: at };
  const beams = beamsAt(spell.description, at);
  if (beams) return { ...printed, beams, level: at };
  const tiers = cantripTiers(spell.description);
  if (!tiers) return { ...printed, level: at };

  const left = [...(tiers[tier] ?? [])];
  const dmg = printed.dmg.map((group) => {
    const [, n, sides, rest] = /^(\d*)d(\d+)(.*)$/i.exec(group.dice) ?? [];
    if (!sides) return group;
    // A text that prints only later steps doubles its dice at this one.
    if (!tiers[tier]) return { ...group, dice: `${2 * (Number(n) || 1)}d${sides}${rest}` };
    const fitting = left.filter((dice) => dice.endsWith(`d${sides}`)).sort((a, b) => parseInt(b, 10) - parseInt(a, 10));
    if (!fitting[0]) return group;
    left.splice(left.indexOf(fitting[0]), 1);
    return { ...group, dice: `${fitting[0]}${rest}` };
  });
  return { dmg, beams: 0, also: left, level: at };
}
