// The one open character: opening it, reporting edits, and getting every edit into the store exactly once. How that is
// certain stands in save/ledger.ts.

import { PROVISIONAL_RE } from "../../../character/record";
import { type DeviceSave, onDeviceSave } from "../../../character/store";
import type { CharacterRecord } from "../../../character/types";
import type { ItemGrant } from "../../../core/bus/types";
import { PACKAGED_START } from "../../../core/settings";
import { bus, char, fire, MODE_KEY, onBus, type PlayerMode, playerMode } from "./app";
import { lookAgain } from "./derived";
import { readKey, writeKey } from "./device";
import { revisionOf } from "./save/ledger";
import { catchUp, expectRevision, loseBase } from "./save/refresh";
import {
  dropOver,
  isJoined,
  isReadOnly,
  isUnsaved,
  keepCopy,
  letCopyGo,
  lifecycles,
  open,
  paintUnsaved,
  type SaveLifecycle,
} from "./save/state";
import { resumeSaving, save, saveSoon } from "./save/write";
import "./save/left";
import { toast } from "./sheets";

export { connectionLost, paintDeviceNote } from "./save/line";
export { dropEdits, loadCharacter, openNew, setCharacter } from "./save/open";
export { holdSaves, isReadOnly, markReadOnly, type SaveLifecycle } from "./save/state";

// ---------------------------------------------------------------- edits

/** Notes an edit where it survives a reload; false when this page may not save the sheet. */
function noteEdit(): boolean {
  lookAgain();
  const life = open();
  if (!life || isReadOnly(life.record.id)) return false;
  life.edited = true;
  life.refused = false;
  paintUnsaved();
  keepCopy(life);
  saveSoon(life);
  return true;
}

/**
 * Reports an edit made in place on `char`: marks it unsaved, tells every screen, and saves 900 ms after the last one.
 * Nothing on a read-only sheet.
 */
export function markDirty(): void {
  if (noteEdit()) fire("edit");
}

/**
 * Reports an edit without telling the screens, for a change that the caller's own repaint already shows. A repaint may call
 * only this one.
 */
export function markDirtySilently(): void {
  noteEdit();
}

/** Saves now what is unsaved, after a save already out. Resolves in every case and never rejects. */
export async function saveNow(): Promise<void> {
  const life = open();
  if (life) await save(life);
}

/** Whether the open character's last save did not land. */
export function lastSaveFailed(): boolean {
  return open()?.failed ?? false;
}

/** Whether the open character has edits that its store may lack. */
export function hasUnsavedEdits(): boolean {
  const life = open();
  return !!life && isUnsaved(life);
}

/** Notes why and when the open character died; the caller marks it dirty. */
export function noteDeath(cause: "saves" | "massive"): void {
  if (char) Object.assign(char.hp, { deathCause: cause, deathAt: new Date().toISOString() });
}

// ---------------------------------------------------------------- what the table changes

/** The open character in each state that its saving compares: what is taken from it must be there in all of them. */
export function openStates(): CharacterRecord[] {
  const life = open();
  return life ? [life.record, ...(life.base ? [life.base] : []), ...life.sent.map(({ data }) => data)] : [];
}

/** To be told of a grant that is left to the stored sheet: what this page holds is behind it. */
export function grantMissed({ to, rev }: ItemGrant): void {
  expectRevision(to, rev);
  void catchUp(open()); // with unsaved edits, their save finds out
}

/**
 * To be told of every grant put on the open sheet, so that merging never takes it for the player's own edit: `apply` does to
 * a copy what was done to the sheet.
 */
export function grantApplied(msg: ItemGrant, apply: (copy: CharacterRecord) => void): void {
  const life = open();
  if (!life?.base || msg.to !== life.record.id) return;
  letCopyGo(life); // it is without the gift, like everything else here until now
  const { base, record } = life;
  const states = [base, ...life.sent.map(({ data }) => data)];
  for (const state of states) {
    apply(state);
    state._grants = record._grants;
  }
  expectRevision(record.id, msg.rev);
  if (msg.rev === revisionOf(base) + 1) {
    // Of a copy without its base, its oldest state has to tell how new it is.
    for (const state of [record, ...states]) state._rev = msg.rev;
    dropOver(life, msg.rev);
  }
  keepCopy(life);
}

/** Follows the store. What was changed while this page might not save the sheet turns up as an edit then, and is saved. */
async function keepUp(life: SaveLifecycle | null): Promise<boolean> {
  const isGone = await catchUp(life);
  if (life && isUnsaved(life) && !life.timer && !life.writing) saveSoon(life);
  return isGone;
}

/** Another screen has saved a character: the open one follows. */
function follow({ id, rev, was }: DeviceSave): void {
  expectRevision(id, rev);
  const life = open();
  if (life?.record.id === id && rev !== revisionOf(life.base)) void keepUp(life);
  if (was === id) return;
  lifecycles()
    .filter(({ record, writing }) => record.id === was && !writing)
    .forEach(findAgain);
}

/** Its naming in another window has given it another id: the save finds it at its new place. */
function findAgain(moved: SaveLifecycle): void {
  loseBase(moved);
  void save(moved);
}

onBus((msg) => {
  if (msg.t === "char:saved") follow(msg);
});
if (!isJoined) onDeviceSave(follow);

bus.onLinkChange((state) => {
  if (state === "up") resumeSaving();
});

// What changed while the link was lost, or while another page lay over this one, was told to nobody here.
bus.onReconnect(() => void keepUp(open()));
addEventListener("pageshow", async ({ persisted }) => {
  if (!persisted) return;
  const life = open();
  for (const left of lifecycles().filter((one) => one !== life)) {
    left.refused = false; // it may stand on what another window has changed, and must not be written over that
    void save(left);
  }
  if ((await keepUp(life)) && life && PROVISIONAL_RE.test(life.record.id)) findAgain(life);
});

// ---------------------------------------------------------------- joining and leaving a table

/** The native shell names itself so in its pages' user agent. */
const IN_SHELL = /\bKestrelonApp\b/;

/**
 * Saves, then reloads the page in the other mode. Answers the mode that holds: still the old one when a named character
 * could not be saved or the device keeps no settings, which it says itself.
 */
export async function setPlayerMode(next: PlayerMode): Promise<PlayerMode> {
  const now = playerMode();
  if (next === now) return now;
  await saveNow();
  const life = open();
  if (life && isUnsaved(life) && life.record.name.trim()) {
    toast("this character is not saved yet - the mode was not changed, so nothing is lost", "bad");
    return now;
  }
  // The packaged pages are always alone. A table's own page cannot be.
  const packaged = new URL(PACKAGED_START);
  if (next === "local" && IN_SHELL.test(navigator.userAgent) && location.host !== packaged.host) {
    location.href = packaged.href;
    return next;
  }
  writeKey(MODE_KEY, next);
  if (readKey(MODE_KEY) !== next) {
    const what = next === "hosted" ? "joined" : "left";
    toast(`this browser is not letting Kestrelon save settings, so the table cannot be ${what} here`, "bad");
    return now;
  }
  location.reload();
  return next;
}
