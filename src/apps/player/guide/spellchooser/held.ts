// Spells that a character already has, which no list needs a second time. Pure.
import { bareSpellName } from "../../../../catalogue/data";
import { SPELL_LISTS } from "../../../../character/spellstore";
import type { Sheet } from "../../../../rules/types";

/**
 * Where the character already has a spell, by its bare name. `classLists`: count the class's own lists too. `but` leaves out
 * one grant, by its key or name, whose own picks are being changed.
 */
export function heldSpellLabels(s: Sheet, classLists: boolean, but?: string): Map<string, string> {
  const labels = new Map<string, string>();
  const add = (names: readonly string[], label: string) => {
    for (const name of names) if (!labels.has(bareSpellName(name))) labels.set(bareSpellName(name), label);
  };
  if (classLists) for (const list of SPELL_LISTS) add(s.char.spells?.[list] ?? [], s.cls?.name ?? "your class");
  const feat = s.featCasting;
  if (feat && but !== `feat:${feat.feat}`) add([...feat.cantrips, ...feat.spells], feat.feat);
  const bonus = s.raceGrant?.bonusCantrips ?? []; // they come last, under the name of their trait's species
  for (const { key, title, cantrips, spells } of s.grantCasting) {
    const given = key === "race" ? cantrips.filter((name) => !bonus.includes(name)) : cantrips;
    if (key !== but) add([...given, ...spells.map(({ name }) => name)], title);
  }
  for (const { name, from } of s.bonusSpells ?? []) if (from !== but) add([name], from || "your species");
  return labels;
}
