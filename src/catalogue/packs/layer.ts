// The packs in sight: read once a revision, their rows marked and handed out by type.

import { LocalPacks } from "../../character/store";
import { isRecord } from "../../character/values";
import { fetchLong } from "../../core/patience";
import { asText, scrub } from "../../core/read";
import { PACK_TYPE_KEYS, PACK_TYPES } from "../packfile/types";
import type { ContentPack, PackEntries, PackRows, PackTypeKey } from "../rows";
import { markRow } from "./marks";
import { fitRow } from "./shapes";

/** A pack whose rows are in use. */
export interface VisiblePack {
  id: string;
  name: string; // may be empty
  entries: PackEntries;
  table?: true; // the table's: held in memory only
}

/** What is known of the packs until they change. Work that a change overtakes ends in the record it began with. */
interface Known {
  device: Promise<ContentPack[] | null> | null; // null again after a failed read, so that the next call tries once more
  wasUnreadable: boolean;
  table: Promise<VisiblePack[]> | null;
  sight: Sight | null;
}

/** Packs that were put together from one reading of both places. */
interface Sight {
  device: ContentPack[] | null;
  table: VisiblePack[];
  packs: VisiblePack[];
  names: ReadonlyMap<string, string>;
  rows: Map<PackTypeKey, unknown[]>;
}

const nothingKnown = (): Known => ({ device: null, wasUnreadable: false, table: null, sight: null });

let known = nothingKnown();
let revision = 0;
let isJoined = false;

/** Rises whenever the packs change; caches over pack rows are keyed by it. */
export function packsRevision(): number {
  return revision;
}

/** Forgets all rows, after the packs changed. The next call that needs them reads anew. */
export function packsChanged(): void {
  revision++;
  known = nothingKnown();
}

/** Says once, at start-up, whether the app is joined to a table, whose packs then count too. */
export function setTableContent(on: boolean): void {
  if (!!on === isJoined) return;
  isJoined = !!on;
  packsChanged();
}

// ---------------------------------------------------------------- reading

async function readDevice(now: Known): Promise<ContentPack[] | null> {
  now.device ??= LocalPacks.all();
  const reading = now.device;
  const packs = await reading;
  if (!packs) {
    if (now.device === reading) now.device = null;
    now.wasUnreadable = true;
  } else if (now.wasUnreadable) {
    now.wasUnreadable = false;
    if (packs.length && now === known) revision++; // rows that were missing have turned up
  }
  return packs;
}

async function look(now: Known): Promise<Sight> {
  now.table ??= isJoined ? readTable() : Promise.resolve([]);
  const [device, table] = await Promise.all([readDevice(now), now.table]);
  if (now.sight?.device !== device || now.sight.table !== table) now.sight = putTogether(device, table);
  return now.sight;
}

function putTogether(device: ContentPack[] | null, table: VisiblePack[]): Sight {
  const packs: VisiblePack[] = [...(device ?? []), ...table];
  const names = new Map<string, string>();
  for (const { id, name, entries, table: isTable } of packs) {
    const origin = { id, name: name || id, table: isTable === true };
    names.set(id, origin.name);
    for (const key of PACK_TYPE_KEYS)
      for (const row of rowsOf(entries, key)) {
        if (!isRecord(row)) continue;
        fitRow(key, row);
        markRow(row, origin);
      }
  }
  return { device, table, packs, names, rows: new Map() };
}

const rowsOf = <Key extends PackTypeKey>(entries: PackEntries | null | undefined, key: Key): PackRows[Key][] =>
  Array.isArray(entries?.[key]) ? entries[key] : [];

/** Every pack in sight, read once a revision, this device's first. Never rejects. A pack that does not check out is left out. */
export async function loadPacks(): Promise<VisiblePack[]> {
  return (await look(known)).packs;
}

/** All rows of one type, by pack id; the same list for every call of a revision. */
export async function packEntries<Key extends PackTypeKey>(type: Key): Promise<PackRows[Key][]> {
  const { packs, rows } = await look(known);
  const list = rows.get(type) ?? byId(packs).flatMap(({ entries }) => rowsOf(entries, type));
  rows.set(type, list);
  return list as PackRows[Key][];
}

const byId = (packs: readonly VisiblePack[]): VisiblePack[] =>
  [...packs].sort((a, b) => (a.id < b.id ? -1 : Number(a.id > b.id)));

/** Reads the packs again after the store changed underneath. */
export function refreshPacks(): Promise<VisiblePack[]> {
  packsChanged();
  return loadPacks();
}

// ---------------------------------------------------------------- which are there

/** Ids and names of the packs in sight. Null while that is not known, which includes a device that could not be read. */
export function installedPacks(): ReadonlyMap<string, string> | null {
  return known.sight?.device ? known.sight.names : null;
}

/** What `installedPacks` tells, once the packs have been read. */
export async function whenPacksKnown(): Promise<ReadonlyMap<string, string> | null> {
  await loadPacks();
  return installedPacks();
}

/** False: the pack is gone, so mark what came from it. Null: not known yet, so say nothing. */
export function packStillInstalled(id: string): boolean | null {
  return installedPacks()?.has(`${id}`) ?? null;
}

// ---------------------------------------------------------------- the table's

/** The rules wait for the table's content, and with them every figure of a sheet: for as long as it keeps coming. */
const ANSWER_LIMIT = 5_000; // ms

/** A JSON answer of the table server as a record; an empty one when it has nothing to say. */
async function ask(path: string): Promise<Record<string, unknown>> {
  try {
    const body: unknown = JSON.parse((await fetchLong(path, ANSWER_LIMIT)) ?? "null");
    return isRecord(body) ? scrub(body) : {};
  } catch {
    return {}; // a table that does not answer has no content
  }
}

async function readTable(): Promise<VisiblePack[]> {
  const { packs } = await ask("/api/packs");
  const offered = (Array.isArray(packs) ? packs : []).filter((pack) => isRecord(pack) && pack.id && !pack.unreadable);
  if (!offered.length) return [];
  const read = await Promise.all(offered.map(({ id }) => ask(`/api/packs?id=${encodeURIComponent(asText(id))}`)));
  // Few tables have content of their own, so what checks it comes with the first.
  const check = await import("../packfile/validate").catch(() => null);
  if (!check) return [];
  return read.flatMap(({ id, name, entries }): VisiblePack[] => {
    if (!id) return [];
    const pack = {
      id: asText(id),
      name: asText(name),
      entries: isRecord(entries) ? entries : {},
      table: true as const,
    };
    return isReadable(pack, check) ? [pack] : [];
  });
}

/** The same check as for a pack file, since the same readers take the rows. */
function isReadable(
  { id, name, entries }: { id: string; name: string; entries: Record<string, unknown> },
  { validateEntries }: typeof import("../packfile/validate"),
): boolean {
  for (const type of PACK_TYPES) {
    const rows = entries[type.key];
    if (rows == null) continue;
    const error = Array.isArray(rows) ? validateEntries(type, rows)?.error : `\`${type.key}\` is not a list`;
    if (!error) continue;
    console.warn(`[packs] the table content "${name || id}" was refused: ${error}`);
    return false;
  }
  return true;
}
