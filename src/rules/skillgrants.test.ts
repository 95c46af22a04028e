import { expect, test } from "vitest";
import type { ClassRow, FeatRow, RaceRow, SubraceRow } from "../catalogue/rows";
import { contextOf, owedBy } from "./grants.fixture";
import {
  backgroundSkillChoice,
  duplicateFixedReplacement,
  featGrantChoices,
  profSkillSet,
  pseudoFeat,
  raceCantripChoice,
  raceCantripGrant,
  raceSkillChoice,
  raceSkillGrants,
  raceSkillOrChoice,
  subclassSkillChoices,
} from "./skillgrants";

const species = (...texts: string[]): RaceRow => ({
  name: "Elf",
  traits: texts.map((text, i) => ({ name: `Trait ${i}`, text })),
});

test.each([
  ["You have proficiency in the Perception skill.", ["perception"], {}],
  ["You gain proficiency in the Athletics and Acrobatics skills.", ["athletics", "acrobatics"], {}],
  ["You are proficient in the Sleight of Hand skill.", ["sleight of hand"], {}],
  ["You are considered proficient in the History skill.", [], {}],
  ["Whenever you rest, you gain proficiency in the Stealth skill.", [], {}],
  ["You have proficiency in the Insight, Perception, or Survival skill.", [], { "race:skill:or0": 3 }],
  ["You gain proficiency in two skills of your choice.", [], { "race:skill:0": 18 }],
  ["You have proficiency with 2 of the following skills of your choice: Arcana, Nature.", [], { "race:skill:0": 2 }],
  ["You gain proficiency in one skill of your choice until your next long rest.", [], {}],
  ["If you like, you gain proficiency in one skill of your choice at character creation.", [], { "race:skill:0": 18 }],
  ["You gain proficiency in one skill of your choice. You may swap it after a rest.", [], { "race:skill:0": 18 }],
])("%j gives %j and leaves %j", (text, fixed, pools) => {
  const race = species(text);
  expect(raceSkillGrants(race, null).race.fixed).toEqual(fixed);
  const owed = { ...owedBy(raceSkillChoice, { race }), ...owedBy(raceSkillOrChoice, { race }) };
  expect(Object.fromEntries(Object.values(owed).map(({ id, pool }) => [id, pool?.length]))).toEqual(pools);
});

test("a stranger's text of megabytes does not hold up the page", () => {
  const endless = species("You are proficient in the a ".repeat(200_000));
  expect(raceSkillGrants(endless, null).race).toEqual({ fixed: [], choices: [] });
});

test("a subrace's printing of a grant takes the place of its race's", () => {
  const race = species("You gain proficiency in two skills of your choice.");
  const subrace: SubraceRow = { ...species("You gain proficiency in one skill of your choice."), name: "Half" };
  expect(owedBy(raceSkillChoice, { race, subrace })).toMatchObject({
    "subrace:skill:0": { count: 1, sourceName: "Half Elf", poolNote: "From the Trait 0 trait.", step: "skills" },
  });
  // Fixed skills of both apply, and one that the subrace only repeats is given once.
  const keen = species("You have proficiency in the Perception skill.");
  const repeated = raceSkillGrants(keen, { ...keen, name: "Wood" });
  expect([repeated.race.fixed, repeated.subrace.fixed]).toEqual([["perception"], []]);
});

test("a trait that lists what the subraces offer hands out nothing itself", () => {
  const text = "You have proficiency in the Stealth skill.";
  const race: RaceRow = {
    name: "Elf",
    traits: [{ name: "Legacy", text }],
    subraces: [{ name: "Drow", traits: [{ name: "Legacy (Drow)", text }] }],
  };
  expect(raceSkillGrants(race, null).race.fixed).toEqual([]);
  expect(raceSkillGrants(race, race.subraces?.[0]).subrace.fixed).toEqual(["stealth"]);
});

test("a bonus cantrip is asked where the character has a step for it", () => {
  const race: RaceRow = { name: "Elf" };
  const text =
    "You know one cantrip of your choice from the wizard spell list. Intelligence is your spellcasting ability for it.";
  const subrace: SubraceRow = { name: "High", traits: [{ name: "Cantrip", text }] };
  const wizard: ClassRow = { name: "Wizard", spellcasting: { ability: "int" } };
  expect(owedBy(raceCantripChoice, { race, subrace, classes: [[wizard, 1]] })["subrace:cantrip:0"]).toMatchObject({
    count: 1,
    pool: null,
    step: "spells",
    label: "High Elf bonus cantrip from the wizard spell list",
    poolNote: "From the wizard spell list. Intelligence is your spellcasting ability for it.",
  });
  expect(raceCantripGrant(race, subrace, { name: "Barbarian" })?.step).toBe("race");
  const paladin: ClassRow = { name: "Paladin", spellcasting: { ability: "cha" }, table: { spell_slots: [[0], [2]] } };
  expect([1, 2].map((level) => raceCantripGrant(race, subrace, paladin, level)?.step)).toEqual(["race", "spells"]);
});

test("named cantrips are offered as the catalogue writes them", () => {
  const race = species(
    "You know one of the following cantrips of your choice: toll the dead, light, or sacred flame. Intelligence, Wisdom, or Charisma is your spellcasting ability for it.",
  );
  const grant = raceCantripGrant(race, null, null);
  expect(grant?.pool).toEqual(["Toll the Dead", "Light", "Sacred Flame"]);
  expect(grant?.note).toBe("Intelligence, Wisdom or Charisma is your spellcasting ability for it, your choice.");
});

test("backgrounds leave skills open, of a list or of all", () => {
  const poolOf = (skills: string[]) =>
    owedBy(backgroundSkillChoice, { bg: { name: "Spy", skills } })["background:skill:0"]?.pool?.length;
  expect([["choose 2 from deception, insight"], ["choose 1 from spycraft"], ["stealth"]].map(poolOf)).toEqual([
    2,
    18,
    undefined,
  ]);
});

const subclassed = (text: string, level = 3): ClassRow => ({
  name: "Bard",
  proficiencies: { skills: ["choose 2 from arcana, history, nature"] },
  subclasses: [{ name: "College of Lore", features: [{ name: "Bonus Proficiencies", level, text }] }],
});

test.each([
  ["you gain proficiency with three skills of your choice.", 3, 18],
  ["you gain proficiency with one skill of your choice from the Bard list.", 0, 0],
  ["you gain one skill of your choice from the skills available to fighters at level 1.", 1, 3],
  ["you gain proficiency in two of the following skills of your choice: Arcana, History, or Nature.", 2, 3],
  ["you gain proficiency in two of the following skills: Arcana and Juggling.", 0, 0],
  ["If you are already proficient in it, you gain proficiency in one of the following skills: Arcana, History.", 0, 0],
])("a subclass whose text reads %j leaves %i of %i skills", (text, count, pool) => {
  const owed = owedBy(subclassSkillChoices, { classes: [[subclassed(text), 3, "College of Lore"]] });
  const choice = owed["subclass:skill:college of lore:bonus proficiencies"];
  expect([choice?.count ?? 0, choice?.pool?.length ?? 0]).toEqual([count, pool]);
  expect(owedBy(subclassSkillChoices, { classes: [[subclassed(text), 2, "College of Lore"]] })).toEqual({});
});

test("what two sources give is replaced by another of its kind", () => {
  const fixedDup = [{ kind: "skill" as const, name: "sleight of hand", key: "sleight of hand", from: ["Elf", "Spy"] }];
  expect(owedBy(duplicateFixedReplacement, { fixedDup })["dup:skill:sleight of hand"]).toMatchObject({
    count: 1,
    sourceName: "Spy (replacing Sleight Of Hand)",
    label: "Elf and Spy both give Sleight Of Hand - choose another skill",
  });
});

test.each([
  ["Dark Gift feat of your choice", { word: "dark gift", category: "DG" }],
  ["*an Origin feat of your choice*", { word: "origin", category: "O" }],
  ["feat of your choice", { word: "", category: "" }],
  ["Defeat of your choice", null],
  ["Alert", null],
])("the feat list's %j is the grant %j", (name, grant) => {
  expect(pseudoFeat(name)).toEqual(grant);
});

test("a feat granted in words is asked once", () => {
  const feats: FeatRow[] = ["Origin feat of your choice", "an Origin feat of your choice", "Musician"].map((name) => ({
    name,
  }));
  const owed = Object.values(owedBy(featGrantChoices, { feats }));
  expect(owed.map(({ id, count, label }) => [id, count, label])).toEqual([
    ["feat:pseudo:origin", 1, "Your feat grant: an Origin feat of your choice"],
    ["feat:Musician:instrument:0", 3, "Musician: three Musical Instruments of your choice"],
  ]);
});

test("any skill stored as a pick counts as proficient", () => {
  const choices = { "gone:skill:0": ["Arcana"], "class:tool:0": ["Smith's Tools"] };
  expect([...profSkillSet(contextOf({ ch: { choices }, skills: ["stealth"] }))]).toEqual(["stealth", "arcana"]);
});
