// A page that stands open while the site gets a new version goes on with its own. It offers to reload once the new one is in
// place, and at once when a part of its own can no longer be had.
import { $, button, el } from "../../core/elements";

function showUpdateBar(reload: () => void): void {
  if ($("jwUpdated")) return;
  const bar = el("div", "update-bar");
  bar.id = "jwUpdated";
  bar.setAttribute("role", "status");
  bar.append(
    el("span", null, "Kestrelon was updated. Reload to use the new version."),
    button("Reload", reload, "small"),
  );
  document.body.append(bar);
}

/** Whether this page is already of the newest version: one that opens after an update gets its files from the server. */
async function isNewest(): Promise<boolean> {
  const copies = await caches.keys().catch(() => []); // in the order in which they were made
  return copies.at(-1)?.endsWith(`-${globalThis.JW_VERSION}`) === true;
}

/** The folder of this page's own code, as its address names it; null where sources are served as they are. */
const OWN_CODE = /\/code\/\w+\//.exec(import.meta.url)?.[0];

/** Whether the server gives this very page out with other code by now. False when it cannot be asked. */
async function isReplaced(): Promise<boolean> {
  if (!OWN_CODE) return false;
  try {
    const page = await fetch(location.pathname, { cache: "no-store" });
    return page.ok && !(await page.text()).includes(OWN_CODE);
  } catch {
    return false; // no network: the part is asked for again when it is next needed
  }
}

/** Per-tab storage: which tab stood open when this page was reloaded into a new version. */
const TAB = "jw_tab_before_update";

/** The tab to open again after such a reload; null at any other start. */
export function tabBefore(): string | null {
  try {
    const id = sessionStorage.getItem(TAB);
    sessionStorage.removeItem(TAB);
    return id;
  } catch {
    return null; // storage refuses: the first tab opens
  }
}

/** Reloads with everything as it was: what is being typed is taken in first, as if the field were left. */
function reloadAt(tab: string | null, reload: () => void): void {
  const { activeElement } = document;
  if (activeElement instanceof HTMLElement) activeElement.blur();
  try {
    if (tab) sessionStorage.setItem(TAB, tab);
  } catch {
    // the first tab opens then
  }
  reload();
}

/**
 * Offers to reload when the offline copy that serves this page gives way to a newer one, not when the first one comes, and
 * when a part of the page does not load since the site has another version. `tab` says which one to come back to.
 */
export function watchUpdates(tab: () => string | null, reload = () => location.reload()): void {
  const offer = () => showUpdateBar(() => reloadAt(tab(), reload));
  addEventListener("vite:preloadError", () => {
    void isReplaced().then((is) => is && offer());
  });
  const offline = navigator.serviceWorker;
  if (!offline) return;
  let known = offline.controller;
  offline.addEventListener("controllerchange", () => {
    const before = known;
    known = offline.controller;
    if (before && known && before !== known) void isNewest().then((is) => is || offer());
  });
}
