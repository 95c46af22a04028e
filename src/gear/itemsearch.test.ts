import { expect, test } from "vitest";
import type { ItemRow } from "../catalogue/rows";
import { FOUND_MAX, findItems } from "./itemsearch";

const shop = (...names: string[]) =>
  names.map((name): ItemRow => ({ name: name.replace("*", ""), rarity: name.endsWith("*") ? "rare" : "none" }));

test.each([
  ["shield", ["Shield", "Shield Oil", "Shield Ring", "Tower Shield", "Arrow-Shield", "Windshield"]],
  ["SHIELD O", ["Shield Oil"]],
  ["thieves' to", ["Thieves’ Tools"]],
  ["tools thieves'", ["Thieves’ Tools"]],
  ["s", []],
])("%j finds the nearest first, and of those the plain", (typed, names) => {
  const items = shop(
    "Windshield",
    "Arrow-Shield*",
    "Shield Ring*",
    "Shield Oil",
    "Tower Shield",
    "Shield",
    "Thieves’ Tools",
  );
  expect(findItems(items, typed).found.map(({ name }) => name)).toEqual(names);
});

test("more than can be shown are counted", () => {
  const { found, total } = findItems(shop(...Array.from({ length: 75 }, (_, i) => `Rope ${i}`)), "rope");
  expect([found.length, total]).toEqual([FOUND_MAX, 75]);
});
