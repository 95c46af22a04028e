// Which creatures a summoning spell may put on the board.
import { crText, loadMonsters } from "../../../../catalogue/data";
import type { Edition, MonsterRow } from "../../../../catalogue/rows";

/** What one spell summons: creatures by name, or every one that passes a filter. */
export interface SummonSpec {
  names?: readonly string[]; // exact names, in the order shown
  filter?: {
    type: string; // part of the creature type, in lower case
    crMax: number; // highest challenge rating
    sub?: string; // word in its type or name, in lower case
  };
  names2024?: readonly string[]; // in place of `names` for the 2024 printing
  count?: number; // creatures placed each time; absent: as many as the player likes
  only2014?: true; // the 2024 printing summons nothing from here
  note?: string; // the rule, shown above the list
}

const FAMILIARS = [
  ...["Bat", "Cat", "Crab", "Fish", "Frog", "Hawk", "Lizard", "Octopus", "Owl", "Poisonous Snake", "Rat", "Raven"],
  ...["Sea Horse", "Misc. Creature, Sea Horse", "Spider", "Weasel"],
];

/** One spirit, whose stat block is the spell's own. */
const spirit = (name: string): SummonSpec => ({ names: [name], count: 1 });

const demons = (crMax: number): SummonSpec => ({ filter: { type: "fiend", crMax, sub: "demon" } });

const conjured = (type: string, crMax: number, rest: SummonSpec): SummonSpec => ({
  filter: { type, crMax },
  only2014: true,
  ...rest,
});

/** The spells that summon, by name in lower case. */
export const SUMMONS: ReadonlyMap<string, SummonSpec> = new Map<string, SummonSpec>([
  [
    "find familiar",
    {
      names: FAMILIARS,
      count: 1,
      note: "Any Beast of CR 0 in the listed shapes. It is a Celestial, Fey or Fiend of your choice.",
    },
  ],
  [
    "flock of familiars",
    {
      names: FAMILIARS.filter((name) => !name.endsWith("Sea Horse")),
      count: 3,
      note: "Three familiars at once — place them one at a time.",
    },
  ],
  [
    "find steed",
    {
      names: ["Warhorse", "Pony", "Camel", "Elk", "Mastiff"],
      names2024: ["Otherworldly Steed"],
      count: 1,
      note: "A spirit taking the form of a Large or smaller mount.",
    },
  ],
  [
    "find greater steed",
    { names: ["Griffon", "Pegasus", "Peryton", "Dire Wolf", "Rhinoceros", "Saber-Toothed Tiger"], count: 1 },
  ],
  [
    "animate dead",
    {
      names: ["Skeleton", "Zombie"],
      count: 1,
      note: "One Medium or Small humanoid corpse becomes a Zombie, or its bones a Skeleton.",
    },
  ],
  [
    "conjure animals",
    conjured("beast", 2, { note: "One CR 2 beast, two CR 1, four CR 1/2, or eight CR 1/4 — place each one." }),
  ],
  ["conjure woodland beings", conjured("fey", 2, { note: "One CR 2 fey, two CR 1, four CR 1/2, or eight CR 1/4." })],
  [
    "conjure minor elementals",
    conjured("elemental", 2, { note: "One CR 2 elemental, two CR 1, four CR 1/2, or eight CR 1/4." }),
  ],
  ["conjure elemental", conjured("elemental", 5, { count: 1 })],
  ["conjure fey", conjured("fey", 6, { count: 1 })],
  ["conjure celestial", conjured("celestial", 4, { count: 1 })],
  ["summon beast", spirit("Bestial Spirit")],
  ["summon fey", spirit("Fey Spirit")],
  ["summon undead", spirit("Undead Spirit")],
  ["summon aberration", spirit("Aberrant Spirit")],
  ["summon celestial", spirit("Celestial Spirit")],
  ["summon construct", spirit("Construct Spirit")],
  ["summon elemental", spirit("Elemental Spirit")],
  ["summon fiend", spirit("Fiendish Spirit")],
  ["summon shadowspawn", spirit("Shadow Spirit")],
  ["summon draconic spirit", spirit("Draconic Spirit")],
  ["summon dragon", spirit("Draconic Spirit")],
  ["summon lesser demon", demons(1)],
  ["summon lesser demons", demons(1)],
  ["summon greater demon", demons(5)],
  ["conjure constructs", { filter: { type: "construct", crMax: 3 } }],
]);

/** What a printing of a spell summons, with its count; null when nothing is listed for it. */
export function summonSpec(spellName: string, edition: Edition): SummonSpec | null {
  const spec = SUMMONS.get(spellName.toLowerCase());
  if (!spec) return null;
  return edition === "one" && spec.names2024 ? { ...spec, names: spec.names2024 } : spec;
}

/** Whether a spell's card offers to summon. */
export function isSummonSpell(spellName: string, edition: Edition): boolean {
  const spec = summonSpec(spellName, edition);
  return !!spec && !(spec.only2014 && edition === "one");
}

const lower = (text: string | null | undefined) => (text ?? "").toLowerCase();

/** The creatures that a spec allows, in the order shown. Names that the data lacks are left out. */
export async function resolveSummon({ names, filter }: SummonSpec): Promise<MonsterRow[]> {
  const rows = await loadMonsters();
  if (names) {
    const byName = new Map(rows.map((row) => [lower(row.name), row])); // the shipped rows come last, and win
    return [...new Set(names.flatMap((name) => byName.get(lower(name)) ?? []))];
  }
  if (!filter) return [];
  const { type, sub = "", crMax } = filter;
  return rows
    .filter((row) => lower(row.base_type || row.type).includes(type))
    .filter((row) => lower(row.type).includes(sub) || lower(row.name).includes(sub))
    .filter(({ cr }) => typeof cr === "number" && cr <= crMax)
    .sort((a, b) => b.cr! - a.cr! || a.name.localeCompare(b.name));
}

/** A creature's second line: challenge rating, armour class and hit points. */
export function summonMeta({ cr, ac, hp }: Pick<MonsterRow, "cr" | "ac" | "hp">): string {
  return `CR ${crText(cr)} · AC ${ac ?? "—"} · ${hp ?? "—"} hp`;
}
