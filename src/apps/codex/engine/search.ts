// Finding entries as the user types: by name first, by a name with a slip in it, and by what their texts say.

import { formOf, formsOf, tokens } from "../../../core/fold";
import type { KindId } from "../../../reading/links";
import type { CorpusEntry, SearchGroup, SearchOptions, SearchResult, SearchTier } from "../corpus";
import { KIND } from "../vocabulary";
import { idsOf, idsOfKind, isOnlyLike, isRule, listAsked, namesKind, priced, said, tellingWords } from "./asked";
import { type Entries, rowOf } from "./entries";
import { isNear } from "./typos";
import { addIds, common, eachId, hasId, holding, type Ids, isNone, noIds, setOf, union, type WordIndex } from "./words";

const MOST_PER_KIND = 5;
const MOST_OF_ONE_KIND = 400;

/** How well an entry fits, the best first. */
const FIT = {
  name: 0,
  form: 1, // its name in another form: "grappling" for Grapple
  listed: 2, // it is one of the list that is asked for: "feats"
  about: 3, // a rule that a question names, where no name holds the question: "proficiency bonus" for Proficiency
  start: 4, // whole words that its name begins with: "wall" for Wall of Fire
  words: 5, // whole words of its name: "rest" for Long Rest
  beginning: 6, // of its name, within a word: "rest" for Restrained
  beginnings: 7, // of words of its name
  part: 8, // of its name
  forms: 9, // whole words of its name in another form: "resting" for Long Rest
  priced: 10, // a thing whose price is asked for: "plate price" for Plate Armor
  slip: 11, // its name, with a slip in it or a blank missing
  line: 12, // what it is: "wizard spells level 3"
  ofKind: 13, // its text, and it is of the kind asked for: "poison immune monsters"
  slips: 14, // its name, with two slips in a word or one in a short word: "magic misle"
  said: 15, // its name stands among other words: "ac of goblin"
  text: 16,
  none: 17,
};
const TIERS: readonly SearchTier[] = [0, 1, 5, 5, 1, 2, 1, 2, 3, 2, 5, 4, 5, 5, 4, 5, 5];

export function searchEntries(entries: Entries, q: string, opts: SearchOptions = {}): SearchResult {
  const words = tokens(q);
  if (!words.length) return { q, groups: [], total: 0 };
  const most = opts.kind ? opts.limit || MOST_OF_ONE_KIND : opts.per || MOST_PER_KIND;
  // One kind alone is ranked among all the others too, so that it has as many hits as were counted there.
  const groups = group(entries, rank(entries, words, listAsked(q)), most, opts.kind);
  return { q, groups, total: groups.reduce((sum, found) => sum + found.count, 0) };
}

// ---------------------------------------------------------------- how well each entry fits

/** Every entry's fit, by its id. `list`: the kind whose list is asked for. */
function rank(entries: Entries, typed: readonly string[], list: KindId | null): Uint8Array {
  const { all, byForm, names, unspaced, lines, texts } = entries;
  const fits = new Uint8Array(all.length).fill(FIT.none);
  let best = FIT.none;
  const give = (ids: Ids, fitOf: (entry: CorpusEntry) => number) =>
    eachId(ids, (id) => {
      const entry = all[id]!;
      if (fits[id] !== FIT.none) return;
      const fit = fitOf(entry);
      fits[id] = fit;
      best = Math.min(best, fit);
    });
  const withAll = (index: WordIndex, parts: readonly string[]) =>
    common(parts.map((part) => holding(index, part, all.length)));

  // "How does the web spell work" asks about two words only, but "Wall of Fire" is a name.
  const telling = tellingWords(typed);
  const words = telling.length && isNone(withAll(names, typed)) ? telling : typed;

  const query = words.join(" ");
  give(setOf(byForm.get(formOf(query)), all.length), (entry) => (entry.called.includes(query) ? FIT.name : FIT.form));
  if (list) give(idsOf(entries, list), () => FIT.listed);
  const named = withAll(names, words);
  if (best > FIT.form && isOnlyLike(entries, named, words)) give(said(entries, words, isRule), () => FIT.about);
  const begun = withAll(
    names,
    words.map((word) => ` ${word}`),
  );
  const whole = withAll(
    names,
    words.map((word) => ` ${word} `),
  );
  give(named, ({ id, called }) => {
    if (!hasId(begun, id)) return FIT.part;
    const isStart = called.some((name) => name.startsWith(query));
    if (hasId(whole, id)) return isStart ? FIT.start : FIT.words;
    return isStart ? FIT.beginning : FIT.beginnings;
  });
  if (best > FIT.part) {
    give(
      common(words.map((word) => union(formsOf(word).map((form) => holding(names, ` ${form} `, all.length))))),
      () => FIT.forms,
    );
    give(priced(entries, words), () => FIT.priced);
  }
  // Beside a name that fits as it was typed, one that is a letter away would only be in the way.
  if (best >= FIT.part) {
    give(holding(unspaced, ` ${words.join("")}`, all.length), () => FIT.slip);
    give(misspelt(entries, words, 1), () => FIT.slip);
  }
  give(withAll(lines, words.map(wholeNumber)), () => FIT.line);
  // Beside other words, a short one means itself: "ded" is not in "needed".
  const parts = words.map((word) =>
    words.length > 1 && word.length < SHORTEST.alone.one ? ` ${word}` : inflected(word),
  );
  if (words.length > 1 && words.some(namesKind)) {
    const sets = words.map((word, at) => idsOfKind(entries, word) ?? holding(texts, parts[at]!, all.length));
    give(common(sets), () => FIT.ofKind);
  }
  // What somebody spells badly may well stand somewhere: "misle" is in Mislead.
  if (best > FIT.ofKind && words.length > 1) give(misspelt(entries, words, 2), () => FIT.slips);
  if (best > FIT.slip && best !== FIT.slips) give(said(entries, words), () => FIT.said);
  give(withAll(texts, parts), () => FIT.text);
  if (best === FIT.none) give(misspelt(entries, words, 2), () => FIT.slips);
  return fits;
}

/** A number in a line is a level or a rating, and 1 is not 10. */
const wholeNumber = (word: string): string => (/^\d+$/.test(word) ? ` ${word} ` : ` ${word}`);

/** What all forms of a word begin with: "ability" and "abilities" both hold "abilit", "immune" and "immunity" "immun". */
const inflected = (word: string): string =>
  (word.length > 4 && word.endsWith("y")) || (word.length > 5 && word.endsWith("e")) ? word.slice(0, -1) : word;

// ---------------------------------------------------------------- slips

/**
 * Shortest words in which one slip is looked for, and two: in shorter ones everything is near to everything, unless other words
 * stand beside them and no name was found.
 */
const SHORTEST = { alone: { one: 4, two: 6 }, beside: { one: 3, two: 5 } };

/** Entries whose names have all the words, one of them at least with a slip in it. */
function misspelt({ all, names, texts }: Entries, words: readonly string[], slips: 1 | 2): Ids {
  const shortest = slips === 2 && words.length > 1 ? SHORTEST.beside : SHORTEST.alone;
  let slipped = false;
  const sets = words.map((word, n) => {
    const isTyping = n === words.length - 1;
    const isWord = slips === 2 && texts.holders.has(word); // and stands for itself
    const ids = noIds(all.length);
    for (const [name, holders] of names.holders) {
      const fits = name.startsWith(word);
      if (!fits) {
        if (isWord || word.length < shortest.one) continue;
        const most = slips === 2 && word.length >= shortest.two && word[0] === name[0] ? 2 : 1;
        if (!isSlip(word, name, most, isTyping)) continue;
      }
      slipped ||= !fits;
      addIds(ids, holders);
    }
    return ids;
  });
  return slipped ? common(sets) : noIds(all.length);
}

/** Whether a word is a name's word with slips in it, or the beginning of one while it is still being typed. */
function isSlip(word: string, name: string, most: 1 | 2, isTyping: boolean): boolean {
  if (isNear(name, word, most)) return true;
  if (!isTyping) return false;
  for (let length = word.length; length <= word.length + most && length < name.length; length += 1)
    if (isNear(name.slice(0, length), word, most)) return true;
  return false;
}

// ---------------------------------------------------------------- the answer

/** The entries found, by kind: the best kind first, and in it the best fit, the shortest name. */
function group(entries: Entries, fits: Uint8Array, most: number, only?: KindId | ""): SearchGroup[] {
  const found = new Map<KindId, { count: number; best: number; rows: CorpusEntry[][] }>();
  for (const entry of byLength(entries)) {
    const fit = fits[entry.id]!;
    if (fit === FIT.none || (only && entry.kind !== only)) continue;
    const kind = found.get(entry.kind) ?? { count: 0, best: fit, rows: TIERS.map(() => []) };
    if (!kind.count) found.set(entry.kind, kind);
    kind.count += 1;
    kind.best = Math.min(kind.best, fit);
    // Of two names that begin as the query does, the shorter is nearer, whether or not a word ends there.
    const rows = kind.rows[fit === FIT.beginning ? FIT.words : fit]!;
    if (rows.length < most) rows.push(entry);
  }
  return [...found]
    .sort(([a, first], [b, second]) => first.best - second.best || KIND[a].order - KIND[b].order)
    .map(([kind, { count, rows }]) => {
      const kept = rows.flat().slice(0, most);
      const tierOf = (entry: CorpusEntry) => TIERS[fits[entry.id]!]!;
      return { kind, count, best: tierOf(kept[0]!), rows: kept.map((entry) => rowOf(entry, tierOf(entry))) };
    });
}

/** All entries, the shortest name first. */
function byLength(entries: Entries): readonly CorpusEntry[] {
  const length = (entry: CorpusEntry) => entry.called[0]?.length ?? 0;
  entries.ranked ??= [...entries.all].sort(
    (a, b) => length(a) - length(b) || (a.name < b.name ? -1 : a.name > b.name ? 1 : 0),
  );
  return entries.ranked;
}
