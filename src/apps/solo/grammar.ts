// The small languages inside an adventure's text: effects, requirements, checks and lists of foes. Each has a reader that
// says what is wrong with a text, a writer whose text reads back the same, and a test for records that came as data.
// Nothing here throws.

export { checkCheck, checkName, checkText, parseCheck } from "./grammar/checks";
export { checkEffect, effectsText, effectText, parseEffects } from "./grammar/effects";
export { monstersText, parseMonsters } from "./grammar/foes";
export { checkRequire, parseRequires, requireAtoms, requiresText, requireWords } from "./grammar/requires";
