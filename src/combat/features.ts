// What the rules know of a feature beside its text: how often it may be used, what it rolls, and what it does in a fight. The
// sheet counts the uses, the Traits tab rolls, and a fight offers the option, all from the same row.

import type { AbilityMap, Edition } from "../catalogue/rows";
import type { ResourceEntry } from "../rules/types";
import { type Option, type OptionKind, type OptionSlot, type StandardKey, signed, slug } from "./options";
import type { RangeSpec } from "./range";

/** The features, actions and spells whose effect on a turn the rules apply. */
export type ScriptKey =
  | "extra-attack"
  | "action-surge"
  | "cunning-action"
  | "nimble-escape"
  | "second-wind"
  | "rage"
  | "flurry"
  | "patient-defense"
  | "step-of-the-wind"
  | "bardic-inspiration"
  | "steady-aim"
  | "quickened-spell"
  | "twinned-spell"
  | "uncanny-dodge"
  | "shield"
  | "healing-word"
  | "misty-step"
  | "multiattack"
  | "divine-spark"
  | "turn-undead"
  | "preserve-life";

/** What a scripted feature does. */
export type ScriptEffect =
  | "attacks-per-action"
  | "extra-action"
  | "bonus-copies"
  | "heal"
  | "rage"
  | "flurry"
  | "disengage-dodge"
  | "dash-disengage"
  | "inspire"
  | "aim"
  | "metamagic"
  | "halve-damage"
  | "ac+5"
  | "teleport"
  | "multiattack"
  | "divine-spark"
  | "turn-undead"
  | "preserve-life";

/** Who has a feature. */
export interface FeatureHolder {
  level: number; // of the class that gives it
  ed: Edition; // that class's printing
  mods: Partial<AbilityMap<number>>;
  die?: string; // the dice in the class's table, by `columns`
}

type Back = ResourceEntry["rest"];

/** The uses of a feature, or the points that features spend. */
export interface FeatureUses {
  name: string; // as the sheet counts them
  column?: string; // the class tables' column that tells how many, in lower case; it wins over `of`
  back: Back | ((who: FeatureHolder) => Back); // what brings them back
  back2024?: Back; // likewise for a 2024 class, where it differs
  of?: readonly ClassUses[]; // where no column tells
  pool?: true; // points, spent by amount
}

/** How often one class may use a feature. */
export interface ClassUses {
  cls: string;
  from: number; // class level
  ed?: Edition; // only in that printing
  sub?: true; // a subclass's feature: the class alone does not have it
  max: (who: FeatureHolder) => number; // below 1: it has no count
}

/** One feature, under the slug of its name. */
export interface FeatureRule {
  uses?: FeatureUses;
  columns?: readonly string[]; // the class table's columns that may hold its dice, in the order tried
  heals?: (who: FeatureHolder) => string; // hit points that its user regains
  shields?: (who: FeatureHolder) => string; // temporary hit points that its user gains; "" for none
  hurts?: (who: FeatureHolder) => string; // damage that it deals
  lessens?: (who: FeatureHolder) => string; // what it takes off the damage of a hit
  against?: Option["against"]; // hits that it answers
  endures?: true; // its bearer keeps 1 hit point where damage would bring it down, for one of its uses
  effect?: ScriptEffect; // what it does to a turn
  slot?: OptionSlot; // wins over the slot that its text gives; a spell keeps that of its casting time
  kind?: OptionKind; // wins over `effect`, but not for a monster's trait
  res?: readonly string[]; // resources that it may cost, best first
  grants?: readonly StandardKey[]; // standard actions that it also allows as bonus actions
  range?: RangeSpec; // where its text gives none
  targets?: number; // creatures or rolls
  ft?: number; // feet of a teleport
  spell?: true; // the key is a spell's
}

/** A feature whose effect the turn rules apply. */
export interface ScriptedFeature extends FeatureRule {
  effect: ScriptEffect;
}

const FOCUS = ["focus", "ki"]; // the 2024 name, then the 2014 one
const CHANNEL = ["channel_divinity"];

const once = (cls: string, from: number, more: Partial<ClassUses> = {}): ClassUses => ({
  cls,
  from,
  max: () => 1,
  ...more,
});

/** What a monk's hand takes off a hit. */
const deflection = ({ level, mods }: FeatureHolder) => `1d10${signed((mods.dex ?? 0) + level)}`;

/** At least one use, or as many as a modifier. */
const byMod =
  (ability: keyof AbilityMap<number>) =>
  ({ mods }: FeatureHolder) =>
    Math.max(1, mods[ability] ?? 0);

/** Every feature that the rules know. Find one by its name through `featureRule` or `scriptKey`. */
export const FEATURES: Readonly<Record<ScriptKey, ScriptedFeature>> & Readonly<Record<string, FeatureRule>> = {
  // points that several features spend
  ki: { uses: { name: "Ki", column: "ki points", back: "short" } },
  focus: { uses: { name: "Focus", column: "focus points", back: "short" } },
  "sorcery-points": { uses: { name: "Sorcery Points", column: "sorcery points", back: "long" } },

  // class features, in the order in which the sheet lists their uses
  "wild-shape": {
    uses: {
      name: "Wild Shape",
      column: "wild shape",
      back: "short",
      back2024: "short1",
      of: [{ cls: "Druid", from: 2, max: ({ level, ed }) => (level >= 20 && ed === "classic" ? 0 : 2) }], // 20: without limit
    },
    shields: ({ level, ed }) => (ed === "one" ? `${level}` : ""),
  },
  "channel-divinity": {
    uses: {
      name: "Channel Divinity",
      column: "channel divinity",
      back: "short",
      back2024: "short1",
      of: [{ cls: "Cleric", from: 2, max: ({ level }) => (level >= 18 ? 3 : level >= 6 ? 2 : 1) }, once("Paladin", 3)],
    },
  },
  "divine-sense": {
    uses: {
      name: "Divine Sense",
      back: "long",
      of: [{ cls: "Paladin", from: 1, ed: "classic", max: ({ mods }) => 1 + (mods.cha ?? 0) }],
    },
  },
  "lay-on-hands": {
    uses: {
      name: "Lay on Hands",
      back: "long",
      pool: true,
      of: [{ cls: "Paladin", from: 1, max: ({ level }) => 5 * level }],
    },
  },
  "bardic-inspiration": {
    uses: {
      name: "Bardic Inspiration",
      back: ({ level }) => (level >= 5 ? "short" : "long"),
      of: [{ cls: "Bard", from: 1, max: byMod("cha") }],
    },
    columns: ["Bardic Die", "Bardic Inspiration"],
    slot: "bonus",
    effect: "inspire",
    res: ["bardic_inspiration"],
    range: { normal: 60, long: 60 },
    targets: 1,
  },
  "second-wind": {
    uses: {
      name: "Second Wind",
      column: "second wind",
      back: "short",
      back2024: "short1",
      of: [once("Fighter", 1)],
    },
    heals: ({ level }) => `1d10+${level}`,
    slot: "bonus",
    kind: "heal",
    effect: "heal",
    res: ["second_wind"],
  },
  "action-surge": {
    uses: {
      name: "Action Surge",
      back: "short",
      of: [{ cls: "Fighter", from: 2, max: ({ level }) => (level >= 17 ? 2 : 1) }],
    },
    slot: "free",
    effect: "extra-action",
    res: ["action_surge"],
  },
  indomitable: {
    uses: {
      name: "Indomitable",
      back: "long",
      of: [{ cls: "Fighter", from: 9, max: ({ level }) => (level >= 17 ? 3 : level >= 13 ? 2 : 1) }],
    },
  },
  "arcane-recovery": { uses: { name: "Arcane Recovery", back: "long", of: [once("Wizard", 1)] } },
  "innate-sorcery": {
    uses: { name: "Innate Sorcery", back: "long", of: [{ cls: "Sorcerer", from: 1, ed: "one", max: () => 2 }] },
  },
  "sorcerous-restoration": {
    uses: { name: "Sorcerous Restoration", back: "long", of: [once("Sorcerer", 5, { ed: "one" })] },
  },
  "magical-cunning": { uses: { name: "Magical Cunning", back: "long", of: [once("Warlock", 2, { ed: "one" })] } },
  "uncanny-metabolism": { uses: { name: "Uncanny Metabolism", back: "long", of: [once("Monk", 2, { ed: "one" })] } },
  "cleansing-touch": {
    uses: {
      name: "Cleansing Touch",
      back: "long",
      of: [{ cls: "Paladin", from: 14, ed: "classic", max: byMod("cha") }],
    },
  },
  tireless: {
    uses: { name: "Tireless", back: "long", of: [{ cls: "Ranger", from: 10, ed: "one", max: byMod("wis") }] },
  },
  "natures-veil": {
    uses: { name: "Nature's Veil", back: "long", of: [{ cls: "Ranger", from: 14, ed: "one", max: byMod("wis") }] },
  },
  "persistent-rage": { uses: { name: "Persistent Rage", back: "long", of: [once("Barbarian", 15, { ed: "one" })] } },
  "divine-intervention": { uses: { name: "Divine Intervention", back: "long", of: [once("Cleric", 10)] } },
  "stroke-of-luck": { uses: { name: "Stroke of Luck", back: "short", of: [once("Rogue", 20)] } },
  "wild-resurgence": { uses: { name: "Wild Resurgence", back: "long", of: [once("Druid", 5, { ed: "one" })] } }, // for a slot
  "eldritch-master": { uses: { name: "Eldritch Master", back: "long", of: [once("Warlock", 20, { ed: "classic" })] } },

  // features of subclasses
  "natural-recovery": { uses: { name: "Natural Recovery", back: "long", of: [once("Druid", 2, { sub: true })] } },
  "wholeness-of-body": {
    uses: {
      name: "Wholeness of Body",
      back: "long",
      of: [
        once("Monk", 6, { sub: true, ed: "classic" }),
        { cls: "Monk", from: 6, sub: true, ed: "one", max: byMod("wis") },
      ],
    },
    columns: ["Martial Arts"],
    heals: ({ level, ed, mods, die }) => (ed === "one" ? `${die || "1d6"}${signed(mods.wis ?? 0)}` : `${3 * level}`),
    kind: "heal",
  },
  "intimidating-presence": {
    uses: { name: "Intimidating Presence", back: "long", of: [once("Barbarian", 14, { sub: true, ed: "one" })] },
  },
  "holy-nimbus": { uses: { name: "Holy Nimbus", back: "long", of: [once("Paladin", 20, { sub: true })] } },
  "dragon-wings": {
    uses: { name: "Dragon Wings", back: "long", of: [once("Sorcerer", 14, { sub: true, ed: "one" })] },
  },
  "dark-ones-own-luck": {
    uses: {
      name: "Dark One's Own Luck",
      back: "short",
      back2024: "long",
      of: [
        once("Warlock", 6, { sub: true, ed: "classic" }),
        { cls: "Warlock", from: 6, sub: true, ed: "one", max: byMod("cha") },
      ],
    },
  },
  "hurl-through-hell": { uses: { name: "Hurl Through Hell", back: "long", of: [once("Warlock", 14, { sub: true })] } },

  // what changes a turn
  rage: {
    uses: { name: "Rage", column: "rages", back: "long", back2024: "short1" },
    slot: "bonus",
    effect: "rage",
    res: ["rage"],
  },
  "reckless-attack": { slot: "free" },
  "quickened-spell": { slot: "bonus", effect: "metamagic" },
  "twinned-spell": { slot: "free", effect: "metamagic" },
  "steady-aim": { slot: "bonus", effect: "aim" },
  "extra-attack": { slot: "passive", effect: "attacks-per-action" },
  "cunning-action": { slot: "passive", effect: "bonus-copies", grants: ["dash", "disengage", "hide"] },
  "nimble-escape": { slot: "passive", effect: "bonus-copies", grants: ["disengage", "hide"] },
  flurry: { columns: ["Martial Arts"], slot: "bonus", kind: "attack", effect: "flurry", res: FOCUS, targets: 2 },
  "patient-defense": { slot: "bonus", effect: "disengage-dodge", res: FOCUS },
  "step-of-the-wind": { slot: "bonus", effect: "dash-disengage", res: FOCUS },
  "uncanny-dodge": { slot: "reaction", effect: "halve-damage" },
  "deflect-missiles": { slot: "reaction", lessens: deflection, against: "missiles" },
  "deflect-attacks": { slot: "reaction", lessens: deflection, against: "blows" },
  "giant-ancestry-stones-endurance": {
    slot: "reaction",
    lessens: ({ mods }) => `1d12${signed(mods.con ?? 0)}`,
  },
  "divine-spark": { slot: "action", effect: "divine-spark", res: CHANNEL },
  "turn-undead": { slot: "action", kind: "save", effect: "turn-undead", res: CHANNEL },
  "preserve-life": { slot: "action", kind: "heal", effect: "preserve-life", res: CHANNEL },

  // what a hit deals besides, once a turn
  "divine-strike": { hurts: ({ level }) => (level >= 14 ? "2d8" : "1d8") },
  "primal-strike": { hurts: ({ level }) => (level >= 15 ? "2d8" : "1d8") },
  "brutal-strike": { hurts: ({ level }) => (level >= 17 ? "2d10" : "1d10") },
  "hunters-prey": { hurts: () => "1d8" },
  lifedrinker: { hurts: () => "1d6" },
  frenzy: { hurts: ({ level }) => (level >= 16 ? "4d6" : level >= 9 ? "3d6" : "2d6") }, // 2024

  // species traits; their level is the character's
  "breath-weapon": {
    hurts: ({ level, ed }) => {
      const grown = (ed === "one" ? [5, 11, 17] : [6, 11, 16]).filter((from) => level >= from).length;
      return ed === "one" ? `${1 + grown}d10` : `${2 + grown}d6`;
    },
    slot: "action",
    kind: "save",
  },

  "relentless-endurance": { endures: true },

  // dice that a class table tells
  "sneak-attack": { columns: ["Sneak Attack"] },
  "martial-arts": { columns: ["Martial Arts"] },

  // spells and creatures
  shield: { slot: "reaction", effect: "ac+5", spell: true },
  "healing-word": { slot: "bonus", kind: "heal", effect: "heal", spell: true },
  "misty-step": { slot: "bonus", effect: "teleport", spell: true, ft: 30 },
  multiattack: { slot: "action", effect: "multiattack" },
};

/** Names of other printings, as slugs. */
const ALIAS = new Map<string, ScriptKey>([
  ["flurry-of-blows", "flurry"],
  ["two-extra-attacks", "extra-attack"],
  ["three-extra-attacks", "extra-attack"],
  ["extra-attack-2", "extra-attack"],
  ["extra-attack-3", "extra-attack"],
  ["channel-divinity-turn-undead", "turn-undead"],
  ["channel-divinity-preserve-life", "preserve-life"],
]);

/** What the rules know of a feature by its name, in either printing; null for nothing. */
export function featureRule(name: string | null | undefined): FeatureRule | null {
  const key = slug(name);
  const known = ALIAS.get(key) ?? key;
  return Object.hasOwn(FEATURES, known) ? FEATURES[known]! : null;
}

/** The scripted feature that a name means, in either printing; "" for none. */
export function scriptKey(name: string | null | undefined): ScriptKey | "" {
  const key = slug(name);
  const known = ALIAS.get(key);
  if (known) return known;
  return featureRule(name)?.effect ? (key as ScriptKey) : "";
}
