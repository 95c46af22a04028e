// The attack maths of combat/attack on the rules of this folder: every screen and the Solo app take it from here.
import { attackMaths } from "../../combat/attack";
import { featureOwner } from "./classes";
import { styleAttackBonus } from "./effects";
import { tableCol } from "./tables";

// The rules are looked up when they are used, so that modules may load in any order.
const maths = attackMaths({
  tableCol: (cls, label, level) => tableCol(cls, label, level),
  featureOwner: (s, f) => featureOwner(s, f),
  styleAttackBonus: (s, w) => styleAttackBonus(s, w),
});

/** The numbers of one weapon row. */
export const computeAttack = maths.computeAttack;
/** The Martial Arts die, or null. */
export const monkDie = maths.monkDie;
/** The dice in a class table's column, or null. */
export const colDice = maths.colDice;
/** The dice that a feature has at its class's level, or null. */
export const featureDice = maths.featureDice;
