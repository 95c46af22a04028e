// What a grant does to a character's record. The table does it to the stored one and the phone to the open one, so that
// both hold the same without asking each other.
import { COIN_MAX } from "../character/gear";
import type { CharacterRecord, InventoryEntry } from "../character/types";
import { isRecord } from "../character/values";
import type { GrantedContent, ItemGrant } from "../core/bus/types";
import { COIN_KINDS, type CoinKind, type CoinMap } from "../core/coins";
import { clamp } from "../core/geo";
import { asText } from "../core/read";
import { ensure, hasRoom, PACK_MAX, putEntry, removeEntry } from "./inventory";
import { stackKey } from "./stack";

/** What a grant says, whoever is told: its recipient, its id and its revision say nothing of that. */
export type Gift = Omit<ItemGrant, "to" | "gid" | "rev">;

const wholeOf = (value: unknown): number => Math.trunc(Number(asText(value))) || 0;

/** The coins that a grant gives and takes, by kind. */
export function coinsOf(gift: Gift): CoinMap {
  const changes = COIN_KINDS.map((kind) => [kind, wholeOf(gift.coins?.[kind])] as const);
  return Object.fromEntries(changes.filter(([, change]) => change));
}

/** The thing that a grant moves, with what lies in it after it; empty for coins alone. */
export function goodsOf({ item, qty, custom, note, chargesUsed, contents }: Gift): GrantedContent[] {
  const count = wholeOf(qty) || 1;
  const inside = Array.isArray(contents) ? contents.slice(0, PACK_MAX).filter(isRecord) : [];
  const goods = [
    { ...(item && { name: item.name, item }), custom, note, chargesUsed, qty: count },
    ...(inside as Partial<GrantedContent>[]),
  ].map((one) => ({
    ...one,
    name: asText(one.name).trim(),
    qty: Math.abs(wholeOf(one.qty)) * Math.sign(count),
    custom: one.custom === true ? (true as const) : undefined,
  }));
  return goods[0]?.name ? goods.filter(({ name, qty: some }) => name && some) : [];
}

/** The entry that is meant. Several things typed by hand may share a name: then the one whose quantity fits. */
export function heldOf(
  c: CharacterRecord,
  one: Pick<GrantedContent, "name" | "qty" | "custom">,
): InventoryEntry | null {
  const held = c.inventory.filter((e) => stackKey(e) === stackKey(one));
  const count = Math.abs(one.qty);
  return held.find((e) => e.qty === count) ?? held.find((e) => e.qty > count) ?? held[0] ?? null;
}

/** Why a record cannot take a grant, which comes whole or not at all: no room for all of it, or not held. Null when it can. */
export function barrier(c: CharacterRecord, gift: Gift): "full" | "missing" | null {
  const goods = goodsOf(gift);
  const [thing] = goods;
  if (!thing) return null;
  if (thing.qty > 0) return hasRoom(c, goods) ? null : "full";
  return heldOf(ensure(c), thing) ? null : "missing";
}

/** Whether a record has less than a grant takes. */
export function isShortOf(c: CharacterRecord, gift: Gift): boolean {
  const coins = Object.entries(coinsOf(gift)) as [CoinKind, number][];
  const held = (one: GrantedContent) =>
    c.inventory.reduce((sum, e) => (stackKey(e) === stackKey(one) ? sum + e.qty : sum), 0);
  return (
    coins.some(([kind, change]) => c.coins[kind] + change < 0) || goodsOf(gift).some((one) => held(one) + one.qty < 0)
  );
}

/** Does to a record what a grant says, as far as that goes: ask for a `barrier` first. Answers what moved inside the thing. */
export function applyGift(c: CharacterRecord, gift: Gift): GrantedContent[] {
  const { coins } = ensure(c);
  for (const [kind, change] of Object.entries(coinsOf(gift)) as [CoinKind, number][])
    coins[kind] = clamp(coins[kind] + change, 0, COIN_MAX);
  const [thing, ...inside] = goodsOf(gift);
  if (!thing) return [];
  if (thing.qty > 0) {
    for (const one of [thing, ...inside]) put(c, one);
    return inside;
  }
  const gone = inside.filter((one) => take(c, one)); // before the thing itself, which would let them fall out
  take(c, thing);
  return gone;
}

function put(c: CharacterRecord, { name, item, qty, custom, note, inside, chargesUsed }: GrantedContent): void {
  const before = c.inventory.length;
  const own = isRecord(item) ? structuredClone(item) : {};
  const entry = putEntry(c, { name, item: own, custom }, qty, asText(note));
  if (c.inventory.length === before) return; // a stack stays where it is
  if (inside) entry.inside = asText(inside).slice(0, 120).toLowerCase();
  if (wholeOf(chargesUsed) > 0) entry.chargesUsed = wholeOf(chargesUsed);
}

function take(c: CharacterRecord, one: GrantedContent): boolean {
  const entry = heldOf(c, one);
  if (!entry) return false;
  const left = entry.qty + one.qty;
  if (left > 0) entry.qty = left;
  else removeEntry(c, entry);
  if (left < 0) take(c, { ...one, qty: left });
  return true;
}
