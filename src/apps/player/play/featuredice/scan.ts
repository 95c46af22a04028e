// The dice of a text that grow with the level or have something added to them.
import { tableNum } from "../../../../rules/tables";
import { abilityOf, bonusAt, levelOf, type Reader, withBonus } from "./sums";

/** Dice as a text prints them. */
interface Dice {
  expr: string;
  n: number;
  faces: number;
  at: number; // where they begin and end in the text
  end: number;
  level: number | null; // from which they count; null for none named
  isGrowth: boolean; // what other dice grow by: "increases by 1d6"
  isWord: boolean; // "a d6"
}

const DICE = /\b(?:(\d{1,2})d(\d{1,3})|[Aa]n?\sd(\d{1,3})(?!\s(?:rolls?|results?|tests?|with)\b))\b/g;
const GROWS_BY = /\bincreases? by\s*$/i;
const FROM_LEVEL =
  /^(?:\s+[\w'’]+){0,2}?\s+(?:at|when you reach|once you reach|upon reaching)\s+(?:[\w'’]+\s+)?(?:levels?\s+(\d{1,2})|(\d{1,2})(?:st|nd|rd|th)\s+level)\b/i;

/** "5 (2d10)" */
const STEP =
  /\b(\d{1,2})(?:st|nd|rd|th)?(?:\s+level)?\s*\(\s*\d{0,3}d\d{1,3}(?:\s*(?:,|or\b|and\b)\s*\d{0,3}d\d{1,3})*\s*\)/g;

/** Longer than any sentence of a rules text. */
const SENTENCE = 800;

/** Levels with their dice in brackets, in a sentence that speaks of levels. */
function stepsIn(text: string) {
  return [...text.matchAll(STEP)]
    .map((found) => ({ level: Number(found[1]), at: found.index, end: found.index + found[0].length }))
    .filter(({ at, end }) => {
      const before = text.slice(Math.max(0, at - SENTENCE), at);
      return /\blevels?\b/i.test(before.slice(before.lastIndexOf(".") + 1) + text.slice(at, end));
    });
}

function diceIn(text: string): Dice[] {
  const steps = stepsIn(text);
  let next = 0;
  return [...text.matchAll(DICE)].map((found): Dice => {
    const [all, n = "1", faces, wordFaces] = found;
    const [at, end] = [found.index, found.index + all.length];
    while (steps[next] && steps[next]!.end <= at) next++;
    const step = steps[next];
    const isGrowth = GROWS_BY.test(text.slice(Math.max(0, at - 20), at));
    let level = step && step.at <= at ? step.level : null;
    if (level === null && !isGrowth) {
      const after = FROM_LEVEL.exec(text.slice(end, end + 80));
      if (after) level = Number(after[1] ?? after[2]);
    }
    const sides = Number(faces ?? wordFaces);
    return { expr: `${+n}d${sides}`, n: +n, faces: sides, at, end, level, isGrowth, isWord: faces === undefined };
  });
}

/** Dice that are one thing at different levels. */
function familiesOf(dice: readonly Dice[]): Dice[][] {
  const steps = dice.filter(({ level }) => level !== null);
  if (!steps.length) return [];
  const sizes = steps.map(({ faces }) => faces);
  const [smallest, largest] = [sizes.reduce((a, b) => Math.min(a, b)), sizes.reduce((a, b) => Math.max(a, b))];
  const startsSmaller = dice.some(({ level, n, faces }) => level === null && n === 1 && faces < smallest);
  // A die that grows, "a d6, a d8 at 5th level"; else more and more dice of one size.
  if (steps.every(({ n }) => n === 1) && (smallest < largest || startsSmaller))
    return [dice.filter(({ level, n, faces }) => level !== null || (n === 1 && faces <= largest))];
  const bySize = new Map(sizes.map((size): [number, Dice[]] => [size, []]));
  for (const one of dice) bySize.get(one.faces)?.push(one);
  return [...bySize.values()];
}

/** Those of a family that count at this level. */
function heldOf(family: readonly Dice[], level: number): Dice[] {
  let best: number | null = null;
  for (const { level: from } of family) if (from !== null && from <= level && from >= (best ?? 0)) best = from;
  return family.filter((one) => (best === null ? one.level === null && !one.isGrowth : one.level === best));
}

const COUNTED =
  /\ba number of d(\d{1,3})s equal to your (?:(proficiency bonus)|(strength|dexterity|constitution|intelligence|wisdom|charisma) modifier|(rage damage bonus)|([a-z]+) level)\b/gi;

/**
 * Hands over each roll that a text gives the character now. `spoken` gathers the dice that are dealt with, whether or not
 * they count at this level.
 */
export function scanDice(text: string, reader: Reader, spoken: Set<string>, put: (expr: string) => void): void {
  const dice = diceIn(text);
  const grown = new Set<Dice>();
  for (const family of familiesOf(dice)) {
    for (const one of family) {
      grown.add(one);
      spoken.add(one.expr);
    }
    const held = heldOf(family, reader.level);
    // What is added is said once, mostly beside the first dice.
    let bonus: number | null = null;
    for (const { end } of [...held, ...family]) bonus ??= bonusAt(text, end, reader);
    for (const { expr } of held) put(withBonus(expr, bonus ?? 0));
  }
  for (const one of dice) {
    if (grown.has(one)) continue;
    const bonus = bonusAt(text, one.end, reader);
    if (bonus !== null || one.isGrowth) spoken.add(one.expr);
    if (bonus !== null || (one.isWord && !one.isGrowth)) put(withBonus(one.expr, bonus ?? 0));
  }
  for (const [, faces, byProf, ability, byRage, word = ""] of text.matchAll(COUNTED)) {
    if (/^(?:spell|slot)$/i.test(word)) continue;
    spoken.add(`1d${faces}`);
    const count = byProf
      ? reader.s.prof
      : ability
        ? Math.max(1, reader.s.mods[abilityOf(ability)] ?? 0)
        : byRage
          ? (tableNum(reader.cls, "Rage Damage", reader.level) ?? 0)
          : levelOf(word, reader);
    if (count > 0) put(`${count}d${faces}`);
  }
}
