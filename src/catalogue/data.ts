// The rules catalogue in use: loading it, choosing among rows of one name, searching it, and the small sums that every
// screen shares. Files are fetched once, when first asked for. Loaders never reject: a failed download gives an empty
// list and is tried again on the next call. Lists and rows belong to everyone: never sort, edit or extend one in place.
//
// Rows of content packs stand first, then the shipped ones. Until the packs change, each call of a loader gives the same
// list object, so that a cache may be keyed by it.

export {
  ABIL_NAMES,
  ABILS,
  featEligible,
  fmtMod,
  mod,
  parseAbilityString,
  parseSkillChoice,
  prerequisiteWords,
  profBonus,
  SKILLS,
  type Skill,
  type SkillChoice,
} from "./data/abilities";
export { ARMORS, type ArmorMeta, armorMeta, computeAC, unarmoredDefenseUsed } from "./data/armor";
export {
  type CharOptionCatalogue,
  charOptionsNow,
  documentOf,
  findCharOption,
  loadBackgrounds,
  loadCharOptions,
  loadClasses,
  loadEdition,
  loadFailed,
  loadFeats,
  loadItems,
  loadMonsters,
  loadOptionalFeatures,
  loadPackageInfo,
  loadRaces,
  loadSpells,
  loadWeapons,
  type PackageInfo,
  packageLabel,
  packageNow,
  pickerNote,
} from "./data/load";
export {
  catalogue,
  type EntryOrigin,
  editionLabel,
  editionOf,
  findByName,
  findEntry,
  isPackEntry,
  nameInBothEditions,
  originOf,
  preferNewest,
  printingRank,
  provenance,
  resolveAll,
  resolvePreferred,
  setShowUA,
  showUA,
  uaCount,
} from "./data/printings";
export { foldSearch, searchText, spellSearchText } from "./data/search";
export {
  bareSpellName,
  parseSpellTableGroups,
  SPELL_ORD,
  type SpellTableGroup,
  spellLookup,
  spellOnClassList,
  spellRangeText,
  spellsByName,
  titleCaseSpell,
} from "./data/spells";
export { bookName, correctKit, crText, findDice, speedFlags } from "./data/words";
