// The attack maths of combat/attack on the rules of this folder: every screen and the Solo app take it from here.
import { attackMaths } from "../combat/attack";
import { featureOwner } from "./classes";
import { styleAttackBonus } from "./effects";
import { tableCol, wearingArmor } from "./tables";

const maths = attackMaths({ tableCol, featureOwner, styleAttackBonus, wearingArmor });

/** The numbers of one weapon row. */
export const computeAttack = maths.computeAttack;
/** The Martial Arts die, or null. */
export const monkDie = maths.monkDie;
/** The dice in a class table's column, or null. */
export const colDice = maths.colDice;
/** The dice that a feature has at its class's level, or null. */
export const featureDice = maths.featureDice;
