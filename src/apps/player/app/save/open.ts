// Which character is open: opening one with all the edits that this phone has of it, and leaving one without losing any.
import { freeCharacterId } from "../../../../character/ids";
import { blankCharacter, migrate, PROVISIONAL_RE } from "../../../../character/record";
import type { CharacterRecord } from "../../../../character/types";
import { bus, type CharReason, char, fire, LAST_CHARACTER_KEY, replaceChar, store } from "../app";
import { writeKey } from "../device";
import { type DeviceCopy, deviceCopiesOf, dropDeviceCopies, linksOf, unsentIds } from "../devicecopy";
import { disarmSummon, disarmTemplate, getArmedSummon, getArmedTemplate } from "../hooks";
import { copyOf, isBlank } from "../merge";
import { toast } from "../sheets";
import { addKept, type Copy, offerCopy, replaceCopies } from "./copies";
import { type Link, revisionOf } from "./ledger";
import { paintDeviceNote, setOpenedOffline } from "./line";
import { isNews, isSame, read, take } from "./refresh";
import {
  clearReadOnly,
  forget,
  isJoined,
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
  if (c !== char && why !== "moved" && !mayLeave(c?.id)) return;
  if (c && c !== char) lookAfter(c, revisionOf(c) ? c : null);
  show(c, why);
}

/** Whether the open character may be left for another: one whose last changes are nowhere safe needs the player's word. */
function mayLeave(forId: string | undefined): boolean {
  const life = open();
  const name = life?.record.name.trim();
  if (!life?.failed || !isUnsaved(life) || !name || life.record.id === forId) return true;
  return confirm(
    `The latest changes to ${name} were not saved. Switch anyway? Cancel keeps this sheet open so you can export it.`,
  );
}

function show(c: CharacterRecord | null, why: CharReason): void {
  requests += 1;
  const left = open();
  const isReload = !!left?.base && c?.id === left.record.id; // one that was never stored may go by the same id
  replaceChar(c);
  if (left && left.record !== c) {
    if (!isReload && getArmedSummon()) disarmSummon();
    if (!isReload && getArmedTemplate()) disarmTemplate();
    if (!isReload && isBlank(left.record)) void discard(left);
    else if (isReload || !isUnsaved(left)) forget(left);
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

/** A new character that is left as it began is not kept: the device stored it only for a reload. */
async function discard(life: SaveLifecycle): Promise<void> {
  while (life.writing) await life.writing; // it may be about to be stored
  if (life === open() || !isBlank(life.record)) return;
  const stored = life.base;
  dropEdits(life.record.id);
  // Another window may have begun it meanwhile.
  if (stored && !isJoined) await store.remove(stored.id, revisionOf(stored));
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
  const isOurs = isJoined && PROVISIONAL_RE.test(id);
  const isHere = isOurs && (!!find(id) || deviceCopiesOf(id).some(({ dirty }) => dirty));
  const found = isHere ? null : await read(id);
  if (request !== requests) return;
  if (found?.ok) clearReadOnly(id); // the table shows a sheet to nobody but its owner

  const known = find(id, found?.ok ? found.data : null);
  const copies = deviceCopiesOf(id);
  if (found?.ok) {
    if (!known) openStored(found.data, copies);
    else {
      known.refused = false;
      if (known.isBlind || isNews(known, found.data)) take(known, found.data);
      replaceCopies(known, addKept(known, copies));
      if (isUnsaved(known)) saveSoon(known);
      if (known !== open() && mayLeave(id)) show(known.record, "load");
    }
  } else if (!found || isNoAnswer(found)) {
    if (!known) openCopy(id, copies, !isOurs);
    else if (known !== open() && mayLeave(id)) showOffline(known);
  } else if (known !== open() || !known) {
    const unsent = copies.find(({ dirty }) => dirty);
    if (found.status === 404 && unsent) return openCopy(id, copies, false);
    toast(`could not open ${id}`);
    // It stays here as well: the DM may hand the character back to this phone.
    if (unsent && found.status === 403) offerCopy(unsent, "This character now belongs to another player at the table.");
  }
}

/** The saving of a character that is open, or was left before all of it was stored. */
const find = (id: string, fresh: CharacterRecord | null = null): SaveLifecycle | undefined =>
  [open(), ...lifecycles()].find((life) => life?.record.id === id && (!fresh || isSame(life, fresh))) ?? undefined;

function openStored(fresh: CharacterRecord, copies: readonly Copy[]): void {
  if (!mayLeave(fresh.id)) return;
  const life = lookAfter(fresh, fresh);
  const added = addKept(life, copies);
  show(fresh, "load");
  replaceCopies(life, added);
  if (!isUnsaved(life)) return;
  const isNewer = added.some(({ copy }) => revisionOf(copy.base) !== revisionOf(fresh));
  if (isNewer) toast("this sheet also changed on another screen - kept the changes made on this phone too", "warn");
  else toast("sent the changes kept on this phone", "ok");
  saveSoon(life);
}

/** The states of a copy whose character the store has under another id, if at all: its base may be there too. */
const statesOf = (copy: DeviceCopy): Link[] => [
  ...(copy.dirty && copy.base ? [{ data: copy.base, on: null }] : []),
  ...linksOf(copy),
];

/** Opens what this phone has of a character: the table is out of reach, or has none of that id. */
function openCopy(id: string, copies: readonly Copy[], isOffline: boolean): void {
  const [last, ...others] = copies;
  if (!last) toast(`could not open ${id}`);
  if (!last || !mayLeave(id)) return;
  const { base, data } = last.copy;
  const links = isOffline ? linksOf(last.copy) : statesOf(last.copy);
  const life = lookAfter(migrate(copyOf(data)), null);
  if (isOffline) {
    // Without its base the oldest state has to do, whose own edits cannot be told from the rest.
    life.isBlind = last.dirty && !base;
    life.edited = life.isBlind;
    // That may be from before it had its id and a revision, without which a table would write over whatever it has.
    life.base = { _rev: 0, ...copyOf(base ?? (links.shift()?.data || data)), id };
  }
  life.sent = links;
  const added = addKept(life, others);
  if (isOffline) showOffline(life);
  else show(life.record, "load");
  replaceCopies(life, [last, ...added]);
  paintDeviceNote(); // only now are the changes kept again
  if (!isOffline && isUnsaved(life)) saveSoon(life);
}

function showOffline(life: SaveLifecycle): void {
  life.failed = isUnsaved(life);
  life.refused = false; // while it was closed it could not be claimed
  show(life.record, "load");
  setOpenedOffline(true);
  if (life.failed) retryLater(life);
  const unsent = life.failed ? "; your changes will be sent when the server is back" : "";
  toast(`offline - opened the copy on this phone${unsent}`, "warn");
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
    if (!PROVISIONAL_RE.test(id)) continue;
    const copies = deviceCopiesOf(id);
    const kept = copies.find(({ copy: { data } }) => data.name?.trim() && !find(id, data));
    if (!kept) continue;
    const life = lookAfter(migrate(copyOf(kept.copy.data)), null);
    life.sent = statesOf(kept.copy);
    const others = copies.filter((one) => one !== kept);
    replaceCopies(life, [kept, ...addKept(life, others)]);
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
