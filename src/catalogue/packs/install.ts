// Packs taken in, out and away.
import type { TextFile } from "../../character/file";
import { freeCharacterId } from "../../character/ids";
import {
  fail,
  LocalPacks,
  type OnCollision,
  ok,
  type PackListing,
  type StoreRefusal,
  type StoreResult,
  storeErrorText,
} from "../../character/store";
import { loadLate } from "../../core/late";
import type { ContentPack, PackCounts } from "../rows";
import { packsChanged } from "./layer";

export interface PackImportOptions {
  name?: string; // the file's name
  onCollision?: OnCollision; // when a pack of that id is installed; unset: refuse
}

export interface ImportedPack {
  id: string;
  name: string;
  counts: PackCounts;
  bytes: number;
}

/** Reading and writing files is for the few who have one. */
const packfile = () => loadLate(() => import("../packfile"), "parsePackFile");

type ImportResult = StoreResult<ImportedPack, Omit<ImportedPack, "bytes">>;

/**
 * Installs a pack file whole or not at all. Refuses a faulty one with a sentence that names the fault ("invalid"), and an
 * id that is installed with "collision" and the new pack's `id`, `name` and `counts`. Never rejects.
 */
export async function importPackText(text: string, opts?: PackImportOptions): Promise<ImportResult> {
  const reader = await packfile().catch(() => null);
  if (!reader)
    return fail(0, "offline", "what reads such files could not be loaded. Try again once the connection is back.");
  const parsed = reader.parsePackFile(text, opts);
  if (!parsed.ok) return parsed as StoreRefusal<never>;
  const [pack, written] = await install(parsed.data, opts?.onCollision);
  const { id, name, counts, bytes } = pack;
  if (written.ok) {
    packsChanged();
    return ok({ id, name, counts, bytes });
  }
  return { ...written, data: written.code === "collision" ? { id, name, counts } : null };
}

/** The database refuses an id that is installed, so no list of ids has to be read, and no other window can come between. */
async function install(
  pack: ContentPack,
  onCollision?: OnCollision,
): Promise<[ContentPack, StoreResult<unknown, unknown>]> {
  if (onCollision === "replace") return [pack, await LocalPacks.put(pack)];
  const taken = new Set<string>();
  let candidate = pack;
  let written = await LocalPacks.create(candidate);
  while (written.code === "collision" && onCollision === "copy") {
    taken.add(candidate.id);
    candidate = { ...pack, id: freeCharacterId(pack.id, taken), name: `${pack.name} (copy)` };
    written = await LocalPacks.create(candidate);
  }
  return [candidate, written];
}

/** The packs on this device, by id; empty when they cannot be read. */
export function listPacks(): Promise<PackListing[]> {
  return LocalPacks.list();
}

/** One installed pack whole; "missing" when there is none of that id. */
export function getPack(id: string): Promise<StoreResult<ContentPack>> {
  return LocalPacks.get(id);
}

/** Removes a pack. Characters keep what they copied from it. */
export async function removePack(id: string): Promise<StoreResult<{ ok: true; id: string }>> {
  const removed = await LocalPacks.remove(id);
  if (removed.ok) packsChanged();
  return removed;
}

/** The pack as a file that can be imported again. */
export async function exportPack(id: string): Promise<StoreResult<TextFile>> {
  const pack = await getPack(id);
  if (!pack.ok) return pack as StoreRefusal<never>;
  try {
    return ok((await packfile()).packFile(pack.data));
  } catch (error) {
    return fail(0, "invalid", `that pack could not be written as a file: ${storeErrorText(error)}`);
  }
}
