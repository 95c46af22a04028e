// Resting, as far as several screens need it: not during a fight, told to the table, and with its Hit Dice on show.

import type { CharacterRecord } from "../../../../character/types";
import type { RestKind } from "../../../../core/bus/types";
import type { Sheet } from "../../../../rules/types";
import { board, bus, char } from "../../app/app";

/** Why a rest or a Hit Die is refused while a fight is on. */
export const REST_BLOCKED = "Not during a fight";

/** Whether a fight is on at the table. */
export function fightOn(): boolean {
  return board.combat?.active === true;
}

/** Tells the DM's windows that the open character rested. */
export function sendRest(kind: RestKind): void {
  if (!char?.id) return;
  bus.send({ t: "rest:taken", id: `rest:${Date.now().toString(36)}`, charId: char.id, kind });
}

/** A Hit Die spent since the last rest. */
export interface HitDieRoll {
  faces: number; // of the die
  die: number | null; // the face rolled; null when unknown
  con: number; // Constitution modifier added
  total: number; // what the die and the modifier came to
  heal: number; // hit points that it gave back: never more than were missing
}

let log: { id: string; rolls: HitDieRoll[] } = { id: "", rolls: [] };

/** The Hit Dice that a character spent, to be added to in place. A rest empties the list; so does asking for another character. */
export function hdLog(id: string): HitDieRoll[] {
  if (log.id !== id) log = { id, rolls: [] };
  return log.rolls;
}

/** Whether the species gives inspiration after every long rest. */
export function hasResourceful(s: Pick<Sheet, "features">): boolean {
  return s.features.some(({ kind, name }) => kind === "race" && name.trim().toLowerCase() === "resourceful");
}

/** "Heroic Inspiration" in the 2024 rules, else "Inspiration". */
export function inspirationName(ch: Pick<CharacterRecord, "edition"> | null): string {
  return ch?.edition === "one" ? "Heroic Inspiration" : "Inspiration";
}
