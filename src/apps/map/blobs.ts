// The pictures on this device as files: "img:" and a map's id for the picture, "thumb:" and the id for its thumbnail.
// Where the device keeps none they live in memory, until the page closes. Nothing rejects.
import { database } from "../../core/database";
import type { Outcome } from "../../core/outcome";

const TABLE = "blobs";
const onStore = database("kestrelon-map-blobs", 1, (db) => db.createObjectStore(TABLE));

const FULL = "This device is out of space for map pictures. Delete a map you no longer need, then try again.";

/** The files of a page whose device keeps none. */
const memory = new Map<string, Blob>();

let isDurable = true;
let opening: Promise<boolean> | null = null;

/** Waits until the store is open; answers `durable()`. */
export function ready(): Promise<boolean> {
  opening ??= onStore(TABLE, "readonly", (table) => table.count()).then(
    () => true,
    () => {
      isDurable = false; // a private window, or storage switched off
      return false;
    },
  );
  return opening;
}

/** False when pictures are gone once the page closes. */
export function durable(): boolean {
  return isDurable;
}

function writeError(failure: unknown): string {
  const { name, message } = (failure ?? {}) as Partial<Error>;
  const reason = message || name || "storage refused";
  const isFull = name === "QuotaExceededError" || /quota/i.test(reason);
  return isFull ? FULL : `The picture could not be saved on this device (${reason}).`;
}

/** Changes the store, or the memory in its place. */
async function write(
  inMemory: () => void,
  ask: (table: IDBObjectStore) => IDBRequest,
): Promise<Outcome<{ durable: boolean }>> {
  if (!(await ready())) {
    inMemory();
    return { ok: true, durable: false };
  }
  try {
    await onStore(TABLE, "readwrite", ask);
    return { ok: true, durable: true };
  } catch (failure) {
    return { ok: false, error: writeError(failure) };
  }
}

/** Stores a file. */
export function put(key: string, blob: Blob): Promise<Outcome<{ durable: boolean }>> {
  return write(
    () => memory.set(key, blob),
    (table) => table.put(blob, key),
  );
}

/** A file; null when it is missing or cannot be read. */
export async function get(key: string): Promise<Blob | null> {
  if (!(await ready())) return memory.get(key) ?? null;
  const kept: unknown = await onStore(TABLE, "readonly", (table) => table.get(key)).catch(() => null);
  return kept instanceof Blob ? kept : null;
}

/** Removes a file; ok also when there was none. */
export function del(key: string): Promise<Outcome> {
  return write(
    () => memory.delete(key),
    (table) => table.delete(key),
  );
}
