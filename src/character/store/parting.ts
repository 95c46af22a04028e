// What a page had not stored as it was left. A database drops what a page asks of it then, and nothing can be read any more to
// merge with. So the edits are noted where a page can still write at once, each time under a key of its own and together with
// what they were made on, and whoever uses the characters next puts them into the database.
import { newId } from "../../core/chance";
import type { CharacterRecord } from "../types";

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

const PREFIX = "jwp_parting:";

/** Stands for the picture of the last state, which is far larger than all the rest. */
const SAME_PICTURE = "as in the last";

/** Notes what a page leaves; false where there is no room, or none is allowed. */
export function noteParting({ base, sent }: Parting): boolean {
  const last = sent.at(-1);
  const light = (c: CharacterRecord) =>
    c !== last && c.portrait && c.portrait === last?.portrait ? { ...c, portrait: SAME_PICTURE } : c;
  try {
    localStorage.setItem(PREFIX + newId(), JSON.stringify({ base: base && light(base), sent: sent.map(light) }));
    return true;
  } catch {
    return false;
  }
}

const noted = (): string[] => {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i) ?? "");
    return keys.filter((key) => key.startsWith(PREFIX));
  } catch {
    return []; // where nothing can be read, nothing was noted
  }
};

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

/** Hands everything noted to `land`, and forgets what that has seen to. What fails is tried again the next time. */
export async function landPartings(land: (left: Parting) => Promise<boolean>): Promise<void> {
  for (const key of noted()) {
    const left = parse(localStorage.getItem(key));
    if (!left) continue;
    try {
      if (await land(left)) localStorage.removeItem(key);
    } catch {
      // the database's own trouble: what asked for it now will say so
    }
  }
}
