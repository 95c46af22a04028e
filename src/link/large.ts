// What waits for another space and is too large for its inbox: a browser gives that a few megabytes, and a battle map alone
// has more. Loaded when there is such a thing: the switcher stands in a page's first frame and must not wait for it.
import { newId } from "../core/chance";
import { database } from "../core/database";
import type { OutgoingFile } from "./native";

const ITEMS = "items";
const onStore = database("kestrelon-inbox", 1, (db) => db.createObjectStore(ITEMS));

/** Keeps a file and answers its key. Rejects when the device has no room. */
export async function putLarge(item: OutgoingFile): Promise<string> {
  const key = newId();
  await onStore(ITEMS, "readwrite", (items) => items.put(item, key));
  return key;
}

/** Gives a file back, which is kept no longer. Rejects when it is gone. */
export async function takeLarge(key: string): Promise<OutgoingFile> {
  const item: OutgoingFile | undefined = await onStore(ITEMS, "readonly", (items) => items.get(key));
  if (!item) throw new Error("that file is gone");
  await onStore(ITEMS, "readwrite", (items) => items.delete(key));
  return item;
}
