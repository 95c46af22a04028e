// What the DM, the table's shop or another player put into the open character's Pack or took from it. The table has done it
// to the stored character.
import type { GrantedContent, ItemGrant } from "../../../core/bus/types";
import { applyGift, barrier, coinsOf, goodsOf, isShortOf } from "../../../gear/gift";
import { grantWords } from "../../../gear/grantwords";
import { char, onChar } from "../app/app";
import { grantApplied, grantMissed, hasUnsavedEdits, markDirty, openStates } from "../app/save";
import { keptList } from "../fight/kept";
import { showArrival } from "./arrival";
import { tellFull } from "./buy";

const GRANTS_KEPT = 50;

/** Handled on this page: a grant comes over the bus, and again with the answer to whoever gave something away. */
const seen = new Set<string>();

/**
 * Does on the open sheet what the server did on the stored one, once for each grant, and shows it. False when nothing
 * changed: for another character, a grant already seen, something not held, or a Pack without room for all of it. That last
 * one is not noted as received, so that the next save brings it in from the table.
 */
export function applyGrant(msg: ItemGrant): boolean {
  const gid = msg?.gid;
  if (gid && seen.has(gid)) return false;
  if (!char || msg?.to !== char.id) {
    if (gid) untold.set(gid, msg);
    return false;
  }
  const { rev } = msg;
  const known = char._grants ?? [];
  if (gid) seen.add(gid);
  if (known.includes(gid)) {
    tell(msg, goodsOf(msg).slice(1)); // the sheet was loaded after the table wrote it
    return false;
  }
  if (!goodsOf(msg).length && (msg.item || !Object.keys(coinsOf(msg)).length)) return false;
  const why = barrier(char, msg);
  if (why === "full") tellFull();
  if (why || isSettledByTable(msg)) {
    if (gid) untold.set(gid, msg);
    grantMissed(msg);
    return false;
  }
  const inside = applyGift(char, msg);
  // All of this before the edit is reported, which writes the copy that a reload starts from.
  if (gid) char._grants = [...known, gid].slice(-GRANTS_KEPT);
  if (typeof rev === "number" && char._rev === rev - 1) char._rev = rev;
  grantApplied(msg, (copy) => applyGift(copy, msg));
  markDirty();
  tell(msg, inside);
  return true;
}

/** Grants that came before their sheet: they are told once it is open and has them. */
const untold = new Map<string, ItemGrant>();

/** Ids of grants that the player has read of, also before a reload. */
const told = keptList<string>("told", 100, (id) => typeof id === "string");

/** Tells of a grant once, whichever way it came onto the sheet. */
function tell(msg: ItemGrant, inside: readonly GrantedContent[]): void {
  const { gid, to, note } = msg;
  const ids = gid ? told.read(to) : [];
  if (ids.includes(gid)) return;
  if (gid) told.write(to, [...ids, gid]);
  showArrival({ ...grantWords(msg, inside), note: typeof note === "string" ? note : "" });
}

onChar((c) => {
  for (const [gid, msg] of untold) {
    if (msg.to !== c?.id || !c._grants?.includes(gid)) continue;
    untold.delete(gid);
    tell(msg, goodsOf(msg).slice(1));
  }
});

/**
 * Whether more is taken than this page knows of, while the table has not heard of all that was done here, or the other way
 * round. Only merging both then gets the sums right.
 */
function isSettledByTable(msg: ItemGrant): boolean {
  const isApart = hasUnsavedEdits() || (typeof msg.rev === "number" && char?._rev !== msg.rev - 1);
  return isApart && openStates().some((c) => isShortOf(c, msg));
}
