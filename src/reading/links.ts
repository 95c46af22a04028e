// Names and dice inside a record's text. Both readers cut the text into pieces that make up the whole again. A text may come
// from a stranger and be as long as a link can carry: no pattern here ever looks at a stretch twice.
import type { RenderContext } from "./prose";

/** What there is to look up, in the order shown. */
export type KindId =
  | "spell"
  | "monster"
  | "item"
  | "condition"
  | "rule"
  | "action"
  | "class"
  | "subclass"
  | "feature"
  | "species"
  | "background"
  | "feat"
  | "option"
  | "disease"
  | "table";

/** A name that texts can link to: the words, the entry, its kind, when a mention counts, and the entry's group or "". */
export type LinkDictRow = [phrase: string, id: number, kind: KindId, rule: string, group: string];

/** An entry that a phrase may mean. */
export interface LinkCandidate {
  words: string[]; // the name as written
  id: number;
  kind: KindId;
  rule: string; // "ci", "title" or "suffix:spell"; with "|" between them, any one of these
  group: string;
}

/** Every phrase, ready to be found in a text. */
export interface Linker {
  phrases: Map<string, LinkCandidate[]>; // the likeliest kind first
  firsts: Map<string, number>; // each word that begins one, and the words of the longest that it begins, at most 8
}

export type TextPiece = { t: "text"; s: string };
export type LinkPiece = { t: "link"; s: string; id: number; kind: KindId };
export type DicePiece = { t: "dice"; s: string; expr: string }; // `expr`: what to roll

/** A piece of a text; `s` is the text as written. */
export type TextSpan = TextPiece | LinkPiece | DicePiece;

// ---------------------------------------------------------------- the phrases

/** Of several things of one name, a text means the first of these. */
const LIKELIEST: readonly KindId[] = [
  "condition",
  "action",
  "rule",
  "disease",
  "spell",
  "class",
  "species",
  "feat",
  "background",
  "option",
  "subclass",
  "feature",
  "item",
  "monster",
  "table",
];

const MOST_WORDS = 8;

/** A word as phrases are compared by. */
const reduce = (word: string): string =>
  word
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[^a-z0-9'-]+/g, "");

/** Prepares the dictionary. Once a load, not once a record. */
export function makeLinker(dictionary: readonly LinkDictRow[] | null | undefined): Linker {
  const phrases = new Map<string, LinkCandidate[]>();
  const firsts = new Map<string, number>();
  for (const [phrase, id, kind, rule, group] of dictionary ?? []) {
    const words = phrase.split(/\s+/).filter(Boolean);
    const keys = words.map(reduce);
    const [key, first = ""] = [keys.join(" "), keys[0]];
    if (!key.trim()) continue;
    const candidates = phrases.get(key) ?? [];
    candidates.push({ words, id, kind, rule, group });
    phrases.set(key, candidates);
    firsts.set(first, Math.min(Math.max(firsts.get(first) ?? 0, words.length), MOST_WORDS));
  }
  for (const list of phrases.values()) list.sort((a, b) => LIKELIEST.indexOf(a.kind) - LIKELIEST.indexOf(b.kind));
  return { phrases, firsts };
}

// ---------------------------------------------------------------- names in a text

interface Word {
  start: number;
  end: number; // without the ending of a possessive
  over: number; // with it
  key: string; // reduced, without it
  whole: string; // reduced, with it
}

/** Several words of a text that may be a name. */
interface Mention {
  text: string;
  start: number;
  end: number;
  size: number; // words
  isListed: boolean; // the text is a list of names, where none begins a sentence
}

type LinkContext = Pick<RenderContext, "self" | "group" | "seen" | "only">;

/** Finds the names in a text. Each entry is linked once a record, which is what `seen` remembers, and none to itself. */
export function linkify(
  linker: Linker | null,
  text: string | null | undefined,
  context: LinkContext,
): (TextPiece | LinkPiece)[] {
  const whole = text ?? "";
  if (!linker?.phrases.size || !whole) return [{ t: "text", s: whole }];
  const words = wordsOf(whole);
  const pieces: (TextPiece | LinkPiece)[] = [];
  let done = 0;
  for (let k = 0; k < words.length; ) {
    const found = longestName(linker, whole, words, k, context);
    if (!found) {
      k += 1;
      continue;
    }
    const { mention, target } = found;
    k += mention.size; // a name's words are never tried as shorter names
    if (target.id === context.self || context.seen.has(target.id)) continue;
    context.seen.add(target.id);
    if (mention.start > done) pieces.push({ t: "text", s: whole.slice(done, mention.start) });
    pieces.push({ t: "link", s: whole.slice(mention.start, mention.end), id: target.id, kind: target.kind });
    done = mention.end;
  }
  if (done < whole.length || !pieces.length) pieces.push({ t: "text", s: whole.slice(done) });
  return pieces;
}

function wordsOf(text: string): Word[] {
  return Array.from(text.matchAll(/[a-z][a-z0-9'‘’-]*/gi), ({ 0: word, index: start }) => {
    const over = start + word.length;
    const end = over - (/['’]s?$/.exec(word.slice(-2))?.[0].length ?? 0);
    const whole = reduce(word);
    return { start, end, over, key: end < over ? reduce(text.slice(start, end)) : whole, whole };
  });
}

/** The longest name that begins with word `k`. A possessive belongs to it inside ("Hunter's Mark"), never at its end. */
function longestName(
  { phrases, firsts }: Linker,
  text: string,
  words: readonly Word[],
  k: number,
  { group, only }: LinkContext,
): { mention: Mention; target: LinkCandidate } | null {
  const { whole, key } = words[k]!;
  const longest = firsts.get(whole) ?? (firsts.has(key) ? 1 : 0);
  if (!longest) return null;
  const run = words.slice(k, k + longest);
  const apart = run.findIndex((word, i) => i > 0 && !isNext(text, run[i - 1]!, word));
  for (let size = apart < 0 ? run.length : apart; size > 0; size -= 1) {
    const last = run[size - 1]!;
    const phrase = [...run.slice(0, size - 1).map((word) => word.whole), last.key].join(" ");
    const mention = { text, start: run[0]!.start, end: last.end, size, isListed: only !== undefined };
    const named = phrases.get(phrase)?.filter(({ kind }) => !only || kind === only) ?? [];
    const meant = named.filter((candidate) => isMeant(candidate, mention));
    const [likeliest] = meant;
    if (!likeliest) continue;
    const own = group && meant.find((other) => other.kind === likeliest.kind && other.group === group);
    return { mention, target: own || likeliest };
  }
  return null;
}

/** Whether one blank alone parts two words. */
const isNext = (text: string, word: Word, next: Word): boolean =>
  next.start === word.over + 1 && /[ \u00a0]/.test(text[word.over] ?? "");

const STARTS_SENTENCE = /^\s*$|[.!?:;\n]["”)]?\s*$/;

const isMeant = (candidate: LinkCandidate, mention: Mention): boolean =>
  candidate.rule.split("|").some((rule) => {
    if (rule === "ci") return true;
    return rule === "title" ? isTitle(candidate, mention) : isFollowedBy(rule.replace("suffix:", ""), mention);
  });

/**
 * Whether a mention has the capitals of the name. A single word has one at the start of any sentence, where it says nothing,
 * and within a longer name, where it says something else.
 */
function isTitle({ words }: LinkCandidate, { text, start, end, size, isListed }: Mention): boolean {
  const written = text.slice(start, end).split(/[ \u00a0]/);
  const hasCapitals = words.every((word, i) => !/^[A-Z]/.test(word) || /^[A-Z]/.test(written[i] ?? "A"));
  if (!hasCapitals || size > 1) return hasCapitals;
  const startsSentence = !isListed && STARTS_SENTENCE.test(text.slice(Math.max(0, start - 6), start));
  return !startsSentence && !isInName(text, start, end);
}

/** "a Fear Aura", "two Umbral Dagger attacks", "the Book of Shadows", "the Light property". */
function isInName(text: string, start: number, end: number): boolean {
  if (/^ (?:(?:of )?[A-Z][a-z]|property\b)/.test(text.slice(end, end + 10))) return true;
  const [, before] = /^(.*?)[A-Z][a-z'’]+ $/s.exec(text.slice(Math.max(0, start - 30), start)) ?? [];
  return before !== undefined && !STARTS_SENTENCE.test(before);
}

/** "the Hide action", "the Hide or Search action", "the Light cantrip". */
function isFollowedBy(word: string, { text, end }: Mention): boolean {
  const after = text.slice(end, end + 40).toLowerCase();
  const ending = word === "spell" ? "(?:spell|cantrip)" : word;
  return new RegExp(`^(?:\\s+${ending}\\b|(?:,\\s+\\w+)*,?\\s+or\\s+[a-z]+\\s+${word}\\b)`).test(after);
}

// ---------------------------------------------------------------- dice

const DICE = new RegExp(
  [
    // "2d6 + 3", "d20": a modifier that runs on into a word is none.
    "\\b(?<term>\\d{1,2}d\\d{1,3}|d(?:4|6|8|10|12|20|100))(?:\\s{0,9}(?<sign>[+−-])\\s{0,9}(?<more>\\d{1,3}))?(?!\\w)",
    "(?<hit>[+−-]\\d{1,2})(?=\\s{1,9}to hit\\b)",
    "Attack Roll:\\s{0,9}(?<attack>[+−-]\\d{1,2})\\b",
    "Recharge (?<recharge>[1-6](?:[–-]6)?)(?=\\))",
  ].join("|"),
  "g",
);

/** Finds the dice in a text. */
export function diceSplit(text: string): (TextPiece | DicePiece)[] {
  const pieces: (TextPiece | DicePiece)[] = [];
  let done = 0;
  for (const { 0: found, index, groups = {} } of text.matchAll(DICE)) {
    const end = index + found.length;
    const s = groups.attack ?? groups.recharge ?? found; // the words before these two stay text
    if (end - s.length > done) pieces.push({ t: "text", s: text.slice(done, end - s.length) });
    pieces.push({ t: "dice", s, expr: exprOf(groups) });
    done = end;
  }
  if (done < text.length || !pieces.length) pieces.push({ t: "text", s: text.slice(done) });
  return pieces;
}

const plain = (sign: string): string => sign.replace("−", "-");

function exprOf({ term, sign, more, hit, attack }: Partial<Record<string, string>>): string {
  if (term) return `${term.startsWith("d") ? "1" : ""}${term}${sign ? `${plain(sign)}${more}` : ""}`;
  const bonus = hit ?? attack;
  return bonus ? `1d20${plain(bonus)}` : "1d6";
}
