import { describe, expect, test } from "vitest";
import { blankCharacter } from "../../../character/record";
import type { CharacterRecord, InventoryEntry } from "../../../character/types";
import { applyArmorEquip, applyWeaponEquip } from "../../../gear/equip";
import { copyOf, mergeEdits } from "./merge";

const entry = (name: string, qty: number, more: Partial<InventoryEntry> = {}): InventoryEntry => ({
  name,
  qty,
  equipped: false,
  attuned: false,
  note: "",
  item: {},
  ...more,
});

const character = (fields: Partial<CharacterRecord>): CharacterRecord =>
  copyOf({ ...blankCharacter("Ana"), ...fields });

/** What becomes of one member when this screen made `mine` of `base`, and another made `fresh` of it. */
function merged<Key extends keyof CharacterRecord>(
  key: Key,
  base: CharacterRecord[Key] | undefined,
  mine: CharacterRecord[Key] | undefined,
  fresh: CharacterRecord[Key] | undefined,
): CharacterRecord[Key] {
  const onto = character({ [key]: fresh });
  mergeEdits(character({ [key]: base }), character({ [key]: mine }), onto);
  return onto[key];
}

const coins = (gp: number) => ({ pp: 0, gp, ep: 0, sp: 0, cp: 0 });
const hp = (fields: object) => ({ cur: 10, temp: 0, rolls: [], bonusPerLevel: 0, ...fields });
const spells = (fields: object) => ({ cantrips: [], known: [], prepared: [], book: [], swaps: 0, ...fields });

test("what both screens spent and got is counted once each", () => {
  expect(merged("coins", coins(10), coins(5), coins(30)).gp).toBe(25);
  expect(merged("coins", coins(10), coins(0), coins(5)).gp).toBe(0);
  const mixed = (sp: number) => ({ ...coins(3), sp });
  expect(merged("coins", mixed(5), mixed(0), mixed(2))).toMatchObject({ gp: 2, sp: 7 });
  expect(merged("slots", [1, 0], [2, 0], [0, 1])).toEqual([1, 1]);
  expect(merged("pactSlots", undefined, [1], undefined)).toEqual([1]);
});

test("fields of hit points and resources follow the screen that changed them", () => {
  expect(merged("hp", hp({}), hp({ cur: 7 }), hp({ hdSpent: 1 }))).toEqual(hp({ cur: 7, hdSpent: 1 }));
  expect(merged("res", { rage: 1, ki: 2 }, { rage: 2 }, { rage: 1, ki: 2, luck: 1 })).toEqual({ rage: 2, luck: 1 });
});

test("spells learned and forgotten on both screens stay so, and keep their owner", () => {
  const all = merged(
    "spells",
    spells({ known: ["Sleep", "Light"] }),
    spells({ known: ["Light", "Shield"], swaps: 1, byClass: { wizard: { known: ["Shield"] } } }),
    spells({ known: ["Sleep", "Light"], prepared: ["Bless"], swaps: 2 }),
  );
  expect(all).toEqual(
    spells({ known: ["Light", "Shield"], prepared: ["Bless"], swaps: 3, byClass: { wizard: { known: ["Shield"] } } }),
  );
});

test("anything else is as this screen has it, and where it stands at the table is the table's", () => {
  const onto = character({ name: "Anna", xp: 300, _rev: 9, _writes: ["b.1"], _grants: ["g2"] });
  const base = character({ size: "Small", _rev: 7 });
  const mine = character({ name: "Ana the Red", _rev: 8, _writes: ["a.1"], _grants: ["g1"] });
  expect(mergeEdits(base, mine, onto)).toEqual(["name", "size"]);
  expect(onto).toMatchObject({ name: "Ana the Red", xp: 300, _rev: 9, _writes: ["b.1"], _grants: ["g2"] });
  expect(onto).not.toHaveProperty("size");
});

describe("the Pack", () => {
  const pack = (base: InventoryEntry[], mine: InventoryEntry[], fresh: InventoryEntry[]) =>
    merged("inventory", base, mine, fresh).map(
      ({ name, qty, note, chargesUsed }) =>
        `${name} ${qty}${note && ` (${note})`}${chargesUsed ? `, ${chargesUsed} spent` : ""}`,
    );
  const byHand = (note: string) => entry("Rope", 1, { custom: true, note });

  test.each<[string, InventoryEntry[], InventoryEntry[], InventoryEntry[], string[]]>([
    ["one drunk here, two given there", [entry("Potion", 2)], [entry("Potion", 1)], [entry("Potion", 4)], ["Potion 3"]],
    ["used up here, two given there", [entry("Potion", 1)], [], [entry("Potion", 3)], ["Potion 2"]],
    ["used up here, two drunk there", [entry("Potion", 3)], [], [entry("Potion", 1)], []],
    ["used up there, two bought here", [entry("Potion", 1)], [entry("Potion", 3)], [], ["Potion 2"]],
    ["thrown away there, a note here", [entry("Rope", 1)], [entry("Rope", 1, { note: "wet" })], [], []],
    [
      "one drunk here, a note there",
      [entry("Potion", 2)],
      [entry("Potion", 1)],
      [entry("Potion", 2, { note: "red" })],
      ["Potion 1 (red)"],
    ],
    [
      "charges spent on both",
      [entry("Wand", 1, { chargesUsed: 2 })],
      [entry("Wand", 1, { chargesUsed: 3 })],
      [entry("Wand", 1, { chargesUsed: 4 })],
      ["Wand 1, 5 spent"],
    ],
    [
      "bought on both screens",
      [],
      [entry("Torch", 1, { note: "bought" })],
      [entry("torch", 2, { note: "found" })],
      ["torch 3 (found · bought)"],
    ],
    [
      "typed by hand on both screens",
      [byHand("a")],
      [byHand("a"), byHand("b")],
      [byHand("a"), byHand("c")],
      ["Rope 1 (a)", "Rope 1 (c)", "Rope 1 (b)"],
    ],
    [
      "one of several of one name goes on each screen",
      [byHand("a"), byHand("b"), byHand("c")],
      [byHand("b"), byHand("c")],
      [byHand("a"), byHand("c")],
      ["Rope 1 (c)"],
    ],
    [
      "the second of one name is edited",
      [byHand("a"), byHand("b")],
      [byHand("a"), byHand("b, wet")],
      [byHand("a"), byHand("b"), entry("Lamp", 1)],
      ["Rope 1 (a)", "Rope 1 (b, wet)", "Lamp 1"],
    ],
  ])("%s", (_, base, mine, fresh, expected) => {
    expect(pack(base, mine, fresh)).toEqual(expected);
  });

  test("an item attuned here gives way when the other screen filled the last place", () => {
    const [ring, wand, orb, rod] = ["Ring", "Wand", "Orb", "Rod"].map((name) => entry(name, 1)) as [
      InventoryEntry,
      InventoryEntry,
      InventoryEntry,
      InventoryEntry,
    ];
    const on = (one: InventoryEntry) => ({ ...one, attuned: true });
    const base = character({ inventory: [on(ring), on(wand), orb, rod] });
    const mine = character({ inventory: [on(ring), on(wand), on(orb), rod] });
    const onto = character({ inventory: [on(ring), on(wand), orb, on(rod)] });
    const notes: string[] = [];
    mergeEdits(base, mine, onto, (text) => notes.push(text));
    expect(onto.inventory.map(({ attuned }) => attuned)).toEqual([true, true, false, true]);
    expect(notes).toEqual(["attunement is full (3) after the other screen's change - Orb is not attuned"]);
  });

  test("what was put on here is worn, and nothing else in its place", () => {
    const suit = (name: string) => entry(name, 1, { item: { type: "Light Armor" } });
    const sword = (name: string) => entry(name, 1, { item: { weapon_category: "simple" } });
    const pack = [suit("Leather Armor"), suit("Padded Armor"), entry("Shield", 1), sword("Club"), sword("Mace")];
    const base = character({ armor: "ud-monk", inventory: pack });
    const wearing = (...names: string[]) => {
      const c = structuredClone(base);
      for (const e of c.inventory.filter(({ name }) => names.includes(name))) {
        e.equipped = true;
        applyArmorEquip(c, e);
        applyWeaponEquip(c, e);
      }
      return c;
    };
    const onto = wearing("Padded Armor", "Shield", "Mace");
    mergeEdits(base, wearing("Leather Armor", "Club"), onto);
    const worn = ({ inventory }: CharacterRecord) => inventory.filter((e) => e.equipped).map(({ name }) => name);
    expect(worn(onto)).toEqual(["Leather Armor", "Shield", "Club", "Mace"]);
    expect(onto).toMatchObject({ armor: "leather", _armorBefore: "ud-monk", shield: true });
    expect(onto.weapons.map(({ name }) => name)).toEqual(["Club", "Mace"]);

    // Given away elsewhere, it is off.
    const gone = character({ armor: "ud-monk", inventory: pack.slice(1) });
    mergeEdits(base, wearing("Leather Armor"), gone);
    expect([gone.armor, worn(gone)]).toEqual(["ud-monk", []]);
  });
});
