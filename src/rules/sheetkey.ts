import { packageNow, showUA } from "../catalogue/data";
import type { CharacterRecord } from "../character/types";

/** What play changes at every turn and no rule reads: a test builds sheets with and without it. */
export const UNREAD = [
  "inspiration",
  "res",
  "slots",
  "pactSlots",
  "conds",
  "concentration",
  "notes",
  "story",
  "portrait",
  "_rev",
  "_writes",
  "_grants",
] as const satisfies readonly (keyof CharacterRecord)[];

const UNREAD_KEYS: ReadonlySet<string> = new Set(UNREAD);

/** All that `buildSheet` reads beside the lists, as text: with the same text it builds the same sheet. */
export function sheetKey(ch: CharacterRecord): string {
  const read = Object.entries(ch).filter(([key]) => !UNREAD_KEYS.has(key));
  return JSON.stringify([showUA(), packageNow()?.edition, read]);
}
