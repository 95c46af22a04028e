// Everything the app keeps, as one file and back.
import type { TextFile } from "../../character/file";
import type { Outcome } from "../../core/outcome";
import { isRecord, record, scrub, text as textOf } from "../../core/read";
import { pickFile, saveFile } from "../../link/native";
import { confirmSheet, shell, toast } from "../shared/shell";
import { changed, load, S } from "./app";
import { oracleBack } from "./oraclejournal";
import { clearLast } from "./playstate";
import { everything, heroes, putBack, readStored, type SoloHero } from "./store";

export interface SoloBackupFile {
  format: "kestrelon-solo-backup"; // what this is
  v: 1; // version of the format
  created: string; // ISO time
  data: Record<string, unknown>; // the store's records by key
}

const FORMAT = "kestrelon-solo-backup";

/** Largest file that is read as a backup: years of journals, and heroes with their portraits. */
const MAX_BYTES = 400 * 1024 * 1024;

const dayOf = (iso: string) => iso.slice(0, 10);
const warn = (text: string) => toast(text, { kind: "warn", ms: 9000 });

/** The backup as a file. `now` is an ISO time. */
export function backupFile(records: ReadonlyMap<string, unknown>, now: string): TextFile {
  const file: SoloBackupFile = { format: FORMAT, v: 1, created: now, data: Object.fromEntries(records) };
  return {
    name: `Kestrelon-Solo-backup-${dayOf(now)}.json`,
    text: `${JSON.stringify(file)}\n`,
  };
}

/** The store's keys as a file may name them. */
const KEY = /^(?:heroes|settings|(?:adv|progress|journal|oracle):[\w:-]{1,160})$/;

/** Reads a backup's text. Every record is rebuilt as if from the device; `skipped` counts those that are damaged. */
export function readBackup(text: string): Outcome<{ created: string; records: Map<string, object>; skipped: number }> {
  let file: unknown;
  try {
    file = scrub(JSON.parse(text));
  } catch {
    file = null;
  }
  const { format, created, data } = record(file);
  if (format !== FORMAT || !isRecord(data)) return { ok: false, error: "That is not a Kestrelon Solo backup." };
  const given = Object.entries(data).filter(([key]) => KEY.test(key));
  const records = new Map<string, object>();
  for (const [key, value] of given) {
    const sound = readStored(key, value);
    if (sound) records.set(key, sound);
  }
  return { ok: true, created: textOf(created, 40), records, skipped: given.length - records.size };
}

/** Saves a backup and says how it went. */
export async function backup(): Promise<void> {
  const all = await everything();
  if (!all.ok) return warn(all.error);
  const { name, text } = backupFile(all.records, new Date().toISOString());
  const saved = await saveFile(name, text, "application/json");
  if (saved.ok) toast(`Saved ${name}. It holds your heroes, adventures, saves and journals.`, { kind: "ok" });
  else if (!saved.cancelled) warn(saved.error || "The backup was not saved.");
}

/** Lets the user pick a backup and writes it over what is here. Removes nothing: heroes are merged one by one. */
export async function restore(): Promise<void> {
  const file = await pickFile({ accept: ".json,application/json", maxBytes: MAX_BYTES });
  if (!file.ok) {
    if (file.error) warn(file.error);
    return;
  }
  const read = readBackup(file.text ?? "");
  if (!read.ok) return warn(read.error);
  const { created, records, skipped } = read;
  const damaged = skipped ? ` ${skipped} more ${skipped === 1 ? "is" : "are"} damaged and left out.` : "";
  const question = `It holds ${records.size} records from ${dayOf(created)}.${damaged} Anything with the same name on this device is replaced; nothing else is removed.`;
  if (!(await confirmSheet("Restore this backup?", question, { yes: "Restore" }))) return;

  // Whatever is open would write its own state over what comes now.
  oracleBack();
  S.run = null;
  S.adv = null;
  S.playtest = null;
  clearLast();
  const done = await putBackAll(records);
  const loaded = await load();
  changed();
  shell()?.go("library");
  if (!done.ok) warn(done.error);
  else if (!loaded.ok) warn(loaded.error);
  else toast("Restored.", { kind: "ok" });
}

/** Writes a backup's records, the heroes among those that are here. */
export async function putBackAll(records: Map<string, object>): Promise<Outcome> {
  const theirs = records.get("heroes") as { list: SoloHero[] } | undefined;
  if (theirs) {
    const ours = await heroes();
    if (!ours.ok) return ours;
    const merged = new Map([...ours.list, ...theirs.list].map((hero) => [hero.id, hero]));
    records.set("heroes", { list: [...merged.values()] });
  }
  return putBack(records);
}
