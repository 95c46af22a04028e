import { expect, test } from "vitest";
import type { CharacterRecord, InventoryEntry } from "../character/types";
import { carriedWeightOf, containerOf, encumbranceOf, speedNote } from "./load";

const entry = (name: string, weight: number, more: Partial<InventoryEntry> = {}): InventoryEntry => ({
  name,
  qty: 1,
  equipped: false,
  attuned: false,
  note: "",
  item: { weight },
  ...more,
});
const carrying = (...inventory: InventoryEntry[]) => ({ inventory, coins: {} }) as unknown as CharacterRecord;

test("what an extradimensional bag holds weighs nothing, at any depth", () => {
  const inventory = [
    entry("Bag of Holding", 15),
    entry("Sack", 1, { inside: "bag of holding" }),
    entry("Anvil", 100, { inside: " Sack " }),
    entry("Backpack", 5),
    entry("Rope", 10, { inside: "backpack", qty: 2 }),
    entry("Lost Coin", 1, { inside: "chest that is gone" }),
  ];
  expect(carriedWeightOf(carrying(...inventory))).toBe(15 + 5 + 20 + 1);
  expect(containerOf(inventory, inventory[5]!)).toBeNull();
  const twins = [entry("Sack", 1, { inside: "pouch" }), entry("Pouch", 1, { inside: "sack" })];
  expect(carriedWeightOf(carrying(...twins))).toBe(2);
  const coins = { pp: 0, gp: 50, ep: 0, sp: 0, cp: 50 };
  expect(carriedWeightOf({ ...carrying(), coins })).toBe(2);
});

test.each([
  [75, "ok", 0],
  [76, "encumbered", 10],
  [151, "heavy", 20],
  [226, "over", 0],
])("Strength 15 under %i pounds is %s", (weight, state, penalty) => {
  const ch = { ...carrying(entry("Stone", weight)), edition: "classic" as const, variantEncumbrance: true };
  const sheet = { scores: { str: 15 }, size: "Medium", features: [] } as unknown as Parameters<typeof encumbranceOf>[1];
  expect(encumbranceOf(ch, sheet)).toMatchObject({ state, penalty, cap: 225 });
  // The variant is a 2014 rule, and only when ticked.
  for (const plain of [
    { ...ch, edition: "one" as const },
    { ...ch, variantEncumbrance: false },
  ])
    expect(encumbranceOf(plain, sheet).state).toBe(state === "over" ? "over" : "ok");
});

test("the speed tells why it dropped", () => {
  const load = {
    carried: 47.25,
    cap: 45,
    enc: 15,
    heavy: 30,
    variant: true,
    state: "over" as const,
    penalty: 0 as const,
  };
  expect(speedNote({ load })).toBe("over carrying capacity (47.3 / 45 lb)");
  expect(speedNote({ load: { ...load, state: "heavy" } })).toBe(
    "heavily encumbered - variant rule (47.3 lb, over 30 lb)",
  );
  expect(speedNote({ load: { ...load, state: "ok" } })).toBe("");
});
