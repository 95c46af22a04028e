// The DM app's data on this device. One campaign is open and lies in memory, where every screen edits it in place and then asks
// for it to be saved. All that comes in here is clean (`records`, `repair`) before anybody sees it. What cannot be read is told,
// and never written over. Nothing rejects.
import type { Failure, Outcome } from "../../core/outcome";
import { cleanList } from "../../core/read";
import { openStore } from "../shared/store";
import { repair } from "./fight";
import { cleanCampaign, cleanCard, cleanEncounter, cleanNote, cleanSession, freshId } from "./records";
import { forgetPart, notedParts, notePart } from "./store/parting";
import type { Campaign, FightRecord, HeroCard, NotebookEntry, PrepSession, SavedEncounter } from "./types";

/** What each campaign has of its own. */
export interface CampaignData {
  party: HeroCard[]; // in the DM's order
  fight: FightRecord | null; // null while there is none
  encounters: SavedEncounter[]; // in the order saved
  sessions: PrepSession[]; // in the order made
  notes: NotebookEntry[]; // likewise
}

/** The state in memory. */
export interface DmState extends CampaignData {
  campaigns: Campaign[]; // all on this device, oldest first
  active: string; // id of the open one, to which the rest belongs
}

/** Settings that all campaigns share: the last table's address without its key, and the printing of the rules. */
export type DmSetting = "desktop" | "rulesEd";

type Part = keyof CampaignData;

/** How long an edit waits for the next one. */
const DELAY = 300; // ms

const UNOPENED =
  "The campaigns on this device could not be read, so nothing is saved. Close the app and open it again.";
const UNREAD =
  "This part of the campaign could not be read, so nothing was saved over it. Close the app and open it again.";

const nothing = (): CampaignData => ({ party: [], fight: null, encounters: [], sessions: [], notes: [] });

/** The one state record. Change it in place; never replace it. */
export const S: DmState = { campaigns: [], active: "", ...nothing() };

const store = openStore("dm");

// ---------------------------------------------------------------- who is told

let tell: (sentence: string) => void = (sentence) => console.error("[dm]", sentence);

/** Sets who is told, in a sentence for the user, what could not be read or written. */
export function onError(fn: (sentence: string) => void): void {
  tell = fn;
}

/** Tells of a failure; whether it went well. */
function told(outcome: Outcome): boolean {
  if (!outcome.ok) tell(outcome.error);
  return outcome.ok;
}

const listeners: ((opened: boolean) => void)[] = [];

/**
 * Calls `fn` after every change of the open campaign or of the list. `opened` tells whether other data is open now: false after a
 * rename, and when another campaign was deleted.
 */
export function on(_event: "campaign", fn: (opened: boolean) => void): void {
  listeners.push(fn);
}

function changed(opened: boolean): void {
  for (const listener of listeners) {
    try {
      listener(opened);
    } catch (failure) {
      console.warn("[dm] a listener to campaigns failed", failure);
    }
  }
}

// ---------------------------------------------------------------- reading

const READERS: { readonly [Key in Part]: (stored: unknown) => CampaignData[Key] } = {
  party: (stored) => cleanList(stored, Number.POSITIVE_INFINITY, cleanCard),
  fight: repair,
  encounters: (stored) => cleanList(stored, Number.POSITIVE_INFINITY, cleanEncounter),
  sessions: (stored) => cleanList(stored, Number.POSITIVE_INFINITY, cleanSession),
  notes: (stored) => cleanList(stored, Number.POSITIVE_INFINITY, cleanNote),
};

/** The kinds of data that a campaign has, each under a key of its own. */
export const PARTS = Object.keys(READERS) as readonly Part[];

const keyOf = (part: Part, campaign = S.active) => `${part}:${campaign}`;

const campaignsIn = (stored: unknown) => cleanList(stored, Number.POSITIVE_INFINITY, cleanCampaign);

/** A campaign's data, clean, and the parts that could not be read. */
interface Loaded {
  data: CampaignData;
  missed: ReadonlySet<Part>;
}

async function load(campaign: string): Promise<Loaded> {
  const data = nothing();
  const missed = new Set<Part>();
  const take = async <Key extends Part>(part: Key) => {
    const got = await store.read(keyOf(part, campaign));
    if (!got.ok) missed.add(part);
    else if (got.value !== null) data[part] = READERS[part](got.value);
    return got;
  };
  const failed = (await Promise.all(PARTS.map(take))).find((got) => !got.ok);
  if (failed) told(failed);
  return { data, missed };
}

let isListRead = false;
let unread: ReadonlySet<Part> = new Set(); // of the open campaign: nothing is written over them

/** Has another campaign lie in memory, in one step. */
function open(active: string, { data, missed }: Loaded): void {
  for (const timer of timers.values()) clearTimeout(timer);
  timers.clear();
  edited.clear();
  unread = missed;
  Object.assign(S, data, { active });
}

/** Opens the store and loads the open campaign, making a first one on an empty device. */
export async function init(): Promise<void> {
  for (const [key, value] of notedParts()) if ((await store.set(key, value)).ok) forgetPart(key);
  const [listed, opened] = await Promise.all([store.read("campaigns"), store.get("active")]);
  isListRead = listed.ok;
  if (!listed.ok) {
    S.campaigns = [];
    open("", { data: nothing(), missed: new Set() });
    return tell(listed.error);
  }
  const campaigns = campaignsIn(listed.value);
  const isNew = !campaigns.length;
  if (isNew) campaigns.push(makeCampaign("My campaign"));
  const active = campaigns.find(({ id }) => id === opened)?.id ?? campaigns[0]!.id;
  const loaded = await load(active);
  S.campaigns = campaigns;
  open(active, loaded);
  if (isNew && (await keepList(campaigns))) told(await store.set("active", active));
}

// ---------------------------------------------------------------- writing

/** The last edit of each part that the device does not have yet. A write that was refused leaves it here for the next one. */
const edited = new Map<Part, symbol>();
const timers = new Map<Part, ReturnType<typeof setTimeout>>();
let isRestoring = false;

/** Writes one kind of the open campaign's data 300 ms after its last change, or when the page hides. */
export function save(part: Part): void {
  edited.set(part, Symbol(part));
  clearTimeout(timers.get(part));
  timers.set(
    part,
    setTimeout(() => void write(part), DELAY),
  );
}

/** Writes a part as it is now; whether the device has it. */
async function write(part: Part): Promise<boolean> {
  clearTimeout(timers.get(part));
  const edit = edited.get(part);
  if (isRestoring) return false;
  if (!S.active) return told(refused(UNOPENED));
  if (unread.has(part)) return told(refused(UNREAD));
  const key = keyOf(part);
  const isKept = told(await store.set(key, S[part])); // it copies the value before it waits
  if (isKept && edited.get(part) === edit) {
    edited.delete(part);
    forgetPart(key);
  }
  return isKept;
}

const refused = (error: string): Failure => ({ ok: false, error });

/** Writes all that the device does not have yet. */
async function flush(): Promise<boolean> {
  const written = await Promise.all([...edited.keys()].map(write));
  return written.every(Boolean);
}

const leaving = new Set<() => void>();

/** Calls `fn` whenever the app goes out of sight, before the last edits are written. Answers how to stop that. */
export function onLeaving(fn: () => void): () => void {
  leaving.add(fn);
  return () => leaving.delete(fn);
}

globalThis.addEventListener?.("pagehide", () => {
  for (const fn of leaving) fn();
  if (S.active) for (const part of edited.keys()) if (!unread.has(part)) notePart(keyOf(part), S[part]);
  void flush();
});
globalThis.document?.addEventListener("visibilitychange", () => {
  if (!document.hidden) return;
  for (const fn of leaving) fn();
  void flush();
});

// ---------------------------------------------------------------- campaigns

// Each answers whether it was done. Why not has been told then, and nothing has changed.

const makeCampaign = (name: string): Campaign => ({
  id: freshId("c"),
  name: name.slice(0, 80) || "New campaign",
  created: new Date().toISOString(),
});

const keepList = async (campaigns: readonly Campaign[]) =>
  told(isListRead ? await store.set("campaigns", campaigns) : refused(UNOPENED));

/** The open campaign; null when there is none. */
export function campaign(): Campaign | null {
  return S.campaigns.find(({ id }) => id === S.active) ?? null;
}

let switches = 0;

/** Opens another campaign. The state changes in one step once it is loaded; edits made until then stay with the old one. */
export async function switchCampaign(cid: string): Promise<boolean> {
  switches++;
  const mine = switches;
  const loaded = await load(cid);
  while (edited.size) if (!(await flush())) return false;
  if (mine !== switches) return false; // a later one goes on
  open(cid, loaded);
  changed(true);
  return told(await store.set("active", cid));
}

/** Makes a campaign and opens it. */
export async function addCampaign(name: string): Promise<boolean> {
  const made = makeCampaign(name);
  const campaigns = [...S.campaigns, made];
  if (!(await keepList(campaigns))) return false;
  S.campaigns = campaigns;
  return switchCampaign(made.id);
}

/** Gives a campaign another name. */
export async function renameCampaign(cid: string, name: string): Promise<boolean> {
  const campaigns = S.campaigns.map((one) => (one.id === cid ? { ...one, name: name.slice(0, 80) } : one));
  if (!(await keepList(campaigns))) return false;
  S.campaigns = campaigns;
  changed(false);
  return true;
}

/** Deletes a campaign with all that is its own, writes that still wait included. One campaign always remains. */
export async function deleteCampaign(cid: string): Promise<boolean> {
  const campaigns = S.campaigns.filter(({ id }) => id !== cid);
  if (!campaigns.length) campaigns.push(makeCampaign("My campaign"));
  if (!(await keepList(campaigns))) return false;
  S.campaigns = campaigns;
  const isOpen = cid === S.active;
  if (isOpen) {
    const next = campaigns[0]!.id;
    open(next, await load(next));
    void store.set("active", next); // without it the first campaign opens, which is this one
  }
  // What cannot be deleted only takes room: no list names it any more.
  await Promise.all(PARTS.map((part) => store.del(keyOf(part, cid))));
  changed(isOpen);
  return true;
}

// ---------------------------------------------------------------- backup

const SETTINGS: readonly DmSetting[] = ["desktop", "rulesEd"];

/** Every key with its value, for a backup, and those that could not be read. */
export async function dumpAll(): Promise<{ data: Record<string, unknown>; unread: string[] }> {
  await flush();
  const data: Record<string, unknown> = {};
  const missed = isListRead ? [] : ["campaigns"];
  const parts = S.campaigns.flatMap(({ id }) => PARTS.map((part) => keyOf(part, id)));
  // What lies in memory need not be read, and a full device may have refused to keep it.
  const here = new Map<string, unknown>(isListRead ? [["campaigns", S.campaigns]] : []);
  for (const part of PARTS) if (!unread.has(part)) here.set(keyOf(part), S[part]);
  for (const key of ["campaigns", "active", ...SETTINGS, ...parts]) {
    const got = here.has(key) ? { ok: true as const, value: here.get(key) } : await store.read(key);
    if (!got.ok) missed.push(key);
    else if (got.value !== null) data[key] = got.value;
  }
  return { data, unread: [...new Set(missed)] };
}

/** Replaces everything by a backup's data. After a failed write the old values are put back, and it answers false. */
export async function restoreAll(data: Readonly<Record<string, unknown>>): Promise<boolean> {
  await flush();
  isRestoring = true; // an edit made meanwhile would land among the backup's values
  const isDone = await replaceAll(new Map(Object.entries(data)));
  isRestoring = false;
  if (!isDone) {
    void flush();
    return false;
  }
  for (const [key] of notedParts()) forgetPart(key);
  await init();
  changed(true);
  return true;
}

/** The list comes last: should the device die on the way, it still names the campaigns that were there. */
const isListed = (key: string) => Number(key === "campaigns" || key === "active");

async function replaceAll(data: ReadonlyMap<string, unknown>): Promise<boolean> {
  const known = await store.keys();
  const before = new Map<string, unknown>();
  for (const key of data.keys()) {
    const got = await store.read(key);
    if (got.ok) before.set(key, got.value);
    else if (!known.includes(key)) return told(got); // not one value, but the whole store is out of reach
  }
  const written: string[] = [];
  for (const [key, value] of [...data].sort(([a], [b]) => isListed(a) - isListed(b))) {
    if (!before.has(key)) await store.del(key); // nothing is written over what was not read, unless it is gone
    const outcome = await store.set(key, value);
    if (outcome.ok) written.push(key);
    else return putBack(written, before, outcome.error);
  }
  const rest = known.filter((key) => !data.has(key));
  await Promise.all(rest.map((key) => store.del(key))); // what stays only takes room
  return true;
}

async function putBack(keys: readonly string[], before: ReadonlyMap<string, unknown>, why: string): Promise<false> {
  const isNew = (key: string) => (before.get(key) ?? null) === null;
  for (const key of keys.filter(isNew)) await store.del(key); // makes room for the others
  let isBack = true;
  for (const key of keys) if (!isNew(key)) isBack = (await store.set(key, before.get(key))).ok && isBack;
  tell(isBack ? why : `${why} Some of what was there before could not be put back: keep the backup file.`);
  return false;
}

// ---------------------------------------------------------------- settings

/** A shared setting; null when it was never set. */
export function getKey(key: DmSetting): Promise<unknown> {
  return store.get(key);
}

/** Stores a shared setting; a failure is told too. */
export async function setKey(key: DmSetting, value: string): Promise<Outcome> {
  const outcome = await store.set(key, value);
  told(outcome);
  return outcome;
}
