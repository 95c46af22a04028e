// The words of the game that each step of the build uses, for someone who has never played.
import type { BuildStep } from "../../../rules/types";

export type Term = readonly [word: string, meaning: string];

const DICE: Term = ["d6, d20", "A die with that many sides. 4d6 means four six-sided dice."];
const PRINTING: Term = [
  "2014, 2024",
  "The rules were printed twice. Take what your group plays, or 2024 if nobody minds. SRD51 and SRD52 are the free rules of those years. UA is material that is still being tried out.",
];
const PROFICIENT: Term = [
  "Proficient",
  "Trained: you add a bonus to your roll, +2 at first. Without it you can still try.",
];
const SAVE: Term = [
  "Saving throw",
  "A d20 roll to withstand something: a spell, poison, a fall. You are better at the two that your class names.",
];
const FEAT: Term = ["Feat", "A special talent beside what your class teaches. An Origin feat is one to begin with."];
const CANTRIP: Term = ["Cantrip", "A small spell that you can cast as often as you like."];
const SLOT: Term = [
  "Slot",
  "What a spell above a cantrip costs. You have a few a day, and they come back when you rest. A level 1 spell needs a slot of level 1.",
];

const CASTS_WITH: Term = [
  "Spellcasting ability",
  "What your magic goes by. Take the one that is high for your class: Intelligence for a wizard.",
];

/** What the classes are like to play. */
const CLASSES: readonly Term[] = [
  ["Barbarian", "Rages, hits hard and takes a beating. Easy to begin with."],
  ["Bard", "Inspires friends, knows a little of everything, casts."],
  ["Cleric", "Heals and protects by the power of a god, in armor."],
  ["Druid", "Casts with nature and turns into animals."],
  ["Fighter", "Master of every weapon and armor. Easy to begin with."],
  ["Monk", "Fast, fights with bare hands."],
  ["Paladin", "A knight with an oath: strong blows, some healing."],
  ["Ranger", "Archer and tracker with a little magic."],
  ["Rogue", "Sneaks, opens locks, strikes where it hurts. Easy to begin with."],
  ["Sorcerer", "Born with magic: few spells, bent to their will."],
  ["Warlock", "Has magic from a pact: two strong spells, back after each short rest."],
  ["Wizard", "Has the most spells of all, and little to defend with."],
];

/** What a class is like to play, in a sentence; "" for one of a content pack. */
export const likeToPlay = (cls: string): string => CLASSES.find(([name]) => name === cls)?.[1] ?? "";

/** What a kind of weapon can do besides damage. */
export const MASTERIES: readonly Term[] = [
  [
    "Weapon mastery",
    "What your hit does besides damage, by the word behind the weapon. Take the weapons you will carry.",
  ],
  ["Cleave", "You may strike a second enemy beside the first."],
  ["Graze", "A miss still does a little damage."],
  ["Nick", "Your second light weapon strikes without a bonus action."],
  ["Push", "The enemy is pushed 10 feet away."],
  ["Sap", "The enemy's next attack has disadvantage."],
  ["Slow", "The enemy walks 10 feet less."],
  ["Topple", "The enemy may fall over."],
  ["Vex", "Your next attack on that enemy has advantage."],
];

/** The terms of each step. */
export const TERMS: Readonly<Record<BuildStep, readonly Term[]>> = {
  class: [
    [
      "Class",
      "What your character does best: fighting, magic, stealth, healing. It matters more than any other choice.",
    ],
    PRINTING,
    DICE,
    ["Hit die", "The larger this die, the more damage you can take."],
    SAVE,
    PROFICIENT,
    [
      "Caster",
      "Casts spells. A full caster has the most of them, a half caster fewer. Some prepare spells anew each day, others know theirs by heart.",
    ],
    ["Subclass", "A direction within your class. Most choose it at level 3."],
    ...CLASSES,
    ...MASTERIES,
  ],
  race: [
    ["Race or species", "What your character is by birth, and the gifts that come with it."],
    PRINTING,
    ["Darkvision", "You see in the dark, in shades of grey, as far as it says."],
    ["Speed", "How far you walk in one turn of a fight. A square on the map is 5 feet."],
    ["Subrace, lineage, legacy", "A kind within your species, with gifts of its own."],
    FEAT,
    CANTRIP,
    CASTS_WITH,
  ],
  background: [
    ["Background", "What your character did before the adventure began."],
    PRINTING,
    ["+2, +1", "Raises your ability scores. You place it on the Abilities step."],
    FEAT,
    PROFICIENT,
    ["Tool", "A craft that you have learned, such as a forger's or a brewer's."],
    ["Languages", "Everybody speaks Common. Elvish and Dwarvish are often met, the others are rarer."],
  ],
  abilities: [
    ["Score", "How strong, quick or clever you are. 10 is average, 20 the best that a hero reaches."],
    ["Modifier", "The figure in brackets. It is added to every d20 that you roll with that ability."],
    ["Standard array", "Six fixed figures, to be placed where you want them. Suggest does it for you."],
    ["Point buy", "You pay for each score out of 27 points."],
    DICE,
    ["DM", "The Dungeon Master, who leads the game."],
    ["ASI", "An ability score improvement, which comes with later levels."],
  ],
  feats: [
    FEAT,
    PROFICIENT,
    SAVE,
    CANTRIP,
    CASTS_WITH,
    ["Initiative", "The d20 roll that decides who acts first in a fight."],
    ["Prerequisite", "What you must have before you can take it."],
  ],
  skills: [
    ["Skill", "Something that you may try in play. You roll a d20 and add the figure at its right."],
    PROFICIENT,
    ["Off list", "Your class does not teach it."],
    ["Expertise", "Your bonus for being proficient counts twice."],
  ],
  spells: [
    CANTRIP,
    SLOT,
    ["Prepared", "The spells that you have ready today, out of all that you could."],
    ["Spellbook", "Where a wizard writes down spells. Only what is in it can be prepared."],
    ["Ritual", "A spell marked so can be cast without a slot, if you take ten minutes more."],
    ["Concentration", "You can keep up only one spell marked so, and being hit may end it."],
    ["DC, attack", "How hard it is to withstand your spells, and what you add when you aim one."],
  ],
  gear: [
    ["GP", "Gold pieces. A meal costs a few coppers, a suit of plate 1,500 GP."],
    ["AC", "Armor class: what an attack must roll to hit you. Higher is better."],
    ["Simple, martial", "Kinds of weapons. Anybody can use simple ones, martial ones need training."],
    ["Focus, component pouch", "What you hold to cast a spell."],
    ["Pack", "A bag with useful things for that kind of journey."],
    PROFICIENT,
  ],
  name: [["Player", "You. Other people at the table see whose character this is."]],
  review: [
    ["HP", "Hit points: how much damage you can take."],
    ["AC", "Armor class: what an attack must roll to hit you."],
    ["DC, atk", "How hard it is to withstand your spells, and what you add when you aim one."],
    ["·", "Not chosen yet."],
    ["Gifts", "Something that the one who leads the game may give you later."],
  ],
};
