// Characters on their way in.
import { parseCharacterFile } from "../../../character/file";
import type { CharacterRecord } from "../../../character/types";
import type { Outcome } from "../../../core/outcome";

/** Takes exactly the characters that the Player app takes, as text or as data, and refuses in its words. */
export function readCharacter(from: unknown): Outcome<{ character: CharacterRecord }> {
  const read = parseCharacterFile(typeof from === "string" ? from : JSON.stringify(from));
  return read.ok ? { ok: true, character: read.data } : { ok: false, error: read.error ?? "That is no character." };
}
