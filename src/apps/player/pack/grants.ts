// What the DM, the table's shop or another player put into the open character's Pack or took from it. The table has done it
// to the stored character.
import type { ItemGrant } from "../../../core/bus/types";
import { applyGift, barrier, coinsOf, goodsOf, isShortOf } from "../../../gear/gift";
import { grantWords } from "../../../gear/grantwords";
import { char } from "../app/app";
import { grantApplied, grantMissed, hasUnsavedEdits, markDirty, openStates } from "../app/save";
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
  if (!char || msg?.to !== char.id) return false;
  const { gid, rev } = msg;
  const known = char._grants ?? [];
  if (gid && seen.has(gid)) return false;
  if (gid) seen.add(gid);
  if (known.includes(gid)) return false; // the sheet was loaded after the table wrote it
  if (!goodsOf(msg).length && (msg.item || !Object.keys(coinsOf(msg)).length)) return false;
  const why = barrier(char, msg);
  if (why === "full") tellFull();
  if (why || isSettledByTable(msg)) {
    grantMissed(msg);
    return false;
  }
  const inside = applyGift(char, msg);
  // All of this before the edit is reported, which writes the copy that a reload starts from.
  if (gid) char._grants = [...known, gid].slice(-GRANTS_KEPT);
  if (typeof rev === "number" && char._rev === rev - 1) char._rev = rev;
  grantApplied(msg, (copy) => applyGift(copy, msg));
  markDirty();
  showArrival({ ...grantWords(msg, inside), note: typeof msg.note === "string" ? msg.note : "" });
  return true;
}

/**
 * Whether more is taken than this page knows of, while the table has not heard of all that was done here, or the other way
 * round. Only merging both then gets the sums right.
 */
function isSettledByTable(msg: ItemGrant): boolean {
  const isApart = hasUnsavedEdits() || (typeof msg.rev === "number" && char?._rev !== msg.rev - 1);
  return isApart && openStates().some((c) => isShortOf(c, msg));
}
