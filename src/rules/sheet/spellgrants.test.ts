import { expect, test } from "vitest";
import type { GrantBlock } from "../../catalogue/rows";
import { feat, race, type Someone, scores, sheetOf } from "../sheet.fixture";
import { grantFilterWords, spellMatchesGrant } from "./grantfilter";
import { raceGrantFeat, raceGrantsFeat, unaccountedFeats } from "./racefeat";

test("a grant's filter, in words and on spells", () => {
  const words = {
    "level=1|school=E;D": "Enchantment or Divination 1st-level spell",
    "level=0|class=Wizard": "Wizard cantrip",
    "level=1|components=ritual": "1st-level ritual spell",
    "level=0|components & miscellaneous=ritual": "cantrip with the ritual tag",
    "level=1;2|spell attack=x": "spell of level 1/2 that needs an attack roll",
    "nonsense|=x|school=": "spell",
  };
  for (const [filter, text] of Object.entries(words)) expect(grantFilterWords(filter)).toBe(text);
  const sleep = { name: "Sleep", level: 1, school: "Enchantment", classes: ["Wizard"], ritual: false };
  const fits = ["level=1|school=E;D", "class=wizard", "", "level=0", "components=ritual", "spell attack=y"];
  expect(fits.map((filter) => spellMatchesGrant(sleep, filter))).toEqual([true, true, true, false, false, false]);
  expect(spellMatchesGrant(null, "")).toBe(false);
});

// ---------------------------------------------------------------- feats

const choiceOf = (who: Someone, more: Parameters<typeof sheetOf>[1] = {}) => sheetOf(who, more).featChoices[0];

test("Magic Initiate draws on a class's list", () => {
  const spells = { list: "Wizard", cantrips: ["Light", "Mending", "Message"], spells: ["Sleep"] };
  const acolyte = { name: "Acolyte", edition: "one" as const, feats: ["Magic Initiate; Cleric"] };
  const granted = { edition: "one" as const, background: "Acolyte", featSpells: { "Magic Initiate": spells } };
  expect(choiceOf(granted, { backgrounds: [acolyte] })).toMatchObject({
    from: "background",
    listFixed: true,
    list: "Cleric",
    ability: "wis",
    abilityDefaulted: true,
    cantrips: [], // those were a Wizard's
  });
  const chosen = {
    feats: ["Magic Initiate"],
    featSpells: { "Magic Initiate": { ...spells, ability: "cha" as const } },
  };
  expect(choiceOf(chosen)).toMatchObject({ list: "Wizard", ability: "int", cantrips: ["Light", "Mending"] });
  expect(choiceOf({ ...chosen, edition: "one" })).toMatchObject({ ability: "cha" });
  expect(sheetOf({ ...chosen, base: scores(10, 10, 10, 16, 10, 10) }).featCasting).toMatchObject({ dc: 13, atk: 5 });
});

test("Magic Initiate is held once for each list, with picks of its own", () => {
  const again = feat("Magic Initiate", { edition: "one", text: "You can take this feat more than once." });
  const more = {
    feats: [again],
    backgrounds: [{ name: "Acolyte", edition: "one" as const, feats: ["Magic Initiate; Cleric"] }],
  };
  const cleric = { list: "Cleric", cantrips: ["Guidance", "Light"], spells: ["Bless"] };
  const wizard = { list: "Wizard", cantrips: ["Fire Bolt", "Mending"], spells: ["Sleep"] };
  const who = (featSpells: Someone["featSpells"], feats = ["Magic Initiate"]) =>
    sheetOf({ edition: "one", background: "Acolyte", feats, featSpells }, more);
  const held = (s: ReturnType<typeof who>) =>
    s.featChoices.map((one) => one.kind === "spells" && [one.at, one.list, ...one.spells]);

  expect(held(who({ "Magic Initiate": cleric }, []))).toEqual([["Magic Initiate", "Cleric", "Bless"]]);
  // Taken again: what was picked before stays the background's.
  expect(held(who({ "Magic Initiate": cleric }))).toEqual([
    ["Magic Initiate", ""],
    ["Magic Initiate", "Cleric", "Bless"],
  ]);
  const both = who({ "Magic Initiate": wizard, "Magic Initiate; Cleric": cleric });
  expect(held(both)).toEqual([
    ["Magic Initiate", "Wizard", "Sleep"],
    ["Magic Initiate; Cleric", "Cleric", "Bless"],
  ]);
  expect(both.featCasting?.spells).toEqual(["Sleep"]);
  expect(both.grantCasting).toMatchObject([
    { title: "Magic Initiate (Cleric)", abil: "wis", spells: [{ name: "Bless" }] },
  ]);
  expect(held(who({ "Magic Initiate; Cleric": cleric }, []))).toEqual([["Magic Initiate; Cleric", "Cleric", "Bless"]]);
});

test("a college comes from a student's background or is chosen", () => {
  const student = { name: "Lorehold Student", feats: ["Strixhaven Initiate"] };
  const college = { listWord: "college", spellLists: ["Cleric", "Wizard"] };
  const fixed = choiceOf({ background: student.name }, { backgrounds: [student] });
  expect(fixed).toMatchObject({ ...college, listFixed: true, list: "Lorehold" });
  expect(choiceOf({ feats: ["Strixhaven Initiate"] })).toMatchObject({ listFixed: false, list: "", cantripNames: [] });
});

test("a feat's own spells are cast with the ability that it raised", () => {
  const fey = (more: Someone) => sheetOf({ feats: ["Fey-Touched"], base: scores(10, 10, 10, 10, 12, 14), ...more });
  const open = fey({});
  expect(open.featChoices[0]).toMatchObject({
    grant: { missing: 1, missingWords: ["1 Enchantment or Divination 1st-level spell"], ability: null },
  });
  expect(open.grantCasting).toMatchObject([{ title: "Fey-Touched", abil: "cha", abilUnset: true, dc: 12 }]);
  const done = fey({
    abilityPicks: { "feat:Fey-Touched": [{ wis: 1 }] },
    featSpells: { "Fey-Touched": { picks: { 1: ["Sleep", "Bless"] } } },
  });
  expect(done.grantCasting).toMatchObject([{ abil: "wis", abilUnset: false, atk: 3 }]);
  expect(done.grantCasting[0]?.spells.map((spell) => spell.name)).toEqual(["Misty Step", "Sleep"]);
});

// ---------------------------------------------------------------- species and the book

test("a species' spells wait for its option, its ability and the level", () => {
  const block = (name: string): GrantBlock => ({
    name,
    ability: ["int", "wis"],
    spells: [
      { name: "Light", cantrip: true },
      { name: "Fog Cloud", lv: 3 },
      { from: ["Sleep", "Charm Person"], count: 2 },
      { choose: "level=2", lv: 5 },
    ],
  });
  const elf = race("Elf", { spell_grants: [block("Drow"), block("High")] });
  const grant = (raceSpells: Someone["raceSpells"]) => sheetOf({ race: "Elf", raceSpells }, { races: [elf] });
  const open = grant({ block: "Moon" });
  expect(open.raceGrant).toMatchObject({ needBlock: true, missingWords: ["which option it grants"], fixed: [] });
  expect(open.grantCasting).toEqual([]);
  const s = grant({ block: "High", ability: "wis", picks: { 2: ["Fireball", "Sleep"] } });
  expect(s.raceGrant).toMatchObject({
    ability: "wis",
    missingWords: ["1 spell"],
    later: [{ name: "Fog Cloud", lv: 3 }],
  });
  expect(s.grantCasting).toMatchObject([{ title: "Elf (High)", cantrips: ["Light"], spells: [{ name: "Sleep" }] }]);

  const luck = race("Elf", { spell_grants: [{ ...block("Drow"), ability: "luck" as never }] });
  expect(sheetOf({ race: "Elf" }, { races: [luck] }).grantCasting).toMatchObject([{ abil: "int", dc: 10 }]);
});

test("a spell that a trait keeps prepared is held from level 1, and a bonus cantrip is asked for once", () => {
  const gnome = race("Gnome", {
    traits: [
      { name: "Tongue", text: "You always have the Speak with Animals spell prepared." },
      {
        name: "Cantrip",
        text: "You know one cantrip of your choice from the wizard spell list. Intelligence is your spellcasting ability for it.",
      },
    ],
    spell_grants: [{ spells: [{ name: "Speak with Animals", lv: 3 }, { choose: "level=0|class=Wizard" }] }],
  });
  const s = sheetOf({ race: "Gnome", choices: { "race:cantrip:0": ["Light"] } }, { races: [gnome] });
  expect(s.raceGrant).toMatchObject({
    missing: 0,
    missingWords: [],
    picks: [],
    bonusCantrips: ["Light"],
    ability: "int",
  });
  expect(s.grantCasting).toMatchObject([{ cantrips: ["Light"], spells: [{ name: "Speak with Animals" }] }]);
});

test("the Book of Shadows opens at the Warlock level of its pact", () => {
  const tome = (id: string, level: number) =>
    sheetOf({ classes: [["Warlock", level]], choices: { [`class:optfeat:warlock:${id}`]: ["Pact of the Tome"] } })
      .tomeGrant;
  expect(tome("pb", 2)).toBe(null);
  expect(tome("pb", 3)?.missingWords).toEqual(["3 cantrips"]);
  expect(tome("pb", 3)?.picks).toMatchObject([{ lv: 1, castAt: null, use: null }]);
  expect(tome("ei", 1)?.missingWords).toEqual(["3 cantrips", "2 1st-level ritual spells"]);

  // A level down leaves the picks of the level above.
  const invocations = { name: "Eldritch Invocations", type: "EI", level_counts: [1, 3] };
  const pick = (level: number) =>
    sheetOf(
      {
        classes: [["Warlock", level]],
        choices: { "class:optfeat:warlock:ei": ["Devil's Sight", "Pact of the Tome"] },
      },
      {
        classes: [{ name: "Warlock", optional_progression: [invocations] }],
        optfeatures: ["Devil's Sight", "Pact of the Tome"].map((name) => ({ name, type: "EI" })),
      },
    ).tomeGrant;
  expect([!!pick(1), !!pick(2)]).toEqual([false, true]);
});

test("class features add spells to what is always prepared, with free casts", () => {
  const paladin = {
    name: "Paladin",
    edition: "one" as const,
    spellcasting: { ability: "cha" as const, progression: "half" as const, prepared_progression: [2, 3] },
    table: { spell_slots: [[2], [2]] },
    features: [{ name: "Paladin's Smite", level: 2, text: "You always have the Divine Smite spell prepared." }],
  };
  const s = sheetOf({ edition: "one", classes: [["Paladin", 2]] }, { classes: [paladin] });
  expect(s.casting?.granted).toMatchObject([{ name: "Divine Smite", from: "Paladin's Smite", classGrant: true }]);
  expect(s.classFreeCasts).toEqual([
    {
      spell: "Divine Smite",
      feature: "Paladin's Smite",
      cls: "Paladin",
      max: 1,
      back: "long",
      key: "class:Paladin's Smite:Divine Smite",
    },
  ]);
});

// ---------------------------------------------------------------- the species' feat

test("the feat that a species grants is told from those taken elsewhere", () => {
  const grants = (text: string) => raceGrantsFeat(race("Human", { traits: [{ name: "Versatile", text }] }));
  expect(
    ["You gain an Origin feat of your choice.", "You gain one feat.", "A featherweight gain."].map(grants),
  ).toEqual([true, true, false]);
  const feats = ["Alert", "Lucky", "Tough"];
  const who = (more: object) =>
    ({ feats, choices: {}, levelLog: { 4: { cls: "Fighter", feat: "Alert" } }, ...more }) as never;
  expect([raceGrantFeat(who({})), unaccountedFeats(who({}))]).toEqual(["Lucky", ["Tough"]]);
  const stored = who({ choices: { "race:featgrant": ["Tough"], "feat:pseudo:origin": ["Lucky"] } });
  expect([raceGrantFeat(stored), unaccountedFeats(stored)]).toEqual(["Tough", []]);
  expect(
    sheetOf({ feats: ["Skilled"], featSkills: { Skilled: ["arcana", "Drum"] } }, { feats: [feat("Skilled")] }),
  ).toMatchObject({
    skillProf: { arcana: true },
    toolProf: { Drum: true },
  });
});
