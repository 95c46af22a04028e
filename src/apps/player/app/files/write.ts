// Text files out of the app: through the native shell's Save dialog where there is one, else as a download.

import { isCalledById } from "../../../../character/called";
import { characterFile, type TextFile } from "../../../../character/file";
import { idStem } from "../../../../character/ids";
import { storeErrorText } from "../../../../character/store";
import type { CharacterRecord } from "../../../../character/types";
import type { DialogOutcome, Outcome } from "../../../../core/outcome";
import { call, download, isNative } from "../../../../link/native";
import { char } from "../app";

/** The shell's words for a refused save, and what the player reads. */
const SAVE_ERRORS: ReadonlyMap<string | null, string> = new Map([
  ["origin", "this page is not allowed to save files through the app"],
  ["busy", "another save is still waiting for you to choose where it goes"],
  ["no-picker", "this device has no file picker to save with"],
  ["too-large", "that file is too large to save"],
  ["bad-request", "the app did not understand the save"],
  ["failed", "the app could not write the file"],
]);

/** Whether the native shell can save files for this page. */
export function canSaveNatively(): boolean {
  return isNative();
}

/**
 * Saves a text through the shell's Save dialog, and settles once it is written or the dialog closes. Refused in a browser,
 * where a download serves. `bytes` is 0 when the shell does not say.
 */
export async function saveTextFile(name: string, text: string): Promise<DialogOutcome<{ bytes: number }>> {
  if (!canSaveNatively()) return { ok: false, error: "the app's file saver is not available here" };
  const reply = await call("save", { name, text });
  if (reply.ok) return { ok: true, bytes: Number(reply.bytes) || 0 };
  if (reply.cancelled) return { ok: false, cancelled: true };
  if (reply.unsent !== undefined) return { ok: false, error: `the app would not save the file (${reply.unsent})` };
  const why = reply.code || "no reason given";
  return { ok: false, error: SAVE_ERRORS.get(why) ?? `the file was not saved (${why})` };
}

/** Has the browser download a text; `bytes` is the file's size. */
export function downloadText({ name, text }: TextFile): Outcome<{ bytes: number }> {
  try {
    const file = new Blob([text], { type: "application/json" });
    download(name, file);
    return { ok: true, bytes: file.size };
  } catch (failure) {
    return { ok: false, error: `this browser would not save the file (${storeErrorText(failure)})` };
  }
}

/** The file of a character, named as it is called now. */
export function exportOf(c: CharacterRecord): TextFile {
  const file = characterFile(c);
  return isCalledById(c) ? file : { ...file, name: `${idStem(c.name)}.json` };
}

/** Downloads a character, the open one when none is given; `bytes` is the file's size. */
export function exportCharacter(
  c: CharacterRecord | null = char,
): Outcome<{ name: string; text: string; bytes: number }> {
  if (!c) return { ok: false, error: "no character is open, so there is nothing to export" };
  const file = exportOf(c);
  const saved = downloadText(file);
  return saved.ok ? { ...saved, ...file } : saved;
}

/** Writes a file in whichever way this page has, and words how it goes. Answers what went wrong, or null. */
export async function writeOut(file: TextFile, say: (text: string) => void): Promise<string | null> {
  if (canSaveNatively()) say(`Choose where to save ${file.name}…`);
  const written = canSaveNatively() ? await saveTextFile(file.name, file.text) : downloadText(file);
  if (written.ok) say(`Wrote ${file.name}${written.bytes ? `, ${written.bytes} bytes` : ""}.`);
  else say(written.error ?? "Not saved — the Save dialog was closed.");
  return written.error ?? null;
}
