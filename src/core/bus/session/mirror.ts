// The device's copy of each section, with a mark beside it that says whether the table server has it.

/** Where a copy stands. */
export interface Mark {
  rev: number; // the document's revision that the value is based on
  isUnsent: boolean; // this window changed it, and the server has not confirmed that
}

export interface Mirror {
  read: (key: string) => unknown; // null when absent or unreadable
  /** Null removes it. A value that the storage refuses leaves nothing: no copy is safer than an old one. */
  write: (key: string, text: string | null) => void;
  mark: (key: string) => Mark;
  setMark: (key: string, mark: Mark) => void;
}

const markKey = (key: string) => `${key}.sent`;

/** Storage that may be missing or refuse. */
export function createMirror(storage: () => Storage): Mirror {
  const read = (key: string): unknown => {
    try {
      return JSON.parse(storage().getItem(key) || "null");
    } catch {
      return null;
    }
  };
  const write = (key: string, text: string | null) => {
    try {
      if (text !== null && text !== "null") {
        if (storage().getItem(key) !== text) storage().setItem(key, text);
        return;
      }
    } catch {
      // full, or a private window: removed below
    }
    try {
      storage().removeItem(key);
    } catch {
      // there is no storage, so there is no old copy
    }
  };
  return {
    read,
    write,
    mark: (key) => {
      const kept = read(markKey(key)) as Partial<Mark> | null;
      return { rev: Number(kept?.rev) || 0, isUnsent: kept?.isUnsent === true };
    },
    setMark: (key, { rev, isUnsent }) => write(markKey(key), JSON.stringify({ rev, isUnsent })),
  };
}
