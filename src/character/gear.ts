// What a stored character carries, brought to its shape: the only repair of Pack and purse.
import { COIN_KINDS, type Purse } from "../core/coins";
import { clamp } from "../core/geo";
import { asText } from "../core/read";
import type { CharacterRecord } from "./types";
import { isRecord, wholeNumber } from "./values";

/** Most things of one entry. */
export const QUANTITY_MAX = 9999;
/** Most coins of one kind. */
export const COIN_MAX = 9_999_999;

const CHARGES_MAX = 99;

type Loose = Record<string, unknown>;

/** Brings entries and coins to their shape, in place, drops what is no entry, and gives the record back. */
export function repairGear<Stored extends Pick<CharacterRecord, "inventory" | "coins">>(c: Stored): Stored {
  if (!isRecord(c)) return c;
  if (!Array.isArray(c.inventory)) c.inventory = [];
  const entries = c.inventory.filter((entry) => isRecord(entry) && repairEntry(entry).name !== "");
  if (entries.length < c.inventory.length) c.inventory = entries;
  const coins: Loose = isRecord(c.coins) ? c.coins : {};
  for (const kind of COIN_KINDS) {
    const count = coins[kind];
    coins[kind] = typeof count === "number" && Number.isFinite(count) ? clamp(Math.floor(count), 0, COIN_MAX) : 0;
  }
  c.coins = coins as unknown as Purse;
  return c;
}

function repairEntry(entry: Loose): Loose {
  entry.name = asText(entry.name);
  const { qty } = entry;
  entry.qty = clamp(Number.isFinite(qty) ? Math.floor(qty as number) : wholeNumber(qty, 1), 1, QUANTITY_MAX);
  entry.equipped = !!entry.equipped;
  entry.attuned = !!entry.attuned;
  if (typeof entry.note !== "string") entry.note = "";
  if (!isRecord(entry.item)) entry.item = {};
  if (entry.chargesUsed === undefined) return entry;
  const used = wholeNumber(entry.chargesUsed, 0);
  if (used) entry.chargesUsed = Math.min(CHARGES_MAX, used);
  else delete entry.chargesUsed;
  return entry;
}
