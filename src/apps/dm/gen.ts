// Random names, people, taverns, shops, treasure, answers and weather, drawn from tables that the caller has loaded. Pure but for
// the dice. Where a table lacks a list, they do without it.
import type { DataFile, ItemRow } from "../../catalogue/rows";
import { die, pick } from "../../core/chance";
import { COIN_KINDS, type CoinKind, CP_VALUE } from "../../core/coins";
import { parseDiceExpr } from "../../core/dice";
import { rollDice } from "../../core/dice/fall";
import { dictionary, isNumber, isRecord } from "../../core/read";
import { capital } from "../../core/words";

export { CLIMATES, SEASONS, weather } from "./gen/weather";

// ---------------------------------------------------------------- the tables, as files

/** "dmtools/improv.json". */
export interface ImprovTables {
  names?: { flavors?: NameFlavor[] }; // the peoples
  appearances?: string[]; // how a person looks
  quirks?: string[]; // habits
  voices?: string[]; // ways of speaking
  motivations?: string[]; // what a person wants or hides
  taverns?: { patterns?: string[]; adjectives?: string[]; nouns?: string[] }; // patterns hold {adj}, {noun} and {noun2}
}

/** The names of one people. */
export interface NameFlavor {
  id: string; // a short word
  name: string; // the people, as shown
  first: string[]; // for anyone
  surnames?: string[]; // none: first names alone
}

/** "dmtools/shops.json". */
export interface ShopTables {
  tierOrder?: string[]; // ids of `tiers`, smallest settlement first; else as they stand
  tiers: SettlementTier[]; // at least one
  magicPrices?: Record<string, [lowest: number, highest: number]>; // by rarity, gold pieces
  shopTypes: ShopType[]; // at least one
}

export interface SettlementTier {
  id: string; // a short word
  name: string; // as shown
  pop?: string; // how many live there, in words
  presence?: number; // chance that an ordinary item is in stock, 0 to 1; absent: always
  priceVar?: number; // how far prices swing, percent; 15
  magic?: Record<string, string>; // rarity to dice, or "special-order"
}

export interface ShopType {
  id: string; // a short word
  name: string; // as shown
  desc: string; // one sentence
  magicDealer?: true; // also sells magic items
  stock: StockItem[]; // in the order shown
}

export interface StockItem {
  name: string; // as shown
  gp: number; // price in gold pieces, fractions allowed
  qty?: string; // dice; absent: one
  minTier?: string; // sold from this settlement up
  service?: true; // always offered, and not counted
}

/** "dmtools/loot.json". `gems` and `art` list names by the value of one, in gold pieces. */
export interface LootTables {
  tiers?: { id: TreasureBand; name: string }[]; // the bands, with their names
  individual?: Partial<Record<TreasureBand, { max: number; coins: CoinDice }[]>>; // one creature's pockets
  hoard?: Partial<Record<TreasureBand, { coins: CoinDice; rows: HoardRow[] }>>; // coins, and a d100 table
  gems?: Record<string, string[]>;
  art?: Record<string, string[]>;
}

/** Bands of challenge ratings: from 0, 5, 11 and 17. */
export type TreasureBand = "t1" | "t2" | "t3" | "t4";

/** Dice by coin, such as "4d6*100". */
export type CoinDice = Partial<Record<CoinKind, string>>;

/** A row of a d100 table; the first whose `max` reaches the roll applies. */
export interface HoardRow {
  max: number; // highest roll for this row
  gems?: { value: number; count: string }; // gold pieces each, and dice
  art?: { value: number; count: string }; // likewise
  magic?: { count: string; rarity: string }[]; // dice for each rarity
}

/** Magic items by rarity. */
export type MagicPools = Readonly<Record<string, readonly ItemRow[]>>;

// ---------------------------------------------------------------- results

/** What a generator made. */
export interface GeneratorResult {
  kind: "names" | "npc" | "shop" | "loot" | "oracle" | "weather"; // which generator
  title: string; // the headline
  lines: string[]; // the body
  text: string; // title and body, for the clipboard
}

export interface ShopResult extends GeneratorResult {
  rows: StockRow[]; // what is in stock
  desc: string; // of the shop
}

/** Something for sale, or a sentence about what is not: then without a price. */
export interface StockRow {
  name: string; // what it is
  ask: number | null; // price in gold pieces
  qty: number | null; // null for a service
  magic?: string; // rarity, on magic items
}

/** A result with the text that Copy takes. */
function made(kind: GeneratorResult["kind"], title: string, lines: string[]): GeneratorResult {
  return { kind, title, lines, text: [title, ...lines].join("\n") };
}

/** What dice come to; 1 for a text without any. */
function rolled(dice: string): number {
  const read = parseDiceExpr(dice, { allowKeep: true, allowMult: true });
  return read ? rollDice(read).total : 1;
}

const grouped = (n: number) => n.toLocaleString("en-US", { maximumFractionDigits: 1 });

// ---------------------------------------------------------------- people and taverns

const flavorOf = (improv: ImprovTables, id: string) => improv.names?.flavors?.find((flavor) => flavor.id === id);

function name(improv: ImprovTables, flavorId: string): string {
  const flavor = flavorOf(improv, flavorId) ?? pick(improv.names?.flavors);
  return [pick(flavor?.first), pick(flavor?.surnames)].filter(Boolean).join(" ") || "Nameless";
}

/** Several names, each of a random people when the id names none. */
export function names(improv: ImprovTables, flavorId: string, n: number): GeneratorResult {
  const flavor = flavorOf(improv, flavorId);
  const title = flavor ? `Names - ${flavor.name}` : "Names";
  return made(
    "names",
    title,
    Array.from({ length: n }, () => name(improv, flavorId)),
  );
}

/** A person with looks, manner, voice and a wish. */
export function npc(improv: ImprovTables, flavorId: string): GeneratorResult {
  return made("npc", name(improv, flavorId), [
    `Look: ${pick(improv.appearances) ?? ""}`,
    `Manner: ${pick(improv.quirks) ?? ""}`,
    `Voice: ${pick(improv.voices) ?? ""}`,
    `Wants: ${pick(improv.motivations) ?? ""}`,
  ]);
}

/** A tavern's name. */
export function tavern(improv: ImprovTables): string {
  const { patterns, adjectives, nouns } = improv.taverns ?? {};
  const noun = pick(nouns) ?? "";
  const other = pick(nouns?.filter((word) => word !== noun)) ?? noun;
  return (pick(patterns) ?? "The {adj} {noun}")
    .replace("{adj}", () => pick(adjectives) ?? "")
    .replace("{noun2}", () => other)
    .replace("{noun}", () => noun);
}

// ---------------------------------------------------------------- shops

/** The magic items of the item file, one a name; empty without the file. */
export function magicPools(items: DataFile<"items.json"> | null): MagicPools {
  const byRarity = new Map<string, ItemRow[]>();
  const taken = new Set<string>();
  for (const item of items?.items ?? []) {
    if (!isRecord(item) || !item.magic || !item.rarity || taken.has(item.name)) continue;
    taken.add(item.name);
    byRarity.set(item.rarity, [...(byRarity.get(item.rarity) ?? []), item]);
  }
  return dictionary(byRarity);
}

/** Draws magic items of a rarity. The rules name few common ones, so an item comes again only once all others have come. */
function magicDraw(pools: MagicPools): (rarity: string) => ItemRow | undefined {
  const left = new Map<string, readonly ItemRow[]>();
  return (rarity) => {
    const waiting = left.get(rarity);
    const from = waiting?.length ? waiting : pools[rarity];
    const item = pick(from);
    left.set(rarity, from?.filter((other) => other !== item) ?? []);
    return item;
  };
}

const anyMagic = (rarity: string) => `${capital(rarity)} magic item (your choice)`;

/** A price up to so many percent higher or lower, in gold pieces: whole ones from 10 on, then silver, then copper. */
function vary(gp: number, percent: number): number {
  // Whole numbers throughout: fractions would make 57 of 50 gp and 15 %.
  const base = Math.round(gp * 100);
  const swing = (die(2001) - 1001) * percent; // in hundred thousandths
  const coin = base >= 1000 ? 100 : base >= 100 ? 10 : 1;
  return (Math.round((base * (100_000 + swing)) / (100_000 * coin)) * coin) / 100;
}

/** What a shop has in stock today. An unknown settlement or shop is the first one. */
export function shop(shops: ShopTables, tierId: string, shopId: string, pools: MagicPools): ShopResult {
  const tier = shops.tiers.find(({ id }) => id === tierId) ?? shops.tiers[0]!;
  const type = shops.shopTypes.find(({ id }) => id === shopId) ?? shops.shopTypes[0]!;
  const order = shops.tierOrder ?? shops.tiers.map(({ id }) => id);
  const swing = tier.priceVar || 15;

  const rows: StockRow[] = [];
  for (const { name, gp, qty = "1", minTier, service } of type.stock) {
    if (minTier && order.indexOf(minTier) > order.indexOf(tier.id)) continue;
    if (!service && die(1000) / 1000 > (tier.presence ?? 1)) continue;
    rows.push({ name, ask: vary(gp, swing), qty: service ? null : Math.max(1, rolled(qty)) });
  }
  if (type.magicDealer) rows.push(...wonders(shops, tier, swing, pools));

  const lines = rows.map(({ name, ask, qty, magic }) => {
    if (ask === null) return name;
    return `${name}${qty ? ` x${qty}` : ""} - ${price(ask)}${magic ? ` (${magic})` : ""}`;
  });
  return { ...made("shop", `${type.name} - ${tier.name}`, lines), rows, desc: type.desc };
}

/** The magic items that a settlement's dealer has. */
function wonders(shops: ShopTables, tier: SettlementTier, swing: number, pools: MagicPools): StockRow[] {
  const offers = Object.entries(tier.magic ?? {});
  if (!offers.length) return [{ name: "No magic for sale in a settlement this size.", ask: null, qty: null }];
  const next = magicDraw(pools);
  return offers.flatMap(([rarity, count]): StockRow[] => {
    if (count === "special-order") {
      const name = `${capital(rarity)} items by special order (a deposit, 1d4 weeks)`;
      return [{ name, ask: null, qty: null }];
    }
    const [lowest, highest] = shops.magicPrices?.[rarity] ?? [50, 100];
    return Array.from({ length: rolled(count) }, () => {
      const item = next(rarity);
      const drawn = lowest + die(highest - lowest + 1) - 1;
      return {
        name: item?.name ?? anyMagic(rarity),
        ask: vary(item?.value_gp && item.value_gp > 0 ? item.value_gp : drawn, swing),
        qty: 1,
        magic: rarity,
      };
    });
  });
}

/** A price in its own coin: "1,000 gp", "5 sp"; "-" for none. */
export function price(gp: number | null): string {
  if (gp === null) return "-";
  if (gp >= 1) return `${grouped(gp)} gp`;
  const cp = Math.round(gp * 100);
  return cp >= 10 ? `${Math.round(cp / 10)} sp` : `${Math.max(1, cp)} cp`;
}

// ---------------------------------------------------------------- treasure

/** The band of a challenge rating; the lowest for none. */
export function tierForCr(cr: number | null): TreasureBand {
  if (!isNumber(cr) || cr < 5) return "t1";
  return cr < 11 ? "t2" : cr < 17 ? "t3" : "t4";
}

/** The row of a d100 table that the dice give. */
function rowOf<Row extends { max: number }>(rows: readonly Row[] | undefined): Row | undefined {
  const fallen = die(100);
  return rows?.find(({ max }) => max >= fallen) ?? rows?.at(-1);
}

/** One creature's pockets, or a hoard. */
export function loot(
  data: LootTables,
  mode: "individual" | "hoard",
  tierId: TreasureBand,
  pools: MagicPools,
): GeneratorResult {
  const lines: string[] = [];
  let worth = 0; // in copper
  const addCoins = (coins: CoinDice = {}) => {
    for (const kind of COIN_KINDS) {
      const dice = coins[kind];
      if (!dice) continue;
      const n = rolled(dice);
      worth += n * CP_VALUE[kind];
      lines.push(`${grouped(n)} ${kind}`);
    }
  };
  const addGoods = (goods: HoardRow["gems"], what: string, list: (n: number, value: number) => string) => {
    if (!goods) return;
    const n = rolled(goods.count);
    worth += n * goods.value * CP_VALUE.gp;
    lines.push(`${n} ${what} worth ${goods.value} gp each: ${list(n, goods.value)}`);
  };

  if (mode === "individual") addCoins(rowOf(data.individual?.[tierId])?.coins);
  else {
    const hoard = data.hoard?.[tierId];
    addCoins(hoard?.coins);
    const found = rowOf(hoard?.rows);
    addGoods(found?.gems, "gems", (n, value) => tallied(drawn(n, data.gems?.[value], "gemstone")));
    addGoods(found?.art, "art objects", (n, value) => drawn(n, data.art?.[value], "art object").join("; "));
    const next = magicDraw(pools);
    for (const { count, rarity } of found?.magic ?? []) {
      for (let i = rolled(count); i > 0; i--) lines.push(`${next(rarity)?.name ?? anyMagic(rarity)} (${rarity})`);
    }
  }

  if (!lines.length) lines.push("Nothing of value.");
  lines.push(`Worth about ${grouped(Math.round(worth / CP_VALUE.gp))} gp in all.`);
  const band = data.tiers?.find(({ id }) => id === tierId)?.name ?? tierId;
  return made("loot", `${mode === "individual" ? "Pocket treasure" : "Treasure hoard"}, ${band}`, lines);
}

const drawn = (n: number, list: readonly string[] | undefined, otherwise: string) =>
  Array.from({ length: n }, () => pick(list) ?? otherwise);

/** Names in the order of their first coming, with their number when they came again: "2 jet, garnet". */
function tallied(list: readonly string[]): string {
  const counts = new Map<string, number>();
  for (const one of list) counts.set(one, (counts.get(one) ?? 0) + 1);
  return [...counts].map(([one, n]) => (n > 1 ? `${n} ${one}` : one)).join(", ");
}

// ---------------------------------------------------------------- answers

/** How likely a yes is; `yes` in percent. */
export const LIKELY: readonly { id: string; label: string; yes: number }[] = [
  { id: "sure", label: "Almost certain", yes: 90 },
  { id: "likely", label: "Likely", yes: 70 },
  { id: "even", label: "Even odds", yes: 50 },
  { id: "unlikely", label: "Unlikely", yes: 30 },
  { id: "remote", label: "Hardly possible", yes: 10 },
];

const TWISTS: readonly string[] = [
  "and the cost is higher than it looks",
  "but someone else wanted it first",
  "and it draws attention",
  "but only for now",
  "and it reveals something unexpected",
  "but it changes a relationship",
  "and a clock starts ticking",
  "but the wrong person hears of it",
];

/** Answers a yes-or-no question; even odds for an unknown id. */
export function oracle(likelyId: string, question: string): GeneratorResult {
  const { label, yes } = LIKELY.find(({ id }) => id === likelyId) ?? LIKELY[2]!;
  const fallen = die(100);
  // The outer fifth of either answer goes further.
  const isStrong = fallen <= yes ? fallen <= yes / 5 : fallen > 100 - (100 - yes) / 5;
  const word = `${fallen <= yes ? "Yes" : "No"}${isStrong ? ", and" : ""}`;
  const lines = [`${word} (d100 ${fallen} against ${yes}, ${label.toLowerCase()})`];
  if (fallen % 11 === 0) lines.push(`Twist: ${pick(TWISTS)}.`);
  return made("oracle", question || "The oracle", lines);
}
