// Keys to a table, kept on the device so that nobody can read them from its storage: encrypted with a key that lies in the
// device's object database and that no script can take out of it.

const DATABASE = "kestrelon-seal";
const STORE = "keys";
const NAME = "seal";
const MARK = "sealed:";
const IV_BYTES = 12;

const settled = <Value>(request: IDBRequest<Value>): Promise<Value> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

async function openDatabase(): Promise<IDBDatabase> {
  const opening = indexedDB.open(DATABASE, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
  return settled(opening);
}

/** The device's key, made at its first use; null when there is none and `make` does not ask for one. */
async function deviceKey(make: boolean): Promise<CryptoKey | null> {
  const database = await openDatabase();
  try {
    const read = () => settled<CryptoKey | undefined>(database.transaction(STORE).objectStore(STORE).get(NAME));
    const kept = await read();
    if (kept || !make) return kept ?? null;
    const made = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
    // Another window may have made one meanwhile: then that one counts.
    await settled(database.transaction(STORE, "readwrite").objectStore(STORE).add(made, NAME)).catch(() => {});
    return (await read()) ?? null;
  } finally {
    database.close();
  }
}

const toText = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes));
const toBytes = (text: string) => Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));

/** The secret as text to store; null where this page cannot seal it, and then it must not be stored. */
export async function seal(secret: string): Promise<string | null> {
  try {
    const key = await deviceKey(true);
    if (!key) return null;
    const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
    const hidden = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, key, new TextEncoder().encode(secret));
    return MARK + toText(new Uint8Array([...iv, ...new Uint8Array(hidden)]));
  } catch {
    return null; // plain http, or a private window
  }
}

/** The secret again; null when it cannot be had. Text that was never sealed, from an older version, comes back as it is. */
export async function unseal(kept: unknown): Promise<string | null> {
  if (typeof kept !== "string") return null;
  if (!isSealed(kept)) return kept;
  try {
    const key = await deviceKey(false);
    if (!key) return null;
    const bytes = toBytes(kept.slice(MARK.length));
    const iv = bytes.subarray(0, IV_BYTES);
    const plain = await crypto.subtle.decrypt({ name: "AES-GCM", iv }, key, bytes.subarray(IV_BYTES));
    return new TextDecoder().decode(plain);
  } catch {
    return null;
  }
}

/** Whether a stored text is sealed; one that is not is to be stored anew. */
export function isSealed(kept: unknown): boolean {
  return typeof kept === "string" && kept.startsWith(MARK);
}
