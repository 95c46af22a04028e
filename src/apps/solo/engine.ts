// The rules of play outside a fight. Every function changes the run it is given and nothing else, and answers a refusal
// in words. One step at a time: finish and save it before the next. `take` decides a choice, then `enterScene` goes there.

export { checkLabel, checkMath, rollCheck } from "./engine/checks";
export { applyEffects, type Usable, usables, useItem } from "./engine/effects";
export { addCond, has, heal, hurt, removeCond } from "./engine/health";
export { freshHero, goldNow, log, markDead, type NewRunOptions, newRun } from "./engine/record";
export {
  choicesFor,
  enterScene,
  meets,
  type OfferedChoice,
  reachEnding,
  type Taken,
  take,
} from "./engine/story";
