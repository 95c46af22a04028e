// Where a character is stored: a new one, or one that has just got its name, needs an id that nobody has.
import { freeCharacterId, idStem } from "../../../../character/ids";
import { PROVISIONAL_RE } from "../../../../character/record";
import type { CharacterRecord } from "../../../../character/types";
import { LAST_CHARACTER_KEY, store } from "../app";
import { writeKey } from "../device";
import { toast } from "../sheets";
import { handOf, holds } from "./ledger";
import { read } from "./refresh";
import { heedOtherWindows, isJoined, open, type SaveLifecycle } from "./state";

const nameOf = ({ record }: SaveLifecycle): string => record.name.trim();

/** Whether the store has it under no id that lasts. On the device it is kept from the start, under one that does not. */
function needsPlace(life: SaveLifecycle): boolean {
  return !life.base || (!isJoined && nameOf(life) !== "" && PROVISIONAL_RE.test(life.record.id));
}

/** The id that its name asks for, or its first hand. Two windows that have the same new character come to the same. */
export function lastingId(c: CharacterRecord, hand: string): string {
  const name = c.name.trim();
  if (!PROVISIONAL_RE.test(c.id)) return c.id;
  if (!name) return "unnamed";
  const stem = /[A-Za-z0-9]/.test(name) ? idStem(name) : "";
  return stem && !PROVISIONAL_RE.test(stem) ? stem : `pc_${hand}`;
}

const wantedId = ({ record, sent, mark }: SaveLifecycle): string =>
  lastingId(record, handOf(sent[0]?.data._writes?.[0] ?? mark));

/** Where a character belongs. */
export interface Place {
  id: string;
  there?: CharacterRecord; // it is there already
}

/** Finds its place; null when the characters that are there cannot be read, so that any id may be taken. */
export async function placeOf(life: SaveLifecycle): Promise<Place | null> {
  const { record, base, taken } = life;
  if (!needsPlace(life)) return { id: record.id };
  const known = life.sent.length;
  const listed = await store.listStrict();
  if (!listed) return null;
  if (life.sent.length > known) return placeOf(life); // the page was left meanwhile: what it noted then may be stored by now
  heedOtherWindows(life);
  const { sent } = life;
  // Once a new character has left this page, it may have got to the table without this page hearing of it.
  if (!base && sent.length > 0) {
    for (const { id } of listed.filter(({ mine }) => mine)) {
      const found = await read(id);
      if (!found.ok) return null;
      if (sent.some(({ data }) => holds(found.data, data))) return { id, there: found.data };
    }
    // Reading them may have stored what this page noted as it was left.
    const now = await store.listStrict();
    if (!now) return null;
    if (now.some(({ id }) => !listed.some((row) => row.id === id))) return placeOf(life);
  }
  if (!needsPlace(life)) return { id: record.id }; // it was opened meanwhile, and found there
  const tried = sent.find(({ data }) => data.id !== record.id && !taken.has(data.id));
  if (tried) return { id: tried.data.id };
  const name = nameOf(life);
  const others = listed.filter((row) => row.id !== base?.id);
  if (name && !taken.size && others.some((row) => row.name?.trim().toLowerCase() === name.toLowerCase()))
    toast(
      `You already have a character called ${name} - this one is kept as a separate character. Rename it on the Name step if you meant a different name.`,
    );
  return { id: freeCharacterId(wantedId(life), new Set([...listed.map((row) => row.id), ...taken])) };
}

/** After the first save under an id of its own: the character goes by it from now on. */
export function settleIn(life: SaveLifecycle, id: string): void {
  life.record.id = id;
  if (life !== open()) return;
  writeKey(LAST_CHARACTER_KEY, id);
  if (isJoined && life.taken.size)
    toast(
      `A character called ${nameOf(life)} is already on the DM's server from another phone, so this one is kept as a separate character. If that one is yours, ask the DM to hand it over (Players' phones); if you meant a different character, rename this one on the Name step.`,
    );
}
