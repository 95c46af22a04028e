// The stored character: one plain JSON record that the stores, files, links and apps all share.
// Only choices and spent counts are kept; whatever the rules derive is worked out when a sheet is built.
// Members this version does not know are carried along unchanged.

import type { AbilityKey, AbilityMap, Edition, ItemRow, ProvenanceStamp } from "../catalogue/rows";
import type { DeathSaves } from "../core/board/types";
import type { Purse } from "../core/coins";

/** Members in the order in which a new record holds, and a file writes, them. */
export interface CharacterRecord {
  v: 1; // schema version: it stays, since members are only ever added
  id: string; // key in both stores and name of the file; "unnamed" until it has a name
  name: string; // empty: not named yet
  player: string; // the player's name, at most 40 characters
  edition: Edition; // printing for picks without a stamp
  variantEncumbrance: boolean; // the 2014 optional rule is in force
  race: string;
  subrace: string; // empty for none
  cls: string; // view of the first class entry's name
  subclass: string; // view of the first class entry's subclass
  background: string;
  level: number; // view of the total level
  classes: ClassEntry[]; // oldest first, never empty
  scoreMode: "array" | "pointbuy" | "roll" | "manual";
  base: AbilityMap<number | null>; // scores before any increase; null while not placed
  asi: AbilityMap<number>; // increases taken at level-ups, added up
  feats: string[]; // by name, or with a list: "Magic Initiate; Cleric"
  charOptions: CharOptionPick[]; // gifts from the DM, in the order taken
  skills: string[]; // skill ids the class picks gave
  expertise: string[]; // skill ids
  armor: string; // id of the armour table, "none" or an Unarmored Defense
  shield: boolean;
  acBonus: number; // typed by the player
  weapons: WeaponRow[];
  hp: HitPoints;
  spells: SpellStore;
  pickEd: PickStamps;
  choices: Record<string, string[]>; // choice id to picks: skill ids, else exact names; unknown ids stay
  spellOptions: Record<string, string>; // subclass feature to the label of the spell table chosen
  inventory: InventoryEntry[];
  coins: Purse;
  slots: number[]; // nine counts: slots SPENT at spell levels 1 to 9
  res: Record<string, number>; // resource key to uses SPENT
  notes: string; // at most 10,000 characters
  story: Story;
  inspiration: boolean; // (Heroic) Inspiration is held

  // Appear when first used.
  portrait?: string; // picture as a data URL, at most 229,376 characters
  rolledScores?: number[]; // the six scores rolled, highest first
  rolledSets?: number; // sets of six rolled so far
  abilityPicks?: Record<string, AbilityPick[]>; // by "race", "subrace", "background" or "feat:<name>"
  levelLog?: Record<string, LevelLogEntry>; // by total level reached, "2" to "20"
  featSkills?: Record<string, string[]>; // by feat name: skill ids, or tool names
  featSpells?: Record<string, FeatListPicks | GrantPicks>; // by feat name; of one held twice also "Magic Initiate; Cleric"
  raceSpells?: GrantPicks;
  tomeSpells?: GrantPicks; // the Pact of the Tome's book
  expertiseOwnLevel?: true; // expertise was last set under each class's own count
  multiclassWaived?: string[]; // classes the DM allowed below the ability minimums
  size?: string; // chosen where the race offers several
  gearChosen?: true; // the player takes no starting equipment
  startGear?: StartGear;
  build?: { done?: true }; // the guided build has been finished once
  pactSlots?: number[]; // nine counts SPENT, when pact slots are a pool beside `slots`
  concentration?: string; // the spell concentrated on
  exhaustion?: number; // 0 to 6; 6 is death
  conds?: string[]; // condition ids kept by the player; they count while no token is on the board
  auraOff?: boolean; // leave the Paladin's aura out of the saving throws
  xp?: number; // experience points, for tables that count them: Solo adds what a run earned
  _rev?: number; // its store's revision as last saved there; absent if never saved
  _writes?: string[]; // ids of the last 50 saves, oldest first: a window knows its own by them; never merged
  _grants?: string[]; // ids of the last 50 DM grants applied, oldest first
  _armorBefore?: string; // armour choice set aside while armour from the Pack is worn
}

// ---------------------------------------------------------------- classes and picks

/** One class the character holds. */
export interface ClassEntry {
  cls: string; // empty while no class is chosen
  subclass: string; // empty for none
  level: number; // levels in this class; the first entry may hold an odd stored value
  source: ProvenanceStamp | null; // the class row it was taken from
  subSource?: ProvenanceStamp; // later entries: the subclass row (the first one's is in `pickEd.subclass`)
}

/** An older record may hold the printing word alone. */
export type StoredStamp = ProvenanceStamp | Edition;

/** Which row of its name each pick means; a missing stamp is settled by the character's printing. */
export interface PickStamps {
  race?: StoredStamp;
  subrace?: StoredStamp;
  cls?: StoredStamp;
  subclass?: StoredStamp;
  background?: StoredStamp;
  feats?: Record<string, StoredStamp>; // by the feat's stored text
}

export interface CharOptionPick {
  name: string;
  source?: string;
  type?: string; // type code
}

/** One increase that a source offers: the ability it went to, and by how much. Empty while not placed. */
export type AbilityPick = Partial<AbilityMap<number>>;

/** Spell picks for a feat that names a class list. */
export interface FeatListPicks {
  list?: string; // class list, or college
  ability?: AbilityKey;
  cantrips?: string[];
  spells?: string[];
}

/** Spell picks for a grant with options. */
export interface GrantPicks {
  block?: string; // name of the option chosen; changing it empties `picks`
  ability?: AbilityKey;
  picks?: Record<string, string[]>; // by the position of the grant's entry, counted from 0
}

/** What one level-up gave, so that a level down takes exactly that back. */
export interface LevelLogEntry {
  cls: string; // class the level was taken in
  expertise?: string[]; // skill ids new at this level
  feat?: string;
  featAdded?: boolean; // false: the character already had the feat
  asi?: AbilityKey[]; // one key a point; the same twice for +2
  freed?: SpellListChange; // taken off the list because they are now always prepared
  cantrips?: string[];
  book?: string[];
  spells?: SpellListChange; // newly known or prepared
  swap?: { forget: string; swapIn: string };
}

export interface SpellListChange {
  key: "known" | "prepared";
  names: string[];
}

// ---------------------------------------------------------------- hit points

export interface HitPoints {
  cur: number | null; // null: at the maximum
  temp: number;
  rolls: (number | null)[]; // hit-die rolls, level 2 first; a gap counts the average
  bonusPerLevel: number; // typed by the player
  hdSpent?: number; // Hit Dice spent, in all
  hdSpentBy?: Record<string, number>; // the same by die: "8" to how many d8
  deathSaves?: DeathSaves;
  deathCause?: "saves" | "massive";
  deathAt?: string; // ISO date and time, UTC
}

// ---------------------------------------------------------------- spells

export type SpellListName = "cantrips" | "known" | "prepared" | "book";

/** Names in each list, in the order picked. */
export type SpellBucket = Record<SpellListName, string[]>;

/** The flat lists say which spells are the character's; `byClass` says only whose each one is. */
export interface SpellStore extends SpellBucket {
  swaps: number; // known spells swapped at level-ups
  byClass?: Record<string, SpellBucket>; // by class key
  attributed?: "exact" | "migrated"; // migrated: some owner was guessed
}

// ---------------------------------------------------------------- gear

export interface InventoryEntry {
  name: string; // never empty; in lower case it is the key that merges equal entries
  qty: number; // 1 to 9,999
  equipped: boolean; // worn or wielded
  attuned: boolean;
  note: string; // where it came from, charges left; at most 300 characters
  item: ItemSnapshot; // empty for an entry typed by hand
  custom?: true; // typed by hand: never merges
  inside?: string; // lower-case name of the container it sits in; absent: loose
  chargesUsed?: number; // 1 to 99
}

/** The fields of a catalogue row that an entry keeps, in this order; what the row leaves empty is left out. */
export type ItemSnapshotField =
  | "name"
  | "source"
  | "edition"
  | "type"
  | "type_code"
  | "rarity"
  | "magic"
  | "attunement"
  | "attunement_note"
  | "value_gp"
  | "weight"
  | "weapon_category"
  | "dmg1"
  | "dmg2"
  | "dmg_type"
  | "range"
  | "properties"
  | "ac"
  | "strength"
  | "stealth_disadvantage"
  | "tier"
  | "charges"
  | "pack_contents"
  | "base_item"
  | "generic_variant"
  | "tags"
  | "text"
  | "__pack";

/** An entry's own copy of its item, so that it never needs the catalogue again. `__pack` is an ordinary field here. */
export interface ItemSnapshot extends Partial<Pick<ItemRow, ItemSnapshotField>> {}

/** Receipt of the starting equipment taken. */
export interface StartGear {
  summary: string; // what was taken, in words
  key: string; // class, its source, background, its source, joined by "|"
  cls: string;
  background: string;
  items: { name: string; qty: number; custom: boolean }[];
  gp: number; // gold the package gave
  boughtWithGold: boolean; // gold was taken instead of a package
}

/** An attack row: what was chosen or copied. Bonuses and dice in use are worked out from the sheet. */
export interface WeaponRow {
  name: string; // at most 48 characters when typed; also what proficiency goes by
  cat: "simple" | "martial" | "";
  dmg1: string; // damage dice, or a flat number
  dmg2: string | null; // two-handed dice of a versatile weapon
  dmgType: string;
  props: string[]; // "Finesse", "Two-Handed", …
  range: string; // normal and long range in feet: "20/60", or empty
  ranged: boolean;
  src: string; // source code; "custom" when typed, "rules" for the Unarmed Strike
  magic: boolean;
  abil: "auto" | "str" | "dex"; // ability of the attack
  prof: "auto" | "yes" | "no"; // proficiency
  atkBonus: number;
  dmgBonus: number;
  grip2: boolean; // a versatile weapon held in two hands
  unarmed?: boolean; // the Unarmed Strike row
  fromPack?: boolean; // stands for the equipped Pack entry of the same name
}

// ---------------------------------------------------------------- story

/** Each at most 1,500 characters. */
export interface Story {
  personality: string;
  ideals: string;
  bonds: string;
  flaws: string;
  backstory: string;
}
