// What a page had not stored as it was left. Nothing can be read any more then to merge with, and some browsers drop what a page
// still asks of a database. So the edits are noted where a page can write at once, each time under a key of its own and together
// with what they were made on, and whoever uses the characters next puts them in their place. Without room there, the note goes
// beside the characters, which holds in most browsers and writes over nothing either.
import { newId } from "../../core/chance";
import type { CharacterRecord } from "../types";
import { NOTE, onShelf } from "./database";

/** The states of one character as a page knew them. */
export interface Parting {
  base: CharacterRecord | null; // what was stored, with the id that it had; null when nothing was yet
  sent: CharacterRecord[]; // the states since, oldest first: each may be stored by now. The last holds all edits
}

/** What the Player knows of its edits. The other apps leave to it what takes more than writing a state down. */
export interface Mender {
  /** Whether a stored record is this character, which may have another id by now. */
  isOf: (left: Parting, stored: CharacterRecord) => boolean;
  /** The stored record with the edits that it lacks; null when it lacks none. */
  mend: (left: Parting, stored: CharacterRecord) => CharacterRecord | null;
  /** The id that a record should have, if nobody else has it; `now` is the one under which it is stored. */
  idFor: (c: CharacterRecord, now: string | null) => string;
}

/** Stands for the picture of the last state, which is far larger than all the rest. */
const SAME_PICTURE = "as in the last";

/** Notes what a page leaves, and tells the other windows with `tell`. */
export function noteParting({ base, sent }: Parting, tell: () => void): void {
  const last = sent.at(-1);
  const light = (c: CharacterRecord) =>
    c !== last && c.portrait && c.portrait === last?.portrait ? { ...c, portrait: SAME_PICTURE } : c;
  const id = NOTE + newId();
  const text = JSON.stringify({ base: base && light(base), sent: sent.map(light) });
  try {
    localStorage.setItem(id, text);
    tell();
  } catch {
    const noting = onShelf("characters", "readwrite", (store) => {
      const written = store.put({ id, text });
      store.transaction.commit?.();
      tell();
      return written;
    });
    noting.catch(() => {}); // nobody is left to hear how it went
  }
}

function noted(): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i) ?? "");
    return keys.filter((key) => key.startsWith(NOTE));
  } catch {
    return []; // where nothing can be read, nothing was noted
  }
}

function parse(text: string | null): Parting | null {
  try {
    const { base, sent } = JSON.parse(text ?? "");
    const last: CharacterRecord = sent.at(-1);
    for (const c of [base, ...sent]) if (c?.portrait === SAME_PICTURE) c.portrait = last.portrait;
    return last.id ? { base, sent } : null;
  } catch {
    return null; // taken up by another window meanwhile, or none of ours
  }
}

type Land = (left: Parting) => Promise<boolean>;

/** Hands what a text notes to `land`, and forgets it once that has seen to it. What fails is tried again the next time. */
async function take(text: string | null, land: Land, forget: () => unknown): Promise<void> {
  const left = parse(text);
  try {
    if (left && (await land(left))) await forget();
  } catch {
    // the database's own trouble: what asked for it now will say so
  }
}

/** Sees to everything that was noted at hand. */
export async function landPartings(land: Land): Promise<void> {
  for (const key of noted()) await take(localStorage.getItem(key), land, () => localStorage.removeItem(key));
}

/** The keys of the notes that had to go beside the characters. */
export const besideCharacters = (): IDBKeyRange => IDBKeyRange.bound(NOTE, `${NOTE}\uffff`);

/** Sees to those. */
export async function landBeside(land: Land): Promise<void> {
  const notes = await onShelf<{ id: string; text: string }[]>("characters", "readonly", (store) =>
    store.getAll(besideCharacters()),
  ).catch(() => []);
  for (const { id, text } of notes)
    await take(text, land, () => onShelf("characters", "readwrite", (store) => store.delete(id)));
}
