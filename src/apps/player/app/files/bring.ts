// A character file's text into the store, where nothing is written over unless the player chose that.
import { loadItems } from "../../../../catalogue/data";
import { calledNow } from "../../../../character/called";
import { parseCharacterFile } from "../../../../character/file";
import { freeCharacterId } from "../../../../character/ids";
import { fail, type OnCollision, ok, type StoreResult } from "../../../../character/store";
import { takenSentence } from "../../../../character/store/capabilities";
import type { CharacterRecord } from "../../../../character/types";
import { ensure } from "../../../../gear/inventory";
import { addRecords, hasBareThings } from "../../../../gear/records";
import { listCharactersStrict, store, storeCapabilities } from "../app";

/** A character that was stored, with the id it got. */
export interface ImportedCharacter {
  id: string;
  character: CharacterRecord;
}

/** What an import came to. With the code "collision", `data` names the id that is taken. */
export type ImportResult = StoreResult<ImportedCharacter, { id: string }>;

/** What to say of a file that holds all characters of a device. */
export const IS_BACKUP =
  "That is a Kestrelon backup. Open it with Restore a backup, under More on the Characters sheet.";

/** Whether a file's text is such a backup. */
export function isBackup(text: string | undefined): boolean {
  try {
    return JSON.parse(text ?? "")?.kestrelon === "backup";
  } catch {
    return false;
  }
}

/**
 * Stores the character in a file's text. Without `onCollision` a taken id gives the code "collision" and writes nothing;
 * so does a list of characters that cannot be read. At most one write, after everything was checked.
 */
export async function importCharacterText(
  text: string,
  { onCollision }: { onCollision?: OnCollision } = {},
): Promise<ImportResult> {
  const { importFile, label } = storeCapabilities();
  if (!importFile) return fail(0, "unsupported", `a file cannot be imported into ${label} from here`);
  const read = parseCharacterFile(text);
  if (!read.ok) return { ...(isBackup(text) ? fail(0, "invalid", IS_BACKUP) : read), data: null };
  const character = read.data;
  // Here it begins anew: the player says what it may be written over, and the one that it was copied from is another.
  delete character._rev;
  delete character._writes;
  ensure(character);
  if (hasBareThings(character)) addRecords(character, await loadItems());

  const listed = await listCharactersStrict();
  if (!listed)
    return fail(0, "unavailable", `the characters on ${label} could not be read. Nothing has been written; try again.`);
  const taken = new Set(listed.map((row) => row.id));
  for (;;) {
    if (onCollision === "copy") character.id = freeCharacterId(character.id, taken);
    const { id } = character;
    const isNew = !taken.has(id);
    // A new one is only ever added: another window may have taken the id since the list was read.
    const saved = isNew || onCollision === "replace" ? await store[isNew ? "create" : "save"](character) : null;
    if (saved?.ok) return ok({ id, character });
    if (saved && saved.code !== "collision") return { ...saved, data: null };
    const there = listed.find((row) => row.id === id);
    if (!onCollision)
      return { ...fail(409, "collision", takenSentence(there ? calledNow(there) : id, label)), data: { id } };
    taken.add(id);
  }
}
