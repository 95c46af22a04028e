import { database } from "../../core/database";
import type { Outcome } from "../../core/outcome";
import type { SpaceId } from "../../core/settings";

/**
 * Named values of one app on this device. Every promise resolves; writes take effect in the order of the calls. Values come
 * back like anything from outside: check them. Use `read` for whatever is changed and written back whole, such as a list:
 * after a failed `read`, `set` refuses that key until a `read` succeeds, so that nothing unread is written over.
 */
export interface KvStore {
  get: (key: string) => Promise<unknown>; // null when absent or unreadable
  read: (key: string) => Promise<Outcome<{ value: unknown }>>; // null when absent; a failure when unreadable
  set: (key: string, value: unknown) => Promise<Outcome>; // anything that JSON can hold; on a failure the old value stays
  change: (key: string, next: Next) => Promise<Outcome>; // with no other window's write in between
  del: (key: string) => Promise<Outcome>; // also ok when there was none
  keys: () => Promise<string[]>; // none when they cannot be read
  all: () => Promise<Record<string, unknown>>; // every key with its value
}

/** Makes the new value from the stored one, null when absent; undefined leaves it. It may run again, and never waits. */
export type Next = (stored: unknown) => unknown;

/** Where values are kept. Every operation rejects when it fails. */
interface Place {
  get: (key: string) => Promise<unknown>; // undefined or null when absent
  set: (key: string, value: unknown) => Promise<unknown>;
  change: (key: string, next: Next) => Promise<unknown>;
  del: (key: string) => Promise<unknown>;
  keys: () => Promise<string[]>;
}

const TABLE = "kv";

// ---------------------------------------------------------------- what a failure says

const OUT_OF_SPACE =
  "This device is out of storage space for the app. Export something you no longer need, then delete it.";
const UNREAD =
  "What the app keeps here could not be read, so nothing was saved over it. Close the app and open it again.";

function reasonOf(failure: unknown): string {
  const { name, message } = (failure ?? {}) as Partial<Error>;
  return message || name || "storage refused";
}

function writeError(failure: unknown): string {
  const reason = reasonOf(failure);
  const isFull = (failure as Error | null)?.name === "QuotaExceededError" || /quota/i.test(reason);
  return isFull ? OUT_OF_SPACE : `The app could not save that on this device (${reason}).`;
}

// ---------------------------------------------------------------- the device's small storage, where the database is refused

function fallbackPlace(prefix: string): Place {
  const get = (key: string) => JSON.parse(localStorage.getItem(prefix + key) ?? "null");
  const set = (key: string, value: unknown) => localStorage.setItem(prefix + key, JSON.stringify(value));
  return {
    get: async (key) => get(key),
    set: async (key, value) => set(key, value),
    change: async (key, next) => {
      const value = next(get(key));
      if (value !== undefined) set(key, value);
    },
    del: async (key) => localStorage.removeItem(prefix + key),
    keys: async () =>
      Array.from({ length: localStorage.length }, (_, at) => localStorage.key(at) ?? "")
        .filter((key) => key.startsWith(prefix))
        .map((key) => key.slice(prefix.length)),
  };
}

// ---------------------------------------------------------------- the database

async function databasePlace(name: string): Promise<Place> {
  const onStore = database(name, 1, (db) => db.createObjectStore(TABLE));
  const place: Place = {
    get: (key) => onStore(TABLE, "readonly", (table) => table.get(key)),
    set: (key, value) => onStore(TABLE, "readwrite", (table) => table.put(value, key)),
    change: (key, next) =>
      onStore(TABLE, "readwrite", (table) => {
        const asked: IDBRequest<unknown> = table.get(key);
        asked.onsuccess = () => {
          const value = next(asked.result ?? null);
          if (value !== undefined) table.put(value, key);
        };
        return asked;
      }),
    del: (key) => onStore(TABLE, "readwrite", (table) => table.delete(key)),
    keys: async () => (await onStore(TABLE, "readonly", (table) => table.getAllKeys())).map(String),
  };
  await place.keys(); // a database that is refused says so now
  return place;
}

/** Moves what was kept while the database was refused into it, but never over what it holds itself. */
async function adopt(from: Place, into: Place): Promise<void> {
  const known = new Set(await into.keys());
  for (const key of await from.keys()) {
    if (known.has(key)) continue;
    try {
      await into.set(key, await from.get(key));
      await from.del(key);
    } catch {
      // It stays where it is, for the next time.
    }
  }
}

/** Set once an app's database has been open on this device: from then on a refusal does not mean that nothing is there. */
const markOf = (app: string) => `kestrelon_kept_${app}`;

async function openPlace(app: string, fallback: Place): Promise<{ place: Place; isBlind: boolean }> {
  try {
    const place = await databasePlace(`kestrelon-${app}`);
    await adopt(fallback, place).catch((failure) => console.warn(`[store] ${app}: nothing was moved`, failure));
    try {
      localStorage.setItem(markOf(app), "1");
    } catch {
      // Only the small storage is refused: then there is no fallback to tell from the database either.
    }
    return { place, isBlind: false };
  } catch {
    // A private window, or storage switched off. Or the database of this device is out of reach for now.
    try {
      return { place: fallback, isBlind: localStorage.getItem(markOf(app)) !== null };
    } catch {
      return { place: fallback, isBlind: false };
    }
  }
}

// ---------------------------------------------------------------- the store

/** An app's own store; asking again gives another one over the same values. */
export function openStore(app: Exclude<SpaceId, "player">): KvStore {
  const fallback = fallbackPlace(`vnapp.${app}.`);
  const unread = new Set<string>();
  const opening = openPlace(app, fallback);

  // One after another, so that an operation that is tried again never overtakes a later one.
  let last: Promise<unknown> = opening;
  const inTurn = <Value>(work: (place: Place, isBlind: boolean) => Promise<Value>): Promise<Value> => {
    const next = last.then(async () => {
      const { place, isBlind } = await opening;
      return work(place, isBlind);
    });
    last = next.catch(() => {}); // whoever asked hears of it
    return next;
  };

  const store: KvStore = {
    get: (key) =>
      inTurn((place) => place.get(key)).then(
        (value) => value ?? null,
        () => null,
      ),

    read: (key) =>
      inTurn(async (place, isBlind): Promise<Outcome<{ value: unknown }>> => {
        try {
          const value = (await place.get(key)) ?? null;
          if (value === null && isBlind) throw new Error("its database does not open");
          unread.delete(key);
          return { ok: true, value };
        } catch (failure) {
          unread.add(key);
          return { ok: false, error: `The app could not read what it keeps on this device (${reasonOf(failure)}).` };
        }
      }),

    set: async (key, value) => {
      try {
        const copy = structuredClone(value); // the caller may go on changing it
        return await inTurn(async (place): Promise<Outcome> => {
          if (unread.has(key)) return { ok: false, error: UNREAD };
          await place.set(key, copy);
          return { ok: true };
        });
      } catch (failure) {
        return { ok: false, error: writeError(failure) };
      }
    },

    change: async (key, next) => {
      try {
        return await inTurn(async (place, isBlind): Promise<Outcome> => {
          await place.change(key, (stored) => {
            if (stored === null && isBlind) throw new Error("its database does not open");
            return next(stored);
          });
          unread.delete(key);
          return { ok: true };
        });
      } catch (failure) {
        return { ok: false, error: writeError(failure) };
      }
    },

    del: (key) =>
      inTurn(async (place): Promise<Outcome> => {
        try {
          await place.del(key);
        } catch (failure) {
          return place === fallback ? { ok: true } : { ok: false, error: writeError(failure) };
        }
        unread.delete(key);
        // An entry from a time without the database would come back now that the key is free.
        await fallback.del(key).catch(() => {});
        return { ok: true };
      }),

    keys: () => inTurn((place) => place.keys()).catch(() => []),

    all: async () => {
      const keys = await store.keys();
      return Object.fromEntries(await Promise.all(keys.map(async (key) => [key, await store.get(key)] as const)));
    },
  };
  return store;
}
