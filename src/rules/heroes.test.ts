import { expect, test } from "vitest";
import { type Hero, heroSheet, spells } from "../../tests/heroes";
import type { CharacterRecord } from "../character/types";
import type { Option } from "../combat/options";
import { sheetOptions } from "../combat/sheetoptions";
import { spellPower } from "../combat/sheetoptions/power";
import { computeAttack, featureDice } from "./attack";
import { scores } from "./sheet.fixture";
import type { Sheet } from "./types";

/** What a fight offers a hero, by the options' ids. */
function heroOptions(hero: Hero): Map<string, Option> {
  const s = heroSheet(hero);
  const spellLookup = (name: string) => spells(name, s.char.edition === "one" ? "one" : "classic");
  const list = sheetOptions(s, null, { spellLookup, computeAttack, featureDice });
  return new Map(list.map((opt) => [opt.id, opt]));
}

// ---------------------------------------------------------------- the sheet

const granted = (s: Sheet) => s.casting?.grantedNames.length;
const uses = (s: Sheet) => s.resources.map(({ name, max }) => `${name} ${max}`).join(", ");
const attack = (s: Sheet) => {
  const { atk, dmgExpr } = computeAttack(s, s.char.weapons[0]!);
  return `${atk} ${dmgExpr}`;
};
const strong = scores(16, 10, 10, 10, 10, 10);

test.each<[string, Hero, (s: Sheet) => unknown, unknown]>([
  ["a cleric's domain comes with the second class", { mix: "Fighter 1 / Cleric 5 (Life Domain)" }, granted, 6],
  ["and with the first", { mix: "Cleric 5 (Life Domain) / Fighter 1" }, granted, 6],
  ["in 2024 too", { mix: "Fighter 1 / Cleric 5 (Life Domain)", edition: "one" }, granted, 6],
  [
    "two classes keep the spells of both",
    { mix: "Cleric 3 (Life Domain) / Paladin 3 (Oath of Devotion)" },
    (s) => s.casting?.granted.map(({ name, cls }) => `${name} ${cls}`).slice(3, 5),
    ["Spiritual Weapon Cleric", "Protection from Evil and Good Paladin"],
  ],
  ["Druidic", { mix: "Druid 1", edition: "one" }, (s) => s.casting?.grantedNames, ["Speak with Animals"]],
  ["Contact Patron", { mix: "Warlock 9", edition: "one" }, (s) => s.classFreeCasts[0]?.spell, "Contact Other Plane"],
  [
    "Words of Creation",
    { mix: "Bard 20", edition: "one" },
    (s) => s.casting?.grantedNames,
    ["Power Word Heal", "Power Word Kill"],
  ],
  [
    "Dueling behind a shield, whatever the grip was",
    {
      mix: "Fighter 1",
      base: strong,
      shield: true,
      choices: { "class:fightingStyle:0": ["Dueling"] },
      weapons: [{ name: "Longsword", cat: "martial", dmg1: "1d8", dmg2: "1d10", props: ["Versatile"], grip2: true }],
    },
    attack,
    "5 1d8+5",
  ],
  [
    "Martial Arts with free limbs",
    { mix: "Monk 5", base: scores(10, 16, 10, 10, 10, 10), weapons: ["Quarterstaff"] },
    attack,
    "6 1d6+3",
  ],
  [
    "and in leather with a shield",
    { mix: "Monk 5", base: scores(10, 16, 10, 10, 10, 10), weapons: ["Quarterstaff"], armor: "leather", shield: true },
    attack,
    "3 1d6",
  ],
  [
    "each level brings a hit point",
    { mix: "Wizard 4", base: scores(10, 10, 8, 10, 10, 10), hp: { rolls: [1, 1, 1] } as never },
    (s) => s.hpMax,
    8,
  ],
  [
    "Robe of the Archmagi",
    { mix: "Wizard 5", base: scores(10, 14, 10, 10, 10, 10), wears: ["Robe of the Archmagi"] },
    (s) => s.ac,
    17,
  ],
  [
    "the robe under armour",
    { mix: "Fighter 5", base: scores(10, 14, 10, 10, 10, 10), wears: ["Robe of the Archmagi"], armor: "leather" },
    (s) => s.ac,
    13,
  ],
  [
    "Ioun Stones",
    {
      mix: "Wizard 5",
      base: scores(10, 18, 10, 10, 10, 10),
      wears: ["Ioun Stone of Agility", "Ioun Stone of Mastery"],
    },
    (s) => [s.scores.dex, s.ownScores.dex, s.prof],
    [20, 18, 4],
  ],
  [
    "Belt of Dwarvenkind",
    { mix: "Wizard 5", wears: ["Belt of Dwarvenkind"] },
    (s) => [s.scores.con, s.scoreFrom.con],
    [12, { base: 10, score: 12, from: "Belt of Dwarvenkind" }],
  ],
  [
    "what an item resists",
    { mix: "Wizard 5", wears: ["Cloak of Arachnida", "Staff of Fire", "Ring of Protection"] },
    (s) => s.resistances,
    [
      { type: "poison", from: "Cloak of Arachnida" },
      { type: "fire", from: "Staff of Fire" },
    ],
  ],
  [
    "a manual raises nothing by being carried",
    { mix: "Wizard 5", wears: ["Manual of Bodily Health"] },
    (s) => s.scores.con,
    10,
  ],
  [
    "increases stop at 20",
    { mix: "Bard 8", race: "Half-Elf", base: scores(10, 10, 10, 10, 10, 15), asi: scores(0, 0, 0, 0, 0, 4) },
    (s) => s.scores.cha,
    20,
  ],
  [
    "uses of a sorcerer",
    { mix: "Sorcerer 5", edition: "one" },
    uses,
    "Sorcery Points 5, Innate Sorcery 2, Sorcerous Restoration 1",
  ],
  ["of a warlock", { mix: "Warlock 2", edition: "one" }, uses, "Magical Cunning 1"],
  ["of a druid", { mix: "Druid 2 (Circle of the Land)" }, uses, "Wild Shape 2, Natural Recovery 1"],
  ["of a monk", { mix: "Monk 6 (Way of the Open Hand)" }, uses, "Ki 6, Wholeness of Body 1"],
  [
    "of a 2024 monk",
    { mix: "Monk 6 (Warrior of the Open Hand)", edition: "one", base: scores(10, 10, 10, 10, 14, 10) },
    uses,
    "Focus 6, Uncanny Metabolism 1, Wholeness of Body 2",
  ],
  ["of a rogue", { mix: "Rogue 20" }, uses, "Stroke of Luck 1"],
])("%s", (_, hero, read, expected) => {
  expect(read(heroSheet(hero))).toEqual(expected);
});

// ---------------------------------------------------------------- what a fight offers

const caster = scores(10, 10, 10, 18, 13, 16);
const known = (...prepared: string[]) => ({ cantrips: [], known: [], prepared, book: [] }) as never;
const cantrips = (...names: string[]) => ({ cantrips: names, known: [], prepared: [], book: [] }) as never;
const duelist = { mix: "Fighter 1", base: strong, shield: true, choices: { "class:fightingStyle:0": ["Dueling"] } };

test.each<[string, Hero, string, object | undefined]>([
  [
    "each class's own numbers: a wizard's first",
    {
      mix: "Wizard 5 / Cleric 5",
      edition: "one",
      base: caster,
      spells: {
        cantrips: ["Fire Bolt", "Sacred Flame"],
        known: [],
        prepared: ["Guiding Bolt"],
        book: [],
        byClass: {
          wizard: { cantrips: ["Fire Bolt"] },
          cleric: { cantrips: ["Sacred Flame"], prepared: ["Guiding Bolt"] },
        },
      } as never,
    },
    "s:sacred-flame",
    { dc: 13 },
  ],
  [
    "a smite hurts whoever was hit",
    { mix: "Paladin 5", edition: "one" },
    "s:divine-smite",
    { kind: "attack", autoHit: true, targets: 1, dmg: [{ dice: "2d8", type: "radiant" }] },
  ],
  [
    "in 2014 as a feature",
    { mix: "Paladin 5" },
    "f:divine-smite",
    { slot: "free", kind: "attack", dmg: [{ dice: "2d8", type: "radiant" }], cost: { slot: true, level: 1 } },
  ],
  [
    "Searing Smite",
    { mix: "Paladin 5", edition: "one", spells: known("Searing Smite") },
    "s:searing-smite",
    { kind: "attack", autoHit: true },
  ],
  [
    "Branding Smite",
    { mix: "Paladin 5", spells: known("Branding Smite") },
    "s:branding-smite",
    { kind: "attack", autoHit: true },
  ],
  [
    "Hex",
    { mix: "Warlock 5", edition: "one", spells: cantrips("Eldritch Blast", "Hex") },
    "s:eldritch-blast",
    { riders: [{ dice: "1d6", type: "necrotic", when: "target:mark:Hex" }] },
  ],
  [
    "Hunter's Mark",
    { mix: "Ranger 5", weapons: ["Longbow"], spells: known("Hunter's Mark") },
    "w:0",
    { riders: [{ dice: "1d6", type: "piercing", when: "target:mark:Hunter's Mark" }] },
  ],
  [
    "Divine Favor",
    { mix: "Paladin 5", weapons: ["Mace"], spells: known("Divine Favor") },
    "w:0",
    { riders: [{ dice: "1d4", type: "radiant", when: "self:mark:Divine Favor" }] },
  ],
  ["a dueled handaxe", { ...duelist, weapons: ["Handaxe"] }, "w:0", { dmg: [{ dice: "1d6+5" }], range: { reach: 5 } }],
  [
    "and thrown",
    { ...duelist, weapons: ["Handaxe"] },
    "w:0:thrown",
    { dmg: [{ dice: "1d6+3" }], range: { normal: 20, long: 60 } },
  ],
  [
    "a second light weapon",
    { mix: "Fighter 1", base: strong, weapons: ["Shortsword", "Handaxe"] },
    "w:1:second",
    { slot: "bonus", hit: 5, dmg: [{ dice: "1d6" }] },
  ],
  [
    "with the style for it",
    {
      mix: "Fighter 1",
      base: strong,
      weapons: ["Shortsword", "Handaxe"],
      choices: { "class:fightingStyle:0": ["Two-Weapon Fighting"] },
    },
    "w:1:second",
    { dmg: [{ dice: "1d6+3" }] },
  ],
  [
    "by a weak hand",
    { mix: "Fighter 1", base: scores(8, 8, 10, 10, 10, 10), weapons: ["Shortsword", "Handaxe"] },
    "w:1:second",
    { dmg: [{ dice: "1d6-1" }] },
  ],
  [
    "with Nick",
    {
      mix: "Fighter 1",
      edition: "one",
      base: strong,
      weapons: ["Shortsword", "Dagger"],
      choices: { "class:mastery:fighter": ["Dagger"] },
    },
    "w:1:second",
    { slot: "free" },
  ],
  ["never with a heavy one", { mix: "Fighter 1", weapons: ["Shortsword", "Longsword"] }, "w:0:second", undefined],
  [
    "a raging blow",
    { mix: "Barbarian 9", base: strong, weapons: ["Greataxe"] },
    "w:0",
    { riders: [{ dice: "3", when: "self:mark:Rage" }] },
  ],
  [
    "a breath of 2014",
    { mix: "Fighter 6", race: "Dragonborn", subrace: "Green" },
    "f:breath-weapon",
    {
      slot: "action",
      kind: "save",
      ability: "con",
      dc: 11,
      dmg: [{ dice: "3d6", type: "poison" }],
      area: { shape: "cone", ft: 15 },
      cost: { n: 1 },
    },
  ],
  [
    "a breath of 2024",
    { mix: "Fighter 5", edition: "one", race: "Dragonborn", subrace: "Gold Ancestry" },
    "f:breath-weapon:line",
    {
      slot: "action",
      kind: "save",
      ability: "dex",
      dc: 11,
      halfOnSave: true,
      dmg: [{ dice: "2d10", type: "fire" }],
      cost: { max: 3 },
    },
  ],
  [
    "Fire's Burn",
    { mix: "Fighter 5", edition: "one", race: "Goliath", subrace: "Fire Giant Ancestry" },
    "f:giant-ancestry-fires-burn",
    { slot: "free", kind: "attack", autoHit: true, dmg: [{ dice: "1d10", type: "fire" }], cost: { max: 3 } },
  ],
  [
    "Cloud's Jaunt",
    { mix: "Fighter 5", edition: "one", race: "Goliath", subrace: "Cloud Giant Ancestry" },
    "f:giant-ancestry-clouds-jaunt",
    { slot: "bonus", scripted: "misty-step", ft: 30 },
  ],
  [
    "an orc's rush",
    { mix: "Fighter 5", edition: "one", race: "Orc" },
    "f:adrenaline-rush",
    { slot: "bonus", std: "dash", cost: { max: 3 } },
  ],
  [
    "Hill's Tumble",
    { mix: "Fighter 5", edition: "one", race: "Goliath", subrace: "Hill Giant Ancestry" },
    "f:giant-ancestry-hills-tumble",
    { slot: "free", onHit: { conds: ["prone"] } },
  ],
  [
    "Storm's Thunder",
    { mix: "Fighter 5", edition: "one", race: "Goliath", subrace: "Storm Giant Ancestry" },
    "f:giant-ancestry-storms-thunder",
    { slot: "reaction", dmg: [{ dice: "1d8", type: "thunder" }], range: { normal: 60 } },
  ],
  [
    "a tiefling's rebuke",
    { mix: "Fighter 3", race: "Tiefling" },
    "s:hellish-rebuke:free",
    { dmg: [{ dice: "3d10", type: "fire" }] },
  ],
  [
    "Cutting Words",
    { mix: "Bard 3 (College of Lore)" },
    "f:cutting-words",
    { slot: "reaction", cost: { res: "bardic_inspiration", n: 1 } },
  ],
  [
    "Land's Aid",
    { mix: "Druid 3 (Circle of the Land)", edition: "one" },
    "f:lands-aid",
    { slot: "action", cost: { res: "wild_shape" } },
  ],
  ["Quivering Palm", { mix: "Monk 17 (Way of the Open Hand)" }, "f:quivering-palm", { cost: { res: "ki", n: 3 } }],
  [
    "Draconic Presence",
    { mix: "Sorcerer 18 (Draconic Bloodline)" },
    "f:draconic-presence",
    { cost: { res: "sorcery_points", n: 5 } },
  ],
  ["Stunning Strike", { mix: "Monk 5" }, "f:stunning-strike", { slot: "free", cost: { res: "ki", n: 1 } }],
  [
    "what a point only adds costs none",
    { mix: "Monk 3", edition: "one" },
    "f:deflect-attacks",
    { slot: "reaction", cost: undefined },
  ],
  [
    "Patient Defense of 2014 only dodges",
    { mix: "Monk 2" },
    "f:patient-defense",
    { std: "dodge", slot: "bonus", cost: { res: "ki" }, scripted: undefined },
  ],
  [
    "Step of the Wind of 2014 is one of two",
    { mix: "Monk 2" },
    "f:step-of-the-wind:dash",
    { std: "dash", cost: { res: "ki" } },
  ],
  ["2024 gives the first for nothing", { mix: "Monk 2", edition: "one" }, "std:disengage:bonus", { cost: undefined }],
  [
    "a chosen damage type",
    { mix: "Wizard 5", edition: "one", spells: known("Chromatic Orb") },
    "s:chromatic-orb",
    { dmg: [{ dice: "3d8", type: "acid" }], types: ["acid", "cold", "fire", "lightning", "poison", "thunder"] },
  ],
  [
    "Dragon's Breath is lent to whoever is touched",
    { mix: "Wizard 5", edition: "one", spells: known("Dragon's Breath") },
    "s:dragons-breath",
    { kind: "effect", dmg: [], mark: "Dragon Breath 3d6 DC 11" },
  ],
  [
    "Sorcerous Burst",
    { mix: "Sorcerer 5", edition: "one", spells: cantrips("Sorcerous Burst") },
    "s:sorcerous-burst",
    { dmg: [{ dice: "2d8", type: "acid" }] },
  ],
  [
    "Light on a friend's shield",
    { mix: "Wizard 5", spells: cantrips("Light") },
    "s:light",
    { kind: "effect", dc: undefined },
  ],
  [
    "Flesh to Stone",
    { mix: "Wizard 11", spells: known("Flesh to Stone") },
    "s:flesh-to-stone",
    { onFail: { conds: ["restrained"], repeat: true } },
  ],
  [
    "Contagion",
    { mix: "Cleric 9", edition: "one", spells: known("Contagion") },
    "s:contagion",
    { onFail: { conds: ["poisoned"], repeat: true } },
  ],
  [
    "Phantasmal Killer hurts from the second save on",
    { mix: "Wizard 7", spells: known("Phantasmal Killer") },
    "s:phantasmal-killer",
    { dmg: [], onFail: { conds: ["frightened"], repeat: true, later: [{ dice: "4d10", type: "psychic" }] } },
  ],
  [
    "a row with a number for dice",
    { mix: "Fighter 1", base: strong, weapons: [{ name: "Blowgun", dmg1: 1 as never, ranged: true }] },
    "w:0",
    { dmg: [{ dice: "1" }] },
  ],
])("%s", (_, hero, id, expected) => {
  const opt = heroOptions(hero).get(id);
  const absent = Object.fromEntries(Object.keys(expected ?? {}).map((field) => [field, undefined]));
  if (expected) expect({ ...absent, ...opt }).toMatchObject(expected);
  else expect(opt).toBeUndefined();
});

// ---------------------------------------------------------------- what an option's text promises

const invocation = (name: string, more: CharacterRecord["choices"] = {}) => ({
  choices: { "class:optfeat:warlock:ei": [name], ...more },
});

test("an invocation's skills are the character's, and its rituals and feat are asked for", () => {
  const influence = heroSheet({ mix: "Warlock 2", ...invocation("Beguiling Influence") });
  expect([influence.skillProf.deception, influence.skillGrantFrom.persuasion?.label]).toEqual([
    true,
    "Beguiling Influence",
  ]);
  const tome = { "class:optfeat:warlock:pb": ["Pact of the Tome"] };
  const secrets = heroSheet({ mix: "Warlock 3", ...invocation("Book of Ancient Secrets", tome) });
  expect(secrets.tomeGrant?.missingWords).toEqual(["3 cantrips", "2 1st-level ritual spells"]);
  const lessons = heroSheet({ mix: "Warlock 2", edition: "one", ...invocation("Lessons of the First Ones") });
  expect(lessons.pendingChoices.find(({ kind }) => kind === "feat")?.label).toBe(
    "Lessons of the First Ones: an Origin feat of your choice",
  );
  expect(lessons.featStepNeeded).toBe(true);
});

test("a wizard singles out spells of its book: prepared for good, and cast without a slot", () => {
  const book = ["Shield", "Magic Missile", "Web", "Fireball", "Fly", "Haste"];
  const wizard = (edition: "classic" | "one", prepared: string[], feature: string) =>
    heroSheet({
      mix: "Wizard 20",
      edition,
      spells: { cantrips: [], known: [], prepared, book, swaps: 0 },
      featSpells: {
        "Spell Mastery": { picks: { 0: ["Magic Missile"], 1: ["Invisibility"] } }, // the latter has left the book
        [feature]: { picks: { 0: ["Fireball", "Fly"] } },
      },
    });
  const told = (s: Sheet) => [
    s.casting?.grantedNames.join(),
    s.classFreeCasts.map(({ spell, max, back }) => `${spell} ${max} ${back}`).join(),
    s.issues.filter(({ msg }) => /Mastery|Signature/.test(msg)).map(({ msg }) => msg),
  ];
  const owed = ["Spell Mastery: 1 Wizard 2nd-level spell still to choose."];
  const signature = "Fireball 1 short,Fly 1 short";
  expect([
    told(wizard("one", [], "Signature Spells")),
    told(wizard("classic", [], "Signature Spell")),
    told(wizard("classic", ["Magic Missile"], "Signature Spell")),
  ]).toEqual([
    ["Magic Missile,Fireball,Fly", `Magic Missile 0 short,${signature}`, owed],
    ["Fireball,Fly", signature, owed],
    ["Fireball,Fly", `Magic Missile 0 short,${signature}`, owed],
  ]);
});

test("a dragon's sorcerer casts its own kind of damage with Charisma, and resists it by the 2024 rules", () => {
  const fire = { "subclass:type:draconic sorcery:elemental affinity": ["Fire"] };
  const s = heroSheet({
    mix: "Sorcerer 6 (Draconic Sorcery)",
    edition: "one",
    base: scores(10, 10, 10, 10, 10, 18),
    choices: fire,
  });
  expect(s.resistances).toEqual([{ type: "fire", from: "Elemental Affinity" }]);
  const older = heroSheet({
    mix: "Sorcerer 6 (Draconic Bloodline)",
    base: scores(10, 10, 10, 10, 10, 18),
    choices: { "class:ancestor:sorcerer": ["Gold (Fire)"] },
  });
  const power = (of: Sheet, spell: string) => spellPower(of, spells(spell, of.editionRef)!, "Sorcerer");
  expect([s, older].map((of) => [power(of, "Fireball"), power(of, "Lightning Bolt")])).toEqual([
    [4, 0],
    [4, 0],
  ]);
});

test("a hunter chooses one way at each level, unless a rest changes it", () => {
  const asked = (edition: "classic" | "one") =>
    heroSheet({ mix: "Ranger 7 (Hunter)", edition }).pendingChoices.flatMap(({ id, pool }) =>
      id.startsWith("subclass:option:") ? [pool?.join()] : [],
    );
  const prey = "Colossus Slayer,Giant Killer,Horde Breaker";
  expect([asked("classic"), asked("one")]).toEqual([[prey, "Escape the Horde,Multiattack Defense,Steel Will"], []]);
});

test("an evoker's book takes two spells more, and one with each level of slots", () => {
  const book = (level: number) => heroSheet({ mix: `Wizard ${level} (Evoker)`, edition: "one" }).casting?.bookMax;
  expect([2, 3, 4, 5].map(book)).toEqual([8, 12, 14, 17]);
});
