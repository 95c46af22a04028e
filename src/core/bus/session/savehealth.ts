// Whether a window's saves reach the table server, and the bar that says so when they do not.

/** Whether this window's saves reach the server. */
export interface SaveHealth {
  ok: boolean; // they do
  why: string; // why not, in words for the user; "" when they do
}

/** How the bar ends: what else is missing, and whether trying again can help. */
export interface Outlook {
  isFinal?: boolean; // only the DM's current link helps
  isWide?: boolean; // nothing at all gets through
}

/** Remembers whether saves get through, and shows the bar when that changes. */
export function createHealth(paint: (why: string | null, outlook?: Outlook) => void, isShown: () => boolean) {
  let health: SaveHealth = { ok: true, why: "" };
  return {
    read: (): SaveHealth => ({ ...health }),
    /** Null when saves get through, else why not. */
    set: (why: string | null, outlook?: Outlook) => {
      const next: SaveHealth = { ok: why === null, why: why === null ? "" : why || "unknown error" };
      if (next.ok === health.ok && next.why === health.why) return;
      health = next;
      if (isShown()) paint(next.ok ? null : next.why, outlook);
    },
  };
}

const ID = "jwSaveHealth";

const LOOKS =
  "padding:8px 16px;background:var(--qd-warn);color:var(--qd-sheet);font-size:var(--t-ui);font-weight:700;text-align:center;";

/** Over everything else, where the page has no place for notices of its own. */
const FLOATING = "position:fixed;inset:0 0 auto;z-index:2147483647;";

/** Shows the bar with this reason; null takes it away. */
export function paintSaveBar(why: string | null, { isFinal = false, isWide = false }: Outlook = {}): void {
  if (typeof document === "undefined") return;
  let bar = document.getElementById(ID);
  if (why === null) {
    bar?.remove();
    return;
  }
  if (!bar) {
    const frame = document.getElementById("chrome");
    bar = document.createElement("div");
    bar.id = ID;
    bar.setAttribute("role", "alert");
    bar.style.cssText = frame ? LOOKS : FLOATING + LOOKS;
    (frame ?? document.body).prepend(bar);
  }
  const lost = isWide ? "The table and the players are not getting anything either. " : "";
  const next = isFinal ? "; open the DM screen again with the current DM link." : "; retrying.";
  bar.textContent = `NOT SAVING to the server — ${why}. ${lost}Changes are kept in this browser only${next}`;
}
