// Lines of the comparison that were looked at and are right as they stand, by the reason why.

const REASONS: Readonly<Record<string, readonly string[]>> = {
  "the reference's list doesn't add up to the weight that the 2024 book gives the pack; ours does": [
    ...["Burglar", "Diplomat", "Dungeoneer", "Entertainer", "Scholar"].map(
      (whose) => `wrong    ${whose}'s Pack (2024): contents`,
    ),
  ],
  "the 2014 table gives the third invocation at 5th level and the fourth at 7th": [
    "wrong    Warlock (2014): invocations at 4 2, reference 3",
    "wrong    Warlock (2014): invocations at 6 3, reference 4",
  ],
  "stands under another heading here": [
    "missing  Friendly [Attitude] (2024)",
    "missing  Hostile [Attitude] (2024)",
    "missing  Indifferent [Attitude] (2024)",
    "missing  Grappling (2024)",
    "missing  Areas of Knowledge (2024)",
    "missing  Surprise (2024)",
    "wrong    High Elf (2014): traits High Elf Cantrip",
    "lost     Wizard 3, Wizard Subclass (2024): 2 hour, 50 gp, 1 hour, 10 gp",
    ...[3, 5, 7, 9].map((level) => `wrong    Cleric (2014): features at ${level} Domain Spells`),
  ],
  "explains the book or the hobby, not a rule": [
    "missing  Adventure (2024)",
    "missing  Campaign (2024)",
    "missing  Character Sheet (2024)",
    "missing  Encounter (2024)",
  ],
  "an example, or the same in other words": [
    "lost     Breaking Objects (2024): bludgeoning damage, fire damage",
    "lost     Concentration (2024): 1 minute, 1 hour",
    "lost     Condition (2024): ",
    "lost     Dash [Action] (2024): 15 feet",
    "lost     High Jump (2024): 0 feet",
    "lost     Long Rest (2024): 6 hour, 2 hour",
    "lost     Poison, Basic (2024): poisoned",
    "lost     Poison, basic (vial) (2014): poisoned",
    "lost     Keelboat (2014): 100 pound",
    "lost     Mirror of Life Trapping (2024): 2 feet",
    "lost     Ranger 20, Foe Slayer (2024): 1d6",
    "lost     Cleric 17, Supreme Healing (2024): 2d6",
    "wrong    Half-Dragon (2024): resistances",
    "wrong    Vampire Familiar (2024): immunities",
    "wrong    Soldier (2024): tools",
    "wrong    Bard (2024): equipment",
    "wrong    Druid (2024): equipment",
    "wrong    Monk (2024): equipment",
    "wrong    Rogue (2024): equipment",
  ],
  "a misprint of the reference": ["missing  Thunderwavea (2024)", "wrong    Cult Fanatic (2014): hit points 33(6d8+6)"],
  "counts the shield that the creature carries": [
    "wrong    Azer (2014): armour class 17",
    "wrong    Lizardfolk (2014): armour class 15",
  ],
};

/**
 * The reasons serve the reader alone: only the lines are kept, in one flat list, so an entry works
 * the same under whichever reason it stands.
 */
const LINES = Object.values(REASONS).flat();

/**
 * Compares by prefix, so an entry must repeat the start of a line exactly, down to the run of
 * spaces after "wrong", "lost" or "missing". How far an entry is written out decides how much it
 * covers. "wrong    Bard (2024): equipment" holds whatever values follow, while "wrong    Warlock
 * (2014): invocations at 4 2, reference 3" stops matching as soon as our 2 or the reference's 3
 * changes, and the line counts as unsettled again. "lost     Condition (2024): " ends in a space
 * and covers any figures listed after it. Shortening an entry therefore widens it and can cover
 * differences that nobody has looked at.
 */
export const isSettled = (line: string): boolean => LINES.some((known) => line.startsWith(known));
