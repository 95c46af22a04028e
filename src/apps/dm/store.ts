// The DM app's data on this device. One campaign is open and lies in memory, where every screen edits it in place and then asks
// for it to be saved. Other windows may have it open too: what they store comes in here, and neither writes over the other. All
// that comes in is clean (`records`, `repair`) before anybody sees it. What cannot be read is told, and never written over.
// Nothing rejects.
import type { Failure, Outcome } from "../../core/outcome";
import { cleanList, same } from "../../core/read";
import { merge, takeOver } from "../shared/merge";
import { openStore } from "../shared/store";
import { otherWindows } from "../shared/windows";
import { cleanCampaign, freshId } from "./records";
import { forgetPart, notedParts, notePart, onParting } from "./store/parting";
import { type CampaignData, mergeParts, nothing, PARTS, type Part, READERS } from "./store/parts";
import { replaceAll } from "./store/replace";
import type { Campaign } from "./types";

export { PARTS } from "./store/parts";

/** The state in memory. */
export interface DmState extends CampaignData {
  campaigns: Campaign[]; // all on this device, oldest first
  active: string; // id of the open one, to which the rest belongs
}

/** Settings that all campaigns share: the last table's address without its key, and the printing of the rules. */
export type DmSetting = "desktop" | "rulesEd";

/** How long an edit waits for the next one. */
const DELAY = 300; // ms

const UNOPENED =
  "The campaigns on this device could not be read, so nothing is saved. Close the app and open it again.";
const UNREAD =
  "This part of the campaign could not be read, so nothing was saved over it. Close the app and open it again.";

/** The one state record. Change it in place; never replace it. */
export const S: DmState = { campaigns: [], active: "", ...nothing() };

const store = openStore("dm");
const others = otherWindows("dm");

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
const hearers: (() => void)[] = [];

/** Calls `fn` whenever another window has changed something in the open campaign. */
export function onNews(fn: () => void): void {
  hearers.push(fn);
}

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

const keyOf = (part: Part, campaign = S.active) => `${part}:${campaign}`;

const campaignsIn = (stored: unknown) => cleanList(stored, Number.POSITIVE_INFINITY, cleanCampaign);

/** A campaign's data, clean, and the parts that could not be read. */
interface Loaded {
  data: CampaignData;
  missed: ReadonlySet<Part>;
  stored: Map<Part, unknown>; // as the device has them
}

async function load(campaign: string): Promise<Loaded> {
  const data = nothing();
  const missed = new Set<Part>();
  const stored = new Map<Part, unknown>();
  const take = async <Key extends Part>(part: Key) => {
    const got = await store.read(keyOf(part, campaign));
    if (!got.ok) missed.add(part);
    else if (got.value !== null) data[part] = READERS[part](got.value);
    if (got.ok) stored.set(part, got.value);
    return got;
  };
  const failed = (await Promise.all(PARTS.map(take))).find((got) => !got.ok);
  if (failed) told(failed);
  return { data, missed, stored };
}

let isListRead = false;
let unread: ReadonlySet<Part> = new Set(); // of the open campaign: nothing is written over them
let seen = new Map<Part, unknown>(); // of the open campaign: what this window last read or wrote

/** Has another campaign lie in memory, in one step. */
function open(active: string, { data, missed, stored }: Loaded): void {
  for (const timer of timers.values()) clearTimeout(timer);
  timers.clear();
  edited.clear();
  unread = missed;
  seen = stored;
  Object.assign(S, data, { active });
}

/** Opens the store and loads the open campaign, making a first one on an empty device. */
export async function init(): Promise<void> {
  await landPartings();
  const [listed, opened] = await Promise.all([store.read("campaigns"), store.get("active")]);
  isListRead = listed.ok;
  if (!listed.ok) {
    S.campaigns = [];
    open("", { data: nothing(), missed: new Set(), stored: new Map() });
    return tell(listed.error);
  }
  const campaigns = campaignsIn(listed.value);
  const isNew = !campaigns.length;
  if (isNew) campaigns.push(makeCampaign("My campaign"));
  const active = campaigns.find(({ id }) => id === opened)?.id ?? campaigns[0]!.id;
  const loaded = await load(active);
  S.campaigns = isNew ? [] : campaigns;
  open(active, loaded);
  if (!isNew) return;
  if (await keepList(campaigns)) told(await store.set("active", active));
  else S.campaigns = campaigns;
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

/** Writes a part as it is then, with what other windows have stored since; whether the device has it. */
async function write(part: Part): Promise<boolean> {
  clearTimeout(timers.get(part));
  if (isRestoring) return false;
  if (!S.active) return told(refused(UNOPENED));
  if (unread.has(part)) return told(refused(UNREAD));
  const { active } = S;
  const key = keyOf(part);
  let edit: symbol | undefined;
  let written: unknown;
  const outcome = await store.change(key, (stored) => {
    if (S.active !== active) return undefined; // it has been deleted
    takeIn(part, stored);
    edit = edited.get(part);
    written = structuredClone(S[part]);
    return written;
  });
  if (!told(outcome)) return false;
  if (S.active !== active || written === undefined) return true;
  seen.set(part, written);
  others.tell(key);
  if (edited.get(part) === edit) {
    edited.delete(part);
    forgetPart(key);
  }
  return true;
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

function leave(): void {
  for (const fn of leaving) fn();
  for (const part of S.active ? edited.keys() : []) {
    if (unread.has(part) || notePart(keyOf(part), seen.get(part), S[part])) continue;
    // There may be no time to read what others have stored.
    void store.set(keyOf(part), S[part]);
  }
  void flush();
}

globalThis.addEventListener?.("pagehide", leave);
globalThis.document?.addEventListener("visibilitychange", () => {
  if (document.hidden) leave();
});

// ---------------------------------------------------------------- other windows

/** Takes in what another window has stored of a part, beside the edits that this one has not written; whether it was news. */
function takeIn<Key extends Part>(part: Key, stored: unknown): boolean {
  const before = seen.get(part) ?? null;
  if (same(before, stored)) return false;
  const fresh = edited.has(part) ? mergeParts(part, before, S[part], stored) : READERS[part](stored);
  seen.set(part, stored);
  (S as CampaignData)[part] = takeOver(S[part] as CampaignData[Key], fresh);
  for (const fn of hearers) fn();
  return true;
}

async function refresh(part: Part): Promise<void> {
  const { active } = S;
  if (!active || unread.has(part)) return;
  const got = await store.read(keyOf(part, active));
  if (got.ok && S.active === active && !isRestoring) takeIn(part, got.value);
}

async function refreshList(): Promise<void> {
  const got = isListRead ? await store.read("campaigns") : null;
  if (!got?.ok || isRestoring) return;
  const campaigns = campaignsIn(got.value);
  const [first] = campaigns;
  if (!first || same(campaigns, S.campaigns)) return;
  const isGone = !campaigns.some(({ id }) => id === S.active);
  const loaded = isGone && (await load(first.id));
  S.campaigns = campaigns;
  if (loaded) open(first.id, loaded);
  changed(isGone);
}

others.hear((key) => {
  if (!key || key === "campaigns") void refreshList();
  for (const part of PARTS) if (!key || key === "campaigns" || key === keyOf(part)) void refresh(part);
});

/** Stores what pages had not stored as they were left. What has been stored since is newer. */
async function landPartings(): Promise<void> {
  for (const { name, key, was, is } of notedParts()) {
    const part = PARTS.find((one) => key.startsWith(`${one}:`));
    const landed = part && (await store.change(key, (stored) => mergeParts(part, was, stored, is)));
    if (landed && !landed.ok) continue;
    forgetPart(key, name);
    others.tell(key);
    if (part && key === keyOf(part)) await refresh(part);
  }
}

onParting(() => void landPartings());

// ---------------------------------------------------------------- campaigns

// Each answers whether it was done. Why not has been told then, and nothing has changed.

const makeCampaign = (name: string): Campaign => ({
  id: freshId("c"),
  name: name.slice(0, 80) || "New campaign",
  created: new Date().toISOString(),
});

/** Changes the list, here and on the device; what other windows have changed in it stays. */
async function keepList(campaigns: Campaign[]): Promise<boolean> {
  if (!isListRead) return told(refused(UNOPENED));
  let list = campaigns;
  const outcome = await store.change("campaigns", (stored) => {
    list = merge(S.campaigns, campaigns, campaignsIn(stored));
    return list;
  });
  if (!told(outcome)) return false;
  S.campaigns = list;
  others.tell("campaigns");
  return true;
}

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
  return switchCampaign(made.id);
}

/** Gives a campaign another name. */
export async function renameCampaign(cid: string, name: string): Promise<boolean> {
  const campaigns = S.campaigns.map((one) => (one.id === cid ? { ...one, name: name.slice(0, 80) } : one));
  if (!(await keepList(campaigns))) return false;
  changed(false);
  return true;
}

/** Deletes a campaign with all that is its own, writes that still wait included. One campaign always remains. */
export async function deleteCampaign(cid: string): Promise<boolean> {
  const campaigns = S.campaigns.filter(({ id }) => id !== cid);
  if (!campaigns.length) campaigns.push(makeCampaign("My campaign"));
  if (!(await keepList(campaigns))) return false;
  const isOpen = cid === S.active;
  if (isOpen) {
    const next = S.campaigns[0]!.id;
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
  const isDone = told(await replaceAll(store, new Map(Object.entries(data))));
  isRestoring = false;
  if (!isDone) {
    void flush();
    return false;
  }
  for (const { key, name } of notedParts()) forgetPart(key, name);
  others.tell("campaigns");
  await init();
  changed(true);
  return true;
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
