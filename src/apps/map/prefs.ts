// Preferences change with every step of a slider, and are written once it rests.
import { toast } from "../shared/shell";
import { savePrefs } from "./store";

const REST_MS = 400;

let waiting: ReturnType<typeof setTimeout> | undefined;

/** Writes the preferences soon. */
export function savePrefsSoon(): void {
  clearTimeout(waiting);
  waiting = setTimeout(savePrefsNow, REST_MS);
}

/** Writes what still waits. */
export function savePrefsNow(): void {
  if (waiting === undefined) return;
  clearTimeout(waiting);
  waiting = undefined;
  void savePrefs().then(({ error }) => error && toast(error, { kind: "warn" }));
}

globalThis.document?.addEventListener("visibilitychange", () => {
  if (document.hidden) savePrefsNow(); // the page may never be seen again
});
