// Which class each chosen spell belongs to. The flat lists of a `SpellStore` say which spells the character has; the
// buckets beside them only name the owner, so that losing one never loses a spell.
//
// `classKeys` are the keys of every held class that casts, and of those whose row is not loaded, in class order: a class
// from a table's pack keeps its spells while the player is at home. `primaryKey` owns whatever nobody else does.

import { asText } from "../core/read";
import type { SpellBucket, SpellListName, SpellStore } from "./types";
import { isRecord } from "./values";

/** The four lists, in stored order. */
export const SPELL_LISTS: readonly SpellListName[] = ["cantrips", "known", "prepared", "book"];

const UNSAFE_KEYS: readonly string[] = ["__proto__", "constructor", "prototype"];

/** The key of a class's bucket: its name in lower case without a closing bracket; empty for a name that cannot be one. */
export function classKeyOf(name: string | null | undefined): string {
  const whole = asText(name).trim();
  const opens = whole.endsWith(")") ? whole.lastIndexOf("(") : -1;
  const hasNote = opens >= 0 && whole.indexOf(")", opens) === whole.length - 1;
  const key = (hasNote ? whole.slice(0, opens).trim() : whole).toLowerCase();
  return UNSAFE_KEYS.includes(key) ? "" : key;
}

type Names = readonly unknown[] | null | undefined;

/** The spell names of a stored list, each once; other things in it are none. */
const namesIn = (list: Names): Set<string> =>
  new Set((Array.isArray(list) ? list : []).filter((name): name is string => typeof name === "string" && name !== ""));

/** Fills a list anew; whoever holds it sees the new names. */
function refill(list: unknown[], names: Iterable<string>): void {
  list.length = 0;
  for (const name of names) list.push(name);
}

const usable = (classKeys: readonly string[]): string[] => [...new Set(classKeys.filter(Boolean))];

/** A class's stored bucket, read only; what is no bucket counts as none. */
function storedBucket(spells: SpellStore, key: string): Partial<SpellBucket> {
  const { byClass } = spells;
  const bucket = isRecord(byClass) && Object.hasOwn(byClass, key) ? byClass[key] : null;
  return isRecord(bucket) ? bucket : {};
}

// ---------------------------------------------------------------- shape

/** Repairs the shape of a stored value in place and gives it back; no spell changes owner. Other values come back untouched. */
export function normalizeSpellStore<Value>(spells: Value): Value {
  if (!isRecord(spells)) return spells;
  const store: Record<string, unknown> = spells;
  for (const list of SPELL_LISTS) if (!Array.isArray(store[list])) store[list] = [];

  const merged = new Map<string, Record<SpellListName, Set<string>>>();
  for (const [name, stored] of Object.entries(isRecord(store.byClass) ? store.byClass : {})) {
    const key = classKeyOf(name);
    if (!key || !isRecord(stored)) continue;
    const bucket = merged.get(key) ?? { cantrips: new Set(), known: new Set(), prepared: new Set(), book: new Set() };
    for (const list of SPELL_LISTS) for (const spell of namesIn(stored[list] as Names)) bucket[list].add(spell);
    merged.set(key, bucket);
  }
  const byClass: Record<string, SpellBucket> = {};
  for (const [key, { cantrips, known, prepared, book }] of merged)
    byClass[key] = { cantrips: [...cantrips], known: [...known], prepared: [...prepared], book: [...book] };
  store.byClass = byClass;
  if (store.attributed !== "migrated") store.attributed = "exact";
  return spells;
}

/** The bucket itself, made when missing, for a picker to edit in place; null for an empty key. */
export function bucketOf(spells: SpellStore, key: string): SpellBucket | null {
  if (!key || UNSAFE_KEYS.includes(key)) return null;
  if (!isRecord(spells.byClass)) spells.byClass = {};
  const stored = Object.hasOwn(spells.byClass, key) ? spells.byClass[key] : null;
  const bucket: Partial<SpellBucket> = isRecord(stored) ? stored : {};
  for (const list of SPELL_LISTS) if (!Array.isArray(bucket[list])) bucket[list] = [];
  spells.byClass[key] = bucket as SpellBucket;
  return bucket as SpellBucket;
}

// ---------------------------------------------------------------- owners

/** The first class, in class order, that has each name on record. */
function recordedOwners(spells: SpellStore, list: SpellListName, keys: readonly string[]): Map<string, string> {
  const owners = new Map<string, string>();
  for (const key of keys)
    for (const name of namesIn(storedBucket(spells, key)[list])) if (!owners.has(name)) owners.set(name, key);
  return owners;
}

/** Who owns each name of a flat list: class key to names. Changes nothing. */
export function resolvePerClass(
  spells: SpellStore,
  list: SpellListName,
  classKeys: readonly string[],
  primaryKey: string,
): Map<string, string[]> {
  const keys = usable(classKeys);
  const owned = new Map(keys.map((key) => [key, [] as string[]]));
  if (!keys.length) return owned;
  const primary = owned.get(primaryKey) ?? owned.get(keys[0]!)!;
  const owners = recordedOwners(spells, list, keys);
  for (const name of namesIn(spells[list])) (owned.get(owners.get(name) ?? "") ?? primary).push(name);
  return owned;
}

/** How many names of a flat list belong to one class. */
export function countOf(
  spells: SpellStore,
  list: SpellListName,
  key: string,
  classKeys: readonly string[],
  primaryKey: string,
): number {
  return resolvePerClass(spells, list, classKeys, primaryKey).get(key)?.length ?? 0;
}

/**
 * Writes every owner into the buckets. Buckets and lists are refilled, never replaced, since open pickers hold on to them.
 * `changed`: the record should be saved, though the player did not edit it. `guessed`: some owner was not on record.
 */
export function materialize(
  spells: SpellStore,
  classKeys: readonly string[],
  primaryKey: string,
): { changed: boolean; guessed: boolean } {
  const keys = usable(classKeys);
  if (!isRecord(spells) || !keys.length) return { changed: false, guessed: false };
  const before = ownersAsText(spells);
  const guessed = keys.length > 1 && SPELL_LISTS.some((list) => lacksOwner(spells, list, keys));
  const resolved = SPELL_LISTS.map((list) => resolvePerClass(spells, list, keys, primaryKey));

  const kept = keys.map((key) => storedBucket(spells, key));
  if (!isRecord(spells.byClass)) spells.byClass = {};
  for (const key of Object.keys(spells.byClass)) delete spells.byClass[key];
  keys.forEach((key, at) => {
    const bucket = kept[at]!;
    const lists = SPELL_LISTS.map((list) => (Array.isArray(bucket[list]) ? bucket[list] : []));
    for (const member of Object.keys(bucket)) delete bucket[member as SpellListName];
    SPELL_LISTS.forEach((list, i) => {
      refill(lists[i]!, resolved[i]!.get(key)!);
      bucket[list] = lists[i]!;
    });
    spells.byClass![key] = bucket as SpellBucket;
  });
  spells.attributed = guessed || spells.attributed === "migrated" ? "migrated" : "exact";
  return { changed: ownersAsText(spells) !== before, guessed };
}

const ownersAsText = (spells: SpellStore): string => JSON.stringify([spells.byClass ?? {}, spells.attributed]);

function lacksOwner(spells: SpellStore, list: SpellListName, keys: readonly string[]): boolean {
  const owners = recordedOwners(spells, list, keys);
  return [...namesIn(spells[list])].some((name) => !owners.has(name));
}

// ---------------------------------------------------------------- picks

/**
 * Brings one flat list in line after a picker changed a bucket; true when the list changed. Call it after each pick and
 * before repainting, and only on buckets that `materialize` has filled.
 */
export function syncFlatFromBuckets(spells: SpellStore, list: SpellListName, classKeys: readonly string[]): boolean {
  const keys = usable(classKeys);
  if (!isRecord(spells) || !keys.length) return false;
  const owned = new Set(recordedOwners(spells, list, keys).keys());
  const flat = Array.isArray(spells[list]) ? spells[list] : [];
  const stay = flat.filter((name) => owned.has(name));
  const had = new Set(stay);
  const next = [...stay, ...[...owned].filter((name) => !had.has(name))];
  if (next.length === flat.length && next.every((name, i) => name === flat[i])) return false;
  refill(flat, next);
  spells[list] = flat;
  return true;
}

/** Records the names as one class's own, taking them from the others; true when that changed anything. */
export function attributeTo(spells: SpellStore, list: SpellListName, key: string, names: readonly string[]): boolean {
  const moved = namesIn(names);
  if (!isRecord(spells) || !SPELL_LISTS.includes(list) || !moved.size) return false;
  const bucket = bucketOf(spells, key);
  if (!bucket) return false;
  let changed = false;
  for (const other of Object.values(spells.byClass ?? {})) {
    const theirs = other !== bucket && isRecord(other) && Array.isArray(other[list]) ? other[list] : [];
    const left = theirs.filter((name) => !moved.has(name));
    if (left.length === theirs.length) continue;
    refill(theirs, left);
    changed = true;
  }
  const had = namesIn(bucket[list]);
  for (const name of moved) {
    if (had.has(name)) continue;
    bucket[list].push(name);
    changed = true;
  }
  return changed;
}
