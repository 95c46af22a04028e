// Which names a text can link to, and when a mention counts. Many are ordinary words: "Light", "Shield" and "Hide" must not
// turn every use of the word into a link.

import type { KindId, LinkDictRow } from "../../../reading/links";
import type { CorpusEntry } from "../corpus";
import { withoutBrackets } from "./entries";

const words = (list: string): ReadonlySet<string> => new Set(list.split(",").map((name) => name.trim()));

/** Rules that a text means in any letter case. */
const RULES_ANY_CASE = words(
  `difficult terrain, bright light, dim light, heavily obscured, lightly obscured, temporary hit points,
  death saving throw, critical hit, long rest, short rest, unarmed strike, carrying capacity, breaking objects,
  heroic inspiration, knocking out a creature, passive perception, spellcasting focus, high jump, long jump,
  hit point dice, damage threshold, improvised weapons, armor training`,
);

/** Rules whose names stand in every other sentence, or mean a spell where they have a capital. */
export const RULES_NEVER = words(
  `action, adventure, ally, campaign, creature, damage, enemy, monster, object, spell, target, weapon, save, size, speed,
  skill, encounter, hazard, healing, curses, illusions, possession, proficiency, round down, stat block, character sheet,
  player character, nonplayer character, magical effect, per day, experience points, alignment, attitude, condition,
  weapon attack, spell attack, attack roll, damage roll, saving throw, ability check, hit points, initiative, expertise,
  dead, stable, friendly, hostile, indifferent, cantrip, flying, swimming, climbing, crawling, jumping, madness,
  shape shifting, shape-shifting, simultaneous effects, difficulty class, d20 test, darkness`,
);

/** Spells of one word that is a word for other things too. */
const SPELLS_COMMON = words(
  `light, shield, fly, sleep, command, bane, bless, wish, haste, slow, fear, message, alarm, guidance, resistance, shatter,
  darkness, daylight, heal, harm, jump, knock, silence, suggestion, teleport, gate, confusion, invisibility, identify,
  mending, sanctuary, heroism, levitate, blur, entangle, aid, friends, maze, regenerate, imprisonment, divination,
  contagion, polymorph, banishment, seeming, mislead, commune, scrying, sequester, foresight, feeblemind, weird, glibness,
  fog, grease, hex, enthrall, eyebite, telekinesis, symbol, shapechange, clone, etherealness, catapult, longstrider,
  augury, barkskin, darkvision, resurrection, reincarnate, revivify, tongues, counterspell, stoneskin, thaumaturgy,
  druidcraft, prestidigitation, creation, earthquake, sunbeam, sunburst, nondetection, passwall, disintegrate, dominate`,
);

/** Spells of several words that say something by themselves. */
const SPELLS_TITLE = words(
  `magic weapon, magic circle, true strike, protection from energy, find traps, dancing lights, mage hand, minor illusion`,
);

/** When a mention of a name counts; empty for never. `size`: its words. */
type Rule = (name: string, size: number) => string;

const ANY_CASE = "ci";
const TITLE = "title";

const titleOfSeveral: Rule = (_, size) => (size > 1 ? TITLE : "");

const RULES: Readonly<Record<KindId, Rule>> = {
  condition: () => ANY_CASE,
  disease: () => ANY_CASE,
  action: (_, size) => (size > 1 ? ANY_CASE : "suffix:action"),
  rule: (name) => (RULES_ANY_CASE.has(name) ? ANY_CASE : RULES_NEVER.has(name) ? "" : TITLE),
  spell(name, size) {
    if (size > 1) return SPELLS_TITLE.has(name) ? TITLE : ANY_CASE;
    return SPELLS_COMMON.has(name) ? `${TITLE}|suffix:spell` : ANY_CASE;
  },
  item: (name, size) => (size > 2 && / of /.test(name) ? ANY_CASE : TITLE),
  monster: () => TITLE,
  class: () => TITLE,
  species: () => TITLE,
  feat: (_, size) => (size > 1 ? TITLE : "suffix:feat"),
  background: () => "suffix:background",
  option: titleOfSeveral,
  feature: titleOfSeveral,
  subclass: titleOfSeveral,
  table: () => "",
};

/** Every name that a text can link to, without what stands in brackets or at its end in parentheses. */
export function linkRows(entries: readonly CorpusEntry[]): LinkDictRow[] {
  return entries.flatMap(({ id, kind, name, group }): LinkDictRow[] => {
    const bare = withoutBrackets(name);
    const phrase = (bare.endsWith(")") && bare.includes("(") ? bare.slice(0, bare.lastIndexOf("(")) : bare).trim();
    if (!/^[a-z]/i.test(phrase)) return [];
    const rule = RULES[kind](phrase.toLowerCase(), phrase.split(/\s+/).length);
    return rule ? [[phrase, id, kind, rule, group]] : [];
  });
}
