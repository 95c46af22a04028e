// Two windows that changed the same stored value: both changes are kept, and where they meet, one side wins. Pure.
import { dictionary, isRecord, same } from "../../core/read";

const idOf = (entry: unknown) => (isRecord(entry) && typeof entry.id === "string" ? entry.id : null);

/** A list of records by their ids; null for any other. */
function byId(list: unknown): Map<string, unknown> | null {
  if (!Array.isArray(list)) return null;
  const ids = list.map(idOf);
  return ids.includes(null) ? null : new Map(list.map((entry, i) => [ids[i]!, entry]));
}

/**
 * What changed from `base` to `mine`, put onto `theirs`: member by member, records of a list by their ids. Whatever both changed
 * is as in `mine`. The answer shares parts with what it was given.
 */
export function merge<Value>(base: unknown, mine: Value, theirs: Value): Value {
  if (same(base, mine) || same(mine, theirs)) return theirs;
  if (same(base, theirs)) return mine;
  const [was, here, there] = [byId(base ?? []), byId(mine), byId(theirs)];
  if (was && here && there) return mergeLists(was, here, there) as Value;
  if (!isRecord(mine) || !isRecord(theirs)) return mine;
  const from = isRecord(base) ? base : {};
  const keys = new Set([...Object.keys(theirs), ...Object.keys(mine)]);
  const merged = [...keys].map((key) => [key, merge(from[key], mine[key], theirs[key])] as const);
  return dictionary(merged.filter(([, value]) => value !== undefined)) as Value;
}

type ById = ReadonlyMap<string, unknown>;

/** One that this side took away stays away; one that the other took away stays if this side changed it. */
function mergeLists(was: ById, here: ById, there: ById): unknown[] {
  const isKept = (id: string) =>
    here.has(id) ? there.has(id) || !was.has(id) || !same(was.get(id), here.get(id)) : !was.has(id);
  const orderIn = (list: ById) => [...list.keys()].filter((id) => was.has(id) && here.has(id));
  const isMoved = !same(orderIn(was), orderIn(here));
  const [first, then] = isMoved ? [here, there] : [there, here];
  const ids = new Set([...first.keys(), ...then.keys()].filter(isKept));
  return [...ids].map((id) => {
    if (!here.has(id)) return there.get(id);
    return there.has(id) ? merge(was.get(id), here.get(id), there.get(id)) : here.get(id);
  });
}

/**
 * Makes `old` say what `fresh` says, and answers it. Records stay the objects that they were, so that whoever holds one sees the
 * change; only what cannot be changed in place is answered as in `fresh`.
 */
export function takeOver<Value>(old: Value, fresh: Value): Value {
  if (Array.isArray(old) && Array.isArray(fresh)) {
    const known = byId(old);
    old.splice(0, old.length, ...fresh.map((entry) => takeOver(known?.get(idOf(entry) ?? ""), entry)));
    return old;
  }
  if (!isRecord(old) || !isRecord(fresh)) return fresh;
  const into = old as Record<string, unknown>;
  for (const key of Object.keys(into)) if (!Object.hasOwn(fresh, key)) delete into[key];
  for (const [key, value] of Object.entries(fresh)) into[key] = takeOver(into[key], value);
  return old;
}
