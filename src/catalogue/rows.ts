// The rules catalogue: what the files under "data/" and a player's content packs hold.
// Rows of both come through the same lists, so only `name` is certain. Any other field may be missing or null, and
// both mean "not stated" (a spell's `range` alone tells them apart). Loaded rows and lists are shared: never change one.

import type { AbilityCode, FxShape, FxStyle } from "../core/board/types";

// ---------------------------------------------------------------- words

export type Edition = "classic" | "one"; // printing: the 2014 rules, the 2024 rules

export type AbilityKey = "str" | "dex" | "con" | "int" | "wis" | "cha";
export type AbilityMap<T> = Record<AbilityKey, T>;

export type SkillId =
  | "athletics"
  | "acrobatics"
  | "sleight of hand"
  | "stealth"
  | "arcana"
  | "history"
  | "investigation"
  | "nature"
  | "religion"
  | "animal handling"
  | "insight"
  | "medicine"
  | "perception"
  | "survival"
  | "deception"
  | "intimidation"
  | "performance"
  | "persuasion";

/** Which of several rows of one name a pick means. */
export interface ProvenanceStamp {
  ed: Edition;
  source: string; // source code, empty for a row without one
}

// ---------------------------------------------------------------- every row

/** Where a content pack row comes from. */
export interface PackOrigin {
  id: string; // the pack's id
  name: string; // its name, or its id when it has none
  table?: boolean; // true for a pack that the table shares; absent on stored copies
}

export interface CatalogueRow {
  name: string; // what players see and picks store; several rows may share it
  source?: string | null; // "SRD51", "SRD52", a book code, or "FC5 import"
  srd?: boolean | null; // the row is SRD content
  srd_editions?: string[] | null; // the SRD versions that print it: "5.1", "5.2.1"
  edition?: Edition | null; // "classic" when missing
  ua?: boolean | null; // a playtest row
  readonly __pack?: PackOrigin; // hidden mark of a loaded pack row, never serialised; read it with `packOf`
}

/** A named paragraph: a racial trait, a monster's trait. */
export interface TraitRow {
  name: string;
  text?: string | null;
}

// ---------------------------------------------------------------- classes

export interface ClassRow extends CatalogueRow {
  hit_die?: string | null; // "d6" to "d12"
  saves?: AbilityCode[] | null; // saving throw proficiencies; the first class's alone count
  proficiencies?: ClassProficiencies | null;
  multiclassing?: MulticlassMinimum | null; // 2014: scores needed to take or leave the class
  primary_ability?: AbilityKey[][] | null; // 2024: 13 in every ability of at least one group
  multiclass_profs?: MulticlassProfs | null; // what the class gives when it is not the first
  spellcasting?: ClassSpellcasting | null; // the class's own; a subclass may still cast
  table?: ClassTable | null;
  features?: FeatureRow[] | null; // in level order
  optional_progression?: OptionalProgression[] | null;
  subclasses?: SubclassRow[] | null;
  equipment?: EquipmentKit | null;
  page?: number | string | null; // in its book, for citing a rule; the shipped rows have none
}

/** Lists of names and of grants to choose from, as the book words them. */
export interface ClassProficiencies {
  armor?: string[] | null; // "light", "medium", "heavy", "shield"
  weapons?: string[] | null; // "simple", "martial", plural names, or a phrase naming properties
  tools?: string[] | null; // names, or a phrase such as "three musical instruments of your choice"
  skills?: string[] | null; // "choose 2 from arcana, history" or "any 3"
}

/** Minimum scores, all of them required; under `or`, one of several such maps is enough. */
export type MulticlassMinimum = Partial<AbilityMap<number>> | { or: Partial<AbilityMap<number>>[] };

export interface MulticlassProfs {
  armor?: string[] | null;
  weapons?: string[] | null;
  tools?: string[] | null;
  skills?: { count: number; from?: string[] | null } | null; // an empty or missing `from` means any skill
  instruments?: number | null; // musical instruments to choose
}

export interface ClassSpellcasting {
  ability?: AbilityKey | null;
  progression?: "full" | "half" | "third" | "pact" | null; // "third" only for a class that casts through its subclass
  model?: "known" | "prepared" | "pact-known" | "pact-prepared" | null;
  cantrips_known?: PerLevel | null;
  spells_known?: PerLevel | null;
  prepared_formula?: string | null; // 2014: "level + wis mod", "level / 2 + cha mod"
  prepared_progression?: PerLevel | null; // 2024
}

/** Twenty values, class level 1 first. Packs may hold texts and gaps. */
export type PerLevel = (number | string | null)[];

export interface ClassTable {
  columns?: TableColumn[] | null;
  spell_slots?: (number | null)[][] | null; // by class level: slots of spell levels 1 upward
}

export interface TableColumn {
  label: string; // found without regard to case: "Sneak Attack", "Rages"
  values: TableCell[]; // one for each class level
}

/** "2", "+2", "1st", "+10 ft.", "Unlimited", "1d6", or a die as `DiceCell` or as that record's JSON text. */
export type TableCell = string | number | DiceCell | null;

export interface DiceCell {
  type: "dice";
  toRoll: { number: number; faces: number }[];
  rollable?: boolean;
}

export interface FeatureRow {
  name: string;
  level?: number | null; // level in the class, 1 to 20
  source?: string | null;
  srd?: boolean | null;
  srd_editions?: string[] | null;
  optional?: boolean | null; // an optional class feature
  subclass_feature?: boolean | null; // the slot at which the subclass's features arrive
  text?: string | null;
}

export interface SubclassRow extends CatalogueRow {
  short_name?: string | null; // without the class's words: "Berserker"
  reprinted?: boolean | null; // a 2014 subclass that the 2024 rules print again
  features?: FeatureRow[] | null; // may hold tables of always-prepared spells
  optional_progression?: OptionalProgression[] | null;
}

/** A pool of options of which the class holds more as it levels: invocations, metamagic. */
export interface OptionalProgression {
  name: string; // the feature it belongs to
  type?: string | null; // main optional-feature type code
  types?: string[] | null; // every type code it draws from
  type_label?: string | null;
  mode?: "cumulative" | null; // picks add up over the levels
  level_counts?: number[] | null; // options held at class levels 1 to 20
  gains?: { level: number; total: number; add: number }[] | null;
  first_level?: number | null;
  max?: number | null;
  required?: null; // not used
  swap?: OptionSwap | null;
}

/** When and how an option may be replaced on levelling. */
export interface OptionSwap {
  feature?: string | null;
  level?: number | null; // from this class level on
  asi_only?: boolean | null; // only at a level that gives an ability increase
  gain_only?: boolean | null; // only at a level that gives a new option
  note?: string | null; // the rule as the book words it
}

// ---------------------------------------------------------------- starting equipment

export interface EquipmentKit {
  groups?: KitGroup[] | null; // one for each line of the kit
  gold?: string | null; // 2014 classes: dice to roll instead, "5d4*10"
  text?: string | null; // the kit as the book words it
}

export interface KitGroup {
  options: Record<string, KitEntry[]>; // "_": everyone receives it; "A", "B", "C": the player takes one
}

/** Names one of `item`, `choose` or `special`; with `gp` alone it is pure gold. The Table Kit's fight has another KitEntry. */
export interface KitEntry {
  item?: string | null; // a catalogue item's name
  source?: string | null; // that item's source
  label?: string | null; // words to show instead of the item's name
  choose?: string | string[] | null; // code(s) of the category the player picks from: "weaponMartial"
  special?: string | null; // a thing that no catalogue row describes
  qty?: number | null;
  gp?: number | null; // gold pieces, alone or beside an item
  worth_gp?: number | null; // what the thing is worth, in gold pieces
}

// ---------------------------------------------------------------- species, backgrounds, feats

export interface RaceRow extends CatalogueRow, SpeciesGrants {
  size?: string | null; // "Medium", "Small", or both with a comma: the player chooses
  subraces?: SubraceRow[] | null; // subraces, lineages, legacies or ancestries
}

/**
 * A subrace, lineage, legacy or ancestry. Its speed, darkvision and spells, when stated, take the place of the race's; its
 * increase counts beside it.
 */
export interface SubraceRow extends CatalogueRow, SpeciesGrants {}

export interface SpeciesGrants {
  speed?: SpeedModes | null;
  ability?: string | null; // "+2 STR; +1 CHA", "+1 to 2 of STR, DEX"; null in the 2024 rules
  darkvision?: number | null; // feet
  traits?: (TraitRow | string)[] | null; // a pack may give plain names
  languages?: string[] | null; // lower-case names, or a grant such as "any 1 standard"
  skills?: string[] | null; // skill ids, "choose 1 from …", "any 2"
  tools?: string[] | null;
  spell_grants?: GrantBlock[] | null;
}

/** Feet by way of moving. */
export interface SpeedModes {
  walk?: number | null; // 30 when missing
  [mode: string]: number | null | undefined;
}

/** One option of the spells that a species or feat gives; with several blocks the player takes one. */
export interface GrantBlock {
  name?: string | null; // shown when there are several; "Option 2" when unnamed
  ability?: AbilityKey | AbilityKey[] | "inherit" | null; // fixed, one of these, or the one the feat raised
  spells?: GrantEntry[] | null;
}

export interface GrantEntry {
  lv?: number | null; // character level from which it applies, 1 when missing
  how?: "known" | "prepared" | "innate" | null; // innate: cast without a slot
  use?: "daily" | "rest" | "will" | "ritual" | null; // per long rest, per short rest, at will, only as a ritual
  per?: number | "pb" | null; // uses per rest; "pb": the proficiency bonus
  each?: boolean | null; // the uses count for each spell separately
  name?: string | null; // the spell given; null when the player chooses
  cantrip?: boolean | null; // the named spell is a cantrip
  castAt?: number | null; // spell level it is cast at
  choose?: string | null; // filter for the player's pick: "level=1|class=Wizard"
  from?: string[] | null; // or the only spells to pick from
  count?: number | null; // spells given, 1 when missing
}

export interface BackgroundRow extends CatalogueRow {
  skills?: string[] | null;
  tools?: string[] | null; // names, a category to choose one of, or a choice phrase
  languages?: string[] | null; // "any 2 standard"
  feats?: string[] | null; // a feat's name, or with its list: "Magic Initiate; Cleric"
  ability?: string | null; // 2024: "+2/+1 from STR, DEX, CON; +1/+1/+1 from STR, DEX, CON"
  text?: string | null; // features, and the suggested characteristics as roll tables
  equipment?: EquipmentKit | null;
}

export interface FeatRow extends CatalogueRow {
  category?: string | null; // 2024: "O" origin, "G" general, "EB" epic boon, "FS" fighting style, …
  prerequisite?: string | null; // "level 4+; STR 13+"; a repeated level begins an alternative
  ability?: string | null;
  tools?: string[] | null;
  spell_grants?: GrantBlock[] | null;
  text?: string | null;
}

// ---------------------------------------------------------------- class options, gifts

/** An invocation, metamagic, pact boon or 2014 fighting style. */
export interface OptionalFeatureRow extends CatalogueRow {
  type?: string | null; // main type code: "EI", "MM", "PB", "FS:F"
  types?: string[] | null; // every code it belongs to
  type_label?: string | null;
  type_labels?: string[] | null;
  prerequisite?: string | null; // as the book words it
  prereq?: OptionPrerequisite | null; // the same, read
  text?: string | null;
  grants_spells?: boolean | null;
  consumes?: { name: string; amount: number | null } | null; // resource spent a use; null: it varies
}

export interface OptionPrerequisite {
  level?: number | null; // class level
  cls?: string | null; // class name
  pact?: "Blade" | "Chain" | "Tome" | null;
  spell?: string[] | null; // lower-case names of spells to know
  feature?: string[] | null; // names of features to have; a 2024 pact stands here
}

/** A gift that the DM grants; the SRD has none. */
export interface CharOptionRow extends CatalogueRow {
  type?: string | null; // type code: "DG"
  types?: string[] | null;
  type_label?: string | null; // the kind in words: "Dark Gift"
  prerequisite?: string | null; // shown, never tested
  text?: string | null;
}

// ---------------------------------------------------------------- spells

export interface SpellRow extends CatalogueRow {
  level?: number | null; // 0 for a cantrip, else 1 to 9
  school?: string | null; // "Evocation"
  casting_time?: string | null; // "1 action"
  range?: string | null; // null reads "Self", missing shows nothing: use `spellRangeText`
  components?: string | null; // "V, S, M"
  materials?: string | null;
  duration?: string | null; // "Concentration, up to 1 minute"
  classes?: string[] | null; // class names whose lists hold it
  known_by?: null; // not read
  ritual?: boolean | null;
  concentration?: boolean | null;
  description?: string | null; // its last paragraph tells of higher slots
  area?: SpellArea | null; // what to place on the board
  cast?: SpellCast | null; // what it does in a fight
  pack?: string | null; // importer's mark, not a content pack; not read
  preferred?: boolean | null; // the row to show of a name printed several times
}

export interface SpellArea {
  shape?: FxShape | null;
  ft?: number | null; // size in feet
  style?: FxStyle | null; // its look there
}

export interface SpellCast {
  attack?: boolean | null; // needs a spell attack roll
  save?: AbilityCode | null; // saving throw
  dmg?: DamageRow[] | null;
  halfOnSave?: boolean | null;
}

export interface DamageRow {
  dice?: string | null; // "2d6+5"
  type?: string | null; // "acid"
}

// ---------------------------------------------------------------- items

export interface ItemRow extends CatalogueRow {
  type?: string | null; // "Melee Weapon", "Light Armor", "Wand"; null on a generic variant
  type_code?: string | null; // "M", "R" ranged, "A", "LA", "MA", "HA", "S", "G", "WD", …
  rarity?: string | null; // "none" for mundane gear, "common", "very rare", …
  magic?: boolean | null;
  attunement?: boolean | string | null; // requires attunement; an older copy may hold the words: use `needsAttunement` of rules/tables/items
  attunement_note?: string | null; // by whom: "by a spellcaster"
  value_gp?: number | null; // price in gold pieces, may be a fraction
  weight?: number | null; // pounds for one
  weapon_category?: "simple" | "martial" | "" | null;
  dmg1?: string | null; // damage dice, or "1" for a fixed point
  dmg2?: string | null; // two-handed dice of a versatile weapon
  dmg_type?: string | null; // "slashing"
  range?: string | null; // normal and long range in feet: "20/60"
  properties?: unknown[] | null; // weapon properties as words; skip an entry that is not text
  ac?: number | null; // armour class, or a shield's bonus
  strength?: string | null; // Strength the armour needs: "13"
  stealth_disadvantage?: boolean | null;
  tier?: string | null; // a magic item's tier
  charges?: number | string | null; // only a number is shown
  pack_contents?: string[] | null; // an equipment pack's contents: "oil x2"
  base_item?: string | null; // the plain item a variant is made from
  generic_variant?: string | null; // the generic item it belongs to: "+1 Armor"
  tags?: string[] | null; // "weapon", "armor", "variant", …
  text?: string | null;
}

// ---------------------------------------------------------------- monsters

export interface MonsterRow extends CatalogueRow, Partial<AbilityMap<number | null>> {
  size?: string | null; // "Tiny" to "Gargantuan"
  type?: string | null; // "Humanoid (any race)"
  base_type?: string | null; // "Humanoid"
  alignment?: string | null;
  ac?: number | null;
  ac_text?: string | null; // "17 (natural armor)"
  hp?: number | null;
  hp_text?: string | null; // "135 (18d10 + 36)"
  hp_formula?: string | null; // "18d10 + 36"
  speed?: string | null; // "10 ft., swim 40 ft."
  saves?: string | null; // "CON +6, INT +8"
  skills?: string | null; // "History +12, Perception +10"
  wri?: string | null; // "Immunities: poison; Condition Immunities: poisoned"
  senses?: string | null;
  languages?: string | null;
  cr?: number | null; // challenge rating; 0.125, 0.25 and 0.5 for the fractions
  traits?: string | null; // all traits as one text
  actions?: string | null; // all actions as one text
  traits_list?: TraitRow[] | null;
  attacks?: MonsterAttackRow[] | null; // every action, read for play
  spells_known?: string[] | null;
  spell_dc?: number | null;
  spell_atk?: number | null; // spell attack bonus
  spell_blocks?: MonsterSpellBlock[] | null;
  spell_freq?: Record<string, string> | null; // spell name to "at will", "1/day each", "level 1 (3 slots)"
  legendary_uses?: { n: number } | null; // legendary actions a round
  init_bonus?: number | null;
  notes?: string | null; // homebrew
  author?: string | null; // homebrew
  pack?: string | null; // importer's mark; not read
  mini_size?: string | null; // token footprint by first letter: "G" 4 squares, "H" 3, "L" 2, else 1
  mini_color?: string | null; // token colour as CSS text
}

export interface MonsterAttackRow {
  name?: string | null; // keeps "Legendary: " in front and "(Recharge 5–6)", "(3/Day)" behind
  kind?: "attack" | "save" | "other" | null;
  hit?: number | null; // attack bonus
  dc?: { abil?: AbilityCode | null; val?: number | null } | number | null;
  dmg?: DamageRow[] | null;
  halfOnSave?: boolean | null;
  text?: string | null;
}

export interface MonsterSpellBlock {
  name?: string | null;
  shows?: "trait" | "action" | null; // where the block is printed
  header?: string | null; // the spellcasting sentence
  lines?: (MonsterSpellLine | string)[] | null;
  footer?: string | null;
}

export interface MonsterSpellLine {
  label?: string | null; // "At will", "1/day each"
  spells?: string[] | null;
  text?: string | null; // instead of the list
}

// ---------------------------------------------------------------- rules texts and tables

export interface RuleRow extends CatalogueRow {
  kind?: "condition" | "status" | "disease" | null;
  time?: string | null; // of an action: "1 action"
  text?: string | null;
}

export interface RollTableRow extends CatalogueRow {
  dice?: string | null; // "1d100"
  columns?: string[] | null; // headers, the die first
  rows?: string[][] | null; // the first cell is the roll: "7", "02–08"
}

// ---------------------------------------------------------------- the files

/** What stands around the lists of every data file. */
export interface DataEnvelope {
  generated?: string; // when it was made: date, time, "+00:00"
  count?: number; // rows, in a file of one list
  counts?: Record<string, number>; // rows by list, in a file of several
  srd_only?: boolean; // true: nothing but SRD content
  license?: string;
  note?: string;
  editions?: Partial<Record<Edition, number>>; // spells: rows by printing
  preferred_edition?: Edition; // whose row is `preferred` when a name has both
  preferred_count?: number;
  types?: { code: string; label: string; count: number }[]; // type codes present, most rows first
}

/** File name below "data/" to the lists in it. The DM's generator tables have formats of their own. */
export interface DataLists {
  "classes.json": { classes: ClassRow[] };
  "races.json": { races: RaceRow[] };
  "backgrounds.json": { backgrounds: BackgroundRow[] };
  "feats.json": { feats: FeatRow[] };
  "spells.json": { spells: SpellRow[] };
  "items.json": { items: ItemRow[] };
  "monsters.json": { monsters: MonsterRow[] };
  "optionalfeatures.json": { features: OptionalFeatureRow[] };
  "charoptions.json": { options: CharOptionRow[] };
  "rules.json": {
    conditions: RuleRow[];
    diseases: RuleRow[];
    actions: RuleRow[];
    reference: RuleRow[];
    variant_rules: RuleRow[];
  };
  "tables.json": { tables: RollTableRow[] };
  "glossary.json": { senses: RuleRow[]; skills: RuleRow[]; monster_features: RuleRow[]; homecrafts: RuleRow[] };
  "names.json": { names: unknown[] };
  "homebrew_monsters.json": { monsters: MonsterRow[] };
}

export type DataFileName = keyof DataLists;
export type DataFile<Name extends DataFileName = DataFileName> = DataEnvelope & DataLists[Name];

// ---------------------------------------------------------------- content packs

/** The types a content pack may carry; each key is also the list key of the shipped file. */
export interface PackRows {
  spells: SpellRow;
  items: ItemRow;
  monsters: MonsterRow;
  classes: ClassRow;
  races: RaceRow;
  backgrounds: BackgroundRow;
  feats: FeatRow;
}

export type PackTypeKey = keyof PackRows;
export type PackEntries = { [Key in PackTypeKey]?: PackRows[Key][] }; // a type the pack lacks has no key
export type PackCounts = Partial<Record<PackTypeKey, number>>;

/** A pack as this device stores it. */
export interface ContentPack {
  id: string; // made from the name; unique on the device
  name: string; // at most 64 characters, " (copy)" added for a kept copy
  generated: string | null; // the file's own date, if it had one
  mtime: number; // when it was imported, Unix seconds
  bytes: number; // length of the file's text, in characters
  counts: PackCounts;
  entries: PackEntries;
}

/** A pack as a file: at least one of the lists, beside what its maker wrote about it. */
export interface ContentPackFile extends PackEntries {
  generated?: string;
  name?: string; // first choice for the pack's name
  pack?: string; // last choice
  count?: number; // rows in all; written, never read
}
