// A device's database as several windows share it: each transaction runs whole, one after the other. A window that goes
// takes with it what it had begun, but for what it had committed; that too, if it had to wait for something begun before.
import type { CharacterRecord } from "../../src/character/types";

interface Row {
  id: string;
  data: CharacterRecord;
}

interface Request {
  result?: unknown;
  onsuccess?: (event: object) => void;
}

/** What a window has to do with it. */
export interface Access {
  later: (run: () => void) => void; // whatever becomes of the window
  isAlive: () => boolean;
  keepsLast: boolean; // a write that was committed as the window went is made; Safari drops it
  tell: (run: () => void) => void; // the window, if it still lives
  trouble: (row: Row) => string | null; // the name of the error that writing a row meets
  notes: Map<string, Note>; // what pages left beside the characters
}

interface Note {
  id: string;
  text: string;
}

/** The `indexedDB` of one window over the device's characters. */
export function databaseOf(
  sheets: Map<string, CharacterRecord>,
  { later, isAlive, keepsLast, tell, trouble, notes }: Access,
) {
  let isCutOff = false; // the window has gone, and what follows would have to wait

  const failure = (name: string) => Object.assign(new Error(name), { name });

  function transact() {
    const asked: (() => void)[] = [];
    let isCommitted = false;
    let isAborted = false;
    const ask = (work: () => unknown): Request => {
      const request: Request = {};
      asked.push(() => {
        request.result = work();
        if (isAlive()) request.onsuccess?.({ target: request });
      });
      return request;
    };
    const write = (row: Row | Note) => {
      const name = trouble(row as Row);
      if (name) throw failure(name);
      if ("text" in row) notes.set(row.id, row);
      else sheets.set(row.id, JSON.parse(JSON.stringify(row.data)));
    };
    const store = {
      get: (id: string) =>
        ask(() => (sheets.has(id) ? { id, data: JSON.parse(JSON.stringify(sheets.get(id))) } : undefined)),
      getAllKeys: () => ask(() => [...sheets.keys(), ...notes.keys()].sort()),
      getAll: () => ask(() => [...notes.values()]), // nothing else is asked for so
      count: () => ask(() => notes.size),
      put: (row: Row | Note) => ask(() => write(row)),
      add: (row: Row) =>
        ask(() => {
          if (sheets.has(row.id)) throw failure("ConstraintError");
          write(row);
        }),
      delete: (id: string) => ask(() => sheets.delete(id) || notes.delete(id)),
      transaction: {
        commit() {
          isCommitted = true;
        },
        abort() {
          if (isCommitted) throw failure("InvalidStateError");
          isAborted = true;
        },
      },
    };
    const transaction = {
      objectStore: () => store,
      error: null as Error | null,
      oncomplete: () => {},
      onabort: () => {},
    };
    later(() => {
      if (isAborted) return tell(() => transaction.onabort());
      if (!isAlive()) {
        const isDropped = isCutOff || !isCommitted || !keepsLast;
        isCutOff = true;
        if (isDropped) return;
      }
      const before = [...sheets];
      try {
        for (let next = asked.shift(); next; next = asked.shift()) next();
        tell(() => transaction.oncomplete());
      } catch (error) {
        sheets.clear();
        for (const [id, c] of before) sheets.set(id, c);
        transaction.error = error as Error;
        tell(() => transaction.onabort());
      }
    });
    return transaction;
  }

  return {
    open() {
      const request = { result: { transaction: transact }, onsuccess: () => {} };
      tell(() => request.onsuccess());
      return request;
    },
  };
}
