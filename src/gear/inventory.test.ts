import { expect, test } from "vitest";
import type { ItemRow } from "../catalogue/rows";
import { blankCharacter } from "../character/record";
import type { CharacterRecord, InventoryEntry } from "../character/types";
import { snapshot } from "../rules/tables/items";
import { piecesOf } from "./bundle";
import {
  addEntry,
  addStartingEntry,
  chargesMax,
  contentsDeep,
  dropStartingEntries,
  groupOf,
  hasRoom,
  liveEntry,
  PACK_MAX,
  removeEntry,
} from "./inventory";

const carrying = (...things: (string | Partial<InventoryEntry>)[]): CharacterRecord => {
  const c = blankCharacter("Ana");
  for (const thing of things) {
    const fields = typeof thing === "string" ? { name: thing } : thing;
    c.inventory.push({ name: "", qty: 1, equipped: false, attuned: false, note: "", item: {}, ...fields });
  }
  return c;
};
const words = (c: CharacterRecord) =>
  c.inventory.map(({ name, qty, note }) => `${name} ×${qty}${note && ` (${note})`}`);

test("things of one name are one entry, but for those typed by hand", () => {
  const c = carrying({ name: "Torch", qty: 9998, note: "wet", item: { text: "Burns.", value_gp: 1 } });
  addEntry(c, { name: "Rope", item: {} }, 1);
  addEntry(c, { name: "Rope", item: {}, custom: true }, 1, "mine");
  addEntry(c, { name: " rope ", item: {} }, 2, "bought");
  addEntry(c, { name: "torch", item: { value_gp: 2 } }, 5, "wet");
  expect(words(c)).toEqual(["Torch ×9999 (wet)", "Rope ×3 (bought)", "Rope ×1 (mine)"]);
  expect(c.inventory[0]?.item).toEqual({ text: "Burns.", value_gp: 2 });
});

test("a full Pack takes more of what it has, and of anything else all or nothing", () => {
  const c = carrying(...Array.from({ length: PACK_MAX - 1 }, (_, i) => `thing ${i}`));
  const [box, rope, known] = [{ name: "Box" }, { name: "Rope" }, { name: "thing 7" }];
  expect([hasRoom(c, [box, known, box]), hasRoom(c, [box, rope]), hasRoom(c, [{ ...box, custom: true }, box])]).toEqual(
    [true, false, false],
  );
  expect(addEntry(c, { ...box, item: {} }, 1)).not.toBeNull();
  expect(addEntry(c, { ...rope, item: {} }, 1)).toBeNull();
  expect(addEntry(c, { ...known, item: {} }, 1)?.qty).toBe(2);
  expect(c.inventory.length).toBe(PACK_MAX);
});

test("what leaves the Pack comes off the body, and what was in it falls out unless a twin holds it", () => {
  const c = carrying(
    "Backpack",
    { name: "backpack", custom: true },
    { name: "Rope", inside: "backpack" },
    { name: "Shield", equipped: true, item: { type: "Shield" } },
  );
  c.shield = true;
  const [first, second, rope, shield] = c.inventory as [InventoryEntry, InventoryEntry, InventoryEntry, InventoryEntry];
  expect(removeEntry(c, first)).toBe(true);
  expect(rope.inside).toBe("backpack");
  removeEntry(c, second);
  expect(rope).not.toHaveProperty("inside");
  removeEntry(c, shield);
  expect([c.shield, removeEntry(c, shield), words(c)]).toEqual([false, false, ["Rope ×1"]]);
  expect([liveEntry(c, { ...rope }), liveEntry(c, shield)]).toEqual([rope, null]);
});

test("a container's contents come level by level, also where containers hold each other", () => {
  const c = carrying("Bag", { name: "Gem", inside: "pouch" }, { name: "Pouch", inside: "bag" }, "Rope");
  const [bag, , pouch] = c.inventory;
  expect(contentsDeep(c.inventory, bag!).map(({ name }) => name)).toEqual(["Pouch", "Gem"]);
  bag!.inside = "pouch";
  expect(contentsDeep(c.inventory, pouch!).map(({ name }) => name)).toEqual(["Bag", "Gem"]);
});

test("an entry keeps what a row tells, and where it came from", () => {
  const row = { name: "Orb", attunement: "by a cleric", magic: false, properties: [], text: "", ua: true, value_gp: 0 };
  Object.defineProperty(row, "__pack", { value: { id: "p", name: "Mine" } });
  const kept = { name: "Orb", magic: false, attunement: true, value_gp: 0, __pack: { id: "p", name: "Mine" } };
  expect(snapshot(row as ItemRow)).toEqual(kept);
});

test.each([
  ["A tin whistle carved with runes that glow at dusk", "A tin whistle carved"],
  ["An old brass key on a chain of braided hair and twine", "An old brass key on a chain of braided hair and"],
  ["A worn letter, which nobody has opened in years", "A worn letter"],
])("the line %j of a package becomes %j", (line, name) => {
  const c = carrying();
  expect(addStartingEntry(c, { name: line, custom: true }, 1)).toMatchObject({
    name,
    custom: true,
    note: `starting equipment: ${line}`,
  });
});

test("a package goes back out and takes nothing of the player's own along", () => {
  const dagger = { name: "Dagger", value_gp: 2 } as ItemRow;
  const c = carrying("Dagger");
  addStartingEntry(c, dagger, 2);
  addStartingEntry(c, { name: "Dagger", custom: true }, 1);
  const given = [
    { name: "dagger ", qty: 2, custom: false },
    { name: "Dagger", qty: 1, custom: true },
    { name: "Lute", qty: 1, custom: false },
  ];
  expect(dropStartingEntries(c, given)).toBe(2);
  expect(words(c)).toEqual(["Dagger ×1 (starting equipment)"]);
});

test.each([
  ["Oil of Slipperiness", {}, "consumable"],
  ["Potions mixed", {}, "consumable"],
  ["Dust off cloth", {}, "gear"],
  ["Arrow", { type: "Ammunition" }, "consumable"],
  ["Ring", { rarity: "Rare" }, "magic"],
  ["Ring", { rarity: "rare", magic: false }, "gear"],
  ["Ring", { rarity: "—" }, "gear"],
])("%s %j is listed under %s", (name, item, group) => {
  expect(groupOf({ name, item })).toBe(group);
});

test("charges are a number from 1 to 99", () => {
  expect([7.5, 0, 100, "7", undefined].map((charges) => chargesMax({ item: { charges } }))).toEqual([7, 0, 0, 0, 0]);
});

test.each([
  ["Arrows (20)", 1, 1, "Arrow", 0.05, 0.05],
  ["Blowgun Needles (50)", 1, 1, "Blowgun Needle", 0.02, 0.02],
  ["Sling Bullets (20)", 1.5, 0.04, "Sling Bullet", 0.075, 0.002],
])("%s hold pieces with their share of weight and price", (name, weight, value_gp, piece, lb, gp) => {
  const pieces = piecesOf({ name, item: { weight, value_gp, type: "Ammunition" } });
  expect(pieces).toMatchObject({ name: piece, item: { weight: lb, value_gp: gp, type: "Ammunition" } });
  expect(piecesOf({ name: piece, item: {} })).toBeNull();
});
