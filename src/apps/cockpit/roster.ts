// Who is at the table with which character, as the server last told.
import type { CharacterRow, PhoneRow } from "../../core/bus/answers";
import { readPlayers } from "./requests";

/** Whom the rooms show. */
export interface Roster {
  phones: PhoneRow[];
  characters: CharacterRow[];
  at: number; // when it was read, ms since the epoch; 0 before the first answer
  error: string; // why the last reading failed; "" when it did not
}

export const roster: Roster = { phones: [], characters: [], at: 0, error: "" };

let isReading = false;

/** Reads it again; `changed` runs when there is something new to show. A failed reading keeps what was there. */
export async function readRoster(changed: () => void): Promise<void> {
  if (isReading) return;
  isReading = true;
  const before = JSON.stringify([roster.phones, roster.characters, roster.error]);
  const read = await readPlayers();
  isReading = false;
  if (read.ok) Object.assign(roster, { phones: read.phones, characters: read.characters, at: Date.now(), error: "" });
  else roster.error = read.error;
  if (JSON.stringify([roster.phones, roster.characters, roster.error]) !== before) changed();
}

/** The phone that holds a character, or nothing. */
export const phoneOf = (charId: string): PhoneRow | undefined =>
  roster.phones.find(({ characters }) => characters.includes(charId));
