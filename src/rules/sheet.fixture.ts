// For tests: a small catalogue with the figures of some classes, and characters made from it.

import type { ClassRow, ClassSpellcasting, FeatRow, RaceRow } from "../catalogue/rows";
import { setClassEntries } from "../character/charmodel";
import { blankCharacter } from "../character/record";
import type { CharacterRecord } from "../character/types";
import { buildSheet } from "./sheet";
import { MULTICLASS_SLOTS } from "./spellcasting";
import type { RulesRefs, Sheet } from "./types";

const full = MULTICLASS_SLOTS.map((slots) => [...slots]);
const half = full.map((_, i) => (i ? full[Math.ceil((i + 1) / 2) - 1]!.slice(0, 5) : [0, 0, 0, 0, 0]));
const steady = (n: number) => Array<number>(20).fill(n);

const casts = (ability: "int" | "wis" | "cha", more: ClassSpellcasting): ClassSpellcasting => ({
  ability,
  progression: "full",
  model: "prepared",
  cantrips_known: steady(3),
  ...more,
});
const cls = (name: string, die: number, saves: string, more: Partial<ClassRow> = {}): ClassRow => ({
  name,
  source: "SRD51",
  hit_die: `d${die}`,
  saves: saves.split(" ") as ClassRow["saves"],
  ...more,
});

export const refs: RulesRefs = {
  classes: [
    cls("Barbarian", 12, "STR CON"),
    cls("Bard", 8, "DEX CHA"),
    cls("Cleric", 8, "WIS CHA", {
      spellcasting: casts("wis", { prepared_formula: "level + wis mod" }),
      table: { spell_slots: full },
      proficiencies: { armor: ["light", "medium", "shield"], skills: ["choose 2 from history, insight, religion"] },
      subclasses: [{ name: "Life Domain", features: [{ name: "Disciple of Life", level: 1, text: "You heal." }] }],
    }),
    cls("Fighter", 10, "STR CON", {
      features: [
        { name: "Second Wind", level: 1, text: "You recover." },
        { name: "Extra Attack", level: 5, text: "You attack twice." },
      ],
      subclasses: [
        {
          name: "Champion",
          features: [
            { name: "Improved Critical", level: 3 },
            { name: "Remarkable Athlete", level: 7 },
          ],
        },
        { name: "Eldritch Knight", features: [{ name: "Spellcasting", level: 3 }] },
      ],
    }),
    cls("Monk", 8, "STR DEX", {
      table: { columns: [{ label: "Unarmored Movement", values: steady(10).map((n) => `+${n} ft.`) }] },
    }),
    cls("Paladin", 10, "WIS CHA", {
      spellcasting: { ability: "cha", progression: "half", model: "prepared", prepared_formula: "level / 2 + cha mod" },
      table: { spell_slots: half },
    }),
    cls("Sorcerer", 6, "CON CHA", {
      spellcasting: casts("cha", { model: "known", spells_known: steady(4) }),
      table: { spell_slots: full },
      subclasses: [{ name: "Draconic Bloodline", features: [{ name: "Draconic Resilience", level: 1 }] }],
    }),
    cls("Warlock", 8, "WIS CHA", {
      spellcasting: casts("cha", { progression: "pact", model: "pact-known", spells_known: steady(6) }),
      table: {
        columns: [
          { label: "Spell Slots", values: steady(2) },
          { label: "Slot Level", values: steady(0).map((_, i) => `${Math.min(5, Math.ceil((i + 1) / 2))}th`) },
        ],
      },
    }),
    cls("Wizard", 6, "INT WIS", {
      spellcasting: casts("int", { prepared_formula: "level + int mod" }),
      table: { spell_slots: full },
      features: [{ name: "Spellbook", level: 1, text: "You keep a book." }],
    }),
  ],
  races: [{ name: "Human", size: "Small, Medium", speed: { walk: 30 }, ability: "+1 STR" }],
  feats: [],
  backgrounds: [],
  optfeatures: [],
};

export type Someone = Omit<Partial<CharacterRecord>, "classes"> & {
  classes?: [name: string, level: number, subclass?: string][];
};

/** A 2014 human with tens in every ability, and whatever the case is about. */
export function someone({ classes = [["Fighter", 1]], ...more }: Someone = {}): CharacterRecord {
  const ch = Object.assign(blankCharacter("Someone"), { edition: "classic", race: "Human" }, more);
  return setClassEntries(
    ch,
    classes.map(([name, level, subclass = ""]) => ({ cls: name, subclass, level, source: null })),
  );
}

/** The sheet of such a character, with further rows in front of the catalogue's. */
export function sheetOf(who: Someone, more: Partial<RulesRefs> = {}): Sheet {
  const all = Object.fromEntries(
    Object.entries(refs).map(([list, rows]) => [list, [...(more[list as keyof RulesRefs] ?? []), ...rows]]),
  ) as unknown as RulesRefs;
  return buildSheet(someone(who), all);
}

export const feat = (name: string, more: Partial<FeatRow> = {}): FeatRow => ({ name, ...more });
export const race = (name: string, more: Partial<RaceRow> = {}): RaceRow => ({ name, ...more });
export const scores = (str: number, dex: number, con: number, int: number, wis: number, cha: number) => ({
  str,
  dex,
  con,
  int,
  wis,
  cha,
});
