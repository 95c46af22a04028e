// What a player reads when something arrives or leaves.
import type { GrantedContent } from "../core/bus/types";
import { type CoinKind, type CoinMap, CP_VALUE, fmtCp } from "../core/coins";
import { coinsOf, type Gift, goodsOf } from "./gift";

const partsOf = (coins: CoinMap) => Object.entries(coins) as [CoinKind, number][];

/** Worth in copper, below 0 for what left. */
const netOf = (coins: CoinMap): number => partsOf(coins).reduce((sum, [kind, n]) => sum + n * CP_VALUE[kind], 0);

const NAMED = 6;

/** Things with their quantities, the first few by name: "Rope, Torch ×5, and 3 more". */
export function listOf(things: readonly { name: string; qty: number }[]): string {
  const names = things.slice(0, NAMED).map(({ name, qty }) => (Math.abs(qty) > 1 ? `${name} ×${Math.abs(qty)}` : name));
  const more = things.length - NAMED;
  return `${names.join(", ")}${more > 0 ? `, and ${more} more` : ""}`;
}

/** A grant in a sentence, with what moved inside the thing. `isTaken` when it left. */
export function grantWords(gift: Gift, inside: readonly GrantedContent[]): { text: string; isTaken: boolean } {
  const coins = coinsOf(gift);
  const net = netOf(coins);
  const [thing] = goodsOf(gift);
  if (thing) {
    const price = net && `${net < 0 ? "paid" : "you were paid"} ${fmtCp(Math.abs(net))}`;
    const contents =
      inside.length && `with ${inside.length} thing${inside.length > 1 ? "s" : ""} inside: ${listOf(inside)}`;
    const isTaken = thing.qty < 0;
    const with_ = price || contents;
    return {
      isTaken,
      text: `${whoWords(gift, `${thing.name} ×${Math.abs(thing.qty)}`, isTaken)}${with_ ? ` - ${with_}` : ""}`,
    };
  }
  const parts = partsOf(coins);
  const took = parts.some(([, n]) => n < 0);
  const isExchange = took && parts.some(([, n]) => n > 0); // paid with change: only what it came to counts
  const what = isExchange ? fmtCp(Math.abs(net)) : parts.map(([kind, n]) => `${Math.abs(n)} ${kind}`).join(", ");
  const isTaken = isExchange ? net < 0 : took;
  return { isTaken, text: whoWords(gift, what, isTaken) };
}

function whoWords({ from, by }: Gift, what: string, isTaken: boolean): string {
  const other = from === "player" && `${by ?? ""}`.slice(0, 64);
  if (other) return isTaken ? `You gave ${other} ${what}` : `${other} gave you ${what}`;
  return `The DM ${isTaken ? "took back" : "gave you"} ${what}`;
}
