// Sums with a character's own coins. Pure: the record given is changed in place, and the caller reports the edit.
import { COIN_MAX } from "../character/gear";
import type { CharacterRecord } from "../character/types";
import { fromCp, type Purse, toCp } from "../core/coins";
import { ensure } from "./inventory";

const toCopper = (gp: number): number => Math.round(gp * 100);

/** An amount of gold in words: "1,234 gp 5 sp", "5 sp"; a dash for none. */
export function fmtGp(gp: number | null | undefined): string {
  if (typeof gp !== "number" || Number.isNaN(gp)) return "—";
  const copper = toCopper(gp);
  const inSmall = (cp: number) => (cp && cp % 10 === 0 ? `${cp / 10} sp` : `${cp} cp`);
  if (gp < 1) return inSmall(copper);
  const gold = `${Math.floor(copper / 100).toLocaleString("en-US")} gp`;
  return copper % 100 ? `${gold} ${inSmall(copper % 100)}` : gold;
}

/** Adds an amount of gold; fractions become silver and copper. */
export function addCoins(c: CharacterRecord, gp: number): void {
  if (!(gp > 0)) return;
  const { coins } = ensure(c);
  const added = fromCp(toCopper(gp));
  for (const kind of ["gp", "sp", "cp"] as const) coins[kind] = Math.min(COIN_MAX, coins[kind] + (added[kind] ?? 0));
}

/** Takes an amount of gold back out of gold, silver and copper, as far as they reach. */
export function dropCoins(c: CharacterRecord, gp: number): void {
  if (!(gp > 0)) return;
  const { coins } = ensure(c);
  gather(coins, Math.max(0, smallCoins(coins) - toCopper(gp)));
}

/**
 * Pays a price in gold, small coins first; electrum and platinum are broken only at need. False, and nothing changed, when
 * the purse is worth less.
 */
export function payGp(c: CharacterRecord, gp: number): boolean {
  const { coins } = ensure(c);
  const price = toCopper(gp);
  if (toCp(coins) < price) return false;
  let rest = smallCoins(coins) - price;
  for (const [kind, worth] of [
    ["ep", 50],
    ["pp", 1000],
  ] as const) {
    const broken = Math.min(coins[kind], Math.max(0, Math.ceil(-rest / worth)));
    coins[kind] -= broken;
    rest += broken * worth;
  }
  gather(coins, rest);
  return true;
}

/** Gold, silver and copper, in copper. */
const smallCoins = ({ gp, sp, cp }: Purse): number => toCp({ gp, sp, cp });

/** Has gold, silver and copper hold an amount of copper in as few coins as they can. */
function gather(coins: Purse, copper: number): void {
  Object.assign(coins, within({ ...coins, gp: 0, sp: 0, cp: 0, ...fromCp(copper) }));
}

/** A purse within its limit. What one kind has no room for is held in the next smaller one. */
export function within(purse: Purse): Purse {
  const held = { ...purse };
  for (const [kind, smaller] of [
    ["gp", "sp"],
    ["sp", "cp"],
  ] as const) {
    const over = Math.max(0, held[kind] - COIN_MAX);
    held[kind] -= over;
    held[smaller] += over * 10;
  }
  held.cp = Math.min(COIN_MAX, held.cp);
  return held;
}
