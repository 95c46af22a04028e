// What a page wrote as it was left. Safari drops such a write to the database, so it is noted where a page can still write
// at once, and whoever uses the characters next makes up for it.
import type { CharacterRecord } from "../types";

/** A character as it was written last, and the id that it had in the database until then. */
export interface Parting {
  was: string;
  character: { id: string; mtime: number; data: CharacterRecord };
}

const PREFIX = "jwp_parting:";

const noted = (): string[] => {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i) ?? "");
    return keys.filter((key) => key.startsWith(PREFIX));
  } catch {
    return []; // where nothing can be read, nothing was noted
  }
};

export function noteParting(parting: Parting): void {
  try {
    localStorage.setItem(PREFIX + parting.character.id, JSON.stringify(parting));
  } catch {
    // No room, or none allowed: the write to the database is all that there is, and most browsers keep it.
  }
}

/** Hands every noted write to `land`, and forgets those that it has seen to. One that fails is tried again the next time. */
export async function landPartings(land: (parting: Parting) => Promise<unknown>): Promise<void> {
  for (const key of noted()) {
    const text = localStorage.getItem(key);
    if (!text) continue;
    try {
      await land(JSON.parse(text) as Parting);
    } catch {
      continue; // the database's own trouble: what asked for it now will say so
    }
    if (localStorage.getItem(key) === text) localStorage.removeItem(key);
  }
}
