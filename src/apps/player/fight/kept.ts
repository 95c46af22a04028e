// What a fight leaves on the device for each character, so that a reload loses no answer and pays nothing twice.
import { isRecord } from "../../../character/values";
import { readKey, writeKey } from "../app/device";

/** Whether a row has an id, and records in all of these fields. */
export const hasFields =
  (...fields: readonly string[]) =>
  (row: unknown): boolean =>
    isRecord(row) && typeof row.id === "string" && fields.every((field) => isRecord(row[field]));

/** A short list for each character, oldest first. */
export interface KeptList<Row> {
  read: (charId: string) => Row[];
  write: (charId: string, rows: readonly Row[]) => void; // the newest stay
}

/**
 * The lists of one name, of which the newest so many stay. `isRow` tells what this version can read. Where the device stores
 * nothing, they last as long as the page.
 */
export function keptList<Row>(name: string, most: number, isRow: (row: unknown) => boolean): KeptList<Row> {
  const inPage = new Map<string, string>();
  const keyOf = (charId: string) => `kestrelon_fight_${name}_${charId}`;
  return {
    // Read anew each time: another window of this device may have written.
    read(charId) {
      const text = inPage.get(charId) ?? readKey(keyOf(charId));
      try {
        const rows: unknown = JSON.parse(text ?? "[]");
        return Array.isArray(rows) ? (rows.filter(isRow) as Row[]) : [];
      } catch {
        return []; // not written by this app
      }
    },
    write(charId, rows) {
      const text = JSON.stringify(rows.slice(-most));
      if (writeKey(keyOf(charId), rows.length ? text : null)) inPage.delete(charId);
      else inPage.set(charId, text);
    },
  };
}
