// The campaign's world map: one document, with backups to go back to. Players get what is uncovered and nothing else.
import { mkdir, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { record, text } from "../src/core/read";
import { activeShapes, sanitizeState, type WorldMapBackup, type WorldMapState } from "../src/worldmap/document";
import { type Kept, keptText } from "./bytes";
import { clearUnfinished, inTurn, readWhole, setAside, writeWhole } from "./disk";

/** Under which address the DM's own map pictures are served: those that were put into the folder by hand. */
export const WORLDMAP = "worldmap";

/** A map that is being worked on gets a backup now and then; the oldest go. */
const BACKUP_MS = 10 * 60_000;
const BACKUPS_MAX = 12;

/** A backup's name tells when it was made, and how much is on it. */
const BACKUP = /^backup-(\d+)-(\d+)-(\d+)\.json$/;

export interface WorldMap {
  folder: string;
  /** The document as JSON with its revision; null while its file is damaged. */
  read: (forPlayers: boolean) => ({ rev: string } & Kept) | null;
  /** Newest first. */
  backups: () => Promise<WorldMapBackup[]>;
  /** Saves the whole document; answers its revision, or null when the given one is no longer the newest. */
  save: (body: unknown) => Promise<string | null>;
  /** Puts a backup back; answers the new revision, or null when there is no such backup. */
  restore: (name: unknown) => Promise<string | null>;
}

/** What players may know: neither what will be uncovered one day, nor the DM's words. */
function forPlayers(state: WorldMapState): WorldMapState {
  return {
    ...state,
    reveals: activeShapes(state).map(({ g, ...shape }) => shape),
    pins: state.pins.filter(({ revealed }) => revealed).map((pin) => ({ ...pin, note: "" })),
    groups: [],
  };
}

export async function openWorldMap(tableFolder: string, now: () => number = Date.now): Promise<WorldMap> {
  const folder = join(tableFolder, WORLDMAP);
  const path = join(folder, "state.json");
  const inLine = inTurn();
  await mkdir(folder, { recursive: true });
  await clearUnfinished(folder);

  let rev = "0";
  let state: WorldMapState | null = null; // null while the file is damaged
  let shown = new Map<boolean, Kept>(); // as JSON, for the DM and for players
  let backedUp = 0;

  const take = (json: string) => {
    const value = record(JSON.parse(json));
    if (!value.v) throw new Error("no world map");
    rev = text(value.rev, 40) || "0";
    state = sanitizeState(value);
  };
  const kept = await readWhole(path);
  try {
    if (kept === null) state = sanitizeState({});
    else take(kept);
  } catch (failure) {
    console.warn(`[kestrelon] ${path} cannot be read. The DM's window offers its backups:`, failure);
  }

  const backupNames = async () => {
    const names = (await readdir(folder)).filter((name) => BACKUP.test(name));
    return names.sort((a, b) => Number(BACKUP.exec(b)?.[1]) - Number(BACKUP.exec(a)?.[1]));
  };

  /** Keeps the document that is there: now and then, and always before it gives way to another map. */
  const backUp = async (next: WorldMapState) => {
    if (!state) {
      // It has gone already when the disk did not take the map that was to follow.
      if ((await readWhole(path)) !== null) await setAside(path, "the DM's window has put another map in its place");
      return;
    }
    const isDue = now() - backedUp > BACKUP_MS || next.image !== state.image;
    if (!state.image || !isDue) return;
    const { reveals, pins } = state;
    await writeWhole(join(folder, `backup-${now()}-${reveals.length}-${pins.length}.json`), JSON.stringify(state));
    backedUp = now();
    for (const old of (await backupNames()).slice(BACKUPS_MAX)) await rm(join(folder, old), { force: true });
  };

  const write = async (next: WorldMapState): Promise<string> => {
    await backUp(next);
    const nextRev = String(Math.max(now(), Number(rev) + 1)); // no revision comes twice, also after a restore
    await writeWhole(path, JSON.stringify({ rev: nextRev, ...next }));
    state = next;
    rev = nextRev;
    shown = new Map();
    return rev;
  };

  return {
    folder,

    read: (isForPlayers) => {
      if (!state) return null;
      const text = shown.get(isForPlayers) ?? keptText(JSON.stringify(isForPlayers ? forPlayers(state) : state));
      shown.set(isForPlayers, text);
      return { rev, ...text };
    },

    backups: async () =>
      (await backupNames()).map((name) => {
        const [, at, reveals, pins] = BACKUP.exec(name) ?? [];
        return { name, when: Math.floor(Number(at) / 1000), reveals: Number(reveals), pins: Number(pins) };
      }),

    save: (body) =>
      inLine(async () => {
        const { _baseRev } = record(body);
        const isStale = _baseRev !== undefined && String(_baseRev) !== rev;
        return isStale ? null : write(sanitizeState(body));
      }),

    restore: (name) =>
      inLine(async () => {
        if (typeof name !== "string" || !(await backupNames()).includes(name)) return null;
        return write(sanitizeState(JSON.parse((await readWhole(join(folder, name))) ?? "")));
      }),
  };
}
