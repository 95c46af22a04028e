// Keeping a mount and the table server's document the same: reading, saving, and merging when another DM saved first.
import { asText } from "../core/read";
import type { MapMount } from "./mount";
import { busyForReload, loadState, putOff } from "./sync/read";
import { save, saveBeforeLeaving } from "./sync/save";

export { hideEmpty, loadImage, showDocument, showEmpty } from "./sync/picture";
export { loadState } from "./sync/read";
export { edit, markDirty, snapshot } from "./sync/save";

/**
 * Follows the bus, the link and the page's coming and going. Answers the function that ends it: unsaved edits then go out at
 * once, and a save that comes back as stale is still merged.
 */
export function followTable(m: MapMount): () => void {
  const stop = new AbortController();
  const { signal } = stop;
  /** A device that slept, or was out of reach, has missed what was said meanwhile. */
  const catchUp = () => {
    if (document.hidden || m.destroyed) return;
    if (!m.isDM) void loadState(m);
    else if (m.unsaved) void save(m);
  };
  const leave = () => saveBeforeLeaving(m);
  document.addEventListener("visibilitychange", () => (document.hidden ? leave() : catchUp()), { signal });
  window.addEventListener("online", catchUp, { signal });
  window.addEventListener("pageshow", (event) => event.persisted && catchUp(), { signal });
  window.addEventListener("pagehide", leave, { signal });
  const renew = (rev: string) => {
    if (busyForReload(m)) putOff(m, rev);
    else void loadState(m);
  };
  const leaveBus = m.bus?.on((msg) => {
    if (m.destroyed) return;
    if (msg.t === "assets:updated") m.manifestMaps = null;
    if (msg.t !== "worldmap:updated") return;
    const rev = asText(msg.rev);
    if (!rev || !m.ownRevs.has(rev)) renew(rev);
  });
  // The document was read before the link stood: what changed in between, nobody has told this window.
  const leaveStart = m.bus?.onLinkChange?.((state) => {
    if (state !== "up") return;
    leaveStart?.();
    renew("");
  });
  const leaveLink = m.bus?.onReconnect?.(catchUp);
  return () => {
    stop.abort();
    leaveBus?.();
    leaveLink?.();
    leaveStart?.();
    if (m.unsaved && !m.saving) void save(m);
  };
}
