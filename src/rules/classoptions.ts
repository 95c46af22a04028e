// Options that class features offer: one of two callings, invocations and metamagic, weapon masteries, a Ranger's enemies
// and terrains, a dragon ancestor. Ids carry the class's name, so that a pick stays with its class.

export { optionalFeatureChoices, optionalFeatureId } from "./classoptions/catalogue";
export {
  DRAGON_ANCESTOR_ID,
  DRAGON_ANCESTORS,
  dragonAncestorChoice,
  rangerFavoredChoices,
} from "./classoptions/classic";
export type { ClassOptionSet, OptionEffect, OptionSet } from "./classoptions/fixed";
export {
  classFeatureOptions,
  classOptionSets,
  OPTION_EFFECTS,
  OPTION_SETS,
  optionChoiceId,
  optionEffect,
} from "./classoptions/fixed";
export { masteryChoiceId, masteryLabel, weaponMasteryChoice, weaponsIn } from "./classoptions/mastery";
export { promisedChoices, skillsGiven } from "./classoptions/promised";
