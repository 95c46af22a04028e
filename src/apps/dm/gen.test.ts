import { readFileSync } from "node:fs";
import { afterEach, expect, it, vi } from "vitest";
import type { ItemRow } from "../../catalogue/rows";
import { parseDiceExpr } from "../../core/dice";
import {
  type ImprovTables,
  type LootTables,
  loot,
  type MagicPools,
  magicPools,
  names,
  npc,
  oracle,
  price,
  type ShopTables,
  shop,
  tavern,
  tierForCr,
  weather,
} from "./gen";

const table = (name: string) => JSON.parse(readFileSync(`content/dmtools/${name}.json`, "utf8"));
const improv: ImprovTables = table("improv");
const shops: ShopTables = table("shops");
const treasure: LootTables = table("loot");

/** The next dice show these faces, and then ones. */
function falling(...faces: number[]): void {
  vi.spyOn(crypto, "getRandomValues").mockImplementation((drawn) => {
    (drawn as Uint32Array)[0] = (faces.shift() ?? 1) - 1;
    return drawn;
  });
}

afterEach(() => {
  vi.restoreAllMocks();
});

it("has tables without gaps, repetitions or dice that do not read", () => {
  const isDice = (text: string) => /^\d+$/.test(text) || parseDiceExpr(text, { allowMult: true }) !== null;
  const dice: string[] = [];
  const d100s = [
    ...Object.values(treasure.individual ?? {}),
    ...Object.values(treasure.hoard ?? {}).map((h) => h.rows),
  ];
  for (const rows of d100s) {
    const ends = rows.map(({ max }) => max);
    expect(ends.at(-1)).toBe(100);
    expect(ends).toEqual([...new Set(ends)].sort((a, b) => a - b));
  }
  for (const { coins } of Object.values(treasure.individual ?? {}).flat()) dice.push(...Object.values(coins));
  for (const { coins, rows } of Object.values(treasure.hoard ?? {})) {
    dice.push(...Object.values(coins));
    for (const { gems, art, magic } of rows) {
      if (gems) expect(treasure.gems?.[gems.value]).toBeTruthy();
      if (art) expect(treasure.art?.[art.value]).toBeTruthy();
      dice.push(...[gems, art, ...(magic ?? [])].flatMap((found) => found?.count ?? []));
    }
  }
  for (const { qty, minTier } of shops.shopTypes.flatMap(({ stock }) => stock)) {
    if (qty) dice.push(qty);
    if (minTier) expect(shops.tierOrder).toContain(minTier);
  }
  expect(dice.filter((text) => !isDice(text))).toEqual([]);

  const { appearances = [], quirks = [], voices = [], motivations = [] } = improv;
  const flavors = improv.names?.flavors ?? [];
  const said = [appearances, quirks, voices, motivations, flavors.flatMap((f) => [...f.first, ...(f.surnames ?? [])])];
  said.push(Object.values(treasure.gems ?? {}).flat(), Object.values(treasure.art ?? {}).flat());
  for (const list of said) expect(new Set(list).size).toBe(list.length);
});

it("names people and taverns", () => {
  falling(2, 3);
  expect(names(improv, "norse", 8)).toMatchObject({ title: "Names - Norse-ish", lines: { length: 8 } });
  falling(2, 3);
  const { title, lines, text } = npc(improv, "norse");
  expect([title, ...lines]).toEqual([
    "Bryndla Never-Drowned",
    "Look: ink stains up to both elbows",
    "Manner: Counts the exits before sitting down.",
    "Voice: a whisper that carries",
    "Wants: To buy back the family mill before the harvest.",
  ]);
  expect(text).toBe([title, ...lines].join("\n"));
  expect(names({}, "", 1)).toMatchObject({ title: "Names", lines: ["Nameless"] });
  falling(5, 4, 2); // two nouns, then the pattern
  expect(tavern(improv)).toBe("The Stag & Ploughman");
});

it.each([
  [1000, "1,000 gp"],
  [2.5, "2.5 gp"],
  [0.5, "5 sp"],
  [0.14, "1 sp"],
  [0.02, "2 cp"],
  [0.004, "1 cp"],
  [null, "-"],
])("writes the price %j as %s", (gp, words) => {
  expect(price(gp)).toBe(words);
});

it("varies prices in the coin that suits them, exactly", () => {
  const asks = (swing: number) => {
    const stock = [50, 2, 0.5, 0.01].map((gp) => ({ name: "Thing", gp, service: true as const }));
    falling(swing, swing, swing, swing);
    return shop(
      { tiers: [{ id: "town", name: "Town" }], shopTypes: [{ id: "a", name: "A", desc: "", stock }] },
      "",
      "",
      {},
    ).rows;
  };
  expect(asks(2001).map(({ ask }) => ask)).toEqual([58, 2.3, 0.58, 0.01]);
  expect(asks(1).map(({ ask }) => ask)).toEqual([43, 1.7, 0.43, 0.01]);
});

const item = (name: string, rarity: string, more: Partial<ItemRow> = {}) =>
  ({ name, rarity, magic: true, edition: "one", ...more }) as ItemRow;

const pools: MagicPools = magicPools({
  items: [
    item("Potion of Healing", "common", { value_gp: 50 }),
    item("Potion of Healing", "uncommon"),
    item("Rope", "common", { magic: false }),
    item("Scroll", "common"),
  ],
} as never);

it("stocks a shop by the size of the settlement", () => {
  const named = (tier: string, type: string) => shop(shops, tier, type, pools).rows.map(({ name }) => name);
  for (let day = 0; day < 40; day++) {
    expect(named("thorp", "general")).not.toContain("Grappling hook");
    expect(named("largecity", "general")).toHaveLength(40);
    const rites = shop(shops, "thorp", "temple", pools).rows;
    expect(rites.filter(({ qty }) => qty === null)).toHaveLength(4);
    expect(named("village", "magic").at(-1)).toBe("No magic for sale in a settlement this size.");
    const wonders = shop(shops, "smallcity", "magic", pools);
    const common = wonders.rows.filter(({ magic }) => magic === "common");
    expect(common.length).toBeGreaterThanOrEqual(2);
    expect(new Set(common.map(({ name }) => name)).size).toBe(2); // the other one comes before any comes twice
    expect(wonders.lines.at(-1)).toBe("Rare items by special order (a deposit, 1d4 weeks)");
    expect(wonders.lines.at(-2)).toMatch(/^Uncommon magic item \(your choice\) x1 - \d+ gp \(uncommon\)$/);
  }
});

it("fills pockets and hoards", () => {
  falling(80, 4, 5, 6); // the row, then its dice
  expect(loot(treasure, "individual", "t1", pools)).toMatchObject({
    title: "Pocket treasure, CR 0–4",
    lines: ["15 gp", "Worth about 15 gp in all."],
  });

  const hoard = { t1: { coins: {}, rows: [{ max: 100, gems: { value: 10, count: "1d4" }, magic: [] }] } };
  falling(50, 3, 2, 1, 2);
  const { lines } = loot({ hoard, gems: { 10: ["jet", "opal"] } }, "hoard", "t1", pools);
  expect(lines).toEqual(["3 gems worth 10 gp each: 2 opal, jet", "Worth about 30 gp in all."]);
  expect(loot({}, "hoard", "t4", pools).lines[0]).toBe("Nothing of value.");
  for (let i = 0; i < 40; i++) {
    const worth = loot(treasure, "hoard", "t4", pools).lines.at(-1) ?? "";
    expect(Number(worth.replace(/\D/g, ""))).toBeGreaterThanOrEqual(92000);
  }
  expect([4.9, 5, 16.5, 17, null].map(tierForCr)).toEqual(["t1", "t2", "t3", "t4", "t1"]);
});

it.each([
  ["even", 10, "Yes, and"],
  ["even", 50, "Yes"],
  ["even", 51, "No"],
  ["nonsense", 91, "No, and"],
  ["sure", 18, "Yes, and"],
  ["remote", 82, "No"],
])("answers %s odds on a %d with %s", (likely, fallen, word) => {
  falling(fallen);
  expect(oracle(likely, "").lines[0]).toMatch(new RegExp(`^${word} \\(d100 ${fallen} against`));
});

it("adds a twist to doubles, and what the weather means", () => {
  falling(33, 4);
  expect(oracle("even", "Is the bridge guarded?")).toMatchObject({
    title: "Is the bridge guarded?",
    lines: ["Yes (d100 33 against 50, even odds)", "Twist: but only for now."],
  });
  falling(1, 6, 5);
  expect(weather("cold", "Winter")).toMatchObject({
    title: "Weather - Cold winter",
    lines: [
      "Bitter, a blizzard rolling in, gusts.",
      expect.stringMatching(/^A blizzard: /),
      expect.stringMatching(/^Extreme cold: /),
    ],
  });
  falling(1, 6, 1); // it freezes: rain falls as snow
  expect(weather("temperate", "Winter").lines).toEqual(["Freezing, light snow, still air."]);
  expect(weather("", "").title).toBe("Weather - Temperate spring");
});
