// Taking in what the store holds, without losing what it lacks.

import { normalizeCharacterClasses } from "../../../../character/charmodel";
import { migrate, PROVISIONAL_RE } from "../../../../character/record";
import type { StoreResult } from "../../../../character/store";
import type { CharacterRecord } from "../../../../character/types";
import { isRecord } from "../../../../character/values";
import { same } from "../../../../core/read";
import { syncArmorToSheet } from "../../../../gear/equip";
import { fire, store } from "../app";
import { hooks } from "../hooks";
import { copyOf, isEdited } from "../merge";
import { toast } from "../sheets";
import { asLink, carry, handOf, holds, markOf, revisionOf } from "./ledger";
import { isJoined, isUnsaved, letCopyGo, open, paintUnsaved, type SaveLifecycle, settleCopies } from "./state";

// ---------------------------------------------------------------- reading

/** Answers older than what was heard since are asked again, this many times. */
const READINGS = 3;

const expected = new Map<string, number>(); // by id: the highest revision heard of

/** Notes that the store has this revision of a character, or a later one. */
export function expectRevision(id: string, rev: unknown): void {
  if (typeof rev === "number") expected.set(id, Math.max(rev, expected.get(id) ?? 0));
}

/** Whether the store is known to have a later revision than this page. */
export function isBehind({ base }: SaveLifecycle): boolean {
  return !!base && revisionOf(base) < (expected.get(base.id) ?? 0);
}

/** The stored character, brought up to date. */
export async function read(id: string): Promise<StoreResult<CharacterRecord>> {
  for (let reading = 1; ; reading++) {
    const found = await store.get(id);
    if (!found.ok) return found;
    const data = migrate({ ...found.data, id });
    syncArmorToSheet(data); // an older version could leave two suits on
    const isOld = revisionOf(data) < (expected.get(id) ?? 0);
    if (isOld && reading < READINGS) continue;
    if (isOld) expected.delete(id); // the store itself has gone back
    return { ...found, data };
  }
}

// ---------------------------------------------------------------- taking in

/** Whether the store's record is another one than this page knows. */
export function isNews({ base }: SaveLifecycle, fresh: CharacterRecord): boolean {
  return !base || revisionOf(fresh) > revisionOf(base);
}

/** Puts the edits that a newer record lacks onto it, and shows the result. Answers whether anyone else had changed it. */
export function take(life: SaveLifecycle, fresh: CharacterRecord): boolean {
  letCopyGo(life);
  const { record, mark, base } = life;
  const [oldest] = life.sent;
  if (life.isBlind && base) {
    if (revisionOf(fresh) === revisionOf(base)) {
      // It is the very base that the device had no room for.
      life.sent.unshift({ data: base, on: null });
      life.base = fresh;
    } else if (!holds(fresh, base)) offerFile(record);
  } else if (!base && oldest && !life.sent.some(({ data }) => holds(fresh, data))) {
    // What it was made on is not known either: all that the store has besides would look like an edit to be undone.
    offerFile(record);
    life.base = oldest.data;
    life.sent.shift();
  }
  life.isBlind = false;
  const sent = [...life.sent, { data: copyOf(asLink(life, record, mark)), on: null }];
  const known = sent.findLast(({ data }) => holds(fresh, data))?.data ?? life.base;
  const carried = carry({ base: life.base, sent }, fresh, (text) => toast(text, "warn"));
  life.edited = markOf(carried.sent.at(-1)?.data ?? null) === mark;
  life.sent = life.edited ? carried.sent.slice(0, -1) : carried.sent;
  life.base = copyOf(fresh);
  become(record, carried.record);
  normalizeCharacterClasses(record);
  settleCopies(life);
  if (life === open()) {
    fire("load");
    paintUnsaved();
  }
  return !known || isEdited(known, fresh);
}

function offerFile(record: CharacterRecord): void {
  hooks.fileRescue?.(
    "The copy on this phone could not be merged with the newer sheet. Write it to a file so your changes are not lost.",
    copyOf(record),
  );
}

/** Whether the record stored under its id is this character: the id of one without a name may be another's by now. */
export function isSame({ base, sent, mark }: SaveLifecycle, fresh: CharacterRecord): boolean {
  if (!PROVISIONAL_RE.test(fresh.id) || fresh._writes?.some((one) => handOf(one) === handOf(mark))) return true;
  return [base, ...sent.map(({ data }) => data)].some((state) => state && holds(fresh, state));
}

/** The store has nothing under this id any more. What it had counts as a state that it may have elsewhere. */
export function loseBase(life: SaveLifecycle): void {
  if (life.base) life.sent.unshift({ data: life.base, on: null });
  life.base = null;
  life.refused = false;
}

/**
 * Reads the open character again when the store has a later one and nothing here is under way. On the device unsaved edits
 * go onto it at once, so that their save has nothing to tell the player. Answers whether the store has it no more under its id.
 */
export async function catchUp(life: SaveLifecycle | null): Promise<boolean> {
  const isIdle = () => !!life && life === open() && !life.writing && !(isJoined && isUnsaved(life));
  if (!life?.base || !isIdle()) return false;
  const found = await read(life.record.id);
  if (!isIdle()) return false;
  if (found.ok && !isSame(life, found.data)) return true; // its passing id is another's by now
  if (found.ok && isNews(life, found.data)) take(life, found.data);
  return found.status === 404;
}

// ---------------------------------------------------------------- in place

type Fields = Record<string, unknown>;

/** Makes a record say the same as another, and keeps its parts the objects that they were: screens may hold them. */
export function become(live: object, next: object): void {
  const [fields, wanted] = [live as Fields, next as Fields];
  for (const key of Object.keys(fields)) if (wanted[key] === undefined) delete fields[key];
  for (const [key, value] of Object.entries(wanted)) {
    const held = fields[key];
    if (same(held, value)) continue;
    if (isRecord(held) && isRecord(value)) become(held, value);
    else if (Array.isArray(held) && Array.isArray(value)) becomeList(held, value);
    else fields[key] = value;
  }
}

function becomeList(live: unknown[], next: readonly unknown[]): void {
  const left = [...live];
  const list = next.map((item) => {
    const at = isRecord(item) ? left.findIndex((one) => isRecord(one) && one.name === item.name) : -1;
    if (at < 0) return item;
    const [one] = left.splice(at, 1) as [Fields];
    become(one, item as object);
    return one;
  });
  live.splice(0, live.length, ...list);
}
