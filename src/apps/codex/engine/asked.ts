// What a query asks besides a name: its small words, the kinds that it mentions, and names that stand among other words.

import { foldedWords, rootOf, stem, tokens } from "../../../core/fold";
import type { KindId } from "../../../reading/links";
import type { CorpusEntry } from "../corpus";
import { type Entries, KIND_TOKENS } from "./entries";
import { RULES_NEVER } from "./linkrows";
import { common, eachId, holding, type Ids, noIds, setOf, union } from "./words";

/** Words that ask, or that hold others together. */
const SMALL_WORDS: ReadonlySet<string> = new Set(
  tokens(
    `a an and are can do does far for how i in is it many me much my of on or the to what when where which who why with
    work you your`,
  ),
);

/** The words that are about something. */
export const tellingWords = (words: readonly string[]): string[] => words.filter((word) => !SMALL_WORDS.has(word));

const KIND_WORDS: ReadonlyMap<string, KindId> = new Map(Array.from(KIND_TOKENS, ([kind, word]) => [word, kind]));

export const namesKind = (word: string): boolean => KIND_WORDS.has(word);

export const idsOf = ({ all, byKind }: Entries, kind: KindId): Ids =>
  setOf(
    byKind.get(kind)?.map(({ id }) => id),
    all.length,
  );

/** All entries of the kind that a word names; null when it names none. */
export function idsOfKind(entries: Entries, word: string): Ids | null {
  const kind = KIND_WORDS.get(word);
  return kind ? idsOf(entries, kind) : null;
}

/** What players call a kind that has another name in the book. */
const SPOKEN_KINDS: ReadonlyMap<string, KindId> = new Map([["race", "species"]]);

/** The kind that a query names in the plural and nothing else: "feats". */
export function listAsked(q: string): KindId | null {
  const [word = "", ...others] = foldedWords(q);
  const one = stem(word);
  return one === word || others.length ? null : (KIND_WORDS.get(one) ?? SPOKEN_KINDS.get(one) ?? null);
}

const PRICE_WORDS: ReadonlySet<string> = new Set(["price", "cost", "worth"]);

/** Things with the other words in their names, where one of the words asks for a price. */
export function priced(entries: Entries, words: readonly string[]): Ids {
  const thing = words.filter((word) => !PRICE_WORDS.has(word));
  if (!thing.length || thing.length === words.length) return noIds(entries.all.length);
  const named = thing.map((word) => holding(entries.names, ` ${word} `, entries.all.length));
  return common([idsOf(entries, "item"), ...named]);
}

/** Whether names have all the words and none has them as they stand, or turned around as in "speed boots". */
export function isOnlyLike({ all }: Entries, named: Ids, words: readonly string[]): boolean {
  const query = tellingWords(words).join(" ");
  let like = 0;
  let same = 0;
  eachId(named, (id) => {
    if (
      all[id]!.called.some((name) => name.includes(" of ") || tellingWords(name.split(" ")).join(" ").includes(query))
    )
      same += 1;
    else like += 1;
  });
  return like > 0 && same === 0;
}

export const isRule = ({ kind }: CorpusEntry): boolean => kind === "rule" || kind === "condition" || kind === "action";

/** Not a rule whose name is an everyday word. */
const isTelling = ({ kind, name }: CorpusEntry): boolean => kind !== "rule" || !RULES_NEVER.has(name.toLowerCase());

/** Entries whose whole name stands among the words; of several names, the longest. */
export function said({ all, names }: Entries, words: readonly string[], isMeant = isTelling): Ids {
  const roots = words.map(rootOf);
  let longest: number[] = [];
  let most = 1;
  eachId(union(roots.map((root) => holding(names, ` ${root}`, all.length))), (id) => {
    const entry = all[id]!;
    if (!isMeant(entry)) return;
    for (const title of entry.called) {
      const parts = tellingWords(title.split(" "));
      if (parts.length < most || !parts.every((part) => roots.includes(rootOf(part)))) continue;
      if (parts.length > most) longest = [];
      most = parts.length;
      longest.push(id);
    }
  });
  return setOf(longest, all.length);
}
