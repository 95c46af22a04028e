// The handouts and gifts that the device keeps for each character. Nothing here throws: without storage or a character a
// read is empty and a change does nothing.
import { isRecord } from "../../../character/values";
import type { MessageOf } from "../../../core/bus/types";
import { isHandoutImg } from "../../../core/handout";

/** The operations of the device's storage that the inbox needs. */
export type InboxStore = Pick<Storage, "getItem" | "setItem" | "key" | "length">;

/** One entry: a handout from the DM, or word of something given. */
export type InboxEntry = KeptHandout | KeptGrant;

/** What handouts and gifts have in common. */
export interface InboxEntryBase {
  id: string; // at most 40 characters; compare ids only after cutting them
  text: string; // a handout's words, at most 2000 characters, or a gift's sentence, at most 200
  at: number; // when it came, ms since the epoch; 0 when not known
  read: boolean; // the player has seen it
  campaign?: string; // the DM's campaign at the time; absent when none was known
}

/** A handout. */
export interface KeptHandout extends InboxEntryBase {
  kind: "handout"; // marks this form
  title: string; // at most 80 characters
  img: string | null; // picture path that a handout may show
}

/** A gift, which exists nowhere else. */
export interface KeptGrant extends InboxEntryBase {
  kind: "grant"; // likewise
  note: string; // that came with it, at most 200 characters
}

// ---------------------------------------------------------------- storage

/** Entries that a character keeps: 30. Read ones go first. */
export const INBOX_MAX = 30;

/** What the storage key of every inbox begins with. */
export const INBOX_PREFIX = "kestrelon_handouts_";
const TRIMMED_PREFIX = "kestrelon_trimmed_"; // not among the keys that `clearHandouts` walks
const TRIMMED_MAX = 300;

/** The storage key of a character's entries. */
export function inboxKey(charId: string): string {
  return INBOX_PREFIX + charId;
}

function readList(store: InboxStore | null, key: string): unknown[] {
  try {
    const list: unknown = JSON.parse(store?.getItem(key) ?? "[]");
    return Array.isArray(list) ? list : [];
  } catch {
    return []; // damaged or refused: the next write replaces it
  }
}

function writeList(store: InboxStore | null, key: string, list: readonly unknown[]): void {
  try {
    store?.setItem(key, JSON.stringify(list));
  } catch {
    // A full device keeps what it had.
  }
}

/** A character's entries, oldest first. */
export function readInbox(store: InboxStore | null, charId: string | null): InboxEntry[] {
  if (!charId) return [];
  return readList(store, inboxKey(charId)).filter(
    (one): one is InboxEntry => isRecord(one) && typeof one.id === "string",
  );
}

/** Which handouts were trimmed, and when: the table server lists them for good. */
const trimmedOf = (store: InboxStore | null, charId: string) =>
  new Map(
    readList(store, TRIMMED_PREFIX + charId).flatMap((one): [string, number][] =>
      Array.isArray(one) ? [[`${one[0]}`, Number(one[1]) || 0]] : [],
    ),
  );

/** Keeps a list, trimmed; what was trimmed never comes back unread. */
export function writeInbox(store: InboxStore | null, charId: string | null, list: readonly InboxEntry[]): void {
  if (!charId || !store) return;
  trimAndWrite(store, charId, list, () => true);
}

/** Read entries go first, then the oldest, and only those that `mayGo`. Answers what is kept. */
function trimAndWrite(
  store: InboxStore,
  charId: string,
  list: readonly InboxEntry[],
  mayGo: (one: InboxEntry) => boolean,
): InboxEntry[] {
  const kept = [...list];
  const gone: [string, number][] = [];
  // Their own time would not do: the table's clock may run some seconds before the phone's.
  const newest = Math.max(...list.map(({ at }) => at || 0));
  while (kept.length > INBOX_MAX) {
    const next = kept.find((one) => one.read && mayGo(one)) ?? kept.find(mayGo);
    if (!next) break;
    kept.splice(kept.indexOf(next), 1);
    if (next.kind === "handout") gone.push([next.id, newest]);
  }
  if (gone.length) {
    const all = new Map([...trimmedOf(store, charId), ...gone]);
    writeList(store, TRIMMED_PREFIX + charId, [...all].slice(-TRIMMED_MAX));
  }
  writeList(store, inboxKey(charId), kept);
  return kept;
}

/** The entries of a campaign and those of none; all of them while the campaign is "". */
export function visibleIn(list: readonly InboxEntry[], campaign: string): InboxEntry[] {
  return list.filter((one) => !campaign || !one.campaign || one.campaign === campaign);
}

/** How many are unread. */
export function unreadCount(list: readonly InboxEntry[]): number {
  return list.filter(({ read }) => !read).length;
}

// ---------------------------------------------------------------- entries

const cut = (value: unknown, max: number) => (typeof value === "string" ? value.slice(0, max) : "");

const wordsOf = ({ title, text, img }: Partial<Record<"title" | "text" | "img", unknown>>) => ({
  title: cut(title, 80),
  text: cut(text, 2000),
  img: isHandoutImg(img) ? img : null,
});

const filed = (campaign: string) => (campaign ? { campaign } : {});

/** Keeps a handout that the DM shows. One that is kept already takes the new words. Null when nothing was kept. */
export function addHandout(
  store: InboxStore | null,
  charId: string | null,
  msg: MessageOf<"handout:show">,
  now: number,
  campaign: string,
): KeptHandout | null {
  if (!store || !charId) return null;
  const id = cut(msg.id, 40) || `h:${now.toString(36)}`;
  const words = wordsOf(msg);
  const list = readInbox(store, charId);
  const known = list.find((one): one is KeptHandout => one.kind === "handout" && one.id === id);
  if (known) {
    const isSame = known.title === words.title && known.text === words.text && known.img === words.img;
    if (isSame && msg.quiet) return known;
    Object.assign(known, words, msg.quiet ? {} : { read: false, at: now || known.at });
    writeInbox(store, charId, list);
    return known;
  }
  const made: KeptHandout = { kind: "handout", id, ...words, at: now, read: false, ...filed(campaign) };
  writeInbox(store, charId, [...list, made]);
  return made;
}

let grants = 0; // of this page

/** Keeps word of a gift. Null when nothing was kept. */
export function addGrant(
  store: InboxStore | null,
  charId: string | null,
  text: string,
  note: string,
  now: number,
  campaign: string,
): KeptGrant | null {
  if (!store || !charId || !text) return null;
  grants += 1;
  const made: KeptGrant = {
    kind: "grant",
    id: `g:${now.toString(36)}:${grants}`,
    text: cut(text, 200),
    note: cut(note, 200),
    at: now,
    read: false,
    ...filed(campaign),
  };
  writeInbox(store, charId, [...readInbox(store, charId), made]);
  return made;
}

/** Marks an entry read; false when it was, or is not there. */
export function markRead(store: InboxStore | null, charId: string | null, id: string): boolean {
  const list = readInbox(store, charId);
  const unread = list.filter((one) => one.id === id && !one.read);
  for (const one of unread) one.read = true;
  if (unread.length) writeInbox(store, charId, list);
  return unread.length > 0;
}

/** Removes a handout; answers how many entries went. */
export function dropHandout(store: InboxStore | null, charId: string | null, id: string): number {
  const list = readInbox(store, charId);
  const kept = list.filter((one) => one.kind !== "handout" || one.id !== id);
  if (kept.length < list.length) writeInbox(store, charId, kept);
  return list.length - kept.length;
}

/** Removes the campaign's handouts, and those of none, for every character of the device; without a campaign all of them. */
export function clearHandouts(store: InboxStore | null, campaign: string): number {
  let gone = 0;
  for (const charId of charactersOf(store)) {
    const list = readInbox(store, charId);
    const isOther = (one: InboxEntry) => !!campaign && !!one.campaign && one.campaign !== campaign;
    const kept = list.filter((one) => one.kind === "grant" || isOther(one));
    if (kept.length < list.length) writeInbox(store, charId, kept);
    gone += list.length - kept.length;
  }
  return gone;
}

/** The characters that have an inbox on this device; none when the storage cannot be walked. */
function charactersOf(store: InboxStore | null): string[] {
  try {
    const keys = Array.from({ length: store?.length ?? 0 }, (_, i) => store?.key(i) ?? "");
    return keys.filter((key) => key.startsWith(INBOX_PREFIX)).map((key) => key.slice(INBOX_PREFIX.length));
  } catch {
    return [];
  }
}

// ---------------------------------------------------------------- what the table server kept

/** Takes in what the table server kept, without pushing out a gift; answers how many entries are new. */
export function seedHandouts(
  store: InboxStore | null,
  charId: string | null,
  list: unknown,
  revoked: unknown,
  campaign: string,
): number {
  if (!store || !charId) return 0;
  const gone = new Set((Array.isArray(revoked) ? revoked : []).map((id) => cut(id, 40)));
  const before = readInbox(store, charId);
  const kept = before.filter((one) => one.kind !== "handout" || !gone.has(one.id));
  const trimmed = trimmedOf(store, charId);
  const handouts = new Map(kept.flatMap((one) => (one.kind === "handout" ? [[one.id, one] as const] : [])));
  let isChanged = kept.length < before.length;
  const fresh: KeptHandout[] = [];

  for (const one of Array.isArray(list) ? list : []) {
    const id = isRecord(one) ? cut(one.id, 40) : "";
    if (!id || gone.has(id)) continue;
    const at = Number(one.at) || 0;
    const known = handouts.get(id);
    if (known) {
      if (campaign && !known.campaign) {
        known.campaign = campaign;
        isChanged = true;
      }
      if ((known.at || 0) < at) {
        Object.assign(known, wordsOf(one), { at });
        isChanged = true;
      }
    } else if ((trimmed.get(id) ?? -1) < at) {
      const made: KeptHandout = { kind: "handout", id, ...wordsOf(one), at, read: false, ...filed(campaign) };
      handouts.set(id, made);
      fresh.push(made);
    }
  }

  if (!isChanged && !fresh.length) return 0;
  const all = [...kept, ...fresh].sort((a, b) => (a.at || 0) - (b.at || 0));
  // A gift is told nowhere else, so no handout pushes it out.
  const stayed = new Set<InboxEntry>(trimAndWrite(store, charId, all, ({ kind }) => kind === "handout"));
  return fresh.filter((one) => stayed.has(one)).length;
}
