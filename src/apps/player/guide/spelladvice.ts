// Spells to begin with, for a player who does not know any yet. Pure.
import { bareSpellName } from "../../../catalogue/data";
import type { SpellRow } from "../../../catalogue/rows";
import type { CharacterRecord } from "../../../character/types";
import { spellMatchesGrant } from "../../../rules/sheet/grantfilter";
import type { CastingClass, Sheet } from "../../../rules/types";
import { spellPool } from "./spellchooser";
import { heldSpellLabels } from "./spellchooser/held";
import { namesOf, type SpellList } from "./spelllists";

/** What serves a class well in its first fights and talks, the best first: its cantrips, then spells of level 1. */
const ADVICE: ReadonlyMap<string, readonly [cantrips: string, spells: string]> = new Map([
  [
    "Bard",
    [
      "Vicious Mockery, Minor Illusion, Light, Mage Hand",
      "Healing Word, Faerie Fire, Charm Person, Sleep, Thunderwave",
    ],
  ],
  [
    "Cleric",
    [
      "Sacred Flame, Guidance, Light, Thaumaturgy, Spare the Dying",
      "Bless, Healing Word, Guiding Bolt, Shield of Faith, Cure Wounds, Command, Sanctuary",
    ],
  ],
  [
    "Druid",
    [
      "Produce Flame, Guidance, Druidcraft, Shillelagh",
      "Entangle, Healing Word, Faerie Fire, Goodberry, Thunderwave, Cure Wounds",
    ],
  ],
  ["Paladin", ["", "Bless, Cure Wounds, Shield of Faith, Command, Heroism, Divine Favor"]],
  ["Ranger", ["", "Hunter's Mark, Cure Wounds, Goodberry, Fog Cloud, Longstrider, Speak with Animals"]],
  [
    "Sorcerer",
    [
      "Fire Bolt, Mage Hand, Light, Minor Illusion, Ray of Frost",
      "Magic Missile, Shield, Sleep, Burning Hands, Mage Armor, Charm Person",
    ],
  ],
  [
    "Warlock",
    [
      "Eldritch Blast, Minor Illusion, Mage Hand, Prestidigitation",
      "Hex, Hellish Rebuke, Charm Person, Protection from Evil and Good, Expeditious Retreat",
    ],
  ],
  [
    "Wizard",
    [
      "Fire Bolt, Mage Hand, Light, Minor Illusion, Ray of Frost",
      "Magic Missile, Shield, Sleep, Mage Armor, Detect Magic, Find Familiar, Thunderwave, Feather Fall",
    ],
  ],
]);

/** For the Warlock's book, from any class's list: what the Warlock's own list lacks comes first. */
const BOOK_ADVICE =
  "Guidance, Sacred Flame, Light, Spare the Dying, Druidcraft, Find Familiar, Detect Magic, Comprehend Languages, Identify, Alarm";

/** Whether there is anything to suggest for a class. */
export const isAdvised = (cls: string): boolean => ADVICE.has(cls);

/**
 * Fills what is missing from the lists of an only casting class, as far as the advice reaches; false when that is nothing.
 * What the player chose stays.
 */
export function adviseSpells(
  c: CharacterRecord,
  s: Sheet,
  { name }: Pick<CastingClass, "name">,
  lists: readonly SpellList[],
  all: readonly SpellRow[],
): boolean {
  const [cantrips = "", spells = ""] = ADVICE.get(name) ?? [];
  const held = heldSpellLabels(s, false);
  let isFilled = false;
  for (const { list, need, pool } of lists) {
    const names = namesOf(c, list, null);
    const offered = new Set(spellPool(all, { ed: c.edition, edMode: c.edition, ...pool() }).map((spell) => spell.name));
    const open = (list === "cantrips" ? cantrips : spells)
      .split(", ")
      .filter((spell) => offered.has(spell) && !names.includes(spell) && !held.has(bareSpellName(spell)));
    const picks = open.slice(0, Math.max(0, need - names.length));
    names.push(...picks);
    isFilled ||= picks.length > 0;
  }
  return adviseBook(c, s, all) || isFilled;
}

/** Fills what is missing from the Warlock's book in the same way. */
function adviseBook(c: CharacterRecord, s: Sheet, all: readonly SpellRow[]): boolean {
  const open = (s.tomeGrant?.picks ?? []).filter(({ count, chosen }) => chosen.length < Number(count));
  const own = new Set(
    Object.values(c.spells)
      .flat()
      .map((name) => bareSpellName(`${name}`)),
  );
  const held = heldSpellLabels(s, false);
  let isFilled = false;
  for (const { idx, count, chosen, choose } of open) {
    const fits = (name: string) => all.some((spell) => spell.name === name && spellMatchesGrant(spell, choose));
    const isFree = (name: string) => !held.has(bareSpellName(name)) && !own.has(bareSpellName(name));
    const more = BOOK_ADVICE.split(", ").filter((name) => fits(name) && isFree(name));
    const picks = more.slice(0, Number(count) - chosen.length);
    if (!picks.length) continue;
    c.tomeSpells = { ...c.tomeSpells, picks: { ...c.tomeSpells?.picks, [idx]: [...chosen, ...picks] } };
    isFilled = true;
  }
  return isFilled;
}
