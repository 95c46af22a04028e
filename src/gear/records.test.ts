import { expect, test } from "vitest";
import type { CharacterRecord } from "../character/types";
import { addRecords } from "./records";

test("what another app put into a Pack by name gets its record, what a player typed does not", () => {
  const entry = (name: string, more = {}) => ({
    name,
    qty: 1,
    equipped: false,
    attuned: false,
    note: "",
    item: {},
    ...more,
  });
  const c = {
    edition: "classic",
    inventory: [
      entry("Longsword", { equipped: true, note: "quick hero" }),
      entry("Rope", { custom: true }),
      entry("Rope", { custom: true, note: "From Nine Lamps: wet" }),
      entry("Moor pony", { custom: true, note: "From Nine Lamps" }),
    ],
    weapons: [{ name: "Longsword" }],
  } as unknown as CharacterRecord;
  addRecords(c, [
    { name: "Longsword", type: "Melee Weapon", weapon_category: "martial", dmg1: "1d8", weight: 3 },
    { name: "Rope", weight: 10 },
  ]);
  expect(c.inventory.map(({ item }) => item.weight)).toEqual([3, undefined, 10, undefined]);
  expect(c.weapons[0]?.fromPack).toBe(true);
});
