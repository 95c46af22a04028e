// Finding entries as the user types: by name first, by a name with a slip in it, and by what their texts say.
import type { CorpusEntry, KindId, SearchGroup, SearchOptions, SearchResult, SearchTier } from "../corpus";
import { tokens } from "../fold";
import { KIND } from "../vocabulary";
import { type Entries, rowOf } from "./entries";
import { isNear } from "./typos";
import { addIds, common, eachId, hasId, holding, type Ids, noIds, type WordIndex } from "./words";

const MOST_PER_KIND = 5;
const MOST_OF_ONE_KIND = 400;
const NO_TIER = 9;

export function searchEntries(entries: Entries, q: string, opts: SearchOptions = {}): SearchResult {
  const words = tokens(q);
  const kind = opts.kind || null;
  const tiers = words.length ? rank(entries, words, kind) : null;
  if (!tiers) return { q, groups: [], total: 0 };
  const groups = group(entries, tiers, kind ? opts.limit || MOST_OF_ONE_KIND : opts.per || MOST_PER_KIND);
  return { q, groups, total: groups.reduce((sum, found) => sum + found.count, 0) };
}

// ---------------------------------------------------------------- how well each entry fits

/** Every entry's tier, by its id. */
function rank(entries: Entries, words: readonly string[], kind: KindId | null): Uint8Array {
  const { all, names, texts } = entries;
  const tiers = new Uint8Array(all.length).fill(NO_TIER);
  let best = NO_TIER;
  const give = (ids: Ids, tierOf: (entry: CorpusEntry) => SearchTier) =>
    eachId(ids, (id) => {
      const entry = all[id]!;
      if (tiers[id] !== NO_TIER || (kind && entry.kind !== kind)) return;
      const tier = tierOf(entry);
      tiers[id] = tier;
      best = Math.min(best, tier);
    });
  const withAll = (index: WordIndex, parts: readonly string[]) =>
    common(parts.map((part) => holding(index, part, all.length)));

  const query = words.join(" ");
  const begun = withAll(
    names,
    words.map((word) => ` ${word}`),
  );
  give(withAll(names, words), (entry) => {
    if (!hasId(begun, entry.id)) return 3;
    if (entry.called.includes(query)) return 0;
    return entry.called.some((name) => name.startsWith(query)) ? 1 : 2;
  });
  // Beside a name that fits as it was typed, one that is a letter away would only be in the way.
  if (best > 2) give(misspelt(names, words, 1, all.length), () => 4);
  give(withAll(texts, words.map(inflected)), () => 5);
  if (best === NO_TIER) give(misspelt(names, words, 2, all.length), () => 4);
  return tiers;
}

/** What all forms of a word begin with: "ability" and "abilities" both hold "abilit". */
const inflected = (word: string): string => (word.length > 4 && word.endsWith("y") ? word.slice(0, -1) : word);

// ---------------------------------------------------------------- slips

/** Shortest words in which one slip is looked for, and two: in shorter ones everything is near to everything. */
const SHORTEST = { one: 4, two: 6 };

/** Entries whose names have all the words, one of them at least with a slip in it. */
function misspelt(names: WordIndex, words: readonly string[], slips: 1 | 2, size: number): Ids {
  let slipped = false;
  const sets = words.map((word, n) => {
    const isTyping = n === words.length - 1;
    const ids = noIds(size);
    for (const [name, holders] of names.holders) {
      const fits = name.startsWith(word);
      if (!fits && !isSlip(word, name, slips, isTyping)) continue;
      slipped ||= !fits;
      addIds(ids, holders);
    }
    return ids;
  });
  return slipped ? common(sets) : noIds(size);
}

/** Whether a word is a name's word with slips in it, or the beginning of one while it is still being typed. */
function isSlip(word: string, name: string, slips: 1 | 2, isTyping: boolean): boolean {
  if (word.length < SHORTEST.one) return false;
  const most = slips === 2 && word.length >= SHORTEST.two && word[0] === name[0] ? 2 : 1;
  if (isNear(name, word, most)) return true;
  if (!isTyping) return false;
  for (let length = word.length; length <= word.length + most && length < name.length; length += 1)
    if (isNear(name.slice(0, length), word, most)) return true;
  return false;
}

// ---------------------------------------------------------------- the answer

/** The entries found, by kind: the best kind first, and in it the best tier, the shortest name. */
function group(entries: Entries, tiers: Uint8Array, most: number): SearchGroup[] {
  const found = new Map<KindId, { count: number; rows: CorpusEntry[][] }>();
  for (const entry of byLength(entries)) {
    const tier = tiers[entry.id]!;
    if (tier === NO_TIER) continue;
    const kind = found.get(entry.kind) ?? { count: 0, rows: [[], [], [], [], [], []] };
    if (!kind.count) found.set(entry.kind, kind);
    kind.count += 1;
    const rows = kind.rows[tier]!;
    if (rows.length < most) rows.push(entry);
  }
  const groups = Array.from(found, ([kind, { count, rows }]): SearchGroup => {
    const best = rows.findIndex((tier) => tier.length > 0) as SearchTier;
    const kept = rows.flat().slice(0, most);
    return { kind, count, best, rows: kept.map((entry) => rowOf(entry, tiers[entry.id] as SearchTier)) };
  });
  return groups.sort((a, b) => a.best - b.best || KIND[a.kind].order - KIND[b.kind].order);
}

/** All entries, the shortest name first. */
function byLength(entries: Entries): readonly CorpusEntry[] {
  const length = (entry: CorpusEntry) => entry.called[0]?.length ?? 0;
  entries.ranked ??= [...entries.all].sort(
    (a, b) => length(a) - length(b) || (a.name < b.name ? -1 : a.name > b.name ? 1 : 0),
  );
  return entries.ranked;
}
