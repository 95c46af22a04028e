// The Map app's records: read once at the start, then changed in memory and written at once, a whole list at a time, with what
// other windows have changed in it since.
// When a write fails the answer says why, and the change still holds until the page closes. Nothing rejects. Each list is
// read with the key-value store's `read`, so that one that cannot be read is never written over.
import { newId } from "../../core/chance";
import type { Choices } from "../../core/fields";
import type { Failure, Outcome, Success } from "../../core/outcome";
import { cleanList, dictionary, findById, record, same } from "../../core/read";
import { readSamples, type SampleEntry } from "../../core/samplemaps";
import { merge, takeOver } from "../shared/merge";
import { openStore } from "../shared/store";
import { otherWindows } from "../shared/windows";
import * as blobs from "./blobs";
import type { TakenPicture } from "./images";
import { DEFAULT_PREFS, mergePrefs, readMap, readProfile, readScene, sampleId, sampleRecord } from "./store/readers";
import type {
  BlankMap,
  CalibrationProfile,
  GridShape,
  ImageMap,
  MapFields,
  MapPrefs,
  MapRecord,
  Scene,
  SurfaceId,
} from "./types";

export { DEFAULT_PREFS, mergePrefs, readMap } from "./store/readers";

/** Everything that the app keeps. */
interface Kept {
  maps: MapRecord[]; // in the library's order
  scenes: Scene[];
  profiles: CalibrationProfile[];
  active: Record<string, string>; // screen's key to the chosen profile's id
  prefs: MapPrefs;
  samples: SampleEntry[]; // none while their index cannot be had
}

const kv = openStore("map");
const others = otherWindows("map");
const kept: Kept = {
  maps: [],
  scenes: [],
  profiles: [],
  active: dictionary([]),
  prefs: mergePrefs(DEFAULT_PREFS),
  samples: [],
};

const OK: Outcome = { ok: true };
const EVERY = Number.POSITIVE_INFINITY;

// ---------------------------------------------------------------- shared with other windows

/** Each value that is written whole, made safe. */
const READERS = {
  maps: (stored: unknown) => cleanList(stored, EVERY, readMap),
  scenes: (stored: unknown) => cleanList(stored, EVERY, readScene),
  profiles: (stored: unknown) => {
    const { list, active } = record(stored);
    const choices = Object.entries(record(active)).filter((one): one is [string, string] => typeof one[1] === "string");
    return { profiles: cleanList(list, EVERY, readProfile), active: dictionary(choices) };
  },
  prefs: mergePrefs,
};

type Shared = keyof typeof READERS;

/** What this window last read or wrote of each. */
const seen = new Map<Shared, unknown>();

/** A value as it is to be stored. */
function lasting(key: Shared): unknown {
  if (key === "maps") return kept.maps.filter(({ id }) => !fleeting.has(id));
  return key === "profiles" ? { list: kept.profiles, active: kept.active } : kept[key];
}

/** Takes in what another window has stored, beside what was changed here; whether there was anything. */
function takeIn(key: Shared, stored: unknown): boolean {
  const before = seen.get(key) ?? null;
  if (same(before, stored)) return false;
  const read = READERS[key];
  const fresh = merge<unknown>(read(before), read(lasting(key)), read(stored));
  seen.set(key, stored);
  if (key === "profiles") Object.assign(kept, takeOver({ profiles: kept.profiles, active: kept.active }, fresh));
  else if (key === "maps")
    takeOver(kept.maps, [...kept.maps.filter(({ id }) => fleeting.has(id)), ...(fresh as MapRecord[])]);
  else takeOver<unknown>(kept[key], fresh);
  return true;
}

async function write(key: Shared): Promise<Outcome> {
  let written: unknown;
  const done = await kv.change(key, (stored) => {
    takeIn(key, stored);
    written = structuredClone(lasting(key));
    return written;
  });
  if (!done.ok) return done;
  seen.set(key, written);
  others.tell(key);
  return OK;
}

/** Calls `fn` whenever another window has changed something. */
export function onNews(fn: () => void): void {
  others.hear(async (told) => {
    let isNews = false;
    for (const key of Object.keys(READERS) as Shared[]) {
      if (told && told !== key) continue;
      const got = await kv.read(key);
      if (got.ok && takeIn(key, got.value)) isNews = true;
    }
    if (isNews) fn();
  });
}

// ---------------------------------------------------------------- reading

/** Reads everything and, once on a device, puts the sample maps into the library. Not ok when something could not be read. */
export async function load(): Promise<Outcome> {
  const keys = ["maps", "scenes", "profiles", "prefs", "seeded"] as const;
  const reading = Promise.all(keys.map((key) => kv.read(key)));
  const [read, samples] = await Promise.all([reading, readSamples(), blobs.ready()]);
  const [maps, scenes, profiles, prefs, seeded] = read.map((one) => (one.ok ? one.value : null));
  Object.assign(kept, {
    maps: READERS.maps(maps),
    scenes: READERS.scenes(scenes),
    ...READERS.profiles(profiles),
    prefs: mergePrefs(prefs),
    samples,
  });
  for (const [key, value] of Object.entries({ maps, scenes, profiles, prefs })) seen.set(key as Shared, value);

  const failure = read.find((one) => !one.ok);
  if (!failure && !seeded && samples.length) {
    kept.maps = [...missingSamples().map(sampleRecord), ...kept.maps];
    // Else they come again at the next start.
    if ((await saveMaps()).ok) await kv.set("seeded", 1);
  }
  if (!failure) return OK;
  const [, reason = "storage refused"] = /\((.+)\)\.$/.exec(failure.error ?? "") ?? [];
  return { ok: false, error: `The library could not be read on this device (${reason}).` };
}

// ---------------------------------------------------------------- maps

/** The library, newest first and samples as they came. This record and all others here are the live ones. */
export function maps(): MapRecord[] {
  return kept.maps;
}

/** A map, or null. */
export function map(id: string): MapRecord | null {
  return findById(kept.maps, id) ?? null;
}

/** The shapes to offer for a grid, with their names. */
export const GRID_TYPES: Choices<GridShape> = [
  ["square", "Squares"],
  ["hex-flat", "Hex, flat"],
  ["hex-pointy", "Hex, pointy"],
];

/** Maps that have left the library in memory. Their pictures go with the next list that is written without them. */
const leaving = new Set<string>();

/** Maps whose pictures the device does not keep. The next page would list them in vain. */
const fleeting = new Set<string>();

async function saveMaps(): Promise<Outcome> {
  const gone = [...leaving];
  const written = await write("maps");
  if (!written.ok) return written;
  for (const id of gone) {
    leaving.delete(id);
    // One that stays takes room, but nobody misses it.
    for (const key of [`img:${id}`, `thumb:${id}`]) void blobs.del(key);
  }
  return OK;
}

const saveScenes = () => write("scenes");

/** Takes a map out of every scene; false when it was in none. */
function leaveScenes(id: string): boolean {
  const holding = kept.scenes.filter(({ items }) => items.includes(id));
  for (const scene of holding) scene.items = scene.items.filter((item) => item !== id);
  return holding.length > 0;
}

/** How adding a picture went. A failure with a `map` could not write the list: the map is there until the page closes. */
export type AddedMap =
  | Success<{ map: ImageMap; durable: boolean }> // durable: the picture outlives the page
  | (Failure & { map?: ImageMap });

/**
 * Stores a picture and its thumbnail, then puts the map first in the library. With `instead`, a map's id, that one leaves the
 * library in the same write, and its picture after it.
 */
export async function addImage(rec: ImageMap, picture: TakenPicture, instead?: string): Promise<AddedMap> {
  const stored = await blobs.put(`img:${rec.id}`, picture.blob);
  if (!stored.ok) return stored;
  if (!stored.durable) fleeting.add(rec.id);
  // Without one the library shows the map's name alone.
  if (picture.thumb) await blobs.put(`thumb:${rec.id}`, picture.thumb);

  const old = instead ? map(instead) : null;
  const at = old ? kept.maps.indexOf(old) : -1;
  kept.maps = [rec, ...kept.maps.filter((one) => one !== old)];
  if (old?.kind === "image") leaving.add(old.id);
  const written = await saveMaps();
  if (!written.ok) {
    if (old) {
      leaving.delete(old.id);
      kept.maps.splice(at + 1, 0, old);
    }
    return { ...written, map: rec };
  }
  if (old && leaveScenes(old.id)) await saveScenes(); // a scene passes over a map that is gone
  return { ok: true, map: rec, durable: stored.durable };
}

/** Puts a blank grid first in the library. */
export function addRecord(rec: BlankMap): Promise<Outcome> {
  kept.maps.unshift(rec);
  return saveMaps();
}

/** Changes fields of a map. */
export async function updateMap(
  id: string,
  patch: Partial<Pick<MapFields, "name" | "grid" | "tint" | "notes">> & { surface?: SurfaceId },
): Promise<Outcome> {
  const rec = map(id);
  if (!rec) return { ok: false, error: "That map is no longer in the library." };
  Object.assign(rec, patch);
  return saveMaps();
}

/** Takes a map out of the library and every scene; its picture goes only once that is written. */
export async function removeMap(id: string): Promise<Outcome> {
  if (map(id)?.kind === "image") leaving.add(id);
  kept.maps = kept.maps.filter((one) => one.id !== id);
  leaveScenes(id);
  const [library, scenes] = await Promise.all([saveMaps(), saveScenes()]);
  return library.ok ? scenes : library;
}

/** Samples that are not in the library. */
export function missingSamples(): SampleEntry[] {
  return kept.samples.filter((entry) => !map(sampleId(entry)));
}

/** Puts the missing samples back at the library's end; `count` says how many. */
export async function restoreSamples(): Promise<Outcome<{ count: number }>> {
  const missing = missingSamples().map(sampleRecord);
  if (!missing.length) return { ok: true, count: 0 };
  kept.maps.push(...missing);
  const written = await saveMaps();
  return written.ok ? { ok: true, count: missing.length } : written;
}

// ---------------------------------------------------------------- scenes

/** The scenes in order. */
export function scenes(): Scene[] {
  return kept.scenes;
}

/** A scene, or null. */
export function scene(id: string): Scene | null {
  return findById(kept.scenes, id) ?? null;
}

/** Adds an empty scene at the end. */
export async function addScene(name: string): Promise<Outcome<{ scene: Scene }>> {
  const scene: Scene = { id: `s${newId()}`, name, items: [] };
  kept.scenes.push(scene);
  const written = await saveScenes();
  return written.ok ? { ok: true, scene } : written;
}

/** Changes fields of a scene. */
export async function updateScene(id: string, patch: Partial<Pick<Scene, "name" | "items">>): Promise<Outcome> {
  const one = scene(id);
  if (!one) return { ok: false, error: "That scene is no longer here." };
  Object.assign(one, patch);
  return saveScenes();
}

/** Removes a scene; its maps stay. */
export function removeScene(id: string): Promise<Outcome> {
  kept.scenes = kept.scenes.filter((one) => one.id !== id);
  return saveScenes();
}

/** Moves a scene one place; ok and nothing done where there is none. */
export async function moveScene(id: string, by: -1 | 1): Promise<Outcome> {
  const at = kept.scenes.findIndex((one) => one.id === id);
  return at >= 0 && swap(kept.scenes, at, by) ? saveScenes() : OK;
}

/** Swaps an entry with its neighbour; false where there is none. */
export function swap(list: unknown[], at: number, by: -1 | 1): boolean {
  const to = at + by;
  if (Math.min(at, to) < 0 || Math.max(at, to) >= list.length) return false;
  [list[at], list[to]] = [list[to], list[at]];
  return true;
}

// ---------------------------------------------------------------- calibrations and preferences

const saveProfiles = () => write("profiles");

/** Every saved calibration. */
export function profiles(): CalibrationProfile[] {
  return kept.profiles;
}

/** The one chosen for a screen, else the first made on it that is no projector's, else null. */
export function activeProfile(displayKey: string): CalibrationProfile | null {
  const chosen = findById(kept.profiles, kept.active[displayKey]);
  return chosen ?? kept.profiles.find((p) => p.display === displayKey && !p.projector) ?? null;
}

/** Chooses a calibration for a screen, wherever it was made. */
export function setActive(displayKey: string, id: string): Promise<Outcome> {
  kept.active[displayKey] = id;
  return saveProfiles();
}

/** Adds a calibration, or changes the one of its id, and chooses it for a screen. */
export function saveProfile(p: CalibrationProfile, displayKey: string): Promise<Outcome> {
  const known = findById(kept.profiles, p.id);
  if (known) Object.assign(known, p);
  else kept.profiles.push(p);
  return setActive(displayKey, p.id);
}

/** Removes a calibration and every choice of it. */
export function removeProfile(id: string): Promise<Outcome> {
  kept.profiles = kept.profiles.filter((p) => p.id !== id);
  for (const key of Object.keys(kept.active)) if (kept.active[key] === id) delete kept.active[key];
  return saveProfiles();
}

/** The preferences in force; change them in place, then save. */
export function prefs(): MapPrefs {
  return kept.prefs;
}

/** Writes the preferences. */
export function savePrefs(): Promise<Outcome> {
  return write("prefs");
}
