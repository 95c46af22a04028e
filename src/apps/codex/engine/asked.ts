// What a query asks besides a name: its small words, the kinds that it mentions, and names that stand among other words.

import { rootOf, tokens } from "../../../core/fold";
import type { KindId } from "../../../reading/links";
import { type Entries, KIND_TOKENS } from "./entries";
import { RULES_NEVER } from "./linkrows";
import { eachId, holding, type Ids, setOf, union } from "./words";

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

/** All entries of the kind that a word names; null when it names none. */
export function idsOfKind({ all, byKind }: Entries, word: string): Ids | null {
  const kind = KIND_WORDS.get(word);
  const members = kind && byKind.get(kind)?.map(({ id }) => id);
  return members ? setOf(members, all.length) : null;
}

/** Entries whose whole name stands among the words; of several names, the longest. */
export function said({ all, names }: Entries, words: readonly string[]): Ids {
  const roots = words.map(rootOf);
  let longest: number[] = [];
  let most = 1;
  eachId(union(roots.map((root) => holding(names, ` ${root}`, all.length))), (id) => {
    const { kind, name, called } = all[id]!;
    if (kind === "rule" && RULES_NEVER.has(name.toLowerCase())) return;
    for (const title of called) {
      const parts = tellingWords(title.split(" "));
      if (parts.length < most || !parts.every((part) => roots.includes(rootOf(part)))) continue;
      if (parts.length > most) longest = [];
      most = parts.length;
      longest.push(id);
    }
  });
  return setOf(longest, all.length);
}
