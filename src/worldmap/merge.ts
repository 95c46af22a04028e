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
