// Who is in an encounter: prepared in the DM app, and set on the board in the DM's window.
import { cleanList, record, text, whole } from "../../core/read";

/** Monsters of one name. They go by it also where this device's bestiary lacks them. */
export interface EncounterRow {
  name: string; // 1 to 120 characters
  count: number; // 1 to 30
}

/** What every encounter has. */
export interface EncounterCore {
  name: string; // at most 120 characters
  monsters: EncounterRow[]; // 1 to 30; two rows may name one monster
}

/** That much of an encounter from anything; null without a monster. */
export function readEncounter(from: unknown): EncounterCore | null {
  const r = record(from);
  const monsters = cleanList(r.monsters, 30, readRow);
  return monsters.length ? { name: text(r.name, 120) || "Encounter", monsters } : null;
}

function readRow(from: unknown): EncounterRow | null {
  const r = record(from);
  const name = text(r.name, 120);
  return name ? { name, count: whole(r.count, 1, 30, 1) } : null;
}

/** "4 Goblin, 1 Bugbear". */
export const rowList = (rows: readonly EncounterRow[]) => rows.map(({ name, count }) => `${count} ${name}`).join(", ");
