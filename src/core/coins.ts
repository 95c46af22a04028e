// Coin sums. Purses are never changed, only answered anew; a count that is no positive number counts 0.

/** Platinum, gold, electrum, silver and copper. */
export type CoinKind = "pp" | "gp" | "ep" | "sp" | "cp";

/** How many coins of each kind. */
export type Purse = Record<CoinKind, number>;

/** Some kinds only: a payment, a share, a difference. */
export type CoinMap = Partial<Purse>;

/** A purse as it may arrive: numeric text counts, fractions are dropped. */
export type LoosePurse = { readonly [kind in CoinKind]?: unknown } | null | undefined;

/** Coin kinds, biggest first. */
export const COIN_KINDS: readonly CoinKind[] = ["pp", "gp", "ep", "sp", "cp"];

/** What one coin is worth in copper. */
export const CP_VALUE: Readonly<Purse> = { pp: 1000, gp: 100, ep: 50, sp: 10, cp: 1 };

function count(value: unknown): number {
  const n = typeof value === "string" ? Number(value) : value;
  return Number.isFinite(n) ? Math.max(0, Math.floor(n as number)) : 0;
}

function clean(purse: LoosePurse): Purse {
  const of = (kind: CoinKind) => count(purse?.[kind]);
  return { pp: of("pp"), gp: of("gp"), ep: of("ep"), sp: of("sp"), cp: of("cp") };
}

/** A purse's value in copper. */
export function toCp(purse: LoosePurse): number {
  const coins = clean(purse);
  return COIN_KINDS.reduce((sum, kind) => sum + coins[kind] * CP_VALUE[kind], 0);
}

/** Copper as gold, silver and copper; 0 gives an empty map. Never makes platinum or electrum. */
export function fromCp(cp: number): CoinMap {
  const coins: CoinMap = {};
  let left = count(cp);
  for (const kind of ["gp", "sp", "cp"] as const) {
    const n = Math.floor(left / CP_VALUE[kind]);
    if (n) coins[kind] = n;
    left %= CP_VALUE[kind];
  }
  return coins;
}

/** A price paid. */
export interface Payment {
  purse: Purse; // afterwards
  paid: CoinMap; // handed over
  change: CoinMap; // given back; empty for none
}

/** Pays with the biggest coins that fit and breaks one if it must; null when the whole purse is worth less. */
export function payFrom(purse: LoosePurse, costCp: number): Payment | null {
  const left = clean(purse);
  let due = count(costCp);
  if (toCp(left) < due) return null;
  const paid: CoinMap = {};
  const hand = (kind: CoinKind, n: number) => {
    if (n) paid[kind] = (paid[kind] ?? 0) + n;
    left[kind] -= n;
    due -= n * CP_VALUE[kind];
  };
  for (const kind of COIN_KINDS) hand(kind, Math.min(left[kind], Math.floor(due / CP_VALUE[kind])));
  // Whatever coin is left now is worth more than what is still due, so one of them settles it.
  const broken = due > 0 ? COIN_KINDS.findLast((kind) => left[kind] > 0 && CP_VALUE[kind] >= due) : undefined;
  if (broken) hand(broken, 1);
  const change = fromCp(-due);
  for (const kind of COIN_KINDS) left[kind] += change[kind] ?? 0;
  return { purse: left, paid, change };
}

/** A hoard divided. */
export interface Shares {
  eachCp: number; // copper for each
  restCp: number; // copper that does not divide
  each: CoinMap; // the same in coins
  rest: CoinMap; // the rest in coins
}

/** Divides a hoard among n; among nobody, all of it is the rest. */
export function splitShares(totals: LoosePurse, n: number): Shares {
  const total = toCp(totals);
  const sharers = count(n);
  const eachCp = sharers ? Math.floor(total / sharers) : 0;
  const restCp = total - eachCp * sharers;
  return { eachCp, restCp, each: fromCp(eachCp), rest: fromCp(restCp) };
}

/** A character as the table lists it. */
export interface Sharer {
  id: string; // the character's id
  bound?: boolean; // tied to a player's device
  unreadable?: boolean; // its file did not read: it takes no part
}

/** Who shares a hoard. */
export interface SharePool<C extends Sharer> {
  have: C[]; // take a share, in list order
  dead: C[]; // no share for them
  source: "ticked" | "bound"; // the characters the DM ticked, or else those tied to a device
  size: number; // the dead included
}

/** Finds out who shares a hoard. */
export function splitPool<C extends Sharer>(
  chars: readonly (C | null | undefined)[],
  tickedIds: readonly string[],
  isDead?: (id: string) => boolean,
): SharePool<C> {
  const readable = Array.isArray(chars) ? chars.filter((char): char is C => !!char && !char.unreadable) : [];
  const ticked = new Set(Array.isArray(tickedIds) ? tickedIds : []);
  const chosen = readable.filter((char) => ticked.has(char.id));
  const pool = chosen.length ? chosen : readable.filter((char) => char.bound);
  const dead = pool.filter((char) => isDead?.(char.id));
  return {
    have: pool.filter((char) => !dead.includes(char)),
    dead,
    source: chosen.length ? "ticked" : "bound",
    size: pool.length,
  };
}

/** Who takes the copper that does not divide: the one after `lastId`, in turn. Null for nobody. */
export function restAfter(ids: readonly string[], lastId?: string | null): string | null {
  if (!Array.isArray(ids) || !ids.length) return null;
  return ids[(ids.indexOf(lastId) + 1) % ids.length]; // an unknown taker stands at -1, before the first
}

/** Every 10 cp as 1 sp, then every 10 sp as 1 gp. */
export function tradeUp(purse: LoosePurse): Purse {
  const coins = clean(purse);
  coins.sp += Math.floor(coins.cp / 10);
  coins.cp %= 10;
  coins.gp += Math.floor(coins.sp / 10);
  coins.sp %= 10;
  return coins;
}

/** What changed from one purse to another: for each kind that differs, the count after less the count before. */
export function purseDelta(before: LoosePurse, after: LoosePurse): CoinMap {
  const [old, now] = [clean(before), clean(after)];
  const delta: CoinMap = {};
  for (const kind of COIN_KINDS) if (now[kind] !== old[kind]) delta[kind] = now[kind] - old[kind];
  return delta;
}

/** Counts of a coin map that are not 0, biggest coin first: "1,250 gp". */
function counts(coins: CoinMap | null | undefined): string[] {
  return COIN_KINDS.filter((kind) => coins?.[kind]).map(
    (kind) => `${Math.abs(coins?.[kind] ?? 0).toLocaleString("en-US")} ${kind}`,
  );
}

/** Copper in words of gold, silver and copper: "1,250 gp", "4 gp 8 sp", "0 cp". */
export function fmtCp(cp: number): string {
  return counts(fromCp(cp)).join(" ") || "0 cp";
}

/** Coins in words, biggest first and without signs: "3 gp, 40 sp"; "" for none. */
export function coinWords(c: CoinMap | null | undefined): string {
  return counts(c).join(", ");
}
