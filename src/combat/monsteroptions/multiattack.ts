// How many attacks a Multiattack gives. Stat blocks tell it in a sentence, with variants after "or", "if" and "alternatively".
import { asText } from "../../core/read";

const NUMBERS = ["one", "two", "three", "four", "five", "six", "seven", "eight"];
const NUMBER = NUMBERS.join("|");
const COUNT = `${NUMBER}|\\d+|an?`;

/** The value of a number word, of digits, or of "a". */
const numberOf = (word: string) => NUMBERS.indexOf(word.toLowerCase()) + 1 || Number(word) || 1;

const without = (text: string, aside: RegExp) => text.replace(aside, " ");

/** Whether a clause holds only under a condition. What stands in brackets, and "if available", does not count. */
const isConditional = (clause: string) =>
  /\b(?:if|while|when)\b/i.test(without(without(clause, /\([^)]*\)/g), /,? if available\b/gi));

/** How many attacks and uses a Multiattack's text gives, at least 1. */
export function multiattackCount(text: string | null | undefined): number {
  const counted = asText(text)
    .split(/\.\s+/)
    .filter((sentence) => /\b(?:makes?|uses)\b/.test(sentence));
  let count = 0;
  counted.forEach((sentence, i) => {
    if (i === 0) count = sentenceCount(sentence);
    else if (isConditional(sentence)) return;
    else if (continues(sentence)) count += sentenceCount(sentence);
    else count = Math.max(count, sentenceCount(sentence));
  });
  return Math.max(1, count);
}

/** Whether a later sentence tells more of the same Multiattack, rather than another one to choose. */
function continues(sentence: string): boolean {
  if (/\balternatively\b|^\s*or\b/i.test(sentence)) return false;
  return /\b(?:then|also) (?:makes?|uses)\b/i.test(sentence) || !/\bmakes?\b/i.test(sentence);
}

/** An "or" between whole alternatives; the one of "one Slam or Gore attack" stands between names. */
const OR = new RegExp(`,\\s*or\\b|\\bor\\s+(?=(?:it|they|she|he|either|makes?|${NUMBER}|an?)\\s)`, "i");

/** The most that any of a sentence's alternatives gives. */
function sentenceCount(sentence: string): number {
  const [first = "", ...others] = sentence.split(OR);
  const pieces = others.length && first.includes(",") && !/\band\b/i.test(first) ? first.split(",") : [];
  const choices = pieces.length && pieces.every((piece) => partCount(piece) > 0) ? pieces : [first];
  return Math.max(...[...choices, ...others.filter((other) => !isConditional(other))].map(partCount));
}

const IN_ALL = new RegExp(`\\bmakes? (${NUMBER}|\\d+) (?:\\S+ ){0,3}?attacks?:`, "i");
const COUNTED = new RegExp(`\\b(${NUMBER})(?: \\S+){0,4}? attacks?\\b`, "gi");
const SINGLE = /(?:^|\bmakes? |\band )\s*an?(?: \S+){0,4}? attack\b/gi;
const MADE = new RegExp(`\\bmakes? (${COUNT})\\b`, "i");
const USES = /\b(or )?uses (?:its |either )?[A-Z][^,.;]*/g;

function partCount(part: string): number {
  const all = IN_ALL.exec(part)?.[1];
  if (all) return numberOf(all) + usesCount(part);
  const counted = [...part.matchAll(COUNTED)].reduce((sum, found) => sum + numberOf(found[1]!), 0);
  const attacks = counted + [...part.matchAll(SINGLE)].length;
  return (attacks || numberOr0(MADE.exec(part)?.[1])) + usesCount(part);
}

const numberOr0 = (word: string | undefined) => (word ? numberOf(word) : 0);

/** Abilities that the Multiattack uses beside its attacks. */
function usesCount(part: string): number {
  const times = (use: string) => (/\bthree times\b/i.test(use) ? 3 : /\btwice\b/i.test(use) ? 2 : 1);
  return [...part.matchAll(USES)].reduce((sum, [use, or]) => sum + (or ? 0 : times(use)), 0);
}

/** The Multiattack that a stat block has only in its prose, or null. */
export function proseMultiattack(actions: string | null | undefined): { text: string; n: number } | null {
  const text = /\bMultiattack[.:]([^.]*)/i.exec(asText(actions))?.[1]?.trim();
  if (!text) return null;
  if (/\bmakes?\b/i.test(text)) return { text, n: multiattackCount(text) };
  // Short notes, such as "Two Sting strikes, or one Sting + Web Shot".
  const pieces = text.split(/,? or /i, 1)[0]!.split(/\+|,|\band\b/i);
  const counts = pieces
    .filter((piece) => piece.trim())
    .map((piece) => new RegExp(`^\\s*(${NUMBER}|\\d+)\\b`, "i").exec(piece));
  return {
    text,
    n: Math.max(
      1,
      counts.reduce((sum, found) => sum + numberOf(found?.[1] ?? "one"), 0),
    ),
  };
}
