// All characters of this device in one file, and back.

import { LocalStore } from "../../../character/store";
import type { CharacterRecord } from "../../../character/types";
import { isRecord } from "../../../character/values";
import { counted } from "../../../core/words";
import { chooseFile } from "../../../link/native";
import { char, playerMode } from "./app";
import { importCharacterText } from "./files/bring";
import { canSaveNatively, downloadText, saveTextFile } from "./files/write";
import { isBlank } from "./merge";
import { saveNow } from "./save";
import { toast } from "./sheets";

/** The backup file, its members in this order. */
export interface CharacterBackup {
  kestrelon: "backup";
  v: 1;
  made: string; // ISO date and time, UTC
  characters: CharacterRecord[]; // by id
}

const unread = (n: number): string => (n ? ` - ${n} could not be read` : "");

/** Saves what is unsaved, writes the file and says how it went, naming what could not be read. */
export async function backupAll(): Promise<void> {
  await saveNow();
  const listed = await LocalStore.listStrict();
  if (!listed) return toast("the characters on this device could not be read - nothing was backed up", "bad");
  // The open one counts as it stands: the device may have refused its last edits, or all of it.
  const open = playerMode() === "local" ? char : null;
  const ids = [...new Set([...listed.map((row) => row.id), ...(open ? [open.id] : [])])].sort();
  const read = await Promise.all(ids.map((id) => (id === open?.id ? open : storedCharacter(id))));
  const found = read.filter((one) => one !== null);
  const lost = read.length - found.length;
  const characters = found.filter((one) => !isBlank(one));
  if (!characters.length) {
    if (lost) return toast(`nothing was backed up${unread(lost)}`, "bad");
    return toast("there are no characters on this device to back up");
  }

  const made = new Date().toISOString();
  const backup: CharacterBackup = { kestrelon: "backup", v: 1, made, characters };
  const file = { name: `Kestrelon-backup-${made.slice(0, 10)}.json`, text: `${JSON.stringify(backup, null, 1)}\n` };
  const written = canSaveNatively() ? await saveTextFile(file.name, file.text) : downloadText(file);
  if (written.ok)
    toast(`backed up ${counted(characters.length, "character")}${unread(lost)}`, lost ? "warn" : undefined);
  else if (!written.cancelled) toast(written.error, "bad");
}

async function storedCharacter(id: string): Promise<CharacterRecord | null> {
  const stored = await LocalStore.get(id);
  return stored.ok ? stored.data : null;
}

/** Asks for such a file and adds its characters beside those here; it replaces none. Answers whether any was added. */
export async function restoreBackup(): Promise<boolean> {
  const file = await chooseFile(".json,application/json");
  if (!file) return false;
  const text = await file.text().catch(() => null);
  if (text === null) {
    toast(`this browser could not read ${file.name}.`, "bad");
    return false;
  }
  const entries = charactersIn(text);
  if (!entries) {
    toast("That file is not a Kestrelon backup. Choose a file made with Back up every character.", "bad");
    return false;
  }
  let added = 0;
  // One after the other, so that each sees the ids that those before it took.
  for (const entry of entries) {
    const { ok } = await importCharacterText(JSON.stringify(entry) ?? "", { onCollision: "copy" });
    if (ok) added++;
  }
  const lost = entries.length - added;
  toast(`restored ${counted(added, "character")}${unread(lost)}`, lost ? "warn" : undefined);
  return added > 0;
}

function charactersIn(text: string): unknown[] | null {
  try {
    const backup: unknown = JSON.parse(text);
    return isRecord(backup) && backup.kestrelon === "backup" && Array.isArray(backup.characters)
      ? backup.characters
      : null;
  } catch {
    return null;
  }
}
