// The order of a fight, whoever keeps it.

/** Whose turn it is. */
export interface TurnPlace {
  at: number; // index in the order
  round: number; // 1 or more
}

/** The turn after (1) or before (-1) this one in an order of `count`, passing over who is out. If all are, it comes back here. */
export function stepOrder(from: TurnPlace, by: 1 | -1, count: number, isOut: (at: number) => boolean): TurnPlace {
  let { at, round } = from;
  for (let passed = 0; passed < count; passed++) {
    at += by;
    if (at < 0 || at === count) round = Math.max(1, round + by);
    at = (at + count) % count;
    if (!isOut(at)) break;
  }
  return { at, round };
}
