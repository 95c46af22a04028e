// What the DM or another player gives: the table has put it into the stored character, and this does the same to the open one.
import type { ItemGrant } from "../../core/bus/types";
import { char } from "./app";
import { grantOntoCopy } from "./merge";
import { grantApplied, markDirty } from "./save";
import { toast } from "./sheets";

const GRANTS_KEPT = 50;
const COINS = ["pp", "gp", "ep", "sp", "cp"] as const;

/** Puts a grant on the open character, once. One for any other character is left to its own phone. */
export function takeGrant(msg: ItemGrant): void {
  const known = char?._grants ?? [];
  if (!char || msg.to !== char.id || known.includes(msg.gid)) return;
  grantOntoCopy(char, msg);
  // All of this before the edit is reported, which writes the copy that a reload starts from.
  if (msg.gid) char._grants = [...known, msg.gid].slice(-GRANTS_KEPT);
  if (typeof msg.rev === "number" && char._rev === msg.rev - 1) char._rev = msg.rev;
  grantApplied(msg);
  markDirty();
  toast(giftWords(msg));
}

function giftWords({ by, item, qty, coins }: ItemGrant): string {
  const changes = COINS.flatMap((kind) => (coins?.[kind] ? [{ kind, n: coins[kind] }] : []));
  const isTaken = item ? (qty ?? 1) < 0 : changes.some(({ n }) => n < 0);
  const purse = changes.map(({ kind, n }) => `${Math.abs(n)} ${kind}`).join(", ");
  const what = item ? `${item.name} ×${Math.abs(qty || 1)}` : purse;
  if (by) return isTaken ? `You gave ${by} ${what}` : `${by} gave you ${what}`;
  return `The DM ${isTaken ? "took back" : "gave you"} ${what}`;
}
