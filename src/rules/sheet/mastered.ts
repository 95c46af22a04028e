// Spells that a class feature lets its player single out: a Warlock's arcanum, and what a Wizard masters.

import { editionOf } from "../../catalogue/data";
import type { Edition, GrantEntry } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { own } from "../tables";
import type { ClassFreeCast, Sheet, SpellGrant } from "../types";
import { learned, resolveSpellGrant } from "./grantcard";

/** A Warlock's spells above its slots: their picks are stored under this name, and cast from a card of their own. */
export const ARCANUM = "Mystic Arcanum";
const MASTERY = "Spell Mastery";
const SIGNATURE = "Signature Spell"; // or "Spells", by the printing

/** The Warlock levels that bring a spell above its slots, and the level of that spell. */
const ARCANA = new Map([
  [11, 6],
  [13, 7],
  [15, 8],
  [17, 9],
]);

const ofBook = (level: number, ed: Edition, count = 1): GrantEntry =>
  learned({ choose: `level=${level}|class=Wizard${ed === "one" && level < 3 ? "|time=action" : ""}`, count });

interface Mastered {
  cls: string;
  feature: string; // how its name begins
  note: (ed: Edition) => string;
  spells: (level: number, ed: Edition) => GrantEntry[];
  isOfBook?: true; // only what stands in the class's spellbook
}

const FEATURES: readonly Mastered[] = [
  {
    cls: "Warlock",
    feature: ARCANUM,
    note: () => "Each can be cast once without a slot, and again after a long rest. They are not counted below.",
    spells: (level) =>
      [...ARCANA]
        .filter(([from]) => from <= level)
        .map(([, of]) => learned({ choose: `level=${of}|class=Warlock`, how: "innate", use: "daily", per: 1 })),
  },
  {
    cls: "Wizard",
    feature: MASTERY,
    note: (ed) =>
      ed === "one"
        ? "Spells of your spellbook with a casting time of an action. They are always prepared, and need no slot when cast at their own level. You may replace one after a long rest."
        : "Spells of your spellbook. While you have them prepared, they need no slot when cast at their own level. You may exchange them by studying for 8 hours.",
    spells: (_, ed) => [ofBook(1, ed), ofBook(2, ed)],
    isOfBook: true,
  },
  {
    cls: "Wizard",
    feature: SIGNATURE,
    note: () =>
      "Spells of your spellbook. They are always prepared, and each can be cast once without a slot, and again after a short or long rest.",
    spells: (_, ed) => [ofBook(3, ed, 2)],
    isOfBook: true,
  },
];

/** The cards of all such features that the character has reached. */
export function masteredGrantsOf(
  ch: CharacterRecord,
  s: Pick<Sheet, "classEntries" | "castingClasses" | "level">,
): SpellGrant[] {
  return FEATURES.flatMap(({ cls, feature, note, spells, isOfBook }) => {
    const entry = s.classEntries.find(({ name }) => name.toLowerCase() === cls.toLowerCase());
    const held = entry?.def?.features?.find(
      ({ name, level }) => name.startsWith(feature) && (level ?? 1) <= entry.level,
    );
    if (!entry || !held) return [];
    const ed = editionOf(entry.def);
    const book = isOfBook && s.castingClasses.find(({ name }) => name === entry.name)?.spells.book;
    const asked = spells(entry.level, ed).map((spell) => (book ? { ...spell, from: [...book] } : spell));
    const title = feature === ARCANUM ? ARCANUM : held.name;
    const key = feature === ARCANUM ? "arcanum" : `class:${title}`;
    const ability = cls === "Warlock" ? "cha" : "int";
    const card = resolveSpellGrant(key, title, [{ ability, spells: asked }], own(ch.featSpells, title), s.level);
    return asked.length ? [{ ...card, note: note(ed) }] : [];
  });
}

/** A spell that a Wizard has mastered. */
export interface MasteredSpell extends Omit<ClassFreeCast, "key"> {
  level: number; // class level at which the feature arrives
  isKept: boolean; // prepared whatever the player prepares
}

/** What a Wizard has mastered, with the casts that need no slot. */
export function masteredSpells(s: Pick<Sheet, "char" | "classEntries" | "masteredGrants">): MasteredSpell[] {
  const cls = s.classEntries.find(({ name }) => name.toLowerCase() === "wizard");
  const prepared = new Set(s.char.spells?.prepared ?? []);
  return s.masteredGrants.flatMap(({ title, picks }) => {
    const level = cls?.def?.features?.find(({ name }) => name === title)?.level ?? 1;
    const names = title === ARCANUM || !cls ? [] : picks.flatMap(({ chosen }) => chosen);
    const isMastery = title === MASTERY;
    const isKept = !isMastery || editionOf(cls?.def) === "one";
    return names
      .filter((name) => isKept || prepared.has(name))
      .map((spell) => ({
        spell,
        feature: title,
        cls: cls?.name ?? "",
        max: isMastery ? 0 : 1,
        back: "short",
        level,
        isKept,
      }));
  });
}
