// A database of this device, as every app keeps its things in: one connection, opened when it is first needed and again when it
// has died.

/** Works on one store of the database in a transaction of its own. Resolves once that is committed; rejects with nothing written. */
export type OnStore = <Result>(
  store: string,
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => { readonly result: Result }, // a request, or several read as one at the end
) => Promise<Result>;

const BLOCKED = "another tab is holding an older version of the store open";

/** What an operation meets when its connection has died: before it starts, and under way. */
const DIED = ["InvalidStateError", "UnknownError"];

/** The way into a database. `upgrade` makes the stores that a version brings. */
export function database(name: string, version: number, upgrade: (db: IDBDatabase) => void): OnStore {
  let connection: Promise<IDBDatabase> | null = null;
  let isBlocked = false; // an opening that waits for another tab holds up every later one, without a word

  const connect = () =>
    new Promise<IDBDatabase>((resolve, reject) => {
      if (!globalThis.indexedDB) throw new Error("this browser has no IndexedDB");
      if (isBlocked) throw new Error(BLOCKED);
      const request = indexedDB.open(name, version);
      request.onupgradeneeded = () => upgrade(request.result);
      request.onblocked = () => {
        isBlocked = true;
        reject(new Error(BLOCKED));
      };
      request.onerror = () => {
        isBlocked = false;
        reject(request.error ?? new Error("IndexedDB refused to open"));
      };
      request.onsuccess = () => {
        const db = request.result;
        db.onversionchange = () => {
          db.close();
          connection = null;
        };
        db.onclose = () => {
          connection = null;
        };
        if (isBlocked) db.close(); // nobody waits for it any more; the next operation opens anew
        isBlocked = false;
        resolve(db);
      };
    });

  const open = () => {
    const opening = connection ?? connect();
    connection = opening;
    opening.catch(() => {
      if (connection === opening) connection = null;
    });
    return opening;
  };

  return (store, mode, ask) => {
    const work = async () => {
      const transaction = (await open()).transaction(store, mode);
      return new Promise<ReturnType<typeof ask>["result"]>((resolve, reject) => {
        const request = ask(transaction.objectStore(store));
        transaction.oncomplete = () => resolve(request.result);
        transaction.onabort = () => reject(transaction.error ?? new Error("transaction aborted"));
      });
    };
    return work().catch((failure) => {
      if (!DIED.includes(failure?.name)) throw failure;
      connection = null; // a phone that puts the browser to sleep ends it unannounced: open another, once
      return work();
    });
  };
}
