// The tools and languages there are to choose from, in the order in which cards show them. No list is ever handed out
// itself. Common is in none of them: everyone speaks it.

import { nameKey } from "../grants";

export const ARTISAN_TOOLS: readonly string[] = [
  "Alchemist's Supplies",
  "Brewer's Supplies",
  "Calligrapher's Supplies",
  "Carpenter's Tools",
  "Cartographer's Tools",
  "Cobbler's Tools",
  "Cook's Utensils",
  "Glassblower's Tools",
  "Jeweler's Tools",
  "Leatherworker's Tools",
  "Mason's Tools",
  "Painter's Supplies",
  "Potter's Tools",
  "Smith's Tools",
  "Tinker's Tools",
  "Weaver's Tools",
  "Woodcarver's Tools",
];

export const INSTRUMENTS: readonly string[] = [
  "Bagpipes",
  "Drum",
  "Dulcimer",
  "Flute",
  "Horn",
  "Lute",
  "Lyre",
  "Pan Flute",
  "Shawm",
  "Viol",
];

export const GAMING_SETS: readonly string[] = [
  "Dice Set",
  "Dragonchess Set",
  "Playing Card Set",
  "Three-Dragon Ante Set",
];

const OTHER_TOOLS: readonly string[] = [
  "Disguise Kit",
  "Forgery Kit",
  "Herbalism Kit",
  "Navigator's Tools",
  "Poisoner's Kit",
  "Thieves' Tools",
];

/** Every tool, as a new list. */
export function allToolNames(): string[] {
  return [...ARTISAN_TOOLS, ...GAMING_SETS, ...INSTRUMENTS, ...OTHER_TOOLS];
}

/** The common languages of the 2014 rules, without Common itself, which is never a pick. */
export const STANDARD_LANGUAGES: readonly string[] = [
  "Dwarvish",
  "Elvish",
  "Giant",
  "Gnomish",
  "Goblin",
  "Halfling",
  "Orc",
];

/** The other languages of the 2014 rules. */
export const RARE_LANGUAGES: readonly string[] = [
  "Abyssal",
  "Celestial",
  "Deep Speech",
  "Draconic",
  "Infernal",
  "Primordial",
  "Sylvan",
  "Undercommon",
];

export const STANDARD_LANGUAGES_2024: readonly string[] = ["Common Sign Language", "Draconic", ...STANDARD_LANGUAGES];

// ---------------------------------------------------------------- the feats that name no list of their own

/** Starts as built in; the item catalogue takes its place once it has loaded. */
const featPools = {
  tool: [...ARTISAN_TOOLS],
  instrument: [
    "Bagpipes",
    "Bandore",
    "Birdpipes",
    "Cittern",
    "Drum",
    "Dulcimer",
    "Flute",
    "Glaur",
    "Hand Drum",
    "Horn",
    "Longhorn",
    "Lute",
    "Lyre",
    "Pan Flute",
    "Shawm",
    "Songhorn",
    "Tantan",
    "Thelarr",
    "Tocken",
    "Viol",
    "Wargong",
    "Yarting",
    "Zulkoon",
  ],
};

/** Catalogue names, in lower case, that stand for a whole group and are no choice in it. */
export const FEAT_POOL_SKIP: readonly string[] = ["artisan's tools", "musical instrument", "horn of the endless maze"];

/** Tools or instruments for the feats that name none of their own, as a new list. */
export function featPool(kind: "tool" | "instrument"): string[] {
  return [...featPools[kind]];
}

/** Replaces the list of `featPool` by names of the item catalogue; none, as after a failed download, change nothing. */
export function setFeatPool(kind: "tool" | "instrument", names: readonly string[] | null | undefined): void {
  const usable = (names ?? []).filter((name) => name && !FEAT_POOL_SKIP.includes(nameKey(name)));
  if (usable.length) featPools[kind] = usable;
}
