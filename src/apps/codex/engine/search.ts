// Finding entries as the user types: by name first, by a name with a slip in it, and by what their texts say.
import type { CorpusEntry, KindId, SearchGroup, SearchOptions, SearchResult, SearchTier } from "../corpus";
import { formOf, tokens } from "../fold";
import { KIND } from "../vocabulary";
import { idsOfKind, namesKind, said, tellingWords } from "./asked";
import { type Entries, rowOf } from "./entries";
import { isNear } from "./typos";
import { addIds, common, eachId, hasId, holding, type Ids, isNone, noIds, setOf, type WordIndex } from "./words";

const MOST_PER_KIND = 5;
const MOST_OF_ONE_KIND = 400;

/** How well an entry fits, the best first. */
const FIT = {
  name: 0,
  form: 1, // its name in another form: "grappling" for Grapple
  beginning: 2, // of its name
  beginnings: 3, // of words of its name
  part: 4, // of its name
  slip: 5, // its name, with a slip in it or a blank missing
  line: 6, // what it is: "wizard spells level 3"
  ofKind: 7, // its text, and it is of the kind asked for: "poison immune monsters"
  said: 8, // its name stands among other words: "ac of goblin"
  text: 9,
  none: 10,
};
const TIERS: readonly SearchTier[] = [0, 1, 1, 2, 3, 4, 5, 5, 5, 5];

export function searchEntries(entries: Entries, q: string, opts: SearchOptions = {}): SearchResult {
  const words = tokens(q);
  if (!words.length) return { q, groups: [], total: 0 };
  const most = opts.kind ? opts.limit || MOST_OF_ONE_KIND : opts.per || MOST_PER_KIND;
  // One kind alone is ranked among all the others too, so that it has as many hits as were counted there.
  const groups = group(entries, rank(entries, words), most, opts.kind);
  return { q, groups, total: groups.reduce((sum, found) => sum + found.count, 0) };
}

// ---------------------------------------------------------------- how well each entry fits

/** Every entry's fit, by its id. */
function rank(entries: Entries, typed: readonly string[]): Uint8Array {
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
  const begun = withAll(
    names,
    words.map((word) => ` ${word}`),
  );
  give(withAll(names, words), (entry) => {
    if (!hasId(begun, entry.id)) return FIT.part;
    return entry.called.some((name) => name.startsWith(query)) ? FIT.beginning : FIT.beginnings;
  });
  // Beside a name that fits as it was typed, one that is a letter away would only be in the way.
  if (best >= FIT.part) {
    give(holding(unspaced, ` ${words.join("")}`, all.length), () => FIT.slip);
    give(misspelt(names, words, 1, all.length), () => FIT.slip);
  }
  give(withAll(lines, words.map(wholeNumber)), () => FIT.line);
  // Beside other words, a short one means itself: "ded" is not in "needed".
  const parts = words.map((word) => (words.length > 1 && word.length < SHORTEST.one ? ` ${word}` : inflected(word)));
  if (words.length > 1 && words.some(namesKind)) {
    const sets = words.map((word, at) => idsOfKind(entries, word) ?? holding(texts, parts[at]!, all.length));
    give(common(sets), () => FIT.ofKind);
  }
  if (best > FIT.slip) give(said(entries, words), () => FIT.said);
  give(withAll(texts, parts), () => FIT.text);
  if (best === FIT.none) give(misspelt(names, words, 2, all.length), () => FIT.slip);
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
 * stand beside them and nothing else was found.
 */
const SHORTEST = { beside: 3, one: 4, two: 6 };

/** Entries whose names have all the words, one of them at least with a slip in it. */
function misspelt(names: WordIndex, words: readonly string[], slips: 1 | 2, size: number): Ids {
  let slipped = false;
  const sets = words.map((word, n) => {
    const isTyping = n === words.length - 1;
    const shortest = slips === 2 && words.length > 1 ? SHORTEST.beside : SHORTEST.one;
    const ids = noIds(size);
    for (const [name, holders] of names.holders) {
      const fits = name.startsWith(word);
      if (!fits && (word.length < shortest || !isSlip(word, name, slips, isTyping))) continue;
      slipped ||= !fits;
      addIds(ids, holders);
    }
    return ids;
  });
  return slipped ? common(sets) : noIds(size);
}

/** Whether a word is a name's word with slips in it, or the beginning of one while it is still being typed. */
function isSlip(word: string, name: string, slips: 1 | 2, isTyping: boolean): boolean {
  const most = slips === 2 && word.length >= SHORTEST.two && word[0] === name[0] ? 2 : 1;
  if (isNear(name, word, most)) return true;
  if (!isTyping) return false;
  for (let length = word.length; length <= word.length + most && length < name.length; length += 1)
    if (isNear(name.slice(0, length), word, most)) return true;
  return false;
}

// ---------------------------------------------------------------- the answer

/** The entries found, by kind: the best kind first, and in it the best fit, the shortest name. */
function group(entries: Entries, fits: Uint8Array, most: number, only?: KindId | ""): SearchGroup[] {
  const found = new Map<KindId, { count: number; rows: CorpusEntry[][] }>();
  for (const entry of byLength(entries)) {
    const fit = fits[entry.id]!;
    if (fit === FIT.none || (only && entry.kind !== only)) continue;
    const kind = found.get(entry.kind) ?? { count: 0, rows: TIERS.map(() => []) };
    if (!kind.count) found.set(entry.kind, kind);
    kind.count += 1;
    const rows = kind.rows[fit]!;
    if (rows.length < most) rows.push(entry);
  }
  const bestOf = (rows: CorpusEntry[][]) => rows.findIndex((alike) => alike.length > 0);
  return [...found]
    .sort(
      ([a, { rows: first }], [b, { rows: second }]) => bestOf(first) - bestOf(second) || KIND[a].order - KIND[b].order,
    )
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
