// A device that keeps an app's values, until it refuses to. It takes the place of apps/shared/store:
//   vi.mock("../shared/store", () => import("./device.fixture"));
import type { KvStore } from "../shared/store";

export const device = {
  kept: new Map<string, unknown>(),
  unreadable: new Set<string>(), // keys whose value is there but cannot be read
  refuses: (_key: string) => false, // to store a value there
  stored: (_key: string) => {}, // hears of each value that it took
};

const refused = { ok: false, error: "refused" } as const;

export const openStore = (): Partial<KvStore> => ({
  get: async (key) => device.kept.get(key) ?? null,
  read: async (key) =>
    device.unreadable.has(key) ? refused : { ok: true, value: structuredClone(device.kept.get(key) ?? null) },
  set: async (key, value) => {
    if (device.refuses(key) || device.unreadable.has(key)) return refused;
    device.kept.set(key, structuredClone(value));
    device.stored(key);
    return { ok: true };
  },
  change: async (key, next) => {
    if (device.refuses(key) || device.unreadable.has(key)) return refused;
    const value = next(structuredClone(device.kept.get(key) ?? null));
    if (value === undefined) return { ok: true };
    device.kept.set(key, structuredClone(value));
    device.stored(key);
    return { ok: true };
  },
  del: async (key) => {
    device.unreadable.delete(key);
    device.kept.delete(key);
    return { ok: true };
  },
  keys: async () => [...device.kept.keys()],
});
