// The last edits before the page is left. Safari drops what a leaving page writes to the database, so they are noted where a page
// can still write at once, until the database has them.

const PREFIX = "kestrelon_dm_parting:";

/** Notes a value that the page may have no time to keep. */
export function notePart(key: string, value: unknown): void {
  try {
    localStorage.setItem(PREFIX + key, JSON.stringify(value));
  } catch {
    // No room, or none allowed: the write to the database is all that there is, and most browsers keep it.
  }
}

/** Forgets a note: the database has this value, or a newer one. */
export function forgetPart(key: string): void {
  try {
    localStorage.removeItem(PREFIX + key);
  } catch {
    // Where nothing can be written, nothing was noted.
  }
}

/** What was noted and not forgotten since, by its key. */
export function notedParts(): [key: string, value: unknown][] {
  try {
    return Object.entries(localStorage)
      .filter(([key]) => key.startsWith(PREFIX))
      .map(([key, text]) => [key.slice(PREFIX.length), JSON.parse(text)]);
  } catch {
    return [];
  }
}
