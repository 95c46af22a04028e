// The last edits before the page is left. Safari drops what a leaving page writes to the database, so they are noted where a page
// can still write at once, until the database has them.
import { newId } from "../../../core/chance";
import { isRecord } from "../../../core/read";

const PREFIX = "kestrelon_dm_parting:";

/** Two windows may be left at once. */
const WINDOW = newId();

/** What a page had not stored of one key. */
export interface Parting {
  name: string; // of the note itself
  key: string; // in the app's store
  was: unknown; // what the page had last read or written there
  is: unknown; // what it would have written
}

const nameOf = (key: string) => `${PREFIX}${key}#${WINDOW}`;

/** Notes a value that the page may have no time to keep; false when there is no room. */
export function notePart(key: string, was: unknown, is: unknown): boolean {
  try {
    localStorage.setItem(nameOf(key), JSON.stringify({ was, is }));
    return true;
  } catch {
    return false;
  }
}

/** Forgets a note, this window's of a key unless told otherwise: the database has it. */
export function forgetPart(key: string, name = nameOf(key)): void {
  try {
    localStorage.removeItem(name);
  } catch {
    // Where nothing can be written, nothing was noted.
  }
}

/** What was noted and not forgotten since. */
export function notedParts(): Parting[] {
  try {
    return Object.entries(localStorage)
      .filter(([name]) => name.startsWith(PREFIX))
      .map(([name, text]) => {
        const note: unknown = JSON.parse(text);
        const { was = null, is = null } = isRecord(note) ? note : {};
        return { name, key: name.slice(PREFIX.length).split("#")[0] ?? "", was, is };
      });
  } catch {
    return [];
  }
}

/** Calls `fn` some time after another window was left with edits of its own, if it has not stored them itself by then. */
export function onParting(fn: () => void): void {
  globalThis.addEventListener?.("storage", ({ key, newValue }) => {
    if (key?.startsWith(PREFIX) && newValue !== null) setTimeout(() => notedParts().length && fn(), 1000);
  });
}
