import { expect, test } from "vitest";
import type { MonsterAttackRow, MonsterRow, SpellRow } from "../catalogue/rows";
import { mini } from "./combat.fixture";
import { monsterOptions } from "./monsteroptions";
import type { Option } from "./options";
import { canUse, newTurn, spend } from "./turn";

const claw: MonsterAttackRow = {
  name: "Claw",
  kind: "attack",
  hit: 7,
  dmg: [{ dice: "2d6 + 4", type: "slashing" }],
  text: "reach 5 ft.",
};
const drake: MonsterRow = {
  name: "Drake",
  attacks: [
    { name: "Multiattack", text: "The drake makes one Bite attack and two Claw attacks." },
    { name: "Bite", kind: "attack", hit: 7, dmg: [{ dice: "2d10+4", type: "piercing" }], text: "reach 10 ft." },
    claw,
    claw,
    {
      name: "Acid Breath (Recharge 5-6)",
      kind: "save",
      dc: { abil: "DEX", val: 15 },
      halfOnSave: true,
      text: "in a 30-foot line",
    },
    { name: "Legendary: Wing Attack (Costs 2 Actions)", text: "The drake beats its wings." },
  ],
};
const byId = (list: readonly Option[]) => new Map(list.map((opt) => [opt.id, opt]));

test("a stat block becomes options, and the standard actions follow", () => {
  const list = monsterOptions(drake);
  expect(list.slice(0, 6).map((opt) => opt.id)).toEqual([
    "m:multiattack",
    "m:bite",
    "m:claw",
    "m:claw-2",
    "m:acid-breath",
    "m:wing-attack",
  ]);
  expect(list.slice(6).every((opt) => opt.std) && list.length).toBe(21);
  expect(list[0]).toMatchObject({ scripted: "multiattack", n: 3 });
  expect(list[2]).toMatchObject({
    hit: 7,
    range: { reach: 5 },
    dmg: [{ dice: "2d6+4", type: "slashing" }],
    inMulti: true,
    multiN: 3,
  });
  expect(list[4]).toMatchObject({ recharge: 5, rechargeKey: "Acid Breath|5", dc: 15, ability: "dex" });
  expect(list[5]).toMatchObject({ name: "Wing Attack", slot: "legendary", cost: { la: 2 } });
  expect(spend(newTurn(mini(), drake), list[2], mini())).toMatchObject({ action: 0, attacks: 2 });
  expect(monsterOptions(null)).toHaveLength(15);
});

test.each<[string, string, Partial<Option>]>([
  ["Enslave (3/Day)", "", { slot: "action", cost: { day: "Enslave", max: 3 } }],
  ["Legendary: Frighten (1/Day)", "", { slot: "legendary", cost: { la: 1 } }],
  ["Enlarge (Recharges after a Short or Long Rest)", "", { cost: { day: "Enlarge", max: 1 } }],
  ["Mythic: Rebirth", "", { slot: "legendary", mythic: true }],
  ["Death Burst (on death)", "", { slot: "passive" }],
  ["Parry (reaction)", "", { slot: "reaction" }],
  ["Gaze", "Recharge 6. It stares.", { recharge: 6, rechargeKey: "Gaze|6" }],
])("%s", (name, text, expected) => {
  expect(monsterOptions({ name: "x", attacks: [{ name, text }] })[0]).toMatchObject(expected);
});

test("a name with brackets tells its recharge there or nowhere", () => {
  const attacks = [{ name: "Gaze (Humanoid Form Only)", text: "Recharge 5. It stares." }];
  expect(monsterOptions({ name: "x", attacks })[0]).not.toHaveProperty("recharge");
});

test("Nimble Escape is listed, and its copies are the choices", () => {
  const attacks = [{ name: "Bonus Action: Skulk", text: "The thing takes the Disengage or Hide action." }];
  const list = monsterOptions({ name: "x", attacks, traits_list: [{ name: "Nimble Escape", text: "" }] });
  expect(list.slice(0, 2).map((opt) => [opt.id, opt.slot])).toEqual([
    ["m:skulk", "passive"],
    ["f:nimble-escape", "passive"],
  ]);
  expect(list.slice(17).map((opt) => opt.id)).toEqual(["std:disengage:bonus", "std:hide:bonus"]);
});

test("legendary actions in prose", () => {
  const attacks = [
    claw,
    { name: "Legendary: Rake", text: "The drake makes one claw attack." },
    {
      name: "Legendary: Shimmering Shield",
      text: "It gains 10 (3d6) Temporary Hit Points, and its AC increases by 2.",
    },
  ];
  const list = byId(monsterOptions({ name: "x", attacks }));
  expect(list.get("m:rake")).toMatchObject({
    name: "Rake",
    kind: "attack",
    hit: 7,
    attackOf: "Claw",
    cost: { la: 1 },
    text: attacks[1]?.text,
  });
  expect(list.get("m:shimmering-shield")).toMatchObject({
    tempHp: "3d6",
    mark: "Shimmering Shield",
    targets: 1,
    range: { self: true },
  });
});

test("what comes before a Multiattack takes none of its attacks", () => {
  const attacks = [
    { name: "Multiattack", text: "The drake can use its Frightful Presence. It then makes two Claw attacks." },
    { name: "Frightful Presence", kind: "save" as const, dc: { abil: "WIS" as const, val: 13 }, text: "" },
    claw,
  ];
  const [, presence, rake] = monsterOptions({ name: "x", attacks });
  expect([presence?.multiN, rake?.multiN]).toEqual([2, 2]);
  expect([presence, rake].map((opt) => spend(newTurn(mini(), drake), opt, mini()).attacks)).toEqual([2, 1]);
});

test("a dragon's breaths recharge together, each under its own name", () => {
  const attacks = [{ name: "Fire Breath (Recharge 5-6)" }, { name: "Sleep Breath (Recharge 5-6)" }];
  const [fire, sleep] = monsterOptions({ name: "x", attacks });
  expect([fire?.rechargeKey, sleep?.rechargeKey]).toEqual(["Fire Breath|5", "Sleep Breath|5"]);
  const reasons = (spent: string[]) => [fire, sleep].map((opt) => canUse(newTurn(mini()), opt, mini({ spent })).reason);
  expect([reasons([]), reasons(["Sleep Breath|5"])]).toEqual([
    ["", ""],
    ["recharging", "recharging"],
  ]);
});

test("a Multiattack that stands only in the prose comes first", () => {
  const list = monsterOptions({
    name: "x",
    attacks: [claw],
    actions: "Multiattack. The drake makes two Claw attacks. Claw. Ouch.",
  });
  expect(list.slice(0, 2).map((opt) => [opt.id, opt.n ?? opt.multiN])).toEqual([
    ["m:multiattack", 2],
    ["m:claw", 2],
  ]);
});

test("spells of a stat block, with what limits them", () => {
  const rows: Record<string, Partial<SpellRow>> = {
    Bless: { level: 1, casting_time: "1 action" },
    "Healing Word": { level: 1, casting_time: "1 bonus action" },
    Alarm: { level: 1, casting_time: "1 minute" },
    Shield: { level: 1, casting_time: "1 reaction" },
  };
  const mage: MonsterRow = {
    name: "Mage",
    spell_dc: 14,
    spells_known: ["Bless", "Healing Word", "Alarm", "Shield", "Web", "Fear", "Fly"],
    spell_freq: { Web: "2/day each", Fear: "legendary, costs 2" },
    spell_blocks: [
      {
        shows: "trait",
        lines: [{ label: "Level 1 (3 slots)", spells: ["Bless", "healing word (self)", "Alarm", "Shield"] }],
      },
      { shows: "bonus" as never, header: "The mage casts Fly on itself." },
    ],
  };
  const list = byId(monsterOptions(mage, { spellLookup: (name) => (rows[name] ? { name, ...rows[name] } : null) }));
  const slots = { day: "Level 1 slots", max: 3 };
  expect(list.get("s:bless")).toMatchObject({ slot: "action", cost: slots });
  expect(list.get("s:healing-word")).toMatchObject({ slot: "bonus", cost: slots, kind: "heal" });
  expect(list.get("s:shield")?.slot).toBe("reaction");
  expect(list.has("s:alarm")).toBe(false);
  expect(list.get("s:web")?.cost).toEqual({ day: "Web", max: 2 });
  expect(list.get("s:fear")).toMatchObject({ slot: "legendary", cost: { la: 2 } });
  expect(list.get("s:fly")?.slot).toBe("bonus");
});

test.each([5, "text", {}, [null, 5, "text", {}, { name: 5, text: {}, dmg: "2d6", dc: "x" }]])(
  "a stat block whose fields hold %j still has its other options",
  (odd) => {
    const fields = ["actions", "traits", "traits_list", "spells_known", "spell_freq", "spell_blocks", "spell_dc"];
    const block = { name: "x", ...Object.fromEntries(fields.map((field) => [field, odd])) };
    const ids = (row: object) => monsterOptions(row as MonsterRow).map((opt) => opt.id);
    expect(ids({ ...block, attacks: [claw] })).toEqual(expect.arrayContaining(["m:claw", "std:dash"]));
    expect(ids({ ...block, attacks: odd })).toContain("std:dash");
  },
);
