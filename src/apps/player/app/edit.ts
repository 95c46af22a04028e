// Changing the open character. Whatever shows it is drawn again at the end of the task, and saving begins by itself.
import type { CharacterRecord } from "../../../character/types";
import type { Sheet } from "../../../rules/types";
import { char } from "./app";
import { markDirty } from "./save";

/** What an edit does to the record, in place; false when there was nothing to change after all. */
export type Change = (c: CharacterRecord) => void | false;

/**
 * Edits the open character; `of` the sheet that the control was drawn from, nobody else. Answers the character, or null when
 * nothing was changed.
 *
 *   edit((c) => { c.inspiration = true; });
 */
export function edit(change: Change, of?: Pick<Sheet, "char">): CharacterRecord | null {
  const c = char;
  if (!c || (of && of.char.id !== c.id) || change(c) === false) return null;
  markDirty();
  return c;
}

/**
 * Edits the open character with what is still to come, such as a roll, if it comes and the same character is open by then.
 *
 *   await editAfter(rollAndReport("1d4", "feature"), (c, roll) => { c.hp.temp = roll.total; });
 */
export async function editAfter<Got>(
  coming: Promise<Got | null | undefined>,
  change: (c: CharacterRecord, got: Got) => void | false,
): Promise<CharacterRecord | null> {
  const isSame = noteOpen();
  const got = await coming;
  return got === null || got === undefined || !isSame() ? null : edit((c) => change(c, got));
}

/**
 * Notes which character is open, before something is awaited. Ask the answer afterwards: false when another one is open by
 * now, so that what arrived must be dropped. A reloaded or newly named character is still the same.
 */
export function noteOpen(): () => boolean {
  const noted = char;
  const id = noted?.id;
  return () => char === noted || (!!id && noted.id === id && char?.id === id);
}
