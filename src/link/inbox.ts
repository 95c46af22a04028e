// Files that one space of the suite leaves for another.
import type { Outcome } from "../core/outcome";
import type { SpaceId } from "../core/settings";
import type { IncomingItem, OutgoingFile } from "./native";
import { go, space } from "./suite";

/** A file that waits in a space's inbox. */
export interface WaitingItem extends IncomingItem {
  at: number; // when it was handed over, ms since the epoch
  large?: string; // its content waits elsewhere, under this key: see large.ts
}

const inboxOf = (id: SpaceId) => `vnapp.suite.inbox.${id}`;

/** The list in a stored inbox; empty when there is none or nobody can read it. */
function readInbox(stored: string | null): WaitingItem[] {
  try {
    const items: unknown = JSON.parse(stored ?? "[]");
    return Array.isArray(items) ? items.filter((item) => item !== null && typeof item === "object") : [];
  } catch {
    // What is no JSON can never be read: it must not stand in the way of what comes next.
    return [];
  }
}

function putInto(id: SpaceId, item: WaitingItem): void {
  const items = readInbox(localStorage.getItem(inboxOf(id)));
  localStorage.setItem(inboxOf(id), JSON.stringify([...items, item]));
}

/** Puts only a note into the inbox, for a file that it has no room for. */
async function putNote(id: SpaceId, item: WaitingItem, file: OutgoingFile): Promise<void> {
  const { putLarge, takeLarge } = await import("./large");
  const { name, mime, at } = item;
  const large = await putLarge(file);
  try {
    putInto(id, { name, mime, at, large });
  } catch (failure) {
    await takeLarge(large);
    throw failure;
  }
}

/** An item with its content. */
async function whole(item: WaitingItem): Promise<WaitingItem> {
  if (typeof item.large !== "string") return item;
  try {
    const { takeLarge } = await import("./large");
    const { text, dataUrl } = await takeLarge(item.large);
    return { ...item, ...(dataUrl ? { dataUrl } : { text: text ?? "" }) };
  } catch {
    return { ...item, error: "failed" };
  }
}

/** Puts a file into a space's inbox and opens that space. On a refusal nothing opens, and the text fits into a sentence. */
export async function handOff(id: string, item: OutgoingFile): Promise<Outcome<{ via: "app" }>> {
  const to = space(id);
  if (!to) return { ok: false, error: "that is not a part of Kestrelon" };
  const waiting: WaitingItem = {
    name: item.name || "kestrelon.json",
    mime: item.mime || "application/json",
    ...(item.dataUrl ? { dataUrl: item.dataUrl } : { text: item.text ?? "" }),
    at: Date.now(),
  };
  try {
    try {
      putInto(to.id, waiting);
    } catch {
      await putNote(to.id, waiting, item);
    }
  } catch {
    return { ok: false, error: "this device has no room to pass that along; share it as a file" };
  }
  go(to.id);
  return { ok: true, via: "app" };
}

/** Whether something waits in a space's inbox. */
export function hasMail(id: SpaceId): boolean {
  try {
    return localStorage.getItem(inboxOf(id)) !== null;
  } catch {
    return false; // storage refuses, so nothing can have been put there either
  }
}

/** Takes everything out of a space's inbox, an unreadable one included. */
export async function takeInbox(id: SpaceId): Promise<WaitingItem[]> {
  try {
    const stored = localStorage.getItem(inboxOf(id));
    localStorage.removeItem(inboxOf(id));
    return await Promise.all(readInbox(stored).map(whole));
  } catch {
    // Storage refuses, so nothing can have been put there either.
    return [];
  }
}
