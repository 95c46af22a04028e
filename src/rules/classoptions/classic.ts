// 2014: a Ranger's enemies and terrains, and the dragon that a Sorcerer descends from.

import { editionOf, packageNow } from "../../catalogue/data";
import type { ClassRow } from "../../catalogue/rows";
import { counted } from "../../core/words";
import {
  entryLevel,
  type GrantContext,
  type GrantReader,
  nameKey,
  type OwedChoice,
  storedPicks,
  subclassDefOf,
} from "../grants";
import { RARE_LANGUAGES, STANDARD_LANGUAGES } from "../toolgrants";

const TWO_HUMANOIDS = "Two humanoid races";

const FAVORED_ENEMIES = [
  "Aberrations",
  "Beasts",
  "Celestials",
  "Constructs",
  "Dragons",
  "Elementals",
  "Fey",
  "Fiends",
  "Giants",
  "Monstrosities",
  "Oozes",
  "Plants",
  "Undead",
  TWO_HUMANOIDS,
];

const HUMANOID_RACES = [
  "Bugbears",
  "Dwarves",
  "Elves",
  "Gnolls",
  "Gnomes",
  "Goblins",
  "Grimlocks",
  "Halflings",
  "Hobgoblins",
  "Humans",
  "Kobolds",
  "Lizardfolk",
  "Merfolk",
  "Orcs",
  "Sahuagin",
  "Troglodytes",
  "Yuan-ti",
];

const FAVORED_TERRAIN = ["Arctic", "Coast", "Desert", "Forest", "Grassland", "Mountain", "Swamp"];

/** The SRD has no Underdark; any other rules package does. */
const terrains = () => (packageNow()?.edition === "srd" ? [...FAVORED_TERRAIN] : [...FAVORED_TERRAIN, "Underdark"]);

/** The 2014 row of a class by that name, with the level held in it; null for any other entry. */
function classicEntry(ctx: GrantContext, i: number, name: string): { def: ClassRow; level: number } | null {
  const def = ctx.s.classEntries[i]?.def;
  if (!def || nameKey(def.name) !== name || editionOf(def) === "one") return null;
  return { def, level: entryLevel(ctx, i) };
}

/** 2014: a Ranger's favored enemies with their languages, and favored terrains. */
export const rangerFavoredChoices: GrantReader = (ctx) =>
  ctx.s.classEntries.flatMap((_, i) => {
    const ranger = classicEntry(ctx, i, "ranger");
    if (!ranger) return [];
    const { def, level } = ranger;
    const has = (name: string) => def.features?.some((f) => f.level === 1 && nameKey(f.name) === name);
    return [
      ...(has("favored enemy") ? favoredEnemies(ctx, def, 1 + Number(level >= 6) + Number(level >= 14)) : []),
      ...(has("natural explorer") ? [favoredTerrains(def, 1 + Number(level >= 6) + Number(level >= 10))] : []),
    ];
  });

function favoredEnemies(ctx: GrantContext, def: ClassRow, count: number): OwedChoice[] {
  const key = nameKey(def.name);
  const id = `class:favored:${key}`;
  const base = { source: "class", step: "class" } as const;
  const owed: OwedChoice[] = [
    {
      ...base,
      id,
      sourceName: def.name,
      kind: "favoredEnemy",
      count,
      pool: [...FAVORED_ENEMIES],
      label: `${def.name}: Favored Enemy - choose ${count}`,
      poolNote:
        "Advantage on Wisdom (Survival) checks to track them and Intelligence checks to recall information about them.",
      className: def.name,
    },
  ];
  const sourceName = `${def.name} (Favored Enemy)`;
  const counted = storedPicks(ctx.ch, id).slice(0, count); // a level down leaves more than that
  if (counted.includes(TWO_HUMANOIDS))
    owed.push({
      ...base,
      id: `class:favored-humanoids:${key}`,
      sourceName,
      kind: "favoredEnemy",
      count: 2,
      pool: [...HUMANOID_RACES],
      label: `${def.name}: Favored Enemy - which two humanoid races`,
      className: def.name,
    });
  owed.push({
    ...base,
    id: `class:favored-language:${key}`,
    sourceName,
    kind: "language",
    count,
    pool: [...STANDARD_LANGUAGES, ...RARE_LANGUAGES],
    label: `${def.name}: a language your favored enemies speak, one per enemy`,
  });
  return owed;
}

function favoredTerrains(def: ClassRow, count: number): OwedChoice {
  return {
    id: `class:terrain:${nameKey(def.name)}`,
    source: "class",
    sourceName: def.name,
    kind: "favoredTerrain",
    count,
    pool: terrains(),
    label: `${def.name}: Natural Explorer - choose ${counted(count, "favored terrain")}`,
    step: "class",
    className: def.name,
  };
}

// ---------------------------------------------------------------- dragon ancestor

/** Where the dragon ancestor is stored. */
export const DRAGON_ANCESTOR_ID = "class:ancestor:sorcerer";

/** "Gold (Fire)" and the like, in order. */
export const DRAGON_ANCESTORS: readonly string[] = [
  "Black (Acid)",
  "Blue (Lightning)",
  "Brass (Fire)",
  "Bronze (Lightning)",
  "Copper (Acid)",
  "Gold (Fire)",
  "Green (Poison)",
  "Red (Fire)",
  "Silver (Cold)",
  "White (Cold)",
];

/** 2014: the ancestor of a Draconic Bloodline. */
export const dragonAncestorChoice: GrantReader = (ctx) =>
  ctx.s.classEntries.flatMap((entry, i) => {
    const sorcerer = classicEntry(ctx, i, "sorcerer");
    const subclass = subclassDefOf(ctx, i)?.name ?? entry.subclass;
    if (!sorcerer || !nameKey(subclass).includes("draconic bloodline")) return [];
    return [
      {
        id: DRAGON_ANCESTOR_ID,
        source: "subclass",
        sourceName: "Draconic Bloodline",
        kind: "dragonAncestor",
        count: 1,
        pool: [...DRAGON_ANCESTORS],
        label: "Draconic Bloodline: Dragon Ancestor - choose one",
        poolNote:
          "Your dragon ancestor sets the damage type your later Draconic features use. You speak, read and write Draconic, and double your proficiency bonus on Charisma checks with dragons.",
        step: "class",
        optionOf: "Dragon Ancestor",
        className: sorcerer.def.name,
      },
    ];
  });
