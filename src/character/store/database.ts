// This device's database of characters and content packs, which every app of the suite on this origin shares.
import { database } from "../../core/database";
import { fail, mb, type StoreRefusal, storeErrorText } from "./result";

const NAME = "kestrelon-player";
const VERSION = 2;

/** One kind of record; each has its id as the key. */
export type Shelf = "characters" | "packs";
const SHELVES: readonly Shelf[] = ["characters", "packs"];

/** How the keys of notes begin, wherever they lie: among the characters they are none. */
export const NOTE = "jwp_parting:";

const onStore = database(NAME, VERSION, (db) => {
  for (const shelf of SHELVES) if (!db.objectStoreNames.contains(shelf)) db.createObjectStore(shelf, { keyPath: "id" });
});

/** Works in a transaction of its own. Resolves once that is committed; rejects with nothing written. */
export const onShelf: <Result>(
  shelf: Shelf,
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => { readonly result: Result }, // a request, or several read as one at the end
) => Promise<Result> = onStore;

let isAsked = false;

/**
 * Asks the browser not to throw the characters away when the device is short of space. Only after a tap, since some browsers
 * ask the player; and over plain http none offers it.
 */
export function askToKeep(): void {
  if (isAsked || navigator.userActivation?.isActive === false) return;
  isAsked = true;
  navigator.storage?.persist?.().catch(() => {}); // without it everything works as before
}

// ---------------------------------------------------------------- how it went

/** The last outcome of any operation; a full device still works. */
export const health: { available: boolean | null; error: string | null } = { available: null, error: null };

function mark(available: boolean, error: string | null): void {
  health.available = available;
  health.error = error;
}

/** What did not fit, in words, and what to do about it. */
export interface Wording {
  one: string;
  many: string;
  advice: string; // on a full device
  keep: string; // where nothing can be stored
}

const isFull = (failure: unknown): boolean =>
  ["QuotaExceededError", "NS_ERROR_DOM_QUOTA_REACHED"].includes((failure as { name?: string } | null)?.name ?? "");

/** " (48.2 MB of 50.0 MB used)"; empty where the browser does not say. */
async function spaceUsed(): Promise<string> {
  try {
    const { usage = 0, quota } = await navigator.storage.estimate();
    return quota ? ` (${mb(usage)} of ${mb(quota)} used)` : "";
  } catch {
    return ""; // the sentence stands without its figures
  }
}

/** Runs an operation and notes how it went. A failure becomes a refusal with a sentence for the player. */
export async function attempt<Answer>(
  verb: string,
  wording: Wording,
  work: () => Promise<Answer>,
  advice: () => Promise<string> = async () => wording.advice,
): Promise<Answer | StoreRefusal<never>> {
  try {
    const answer = await work();
    mark(true, null);
    return answer;
  } catch (failure) {
    if (isFull(failure)) {
      mark(true, null);
      const [space, whatToDo] = [await spaceUsed(), await advice()];
      return fail(0, "quota", `this device has no room left to ${verb} ${wording.one}${space}. ${whatToDo}`);
    }
    const why = storeErrorText(failure);
    mark(false, why);
    const sentence = `this browser will not let Kestrelon store ${wording.many} on this device (${why}). A private window usually blocks it. ${wording.keep}`;
    return fail(0, "unavailable", sentence);
  }
}

/**
 * Every record by itself: with pictures in them, `getAll` takes Chromium five times as long. `then` runs once all are read, and
 * may go on in the same transaction.
 */
export function readEach<Row>(store: IDBObjectStore, then: (all: Row[]) => void = () => {}): { result: Row[] } {
  const rows: IDBRequest<Row>[] = [];
  const all = () => rows.map((request) => request.result);
  store.getAllKeys().onsuccess = (event) => {
    const keys = (event.target as IDBRequest<IDBValidKey[]>).result;
    for (const key of keys) if (!`${key}`.startsWith(NOTE)) rows.push(store.get(key));
    const last = rows.at(-1);
    if (last) last.onsuccess = () => then(all());
    else then([]);
  };
  return {
    get result() {
      return all();
    },
  };
}

/** All records of a kind, or null when they could not be read. */
export async function everything<Row>(shelf: Shelf): Promise<Row[] | null> {
  try {
    const rows = await onShelf<Row[]>(shelf, "readonly", (store) => readEach(store));
    mark(true, null);
    return rows;
  } catch (failure) {
    const full = isFull(failure);
    mark(full, full ? null : storeErrorText(failure));
    return null;
  }
}

/** Whether an `add` met a record of the same id. */
export const isTaken = (failure: unknown): boolean => (failure as { name?: string } | null)?.name === "ConstraintError";
