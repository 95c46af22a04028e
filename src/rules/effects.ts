// What features do to a sheet: limited uses, resistances, fighting styles, the options of a class feature.
// All pure; printed texts are read as the books word them.
export { grantedOverlap, optionCantrips, optionCheckBonus, optionState } from "./effects/options";
export {
  ancestryDamageType,
  backgroundTables,
  resistanceTypes,
  type SuggestionTable,
} from "./effects/origins";
export {
  fightingStylesOf,
  type StyleBonus,
  type StylePart,
  styleAttackBonus,
  styleFeat,
  styleFeatureOf,
  styleTextFromFeature,
  styleTextFromText,
} from "./effects/styles";
export { resources, speciesResource, type TraitLimit } from "./effects/uses";
