// The rules that a DM looks up most, by topic, and the search through all of them. Pure.
import type { RuleRow } from "../../../catalogue/rows";

/** The lists of the rules file that are read, in this order. */
export const GROUPS = ["conditions", "actions", "variant_rules", "diseases"] as const;

export type RuleGroup = (typeof GROUPS)[number];

/** A rule with what it is found by. */
export interface Rule {
  row: RuleRow;
  group: RuleGroup;
  name: string;
  text: string;
  inName: string; // folded
  inText: string; // folded
}

/** A part of the rules that opens. */
export interface Topic {
  id: string;
  heading: string;
  has: (rule: Rule) => boolean;
  quick?: readonly string[]; // what is asked most, in a line each
}

const group =
  (wanted: RuleGroup) =>
  ({ group }: Rule) =>
    group === wanted;

const named =
  (...names: string[]) =>
  ({ name }: Rule) =>
    names.includes(name);

/** In the order shown. */
export const TOPICS: readonly Topic[] = [
  { id: "conditions", heading: "Conditions", has: group("conditions") },
  { id: "actions", heading: "Actions in combat", has: group("actions") },
  {
    id: "cover",
    heading: "Cover",
    has: named("Cover"),
    quick: [
      "Half cover: +2 to AC and Dexterity saves (a low wall, a creature in the way).",
      "Three-quarters cover: +5 to AC and Dexterity saves (an arrow slit, a thick trunk).",
      "Total cover: cannot be targeted directly. Only the best cover counts.",
    ],
  },
  {
    id: "dcs",
    heading: "DCs by difficulty",
    has: named("Difficulty Class", "Ability Check", "Saving Throw", "Advantage", "Disadvantage"),
    quick: [
      "Very easy 5 · Easy 10 · Medium 15 · Hard 20 · Very hard 25 · Nearly impossible 30.",
      "Passive check: 10 + the modifier (+5 with advantage, -5 with disadvantage).",
    ],
  },
  {
    id: "travel",
    heading: "Travel pace",
    has: named("Difficult Terrain", "Climbing", "Swimming", "Jumping"),
    quick: [
      "Fast: 400 feet a minute, 4 miles an hour, 30 miles a day; -5 to passive Perception.",
      "Normal: 300 feet a minute, 3 miles an hour, 24 miles a day.",
      "Slow: 200 feet a minute, 2 miles an hour, 18 miles a day; able to move stealthily.",
      "Difficult terrain: every foot costs an extra foot.",
    ],
  },
  {
    id: "light",
    heading: "Light and vision",
    has: named("Bright Light", "Dim Light", "Darkness", "Lightly Obscured", "Heavily Obscured"),
    quick: [
      "Bright light: normal sight. Dim light: lightly obscured (disadvantage on sight-based Perception).",
      "Darkness: heavily obscured (effectively blinded for what is in it).",
      "Darkvision: dim light as bright and darkness as dim, out to its range, in shades of grey.",
      "Torch: bright 20 ft, dim 20 ft more. Lantern: bright 30 ft, dim 30 ft more. Candle: bright 5 ft, dim 5 ft more.",
    ],
  },
  { id: "rest", heading: "Resting", has: named("Short Rest", "Long Rest", "Hit Point Dice", "Healing") },
  { id: "exhaustion", heading: "Exhaustion", has: named("Exhaustion") },
  {
    id: "dying",
    heading: "Dropping to 0",
    has: named("Death Saving Throw", "Dead", "Stable", "Knocking Out a Creature", "Hit Points", "Temporary Hit Points"),
  },
];

/** One rule a name: in the wanted printing, or the first there is. The order stays. */
export function versionsOf(rules: readonly Rule[], edition: string): Rule[] {
  const byName = new Map<string, Rule>();
  for (const rule of rules) {
    const known = byName.get(rule.name);
    if (!known || (known.row.edition !== edition && rule.row.edition === edition)) byName.set(rule.name, rule);
  }
  return rules.filter((rule) => byName.get(rule.name) === rule);
}

/** The rules that hold every word, in their name or text: first those whose name holds them all, then by name. */
export function search(rules: readonly Rule[], words: readonly string[], edition: string): Rule[] {
  const isNamed = ({ inName }: Rule) => words.every((word) => inName.includes(word));
  const hits = rules.filter(({ inName, inText }) =>
    words.every((word) => inName.includes(word) || inText.includes(word)),
  );
  const byName = (a: Rule, b: Rule) => (a.inName < b.inName ? -1 : a.inName > b.inName ? 1 : 0);
  return versionsOf(hits, edition).sort((a, b) => Number(isNamed(b)) - Number(isNamed(a)) || byName(a, b));
}
