// What the rules derive from a character: the sheet with every record on it, and the choices that are still owed.
// None of it is stored.

import type { SkillChoice } from "../catalogue/data";
import type {
  AbilityKey,
  AbilityMap,
  BackgroundRow,
  ClassRow,
  ClassSpellcasting,
  Edition,
  FeatRow,
  GrantEntry,
  OptionalFeatureRow,
  ProvenanceStamp,
  RaceRow,
  SkillId,
  SubclassRow,
  SubraceRow,
} from "../catalogue/rows";
import type { AbilityPick, CharacterRecord, SpellListName, StoredStamp } from "../character/types";
import type { SlotStore } from "../combat/options";
import type { RestKind } from "../core/bus/types";
import type { ClassProfShare, MulticlassGrant } from "./multiclass";
import type { CasterPart, CasterRow, SpellSecrets } from "./spellcasting";

/** Anything keyed by a name that may come from a content pack. Built without a prototype, so that no key is inherited. */
export type NameMap<T> = Record<string, T>;

/** The catalogue lists a sheet is built from, pack rows first. They belong to the data layer: read, never copy or change. */
export interface RulesRefs {
  classes: ClassRow[];
  races: RaceRow[]; // each with its subraces
  feats: FeatRow[];
  backgrounds: BackgroundRow[];
  optfeatures: OptionalFeatureRow[]; // invocations, metamagic, pact boons and the like
}

// ---------------------------------------------------------------- what a character still has to choose

/** The steps of the guided build. */
export type BuildStep =
  "race" | "class" | "abilities" | "background" | "feats" | "skills" | "spells" | "gear" | "name" | "review";

/** One thing the build still owes. Two builds of the same character word it alike, so `msg` can be compared. */
export interface BuildIssue {
  step: Exclude<BuildStep, "review">; // where it is settled
  msg: string; // what is missing or wrong
  fix: string; // how to settle it, naming the step by its label
}

/** What a choice is made of, in the order the rules list them. */
export type ChoiceKind =
  | "skill"
  | "tool"
  | "language"
  | "instrument"
  | "cantrip"
  | "spell"
  | "expertise"
  | "fightingStyle"
  | "ability"
  | "feat"
  | "featureOption"
  | "optionalFeature"
  | "weaponMastery"
  | "favoredEnemy"
  | "favoredTerrain"
  | "dragonAncestor";

/** Who owes a choice; a feat is named as the feat list spells it. */
export type ChoiceSource = "race" | "subrace" | "class" | "subclass" | "background" | `feat:${string}`;

/** One "choose N of these" that the character's origin, classes or feats owe, with the picks that count. Never stored. */
export interface ChoiceRecord {
  id: string; // key of the picks in the character's `choices`; survives repaints, reloads and new classes
  source: ChoiceSource;
  sourceName: string; // as shown, such as "High Elf"; "" for none
  kind: ChoiceKind;
  count: number; // how many to choose
  pool: string[] | null; // allowed values in display order; null when a picker elsewhere supplies them
  poolNote: string; // one line under the card's header; "" for none
  chosen: string[]; // stored picks that the pool and the count allow
  label: string; // header of the card
  step: "race" | "class" | "background" | "feats" | "skills" | "spells";
  missing: number; // picks still owed
  origin?: StyleOrigin; // where a granted fighting style's rules are printed
  details?: NameMap<string>; // option -> its rules text
  optionOf?: string; // the class feature that offers the options
  className?: string; // the class that owns the choice
}

/** Where the rules of a fighting style are looked up when a subclass or a feat grants it. */
export interface StyleOrigin {
  texts: string[]; // printed texts to search, first hit wins
  ed: Edition; // printing of the class that lists the options
  label?: string; // who granted it, as shown; only for a feat's grant
}

/** One ability increase that the player places. */
export type AbilityChoiceSpec = PickedIncrease | BackgroundIncrease | FloatingIncrease;

/** The same amount to each of several abilities. */
export interface PickedIncrease {
  kind: "pick";
  amount: number;
  count: number; // different abilities
  from: AbilityKey[];
}

/** A 2024 background's: +2 and +1, or +1 three times. */
export interface BackgroundIncrease {
  kind: "bg2024";
  from: AbilityKey[]; // two or three
}

/** The same rule over all six abilities, for a 2014 species whose increase the data does not state. */
export interface FloatingIncrease {
  kind: "float";
  amount: 0;
  count: 1;
  from: AbilityKey[];
  known: boolean; // its book leaves the increase to the player
  src: string; // that book's code, "" for none
}

/** The increases one source offers, with what was placed. */
export interface AbilityChoice {
  source: "race" | "subrace" | "background" | `feat:${string}`; // key in the character's `abilityPicks`
  name: string; // name of the row that offers them
  specs: AbilityChoiceSpec[];
  picks: AbilityPick[]; // stored picks, one per spec
  missing: number; // increases unplaced or placed against the rules; those add nothing
}

// ---------------------------------------------------------------- records on the sheet

/** Where a warning belongs on the screen. */
export interface SheetWarning {
  at: "class" | "race" | "background" | "hpPerLevel" | "otherAC";
  text: string; // no closing full stop
  unset: boolean; // only says that nothing is chosen, which the chooser row shows already
}

/** One class of the mix with its resolved row. */
export interface SheetClassEntry {
  name: string; // as stored; "" for none
  def: ClassRow | null; // null when no loaded row bears the name
  level: number; // levels in this class; the total when it is the only one
  subclass: string; // "" for none
  source: ProvenanceStamp | null;
  subSource: ProvenanceStamp | null; // printing of a later class's subclass
  cls: string; // same as `name`
  first: boolean; // the class the character began in
  mc: MulticlassGrant | null; // what entering it later grants; null for the first
  profs: ClassProfShare; // armour, weapons and tools it brings
}

/** One feat held. */
export interface FeatListEntry {
  name: string; // without the list part
  ed?: StoredStamp; // printing to look the feat up in
  list: string; // what followed the ';', such as "Cleric"; "" for none
  from: "chosen" | "background";
}

/** A feature as the tabs list it. */
export interface SheetFeature {
  name: string;
  level: number; // class level it arrives at; 0 for origin, feats and picked options
  text: string;
  src: string; // class, subclass, species, "… background" or "Feat"
  kind: "race" | "background" | "feat" | "class" | "subclass";
  optional?: boolean; // class features: true when it replaces another and was not taken
  picked?: true; // stands for options the player picked
}

/** A pool of limited uses. Spent uses are in the character's `res` under `key`. */
export interface ResourceEntry {
  key: string; // name in lower case, blanks as '_'
  name: string;
  max: number; // uses or points, above 0
  rest: "short" | "short1" | "long"; // all back on a short rest; one on a short and all on a long; all on a long
  pool?: true; // spent by amount, not one by one (Lay on Hands)
}

/** A pool with who grants it: a class, or a trait of the species. */
export interface SheetResource extends ResourceEntry {
  cls?: string; // granting class
  clsLevel?: number; // its own level
  species?: true;
  feature?: SheetFeature; // the species trait
}

/** One fighting style, listed once however many sources grant it. */
export interface StyleEntry {
  name: string;
  key: string; // spelling-proof key
  from: string; // class, subclass or feat that granted it first; "feat" for a Fighting Style feat
  alsoFrom: string[]; // further sources
  text: string; // rules text of the granting printing; "" when none is found
  effect: StyleEffect | null; // null when it changes no number
  label?: string; // wording of the source, where the grant has one
}

/** The fighting styles that change a number. */
export type StyleEffect = "ac" | "ranged-atk" | "dueling" | "thrown-dmg";

/** Expertise that the classes grant at their own levels. */
export interface ExpertiseGrant {
  grants: { name: string; level: number; count: number }[]; // per granting class, with its own level
  features: ExpertiseFeature[];
  allowed: string[] | null; // skill ids it may be spent on; null for any proficient skill
  note: string; // names a restricted list; "" for none
  owed: number; // skills granted in all
  wasOwed: number; // what the first class would grant at the total level
  from: string; // granting classes in words
  dropped: string[]; // stored picks that are not applied, as skill ids
  notice: string; // says which and why; "" for none
}

/** One class feature that grants expertise. */
export interface ExpertiseFeature {
  name: string;
  level: number; // class level it arrives at
  count: number; // skills
  pool?: string[]; // skill ids; absent for any proficient skill
  note: string; // "" for none
}

/** What the shield does for this character. */
export interface ShieldEffect {
  on: boolean; // a shield is carried
  prof: boolean; // trained with shields
  from: string[]; // where the training comes from
  magic: number; // enchantment of the shield in use
  base: number; // AC with it less AC without it; below 2 when it ends an unarmoured defence
  lost: number; // AC it fails to give for want of training (2024 rules)
  edition: Edition;
}

/** What the Defense fighting style adds. */
export interface DefenseStyle {
  name: string;
  from: string; // source of the style
  label: string; // that source as a player reads it
  bonus: 0 | 1; // AC
  applied: boolean; // armour is worn
  armor: string; // name of the worn armour; "" for none
}

/** What magic items in use add. */
export interface ItemBonus {
  ac: number;
  acNoArmor: number; // AC without armour and shield
  saves: number; // every saving throw
  checks: number; // every ability check
  spellAtk: number;
  spellDc: number;
  prof: number; // the proficiency bonus itself
}

/** What one item does, in use or not. */
export interface ItemEffect extends ItemBonus {
  parts: string[]; // the same in words, one phrase an effect
  setScore?: Partial<AbilityMap<number>>; // one ability and the score the item sets
  raise?: { abil: AbilityKey; by: number; max: number }; // one ability that it raises, never above `max`
  resists?: DamageType[]; // damage that its wearer resists
  baseAC?: number; // armour class without armour, before Dexterity
  leastSpeed?: number; // walking speed that is no lower while it is worn, in feet
}

/** What the character carries, in pounds. */
export interface LoadState {
  carried: number;
  cap: number; // carrying capacity
  enc: number; // encumbered above this
  heavy: number; // heavily encumbered above this
  variant: boolean; // the 2014 encumbrance rule is in force
  state: "ok" | "encumbered" | "heavy" | "over";
  penalty: 0 | 10 | 20; // feet of speed lost; "over" caps the speed instead
}

export type DamageType =
  | "acid"
  | "bludgeoning"
  | "cold"
  | "fire"
  | "force"
  | "lightning"
  | "necrotic"
  | "piercing"
  | "poison"
  | "psychic"
  | "radiant"
  | "slashing"
  | "thunder";

/** Traits that change a d20 after the roll. */
export interface RollTraits {
  lucky: boolean; // a natural 1 may be rolled again
  reliable: boolean; // 9 and lower count as 10 with proficiency
  remarkable: boolean; // 2014 Remarkable Athlete, already in the modifiers
  remarkableOne: boolean; // 2024 Remarkable Athlete: advantage on initiative and Athletics
}

/** A value that the character held or picked, by group; keys are trimmed and in lower case, instruments count as tools. */
export interface HeldProfs<T> {
  skill: NameMap<T>;
  tool: NameMap<T>;
  language: NameMap<T>;
}

/** A skill or tool that two fixed sources both give (2014 rules: another one is owed). */
export interface DoubledProf {
  kind: "skill" | "tool";
  name: string; // as first met
  key: string; // trimmed, lower case
  from: string[]; // the first two sources
}

/** A pick of a class feature that lets the player choose several. */
export interface ClassPick {
  kind: "optionalFeature" | "weaponMastery" | "favoredEnemy" | "favoredTerrain" | "dragonAncestor";
  name: string;
  cls: string; // owning class
  group: string; // offering feature; "" for none
  source: string; // as shown
}

// ---------------------------------------------------------------- spellcasting

/** How a class holds its spells; null prepares. */
export type CastingModel = NonNullable<ClassSpellcasting["model"]> | null;

/** One class that casts, each with its own numbers. A slot list starts at spell level 1; a missing entry counts 0. */
export interface CastingClass {
  name: string;
  def: CasterRow; // with the subclass's spellcasting written in where that casts
  level: number; // the class's own
  listName: string; // whose spell list it picks from
  schools: string[] | null; // schools a 2014 third caster learns from
  key: string; // its bucket in the spell store
  abil: AbilityKey;
  abilMod: number;
  dc: number;
  atk: number; // spell attack modifier
  model: CastingModel;
  progression: string; // "full", "half", "third", "pact"; a pack may bring another word, which adds nothing
  pact: boolean;
  ownSlots: number[]; // its own table row
  maxLevel: number; // 0..9, highest spell it may learn or prepare
  cantripsMax: number;
  knownMax: number | null; // null for a preparing class
  preparedMax: number | null; // null for a class that knows spells
  prepares: boolean;
  listKey: "known" | "prepared"; // stored list that its levelled spells count in
  max: number; // limit of that list
  secrets: SpellSecrets; // what it learns from other classes' lists
  hasCantrips: boolean;
  swap: boolean; // may replace a known spell on levelling
  book: boolean; // keeps a spellbook
  bookMax: number;
  savant: Savant;
  ritualCaster: boolean;
  prepFormula: string | null; // such as "level + wis mod"
  pactCount: number | null; // pact slots
  pactLevel: number | null; // their spell level
  adds: number; // levels it adds to the combined caster level
  picked: Record<SpellListName, number>; // stored names that belong to it
  spells: Record<SpellListName, string[]>; // those names
}

/** Spells of one school that a subclass adds to the spellbook, counted in its size. */
export interface Savant {
  more: number;
  school: string; // "" for none
}

/** The spellcasting of the whole character: the first casting class's numbers with the sums of the mix. */
export interface SheetCasting {
  abil: AbilityKey;
  abilMod: number;
  dc: number;
  atk: number;
  model: CastingModel;
  progression: string;
  pact: boolean;
  prepares: boolean;
  listKey: "known" | "prepared";
  maxLevel: number; // 0..9, the first casting class's own
  swap: boolean;
  prepFormula: string | null;
  schools: string[] | null;
  className: string;
  slots: number[]; // the pact slots when that class is a pact caster, else the shared pool
  cantripsMax: number; // this and the next two: summed over the casting classes
  max: number;
  bookMax: number;
  knownMax: number | null; // sum over the classes that know; null when none does
  preparedMax: number | null; // sum over the classes that prepare; null when none does
  hasCantrips: boolean; // this and the next two: any casting class
  book: boolean;
  ritualCaster: boolean;
  multiclass: boolean; // more than one casting class
  classNames: string[]; // spell lists to pick from, in class order
  slotMaxLevel: number; // highest slot that can be spent
  pickMaxLevel: number; // highest spell that can be picked
  casterLevel: number;
  perClass: Pick<
    CastingClass,
    | "name"
    | "level"
    | "abil"
    | "dc"
    | "atk"
    | "progression"
    | "pact"
    | "adds"
    | "cantripsMax"
    | "max"
    | "prepares"
    | "maxLevel"
    | "book"
    | "bookMax"
    | "ritualCaster"
    | "key"
    | "listKey"
    | "picked"
  >[];
  primaryKey: string; // as `spellPrimaryKey` and `spellClassKeys`
  classKeys: string[];
  attributed: "exact" | "migrated"; // "migrated": some owners of spells were inferred
  granted: GrantedSpell[]; // always prepared
  grantedNames: string[];
  expanded: GrantedSpell[]; // only widen what may be picked
  expandedNames: string[];
  grantOptions: GrantOption[];
}

/** A spell that a subclass, a class feature or a background brings. The cards of feats and species are `SpellGrant`. */
export interface GrantedSpell {
  name: string;
  atLevel: number; // class level from which it is held
  from: string; // feature or background
  option?: string | null; // the chosen table, where the feature prints several
  kind: "granted" | "expanded"; // always prepared; or only added to the pool
  counts: boolean; // counts against the number prepared or known
  bg?: true; // from the background
  classGrant?: true; // from a class feature, which is then named as its source
  cls?: string; // class that holds it, and whose numbers cast it
  subclass?: string; // its subclass, where that brings the spell
}

/** A subclass feature that prints several spell tables, of which the player takes one. */
export interface GrantOption {
  key: string; // key in the character's `spellOptions`
  feature: string;
  kind: "granted" | "expanded";
  labels: string[]; // the tables, as printed
  chosen: string | null;
  preview: NameMap<string[]>; // label -> one line a table row
}

/** The pact slots. */
export interface PactMagic {
  name: string; // the pact class
  level: number; // its own level
  slots: number[];
  slotLevel: number | null;
  count: number | null;
  abil: AbilityKey;
  abilMod: number;
  dc: number;
  atk: number;
  store: SlotStore; // field of the character that counts those spent
  separate: boolean; // a pool of its own beside the shared one
}

/** The card of one feat, species or book that grants spells, with what was picked on it. */
export interface SpellGrant {
  key: string; // "feat:" or "class:" and the name of the feat or feature, "race", "tome" or "arcanum"
  title: string;
  note?: string; // what the picks are worth, in a sentence
  blockNames: string[] | null; // the options, when there are several
  block: string; // the chosen one; "" when there is only one
  needBlock: boolean; // an option must be chosen before anything else is known
  ability: AbilityKey | null; // casting ability, once settled
  abilityOptions: AbilityKey[] | null; // to choose from
  abilityInherit: boolean; // the ability that the feat's own increase raised
  abilityUnset: boolean; // offered and not chosen
  fixed: GrantEntry[]; // named spells held at this level
  picks: SpellGrantPick[];
  later: { name: string; lv: number }[]; // named spells of higher levels
  missing: number; // answers still owed
  missingWords: string[]; // the same in words
  bonusCantrips?: string[]; // species only: cantrips chosen on its own cantrip choice
}

/** An entry of a grant that the player fills. */
export type SpellGrantPick = GrantEntry & {
  idx: number; // place in the option's list, and key of its stored picks
  chosen: string[];
};

/** A grant card as the Spells tab casts from it. */
export interface GrantCasting {
  key: string;
  title: string; // with the chosen option in brackets
  abil: AbilityKey;
  abilUnset: boolean; // not chosen yet: the best ability stands in
  abilMod: number;
  dc: number;
  atk: number;
  cantrips: string[];
  spells: ({ name: string } & Pick<GrantEntry, "use" | "per" | "castAt" | "lv" | "how">)[];
}

/** The spells of a feat that draws on a class's list. */
export interface FeatCasting {
  feat: string;
  list: string; // class list or college
  abil: AbilityKey;
  abilMod: number;
  dc: number;
  atk: number;
  cantrips: string[];
  spells: string[];
}

/** Free casts of a spell that a class feature keeps prepared. */
export interface ClassFreeCast {
  spell: string;
  feature: string;
  cls: string; // the feature's class, whose numbers cast it
  max: number; // per rest, or 0 without end
  back: RestKind; // the rest that brings them back
  key: string; // key in the character's `res` that counts those spent
}

/** What one feat asks for. */
export type FeatChoice = FeatSkillsChoice | FeatSpellsChoice | FeatGrantChoice;

export interface FeatSkillsChoice {
  kind: "skills";
  feat: string;
  from: "chosen" | "background";
  need: number;
  have: string[]; // skill ids and tool names
}

/** A feat that teaches two cantrips and one 1st-level spell of a class list, or of a college's lists. */
export interface FeatSpellsChoice {
  kind: "spells";
  feat: string;
  at: string; // the key of its picks in the character's `featSpells`: the name, or with its list, "Magic Initiate; Cleric"
  from: "chosen" | "background";
  ed: Edition;
  listFixed: boolean; // the background names the list
  lists: string[]; // on offer
  list: string; // in force; "" for none yet
  ability: AbilityKey;
  cantrips: string[]; // at most two
  spells: string[]; // at most one
  abilityDefaulted?: boolean; // the ability may be chosen and was not
  listWord?: "college"; // what the list is called, when not a spell list
  abilityChoice?: true; // college feats: the ability is the player's
  cantripNames?: string[]; // college feats: the cantrips to choose from
  spellLists?: string[]; // college feats: class lists of the 1st-level spell
}

export interface FeatGrantChoice {
  kind: "grant";
  feat: string;
  from: "chosen" | "background";
  grant: SpellGrant;
}

// ---------------------------------------------------------------- the sheet itself

/** What every sheet begins with. */
export interface SheetFrame {
  ok: boolean; // class and species were both found
  warnings: string[]; // gate nothing
  warningsAt: SheetWarning[]; // the same lines with their places
}

/** The sheet of nobody. */
export interface BareSheet extends SheetFrame {
  char: null;
}

/**
 * Everything derived from a character, built anew for each use. Groups stand in the order in which they are worked out.
 * The record and the catalogue rows on it are the very ones, not copies: readers change nothing.
 */
export interface Sheet extends SheetFrame {
  char: CharacterRecord;

  // the picks and the class mix
  cls: ClassRow | null; // first class
  race: RaceRow | null;
  bg: BackgroundRow | null;
  subrace: SubraceRow | null;
  subclass: SubclassRow | null; // of the first class
  oneSources: NameMap<true>; // book codes that print 2024 content
  level: number; // total, 1..20
  prof: number; // proficiency bonus
  classEntries: SheetClassEntry[]; // oldest first, never empty
  saveClass: ClassRow | null; // the one class that grants saving throws

  // scores and feats
  abilityChoices: AbilityChoice[];
  featNames: string[];
  featList: FeatListEntry[]; // chosen feats, then the background's
  featChoices: FeatChoice[];
  raceFeatDue: boolean; // the species grants a feat
  featStepNeeded: boolean; // that, or any feat held
  raceBonus: AbilityMap<number>; // increases from origin, feats and class features, as far as they applied
  scores: AbilityMap<number>; // 1..30, as items in use set them
  mods: AbilityMap<number>;
  scoreFrom: Partial<AbilityMap<{ base: number; score: number; from: string }>>; // scores that an item raised: own, set, item
  ownScores: AbilityMap<number>; // before items
  itemBonus: ItemBonus;

  // saving throws
  saveProf: AbilityMap<boolean>;
  saves: AbilityMap<number>;
  saveAura: number; // Aura of Protection in every save; 0 while it does not apply
  saveAuraMax: number; // what it gives when it applies

  // proficiencies and choices
  skillProf: NameMap<boolean>; // by skill id
  skillExpert: NameMap<boolean>; // doubles only where proficient
  raceSkills: NameMap<string>; // skill id -> species that grants it outright
  toolProf: NameMap<boolean>; // by name; instruments too
  langProf: NameMap<boolean>; // by name
  armorProf: string[]; // "light", "medium", "heavy", "shield" …
  weaponProf: string[]; // "simple", "martial", "shortswords" …
  mcUnknown: string[]; // later classes without a multiclass rule
  featCatalogue: FeatRow[];
  classCatalogue: ClassRow[];
  optFeatureCatalogue: OptionalFeatureRow[];
  profFromLabel: NameMap<string>; // "skill:stealth" -> the fixed source that gives it
  fixedDup: DoubledProf[];
  pendingChoices: ChoiceRecord[]; // all choices owed, settled ones too
  profBefore: HeldProfs<string>; // held before any pick -> source, "" when unnamed
  profPickedBy: HeldProfs<{ id: string; name: string }[]>; // value -> choices that picked it
  bonusSpells?: { name: string; from: string; level: 0 | 1 }[]; // chosen cantrips and spells beside the class allowance
  featureChoice?: { fightingStyle?: string }; // the first style picked
  featureOptions?: NameMap<{ cls: string; feature: string; option: string }>; // by choice id
  dragonAncestor?: { dragon: string; damage: string; cls: string };
  classPicks?: ClassPick[];
  fightingStyles: StyleEntry[];
  skillGrantFrom: NameMap<{ label: string; kind: "background" | "species" | "feat" | "other" }>; // skills held without a class pick
  classSkillsCovered: string[]; // class picks that another source makes worthless, as skill ids
  expertiseGrant: ExpertiseGrant;

  // skill numbers
  jackOfAllTrades: boolean;
  joatChecks: boolean; // it covers initiative and plain checks too (2014 rules)
  skillMod: Record<SkillId, number>;
  passive: { perception: number; investigation: number; insight: number };
  skillChoice: SkillChoice; // what the first class lets the player pick

  // hit points
  hitDicePool: { die: number; count: number }[]; // faces and how many, largest first
  hitDie: number; // faces of the first class's die
  hdSpentBy: Record<string, number>; // by faces as text
  hdLeftBy: Record<string, number>;
  hdSpent: number;
  hdLeft: number;
  hpMax: number; // at least 1
  hpCur: number; // 0..hpMax
  hpTemp: number;

  // defence and movement
  ac: number;
  acDraconic?: number; // the AC, when Draconic Resilience gives the better one
  acUnarmored: "con" | "wis" | null; // the unarmoured defence in use
  shieldFx: ShieldEffect;
  acStyle: DefenseStyle | null;
  init: number;
  speed: number; // feet, after the load
  darkvision: number; // feet, 0 for none
  sizeOptions: string[];
  size: string; // "Small", "Medium" …

  // spellcasting
  castingClasses: CastingClass[]; // oldest first
  spellClassKeys: string[]; // buckets of the casting classes, and of classes whose row is not loaded, in class order
  spellPrimaryKey: string; // bucket of the first casting class; "" for none
  casterLevel: number; // combined, without pact levels
  casterParts: CasterPart[];
  spellSlots: number[]; // the shared pool without pact slots
  pactMagic: PactMagic | null;
  casting: SheetCasting | null; // null for a character that does not cast, or not yet
  castingLater: { className: string; level: number } | null; // spells begin at that class level; 0 when unknown

  // spells from elsewhere
  featCasting: FeatCasting | null;
  raceGrant: SpellGrant | null;
  grantCasting: GrantCasting[];
  tomeGrant: SpellGrant | null; // Pact of the Tome's book
  masteredGrants: SpellGrant[]; // a Warlock's spells above its slots, and what a Wizard masters
  classFreeCasts: ClassFreeCast[];

  // features
  features: SheetFeature[]; // species, background, feats, classes, subclasses; each by level
  optionalFeatures: SheetFeature[]; // could replace another and were not taken
  backgroundFeature: { name: string; text: string } | null;
  styleFeature: { any: boolean; classes: NameMap<1> }; // Fighting Style features held; keys: owning classes in lower case
  critMin: number; // lowest natural d20 that crits with a weapon, 18..20
  rollTraits: RollTraits;
  resources: SheetResource[];
  resistances: { type: DamageType; from: string }[];
  asiLevels: number[]; // of the first class
  subclassLevel: number; // at which the first class chooses its subclass

  // closing
  pickedEd: { race: Edition | null; cls: Edition | null; background: Edition | null };
  editionRef: Edition; // printing that the picks are measured against
  crossEdition: ("race" | "cls" | "background")[]; // picks of the other printing
  load: LoadState;
  issues: BuildIssue[]; // what the build still lacks; always last
}
