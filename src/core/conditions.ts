import type { ConditionId } from "./board/types";

/** What a creature can be under: the board's conditions, and keeping a spell going. */
export type ConditionName = ConditionId | "concentrating";

/** What each condition does, in a few sentences to the creature that has it; the keys stand in the order to list them. */
export const CONDITION_TEXT: Readonly<Record<ConditionName, string>> = {
  blinded:
    "You see nothing, and you fail every check that needs sight. Attack rolls against you have Advantage; your own have Disadvantage.",
  charmed:
    "You can't attack whoever charmed you, nor aim damaging abilities or magic at them. They have Advantage on any check to deal with you socially.",
  deafened: "You hear nothing, and you fail every check that needs hearing.",
  frightened:
    "As long as you can see what scares you, your ability checks and attack rolls have Disadvantage. You can't willingly move any closer to it.",
  grappled:
    "Your Speed is 0 and nothing raises it. You have Disadvantage on attacks against anyone but the creature that holds you, and it can drag you along. To break free, spend your action on a Strength (Athletics) or Dexterity (Acrobatics) check against the grapple's escape DC.",
  incapacitated:
    "You can take no action, Bonus Action or Reaction, and you can't speak. Any spell you were concentrating on ends.",
  invisible:
    "Nobody sees you, so attack rolls against you have Disadvantage and yours have Advantage. Neither counts with a creature that can see you some other way.",
  paralyzed:
    "You are Incapacitated and your Speed is 0. You fail Strength and Dexterity saving throws, and attack rolls against you have Advantage. A hit from within 5 feet is a critical hit.",
  petrified:
    "You are a figure of stone: Incapacitated, with a Speed of 0. Attack rolls against you have Advantage, and you fail Strength and Dexterity saving throws. You have Resistance to all damage.",
  poisoned: "Your attack rolls and ability checks have Disadvantage.",
  prone:
    "You can only crawl, and each foot costs one foot extra, until you spend half your Speed to stand up. Your attack rolls have Disadvantage. Attacks against you have Advantage from within 5 feet, and Disadvantage from farther away.",
  restrained:
    "Your Speed is 0 and nothing raises it. Attack rolls against you have Advantage; your own have Disadvantage, and so do your Dexterity saving throws.",
  stunned:
    "You are Incapacitated. You fail Strength and Dexterity saving throws, and attack rolls against you have Advantage.",
  unconscious:
    "You lie Prone and Incapacitated with a Speed of 0, you have dropped what you held, and you notice nothing around you. You fail Strength and Dexterity saving throws. Attack rolls against you have Advantage, and a hit from within 5 feet is a critical hit.",
  concentrating:
    "You are keeping a spell going. When you take damage, make a Constitution saving throw: the DC is 10, or half the damage if that is higher, up to 30. If you fail, the spell ends; it also ends when you are Incapacitated or cast another spell that needs concentration.",
};

/** The text of a condition, in any letter case; "" for anything else, exhaustion included. */
export function conditionHelp(id: unknown): string {
  const name = typeof id === "string" ? id.toLowerCase() : "";
  return Object.hasOwn(CONDITION_TEXT, name) ? CONDITION_TEXT[name as ConditionName] : "";
}
