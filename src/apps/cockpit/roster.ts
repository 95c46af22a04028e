// Who is at the table with which character, as the server last told.
import type { BoardState } from "../../core/board/types";
import type { CharacterRow, PhoneRow } from "../../core/bus/answers";
import { findById } from "../../core/read";
import { readPlayers } from "./requests";

/** Whom the rooms show. */
export interface Roster {
  phones: PhoneRow[];
  characters: CharacterRow[];
  at: number; // when it was read, ms since the epoch; 0 before the first answer
  error: string; // why the last reading failed; "" when it did not
}

export const roster: Roster = { phones: [], characters: [], at: 0, error: "" };

let reading: Promise<void> | null = null;

/** Reads it again; `changed` runs when there is something new to show. A failed reading keeps what was there. */
export function readRoster(changed: () => void): Promise<void> {
  reading ??= read(changed).finally(() => {
    reading = null;
  });
  return reading;
}

async function read(changed: () => void): Promise<void> {
  const before = JSON.stringify([roster.phones, roster.characters, roster.error]);
  const got = await readPlayers();
  if (got.ok) Object.assign(roster, { phones: got.phones, characters: got.characters, at: Date.now(), error: "" });
  else roster.error = got.error;
  if (JSON.stringify([roster.phones, roster.characters, roster.error]) !== before) changed();
}

/** The name of a character that may be on no board. */
export const nameAt = (charId: string): string | undefined =>
  roster.characters.find(({ id }) => id === charId)?.name || undefined;

/** Those who take part in what the party does: whose phones are connected, and those on the board that a phone holds. */
export const present = ({ minis }: Pick<BoardState, "minis">): string[] =>
  roster.characters.flatMap(({ id }) => {
    const phone = phoneOf(id);
    return phone && (phone.online || findById(minis, `pc:${id}`)) ? id : [];
  });

/** Whether a player should be missed: somebody's phone holds the character, and is gone. */
export const isAway = (charId: string): boolean => phoneOf(charId)?.online === false;

/** A phone in words. Several without a name are told apart by a number and by whom they hold. */
export function phoneWords({ device, name, online, characters }: PhoneRow): string {
  const nameless = roster.phones.filter((one) => !one.name);
  const number = nameless.length > 1 ? ` ${nameless.findIndex((one) => one.device === device) + 1}` : "";
  const heroes = characters.flatMap((id) => nameAt(id) ?? []);
  const who = name || `Phone${number} without a name`;
  return [who, heroes.length ? `with ${heroes.join(", ")}` : "", online ? "here" : "away"].filter(Boolean).join(", ");
}

/** Heroes that a phone may have come for: those whose phones are gone, of the same player where there are any. */
export function waitingFor({ name }: PhoneRow): CharacterRow[] {
  const lost = roster.characters.filter(({ id }) => isAway(id));
  const isSame = ({ id }: CharacterRow) => phoneOf(id)?.name.toLowerCase() === name.toLowerCase();
  const own = name ? lost.filter(isSame) : [];
  return own.length ? own : lost;
}

/** The phone that holds a character, or nothing. */
export const phoneOf = (charId: string): PhoneRow | undefined =>
  roster.phones.find(({ characters }) => characters.includes(charId));
