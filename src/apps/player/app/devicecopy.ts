// What a joined phone keeps of its characters, so that no edit is lost when the page reloads without the table.
//
// Usually there is one copy of a character. A second window that edits it too finds the first one's edits in the way, which
// it does not have, and keeps a copy of its own beside.
import { migrate } from "../../../character/record";
import type { CharacterRecord } from "../../../character/types";
import { isRecord } from "../../../character/values";
import { playerMode } from "./app";
import { readKey, writeKey } from "./device";
import type { Link } from "./save/ledger";

/** One kept character, in this device's storage under "jwp_device_copy:" and its id. */
export interface DeviceCopy {
  dirty: boolean; // holds edits that the table has not taken
  at: number; // when it was kept, ms since the epoch
  base: CharacterRecord | null; // what the edits were made on; null when the device had no room for it
  data: CharacterRecord;
  sent?: Link[]; // states between the two that the table may have taken
}

/** A copy where it lies. Its text changes whenever another window takes the copy up. */
export interface KeptCopy {
  key: string;
  text: string;
  dirty: boolean;
}

const PREFIX = "jwp_device_copy:";

/** Stands between an id and a window's own mark. No id holds it. */
const BESIDE = "\n";

// ---------------------------------------------------------------- as text

/** Stands for the picture of `data`, which is far larger than all the rest and would be stored several times. */
const SAME_PICTURE = "as in data";

function textOf(copy: DeviceCopy): string {
  const { portrait } = copy.data;
  const light = (c: CharacterRecord | null) =>
    portrait && c?.portrait === portrait ? { ...c, portrait: SAME_PICTURE } : c;
  const sent = copy.sent?.map((link) => ({ ...link, data: light(link.data) }));
  return JSON.stringify({ ...copy, base: light(copy.base), ...(sent?.length ? { sent } : { sent: undefined }) });
}

/** What a text holds; null for a damaged one, which counts as none. */
function parse(text: string | null): DeviceCopy | null {
  try {
    const copy: unknown = JSON.parse(text ?? "null");
    const isWhole = isRecord(copy) && isRecord(copy.data) && (copy.sent === undefined || Array.isArray(copy.sent));
    return isWhole ? (copy as unknown as DeviceCopy) : null;
  } catch {
    return null;
  }
}

const isDirty = (text: string | null): boolean => parse(text)?.dirty === true;

/** Makes its records whole again, and all alike: what a newer version adds would look like an edit. */
function restore(copy: DeviceCopy): DeviceCopy {
  const { data, base, sent = [] } = copy;
  for (const c of [data, base, ...sent.map((link) => link.data)]) {
    if (c?.portrait === SAME_PICTURE) c.portrait = data.portrait;
    if (c) migrate(c);
  }
  return copy;
}

/** The states that a copy knows of, oldest first. Its last is another window's, which may still live. */
export function linksOf({ dirty, data, sent = [] }: DeviceCopy): Link[] {
  return dirty ? [...sent, { data, on: null }] : [];
}

// ---------------------------------------------------------------- on the device

function keysOf(isWanted: (key: string) => boolean): string[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i) ?? "");
    return keys.filter((key) => key.startsWith(PREFIX) && isWanted(key));
  } catch {
    return []; // a storage that refuses holds no copies either
  }
}

/** All copies kept of a character but `own`, the one on the table's latest revision first. None while alone. */
export function deviceCopiesOf(id: string, own: KeptCopy | null = null): (KeptCopy & { copy: DeviceCopy })[] {
  if (playerMode() !== "hosted" || !id) return [];
  const main = PREFIX + id;
  return keysOf((key) => key !== own?.key && (key === main || key.startsWith(main + BESIDE)))
    .flatMap((key) => {
      const text = readKey(key);
      const copy = parse(text);
      return text && copy ? { key, text, dirty: copy.dirty === true, copy: restore(copy) } : [];
    })
    .sort(({ copy: a }, { copy: b }) => (b.data._rev ?? 0) - (a.data._rev ?? 0) || b.at - a.at);
}

/** The copy kept for a character; null while alone, and for one that is missing or cannot be read. */
export function deviceCopyOf(id: string): DeviceCopy | null {
  return deviceCopiesOf(id)[0]?.copy ?? null;
}

/** The ids of the characters that have a copy with unsent edits here. */
export function unsentIds(): Set<string> {
  const keys = playerMode() === "hosted" ? keysOf((key) => isDirty(readKey(key))) : [];
  return new Set(keys.map((key) => key.slice(PREFIX.length).split(BESIDE)[0]!));
}

/**
 * Keeps a copy, without its base when the device is short of room. It takes the place of `own`, the copy that this window
 * kept before, and of any whose edits it has (`includes`). A clean one replaces every other clean one. Null when the device
 * has no room at all: the copy before stays. `mark` is the window's own: the last that a clean copy names may be another's.
 */
export function keepDeviceCopy(
  copy: DeviceCopy,
  own: KeptCopy | null,
  mark: string,
  includes: (other: DeviceCopy) => boolean,
): KeptCopy | null {
  const main = PREFIX + copy.data.id;
  const there = readKey(main);
  const other = there === own?.text ? null : parse(there);
  const beside = own && own.key !== main ? own.key : main + BESIDE + mark;
  const key = other?.dirty && !includes(other) ? beside : main;
  let text = textOf(copy);
  if (!writeKey(key, text)) {
    text = textOf({ ...copy, base: null });
    if (!writeKey(key, text)) return null;
  }
  if (own && own.key !== key) dropKeptCopy(own);
  if (!copy.dirty) for (const one of keysOf((one) => one !== key && !isDirty(readKey(one)))) writeKey(one, null);
  return { key, text, dirty: copy.dirty };
}

/** Whether the copy lies there as it was kept: no other window has taken it up. */
export function isUntouched({ key, text }: KeptCopy): boolean {
  try {
    return localStorage.getItem(key) === text;
  } catch {
    return true; // while the device shows nothing, no other window sees it either
  }
}

/** Removes a copy, unless another window has taken it up since. */
export function dropKeptCopy(kept: KeptCopy): void {
  if (isUntouched(kept)) writeKey(kept.key, null);
}

/** Removes everything kept of a character that is not wanted any more. */
export function dropDeviceCopies(id: string): void {
  for (const kept of deviceCopiesOf(id)) dropKeptCopy(kept);
}

/** What this window kept last, whatever has become of it since. */
export function keptState({ text }: KeptCopy): CharacterRecord | null {
  return parse(text)?.data ?? null;
}

/**
 * Tells the window that keeps a copy, if it still lives, that its edits have been taken up: the text has changed. A text of
 * the same length finds room on a full device too.
 */
export function touch({ key, text }: KeptCopy): void {
  writeKey(
    key,
    text.replace(/"at":(\d+)/, (_, at: string) => `"at":${Number(at) - 1}`),
  );
}
