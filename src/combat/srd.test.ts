// Every creature and spell of the rules data as a fight reads it, compared with the figures of the SRD itself. A miss is a
// wrong ruling at somebody's table. The SRD's reference data lies beside the project, in ../shared/srd, and is no part of it.
import { existsSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { beforeAll, describe, expect, test } from "vitest";
import { assemble } from "../../tools/data/files";
import type { MonsterRow, SpellRow } from "../catalogue/rows";
import { monsterOptions, multiattackCount } from "./monsteroptions";
import { type Option, plainName, slotFromCastingTime, slug } from "./options";
import { spellHeal, spellOption } from "./spelloptions";
import { spellIndex } from "./spellpick";
import { upcastOption } from "./upcast";

const ROOT = resolve(import.meta.dirname, "../..");
const SRD = join(ROOT, "../shared/srd");
const known = existsSync(SRD);
if (!known) console.warn(`The SRD's reference data is not in ${SRD}: creatures and spells are read, but not compared.`);

/** One list of the reference. Its fields differ between the printings. */
// biome-ignore lint/suspicious/noExplicitAny: foreign data, read field by field
type Reference = any;
const reference = (year: 2014 | 2024, list: string): Reference[] =>
  JSON.parse(readFileSync(join(SRD, `${year}/${list}.json`), "utf8"));

let monsters: MonsterRow[];
let spells: SpellRow[];
let options: Map<string, Option[]>; // by the creature's name in lower case

const nameKey = (name: string) =>
  plainName(name)
    .toLowerCase()
    .replace(/[^a-z ]/g, "");

beforeAll(() => {
  const files = assemble(join(ROOT, "content"));
  const list = (file: string, key: string) => JSON.parse(files.get(file) ?? "{}")[key] ?? [];
  monsters = list("monsters.json", "monsters");
  spells = list("spells.json", "spells");
  const find = spellIndex(spells);
  const read = (row: MonsterRow) => monsterOptions(row, { spellLookup: (name) => find(name, row.edition ?? "") });
  options = new Map(monsters.map((row) => [row.name.toLowerCase(), read(row)]));
});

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

/** An action as the reference prints it. */
interface Printed {
  name: string;
  text: string;
  slot: string;
  la?: number;
  recharge?: number;
  day?: number;
}

const SLOTS: Record<string, string> = {
  ACTION: "action",
  BONUS_ACTION: "bonus",
  REACTION: "reaction",
  LEGENDARY_ACTION: "legendary",
};

const printed2024 = (a: Reference): Printed[] =>
  apart({
    name: a.name,
    text: a.desc,
    slot: SLOTS[a.action_type] ?? "",
    ...(a.action_type === "LEGENDARY_ACTION" && { la: 1 }),
    ...(a.uses_type?.startsWith("RECHARGE") && (a.uses_param ? { recharge: a.uses_param } : { day: 1 })),
    ...(a.uses_type === "PER_DAY" && { day: a.uses_param }),
  });

const printed2014 =
  (slot: string) =>
  (a: Reference): Printed[] =>
    apart({
      name: a.name,
      text: a.desc,
      slot,
      ...(slot === "legendary" && { la: Number(/Costs (\d)/.exec(a.name)?.[1] ?? 1) }),
      ...(a.usage?.type === "recharge on roll" && { recharge: a.usage.min_value }),
      ...(a.usage?.type === "per day" && { day: a.usage.times }),
      ...(a.usage?.type === "recharge after rest" && { day: 1 }),
    });

/** An action that the book prints once for several breaths or roars: "Fire Breath. The dragon …" */
function apart(action: Printed): Printed[] {
  if (action.name !== "Breath Weapons" && action.name !== "Roar") return [action];
  const kinds = action.text.split(/\n+| - (?=\w+ Roar:)/).slice(1);
  const once = action.name === "Roar" && { day: 1 }; // another one each time
  return kinds.map((text) => ({ ...action, ...once, name: text.split(/[.:]/, 1)[0]!, text }));
}

/** Every creature once, from the printing that the rules data takes it from. */
function printedCreatures(): { name: string; actions: Printed[]; spells: string[] }[] {
  const one = new Set(monsters.filter((row) => row.edition === "one").map((row) => row.name.toLowerCase()));
  const isOne = (m: Reference) => one.has(m.name.toLowerCase());
  return [
    ...reference(2024, "monsters")
      .filter(isOne)
      .map((m) => ({ name: m.name, actions: (m.actions ?? []).flatMap(printed2024), spells: [] })),
    ...reference(2014, "monsters")
      .filter((m) => !isOne(m) && !/, .* Form$/.test(m.name))
      .map((m) => ({
        name: m.name,
        actions: [
          ...(m.actions ?? []).flatMap(printed2014("action")),
          ...(m.reactions ?? []).flatMap(printed2014("reaction")),
          ...(m.legendary_actions ?? []).flatMap(printed2014("legendary")),
        ],
        spells: (m.special_abilities ?? [])
          .flatMap((a: Reference) => a.spellcasting?.spells ?? [])
          .map((x: Reference) => x.name),
      })),
  ];
}

/** "7 (2d6) fire damage", "3 (1d6) lightning or thunder damage", "7 (2d6) damage of the type chosen" */
const DAMAGE = /(\d+)(?: \((\d+d\d+(?: ?[-+−–] ?\d+)?)\))? (?:([a-z]+)(?: or ([a-z]+))? )?damage/gi;

/** Dice and types of the damage that a text prints, in any order. */
const damageIn = (text: string) =>
  [...text.matchAll(DAMAGE)]
    .filter(([, , dice, type]) => dice || type)
    .flatMap(([, flat, dice, type, other]) => {
      const amount = (dice ?? flat!).replace(/\s+/g, "").replace(/[−–]/g, "-");
      return [type ?? null, ...(other ? [other] : [])].map((t) => `${amount} ${t}`.toLowerCase());
    })
    .sort()
    .join(", ");
const damageOf = (opt: Option, saved: boolean) =>
  [...opt.dmg, ...(opt.alts ?? []), ...(opt.riders ?? [])]
    .filter((group) => ("when" in group && group.when === "save") === saved)
    .map(({ dice, type }) => `${dice} ${type}`)
    .sort()
    .join(", ");

/** What the reference says of an action, in the words in which `ruled` says the same of an option. */
function stated(a: Printed): Record<string, unknown> {
  const limits = { slot: a.slot, la: a.la, recharge: a.recharge, day: a.la ? undefined : a.day };
  const [opening, hit] = /([+-]\d+) to hit|Attack Roll: ([+-]\d+)/i.exec(a.text)?.slice(0, 3).filter(Boolean) ?? [];
  if (opening && hit) {
    const [, reach] = /reach (\d+) ?f/i.exec(a.text) ?? [];
    const [, normal, long = normal] = /range (\d+)(?:\/(\d+))? ?f/i.exec(a.text) ?? [];
    const behind = a.text.slice(a.text.indexOf(opening)).replace(/^.*?(?:Hit:|\bft\.\s(?=\d)|\bfeet\.\s(?=\d))/is, "");
    // A save after the hit has damage of its own, which the hit does not deal.
    const dealt = behind.split(/\.(?=\s|$)|,? (?:and )?the target must|\bmust (?:make|succeed)/i, 1)[0]!;
    const extra = /\btakes an extra [^.]*/i.exec(behind)?.[0] ?? "";
    const later = /\bWhen |\bIf the \w+ takes/; // a save that the attacker makes to keep what it swallowed
    const save = /\bDC (\d+) (Str|Dex|Con|Int|Wis|Cha)\w* sav[^.]*/i.exec(behind.split(later, 1)[0]!);
    return {
      ...(save && { hitSave: `${save[2]!.toLowerCase()} ${save[1]}`, savedDamage: damageIn(save[0]) }),
      ...limits,
      kind: "attack",
      hit: Number(hit),
      range: [reach, normal, long].map(Number),
      damage: damageIn(`${dealt}. ${extra}`),
    };
  }
  const save =
    /DC (?<dc>\d+) (?<abil>Str|Dex|Con|Int|Wis|Cha)\w* sav/i.exec(a.text) ??
    /(?<abil>Str|Dex|Con|Int|Wis|Cha)\w* Saving Throw: DC (?<dc>\d+)/i.exec(a.text);
  // The creature itself saves: to keep what it swallowed, or to catch a rock.
  if (!save || /\bregurgitate\b|\bcatch the missile\b/.test(a.text)) return limits;
  // What hurts at the start of later turns is no part of the failed save.
  const sentences = a.text
    .slice(save.index)
    .split(/\.(?=\s|$)/)
    .filter((s) => !/While poisoned .* takes/.test(s));
  const damage = sentences.map(damageIn).find(Boolean);
  return { ...limits, kind: "save", dc: Number(save.groups!.dc), ability: save.groups!.abil!.toLowerCase(), damage };
}

function ruled(opt: Option): Record<string, unknown> {
  const cost = { la: undefined, day: undefined, max: undefined, ...opt.cost };
  const { reach, normal, long } = opt.range ?? {};
  return {
    slot: opt.slot,
    kind: opt.kind,
    la: cost.la,
    recharge: opt.recharge,
    day: cost.day && cost.max,
    hit: opt.hit,
    hitSave: opt.onHit?.save && `${opt.onHit.save.ability} ${opt.onHit.save.dc}`,
    range: [reach, normal, long].map(Number),
    damage: damageOf(opt, false),
    savedDamage: damageOf(opt, true),
    dc: opt.dc,
    ability: opt.ability,
  };
}

/** Where the book leaves the number of attacks to heads, dice or a condition, the most that there can be. */
const MOST_ATTACKS = new Map([
  ["Chuul", 3],
  ["Grick", 2],
  ["Half-Red Dragon Veteran", 3],
  ["Veteran", 3],
  ["Hydra", 5],
  ["Violet Fungus", 4],
]);

describe.skipIf(!known)("compared with the SRD", () => {
  test("every action of every creature has its bonus, reach, damage, DC and limits", () => {
    const misses: string[] = [];
    const find = spellIndex(spells);
    for (const { name, actions, spells: cast } of printedCreatures()) {
      const list = options.get(name.toLowerCase()) ?? [];
      for (const spell of cast) {
        const inTime = slotFromCastingTime(find(spell, "classic")?.casting_time);
        if (inTime && !list.some((opt) => opt.id === `s:${slug(spell)}`)) misses.push(`${name}: no ${spell}`);
      }
      const copied = list.some((opt) => opt.id.endsWith(":bonus"));
      for (const action of actions) {
        if (action.name === "Spellcasting") continue; // its spells are options each
        const found = list.filter((opt) => opt.id.startsWith("m:") && nameKey(opt.name) === nameKey(action.name));
        const opt = found.find(({ slot }) => slot === action.slot) ?? found[0];
        if (!opt) misses.push(`${name}, ${action.name}: no option`);
        if (!opt || (opt.slot === "passive" && copied)) continue;
        const have = ruled(opt);
        for (const [what, want] of Object.entries(stated(action))) {
          if (want === undefined || String(have[what]) === String(want)) continue;
          misses.push(`${name}, ${action.name}: ${what} ${have[what]}, not ${want}`);
        }
        const attacks = MOST_ATTACKS.get(name) ?? multiattackCount(action.text);
        if (opt.scripted === "multiattack" && opt.text && opt.n !== attacks) {
          misses.push(`${name}: ${opt.n} attacks from "${opt.text}", but ${attacks} from "${action.text}"`);
        }
      }
    }
    expect(misses).toEqual([]);
  });

  test.each([2014, 2024] as const)("every spell of %i is cast and grows as printed", (year) => {
    const misses: string[] = [];
    const find = spellIndex(spells);
    for (const printed of reference(year, "spells")) {
      const row = find(printed.name.replace(/’/g, "'"), year === 2014 ? "classic" : "one");
      if (!row) misses.push(`${printed.name}: not in the rules data`);
      else
        misses.push(
          ...missesOf(row, year === 2014 ? printed : grown(printed)).map((miss) => `${printed.name}: ${miss}`),
        );
    }
    expect(misses).toEqual([]);
  });
});

/** Where the reference of 2024 names damage that comes later or not from the cast, or not the part that grows. */
const DEALT_LATER = new Set([
  "Bestow Curse",
  "Earthquake",
  "Ensnaring Strike",
  "Freedom of Movement",
  "Ice Knife",
  "Meld into Stone",
  "Phantasmal Force",
  "Prismatic Wall",
  "Web",
  "Wish",
]);

/** A spell of 2024 with its first dice at each level, in the shape that the reference of 2014 has. */
function grown(printed: Reference): Reference {
  const { level, desc, damage_roll: first, damage_types: types, higher_level: higher } = printed;
  const attack = /\bmake a (?:melee|ranged) spell attack/i.test(desc) ? { attack_type: "any" } : {};
  const [, what = "", more = 0] =
    /(damage|healing) increases? by (\d+)d\d+ for (?:each|every)/i.exec(higher ?? "") ?? [];
  const heals = what === "healing";
  if (!first || !(heals || types?.length) || DEALT_LATER.has(printed.name)) return attack;
  const dice: Record<string, string> = { [level || 1]: first };
  if (more) {
    for (let slot = level + 1; slot <= 9; slot++)
      dice[slot] = first.replace(/\d+/, (count: string) => String(Number(count) + (slot - level) * Number(more)));
  }
  for (const [, at, rolled] of (higher ?? "").matchAll(/(\d+) \((\d+d\d+)\)/g)) dice[at] = rolled;
  return {
    ...attack,
    ...(heals ? { heal_at_slot_level: dice } : { damage: { damage_at_slot_level: dice } }),
    firstOnly: true,
  };
}

const SHAPES: Record<string, string> = {
  sphere: "circle",
  cylinder: "circle",
  cone: "cone",
  cube: "cube",
  line: "line",
};

/** Where the reference gives a height, or the sum of several areas. */
const MEASURED_OTHERWISE = new Set(["Fire Storm", "Flame Strike", "Move Earth"]);

/** Where the reference counts what a cast does not roll: all darts at once, hit points without dice, damage that may come later. */
const COUNTED_OTHERWISE = new Set([
  "Aid",
  "Dimension Door",
  "False Life",
  "Fire Shield",
  "Heal",
  "Magic Missile",
  "Mass Heal",
  "Prismatic Spray",
  "Sleep",
]);

/** How a spell differs from what the SRD prints of it. */
function missesOf(row: SpellRow, printed: Reference): string[] {
  const slot = slotFromCastingTime(row.casting_time);
  if (!slot) return []; // too slow for a fight
  const own = row.level ?? 0;
  const cost = { slot: true as const, level: own, slots: [], pools: [] };
  const at = (level: number) => {
    const opt = spellOption(row.name, row, slot, 5, 15, own ? { cost } : null, null, level);
    return own && level > own ? upcastOption(opt, level, row) : opt;
  };
  const cast = at(own);
  const misses: string[] = [];
  const same = (what: string, have: unknown, want: unknown) => {
    if (have !== want) misses.push(`${what} ${have}, not ${want}`);
  };
  const isFriendly = row.name === "Light"; // it only spares an enemy's shield
  const kind = printed.attack_type ? "attack" : printed.dc && !isFriendly ? "save" : null;
  const hitsFirst = cast.kind === "attack" && kind === "save"; // a touch that must hit before anyone saves
  if (kind && !hitsFirst) same("kind", cast.kind, kind);
  if (kind === "save" && !hitsFirst) same("ability", cast.ability, printed.dc.dc_type.toLowerCase());
  const area = printed.area_of_effect;
  if (area && cast.area && !MEASURED_OTHERWISE.has(row.name)) {
    same("area", `${cast.area.ft}-foot ${cast.area.shape}`, `${area.size}-foot ${SHAPES[area.type]}`);
  }
  if (!row.description || COUNTED_OTHERWISE.has(row.name)) return misses; // what a slot adds stands in the text
  const sum = (dice: string) => dice.replace(/\s+/g, "").replace("+MOD", "").split("+").sort().join("+");
  const damage = printed.damage?.damage_at_slot_level ?? printed.damage?.damage_at_character_level ?? {};
  for (const [level, dice] of Object.entries<string>(damage)) {
    const { dmg, onFail } = at(Number(level));
    const rolled = [...dmg, ...(onFail?.later ?? [])].map((group) => sum(group.dice));
    const found = printed.firstOnly && rolled.includes(sum(dice)) ? sum(dice) : sum(rolled.join("+"));
    same(`damage at level ${level}`, found, sum(dice));
  }
  for (const [level, dice] of Object.entries<string>(printed.heal_at_slot_level ?? {})) {
    same(`healing at level ${level}`, sum(spellHeal(row, 0, Number(level))?.expr ?? ""), sum(dice));
  }
  return misses;
}
