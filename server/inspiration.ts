// Inspiration from the DM. The character's phone notes it on the sheet; for one that is off, or has another character open,
// the table does.
import { type Characters, refuse } from "./characters";
import type { Post } from "./post";

/** How long the phone has for it. */
const PHONE_MS = 10_000;

const HAS_IT = refuse(409, "known", "this character has inspiration already");

export interface Inspiration {
  /** Sees to it that a character has what the DM gave it. */
  follow: (charId: string) => void;
  /** Waits for no phone any longer: the table closes. */
  close: () => Promise<void>;
}

export function openInspiration(characters: Characters, tell: Post["tell"]): Inspiration {
  const waiting = new Set<() => Promise<void>>();

  const note = async (charId: string, savesBefore: number) => {
    if (characters.saves(charId) !== savesBefore) return; // the phone was there, and its player may have used it by now
    try {
      const done = await characters.change(charId, (sheet) => {
        if (sheet.inspiration === true) return HAS_IT;
        sheet.inspiration = true;
        return undefined;
      });
      if (done.ok) tell({ t: "char:saved", id: charId, rev: done.rev });
    } catch (failure) {
      console.error("[kestrelon] inspiration was not noted:", (failure as Error).message);
    }
  };

  return {
    follow: (charId) => {
      const before = characters.saves(charId);
      const end = async () => {
        clearTimeout(timer);
        if (waiting.delete(end)) await note(charId, before);
      };
      const timer = setTimeout(end, PHONE_MS);
      timer.unref();
      waiting.add(end);
    },
    close: async () => {
      for (const end of [...waiting]) await end();
    },
  };
}
