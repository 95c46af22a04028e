// Everything in the app's store replaced at once, or nothing.
import type { Outcome } from "../../../core/outcome";
import type { KvStore } from "../../shared/store";

/** The list comes last: should the device die on the way, it still names the campaigns that were there. */
const isListed = (key: string) => Number(key === "campaigns" || key === "active");

/** Replaces all values by these. After a failed write the old ones are put back. */
export async function replaceAll(store: KvStore, data: ReadonlyMap<string, unknown>): Promise<Outcome> {
  const known = await store.keys();
  const before = new Map<string, unknown>();
  for (const key of data.keys()) {
    const got = await store.read(key);
    if (got.ok) before.set(key, got.value);
    else if (!known.includes(key)) return got; // not one value, but the whole store is out of reach
  }
  const written: string[] = [];
  for (const [key, value] of [...data].sort(([a], [b]) => isListed(a) - isListed(b))) {
    if (!before.has(key)) await store.del(key); // nothing is written over what was not read, unless it is gone
    const outcome = await store.set(key, value);
    if (outcome.ok) written.push(key);
    else return { ok: false, error: await putBack(store, written, before, outcome.error) };
  }
  const rest = known.filter((key) => !data.has(key));
  await Promise.all(rest.map((key) => store.del(key))); // what stays only takes room
  return { ok: true };
}

/** Puts old values back; answers what to tell. */
async function putBack(
  store: KvStore,
  keys: readonly string[],
  before: ReadonlyMap<string, unknown>,
  why: string,
): Promise<string> {
  const isNew = (key: string) => (before.get(key) ?? null) === null;
  for (const key of keys.filter(isNew)) await store.del(key); // makes room for the others
  let isBack = true;
  for (const key of keys) if (!isNew(key)) isBack = (await store.set(key, before.get(key))).ok && isBack;
  return isBack ? why : `${why} Some of what was there before could not be put back: keep the backup file.`;
}
