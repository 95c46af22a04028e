// Two DMs editing one map: what this window changed since its base is put onto the newer document.
import { sanitizeState, type WorldMapState } from "./document";

/** Whether two records say the same. Shapes are shared between documents, so most are found equal at a glance. */
function isSame(a: object, b: object): boolean {
  if (a === b) return true;
  const [one, other] = [a, b] as Record<string, unknown>[];
  const keys = new Set([...Object.keys(a), ...Object.keys(b)]);
  return [...keys].every(
    (key) => one![key] === other![key] || JSON.stringify(one![key]) === JSON.stringify(other![key]),
  );
}

/** Merges one list by its records' ids. What either side deleted stays deleted; where both changed a record, mine wins. */
export function mergeList<Item extends { id: string }>(
  base: readonly Item[],
  mine: readonly Item[],
  theirs: readonly Item[],
): Item[] {
  const byId = (list: readonly Item[]) => new Map(list.map((item) => [item?.id, item]));
  const [before, here] = [byId(base), byId(mine)];
  const merged = theirs.flatMap((item) => {
    const old = before.get(item?.id);
    const own = here.get(item?.id);
    if (!item?.id || (old && !own)) return []; // deleted here
    return old && own && !isSame(own, old) ? own : item;
  });
  const taken = new Set([...before.keys(), ...merged.map(({ id }) => id)]);
  for (const item of mine) {
    if (!item?.id || taken.has(item.id)) continue;
    taken.add(item.id);
    merged.push(item);
  }
  return merged;
}

const LISTS = ["reveals", "pins", "groups"] as const;

/** Whether two documents say the same. */
export function isSameMap(a: WorldMapState, b: WorldMapState): boolean {
  const isSameList = (one: readonly object[], other: readonly object[]) =>
    one === other || (one.length === other.length && one.every((item, i) => isSame(item, other[i]!)));
  return a.image === b.image && LISTS.every((list) => isSameList(a[list], b[list]));
}

/**
 * What a merge has to start from when a save got no answer: the table may have taken it all the same. Whatever stands there as
 * this window sent it is this window's own, and nothing that the other DM did.
 */
export function baseAfter(base: WorldMapState, sent: WorldMapState, theirs: WorldMapState): WorldMapState {
  const arrived = <Item extends { id: string }>(
    before: readonly Item[],
    out: readonly Item[],
    there: readonly Item[],
  ) => {
    const [old, own, now] = [before, out, there].map((list) => new Map(list.map((item) => [item.id, item])));
    const isThere = (id: string) => {
      const [mine, stored] = [own!.get(id), now!.get(id)];
      return mine && stored ? isSame(mine, stored) : mine === stored;
    };
    const ids = new Set([...old!.keys(), ...own!.keys()]);
    return [...ids].flatMap((id) => (isThere(id) ? own! : old!).get(id) ?? []);
  };
  const { image, w, h } = sent.image === theirs.image ? sent : base;
  return {
    ...base,
    ...{ image, w, h },
    reveals: arrived(base.reveals, sent.reveals, theirs.reveals),
    pins: arrived(base.pins, sent.pins, theirs.pins),
    groups: arrived(base.groups, sent.groups, theirs.groups),
  };
}

/** Merges two documents. When this window switched the picture, its whole document wins. */
export function merge3(base: WorldMapState, mine: WorldMapState, theirs: WorldMapState): WorldMapState {
  if (mine.image !== base.image) return mine;
  return sanitizeState({
    ...theirs,
    reveals: mergeList(base.reveals, mine.reveals, theirs.reveals),
    pins: mergeList(base.pins, mine.pins, theirs.pins),
    groups: mergeList(base.groups, mine.groups, theirs.groups),
  });
}
