// A new version of the app that takes over the open page, and reloading into it without losing an edit.
import { $, button, el } from "../../../../core/elements";
import { lastSaveFailed, saveNow } from "../save";
import { toast } from "../sheets";

/** Saves and reloads the page. Stays, and says so, while the open character is not saved. */
export async function reloadApp(): Promise<void> {
  await saveNow();
  if (lastSaveFailed()) toast("this character is not saved yet - reload once it saves, so nothing is lost", "bad");
  else location.reload();
}

function showUpdateBar(): void {
  if ($("jwUpdated")) return;
  const bar = el("div", "update-bar");
  bar.id = "jwUpdated";
  bar.setAttribute("role", "status");
  bar.append(
    el("span", null, "Kestrelon was updated. Reload to use the new version."),
    button("Reload", () => void reloadApp(), "small"),
  );
  document.body.append(bar);
}

/** Whether this page is already of the newest version: one that opens after an update gets its files from the server. */
async function isNewest(): Promise<boolean> {
  const copies = await caches.keys().catch(() => []); // in the order in which they were made
  return copies.at(-1)?.endsWith(`-${globalThis.JW_VERSION}`) === true;
}

/** Offers to reload when the offline copy that serves this page gives way to a newer one, not when the first one comes. */
export function watchUpdates(): void {
  const offline = navigator.serviceWorker;
  if (!offline) return;
  let known = offline.controller;
  offline.addEventListener("controllerchange", () => {
    const before = known;
    known = offline.controller;
    if (before && known && before !== known) void isNewest().then((is) => is || showUpdateBar());
  });
}
