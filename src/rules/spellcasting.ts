// Spell slots of a class mix, casters that cast through their subclass, and the spells that features bring.
// All pure; class and subclass rows are never changed.
export {
  type CasterRow,
  type CasterSpellcasting,
  draconicResilience,
  isKeptFree,
  isThirdCaster,
  preparedFromFormula,
  prepChangeWords,
  type SpellSecrets,
  savantSpells,
  savantWords,
  secretsWords,
  spellSecrets,
  subraceWord,
  thirdCasterDef,
} from "./spellcasting/casters";
export {
  type ClassFeatureSpell,
  classFeatureSpells,
  classGrantsAt,
  type GrantSource,
  grantedSpells,
  grantOptions,
  grantSources,
  withBackgroundList,
} from "./spellcasting/grants";
export {
  type CasterEntry,
  type CasterPart,
  casterLevelContribution,
  casterLevelParts,
  combinedCasterLevel,
  isPact,
  MULTICLASS_SLOTS,
  multiclassSlots,
  sharedSlots,
  splitCasters,
} from "./spellcasting/slots";
