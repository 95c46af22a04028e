import { readFileSync } from "node:fs";
import { beforeAll, expect, test, vi } from "vitest";
import { type Hero, heroSheet } from "../../../tests/heroes";
import { PREGENS } from "../../character/pregens";
import type { InventoryEntry } from "../../character/types";
import { scores } from "../../rules/sheet.fixture";
import { PROBE } from "./adventure.fixture";
import { conclude, startFight } from "./combat";
import { applyEffects, enterScene, newRun, take } from "./engine";
import { emptyAdventure } from "./format";
import { derive, goldOf, type HeroStats, readCharacter, returnToPlayer, spellShape } from "./hero";
import { experienceOf, levelWords } from "./hero/experience";
import { heroStats } from "./hero.fixture";
import { act, heroOptions } from "./heroturn";
import { parseMarkdown } from "./markdown";
import { QUICK_CLASSES, quickHero } from "./quickhero";
import { longRest } from "./rests";

beforeAll(() => {
  vi.stubGlobal("fetch", async (path: string) => new Response(readFileSync(path)));
});

const probe = () => parseMarkdown(PROBE).adventure!;

const quick = (cls: string, race = "Human", level = 1): Promise<HeroStats> => {
  const hero = quickHero({ cls, race });
  hero.level = hero.classes[0]!.level = level;
  return derive(hero);
};

test("every quick hero is ready to play", async () => {
  const heroes = await Promise.all(Object.keys(QUICK_CLASSES).map((cls) => quick(cls)));
  expect(heroes.map(({ classes, maxHp, ac }) => `${classes} ${maxHp} ${ac}`)).toEqual([
    ...["Barbarian 14 14", "Bard 10 13", "Cleric 10 17", "Druid 10 15", "Fighter 12 18", "Monk 10 15"],
    ...["Paladin 12 18", "Ranger 12 14", "Rogue 10 14", "Sorcerer 8 12", "Warlock 10 13", "Wizard 8 12"],
  ]);
  for (const { gold, potions, attacks } of heroes) {
    expect([gold, potions["Potion of Healing"]]).toEqual([10, { qty: 1, heal: "2d4+2" }]);
    expect(attacks.length).toBeGreaterThan(1);
  }
});

test("names and ids of quick heroes", () => {
  const named = (name?: string) => quickHero({ cls: "Fighter", race: "Human", name });
  expect([named(), named(" Sir Ash-Blade! "), named("Ælf")].map(({ id, name }) => [id, name])).toEqual([
    ["Human_Fighter", "Human Fighter"],
    ["Sir_Ash-Blade", "Sir Ash-Blade!"],
    ["lf", "Ælf"],
  ]);
  expect(named("龍").id).toBe("hero");
  expect(() => quickHero({ cls: "constructor", race: "Human" })).toThrow("Pick a class and an ancestry.");
  expect(named().inventory.map(({ name, qty, equipped }) => `${name} ${qty} ${equipped}`)).toEqual([
    ...["Longsword 1 true", "Javelin 4 true", "Chain Mail 1 true", "Shield 1 true"],
    ...["Explorer's Pack 1 false", "Potion of Healing 1 false"],
  ]);
});

test("a hero's numbers are those of the Player's sheet", async () => {
  const fighter = await quick("Fighter");
  expect(fighter).toMatchObject({
    maxHp: 12,
    hpCur: null,
    init: 2,
    hitDie: "d10",
    features: { secondWind: { max: 1 } },
  });
  expect(fighter.attacks[0]).toMatchObject({
    name: "Longsword",
    atk: 5,
    dmg: "1d8+3",
    crit: "2d8+3",
    type: "slashing",
  });
  const monk = await quick("Monk");
  expect(monk.attacks.at(-1)).toMatchObject({
    name: "Unarmed strike",
    atk: 5,
    dmg: "1d4+3",
    abil: "dex",
    finesse: true,
  });
  const warlock = await quick("Warlock", "Tiefling", 5);
  expect([warlock.slots, warlock.pact, warlock.resistances]).toEqual([[0, 0, 0, 2, 0, 0, 0, 0, 0, 0], true, ["fire"]]);
  expect(warlock.spells[0]).toMatchObject({ name: "Eldritch Blast", kind: "attack", rays: 2 });
  expect((await quick("Rogue", "Elf", 5)).features).toEqual({ sneak: { dice: "3d6" }, cunningAction: true });
  const bard = await quick("Bard");
  expect([bard.spells.map(({ name, kind }) => `${name} ${kind}`), bard.spellsOther, bard.spellDc]).toEqual([
    ["Vicious Mockery save", "Healing Word heal", "Thunderwave save", "Cure Wounds heal"],
    ["Light", "Sleep"],
    13,
  ]);
  const bare = await derive({
    ...quickHero({ cls: "Fighter", race: "Human" }),
    weapons: [],
    hp: { cur: 99, temp: 0, rolls: [], bonusPerLevel: 0 },
  });
  expect([bare.attacks.map(({ name, dmg }) => `${name} ${dmg}`), bare.hpCur]).toEqual([["Unarmed strike 1+3"], 12]);
  // Without a species, and with rages that nobody counts.
  const master = { ...quickHero({ cls: "Barbarian", race: "Human" }), race: "", subrace: "", level: 20 };
  master.classes = [{ ...master.classes[0]!, level: 20 }];
  expect((await derive(master)).features.rage).toMatchObject({ dmg: 4, max: 99 });
  await expect(
    derive({ ...PREGENS[0]!.sheet, cls: "Pirate", classes: [{ cls: "Pirate", subclass: "", level: 1, source: null }] }),
  ).rejects.toThrow("This hero's class is not in the rules this app carries (Pirate).");
});

test("spells that are granted are cast like chosen ones, with the Player's damage", async () => {
  const acolyte: Omit<Hero, "mix"> = {
    edition: "one",
    background: "Acolyte",
    featSpells: { "Magic Initiate": { ability: "wis", cantrips: ["Guidance"], spells: ["Cure Wounds"] } },
    base: scores(8, 13, 14, 10, 12, 16),
  };
  const { char } = heroSheet({
    ...acolyte,
    mix: "Warlock 3 (Fiend Patron)",
    choices: { "class:optfeat:warlock:ei": ["Pact of the Tome", "Agonizing Blast"] },
    tomeSpells: { picks: { 0: ["Chill Touch"] } },
    spells: { cantrips: ["Eldritch Blast"], prepared: ["Hex"], known: [], book: [], swaps: 0 },
  });
  const stats = await derive(char);
  expect(stats.spellsOther).toEqual(["Hex", "Command", "Suggestion", "Guidance"]);
  const adventure = probe();
  const run = newRun(adventure, null, stats, { seed: 1 });
  startFight(run, adventure, adventure.scenes.a!.choices[1]!, () => null);
  run.hero.hp = 1;
  const spells = () => heroOptions(run, adventure).filter(({ type }) => type === "cast");
  expect(spells().map(({ label, detail }) => `${label}: ${detail}`)).toEqual([
    "Eldritch Blast: cantrip, +5 to hit, 1d10+3 force",
    "Burning Hands: level 1, Dexterity save DC 13, 3d6 fire, every foe",
    "Scorching Ray: level 2, +5 to hit, 3 x 2d6 fire",
    "Cure Wounds: level 1, heal 2d8+1",
    "Chill Touch: cantrip, +5 to hit, 1d10 necrotic",
  ]);
  const cast = (name: string) => {
    const { type, index } = spells().find(({ label }) => label === name)!;
    return act(run, adventure, { type, index }).events.slice(0, 2);
  };
  run.hero.hp = 1;
  expect(cast("Cure Wounds")).toMatchObject([{ text: "You cast Cure Wounds." }, { expr: "2d8+1" }]);
  run.hero.hp = 1;
  const healing = [{ text: "You cast Cure Wounds with a level 2 slot." }, { expr: "2d8+2d8+1" }];
  expect(cast("Cure Wounds")).toMatchObject(healing);

  const fighter = await derive(heroSheet({ ...acolyte, mix: "Fighter 1" }).char);
  Object.assign(run, { stats: fighter });
  run.hero.hp = 1;
  expect(spells()).toMatchObject([{ label: "Cure Wounds", ok: false, why: "Used. A long rest restores it." }]);
  longRest(run);
  run.hero.hp = 1;
  expect(spells()[0]?.ok).toBe(true);
});

test("spells are read from their own words", () => {
  const shape = (description: string, more: object = {}) =>
    spellShape({ name: "S", level: 1, casting_time: "1 action", description, ...more });
  const cast = { attack: true, dmg: [{ dice: "2d6", type: "fire" }] };
  expect(
    shape(
      "The target regains hit points equal to 1d8 plus your spellcasting ability modifier. The healing increases by 1d8 for each slot level above 1st.",
    ),
  ).toMatchObject({
    ...{ kind: "heal", dice: "1d8", addMod: true, upcast: "1d8" },
  });
  expect(shape("Three glowing darts. The next attack roll against it has advantage.", { cast })).toMatchObject({
    kind: "attack",
    rays: 3,
    marks: true,
  });
  expect(shape("You create two beams at 5th level.", { cast, level: 0 })).toMatchObject({ rays: 1 });
  expect(shape("It burns.", { cast, casting_time: "1 bonus action" })).toMatchObject({ kind: "other", time: "bonus" });
  expect(shape("It burns.", { cast: { ...cast, attack: false, save: "DEX", halfOnSave: true } })).toMatchObject({
    kind: "save",
    save: "dex",
    half: true,
  });
  expect([shape("It burns.", { cast: { dmg: cast.dmg } })?.kind, spellShape(null)]).toEqual(["auto", null]);
});

test("the same seed plays the same story", async () => {
  const adventure = probe();
  const stats = await quick("Fighter");
  const begin = () => {
    const run = newRun(adventure, null, stats, { seed: 1 });
    enterScene(run, adventure, "a");
    return run;
  };
  expect(take(begin(), adventure, 0)).toMatchObject({ roll: { expr: "1d20+3", rolls: [13], total: 16, ok: true } });

  const run = begin();
  take(run, adventure, 1);
  startFight(run, adventure, adventure.scenes.a!.choices[1]!, () => null);
  expect(run.fight?.order.map(({ init }) => init)).toEqual([15, 1]);
  expect(act(run, adventure, { type: "attack", index: 0 }).events).toMatchObject([
    { expr: "1d20+5", rolls: [11], total: 16, vs: "AC 12", ok: true },
    { total: 11 },
    { text: "You win the fight." },
  ]);
  conclude(run, adventure, applyEffects);
  expect([run.hero.xp, run.hero.gold]).toEqual([50, 25]);
});

test("points that a sheet does not count still tell when a level is due", () => {
  expect([levelWords(235, 1), levelWords(335, 1), levelWords(1000, 1), levelWords(400000, 20)]).toEqual([
    "That makes 235 XP in all: level 2 takes 300.",
    "That makes 335 XP in all: enough for level 2.",
    "That makes 1000 XP in all: enough for level 3.",
    "",
  ]);
  expect([experienceOf({ level: 3 }, 335), experienceOf({ level: 1 }, 335), experienceOf({ level: 3, xp: 5 })]).toEqual(
    [...[900, 335, 5]],
  );
});

test("characters come in as the Player app takes them", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { sheet } = PREGENS[1]!;
  expect(readCharacter(sheet)).toEqual({ ok: true, character: sheet });
  expect(readCharacter(JSON.stringify(sheet))).toEqual({ ok: true, character: sheet });
  for (const no of ["", "x", [], undefined, { weapons: 1, name: "A" }]) {
    expect(readCharacter(no)).toEqual({ ok: false, error: expect.stringMatching(/\.$/) });
  }
});

test("what an adventure changed goes home, once", async () => {
  const character = quickHero({ cls: "Fighter", race: "Human" });
  const row = (name: string, more: Partial<InventoryEntry> = {}): InventoryEntry => ({
    ...{ name, qty: 1, equipped: false, attuned: false, note: "", item: {}, ...more },
  });
  character.coins = { cp: 0, sp: 0, ep: 0, gp: 20, pp: 5 };
  character.inventory = [
    row("Potion of Healing"),
    row("Potion of Healing"),
    row("Shell"),
    row("Coin", { custom: true }),
  ];
  const adventure = emptyAdventure("The Stair");
  adventure.items.shell = { name: "Shell", text: "It hums." };
  adventure.items.coin = { name: "Coin", text: "" };
  const run = newRun(adventure, null, heroStats({ potions: { "Potion of Healing": { qty: 2, heal: "2d4+2" } } }), {
    seed: 1,
  });
  Object.assign(run.hero, { hp: 3, gold: -25, xp: 50, items: { shell: 1, coin: 2 } });
  run.hero.potions["Potion of Healing"]!.qty = 1;
  const before = structuredClone(character);

  const { character: back, changes } = returnToPlayer(character, run, adventure);
  expect(character).toEqual(before);
  expect(changes).toEqual([
    "Hit points: 3 of 12.",
    "Gold: -25 gp.",
    "XP earned: 50 (your Player sheet does not track XP; level up there when your table says so).",
    "Item: Shell.",
    "Item: Coin x2.",
    "Used: Potion of Healing.",
  ]);
  expect([back.hp.cur, back.coins.gp, back.coins.pp, goldOf(back)]).toEqual([3, 5, 4, 45]);
  expect(back.inventory).toEqual([
    row("Potion of Healing"),
    row("Shell"),
    row("Coin", { custom: true, qty: 3 }),
    row("Shell", { custom: true, note: "From The Stair: It hums." }),
  ]);
  adventure.items.shell.text = "It is silent.";
  const again = returnToPlayer({ ...back, coins: { ...back.coins } }, run, adventure).character.inventory;
  expect(again.filter(({ custom }) => custom).map(({ name, qty }) => `${name} ${qty}`)).toEqual([
    ...["Coin 5", "Shell 1", "Shell 1"],
  ]);
  expect((await derive(back)).inventory.at(-1)?.note).toBe("From The Stair: It hums.");
  Object.assign(run.hero, { hp: 12, gold: -99, xp: 0, items: {} });
  const poor = returnToPlayer({ ...character, coins: { cp: 0, sp: 50, ep: 0, gp: 20, pp: 2 }, xp: 10 }, run, adventure);
  expect([poor.character.hp.cur, poor.character.coins]).toEqual([null, { cp: 0, sp: 50, ep: 0, gp: 0, pp: 0 }]);
});
