// The spells of a level: how many are to be picked, and from what. Pure.

import { bareSpellName } from "../../../../catalogue/data";
import { classKeyOf } from "../../../../character/spellstore";
import type { SpellListName } from "../../../../character/types";
import { optionEffect } from "../../../../rules/classoptions";
import { grantedOverlap } from "../../../../rules/effects";
import { sharedSlots } from "../../../../rules/spellcasting";
import type { Sheet } from "../../../../rules/types";
import { listsFor, type SpellPoolOptions } from "../../guide/spellchooser/pool";
import { asiMods, owedOptions } from "../levelchoices/owed";
import { type ClassCasting, castingAt } from "../levelread";
import type { AdvancingClass, LevelTaken } from "../levelup/plan";

/** What the level does to the class's spellcasting, and how many spells are to be picked. */
export interface LevelSpells {
  before: ClassCasting | null; // null for a class being entered
  after: ClassCasting;
  cantrips: number;
  spells: number; // to learn or prepare
  book: number; // to copy into the spellbook
}

/**
 * Counts what the level owes; null for a class that does not cast. Picks that cannot be made any more go, and so do those that
 * are too many, the last ones first.
 */
export function countSpells(w: LevelTaken, c: AdvancingClass): LevelSpells | null {
  const { s, plan } = w;
  const at = (level: number, mods: LevelTaken["s"]["mods"]) =>
    castingAt(c.def, c.sub, level, mods, s.bg, s.char.spellOptions);
  const after = at(c.next, asiMods(w, c));
  if (!after) {
    Object.assign(plan, { newCantrips: [], newSpells: [], newBook: [], forget: null, swapIn: null, overlapNow: [] });
    return null;
  }
  const before = c.isNew ? null : at(c.held, s.mods);

  plan.overlapNow = grantedOverlap(after.granted, ownSpells(w, c, after.listKey));
  const ofOptions = owedOptions(s.char, c).map(({ id, cls, feature }) => {
    const option = plan.options[id];
    return (option && optionEffect(cls, feature, option)?.cantrips) || 0;
  });
  const more = (now: number, then: number | undefined) => Math.max(0, now - (then ?? 0));
  const due: LevelSpells = {
    before,
    after,
    cantrips: more(after.cantripsMax, before?.cantripsMax) + ofOptions.reduce((sum, n) => sum + n, 0),
    spells: more(after.max, before?.max) + (plan.swapOverlap ? plan.overlapNow.length : 0),
    book: after.book ? more(after.bookMax, before?.bookMax) : 0,
  };
  plan.newCantrips.splice(due.cantrips);
  plan.newBook.splice(due.book);
  // One that the new subclass gives, or that is not copied into the book after all, is chosen anew.
  const { fromNames, exclude } = levelPool(w, c, due, "spell");
  const has = (names: readonly string[] | null | undefined, spell: string) =>
    names?.some((name) => bareSpellName(name) === bareSpellName(spell));
  const open = plan.newSpells.filter((spell) => !has(exclude, spell) && (!fromNames || has(fromNames, spell)));
  plan.newSpells.splice(0, plan.newSpells.length, ...open.slice(0, due.spells));
  return due;
}

/** The slots that the class shares with the character's other casters at its new level; null where it has its own. */
export function slotsOfMix(
  s: Sheet,
  c: AdvancingClass,
  { pact, adds, slots: ownSlots }: Pick<ClassCasting, "pact" | "adds" | "slots">,
): number[] | null {
  const key = classKeyOf(c.def?.name ?? c.name);
  const others = s.castingClasses.filter((one) => !one.pact && one.key !== key);
  return pact || !others.length ? null : sharedSlots([...others, { adds, ownSlots }]);
}

/** The names on a list that belong to the class that advances. In a mix the others keep theirs. */
export function ownSpells({ s }: Pick<LevelTaken, "s">, c: AdvancingClass, list: SpellListName): readonly string[] {
  if (s.classEntries.length < 2) return c.isNew ? [] : (s.char.spells?.[list] ?? []);
  const key = classKeyOf(c.def?.name ?? c.name);
  return s.castingClasses.find((one) => one.key === key)?.spells[list] ?? [];
}

// ---------------------------------------------------------------- what may be picked

/** What each picker of the level offers. */
export type LevelPick = "cantrip" | "book" | "spell" | "swap";

/** The spells that may be picked for a level. */
export function levelPool(w: LevelTaken, c: AdvancingClass, { after }: LevelSpells, pick: LevelPick): SpellPoolOptions {
  const { s, plan } = w;
  const { listName: clsName, maxLevel, listKey } = after;
  const { spells } = s.char;
  const extraNames = after.expanded.map(({ name }) => name);
  const levelled: SpellPoolOptions = { clsName, level: "leveled", maxLevel };
  if (pick === "cantrip") return { clsName, level: 0, extraNames, exclude: spells.cantrips };
  if (pick === "book") return { ...levelled, exclude: spells.book };
  if (pick === "swap") return { ...levelled, extraNames, exclude: [...spells.known, ...plan.newSpells] };
  if (after.prepares && after.book)
    return { ...levelled, fromNames: [...ownSpells(w, c, "book"), ...plan.newBook], exclude: spells.prepared };
  const free = after.granted.map(({ name }) => name);
  const swapped = plan.swapIn ? [plan.swapIn] : [];
  const lists = c.def ? listsFor(c.def, after.secrets, clsName, c.next) : clsName;
  return { ...levelled, clsName: lists, extraNames, exclude: [...spells[listKey], ...free, ...swapped] };
}
