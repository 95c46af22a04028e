// Putting one screen's edits onto a newer copy of the same character. Pure but for the record that it changes in place.

import { attunementCap } from "../../../character/charmodel";
import { COIN_MAX, QUANTITY_MAX } from "../../../character/gear";
import { blankCharacter, migrate, PROVISIONAL_RE } from "../../../character/record";
import type { CharacterRecord, InventoryEntry } from "../../../character/types";
import { isRecord } from "../../../character/values";
import { COIN_KINDS, CP_VALUE, payFrom } from "../../../core/coins";
import { clamp } from "../../../core/geo";
import { same } from "../../../core/read";
import { stacked, stackKey } from "../../../gear/stack";
import { mergeWorn } from "../../../gear/worn";

type Fields = Record<string, unknown>;

/** What the Pack and the sheet tell together. */
const WORN: ReadonlySet<string> = new Set(["inventory", "armor", "_armorBefore", "shield", "weapons"]);

/** A deep copy of stored data. The views of the class list become plain values in it. */
export function copyOf<Value>(value: Value): Value {
  return value === undefined ? value : JSON.parse(JSON.stringify(value));
}

/** What says where a record stands at the table. It belongs to the copy that the table holds. */
const BOOKKEEPING: ReadonlySet<string> = new Set(["id", "_rev", "_writes", "_grants"]);

const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});
const listOf = <Item>(value: Item[] | undefined): Item[] => (Array.isArray(value) ? value : []);
const countOf = (value: unknown): number => (typeof value === "number" && Number.isFinite(value) ? value : 0);

/** The names of the members that differ, those of `base` first. */
const changed = (base: Fields, mine: Fields): string[] =>
  [...new Set([...Object.keys(base), ...Object.keys(mine)])].filter((key) => !same(base[key], mine[key]));

/** Whether two copies of a character differ in anything but where they stand at the table. */
export function isEdited(base: CharacterRecord, mine: CharacterRecord): boolean {
  return changed(base as unknown as Fields, mine as unknown as Fields).some((key) => !BOOKKEEPING.has(key));
}

/** Whether nothing was chosen or typed for a new character yet. Who plays it, the phone writes down by itself. */
export function isBlank(c: CharacterRecord): boolean {
  return PROVISIONAL_RE.test(c.id) && !isEdited({ ...migrate(blankCharacter()), player: c.player }, c);
}

/** Takes a member as it is in `mine`, or away where `mine` has none. */
function take(onto: Fields, mine: Fields, key: string): void {
  if (mine[key] === undefined) delete onto[key];
  else onto[key] = copyOf(mine[key]);
}

/** A member's own way to be merged: from `base` to `mine`, onto what the newer copy has; answers what that becomes. */
type Rule = (base: unknown, mine: unknown, fresh: unknown) => unknown;

/**
 * Applies to `fresh` what changed from `base` to `mine`: counts by their difference, name lists by what came and went,
 * hit points and resources field by field, anything else as it is in `mine`. Answers the fields it changed. `note` takes
 * sentences for the player, such as an item that had to lose its attunement. Normalise the class list afterwards.
 */
export function mergeEdits(
  base: CharacterRecord,
  mine: CharacterRecord,
  fresh: CharacterRecord,
  note: (text: string) => void = () => {},
): (keyof CharacterRecord)[] {
  const [from, to, onto] = [base, mine, fresh] as unknown as [Fields, Fields, Fields];
  const edited = changed(from, to).filter((key) => !BOOKKEEPING.has(key));
  const theirs = { ...fresh };
  for (const key of edited) {
    const rule = RULES.get(key);
    if (key === "inventory") mergePack(base, mine, fresh, note);
    else if (rule) onto[key] = rule(from[key], to[key], onto[key]);
    else take(onto, to, key);
  }
  if (edited.some((key) => WORN.has(key))) mergeWorn(base, mine, theirs, fresh);
  return edited as (keyof CharacterRecord)[];
}

// ---------------------------------------------------------------- the rules

/** Members one by one, each as it is in `mine` where that changed it. */
const byMember: Rule = (base, mine, fresh) => {
  const [from, to, onto] = [fieldsOf(base), fieldsOf(mine), { ...fieldsOf(fresh) }];
  for (const key of changed(from, to)) take(onto, to, key);
  return onto;
};

/** Slots spent: one spent here and one spent there are two. */
const bySlot: Rule = (base, mine, fresh) => {
  const [from, to, onto] = [base, mine, fresh].map((list) => listOf(list as number[]));
  const levels = Math.max(from!.length, to!.length, onto!.length);
  return Array.from({ length: levels }, (_, level) => {
    const [was, is, there] = [from, to, onto].map((list) => countOf(list![level]));
    return was === is ? there : clamp(there! + is! - was!, 0, 99);
  });
};

/** Each kind counts by its difference. What both screens spent of one kind beyond what there was comes out of the others. */
const byCoin: Rule = (base, mine, fresh) => {
  const [from, to, purse] = [fieldsOf(base), fieldsOf(mine), { ...fieldsOf(fresh) }];
  let owed = 0; // in copper
  for (const kind of COIN_KINDS) {
    const count = countOf(purse[kind]) + countOf(to[kind]) - countOf(from[kind]);
    if (count !== countOf(purse[kind])) purse[kind] = clamp(count, 0, COIN_MAX);
    owed += Math.max(0, -count) * CP_VALUE[kind];
  }
  return { ...purse, ...(owed && payFrom(purse, owed)?.purse) };
};

/** Names that went here go, names that came here come. */
const byName: Rule = (base, mine, fresh) => {
  const [from, to, names] = [base, mine, fresh].map((list) => [...listOf(list as string[])]);
  for (const gone of from!.filter((name) => !to!.includes(name))) {
    const at = names!.indexOf(gone);
    if (at >= 0) names!.splice(at, 1);
  }
  return [
    ...names!,
    ...to!.filter((name, i) => !from!.includes(name) && to!.indexOf(name) === i && !names!.includes(name)),
  ];
};

/** Whose each spell is. A copy that says nothing of it was written by a version that did not know yet. */
const byOwner: Rule = (base, mine, fresh) => {
  const [from, to, onto] = [fieldsOf(base), fieldsOf(mine), { ...fieldsOf(fresh) }];
  if (!Object.keys(onto).length) return copyOf(to);
  for (const cls of changed(from, to)) {
    const [was, is, bucket] = [fieldsOf(from[cls]), fieldsOf(to[cls]), { ...fieldsOf(onto[cls]) }];
    for (const list of changed(was, is)) bucket[list] = byName(was[list], is[list], bucket[list]);
    onto[cls] = bucket;
  }
  return onto;
};

const bySpellList: Rule = (base, mine, fresh) => {
  const [from, to, onto] = [fieldsOf(base), fieldsOf(mine), { ...fieldsOf(fresh) }];
  for (const key of changed(from, to)) {
    const [was, is, there] = [from[key], to[key], onto[key]];
    if (Array.isArray(was) || Array.isArray(is)) onto[key] = byName(was, is, there);
    else if (key === "byClass" && isRecord(is)) onto[key] = byOwner(was, is, there);
    else if (typeof was === "number" && typeof is === "number" && typeof there === "number")
      onto[key] = Math.max(0, there + is - was);
    else take(onto, to, key);
  }
  return onto;
};

/** The members that two screens may both change and keep both changes. */
const RULES: ReadonlyMap<string, Rule> = new Map([
  ["hp", byMember],
  ["res", byMember],
  ["slots", bySlot],
  ["pactSlots", bySlot],
  ["coins", byCoin],
  ["spells", bySpellList],
]);

// ---------------------------------------------------------------- the Pack

const entriesOf = (c: Pick<CharacterRecord, "inventory">): InventoryEntry[] =>
  listOf(c.inventory).filter((entry) => isRecord(entry));

const quantityOf = (entry: InventoryEntry | undefined): number => {
  if (!entry) return 0;
  return entry.qty > 0 && Number.isFinite(entry.qty) ? Math.floor(entry.qty) : 1;
};

/** Which entry of a later list each one of `from` has become: the one like it, else the next of its stack. */
function successors(from: InventoryEntry[], later: InventoryEntry[]): Map<InventoryEntry, InventoryEntry> {
  const found = new Map<InventoryEntry, InventoryEntry>();
  const free = new Set(later);
  for (const isIt of [same, (a: InventoryEntry, b: InventoryEntry) => stackKey(a) === stackKey(b)]) {
    for (const entry of from) {
      const next = found.has(entry) ? undefined : [...free].find((one) => isIt(entry, one));
      if (!next) continue;
      found.set(entry, next);
      free.delete(next);
    }
  }
  return found;
}

/**
 * Quantities count by their difference on both sides: a stack that was used up lost what `base` had of it, and leaves what
 * came to it elsewhere. An entry's other fields follow the screen that changed them.
 */
function mergePack(
  base: CharacterRecord,
  mine: CharacterRecord,
  fresh: CharacterRecord,
  note: (text: string) => void,
): void {
  const [from, to, there] = [entriesOf(base), entriesOf(mine), entriesOf(fresh)];
  const [here, elsewhere] = [successors(from, to), successors(from, there)];
  const merged = new Map<InventoryEntry, InventoryEntry | null>(); // by the newer copy's entry; null: it is used up
  const added: InventoryEntry[] = [];
  const attuned: InventoryEntry[] = []; // by this screen

  const put = (at: InventoryEntry | undefined, entry: InventoryEntry, wasAttuned: boolean) => {
    if (at) merged.set(at, entry);
    else added.push(entry);
    if (entry.attuned && !wasAttuned) attuned.push(entry);
  };

  for (const was of from) {
    const is = here.get(was);
    if (same(was, is)) continue;
    const entry = elsewhere.get(was);
    const qty = Math.min(QUANTITY_MAX, quantityOf(entry) + quantityOf(is) - quantityOf(was));
    if (qty <= 0) {
      if (entry) merged.set(entry, null);
    } else if (is) {
      const next = { ...(byMember(entry ? was : {}, is, entry) as InventoryEntry), qty };
      next.item = { ...is.item, ...next.item }; // one may know less of it than the other
      // One charge spent here and one spent there are two.
      const used = entry && countOf(entry.chargesUsed) + countOf(is.chargesUsed) - countOf(was.chargesUsed);
      if (used && used > 0) next.chargesUsed = used;
      else if (entry) delete next.chargesUsed;
      put(entry, next, was.attuned);
    } else if (entry) merged.set(entry, { ...entry, qty });
  }
  const old = new Set(here.values());
  for (const is of to) {
    if (old.has(is)) continue;
    const at = is.custom
      ? undefined
      : there.find((entry) => stackKey(entry) === stackKey(is) && merged.get(entry) !== null);
    const stack = at && (merged.get(at) ?? at);
    put(at, stack ? stacked(stack, copyOf(is)) : copyOf(is), stack?.attuned === true);
  }

  const pack = [...there.flatMap((entry) => (merged.has(entry) ? (merged.get(entry) ?? []) : [entry])), ...added];
  fresh.inventory = pack;
  const cap = attunementCap(fresh);
  let over = pack.filter((entry) => entry.attuned).length - cap;
  for (const entry of attuned.reverse()) {
    if (over <= 0) break;
    over -= 1;
    entry.attuned = false;
    note(`attunement is full (${cap}) after the other screen's change - ${entry.name} is not attuned`);
  }
}
