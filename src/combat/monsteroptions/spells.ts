// The spells of a stat block: what each takes of a turn, how often it can be cast, and the creature's numbers in it.

import type { AbilityKey, MonsterRow, SpellRow } from "../../catalogue/rows";
import { asText, isRecord } from "../../core/read";
import { usesPerDay } from "../creature";
import {
  listOf,
  modOf,
  type Option,
  type OptionCost,
  type OptionSlot,
  plainName,
  slotFromCastingTime,
} from "../options";
import { damageModFrom, healFrom, type SpellContext, spellOption } from "../spelloptions";
import type { Cast } from "./borrowed";

/** The part of a turn that a spell's frequency names. */
const OFTEN: readonly (readonly [RegExp, OptionSlot])[] = [
  [/^legendary/i, "legendary"],
  [/bonus action/i, "bonus"],
  [/reaction/i, "reaction"],
];

/** Where a stat block lists a spell. */
interface Place {
  shows: "trait" | OptionSlot; // its block
  label: string; // of its line; "" for a block without lines
}

/** A creature's own spells, and a way to cast another one that an action names. */
export function castingOf(
  monster: MonsterRow,
  ctx: SpellContext | null | undefined,
): { own: Option[]; cast: Cast; of: (opt: Option) => SpellRow | null } {
  const known = listOf(monster.spells_known).map(asText).filter(Boolean);
  const blocks = listOf(monster.spell_blocks).filter(isRecord);
  const mod = castingMod(monster, blocks.map((block) => asText(block.header)).join(" "));
  const find = (name: string) => ctx?.spellLookup?.(name) ?? null;
  const cast = (name: string, spell: SpellRow | null, slot: OptionSlot, cost: OptionCost | null): Option => {
    const { spell_dc: dc } = monster;
    // A stat block whose own spells make no attack prints the DC only.
    const hit = monster.spell_atk ?? (typeof dc === "number" ? dc - 8 : null);
    const opt = spellOption(name, spell, slot, hit, dc, cost && { cost }, monster);
    if (!healFrom(opt, spell, mod)) damageModFrom(opt, spell, mod);
    return opt;
  };

  const placeOf = known.length ? placesOf(blocks) : () => null;
  const own = known.flatMap((name): Option[] => {
    const often = Object.hasOwn(monster.spell_freq ?? {}, name) ? asText(monster.spell_freq?.[name]) : "";
    const spell = find(name);
    const time = spell ? slotFromCastingTime(spell.casting_time) : null;
    if (spell && !time) return []; // casting takes longer than a turn
    const stated = OFTEN.find(([words]) => words.test(often))?.[1];
    const place = stated ? null : placeOf(name);
    const slot = stated ?? (place?.shows === "trait" ? (time ?? "action") : (place?.shows ?? "action"));
    const la = stated === "legendary" ? { la: Number(/\bcosts? (\d+)/i.exec(often)?.[1] ?? 1) } : null;
    return [cast(name, spell, slot, limitOf(name, often, place?.shows === "trait" ? place.label : "") ?? la)];
  });
  return {
    own,
    of: ({ id, attackOf }) =>
      id.startsWith("s:") || attackOf ? find(attackOf ?? id.slice(2).replace(/-/g, " ")) : null,
    cast: (name) => {
      const spell = find(name);
      return spell && cast(spell.name, spell, "action", null);
    },
  };
}

/** The modifier of the ability that a stat block casts with; 0 when it names none. */
function castingMod(monster: MonsterRow, headers: string): number {
  const ability = /\b(?:ability is|using) (int|wis|cha)/i.exec(headers)?.[1]?.toLowerCase();
  return ability ? modOf(monster[ability as AbilityKey]) : 0;
}

/** Finds the first block that lists a spell; one without lines names its spells in its header. */
function placesOf(blocks: readonly NonNullable<MonsterRow["spell_blocks"]>[number][]): (name: string) => Place | null {
  const read = blocks.map((block) => {
    const shows = block.shows || ("action" as const);
    const lines = listOf(block.lines);
    const labels = new Map<string, string>();
    for (const line of lines) {
      if (typeof line === "string") continue;
      // A "*" behind a name leads to a note below.
      for (const listed of listOf(line?.spells)) {
        const key = plainName(listed).replace(/\*+$/, "").toLowerCase();
        if (!labels.has(key)) labels.set(key, asText(line.label));
      }
    }
    return { shows, labels, header: lines.length ? "" : asText(block.header).toLowerCase() };
  });
  return (name) => {
    const key = name.trim().toLowerCase();
    const block = read.find(({ labels, header }) => labels.has(key) || header.includes(key));
    return block ? { shows: block.shows, label: block.labels.get(key) ?? "" } : null;
  };
}

/** Uses a day of a spell. The slots of one level are shared by every spell of its line. */
function limitOf(name: string, often: string, label: string): OptionCost | null {
  const uses = usesPerDay(often);
  if (uses) return { day: name, max: uses };
  const [, level, slots] = /\blevel (\d)\b[^(]*\((\d+) slots?\)/i.exec(label) ?? [];
  return slots ? { day: `Level ${level} slots`, max: Number(slots) } : null;
}
