// What is offered to whom, over the rules as they ship.
import { expect, test, vi } from "vitest";
import { type Hero, heroSheet, spells } from "../../../../tests/heroes";
import type { CharacterRecord } from "../../../character/types";
import { spellOption } from "../../../combat/spelloptions";
import { upcastOption } from "../../../combat/upcast";
import type { Sheet } from "../../../rules/types";
import { atWill } from "./atwill";
import { castLevelOf, rememberCastLevel, spellRolls } from "./dice";
import { castLevelChoices, freeCasts, type SpellSheet, slotPools } from "./slots";

const app: { char: CharacterRecord | null } = { char: null };
vi.mock("../app/app", () => ({
  get char() {
    return app.char;
  },
}));

const wise = { str: 10, dex: 10, con: 10, int: 18, wis: 16, cha: 14 };

/** A hero that is open, and its sheet. */
function openHero(hero: Hero, more: Partial<CharacterRecord> = {}): Sheet {
  const s = heroSheet({ base: wise, ...hero });
  Object.assign(s.char, { id: `${hero.mix} ${hero.edition}` }, more);
  app.char = s.char;
  return s;
}

const row = (name: string, s: Sheet) => spells(name, s.char.edition === "one" ? "one" : "classic")!;

/** The levels that a spell can be cast at, with the slots left of each. */
const levels = (name: string, s: Sheet) =>
  castLevelChoices(row(name, s), s).map(({ level, left, kind }) => `${kind} ${level}: ${left}`);

test.each<[string, Hero, Partial<CharacterRecord>, string, string[]]>([
  [
    "a wizard's higher slots",
    { mix: "Wizard 9" },
    { slots: [4, 3, 3, 1, 0, 0, 0, 0, 0] },
    "Fireball",
    ["table 4: 2", "table 5: 1"],
  ],
  ["nothing above what is left", { mix: "Wizard 1" }, { slots: [2, 0, 0, 0, 0, 0, 0, 0, 0] }, "Sleep", []],
  ["a warlock's pact slots", { mix: "Warlock 5" }, { slots: [0, 0, 1, 0, 0, 0, 0, 0, 0] }, "Hex", ["pact 3: 1"]],
  [
    "two pools side by side",
    { mix: "Wizard 3 / Warlock 2" },
    { slots: [1], pactSlots: [1] } as Partial<CharacterRecord>,
    "Charm Person",
    ["table 1: 3", "table 2: 2", "pact 1: 1"],
  ],
  ["a damaged count", { mix: "Wizard 1" }, { slots: [-2] }, "Sleep", ["table 1: 2"]],
])("slots: %s", (_, hero, spent, spell, choices) => {
  expect(levels(spell, openHero(hero, spent))).toEqual(choices);
});

test("a mix says where its slots come from", () => {
  const notes = (mix: string) => slotPools(openHero({ mix })).map(({ label, note }) => [label, note]);
  expect(notes("Wizard 3 / Cleric 2")).toEqual([
    ["Spell slots", "One pool for every class in the mix, from the multiclass spellcaster table at caster level 5."],
  ]);
  expect(notes("Paladin 2 / Warlock 5")).toEqual([
    ["Spell slots", ""],
    ["Pact slots", "Warlock 5 · 2 slots of 3rd level, all back on a short rest."],
  ]);
});

/** The ways to cast a spell without a slot that a grant of the sheet gives. */
function free(name: string, s: Sheet): string[] {
  const grant = s.grantCasting.find((one) => one.spells.some((spell) => spell.name === name));
  const casting = grant && {
    ...grant,
    ritualCaster: false,
    feat: grant.key,
    grant: grant.spells.find((one) => one.name === name),
  };
  const sheet: SpellSheet = casting ? { ...s, casting } : s;
  return freeCasts(row(name, s), name, sheet).map(
    ({ max, left, back, ritual, level }) =>
      `${ritual ? "ritual" : max ? `${left} of ${max}, ${back}` : "at will"}, level ${level}`,
  );
}

test.each<[string, Hero, string, string[]]>([
  [
    "a 2014 tiefling's rebuke, at the 2nd level",
    { mix: "Fighter 5", race: "Tiefling" },
    "Hellish Rebuke",
    ["1 of 1, long, level 2"],
  ],
  [
    "a druid's Speak with Animals is prepared, and takes a slot",
    { mix: "Druid 3", edition: "one" },
    "Speak with Animals",
    [],
  ],
  [
    "a warlock's patron answers once",
    { mix: "Warlock 9", edition: "one" },
    "Contact Other Plane",
    ["1 of 1, long, level 5"],
  ],
])("without a slot: %s", (_, hero, spell, ways) => {
  expect(free(spell, openHero(hero))).toEqual(ways);
});

/** What a spell rolls, after a cast at that level. */
function rolls(name: string, s: Sheet, cast = 0): string[] {
  if (cast) rememberCastLevel(name, cast);
  const { rolls: list, notes } = spellRolls(row(name, s), name, s);
  return [...list.map(({ expr, kind, label }) => `${kind} ${expr} ${label}`), ...notes];
}

test.each<[string, Hero, string, number, string[]]>([
  ["its printed dice", { mix: "Wizard 5" }, "Fireball", 0, ["damage 8d6 Fireball fire"]],
  [
    "the dice of the level cast",
    { mix: "Wizard 9" },
    "Fireball",
    5,
    ["damage 10d6 Fireball fire (level 5)", "last cast at level 5"],
  ],
  [
    "what a feature adds to them",
    { mix: "Wizard 10 (School of Evocation)", base: { int: 18 } as never },
    "Fireball",
    0,
    ["damage 8d6+4 Fireball fire"],
  ],
  [
    "darts keep their dice",
    { mix: "Wizard 5" },
    "Magic Missile",
    3,
    ["damage 1d4+1 Magic Missile force (level 3, dice as printed)", "last cast at level 3"],
  ],
  [
    "hit points that fall asleep, raised",
    { mix: "Wizard 5" },
    "Sleep",
    3,
    ["spell 9d8 Sleep (level 3)", "last cast at level 3"],
  ],
  [
    "the acid of the next turn, raised",
    { mix: "Wizard 5" },
    "Acid Arrow",
    3,
    ["damage 5d4 Acid Arrow acid (level 3)", "spell 3d4 Acid Arrow (level 3)", "last cast at level 3"],
  ],
  [
    "a cantrip grows with the character",
    { mix: "Fighter 6 / Wizard 5" },
    "Fire Bolt",
    0,
    ["damage 3d10 Fire Bolt fire"],
  ],
  [
    "beams stay as they are",
    { mix: "Warlock 11" },
    "Eldritch Blast",
    0,
    ["damage 1d10 Eldritch Blast force (one beam)", "3 beams - an attack roll and damage for each"],
  ],
  [
    "healing with the modifier, raised",
    { mix: "Cleric 5" },
    "Cure Wounds",
    3,
    ["heal 3d8+3 Cure Wounds healing (level 3)", "last cast at level 3"],
  ],
  [
    "healing without a modifier",
    { mix: "Cleric 5", edition: "one" },
    "Prayer of Healing",
    0,
    ["heal 2d8 Prayer of Healing healing"],
  ],
  [
    "equal dice of two types",
    { mix: "Cleric 9" },
    "Flame Strike",
    0,
    ["damage 4d6 Flame Strike fire", "damage 4d6 Flame Strike radiant"],
  ],
  [
    "what a cantrip adds to a weapon",
    { mix: "Wizard 11", edition: "one" },
    "True Strike",
    0,
    ["spell 2d6 True Strike"],
  ],
  [
    "temporary hit points, raised",
    { mix: "Wizard 5" },
    "False Life",
    3,
    ["spell 1d4+14 False Life (level 3)", "last cast at level 3"],
  ],
  [
    "a smite's die against fiends, at any level",
    { mix: "Paladin 9", edition: "one" },
    "Divine Smite",
    2,
    ["damage 3d8 Divine Smite radiant (level 2)", "spell 1d8 Divine Smite", "last cast at level 2"],
  ],
  ["a weapon's new die", { mix: "Druid 5", edition: "one" }, "Shillelagh", 0, ["spell 1d10 Shillelagh"]],
])("dice: %s", (_, hero, spell, cast, expected) => {
  expect(rolls(spell, openHero(hero), cast)).toEqual(expected);
});

test("the level of a cast is forgotten with the character", () => {
  const s = openHero({ mix: "Wizard 9" });
  rememberCastLevel("Fireball", 5);
  openHero({ mix: "Wizard 7" });
  expect(castLevelOf("Fireball")).toBe(0);
  expect(rolls("Fireball", s)).toEqual(["damage 8d6 Fireball fire"]);
});

test.each([
  ["Fog Cloud", "classic", 3, "60-foot radius"],
  ["Bestow Curse", "one", 5, "no concentration"],
  ["Bestow Curse", "one", 4, "With a slot of level 4, you can concentrate on the spell…"],
  ["Major Image", "one", 4, "no concentration"],
  ["False Life", "one", 2, "2d4+9 temporary hit points"],
] as const)("a higher slot: %s (%s) at level %d", (name, edition, level, says) => {
  const s = openHero({ mix: "Wizard 9", edition });
  const choice = castLevelChoices(row(name, s), s).find((one) => one.level === level);
  expect(choice?.label.replace(/^.*left\) - /, "")).toBe(says);
});

test("in a fight, too, a higher slot widens an area and frees its caster's mind", () => {
  const s = openHero({ mix: "Wizard 9" });
  const cast = (name: string, level: number) =>
    upcastOption(spellOption(name, row(name, s), "action", 0, 15), level, row(name, s));
  expect(cast("Fog Cloud", 3)).toMatchObject({ area: { shape: "circle", ft: 60 }, concentration: true });
  expect([cast("Bestow Curse", 4), cast("Bestow Curse", 5)].map((one) => one.concentration)).toEqual([true, undefined]);
});

test("an invocation that casts at will gives its spell with the Warlock's numbers", () => {
  const given = (...names: string[]) =>
    atWill(heroSheet({ mix: "Warlock 5", edition: "one", choices: { "class:optfeat:warlock:ei": names } }));
  expect(given("Fiendish Vigor", "Agonizing Blast")).toMatchObject([
    { title: "Fiendish Vigor", abil: "cha", spells: [{ name: "False Life", use: "will" }] },
  ]);
});
