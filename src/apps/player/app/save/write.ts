// Getting a character's edits into the store: when, how often, and what becomes of each answer.
import { fail, type SaveAnswer, type StoreRefusal, type StoreResult } from "../../../../character/store";
import { whenIdle } from "../../../../core/idle";
import { store } from "../app";
import { writeKey } from "../device";
import { hooks } from "../hooks";
import { copyOf } from "../merge";
import { type ToastKind, toast } from "../sheets";
import { type Link, revisionOf } from "./ledger";
import { paintDeviceNote, setOpenedOffline } from "./line";
import { placeOf, settleIn } from "./place";
import { catchUp, expectRevision, isBehind, isSame, loseBase, read, take } from "./refresh";
import {
  dropOver,
  forget,
  isJoined,
  isLookedAfter,
  isUnsaved,
  isWritable,
  keepCopy,
  lifecycles,
  markReadOnly,
  open,
  paintUnsaved,
  RETRY_FIRST,
  type SaveLifecycle,
  seal,
  settleCopies,
} from "./state";

/** From the last edit of a burst to its save, ms. */
const PAUSE = 900;
const RETRY_LAST = 60_000;

/** A save that meets ever newer copies, or ids that others have, tries this often before it waits again. */
const ROUNDS = 6;

// ---------------------------------------------------------------- when

/** What a page notes in the small storage as it closes has at least this many characters. */
const NOTE_SIZE = 20_000;

let isRoomy = true;
let isAsked = isJoined;

/** Finds out, once a page and not while a tap waits for it, whether there is room for that note. */
function askForRoom(life: SaveLifecycle): void {
  if (isAsked) return;
  isAsked = true;
  const key = "jwp_room";
  whenIdle(() => {
    isRoomy = writeKey(key, " ".repeat(NOTE_SIZE)) && writeKey(key, null);
    if (!isRoomy) void save(life);
  }, 50);
}

/** Saves after the pause that follows an edit; at once where a page that closes meanwhile could not note the edit. */
export function saveSoon(life: SaveLifecycle): void {
  if (life.timer) clearTimeout(life.timer);
  life.timer = setTimeout(() => void save(life), isRoomy ? PAUSE : 0);
  askForRoom(life);
}

/** Tries again after a while, each time a longer one, unless an edit's own save comes first. */
export function retryLater(life: SaveLifecycle): void {
  if (life.timer) return;
  life.timer = setTimeout(() => void save(life), life.retryMs);
  life.retryMs = Math.min(RETRY_LAST, 2 * life.retryMs);
}

/** Saves now what is unsaved, after a save already out. Never rejects. */
export async function save(life: SaveLifecycle): Promise<void> {
  if (life.timer) clearTimeout(life.timer);
  life.timer = null;
  while (life.writing) await life.writing;
  if (!isLookedAfter(life) || !isUnsaved(life) || life.refused || !isWritable(life)) return;
  life.writing = write(life)
    .catch((failure) => void noAnswer(life, failure))
    .finally(() => {
      life.writing = null;
    });
  await life.writing;
  if (!isUnsaved(life) && life !== open()) forget(life);
  else if (isBehind(life)) void catchUp(life);
}

/** Sends what waits for the table at once, when there is a new reason to hope. */
export function resumeSaving(): void {
  for (const life of lifecycles().filter(isUnsaved)) {
    life.retryMs = RETRY_FIRST;
    keepCopy(life); // the device may have found room since
    if (!life.writing) void save(life);
  }
}

/** The page may not come back: what is unsaved is handed to the browser, which sends it without the page. */
function sendLast(): void {
  for (const life of lifecycles()) {
    const out = unanswered(life);
    // Only over a record that is there: at a table nothing could be said of an id that turns out to be taken.
    if ((isJoined && (!life.base || isBehind(life))) || !isUnsaved(life) || !isWritable(life)) continue;
    const link = out && !life.edited ? out : seal(life, revisionOf(life.base), out?.data.id);
    // The device takes it whatever becomes of a save that is out. And a table that refuses the one may have taken the other.
    if (!isJoined || (link === out && life.writing)) link.on = null;
    keepCopy(life);
    store.saveBeacon(link.data, { base: life.base, sent: life.sent.map(({ data }) => data) });
  }
}

addEventListener("online", resumeSaving);
addEventListener("pagehide", sendLast);
document.addEventListener("visibilitychange", () => {
  if (!document.hidden) resumeSaving();
  else for (const life of lifecycles()) void save(life);
});

// ---------------------------------------------------------------- one save

type Answer = StoreResult<SaveAnswer, SaveAnswer>;

/** A state that got no answer: it is written again as it was, before what came after it. */
function unanswered({ base, sent, taken }: SaveLifecycle): Link | null {
  const last = sent.at(-1);
  return last?.on === revisionOf(base) && !taken.has(last.data.id) ? last : null;
}

async function write(life: SaveLifecycle): Promise<void> {
  for (let round = 0; round < ROUNDS; round++) {
    const place = life.base && unanswered(life) ? { id: life.base.id } : await placeOf(life);
    if (!isLookedAfter(life)) return;
    if (!place) {
      const { label, error } = store.capabilities();
      const why = `the characters on ${label} could not be read${error ? ` (${error})` : ""} - nothing was saved`;
      return void (await refused(life, null, fail(0, "unavailable", why)));
    }
    if (place.there) {
      settleIn(life, place.id);
      take(life, place.there);
    } else {
      const again = unanswered(life);
      const link = again ?? seal(life, revisionOf(life.base), place.id);
      keepCopy(life);
      const answer = await send(life, link);
      if (!isLookedAfter(life)) return;
      if (answer.ok) stored(life, link, answer.data);
      else if (!(await refused(life, link, answer, again !== null))) return;
    }
    if (!isUnsaved(life) || life.timer) return;
  }
  saveSoon(life);
}

const send = ({ base }: SaveLifecycle, { data }: Link): Promise<Answer> =>
  base?.id === data.id ? store.save(data) : store.create(data, base);

function stored(life: SaveLifecycle, link: Link, { rev }: SaveAnswer): void {
  const at = life.sent.indexOf(link);
  // Otherwise a newer record has been taken in since, and this state with it.
  if (at >= 0) {
    life.sent = life.sent.slice(at + 1);
    if (rev) dropOver(life, rev);
    life.base = { ...link.data, _rev: rev };
    life.record._rev = rev;
    life.record._writes = link.data._writes;
    life.isBlind = false;
    if (life.record.id !== link.data.id) settleIn(life, link.data.id);
    settleCopies(life);
  }
  life.retryMs = RETRY_FIRST;
  life.failed = false;
  if (life !== open()) return;
  setOpenedOffline(false);
  paintUnsaved();
}

// ---------------------------------------------------------------- refusals

/** Deals with a refusal; answers whether to write again at once. */
async function refused(
  life: SaveLifecycle,
  link: Link | null,
  answer: StoreRefusal<unknown>,
  isRepeated = false,
): Promise<boolean> {
  const { status, code, data, error } = answer;
  if (isNoAnswer(answer)) return noAnswer(life, error ?? `the table answered ${status}`);
  if (link && code === "stale") return mergeNewer(life, link);
  if (link && code === "collision") {
    life.taken.add(link.data.id); // if by this very character, whose creation was not answered, the next round finds it
    return true;
  }
  if (code === "unclaimed" && life === open()) return claim(life);

  // It never arrives, so that its edits go with the next; but a request before this one may have.
  if (link && link.on !== null) link.on = isRepeated ? null : -1;
  dropOver(life, revisionOf(life.base));
  life.failed = true;
  life.refused = true;
  keepCopy(life);
  const isAnothers = status === 403;
  if (isAnothers) markReadOnly(life.record.id);
  const sentence = isAnothers
    ? "this sheet belongs to another player — changes are not saved"
    : code === "registry"
      ? "character ownership store is unavailable"
      : error || `the table did not save this sheet: ${(data as SaveAnswer | null)?.error || `refused (${status})`}`;
  tell(life, sentence);
  if (!isJoined && (code === "quota" || code === "unavailable" || life !== open()))
    rescue(life, "This character could not be saved to this device. Write it to a file now so it is not lost.");
  return false;
}

/** Whether nobody has judged the write: the request or its answer got lost, or the table is not itself. */
export function isNoAnswer({ status, code }: StoreRefusal<unknown>): boolean {
  return isJoined && code !== "registry" && (status === 0 || status === 408 || status === 429 || status >= 500);
}

function noAnswer(life: SaveLifecycle, why: unknown): false {
  console.warn("[player] character save failed", why);
  const isKept = life.kept?.dirty === true;
  tell(life, isKept ? "save failed - kept on this phone, will retry" : "save failed — will retry", null);
  life.failed = true;
  if (life === open()) paintDeviceNote();
  retryLater(life);
  return false;
}

/** Of a character that was left the player hears only once, and only that its last changes are not where they belong. */
function tell(life: SaveLifecycle, sentence: string, kind: ToastKind | null = "bad"): void {
  if (life === open()) toast(sentence, kind ?? undefined);
  else if (!life.failed) toast(`could not save ${life.record.name.trim() || "the last sheet"} before switching`, "bad");
}

function rescue(life: SaveLifecycle, why: string): void {
  hooks.fileRescue?.(why, copyOf(life.record));
}

/** The table has a newer copy, or this very state: its first answer got lost. */
async function mergeNewer(life: SaveLifecycle, { on }: Link): Promise<boolean> {
  if (on !== null && revisionOf(life.base) > on) return true; // taken in while this write was out
  const { id } = life.record;
  if (on !== null) expectRevision(id, on + 1);
  const found = await read(id);
  if (!isLookedAfter(life)) return false;
  if (found.ok ? !isSame(life, found.data) : found.status === 404) {
    loseBase(life);
    return true;
  }
  if (!found.ok) return refused(life, null, found);
  const isOthers = take(life, found.data);
  if (isOthers && life === open())
    toast(
      isUnsaved(life)
        ? "this sheet also changed on another screen - opened the newer copy and kept your changes"
        : "this sheet was changed on another screen - opened the newer copy",
      "warn",
    );
  return true;
}

/** The DM has released the sheet while it was open here. */
async function claim(life: SaveLifecycle): Promise<boolean> {
  const { ok, status } = await store.claim(life.record.id);
  if (life !== open()) return false;
  if (ok) {
    toast("this character was released by the DM - it is yours again", "ok");
    return true;
  }
  if (status === 0 || status === 408 || status === 429 || status >= 500) {
    toast("could not claim this character - will retry", "warn");
    life.failed = true;
    retryLater(life);
    return false;
  }
  markReadOnly(life.record.id);
  life.failed = true;
  toast("another player has claimed this character - changes are not saved", "bad");
  rescue(
    life,
    "This character now belongs to another player at the table. Write your copy to a file so your changes are not lost.",
  );
  return false;
}
