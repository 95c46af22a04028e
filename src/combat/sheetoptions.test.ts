import { expect, test } from "vitest";
import type { SpellRow } from "../catalogue/rows";
import type { Sheet } from "../rules/types";
import { unarmedWeapon } from "./attack";
import type { Option } from "./options";
import { type SheetContext, sheetOptions } from "./sheetoptions";

const SPELLS: Record<string, Partial<SpellRow>> = {
  light: { level: 0 },
  "cure wounds": {
    level: 1,
    description: "A creature regains hit points equal to 1d8 + your spellcasting ability modifier.",
  },
  alarm: { level: 1, casting_time: "1 minute" },
  bless: { level: 1 },
};
const context: SheetContext = {
  spellLookup: (name) => {
    const row = SPELLS[name.toLowerCase()];
    return row ? { name, casting_time: "1 action", ...row } : null;
  },
  computeAttack: (_s, w) =>
    ({ atk: 5, dmgExpr: `${w.dmg1}+3`, dmgType: w.dmgType, abil: "str", range: w.range }) as never,
  featureDice: (s, name) => (s.features.some((f) => f.name === name) ? "3d6" : null),
};

const options = (s: object, ch: object = {}) => {
  const sheet = {
    level: 5,
    prof: 3,
    mods: { wis: 4 },
    features: [],
    resources: [],
    critMin: 20,
    ...s,
  } as unknown as Sheet;
  const list = sheetOptions(sheet, { weapons: [], ...ch } as never, context);
  return new Map(list.map((opt) => [opt.id, opt]));
};
const own = (list: Map<string, Option>, prefix: string) => [...list.keys()].filter((id) => id.startsWith(prefix));

test("weapon ids count every stored row", () => {
  const weapon = (name: string, given: object = {}) => ({
    ...unarmedWeapon(),
    unarmed: false,
    name,
    dmg1: "1d4",
    ...given,
  });
  const dagger = weapon("Dagger", { props: ["Finesse", "Thrown"], range: "20/60", dmgType: "piercing" });
  const rogue = { features: [{ name: "Sneak Attack" }], critMin: 19 };
  const list = options(rogue, {
    weapons: [
      weapon(""),
      dagger,
      weapon("Halberd", { props: ["Reach"] }),
      weapon("Bow", { ranged: true, range: "80/320" }),
    ],
  });
  expect(own(list, "w:")).toEqual(["w:1", "w:2", "w:3", "w:unarmed"]);
  expect(list.get("w:1")).toMatchObject({
    hit: 5,
    critMin: 19,
    ability: "str",
    range: { reach: 5, normal: 20, long: 60 },
    dmg: [{ dice: "1d4+3", type: "piercing" }],
    riders: [{ label: "Sneak Attack", when: "sneak", dice: "3d6", type: "piercing" }],
  });
  expect([list.get("w:2")?.range, list.get("w:3")?.range]).toEqual([{ reach: 10 }, { normal: 80, long: 320 }]);
  expect([list.get("w:2")?.riders, list.get("w:unarmed")?.riders]).toEqual([undefined, undefined]);
  expect(own(options({}, { weapons: [unarmedWeapon()] }), "w:")).toEqual(["w:unarmed"]);
});

test("features that are a strike with a weapon, or add to every one", () => {
  const axe = { ...unarmedWeapon(), unarmed: false, name: "Greataxe", dmg1: "1d12", dmgType: "slashing" };
  const text = "You can make one attack as a bonus action.";
  const list = (...names: string[]) => options({ features: names.map((name) => ({ name, text })) }, { weapons: [axe] });
  const monk = list("Martial Arts", "Flurry of Blows");
  const fist = { slot: "bonus", kind: "attack", hit: 5, range: { reach: 5 }, dmg: [{ dice: "1+3" }] };
  expect(monk.get("f:martial-arts")).toMatchObject({ ...fist, targets: 1 });
  expect(monk.get("f:flurry-of-blows")).toMatchObject({ ...fist, targets: 2 });
  expect(list("Flurry of Blows", "Heightened Focus").get("f:flurry-of-blows")?.targets).toBe(3);
  expect(list("Frenzy").get("f:frenzy:w:0")).toMatchObject({ ...fist, dmg: [{ dice: "1d12+3" }], targets: 1 });
  expect(list("Reckless Attack").get("f:reckless-attack")).toMatchObject({ slot: "free", mark: "Reckless" });
  expect(list("Divine Strike").get("f:divine-strike")).toMatchObject({
    ...{ slot: "free", kind: "attack", autoHit: true, once: true },
    dmg: [{ dice: "1d8", type: "radiant" }],
  });
  const dice = (feature: string) => ["w:0", "w:unarmed"].map((id) => list(feature).get(id)?.dmg.length);
  expect([dice("Radiant Strikes"), dice("Improved Divine Smite"), dice("Sneak")]).toEqual([
    [2, 2],
    [2, 1],
    [1, 1],
  ]);
});

test("a healer's kit stabilises without a check, while there is one", () => {
  const kits = (qty: number) =>
    own(options({}, { inventory: [{ name: "Healer’s Kit (10 uses)", qty }] }), "std:healers");
  expect([kits(1), kits(0)]).toEqual([["std:healers-kit"], []]);
});

test("class spells, free casts and the spells of feats, each once", () => {
  const casting = { atk: 7, dc: 15, abilMod: 4, grantedNames: ["light", "Bless"] };
  const cleric = {
    casting,
    spellSlots: [4, 3, 2],
    features: [{ name: "Disciple of Life" }],
    classFreeCasts: [{ spell: "Bless", key: "class:Vow:Bless", max: 1 }],
    featCasting: { feat: "Magic Initiate", atk: 5, dc: 13, abilMod: 2, cantrips: [], spells: ["Cure Wounds"] },
  };
  const list = options(cleric, { spells: { cantrips: ["Light"], known: [], prepared: ["Cure Wounds", "Alarm"] } });
  expect(own(list, "s:")).toEqual(["s:light", "s:cure-wounds", "s:bless", "s:bless:free", "s:cure-wounds:free"]);
  expect(list.get("s:cure-wounds")).toMatchObject({
    kind: "heal",
    dmg: [{ dice: "1d8+7" }],
    cost: { slot: true, level: 1 },
  });
  expect(list.get("s:cure-wounds:free")).toMatchObject({
    name: "Cure Wounds (free cast)",
    dmg: [{ dice: "1d8+2" }],
    cost: { res: "feat:Magic Initiate:Cure Wounds", n: 1, max: 1 },
  });
});

test("a feature against which a creature saves", () => {
  const text =
    "For 1 ki point, it must succeed on a Constitution saving throw, or it is stunned until the end of your next turn.";
  const resources = [{ key: "ki", name: "Ki", max: 5 }];
  const monk = options({ resources, features: [{ name: "Stunning Strike", text }] });
  expect(monk.get("f:stunning-strike")).toMatchObject({
    ...{ slot: "free", kind: "save", ability: "con", dc: 15, range: { reach: 5 }, targets: 1 },
    cost: { res: "ki", n: 1 },
    onFail: { conds: ["stunned"], rounds: 1 },
  });
});

test("features that strengthen the spells of their class", () => {
  const cast = (feature: string, spell: string, cls: string, school = "Evocation") => {
    const s = {
      mods: { int: 4, wis: 3, cha: 5 },
      features: [{ name: feature, src: cls }],
      castingClasses: [{ name: cls, spells: { cantrips: [spell] } }],
    };
    const dice = { save: "DEX", dmg: [{ dice: "1d8", type: "fire" }] };
    const level = spell === "Fireball" ? 3 : 0;
    const lookup = (name: string) => ({ name, casting_time: "1 action", level, school, cast: dice }) as SpellRow;
    const sheet = { prof: 3, resources: [], spellSlots: [4, 3, 2], ...s } as unknown as Sheet;
    const ch = { spells: { cantrips: [spell], known: [], prepared: [] } } as never;
    const [made] = sheetOptions(sheet, ch, { spellLookup: lookup }).filter(({ id }) => id.startsWith("s:"));
    return `${made?.dmg[0]?.dice}${made?.halfOnSave ? " half" : ""}`;
  };
  expect([
    cast("Agonizing Blast", "Eldritch Blast", "Warlock"),
    cast("Agonizing Blast", "Fire Bolt", "Warlock"),
    cast("Potent Spellcasting", "Sacred Flame", "Cleric"),
    cast("Empowered Evocation", "Fireball", "Wizard"),
    cast("Empowered Evocation", "Fireball", "Wizard", "Illusion"),
    cast("Potent Cantrip", "Acid Splash", "Wizard"),
  ]).toEqual(["1d8+5", "1d8", "1d8+3", "1d8+4", "1d8", "1d8 half"]);
});

test("a feat's spell without slots is only cast free; a warlock's pact slots are a pool of their own", () => {
  const feat = { featCasting: { feat: "Gift", atk: 5, dc: 13, abilMod: 2, cantrips: ["Light"], spells: ["Bless"] } };
  expect(own(options(feat), "s:")).toEqual(["s:light", "s:bless:free"]);
  const pact = {
    spellSlots: [0, 0],
    pactMagic: { slots: [0, 2], store: "slots" },
    casting: { grantedNames: ["Bless"] },
  };
  expect(options(pact).get("s:bless")?.cost).toMatchObject({ pools: [{ slots: [0, 2], store: "slots", pact: true }] });
});

test("features with the resources that they spend", () => {
  const resources = [
    { key: "channel_divinity", name: "Channel Divinity", max: 2 },
    { key: "lay_on_hands", name: "Lay on Hands", max: 20, pool: true },
    { key: "second_wind", name: "Second Wind", max: 1 },
    { key: "ki", name: "Ki", max: 5 },
  ];
  const features = [
    { name: "Second Wind", src: "Fighter", text: "" },
    { name: "Flurry of Blows", text: "" },
    { name: "Lay on Hands", text: "As an action, you touch a creature." },
    { name: "Channel Divinity: Turn Undead", text: "" },
    { name: "Sear Undead", text: "" },
    { name: "Sacred Weapon", text: "You can expend one use of your Channel Divinity to imbue a weapon." },
    { name: "Channel Divinity", text: "You can expend one use of your Channel Divinity." },
    { name: "Divine Spark", text: "", src: "Cleric" },
    { name: "Cunning Action", text: "" },
    { name: "Wild Shape", text: "As a bonus action, you take a form.", src: "Druid" },
    { name: "Breath", kind: "race", text: "As an action" },
    { name: "Breath", kind: "race", text: "As an action" },
  ];
  const classEntries = [
    { name: "Fighter", level: 3 },
    { name: "Cleric", level: 13 },
    { name: "Druid", level: 2, def: { edition: "one" } },
  ];
  const list = options({ resources, features, classEntries, mods: { wis: -1 }, casting: { dc: 15 } });
  expect(list.get("f:second-wind")).toMatchObject({
    slot: "bonus",
    kind: "heal",
    dmg: [{ dice: "1d10+3", type: "healing" }],
    cost: { res: "second_wind" },
  });
  expect(list.get("f:flurry-of-blows")).toMatchObject({
    kind: "attack",
    hit: 5,
    targets: 2,
    range: { reach: 5 },
    cost: { res: "ki" },
  });
  expect(list.get("f:lay-on-hands")).toMatchObject({
    kind: "heal",
    range: { reach: 5 },
    poolRes: { res: "lay_on_hands", max: 20 },
    cost: { res: "lay_on_hands" },
  });
  expect(list.get("f:channel-divinity-turn-undead")).toMatchObject({
    scripted: "turn-undead",
    kind: "save",
    ability: "wis",
    dc: 15,
    dmg: [{ dice: "1d8", type: "radiant" }],
    onFail: { conds: ["frightened", "incapacitated"], choose: false, rounds: 10 },
  });
  expect([list.get("f:sacred-weapon")?.slot, list.get("f:channel-divinity")?.slot]).toEqual(["free", "passive"]);
  expect(own(list, "f:divine-spark")).toEqual([
    "f:divine-spark:heal",
    "f:divine-spark:radiant",
    "f:divine-spark:necrotic",
  ]);
  expect(list.get("f:divine-spark:heal")).toMatchObject({
    dmg: [{ dice: "3d8-1", type: "healing" }],
    cost: { res: "channel_divinity" },
    src: "Cleric",
  });
  expect(list.get("f:wild-shape")).toMatchObject({ slot: "bonus", tempHp: "2" });
  expect(own(list, "f:breath")).toEqual(["f:breath"]);
  expect([...list.keys()].slice(-3)).toEqual(["std:dash:bonus", "std:disengage:bonus", "std:hide:bonus"]);
});
