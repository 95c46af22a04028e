// Saving, and merging when another DM saved first. An edit stays unsaved until an answer confirms it.
import { giveUpAfter } from "../../core/patience";
import { asText, record } from "../../core/read";
import { SAVE_BYTES_MAX, sanitizeState } from "../document";
import { baseAfter, isSameMap, merge3 } from "../merge";
import type { MapMount, MapSnapshot } from "../mount";
import { drawStatus } from "../view/status";

const SAVE_DEBOUNCE = 800; // ms
const RETRY_MS = 5000;
const ECHO_MS = 2500;
const UNDO_CAP = 30;
/** Browsers take no more from a page that closes. */
const LAST_WORDS = 60 * 1024; // bytes
/** So many merges in a row go out at once; then the pauses grow. */
const MERGES_AT_ONCE = 3;
const PAUSE_MAX = 30_000; // ms

/** The map, as the table server keeps it. */
export const WORLDMAP = "/api/worldmap";

// ---------------------------------------------------------------- editing

/** Notes the map's lists for Undo. Call it before a change. */
export function snapshot(m: MapMount): void {
  const { reveals, groups, pins } = m.state;
  // A pin that has no name yet does not come back.
  m.undoStack.push({ reveals, groups, pins: pins.filter(({ id }) => id !== m.blankPinId) });
  if (m.undoStack.length > UNDO_CAP) m.undoStack.shift();
}

/** Changes the map's lists as one step of Undo. A list is replaced and never changed in place: the history shares it. */
export function edit(m: MapMount, lists: Partial<MapSnapshot>): void {
  snapshot(m);
  Object.assign(m.state, lists);
  markDirty(m);
}

/** Notes a change of the map: the editor saves 800 ms after the last one. Nothing in a viewer. */
export function markDirty(m: MapMount): void {
  if (!m.isDM) return;
  m.edits += 1;
  m.unsaved = true;
  saveIn(m, SAVE_DEBOUNCE);
}

function saveIn(m: MapMount, ms: number): void {
  if (m.dirtyTimer !== null) clearTimeout(m.dirtyTimer);
  m.dirtyTimer = setTimeout(() => {
    m.dirtyTimer = null;
    void save(m);
  }, ms);
  drawStatus(m);
}

// ---------------------------------------------------------------- saving

/** The document as a save's body, with its size; null for a picture of unknown size, which would be read as no map. */
function bodyOf({ state, baseRev }: MapMount): { body: string; bytes: number } | null {
  if (state.image && !state.w) return null;
  const body = JSON.stringify(baseRev === null ? state : { ...state, _baseRev: baseRev });
  return { body, bytes: new TextEncoder().encode(body).length };
}

/** Sends a save; null without an answer. */
async function post(
  body: string,
  keepalive: boolean,
): Promise<{ status: number; said: Record<string, unknown> } | null> {
  try {
    const headers = { "Content-Type": "application/json" };
    const answer = await fetch(WORLDMAP, { method: "POST", headers, body, keepalive, signal: giveUpAfter(60_000) });
    return { status: answer.status, said: record(await answer.json().catch(() => null)) };
  } catch {
    return null;
  }
}

/** Keeps what is on its way until an answer tells what became of it. */
function noteSent(m: MapMount): void {
  m.sentEdits = m.edits;
  if (!m.sent.length || !isSameMap(m.sent.at(-1)!, m.state)) m.sent.push({ ...m.state });
}

/** Saves the document, or once more after the save that is out. */
export async function save(m: MapMount, isLast = false): Promise<void> {
  if (m.dirtyTimer !== null) clearTimeout(m.dirtyTimer);
  m.dirtyTimer = null;
  if (m.saving) {
    m.resaveAfter ||= m.edits !== m.sentEdits;
    return;
  }
  const out = bodyOf(m);
  if (!out) return; // the picture's size comes with the picture, and is a change of its own
  m.lastSaveKB = Math.round(out.bytes / 1024);
  if (out.bytes > SAVE_BYTES_MAX) {
    const mb = (bytes: number) => Math.round(bytes / 1024 ** 2);
    const why = `the map is ${mb(out.bytes)} MB of fog, over the ${mb(SAVE_BYTES_MAX)} MB limit: merge or delete some shapes`;
    return fail(m, why, false);
  }
  m.saving = true;
  m.edits += 1; // a read that is out has the map from before
  noteSent(m);
  const [sent, edits] = [{ ...m.state }, m.edits];
  m.suppressUntil = Date.now() + ECHO_MS;
  drawStatus(m);

  const answer = await post(out.body, isLast && out.bytes <= LAST_WORDS);
  m.suppressUntil = Date.now() + ECHO_MS;
  const { status = 0, said = {} } = answer ?? {};
  const isSaved = status >= 200 && status < 300;
  if (isSaved && said.rev !== undefined) {
    markOwnRev(m, said.rev);
    Object.assign(m, { baseRev: asText(said.rev), baseDoc: sent, sent: [], conflictTries: 0 });
  }
  if (status === 409 && said.error === "stale") return merge(m);
  if (isSaved && m.edits === edits) m.unsaved = false;
  m.saving = false;
  if (m.resaveAfter) {
    m.resaveAfter = false;
    return save(m);
  }
  if (isSaved) {
    settle(m);
  } else {
    console.warn("[worldmap] save failed", answer ? said : "no answer");
    if (answer) fail(m, asText(said.error) || `HTTP ${status}`, status >= 500);
    else fail(m, "server unreachable?", true);
  }
}

/** Everything is at the table. */
function settle(m: MapMount): void {
  m.saveError = "";
  if (m.saveRetry !== null) clearTimeout(m.saveRetry);
  m.saveRetry = null;
  drawStatus(m);
}

/** Says why the edits are not saved. They go out again after a while, or with the next edit if asking again is no use. */
function fail(m: MapMount, why: string, retry: boolean): void {
  m.saveError = why;
  drawStatus(m);
  if (!retry || m.saveRetry !== null) return;
  m.saveRetry = setTimeout(() => {
    m.saveRetry = null;
    if (m.saveError && m.dirtyTimer === null && !m.saving) void save(m);
  }, RETRY_MS);
}

/** Notes a revision that this editor made: its echo says nothing new, also when it came before the answer. */
function markOwnRev(m: MapMount, rev: unknown): void {
  if (m.ownRevs.size > 200) m.ownRevs.clear();
  m.ownRevs.add(asText(rev));
  m.skippedRevs = m.skippedRevs.filter((skipped) => skipped !== asText(rev));
  if (!m.skippedRevs.length) m.pendingReload = false;
}

/**
 * Sends what is unsaved while the page still can. It may live on, or not: the edits count as unsaved until an answer comes, and
 * go out again when the page returns.
 */
export function saveBeforeLeaving(m: MapMount): void {
  if (!m.unsaved) return;
  if (!m.saving) return void save(m, true);
  if (m.sentEdits === m.edits) return;
  // The save that is out lacks the last edits. Should it get lost, this one comes in its place.
  m.resaveAfter = true;
  const out = bodyOf(m);
  if (!out || out.bytes > LAST_WORDS) return;
  noteSent(m);
  void post(out.body, true).then((answer) => answer?.said.rev !== undefined && markOwnRev(m, answer.said.rev));
}

// ---------------------------------------------------------------- merging

/** Puts this window's edits onto the newer document, and saves that. It goes on until the edits are in. */
async function merge(m: MapMount): Promise<void> {
  m.conflictTries += 1;
  m.resaveAfter = false; // the merged document has it all
  const read = await readMap(WORLDMAP);
  m.saving = false;
  if (read.status !== "read") return fail(m, "server unreachable?", true);
  const theirs = sanitizeState(read.raw);
  const base = m.sent.reduce((from, sent) => baseAfter(from, sent, theirs), m.baseDoc ?? theirs);
  const isSwitched = m.state.image !== base.image;
  const merged = merge3(base, m.state, theirs);
  if (!isSwitched && !isSameMap(base, theirs)) m.undoStack = []; // Undo takes back nothing of the other DM's
  Object.assign(m, { state: { ...merged }, baseRev: read.rev, baseDoc: theirs, sent: [] });
  if (!m.destroyed) m.ui.document();
  if (isSameMap(merged, theirs)) {
    Object.assign(m, { unsaved: false, conflictTries: 0 }); // it had arrived before
    return settle(m);
  }
  const waits = m.conflictTries - MERGES_AT_ONCE;
  if (waits <= 0) return save(m);
  saveIn(m, Math.min(PAUSE_MAX, 500 * 2 ** waits));
}

/** What became of a read. */
export type MapRead =
  | { status: "read"; raw: unknown; rev: string | null } // the document as it came, with its revision
  | { status: "damaged"; raw: unknown } // its file cannot be read; the answer names the backups
  | { status: "failed" };

/** Asks the table for the map. */
export async function readMap(src: string): Promise<MapRead> {
  try {
    const answer = await fetch(src, { cache: "no-store", signal: giveUpAfter(60_000) });
    if (!answer.ok && answer.status !== 409) return { status: "failed" };
    const raw: unknown = await answer.json();
    if (!answer.ok) return { status: "damaged", raw };
    return { status: "read", raw, rev: answer.headers.get("X-Worldmap-Rev") };
  } catch {
    return { status: "failed" };
  }
}
