// Inspiration from the DM. The character's phone notes it on the sheet; for one that is off, or has another character open,
// the table does.
import { type Characters, refuse } from "./characters";
import type { Post } from "./post";

/** How long the phone has for it. */
const PHONE_MS = 10_000;

const HAS_IT = refuse(409, "known", "this character has inspiration already");

/** Sees to it that a character has what the DM gave it. */
export function followInspiration(charId: string, characters: Characters, tell: Post["tell"]): void {
  const before = characters.saves(charId);
  const note = async () => {
    if (characters.saves(charId) !== before) return; // the phone was there, and its player may have used it by now
    const done = await characters.change(charId, (sheet) => {
      if (sheet.inspiration === true) return HAS_IT;
      sheet.inspiration = true;
      return undefined;
    });
    if (done.ok) tell({ t: "char:saved", id: charId, rev: done.rev });
  };
  setTimeout(
    () => note().catch((failure) => console.error("[kestrelon] inspiration was not noted:", failure.message)),
    PHONE_MS,
  ).unref();
}
