// What a spell can be cast with: slots of the character's pools, and casts that need none. Draws nothing; the Fight tab
// offers the same. Spent uses are always those of the open character.

import { SPELL_ORD } from "../../../catalogue/data";
import type { SpellRow } from "../../../catalogue/rows";
import { freeUse, grantKey } from "../../../combat/freecasts";
import type { SlotPool, SlotStore } from "../../../combat/options";
import { temporaryHp } from "../../../combat/spelloptions/amounts";
import type { PcUse } from "../../../core/board/types";
import type { RestKind } from "../../../core/bus/types";
import { atSlot, upcastSummary } from "../../../core/dice/upcast";
import { clamp } from "../../../core/geo";
import { counted } from "../../../core/words";
import type { GrantCasting, Sheet, SheetCasting } from "../../../rules/types";
import { char } from "../app/app";

/** The numbers that a spell is cast with: a class's, or those of the feat, species or book that gives the spell. */
export interface SpellNumbers extends Pick<SheetCasting, "abil" | "abilMod" | "dc" | "atk" | "ritualCaster"> {
  feat?: string; // not a class's: the feat's name or the grant's key, which counts its free casts
  featLabel?: string; // the grant's title
  grant?: GrantCasting["spells"][number]; // how this spell may be cast by the grant: what its badge says
  ritualOnly?: true; // it is in the spellbook and not prepared
}

/** The sheet as a spell's card reads it. A plain sheet is one, with its first casting class's numbers. */
export interface SpellSheet extends Omit<Sheet, "casting"> {
  casting: SpellNumbers | null; // null: no class casts
}

// ---------------------------------------------------------------- slots

/** What the pools are read from. */
export type PoolSheet = Pick<Sheet, "spellSlots" | "pactMagic" | "castingClasses" | "casterLevel">;

/** Slots of the class tables, or pact magic's. */
export type PoolKind = "table" | "pact";

/** One pool of slots as it is shown. */
export interface ShownPool extends Pick<SlotPool, "slots" | "store"> {
  label: "Spell slots" | "Pact slots"; // its heading
  kind: PoolKind; // where its slots come from
  note: string; // line under the slots; "" for none
}

/** One level that a spell can be cast at now. */
export interface CastLevelChoice {
  level: number; // the slot's, 1 to 9
  left: number; // slots of that level still unspent in the pool
  store: SlotStore; // the character's field that counts the spent ones
  kind: PoolKind; // the pool's
  label: string; // the button's words, with what the level adds
}

/** What the DM has spent of a level's slots. */
const talliedOf = (tally: PcUse[string] | null | undefined, kind: PoolKind, level: number) =>
  tally?.[`${kind === "pact" ? "pact" : "slot"}:${level}`] ?? 0;

const any = (slots: readonly number[]) => slots.some((count) => count > 0);

/** The pools that have slots, the class tables' first. */
export function slotPools({ spellSlots, pactMagic, castingClasses, casterLevel }: PoolSheet): ShownPool[] {
  const pools: ShownPool[] = [];
  if (any(spellSlots)) {
    const isShared = castingClasses.filter(({ pact }) => !pact).length > 1;
    const note = `One pool for every class in the mix, from the multiclass spellcaster table at caster level ${casterLevel}.`;
    pools.push({ label: "Spell slots", kind: "table", slots: spellSlots, store: "slots", note: isShared ? note : "" });
  }
  if (pactMagic && any(pactMagic.slots)) {
    const { name, level, slots, slotLevel, store } = pactMagic;
    const count = pactMagic.count ?? 0;
    const many = `${counted(count, "slot")} of ${SPELL_ORD[slotLevel ?? 1]} level`;
    const note = `${name} ${level} · ${many}, all back on a short rest.`;
    pools.push({ label: "Pact slots", kind: "pact", slots, store: store ?? "slots", note });
  }
  return pools;
}

/** The slots of a level that the open character has spent of a pool. */
export function spentOf({ slots, store }: Pick<ShownPool, "slots" | "store">, level: number): number {
  const stored = char?.[store];
  const spent = Array.isArray(stored) ? Number(stored[level - 1]) : 0;
  return clamp(spent || 0, 0, slots[level - 1] ?? 0);
}

/** What a slot changes of a spell besides dice and targets, with its figures; "" for nothing. */
function changeWords(spell: SpellRow, level: number): string {
  const raised = atSlot(spell, level);
  const temporary = level > (spell.level ?? level) && temporaryHp(spell, level);
  return [
    raised.area?.ft !== spell.area?.ft && `${raised.area?.ft}-foot radius`,
    spell.concentration && !raised.concentration && "no concentration",
    temporary && `${temporary} temporary hit points`,
  ]
    .filter(Boolean)
    .join(", ");
}

/**
 * The levels with a slot left for a spell of level 1 or higher, pool by pool; empty when none is left. `tally` is what the
 * DM has spent of the character in the running fight, which its sheet does not count.
 */
export function castLevelChoices(spell: SpellRow, sheet: PoolSheet, tally?: PcUse[string] | null): CastLevelChoice[] {
  const pools = slotPools(sheet);
  const which = (kind: PoolKind) =>
    pools.length < 2 ? "" : kind === "pact" ? " with a pact slot" : " with a spell slot";
  return pools.flatMap((pool) => {
    const { slots, store, kind } = pool;
    return slots.flatMap((max, i) => {
      const level = i + 1;
      const left = max - spentOf(pool, level) - talliedOf(tally, kind, level);
      if (level < (spell.level || 1) || left <= 0) return [];
      const adds = changeWords(spell, level) || upcastSummary(spell, level);
      const label = `Cast at level ${level}${which(kind)} (${left} left)${adds && ` - ${adds}`}`;
      return [{ level, left, store, kind, label }];
    });
  });
}

// ---------------------------------------------------------------- without a slot

/** A way to cast a spell without a slot. */
export interface FreeCast {
  from: string; // the feature, feat, species or book that gives it, as shown
  key: string; // its count in the character's `res`; "" when it may be used without end
  max: number; // uses, or 0 without end
  left: number; // of them
  back: RestKind | null; // the rest that brings them back
  ritual: boolean; // only as a ritual
  level: number; // spell level it is cast at
}

const leftOf = (key: string, max: number) => max - clamp(Number(char?.res?.[key]) || 0, 0, max);

/** What class features and the spell's grant allow, used-up ways too. `name` is the spell as the character lists it. */
export function freeCasts(spell: SpellRow, name: string, sheet: SpellSheet): FreeCast[] {
  const level = spell.level || 0;
  if (!level) return [];
  const called = name.toLowerCase();
  const ways: FreeCast[] = sheet.classFreeCasts
    .filter((one) => one.spell.toLowerCase() === called)
    .map(({ feature: from, key, max, back }) => {
      return { from, key: max ? key : "", max, left: leftOf(key, max), back, ritual: false, level };
    });
  const { feat, featLabel, grant } = sheet.casting ?? {};
  const use = feat ? freeUse(grant ?? { use: "daily" }, sheet.prof) : null;
  if (feat && use) {
    const key = use.max ? grantKey(feat, name) : "";
    const left = use.max ? leftOf(key, use.max) : 0;
    ways.push({ ...use, from: featLabel ?? feat, key, left, level: Math.max(level, grant?.castAt ?? 0) });
  }
  return ways;
}
