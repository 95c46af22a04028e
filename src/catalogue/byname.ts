// Finding a thing, a spell, a monster by its name. Names and searches are folded first (`foldSearch`).

/**
 * How well a name answers: 0 the name itself, 1 its beginning, 2 the beginning of a word, 3 within one, 4 each word of the
 * search begins one of its own.
 */
export type NameRank = 0 | 1 | 2 | 3 | 4;

/** Null for a name that does not hold every word of the search. */
export function nameRank(name: string, query: string): NameRank | null {
  if (name === query) return 0;
  const at = name.indexOf(query);
  if (at === 0) return 1;
  if (at > 0) return /[\p{L}\p{N}]/u.test(name[at - 1]!) ? 3 : 2;
  return query.split(" ").every((word) => ` ${name}`.includes(` ${word}`)) ? 4 : null;
}

/** Those whose name answers, best first; at each rank they stay in their order. Everything for an empty search. */
export function byName<Row>(rows: readonly Row[], query: string, nameOf: (row: Row) => string): Row[] {
  if (!query) return [...rows];
  const ranks: Row[][] = [[], [], [], [], []];
  for (const row of rows) {
    const rank = nameRank(nameOf(row), query);
    if (rank !== null) ranks[rank]!.push(row);
  }
  return ranks.flat();
}
