import { expect, test } from "vitest";
import { blankCharacter } from "../character/record";
import type { CharacterRecord } from "../character/types";
import type { CoinTransfer, ItemTransfer } from "../core/bus/answers";
import { type CoinMap, CP_VALUE, toCp } from "../core/coins";
import { applyGift, barrier } from "./gift";
import { addEntry, PACK_MAX } from "./inventory";
import { planTransfer } from "./transfer";

const both = () => [blankCharacter("Ana"), blankCharacter("Bo")] as const;
const has = (c: CharacterRecord) =>
  c.inventory.map(({ name, qty, inside, chargesUsed }) => [name, qty, inside, chargesUsed].filter(Boolean).join(" "));

function move(from: CharacterRecord, to: CharacterRecord, body: Partial<ItemTransfer> | Partial<CoinTransfer>): string {
  const before = JSON.stringify([from, to]);
  const plan = planTransfer(from, to, { id: "1", from: from.id, to: to.id, ...body } as ItemTransfer);
  expect(JSON.stringify([from, to])).toBe(before);
  if (!plan.ok) return plan.error;
  expect([barrier(from, plan.given), barrier(to, plan.taken)]).toEqual([null, null]);
  applyGift(from, plan.given);
  applyGift(to, plan.taken);
  return `${plan.taken.by} to ${plan.given.by}`;
}

test("a packed container moves with all that is in it, charges and places too", () => {
  const [ana, bo] = both();
  for (const name of ["Backpack", "Pouch", "Wand", "Rope", "Gem"]) addEntry(ana, { name, item: { name } }, 2);
  const [backpack, pouch, wand, rope, gem] = ana.inventory;
  Object.assign(backpack!, { equipped: true, note: "torn" });
  Object.assign(pouch!, { inside: "backpack" });
  Object.assign(wand!, { inside: "pouch", chargesUsed: 3 });
  Object.assign(gem!, { inside: "backpack" });
  addEntry(bo, { name: "Gem", item: {} }, 1);

  const contents = [{ name: "Pouch" }, { name: "Wand" }, { name: "Gem" }, { name: "Rope" }];
  expect(move(ana, bo, { item: { name: "Backpack", custom: false }, qty: 2, contents })).toBe("Ana to Bo");
  expect(has(ana)).toEqual(["Rope 2"]);
  expect(has(bo)).toEqual(["Gem 3", "Backpack 2", "Pouch 2 backpack", "Wand 2 pouch 3"]);
  expect(bo.inventory[1]).toMatchObject({ equipped: false, note: "torn", item: { name: "Backpack" } });

  expect(move(ana, bo, { item: { name: "Rope", custom: false }, qty: 1 })).toBe("Ana to Bo");
  expect(rope?.qty).toBe(1);
  expect(move(ana, bo, { item: { name: "Rope", custom: false }, qty: 2 })).toBe("you have 1 of it");
  expect(move(ana, bo, { item: { name: "Rope", custom: true }, qty: 1 })).toBe("it is no longer in your pack");
});

test("without room for all of it nothing moves", () => {
  const [ana, bo] = both();
  for (const name of ["Backpack", "Lamp", "Oil"]) addEntry(ana, { name, item: {} }, 1);
  for (const e of ana.inventory.slice(1)) e.inside = "backpack";
  for (let i = 1; i < PACK_MAX; i++) addEntry(bo, { name: `thing ${i}`, item: {} }, 1);
  const contents = [{ name: "Lamp" }, { name: "Oil" }];
  const item = { name: "Backpack", custom: false };
  expect(move(ana, bo, { item, qty: 1, contents })).toBe("there is no room in the pack of Bo");
  expect(move(ana, bo, { item, qty: 1 })).toBe("Ana to Bo");
  expect(has(ana)).toEqual(["Lamp 1", "Oil 1"]);
});

test("of several things typed by hand under one name, as many leave as arrive", () => {
  const [ana, bo] = both();
  for (const qty of [1, 3]) addEntry(ana, { name: "Rune", item: {}, custom: true }, qty);
  move(ana, bo, { item: { name: "Rune", custom: true }, qty: 3 });
  expect([has(ana), has(bo)]).toEqual([["Rune 1"], ["Rune 3"]]);
});

test.each<[CoinMap, CoinMap, boolean, string, CoinMap]>([
  [{ gp: 7 }, { gp: 5 }, false, "Ana to Bo", { gp: 2 }],
  [{ gp: 1, sp: 167 }, { gp: 5 }, true, "Ana to Bo", { sp: 127 }],
  [{ pp: 1 }, { gp: 5 }, true, "Ana to Bo", { gp: 5 }],
  [{ pp: 1 }, { gp: 5 }, false, "your purse cannot give 5 gp", { pp: 1 }],
  [{ gp: 4 }, { gp: 5 }, true, "your purse cannot give 5 gp", { gp: 4 }],
  [{ gp: 4 }, { gp: -5 }, true, "no coins were named", { gp: 4 }],
])("of %j, %j is given, with change %j: %s", (held, coins, change, said, left) => {
  const [ana, bo] = both();
  Object.assign(ana.coins, held);
  const worth = toCp(held);
  expect(move(ana, bo, { coins, change })).toBe(said);
  expect(ana.coins).toMatchObject(left);
  expect(toCp(ana.coins) + toCp(bo.coins)).toBe(worth);
  if (said === "Ana to Bo") expect(toCp(bo.coins)).toBe((coins.gp ?? 0) * CP_VALUE.gp);
});
