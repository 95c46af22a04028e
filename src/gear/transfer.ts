// What moves between two characters when a player gives something away: worked out whole before anything is written, so that
// nothing leaves one sheet that does not arrive on the other. The table asks this; a phone only gets the two grants.
import { COIN_MAX } from "../character/gear";
import type { CharacterRecord, InventoryEntry } from "../character/types";
import { isRecord } from "../character/values";
import type { CoinTransfer, ItemTransfer, TransferRequest } from "../core/bus/answers";
import type { GrantedContent, GrantedItem } from "../core/bus/types";
import { COIN_KINDS, fmtCp, payFrom, purseDelta, toCp } from "../core/coins";
import type { Outcome } from "../core/outcome";
import { barrier, coinsOf, type Gift, heldOf } from "./gift";
import { contentsDeep, ensure } from "./inventory";
import { stackKey } from "./stack";

/** Both sides of a transfer, each for `applyGift` on its own record and for that character's phones. */
export interface Transfer {
  given: Gift; // to the giver, with less of everything
  taken: Gift; // to the receiver
}

/** Works out a transfer, or says to the giver why there is none. Changes neither record. */
export function planTransfer(from: CharacterRecord, to: CharacterRecord, body: TransferRequest): Outcome<Transfer> {
  ensure(from);
  ensure(to);
  const planned = "coins" in body ? planCoins(from, to, body) : planItem(from, to, body);
  if (!planned.ok) return planned;
  const nameOf = ({ name, id }: CharacterRecord) => (name || id).slice(0, 64);
  const { given, taken } = planned;
  return {
    ok: true,
    given: { from: "player", by: nameOf(to), ...given },
    taken: { from: "player", by: nameOf(from), ...taken },
  };
}

type Goods = Omit<Gift, "from" | "by">;
type Planned = Outcome<{ given: Goods; taken: Goods }>;

const no = (error: string) => ({ ok: false, error }) as const;

function planItem(from: CharacterRecord, to: CharacterRecord, { item, qty, contents }: ItemTransfer): Planned {
  const entry = heldOf(from, { name: item?.name, qty, custom: item?.custom === true || undefined });
  if (!entry) return no("it is no longer in your pack");
  if (!Number.isInteger(qty) || qty < 1 || qty > entry.qty) return no(`you have ${entry.qty} of it`);
  const isWhole = qty === entry.qty; // part of a stack leaves what is inside with the rest
  const wanted = new Set(isWhole && Array.isArray(contents) ? contents.filter(isRecord).map(stackKey) : []);
  const inside = contentsDeep(from.inventory, entry).filter((e) => wanted.has(stackKey(e)));
  const out = (e: InventoryEntry, count: number): GrantedContent => ({ name: e.name, qty: -count, ...byHand(e) });
  const full = (e: InventoryEntry, count: number): GrantedContent => ({
    ...out(e, -count),
    item: { ...e.item, name: e.name } as GrantedItem,
    note: e.note,
    ...(e.inside && { inside: e.inside }),
    ...(e.chargesUsed && { chargesUsed: e.chargesUsed }),
  });
  const { name, inside: _, ...thing } = full(entry, qty);
  const taken: Goods = { ...thing, ...(inside.length && { contents: inside.map((e) => full(e, e.qty)) }) };
  if (barrier(to, { from: "player", ...taken })) return no(`there is no room in the pack of ${to.name}`);
  const given: Goods = {
    item: { name },
    qty: -qty,
    ...byHand(entry),
    ...(inside.length && { contents: inside.map((e) => out(e, e.qty)) }),
  };
  return { ok: true, given, taken };
}

const byHand = ({ custom }: InventoryEntry) => (custom === true ? { custom } : {});

/** The receiver gets the very coins that were named. With change, the giver's purse pays their worth with what it has. */
function planCoins(from: CharacterRecord, to: CharacterRecord, { coins, change }: CoinTransfer): Planned {
  const named = coinsOf({ from: "player", coins });
  const kinds = COIN_KINDS.filter((kind) => named[kind]);
  if (!kinds.length || kinds.some((kind) => named[kind]! < 0)) return no("no coins were named");
  if (kinds.some((kind) => to.coins[kind] + named[kind]! > COIN_MAX))
    return no(`there is no room in the purse of ${to.name}`);
  const lacks = kinds.some((kind) => named[kind]! > from.coins[kind]);
  if (!lacks) {
    const given = Object.fromEntries(kinds.map((kind) => [kind, -named[kind]!]));
    return { ok: true, given: { coins: given }, taken: { coins: named } };
  }
  const cost = toCp(named);
  const payment = change ? payFrom(from.coins, cost) : null;
  if (!payment) return no(`your purse cannot give ${fmtCp(cost)}`);
  return { ok: true, given: { coins: purseDelta(from.coins, payment.purse) }, taken: { coins: named } };
}
