// Reading the document, when the map opens and whenever another window changed it. No read replaces an edit that is not saved.
import { record } from "../../core/read";
import { blankState, sanitizeState, type WorldMapBackup } from "../document";
import type { MapMount } from "../mount";
import { dropPicture, hasPicture, requestRender } from "../view";
import { drawStatus } from "../view/status";
import { sayOnCard, showDocument } from "./picture";
import { readMap } from "./save";

const RETRY_MS = 4000;
const UNAVAILABLE = "The world map cannot be shown right now. It will appear here as soon as the DM restores it.";

/** Reads the document and shows it; a failed read keeps the map on screen and is tried again. Never rejects. */
export async function loadState(m: MapMount): Promise<void> {
  const [ticket, edits] = [++m.loadTicket, m.edits];
  const read = await readMap(m.src);
  if (m.destroyed) return;
  if (read.status === "failed") return tryAgain(m);
  if (ticket !== m.loadTicket) return;
  if (m.edits !== edits || busyForReload(m)) return putOff(m, "");
  if (read.status === "damaged") return showDamage(m, record(read.raw).backups);
  m.loadError = "";
  if (!m.isDM && record(read.raw).unavailable === true) {
    m.loadError = "the world map cannot be shown right now";
    clearStage(m);
    return sayOnCard(m, UNAVAILABLE);
  }
  if (read.rev !== null && read.rev === m.baseRev && hasPicture(m)) {
    drawStatus(m); // nothing new, and the history of Undo still holds
    return;
  }
  const state = sanitizeState(read.raw);
  Object.assign(m, { state, baseRev: read.rev, baseDoc: { ...state }, sent: [], replaced: null, undoStack: [] });
  m.selection.clear();
  showDocument(m);
  drawStatus(m);
}

function tryAgain(m: MapMount): void {
  console.warn("[worldmap] could not read the world map");
  m.loadError = "could not reach the server — retrying";
  drawStatus(m);
  m.loadRetry ??= setTimeout(() => {
    m.loadRetry = null;
    if (!m.destroyed) void loadState(m);
  }, RETRY_MS);
}

function clearStage(m: MapMount): void {
  dropPicture(m);
  m.els.empty.classList.add("on");
  requestRender(m);
  drawStatus(m);
}

/** Offers the backups of a damaged file. Whatever the DM saves now takes its place. */
function showDamage(m: MapMount, backups: unknown): void {
  m.loadError = "the saved world map file is damaged";
  m.baseRev = null;
  m.baseDoc ??= blankState();
  clearStage(m);
  m.ui.damaged(Array.isArray(backups) ? (backups as WorldMapBackup[]) : []);
}

// ---------------------------------------------------------------- not under the DM's hands

/** Whether the DM has something in hand that a newly read document would break. Never in a viewer. */
export function busyForReload(m: MapMount): boolean {
  if (!m.isDM) return false;
  const isInHand = m.drag ?? m.pinch ?? m.polyPts ?? m.editingPinId;
  const isNaming = document.activeElement?.matches(".wm-gname") && m.els.groups?.contains(document.activeElement);
  return m.unsaved || m.saving || isInHand !== null || isNaming === true || Date.now() < m.suppressUntil;
}

/** Notes an update for later; "" for one without a revision. */
export function putOff(m: MapMount, rev: string): void {
  m.skippedRevs.push(rev);
  m.pendingReload = true;
  reloadWhenQuiet(m);
}

/** Reads what was put off, as soon as the DM is no longer busy. It looks again until then. */
function reloadWhenQuiet(m: MapMount): void {
  if (!m.pendingReload || m.destroyed || m.quietTimer !== null) return;
  m.quietTimer = setTimeout(
    () => {
      m.quietTimer = null;
      if (!m.pendingReload || m.destroyed) return;
      if (busyForReload(m)) return reloadWhenQuiet(m);
      m.pendingReload = false;
      m.skippedRevs = [];
      void loadState(m);
    },
    Math.max(300, m.suppressUntil - Date.now() + 50),
  );
}
