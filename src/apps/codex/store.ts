// Preferences, what was read last, and named lists of pinned entries. Memory changes at once and is written behind; the
// getters give copies. Lists are written one change at a time, so that a write that fails takes back its own change alone.
import type { Failure, Outcome } from "../../core/outcome";
import type { DevicePrefs } from "../../feel/prefs";
import { openStore } from "../shared/store";
import type { EntryRef, EntryView } from "./corpus";
import { groupOf } from "./vocabulary";

export interface CodexPrefs {
  printing: "newest" | "classic"; // which printing opens first
  textSize: DevicePrefs["textSize"]; // kept, not used: the device's preference counts, as for `theme`
  contrast: "standard" | "high";
  theme: DevicePrefs["theme"];
}

export interface PinList {
  id: string;
  name: string; // 1 to 60 characters
  items: EntryRef[]; // in the order pinned
}

/** Entries remembered as read: 50. */
export const RECENT_MAX = 50;
/** Lists: 60. */
export const LIST_MAX = 60;
/** Entries in one list: 500. */
export const LIST_ITEMS_MAX = 500;

const NAME_MAX = 60;

/** What a device begins with. */
export const PREF_DEFAULTS: Readonly<CodexPrefs> = {
  printing: "newest",
  textSize: "normal",
  contrast: "standard",
  theme: "dark",
};
/** The values that each preference takes, in the order offered. */
export const PREF_CHOICES: { readonly [Key in keyof CodexPrefs]: readonly CodexPrefs[Key][] } = {
  printing: ["newest", "classic"],
  textSize: ["normal", "large", "larger"],
  contrast: ["standard", "high"],
  theme: ["dark", "light", "system"],
};

const store = openStore("codex");

const refuse = (error: string): Failure => ({ ok: false, error });
const fieldsOf = (value: unknown) => new Map<string, unknown>(Object.entries(value ?? {}));
const textOf = (value: unknown, longest: number) => (typeof value === "string" ? value.slice(0, longest) : "");

// ---------------------------------------------------------------- references

/** A reference from outside, cut to its bounds; null when it is none. */
export function cleanRef(value: unknown): EntryRef | null {
  const fields = fieldsOf(value);
  const kind = fields.get("kind");
  const name = textOf(fields.get("name"), 200);
  if (typeof kind !== "string" || !/^[a-z]{3,12}$/.test(kind) || !name) return null;
  const ref: EntryRef = { kind, name, source: textOf(fields.get("source"), 12) };
  const group = textOf(fields.get("group"), 200);
  return group ? { ...ref, group } : ref;
}

/** How an open entry is remembered. */
export function refOf({ kind, name, record }: EntryView): EntryRef {
  const ref: EntryRef = { kind, name, source: textOf(record.source, 12) };
  const group = groupOf(record);
  return group ? { ...ref, group } : ref;
}

/** Whether two references mean one entry, in whichever printing. Groups count only where both have one. */
export function sameRef(a: EntryRef, b: EntryRef): boolean {
  const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();
  return a.kind === b.kind && isSame(a.name, b.name) && (!a.group || !b.group || isSame(a.group, b.group));
}

const cleanRefs = (value: unknown, most: number) =>
  (Array.isArray(value) ? value : [])
    .map(cleanRef)
    .filter((ref) => ref !== null)
    .slice(0, most);

// ---------------------------------------------------------------- preferences

let prefs: CodexPrefs = { ...PREF_DEFAULTS };

const isChoice = (key: string, value: unknown) =>
  Object.hasOwn(PREF_CHOICES, key) && (PREF_CHOICES[key as keyof CodexPrefs] as readonly unknown[]).includes(value);

/** Preferences with every gap filled; the defaults when they cannot be read. */
export async function loadPrefs(): Promise<CodexPrefs> {
  const chosen = [...fieldsOf(await store.get("prefs"))].filter(([key, value]) => isChoice(key, value));
  prefs = { ...PREF_DEFAULTS, ...Object.fromEntries(chosen) };
  return getPrefs();
}

/** The preferences in memory. Those of the device are in feel/prefs, under the same function names. */
export function getPrefs(): CodexPrefs {
  return { ...prefs };
}

/** Sets a preference. It holds for the page even when it could not be written. */
export async function setPref<Key extends keyof CodexPrefs>(key: Key, value: CodexPrefs[Key]): Promise<Outcome> {
  if (!isChoice(key, value)) return refuse("That setting is not known.");
  prefs[key] = value;
  return store.set("prefs", prefs);
}

// ---------------------------------------------------------------- recents

// Recents and lists come through the key-value store's `read`: what cannot be read is a failure, not empty, and every
// change to it is refused until it has been read.

let recents: EntryRef[] = [];

/** Why what the device keeps under a key could not be read. */
const unread = new Map<"recents" | "lists", string>();
let recentsRead = false;

async function read(key: "recents" | "lists"): Promise<Outcome<{ value: unknown }>> {
  const got = await store.read(key);
  if (got.ok) unread.delete(key);
  else unread.set(key, got.error);
  return got;
}

/** Why recents or lists could not be read when that was last tried; null when both were. */
export function unreadReason(): string | null {
  return [...unread.values()][0] ?? null;
}

/** Entries read, newest first. */
export async function loadRecents(): Promise<Outcome<{ recents: EntryRef[] }>> {
  const got = await read("recents");
  if (!got.ok) return got;
  recents = cleanRefs(got.value, RECENT_MAX);
  recentsRead = true;
  return { ok: true, recents: getRecents() };
}

/** The recents in memory. */
export function getRecents(): EntryRef[] {
  return structuredClone(recents);
}

async function changeRecents(change: () => void): Promise<Outcome> {
  if (!recentsRead) {
    const loaded = await loadRecents();
    if (!loaded.ok) return loaded;
  }
  change();
  return store.set("recents", recents);
}

/** Puts an entry first among the recents. */
export async function addRecent(ref: EntryRef): Promise<Outcome> {
  const clean = cleanRef(ref);
  if (!clean) return refuse("Nothing to remember.");
  return changeRecents(() => {
    recents = [clean, ...recents.filter((one) => !sameRef(one, clean))].slice(0, RECENT_MAX);
  });
}

/** Forgets everything read. */
export async function clearRecents(): Promise<Outcome> {
  return changeRecents(() => {
    recents = [];
  });
}

// ---------------------------------------------------------------- lists

/** What becomes of the lists, or why it cannot be done. Tried on the lists in memory, then on those of the device. */
type ListChange = (lists: readonly PinList[]) => Outcome<{ lists: readonly PinList[] }>;

/** The lists as the device had them last, and the changes that are on their way there. */
let written: readonly PinList[] = [];
let underWay: readonly ListChange[] = [];
let lastWrite: Promise<unknown> = Promise.resolve();

const isListId = (id: unknown): id is string => typeof id === "string" && /^[a-z0-9-]{1,40}$/.test(id);

function cleanList(value: unknown): PinList | null {
  const fields = fieldsOf(value);
  const id = fields.get("id");
  const name = textOf(fields.get("name"), Number.POSITIVE_INFINITY).trim().slice(0, NAME_MAX);
  return isListId(id) && name ? { id, name, items: cleanRefs(fields.get("items"), LIST_ITEMS_MAX) } : null;
}

/** All lists. */
export async function loadLists(): Promise<Outcome<{ lists: PinList[] }>> {
  const got = await read("lists");
  if (!got.ok) return got;
  const lists = (Array.isArray(got.value) ? got.value : []).map(cleanList).filter((list) => list !== null);
  written = lists.slice(0, LIST_MAX);
  return { ok: true, lists: getLists() };
}

const listsNow = () =>
  underWay.reduce((lists, change) => {
    const changed = change(lists);
    return changed.ok ? changed.lists : lists;
  }, written);

/** The lists in memory. */
export function getLists(): PinList[] {
  return structuredClone([...listsNow()]);
}

/** A list by its id, or null. */
export function getList(id: string): PinList | null {
  return getLists().find((list) => list.id === id) ?? null;
}

/** Ids of the lists that hold an entry. */
export function listsWith(ref: EntryRef): string[] {
  const clean = cleanRef(ref);
  if (!clean) return [];
  return listsNow()
    .filter(({ items }) => items.some((item) => sameRef(item, clean)))
    .map(({ id }) => id);
}

/** Makes a change in memory, and on the device once those before it are through: another window may have changed them too. */
async function changeLists(change: ListChange): Promise<Outcome> {
  const wanted = change(listsNow());
  if (!wanted.ok) return wanted;
  underWay = [...underWay, change];
  const write = async (): Promise<Outcome> => {
    const loaded = await loadLists();
    const changed = loaded.ok ? change(written) : loaded;
    const done = changed.ok ? await store.set("lists", changed.lists) : changed;
    if (changed.ok && done.ok) written = changed.lists;
    underWay = underWay.filter((one) => one !== change);
    return done;
  };
  const done = lastWrite.then(write);
  lastWrite = done;
  return done;
}

/** Changes one list; a name or entry that does not fit is refused by `edit` with a sentence. */
const changeList = (id: string, edit: (list: PinList) => PinList | string) =>
  changeLists((lists) => {
    const list = lists.find((one) => one.id === id);
    const edited = list ? edit(list) : "That list is gone.";
    if (typeof edited === "string") return refuse(edited);
    return { ok: true, lists: lists.map((one) => (one === list ? edited : one)) };
  });

const NO_NAME = "Give the list a name first.";
const cleanName = (name: string) => name.trim().slice(0, NAME_MAX);

/** Adds an empty list. Refuses a name that another list has. */
export async function newList(name: string): Promise<Outcome<{ id: string }>> {
  const clean = cleanName(name);
  const id = `l${Date.now().toString(36)}-${Math.floor(Math.random() * 1_000_000).toString(36)}`;
  const made = await changeLists((lists) => {
    if (!clean) return refuse(NO_NAME);
    if (lists.length >= LIST_MAX) return refuse(`You have ${LIST_MAX} lists - delete one first.`);
    if (lists.some((list) => list.name.toLowerCase() === clean.toLowerCase())) {
      return refuse(`There is already a list called "${clean}".`);
    }
    return { ok: true, lists: [...lists, { id, name: clean, items: [] }] };
  });
  return made.ok ? { ok: true, id } : made;
}

/** Renames a list, also to a name in use. */
export async function renameList(id: string, name: string): Promise<Outcome> {
  const clean = cleanName(name);
  return clean ? changeList(id, (list) => ({ ...list, name: clean })) : refuse(NO_NAME);
}

/** Deletes a list. */
export async function deleteList(id: string): Promise<Outcome> {
  return changeLists((lists) => ({ ok: true, lists: lists.filter((list) => list.id !== id) }));
}

/** Puts an entry into a list or takes it out. */
export async function toggleInList(id: string, ref: EntryRef, on: boolean): Promise<Outcome> {
  const clean = cleanRef(ref);
  if (!clean) return refuse("That list is gone.");
  return changeList(id, (list) => {
    const others = list.items.filter((item) => !sameRef(item, clean));
    if (!on) return { ...list, items: others };
    if (others.length < list.items.length) return list;
    return list.items.length < LIST_ITEMS_MAX ? { ...list, items: [...list.items, clean] } : "That list is full.";
  });
}
