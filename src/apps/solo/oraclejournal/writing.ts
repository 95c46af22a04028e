// What every tool of an open journal does with it.
import { clamp } from "../../../core/geo";
import { changed } from "../app";
import { MAX_ENTRIES, type OracleEntry, type OracleJournal } from "../oraclelog";
import * as store from "../store";

/** An entry before it is stamped. */
export type NewEntry = OracleEntry extends infer Entry
  ? Entry extends OracleEntry
    ? Omit<Entry, "at">
    : never
  : never;

/** Adds an entry and saves the journal, its dice with it, so that nothing is rolled again. */
export function add(journal: OracleJournal, entry: NewEntry): void {
  journal.entries.push({ at: new Date().toISOString(), ...entry } as OracleEntry);
  if (journal.entries.length > MAX_ENTRIES) journal.entries.splice(0, journal.entries.length - MAX_ENTRIES);
  keep(journal);
}

export function keep(journal: OracleJournal): void {
  void store.saveOracle(journal);
  changed();
}

/** What a field says, which is then empty. */
export function takeText(field: HTMLInputElement | HTMLTextAreaElement, max: number): string {
  const said = field.value.trim().slice(0, max);
  field.value = "";
  return said;
}

/** A level from 1 to 20 as typed; 1 for anything else. */
export const readLevel = (field: HTMLInputElement) => clamp(Number.parseInt(field.value, 10) || 1, 1, 20);
