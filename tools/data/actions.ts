// The lines of a creature's actions: attacks, saves and Multiattack are worded from their figures, so that every
// creature's lines read alike and the combat rules can read them back.
import { ABILITY, DAMAGE } from "../../src/apps/codex/vocabulary";
import type { DamageRow, MonsterAttackRow } from "../../src/catalogue/rows";
import { ABILS } from "../../src/core/board/limits";
import type { AbilityCode } from "../../src/core/board/types";
import {
  type Card,
  fault,
  field,
  hasField,
  oneOf,
  splitList,
  textMissing,
  textOf,
  type Words,
  type Year,
} from "./cards";
import type { Bestiary } from "./monsters";
import { capital, diceWithAverage, listed, NUMBER_WORDS } from "./words";

/** The creature whose parts are read. */
export interface Creature {
  card: Card;
  year: Year;
  called: string; // "dragon": how its texts speak of it
  /**
   * partText looks up `book.shared` by the lower-case name of the part, without its prefix and
   * without a bracketed ending.
   */
  book: Bestiary;
}

interface Damage extends DamageRow {
  dice: string;
  /**
   * Null for "varied" in the source; the wording then leaves the type out.
   */
  type: string | null;
  joined: "" | "or" | "plus";
  when: string; // "if used with two hands"
}

interface Save {
  ability: AbilityCode;
  dc: number;
  half: boolean;
}

/**
 * An attack wins over a save. With both, the kind is "attack", `dc` is null and `halfOnSave`
 * false, and the save shows only in the text. A value without a signed number makes `hit` NaN,
 * which attackLine reports as a fault when partText calls it. Of the damage, only dice and type
 * reach `dmg`; how the groups join, and on what condition, stands in the text alone.
 */
export function actionRow(part: Card, creature: Creature): MonsterAttackRow {
  const { year } = creature;
  const attack = field(part, "attack", year);
  const save = saveOf(part, "save", year);
  const damage = damageOf(part, "damage", year);
  return {
    name: part.name,
    kind: attack ? "attack" : save ? "save" : "other",
    hit: attack ? Number(/[+-]\d+/.exec(attack)?.[0] ?? Number.NaN) : null,
    dc: !attack && save ? { abil: save.ability, val: save.dc } : null,
    dmg: damage.map(({ dice, type }) => ({ dice, type })),
    halfOnSave: !attack && save?.half === true,
    text: partText(part, creature),
  };
}

const PREFIX = /^(Trait|Bonus Action|Reaction|Legendary|Mythic): /;
/**
 * "Legendary: Tail (Costs 2 Actions)" becomes "Tail".
 */
const bareName = (name: string): string => name.replace(PREFIX, "").replace(/ \(.*$/, "");

/** Figures of a trait or action that only its text uses. */
const FIGURES = ["damage", "feet", "amount", "time", "size", "with"];

/** The text of a trait or action: the line from its figures, then what was written for it or for all of its name. */
export function partText(part: Card, creature: Creature): string {
  const { year, book, called } = creature;
  const save = saveOf(part, "save", year);
  // textOf asks here first and turns to the fields of its own card on null. For a shared text that
  // card is the template, so the creature's figures must come from the last line here.
  const words: Words = (name) => {
    if (name === "name") return called;
    if (name === "dc") return save ? String(save.dc) : null;
    if (name === "save") return save ? `DC ${save.dc} ${ABILITY[save.ability]} saving throw` : null;
    if (name === "damage") return damageWords(damageOf(part, "damage", year), year) || null;
    return field(part, name, year);
  };
  // The values are dropped. The calls only put the names in `part.read`, or checkFields would
  // report these figures wherever the text doesn't use them.
  for (const figure of FIGURES) field(part, figure, year);
  const own = textOf(part, year, words);
  // The first kind that applies ends the search, so a part with an attack never gets a save line
  // as well.
  const line = attackLine(part, creature) ?? multiattackLine(part, creature) ?? saveLine(part, creature);
  const template = book.shared.get(bareName(part.name).toLowerCase());
  // A figure that the shared text needs and the creature lacks is the creature's fault.
  const asked = template && {
    ...template,
    file: part.file,
    line: part.line,
    name: `${creature.card.name}, ${part.name}`,
  };
  const common = own || line || !asked ? "" : textOf(asked, year, words);
  // An empty shared text is reported on its own card. As textMissing keeps one entry for a file
  // and line, many creatures that lack the same text count once.
  if (template && !own && !line && !common) textMissing(template);
  else if (!own && !line && !common)
    textMissing(
      part.line === creature.card.line
        ? { ...part, name: `${creature.card.name}, ${bareName(part.name)}` }
        : named(part, creature),
    );
  if (own.includes("TODO")) textMissing(named(part, creature));
  return [line, own.replace(/\s*TODO.*$/s, ""), common].filter(Boolean).join(" ");
}

const named = (part: Card, creature: Creature): Card => ({ ...part, name: `${creature.card.name}, ${part.name}` });

/** "melee +12, reach 10 ft., one creature" with its damage and what comes with a hit. */
function attackLine(part: Card, creature: Creature): string | null {
  const { year, called } = creature;
  const value = field(part, "attack", year);
  if (!value) return null;
  // "melee or ranged +5" is read in full although "melee" is tried first: a sign and number must
  // follow, which sends the match on to the longer choice.
  const [, kind = "", spell, bonus = "", note = "", rest = ""] =
    /^(melee|ranged|melee or ranged)( spell)? ([+-]\d+)( \([^)]*\))?, (.+)$/.exec(value) ?? [];
  if (!bonus) fault(part, `attack "${value}" does not read like "melee +5, reach 5 ft."`);
  // "reach 10 ft., one creature" splits into "reach 10 ft." and "one creature". If the first
  // pattern failed, `rest` is empty and the line gets this second fault too, since a fault is only
  // noted and the reading goes on.
  const [, distance = rest, target] = /^((?:reach|range) [^,]*ft\.)(?:, (.+))?$/.exec(rest) ?? [];
  if (!/ft\.$/.test(distance)) fault(part, `attack "${value}" names no reach or range in "ft."`);
  const damage = damageWords(damageOf(part, "damage", year), year);
  // Without a target, 2014 says "one target", while 2024 adds nothing and lets the stop of "ft."
  // end the sentence.
  const opening =
    year === 2014
      ? `${capital(kind).replace("or ranged", "or Ranged")} ${spell ? "Spell" : "Weapon"} Attack: ${bonus} to hit${note}, ${distance}, ${target ?? "one target"}.`
      : `${capital(kind).replace("or ranged", "or Ranged")} Attack Roll: ${bonus}${note}, ${distance}${target ? `, ${target}.` : ""}`;
  // An attack without damage ends in "Hit:", which the sentences added below or the part's own
  // text then complete. Each of the three helpers gives "" or a sentence with a space before it.
  const hit = damage ? ` Hit: ${capital(damage)}.` : " Hit:";
  return opening + hit + grapple(part, year, called) + prone(part, year) + saveAfterHit(part, year);
}

/** "14, restrained": the escape DC, and that the grapple restrains */
function grapple(part: Card, year: Year, called: string): string {
  // The order is fixed: DC, "restrained", then a verb. splitList drops empty entries, so the verb
  // can't be given without "restrained" before it.
  const [dc, restrained, holds] = splitList(field(part, "grapple", year));
  if (!dc) return "";
  if (restrained && restrained !== "restrained") fault(part, `grapple "${restrained}" is not "restrained"`);
  const held =
    year === 2014
      ? `The target is grappled (escape DC ${dc}).`
      : `The target has the Grappled condition (escape DC ${dc}).`;
  // For a dragon in 2014, "14, restrained, bite" ends with "Until this grapple ends, the target is
  // restrained and the dragon can't bite another target."
  const more = [
    restrained && (year === 2014 ? "the target is restrained" : "the target has the Restrained condition"),
    holds && `the ${called} can't ${holds} another target`,
  ].filter(Boolean);
  return ` ${held}${more.length ? ` Until this grapple ends, ${more.join(" and ")}.` : ""}`;
}

/** "STR 11": the save against falling prone; "yes" when there is none */
function prone(part: Card, year: Year): string {
  const value = field(part, "knocks prone", year);
  if (!value) return "";
  if (value === "yes") return year === 2014 ? " The target is knocked prone." : " The target has the Prone condition.";
  // Not null here: saveOf gives null only for an empty or absent value and for "yes", and both
  // have returned above.
  const save = saveOf(part, "knocks prone", year)!;
  return ` If the target is a creature, it must succeed on a DC ${save.dc} ${ABILITY[save.ability]} saving throw or be knocked prone.`;
}

/** "CON 11, half" with "then": damage that a save after the hit halves or averts */
function saveAfterHit(part: Card, year: Year): string {
  // Both fields have names apart from "save" and "damage", as the same part already uses "damage"
  // for the hit itself.
  const save = saveOf(part, "hit save", year);
  if (!save) return "";
  const damage = damageWords(damageOf(part, "save damage", year), year);
  return ` The target must make a DC ${save.dc} ${ABILITY[save.ability]} saving throw, taking ${damage} on a failed save${save.half ? ", or half as much damage on a successful one" : ""}.`;
}

/** A save against damage: "save: DEX 19, half", "damage", and "area" or "targets". */
function saveLine(part: Card, creature: Creature): string | null {
  const { year } = creature;
  const save = saveOf(part, "save", year);
  // Without damage, or without an area or targets, there is no line, and the part's text has to
  // word the save.
  if (!save || !hasField(part, "damage") || !(hasField(part, "area") || hasField(part, "targets"))) return null;
  const damage = damageWords(damageOf(part, "damage", year), year);
  const area = field(part, "area", year);
  const [size = "", wide] = (area ?? "").split(/, /);
  const targets = field(part, "targets", year);
  if (year === 2014) {
    const who = targets ? capital(targets) : `Each creature in a ${size}${wide ? ` that is ${wide}` : ""}`;
    return `${who} must make a DC ${save.dc} ${ABILITY[save.ability]} saving throw, taking ${damage} on a failed save${save.half ? ", or half as much damage on a successful one" : ""}.`;
  }
  // "90-foot line, 5 feet wide" becomes "90-foot-long, 5-foot-wide Line"; in 2014 the same value
  // reads "90-foot line that is 5 feet wide".
  const where = wide
    ? `${size.replace(" line", "-long")}, ${wide.replace(/^(\d+) feet wide$/, "$1-foot-wide")} Line`
    : size;
  const who = targets ?? `each creature in a ${where}`;
  return `${ABILITY[save.ability]} Saving Throw: DC ${save.dc}, ${who}. Failure: ${capital(damage)}.${save.half ? " Success: Half damage." : ""}`;
}

/** "1 Bite, 2 Claw or 2 Longbow", with "first: Frightful Presence" for what may come before */
function multiattackLine(part: Card, creature: Creature): string | null {
  const value = field(part, "attacks", creature.year);
  if (!value) return null;
  // Read only once "attacks" is there, so a lone "first" is reported by checkFields unless a text
  // asks for it.
  const first = field(part, "first", creature.year);
  // "or" is split before the commas: "1 Bite, 2 Claw or 2 Longbow" is a choice between Bite with
  // Claw, and Longbow. An attack's name must therefore not contain " or ".
  const choices = value.split(" or ").map((choice) =>
    listed(
      splitList(choice).map((one) => {
        const [, count = "", name = ""] = /^(\d) (.+)$/.exec(one) ?? [];
        // Names are compared without prefix and brackets, so "2 Claw" also finds a part called
        // "Claw (Bear Form Only)".
        const known = ["melee", "ranged", "", ...creature.card.parts.map((p) => bareName(p.name))];
        if (!count || !known.includes(name))
          fault(part, `"${one}" does not read like "2 Claw" with one of its attacks`);
        return `${NUMBER_WORDS[Number(count)]} ${name} attack${count === "1" ? "" : "s"}`;
      }),
    ),
  );
  const makes = `makes ${choices.join(", or ")}.`;
  return first ? `The ${creature.called} can use its ${first}. It then ${makes}` : `The ${creature.called} ${makes}`;
}

/** "DEX 19, half" */
function saveOf(part: Card, name: string, year: Year): Save | null {
  const value = field(part, name, year);
  // "yes" stands for an effect without a save, as prone uses it.
  if (!value || value === "yes") return null;
  const [, ability = "", dc = "", half] = /^([A-Z]{3}) (\d+)(, half)?$/.exec(value) ?? [];
  if (!dc) fault(part, `${name} "${value}" does not read like "DEX 19" or "DEX 19, half"`);
  // A malformed value is reported but still gives a save, with DC 0, so callers need to test only
  // for null.
  return { ability: oneOf(part, "the ability", ability as AbilityCode, ABILS), dc: Number(dc), half: Boolean(half) };
}

/** "1d8+3 slashing or 1d10+3 slashing if used with two hands + 2d6 fire" */
function damageOf(part: Card, name: string, year: Year): Damage[] {
  const value = field(part, name, year);
  if (!value) return [];
  // The " + " put in front lets the first group be read like the rest. The split needs a space
  // before the sign and a digit after it, so "1d8+3" stays whole. The example above gives "+ 1d8+3
  // slashing", "or 1d10+3 slashing if used with two hands" and "+ 2d6 fire".
  return ` + ${value}`
    .split(/ (?=(?:\+|or) \d)/)
    .filter((group) => group.trim())
    .map((group, i) => {
      const [, join = "", dice = "", type = "", when = ""] = /^(\+|or) (\S+) (\w+)(?: (.+))?$/.exec(group.trim()) ?? [];
      // Dice may also be a flat number, such as "5". The type is checked only if the dice are
      // right, so that one bad group isn't reported twice.
      if (!/^\d+(d\d+([+-]\d+)?)?$/.test(dice)) fault(part, `damage "${group.trim()}" does not read like "2d6+3 fire"`);
      else oneOf(part, "the damage type", type, [...DAMAGE, "varied"]);
      return { dice, type: type === "varied" ? null : type, joined: i === 0 ? "" : join === "+" ? "plus" : "or", when };
    });
}

/**
 * Gives "" for no groups, which the callers test for. In the example of damageOf, the fire damage
 * follows a group with a condition and so begins with ", plus" instead of " plus".
 */
function damageWords(groups: readonly Damage[], year: Year): string {
  return groups
    .map((g, i) => {
      const type = g.type === null ? "" : `${year === 2024 ? capital(g.type) : g.type} `;
      const words = `${diceWithAverage(g.dice)} ${type}damage${g.when ? ` ${g.when}` : ""}`;
      const pause = g.when || groups[i - 1]?.when ? "," : ""; // a condition holds for its own damage alone
      return g.joined === "or" ? `, or ${words}` : g.joined === "plus" ? `${pause} plus ${words}` : words;
    })
    .join("");
}
