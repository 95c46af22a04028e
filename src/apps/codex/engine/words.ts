// Which entries hold which words, and which hold a part of one. Names and texts are both looked up here, so that a search
// walks a list of different words instead of all that was ever written.

/** A set of entry ids, a bit each. */
export type Ids = Uint32Array;

export interface WordIndex {
  holders: Map<string, number[]>; // each word to the ids of the entries that hold it
  joined: JoinedWords | null; // made by the first look after a change
  found: Map<string, Ids>; // answers since that change: the next keystroke asks for most of them again
}

interface JoinedWords {
  text: string; // every word once, a blank before each and at the end
  at: Uint32Array; // which word each character belongs to, the blank before it included
  holders: number[][]; // by word
}

const MOST_ANSWERS = 500;

export function createWords(): WordIndex {
  return { holders: new Map(), joined: null, found: new Map() };
}

/** Notes that an entry holds these words. */
export function addWords(index: WordIndex, words: Iterable<string>, id: number): void {
  for (const word of words) {
    const ids = index.holders.get(word);
    if (!ids) index.holders.set(word, [id]);
    else if (ids.at(-1) !== id) ids.push(id);
  }
  index.joined = null;
  index.found.clear();
}

function join(holders: ReadonlyMap<string, number[]>): JoinedWords {
  const words = [...holders.keys()];
  const text = [" ", ...words.map((word) => `${word} `)].join("");
  const at = new Uint32Array(text.length);
  let end = 0;
  words.forEach((word, n) => {
    const start = end;
    end += word.length + 1;
    at.fill(n, start, end);
  });
  return { text, at, holders: [...holders.values()] };
}

/** Entries with a word that holds `part`, or begins or ends with it where it has a blank there. `size`: entries in all. */
export function holding(index: WordIndex, part: string, size: number): Ids {
  const known = index.found.get(part);
  if (known) return known;
  index.joined ??= join(index.holders);
  const { text, at, holders } = index.joined;
  const ids = noIds(size);
  for (let from = text.indexOf(part); from >= 0; ) {
    const word = at[from]!;
    addIds(ids, holders[word]!);
    const next = text.indexOf(" ", from + 1);
    from = next < 0 ? -1 : text.indexOf(part, next);
  }
  if (index.found.size >= MOST_ANSWERS) index.found.clear();
  index.found.set(part, ids);
  return ids;
}

// ---------------------------------------------------------------- sets of ids

export const noIds = (size: number): Ids => new Uint32Array((size + 31) >>> 5);

export const hasId = (ids: Ids, id: number): boolean => (ids[id >>> 5]! & (1 << id)) !== 0;

export function addIds(ids: Ids, more: readonly number[]): void {
  for (const id of more) ids[id >>> 5]! |= 1 << id;
}

export function eachId(ids: Ids, visit: (id: number) => void): void {
  ids.forEach((bits, at) => {
    for (let left = bits; left; left &= left - 1) visit(at * 32 + 31 - Math.clz32(left & -left));
  });
}

export function setOf(members: readonly number[] | undefined, size: number): Ids {
  const ids = noIds(size);
  addIds(ids, members ?? []);
  return ids;
}

export const isNone = (ids: Ids): boolean => ids.every((bits) => bits === 0);

/** The ids that every set has. */
export function common(sets: readonly Ids[]): Ids {
  const [first = noIds(0), ...others] = sets;
  const ids = first.slice();
  for (const other of others) for (let i = 0; i < ids.length; i += 1) ids[i]! &= other[i]!;
  return ids;
}

/** The ids that any of the sets has. */
export function union(sets: readonly Ids[]): Ids {
  const [first = noIds(0), ...others] = sets;
  const ids = first.slice();
  for (const other of others) for (let i = 0; i < ids.length; i += 1) ids[i]! |= other[i]!;
  return ids;
}
