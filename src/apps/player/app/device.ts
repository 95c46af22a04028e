// This device's small storage, for what may be forgotten: what cannot be read counts as never stored.

/** The stored text, or null. */
export function readKey(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Stores a text, or removes it for null. False when the device refused, as it does when it is full. */
export function writeKey(key: string, text: string | null): boolean {
  try {
    if (text === null) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}
