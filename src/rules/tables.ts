// Fixed tables of the rules and small readings of one catalogue row or Pack entry. A leaf: the rest of the engine reads
// it, it reads none of that. Nothing here fails on a missing row, text or level.

export { DAMAGE_TYPES } from "../catalogue/damage";
export { carryCapMul, entryKey, isContainer, isWeightless, wearingArmor } from "./tables/carrying";
export {
  CLASS_SPELL_GRANTS,
  type ClassSpellGrant,
  grantSourceNames,
  THIRD_SLOTS,
  THIRD_SPELLS,
  thirdCantrips,
} from "./tables/casting";
export {
  asiLevels,
  canSwapOnLevel,
  classLevel,
  dieFaces,
  maxSpellLevel,
  spellbookSize,
  subclassEdition,
  subclassLevel,
  tableCol,
  tableNum,
  usesSpellbook,
} from "./tables/classes";
export { classGrowth } from "./tables/growth";
export { itemEffect, itemEffectText, itemHealDice, itemRechargeDice } from "./tables/items";
export { nameMap, own } from "./tables/namemap";
export {
  backgroundFeature,
  optionalSubrace,
  raceTitle,
  resilientRedundant,
  subraceRequired,
  TABLE_FIELD,
} from "./tables/origins";
export { perRow } from "./tables/perrow";
export {
  STYLE_EFFECT,
  STYLE_FEATURE_NAME,
  STYLE_OPTION,
  splitFeatureText,
  styleSourceLabel,
} from "./tables/styles";
export { damageTypesIn, SPECIES_SPELL } from "./tables/uses";
