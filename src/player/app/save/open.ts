// Which character is open: opening one with all the edits that this phone has of it, and leaving one without losing any.
import { freeCharacterId } from "../../character/file";
import { blankCharacter, migrate, PROVISIONAL_RE } from "../../character/record";
import type { CharacterRecord } from "../../character/types";
import { bus, type CharReason, char, fire, LAST_CHARACTER_KEY, replaceChar } from "../app";
import { writeKey } from "../device";
import {
  type DeviceCopy,
  deviceCopiesOf,
  dropDeviceCopies,
  dropKeptCopy,
  type KeptCopy,
  touch,
  unsentIds,
} from "../devicecopy";
import { disarmSummon, disarmTemplate, getArmedSummon, getArmedTemplate, hooks } from "../hooks";
import { copyOf } from "../merge";
import { toast } from "../sheets";
import { carry, holds, type Link, revisionOf } from "./ledger";
import { setOpenedOffline } from "./line";
import { isNews, read, take } from "./refresh";
import {
  clearReadOnly,
  forget,
  isJoined,
  isReadOnly,
  isUnsaved,
  keepCopy,
  lifecycles,
  lookAfter,
  open,
  paintUnsaved,
  type SaveLifecycle,
} from "./state";
import { isNoAnswer, retryLater, save, saveSoon } from "./write";

/** Rises with every character that is asked for: an answer that comes after the next request is dropped. */
let requests = 0;

/**
 * Makes a record the open character, or none, after writing the one being left; a failed save asks the player first, who may
 * stay. Callers check `char` afterwards. Another object with the open id is a reload: it asks, writes and disarms nothing.
 */
export function setCharacter(c: CharacterRecord | null, why: CharReason = "load"): void {
  if (c !== char && !mayLeave(c?.id)) return;
  // What comes from a table has a revision; on the device only a new character is not stored yet.
  const isStored = isJoined ? revisionOf(c) > 0 : why !== "new";
  if (c && c !== char) lookAfter(c, isStored ? c : null);
  show(c, why);
}

/** Whether the open character may be left for another: one whose last changes are nowhere safe needs the player's word. */
function mayLeave(forId: string | undefined): boolean {
  const life = open();
  const name = life?.record.name.trim();
  if (!life?.failed || !isUnsaved(life) || !name || life.record.id === forId || isReadOnly(life.record.id)) return true;
  return confirm(
    `The latest changes to ${name} were not saved. Switch anyway? Cancel keeps this sheet open so you can export it.`,
  );
}

function show(c: CharacterRecord | null, why: CharReason): void {
  requests += 1;
  const left = open();
  const isReload = !!c && c.id === left?.record.id;
  replaceChar(c);
  if (left && left.record !== c) {
    if (!isReload && getArmedSummon()) disarmSummon();
    if (!isReload && getArmedTemplate()) disarmTemplate();
    if (isReload || !isUnsaved(left)) forget(left);
    else {
      left.refused = false;
      void save(left);
    }
  }
  if (c) writeKey(LAST_CHARACTER_KEY, c.id);
  setOpenedOffline(false);
  fire(why);
  paintUnsaved();
}

/**
 * Opens a stored character with the edits that this phone still keeps for it, or its kept copy when the table is out of
 * reach; says itself why it could not. The last request wins, and no edit made meanwhile is lost. Screens call
 * `hooks.loadCharacter`.
 */
export async function loadCharacter(id: string): Promise<void> {
  requests += 1;
  const request = requests;
  // No table knows a character that has no name yet, or had none when this phone last reached one.
  const isHere = isJoined && PROVISIONAL_RE.test(id) && (!!find(id) || deviceCopiesOf(id).some(({ dirty }) => dirty));
  const found = isHere ? null : await read(id);
  if (request !== requests) return;
  if (found?.ok) clearReadOnly(id); // the table shows a sheet to nobody but its owner

  const known = find(id);
  const copies = deviceCopiesOf(id);
  if (found?.ok) {
    if (!known) openStored(found.data, copies);
    else {
      known.refused = false;
      if (isNews(known, found.data)) take(known, found.data);
      if (isUnsaved(known)) saveSoon(known);
      if (known !== open() && mayLeave(id)) show(known.record, "load");
    }
  } else if (!found || isNoAnswer(found)) {
    if (!known) openCopy(id, copies, found !== null);
    else if (known !== open() && mayLeave(id)) showOffline(known);
  } else if (known !== open() || !known) {
    const unsent = copies.find(({ dirty }) => dirty);
    if (found.status === 404 && unsent) return openCopy(id, copies, false);
    toast(`could not open ${id}`);
    if (unsent) rescue(unsent, "This character now belongs to another player at the table.");
  }
}

/** The saving of a character that is open, or was left before all of it was stored. */
const find = (id: string): SaveLifecycle | undefined => lifecycles().find(({ record }) => record.id === id);

type Copy = KeptCopy & { copy: DeviceCopy };

/** Offers a copy as a file that nothing here can take in. */
function rescue(kept: Copy, why: string): void {
  if (!hooks.fileRescue) return;
  hooks.fileRescue(`${why} Write your copy to a file so your changes are not lost.`, migrate(kept.copy.data));
  dropKeptCopy(kept);
}

function openStored(fresh: CharacterRecord, copies: readonly Copy[]): void {
  if (!mayLeave(fresh.id)) return;
  const { record, sent, added } = withKept(fresh, copies);
  const life = lookAfter(record, fresh);
  life.sent = sent;
  show(record, "load");
  replaceCopies(life, added);
  if (!sent.length) return;
  const isNewer = added.some(({ copy }) => revisionOf(copy.base) !== revisionOf(fresh));
  if (isNewer) toast("this sheet also changed on another screen - kept the changes made on this phone too", "warn");
  else toast("sent the changes kept on this phone", "ok");
  saveSoon(life);
}

/** Opens what this phone has of a character: the table is out of reach, or has none of that id. */
function openCopy(id: string, copies: readonly Copy[], isOffline: boolean): void {
  const [last, ...others] = copies;
  if (!last) toast(`could not open ${id}`);
  if (!last || !mayLeave(id)) return;
  const { base, data, sent = [] } = last.copy;
  const rest = withKept(data, others);
  const life = lookAfter(rest.record, isOffline ? (base ?? data) : null);
  life.isBlind = isOffline && last.dirty && !base;
  life.sent = last.dirty ? [...sent, { data, on: null }, ...rest.sent] : rest.sent;
  if (isOffline) showOffline(life);
  else show(life.record, "load");
  replaceCopies(life, [last, ...rest.added]);
  if (!isOffline && isUnsaved(life)) saveSoon(life);
}

function showOffline(life: SaveLifecycle): void {
  life.failed = isUnsaved(life);
  show(life.record, "load");
  setOpenedOffline(true);
  if (life.failed) retryLater(life);
  const unsent = life.failed ? "; your changes will be sent when the server is back" : "";
  toast(`offline - opened the copy on this phone${unsent}`, "warn");
}

// ---------------------------------------------------------------- the copies on this device

/** A record with the unsent edits of copies on top, and which copies those were. */
function withKept(
  stored: CharacterRecord,
  copies: readonly Copy[],
): { record: CharacterRecord; sent: Link[]; added: Copy[] } {
  let record = copyOf(stored);
  const all: Link[] = [];
  const added: Copy[] = [];
  for (const kept of copies.filter(({ dirty }) => dirty)) {
    const { base, data, sent = [] } = kept.copy;
    const here = all.at(-1)?.data ?? stored;
    const isSame = revisionOf(data) > 0 && revisionOf(data) === revisionOf(stored);
    const links = [...sent, { data, on: null }];
    const isKnown = links.some((link) => holds(here, link.data));
    // Edits can be told only from what they were made on. A copy that was never at a table is another character's.
    if (!isKnown && !isSame && !revisionOf(base)) {
      if (revisionOf(stored)) rescue(kept, "The copy on this phone could not be merged with the newer sheet.");
      continue;
    }
    const carried = carry({ base: base ?? (isSame ? stored : null), sent: links }, here, (text) => toast(text, "warn"));
    record = carried.record;
    all.push(...carried.sent);
    added.push(kept);
  }
  return { record: migrate(record), sent: all, added };
}

/** Keeps one copy in place of those that went into it. */
function replaceCopies(life: SaveLifecycle, copies: readonly Copy[]): void {
  keepCopy(life);
  for (const kept of copies)
    if (life.kept) dropKeptCopy(kept);
    else touch(kept);
}

// ---------------------------------------------------------------- beginning and letting go

/** Opens an empty character under an id that holds until it has a name. On the device it is stored at once. */
export function openNew(): void {
  const taken = new Set([...unsentIds(), ...lifecycles().map(({ record }) => record.id)]);
  const c = migrate(blankCharacter());
  c.id = freeCharacterId(c.id, taken);
  setCharacter(c, "new");
  const life = open();
  if (life?.record !== c) return; // the player stayed with the other one
  life.edited = true;
  keepCopy(life);
  void save(life);
}

/** A character that got its name while the table was away goes there as soon as it answers, open or not. */
function sendNamed(): void {
  for (const id of unsentIds()) {
    if (!PROVISIONAL_RE.test(id) || find(id)) continue;
    const kept = deviceCopiesOf(id)[0];
    if (!kept?.copy.data.name?.trim()) continue;
    const { data, sent = [] } = kept.copy;
    const life = lookAfter(migrate(copyOf(data)), null);
    life.sent = [...sent, { data, on: null }];
    replaceCopies(life, [kept]);
    void save(life);
  }
}

bus.onLinkChange((state) => {
  if (state === "up") sendNamed();
});

/** Forgets a character's unsaved edits: it is not wanted, or an import has replaced it in the store. */
export function dropEdits(id: string): void {
  const life = find(id);
  if (life) forget(life);
  dropDeviceCopies(id);
}
