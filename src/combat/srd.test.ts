// Every creature and spell of the rules data as a fight reads it, with the figures of the SRD. A miss is a wrong ruling at
// somebody's table.
import { join, resolve } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { assemble } from "../../tools/data/files";
import type { Edition, MonsterRow, SpellRow } from "../catalogue/rows";
import { monsterOptions } from "./monsteroptions";
import { type Option, slotFromCastingTime } from "./options";
import { spellOption } from "./spelloptions";
import { spellIndex } from "./spellpick";
import { upcastOption } from "./upcast";

const ROOT = resolve(import.meta.dirname, "../..");

let monsters: MonsterRow[];
let spells: SpellRow[];
let options: Map<string, Option[]>; // by the creature's name in lower case

beforeAll(() => {
  const files = assemble(join(ROOT, "content"));
  const list = (file: string, key: string) => JSON.parse(files.get(file) ?? "{}")[key] ?? [];
  monsters = list("monsters.json", "monsters");
  spells = list("spells.json", "spells");
  const find = spellIndex(spells);
  const read = (row: MonsterRow) => monsterOptions(row, { spellLookup: (name) => find(name, row.edition ?? "") });
  options = new Map(monsters.map((row) => [row.name.toLowerCase(), read(row)]));
}, 120_000); // all the rules' texts are read, which takes long where the machine is busy

test("every creature has options of its own, with ids that differ", () => {
  expect(monsters.length).toBeGreaterThan(300);
  for (const list of options.values()) expect(new Set(list.map((opt) => opt.id)).size).toBe(list.length);
  expect([...options].filter(([, list]) => list.length <= 15).map(([name]) => name)).toEqual([
    "frog",
    "giant fly",
    "sea horse",
  ]);
});

test("no spell that others must fear reaches its caster alone", () => {
  const blind = spells.filter((row) => {
    const slot = slotFromCastingTime(row.casting_time);
    const opt = slot && spellOption(row.name, row, slot, 5, 15, null, null, 1);
    return opt && (opt.kind === "attack" || opt.kind === "save") && opt.range?.self && !opt.range.area;
  });
  expect(blind.map((row) => `${row.name} (${row.edition})`)).toEqual([]);
});

// ---------------------------------------------------------------- creatures

const saved = (dice: string, type: string, half = true) => ({ dice, type, when: "save", ...(half && { half }) });
const asks = (ability: string, dc: number, ...conds: string[]) => ({ conds, save: { ability, dc }, saved: true });
const heals = (dice: string) => ({ kind: "heal", dmg: [{ dice, type: "healing" }] });

test.each<[creature: string, id: string, expected: object]>([
  // plain attacks, and what comes back
  [
    "Ogre",
    "m:javelin",
    { kind: "attack", hit: 6, range: { reach: 5, normal: 30, long: 120 }, dmg: [{ dice: "2d6+4" }] },
  ],
  ["Goblin Warrior", "m:shortbow", { hit: 4, range: { normal: 80, long: 320 }, dmg: [{ dice: "1d6+2" }] }],
  ["Medusa", "m:snake-hair", { hit: 5, dmg: [{ dice: "1d4+2" }, { dice: "4d6", type: "poison" }] }],
  ["Adult Red Dragon", "m:fire-breath", { kind: "save", dc: 21, ability: "dex", dmg: [{ dice: "18d6" }], recharge: 5 }],
  // a save behind the hit
  ["Wyvern", "m:stinger", { dmg: [{ dice: "2d6+4" }], riders: [saved("7d6", "poison")], onHit: asks("con", 15) }],
  ["Purple Worm", "m:tail-stinger", { riders: [saved("12d6", "poison")], onHit: asks("con", 19) }],
  ["Giant Centipede", "m:bite", { riders: [saved("3d6", "poison", false)] }],
  ["Quasit", "m:claw", { riders: [saved("2d4", "poison", false)], onHit: asks("con", 10, "poisoned") }],
  ["Dire Wolf", "m:bite", { onHit: asks("str", 13, "prone") }],
  ["Lich", "m:paralyzing-touch", { onHit: asks("con", 18, "paralyzed") }],
  ["Werewolf", "m:bite", { onHit: asks("con", 12) }],
  // a grapple that does more than hold
  ["Constrictor Snake", "m:constrict", { onHit: { conds: ["grappled", "restrained"], esc: 14 } }],
  ["Otyugh", "m:tentacle", { onHit: { conds: ["grappled", "restrained"], esc: 13 } }],
  ["Rug of Smothering", "m:smother", { onHit: { conds: ["grappled", "restrained", "blinded"] } }],
  ["Giant Crab", "m:claw", { onHit: { conds: ["grappled"] } }],
  // distances that are no range
  ["Rust Monster", "m:antennae", { range: { normal: 5 } }],
  ["Gelatinous Cube", "m:engulf", { range: null }],
  ["Bulette", "m:deadly-leap", { range: null }],
  ["Air Elemental", "m:whirlwind", { range: null }],
  ["Unicorn", "m:teleport", { range: { normal: 5280 } }],
  // bursts around a point
  ["Storm Giant", "m:lightning-strike", { range: { normal: 500 }, area: { shape: "radius", ft: 10 } }],
  ["Gibbering Mouther", "m:blinding-spittle", { range: { normal: 15 }, area: { shape: "radius", ft: 5 } }],
  ["Djinni", "m:create-whirlwind", { range: { normal: 120 }, area: { shape: "radius", ft: 5 } }],
  // one thing or another, and things that are another action of the same creature
  ["Tarrasque", "m:attack", { name: "Attack (Claw)", attackOf: "Claw", range: { reach: 15 } }],
  ["Tarrasque", "m:attack-2", { name: "Attack (Tail)", attackOf: "Tail", range: { reach: 20 } }],
  ["Mummy Lord", "m:attack-2", { attackOf: "Dreadful Glare", kind: "save", slot: "legendary", cost: { la: 1 } }],
  ["Kraken", "m:lightning-storm-2", { kind: "save", dc: 23, dmg: [{ dice: "4d10" }] }],
  ["Behir", "m:swallow", { attackOf: "Bite", hit: 10, onHit: { conds: ["blinded", "restrained"] } }],
  ["Lion", "f:pounce", { slot: "bonus", attackOf: "Bite", hit: 5 }],
  ["Vampire", "m:charm", { kind: "save", dc: 17, ability: "wis", recharge: 5 }],
  // spells, with their caster's numbers
  ["Archmage", "s:stoneskin", { cost: { day: "Level 4 slots", max: 3 } }],
  ["Archmage", "s:mage-armor", { cost: { day: "Level 1 slots", max: 4 } }],
  ["Priest", "s:spiritual-weapon", { hit: 5, dmg: [{ dice: "1d8+3" }] }],
  ["Cultist Fanatic", "m:spiritual-weapon", { slot: "bonus", hit: 4, dmg: [{ dice: "1d8+2" }] }],
  ["Priest", "s:cure-wounds", heals("1d8+3")],
  ["Priest Acolyte", "m:divine-aid-2", { name: "Divine Aid (Healing Word)", ...heals("2d4+2") }],
  ["Planetar", "s:dispel-evil-and-good", { kind: "attack", hit: 12 }],
  ["Unicorn", "m:healing-touch", { ...heals("2d8+2"), range: { reach: 5 } }],
  ["Unicorn", "m:heal-self", { ...heals("2d8+2"), range: { self: true } }],
])("%s, %s", (creature, id, expected) => {
  expect(options.get(creature.toLowerCase())?.find((opt) => opt.id === id)).toMatchObject(expected);
});

// ---------------------------------------------------------------- spells

test.each<[spell: string, printing: string, level: number, expected: object]>([
  ["Fireball", "classic", 3, { kind: "save", ability: "dex", dmg: [{ dice: "8d6", type: "fire" }] }],
  ["Fireball", "one", 5, { dmg: [{ dice: "10d6" }], cost: { level: 5 } }],
  ["Guiding Bolt", "one", 4, { kind: "attack", dmg: [{ dice: "7d6", type: "radiant" }] }],
  ["Inflict Wounds", "classic", 2, { kind: "attack", range: { reach: 5 }, dmg: [{ dice: "4d10" }] }],
  ["Cone of Cold", "classic", 6, { kind: "save", ability: "con", dmg: [{ dice: "9d8", type: "cold" }] }],
  ["Feeblemind", "classic", 8, { kind: "attack", autoHit: true, targets: 1, dmg: [{ dice: "4d6" }] }],
  ["Burning Hands", "one", 2, { area: { shape: "cone", ft: 15 }, dmg: [{ dice: "4d6" }] }],
])("%s (%s) at level %i", (name, printing, level, expected) => {
  const row = spellIndex(spells)(name, printing as Edition)!;
  const own = row.level ?? 0;
  const cost = { slot: true as const, level: own, slots: [], pools: [] };
  const cast = spellOption(name, row, "action", 5, 15, { cost }, null, own);
  expect(level > own ? upcastOption(cast, level, row) : cast).toMatchObject(expected);
});
