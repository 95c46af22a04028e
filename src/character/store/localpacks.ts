// Content packs on this device, in every mode. Checks nothing but the id: what a pack may hold is settled before.
import type { ContentPack, PackCounts } from "../../catalogue/rows";
import { attempt, everything, isTaken, onShelf, type Wording } from "./database";
import { fail, mb, ok, type StoreResult, storeErrorText } from "./result";

/** One row of the list of installed packs. */
export interface PackListing {
  id: string;
  name: string; // its id when it has none
  mtime: number; // when it was imported, Unix seconds
  bytes: number; // length of its file, in characters
  counts: PackCounts;
  source: "pack";
}

type Put = StoreResult<{ ok: true; id: string; bytes: number }>;

/** The packs' half of the device's database. Checks nothing but the id. */
export interface PackStore {
  /** By id; empty on any failure. */
  list(): Promise<PackListing[]>;
  /** Every pack whole, read at once; null when they could not be read. */
  all(): Promise<ContentPack[] | null>;
  get(id: string): Promise<StoreResult<ContentPack>>;
  /** Adds a pack; refused with "collision" when its id is installed. */
  create(pack: ContentPack): Promise<Put>;
  /** Writes over the pack with this id: only when the player chose to replace it. */
  put(pack: ContentPack): Promise<Put>;
  remove(id: string): Promise<StoreResult<{ ok: true; id: string }>>;
}

const WORDING: Wording = {
  one: "a content pack",
  many: "content packs",
  advice: "Export a pack to a file, then remove one you no longer need.",
  keep: "Export your pack to a file to keep it.",
};

const all = (): Promise<ContentPack[] | null> => everything<ContentPack>("packs");

const packListing = ({ id, name, mtime, bytes, counts }: ContentPack): PackListing => ({
  id,
  name: name || id,
  mtime,
  bytes: bytes || 0,
  counts: counts ?? {},
  source: "pack",
});

const packSize = (bytes: number): string =>
  bytes < 1_048_576 ? `${Math.max(1, Math.round(bytes / 1024))} KB` : mb(bytes);

/** Names the packs that take the most room. Reading still works on a full device. */
async function packQuotaAdvice(): Promise<string> {
  const largest = (await LocalPacks.list()).sort((a, b) => b.bytes - a.bytes).slice(0, 3);
  if (!largest.length) return WORDING.advice;
  const named = largest.map(({ name, bytes }) => `"${name}" (${packSize(bytes)})`).join(", ");
  return `Remove a pack you no longer need — the largest are ${named} — or export one to a file first.`;
}

/** What the database cannot copy is the pack's fault, such as lists within lists without end. */
const isUnstorable = (failure: unknown): boolean =>
  failure instanceof RangeError || (failure instanceof DOMException && failure.name === "DataCloneError");

const guarded = <Answer>(verb: string, work: () => Promise<Answer>) => attempt(verb, WORDING, work, packQuotaAdvice);

function write(pack: ContentPack, how: "add" | "put"): Promise<Put> {
  if (!pack?.id) return Promise.resolve(fail(0, "invalid", "a content pack needs an id before it can be stored"));
  return guarded<Put>("store", async () => {
    try {
      await onShelf("packs", "readwrite", (store) => store[how](pack));
    } catch (error) {
      if (isTaken(error)) {
        const sentence = `a content pack called "${pack.name || pack.id}" is already on this device. Nothing has been written.`;
        return fail(409, "collision", sentence);
      }
      if (isUnstorable(error)) return fail(0, "invalid", `that pack cannot be stored: ${storeErrorText(error)}`);
      throw error;
    }
    return ok({ ok: true as const, id: pack.id, bytes: pack.bytes || 0 });
  });
}

/** The packs installed on this device, in every mode. */
export const LocalPacks: PackStore = {
  list: async () => ((await all()) ?? []).map(packListing),
  all,
  get: (id) =>
    guarded<StoreResult<ContentPack>>("read", async () => {
      const pack = await onShelf<ContentPack | undefined>("packs", "readonly", (store) => store.get(`${id}`));
      return pack ? ok(pack) : fail(404, "missing", `no content pack called "${id}" is stored on this device`);
    }),
  create: (pack) => write(pack, "add"),
  put: (pack) => write(pack, "put"),
  remove: (id) =>
    guarded<StoreResult<{ ok: true; id: string }>>("remove", async () => {
      await onShelf("packs", "readwrite", (store) => store.delete(`${id}`));
      return ok({ ok: true as const, id: `${id}` });
    }),
};
