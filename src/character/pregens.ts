// The ready-made heroes.
import type { AbilityMap, Edition, ProvenanceStamp } from "../catalogue/rows";
import {
  attacksOf,
  BOOK,
  CALLIGRAPHERS_SUPPLIES,
  CHAIN_SHIRT,
  COMMON_CLOTHES,
  EXPLORERS_PACK,
  GREATAXE,
  HANDAXE,
  HOLY_SYMBOL,
  HUNTING_TRAP,
  INK,
  inUse,
  JAVELIN,
  keepsake,
  MACE,
  PARCHMENT,
  POUCH,
  PRIESTS_PACK,
  packed,
  QUARTERSTAFF,
  ROBE,
  SCHOLARS_PACK,
  SHIELD,
  SPELLBOOK,
  STAFF_FOCUS,
  TRAVELERS_CLOTHES,
  WAND,
} from "./pregens/gear";
import { blankCharacter, migrate } from "./record";
import type { CharacterRecord, InventoryEntry, SpellBucket, SpellStore, StartGear } from "./types";

/** A finished level-1 character for someone who wants to play at once. */
export interface Pregen {
  role: string; // "Barbarian"
  blurb: string; // how it plays, in a line
  sheet: CharacterRecord; // owes nothing and was never at a table
}

const BOOKS: Readonly<Record<Edition, ProvenanceStamp>> = {
  classic: { ed: "classic", source: "PHB" },
  one: { ed: "one", source: "XPHB" },
};

const scores = (str: number, dex: number, con: number, int: number, wis: number, cha: number): AbilityMap<number> => ({
  str,
  dex,
  con,
  int,
  wis,
  cha,
});

/** Spells that all belong to one class. */
function spellsOf(key: string, lists: Partial<SpellBucket>): SpellStore {
  const fresh = (): SpellBucket => ({ cantrips: [], known: [], prepared: [], book: [], ...structuredClone(lists) });
  return { ...fresh(), swaps: 0, byClass: { [key]: fresh() }, attributed: "exact" };
}

/** An entry as the starting package lists it: of two holy symbols, one came with the class and one with the background. */
function receiptOf({ name, qty, custom }: InventoryEntry): StartGear["items"] {
  const line = { name, qty, custom: custom === true };
  return name === HOLY_SYMBOL.name ? Array.from({ length: qty }, () => ({ ...line, qty: 1 })) : [line];
}

type Choices = Partial<CharacterRecord> & Pick<CharacterRecord, "cls" | "race" | "edition" | "inventory">;

/** A level-1 Acolyte with these choices, fully equipped and with `gp` left over from the starting package. */
function hero(name: string, gp: number, choices: Choices): CharacterRecord {
  const { cls, edition, subrace, inventory } = choices;
  const stamp = BOOKS[edition];
  const sheet: CharacterRecord = {
    ...blankCharacter(name),
    classes: [], // made from the plain class below
    background: "Acolyte",
    pickEd: { cls: stamp, race: stamp, ...(subrace && { subrace: stamp }), background: stamp },
    coins: { cp: 0, sp: 0, ep: 0, gp, pp: 0 },
    weapons: attacksOf(inventory),
    startGear: {
      summary: `the ${cls} equipment; the Acolyte background equipment, with ${gp} GP`,
      key: [cls, stamp.source, "Acolyte", stamp.source].join("|"),
      cls,
      background: "Acolyte",
      items: inventory.flatMap(receiptOf),
      gp,
      boughtWithGold: false,
    },
    build: { done: true },
    ...choices,
  };
  return migrate(structuredClone(sheet));
}

const torva = hero("Torva Redmane", 10, {
  edition: "classic",
  race: "Half-Orc",
  cls: "Barbarian",
  base: scores(15, 13, 14, 8, 12, 10),
  skills: ["perception", "animal handling"],
  choices: { "background:language:0": ["Giant", "Dwarvish"] },
  inventory: [
    inUse(GREATAXE),
    inUse(HANDAXE, 2),
    packed(EXPLORERS_PACK),
    inUse(JAVELIN, 4),
    inUse(STAFF_FOCUS),
    packed(HUNTING_TRAP),
    keepsake("Trophy from an animal you killed"),
    packed(TRAVELERS_CLOTHES),
    packed(POUCH),
  ],
});

const marget = hero("Marget Stonecairn", 15, {
  edition: "one",
  race: "Dwarf",
  cls: "Cleric",
  base: scores(13, 12, 14, 8, 15, 10),
  abilityPicks: { background: [{ wis: 2, cha: 1 }] },
  skills: ["medicine", "history"],
  choices: {
    "class:option:cleric:divine order": ["Protector"],
    "origin:language:0": ["Dwarvish", "Giant"],
  },
  armor: "chainshirt",
  shield: true,
  _armorBefore: "none",
  spells: spellsOf("cleric", {
    cantrips: ["Sacred Flame", "Thaumaturgy", "Spare the Dying"],
    prepared: ["Bless", "Cure Wounds", "Guiding Bolt", "Shield of Faith"],
  }),
  featSpells: { "Magic Initiate": { list: "Cleric", cantrips: ["Guidance", "Light"], spells: ["Healing Word"] } },
  inventory: [
    inUse(CHAIN_SHIRT),
    inUse(SHIELD),
    inUse(MACE),
    packed(HOLY_SYMBOL, 2),
    packed(PRIESTS_PACK),
    packed(BOOK),
    packed(CALLIGRAPHERS_SUPPLIES),
    packed(PARCHMENT, 10),
    packed(ROBE),
  ],
});

const pellam = hero("Pellam Duskwright", 10, {
  edition: "classic",
  race: "Elf",
  subrace: "High",
  cls: "Wizard",
  scoreMode: "pointbuy",
  base: scores(8, 13, 14, 15, 12, 10),
  skills: ["investigation", "arcana"],
  choices: {
    "race:language:0": ["Dwarvish"],
    "background:language:0": ["Giant", "Gnomish"],
    "subrace:cantrip:0": ["Prestidigitation"],
  },
  spells: spellsOf("wizard", {
    cantrips: ["Fire Bolt", "Light", "Mage Hand"],
    prepared: ["Magic Missile", "Shield", "Mage Armor", "Sleep"],
    book: ["Magic Missile", "Shield", "Mage Armor", "Detect Magic", "Sleep", "Find Familiar"],
  }),
  inventory: [
    inUse(QUARTERSTAFF),
    packed(WAND),
    packed(SCHOLARS_PACK),
    packed(SPELLBOOK),
    packed(INK),
    keepsake("Quill"),
    keepsake("Small knife"),
    keepsake("Letter from a dead colleague posing a question you have not yet been able to ans"),
    packed(COMMON_CLOTHES),
    packed(POUCH),
  ],
});

/** The ready-made heroes, in the order offered. Copy a sheet deeply before storing or changing it. */
export const PREGENS: readonly Pregen[] = [
  {
    role: "Barbarian",
    blurb: "Hits hard, shrugs off harm, rages when it counts. The simplest sheet to play.",
    sheet: torva,
  },
  {
    role: "Cleric",
    blurb: "Heals the party, wears heavy armour, and turns the undead. A steady first pick.",
    sheet: marget,
  },
  {
    role: "Wizard",
    blurb: "Fragile, clever, and full of spells. For a player who likes options.",
    sheet: pellam,
  },
];
