import { expect, test } from "vitest";
import { blankCharacter } from "../../character/record";
import { buildSheet, startGearKey, validate } from "../sheet";
import { race, type Someone, scores, sheetOf } from "../sheet.fixture";
import type { BuildIssue, Sheet } from "../types";

const NOTHING = { classes: [], races: [], feats: [], backgrounds: [], optfeatures: [] };

/** The messages of the issues on one step. */
const told = (step: BuildIssue["step"], who: Someone, more: Parameters<typeof sheetOf>[1] = {}) =>
  sheetOf(who, more)
    .issues.filter((issue) => issue.step === step)
    .map((issue) => issue.msg);

test("a blank character owes everything, in order", () => {
  const ch = blankCharacter();
  const owed = [
    "No name yet.",
    "No species/race chosen.",
    "No class chosen.",
    "6 ability score(s) still unassigned.",
    "No background chosen.",
    "Skills come with a class.",
    "No gear chosen yet.",
  ];
  const messages = () => buildSheet(ch, NOTHING).issues.map((issue) => issue.msg);
  expect(messages()).toEqual([...owed, "Origin: 2 languages still to choose."]);
  ch.edition = "classic";
  expect(messages()).toEqual(owed);
  expect(validate(ch, {} as Sheet)).toHaveLength(owed.length); // of a sheet that lacks its lists
});

test("ability scores by the way they were set", () => {
  const tell = (scoreMode: Someone["scoreMode"], ...[str, dex, con, int, wis, cha]: (number | null)[]) =>
    told("abilities", {
      scoreMode,
      base: { str, dex, con, int, wis, cha } as never,
      rolledScores: [14, 12, 11, 10, 9, 8],
    });
  const wrong = "A score is not one of the values rolled, or a value is used twice.";
  const cases: [got: string[], want: string[]][] = [
    [tell("array", 15, 14, 13, 12, 10, 8), []],
    [tell("array", 15, 14, 13, 12, 10, 10), ["The standard array uses each value once."]],
    [tell("array", 15, 14, 13, 12, 10, null), ["1 ability score(s) still unassigned."]],
    [tell("array", 18, 14, 13, 12, 10, 8), ["A score is not a standard array value."]],
    [tell("pointbuy", 15, 15, 15, 8, 8, 8), []],
    [tell("pointbuy", 15, 15, 15, 15, 8, 8), ["Point buy is over budget (36 of 27)."]],
    [tell("pointbuy", 8, 8, 8, 8, 8, 8), ["27 point-buy points unspent."]],
    [tell("pointbuy", 14, 14, 14, 13, 8, 8), ["1 point-buy point unspent."]],
    [tell("pointbuy", 16, 8, 8, 8, 8, 8), ["Point buy runs 8–15."]],
    [tell("roll", 14, 14, 12, 11, 10, 9), [wrong]],
    [tell("roll", 14, null, 12, 11, 10, 9), ["1 rolled score(s) still to place."]],
    [tell("manual", 3, 30, 10, 10, 10, 10), []],
  ];
  for (const [got, want] of cases) expect(got).toEqual(want);
  expect(told("abilities", { scoreMode: "roll", rolledScores: [14] })).toEqual(["The six scores are not rolled yet."]);
});

test("subclasses and multiclass minimums go by each class's own level", () => {
  const issues = (who: Someone) => told("class", who).filter((msg) => /subclass|Multiclassing/.test(msg));
  const able = scores(13, 13, 13, 13, 13, 13);
  expect(
    issues({
      classes: [
        ["Fighter", 2],
        ["Cleric", 1],
      ],
      base: able,
    }),
  ).toEqual(["No subclass for Cleric, which chooses one at its level 1 - this character has 1."]);
  expect(issues({ classes: [["Fighter", 3]] })).toEqual(["No subclass, and Fighter chooses one at level 3."]);

  const mix: Someone = {
    classes: [
      ["Monk", 1],
      ["Wizard", 1],
    ],
    base: scores(10, 13, 10, 12, 9, 10),
  };
  const inventory = [
    {
      name: "Headband",
      qty: 1,
      equipped: true,
      attuned: false,
      note: "",
      item: { text: "Your Intelligence score is 19" },
    },
  ];
  expect(issues({ ...mix, inventory })).toEqual([
    "Multiclassing: Monk is this character's first class and needs DEX 13 and WIS 13 as well; it has WIS 9.",
    "Multiclassing into Wizard needs INT 13; this character has INT 12.",
  ]);
  expect(issues({ ...mix, multiclassWaived: ["wizard", "monk"] })).toEqual([]);
});

test("a required subrace is asked for by the species' own word", () => {
  const elf = race("Elf", { edition: "one", subraces: [{ name: "Drow Lineage" }, { name: "High Lineage", ua: true }] });
  expect(told("race", { race: "Elf" }, { races: [elf] })).toEqual([
    "Elf has 1 lineage (1 unreleased, hidden) and none is chosen.",
  ]);
});

test("class skills", () => {
  const skills = (...picked: string[]) => told("skills", { classes: [["Cleric", 1]], skills: picked });
  expect(skills("insight")).toEqual(["1 class skill proficiency still to pick."]);
  expect(skills("insight", "stealth")).toEqual(["1 class skill pick(s) not on the Cleric list."]);
  expect(skills("insight", "history", "religion")).toEqual(["More class skills picked than Cleric allows (3 of 2)."]);
  const priest = { name: "Priest", skills: ["insight"] };
  expect(
    told("skills", { classes: [["Cleric", 1]], skills: ["insight"], background: "Priest" }, { backgrounds: [priest] }),
  ).toEqual(["Insight is now granted by Priest, so that class pick adds nothing."]);

  const scholar = { name: "Scholar", skills: ["history", "insight", "religion"] }; // all that a cleric can choose
  expect(told("skills", { classes: [["Cleric", 1]], background: "Scholar" }, { backgrounds: [scholar] })).toEqual([]);
});

test("gear is asked for until the build is finished", () => {
  const startGear = { summary: "", cls: "Wizard", background: "Sage", items: [], gp: 0, boughtWithGold: false };
  const gear = (more: Someone) => told("gear", more);
  expect(startGearKey({ cls: "Fighter", background: "Soldier" } as never)).toBe("Fighter||Soldier|");
  const stale = ["Your starting equipment was taken for Wizard · Sage."];
  expect(gear({ shield: true, startGear: { ...startGear, key: "Wizard||Sage|" } })).toEqual(stale);
  expect(gear({ gearChosen: true, startGear: { ...startGear, key: "Fighter|||" } })).toEqual([]);
  expect(gear({ build: { done: true }, startGear: { ...startGear, key: "Wizard||Sage|" } })).toEqual([]);
});

test("a single caster is judged by its lists, a mix class by class", () => {
  const names = (n: number) => Array.from({ length: n }, (_, i) => `Spell ${i}`);
  const spells = (cantrips: number, prepared: number, book: number) => ({
    ...blankCharacter().spells,
    cantrips: names(cantrips),
    prepared: names(prepared),
    book: names(book),
  });
  const wizard = (level: number, own: ReturnType<typeof spells>) =>
    told("spells", {
      classes: [
        ["Fighter", 5],
        ["Wizard", level],
      ],
      spells: own,
    });
  expect(wizard(3, spells(3, 3, 8))).toEqual(["Spellbook holds 8 of 10 spells."]);
  expect(wizard(3, spells(4, 2, 12))).toEqual([
    "Too many cantrips (4 of 3).",
    "1 prepared spell(s) still to choose.",
    "Spellbook holds 12 spells, over the 10 a level 3 wizard starts with.",
  ]);
  const unwritten = { ...spells(3, 3, 10), prepared: ["Spell 0", "Aid", "Bane"] };
  expect(wizard(3, unwritten)).toEqual(["Aid, Bane are prepared but not in your spellbook."]);

  expect(
    told("spells", {
      classes: [
        ["Cleric", 3],
        ["Wizard", 2],
      ],
    }),
  ).toEqual([
    "Cleric: 3 cantrip(s) still to choose.",
    "Cleric: 3 prepared spell(s) still to choose.",
    "Wizard: 3 cantrip(s) still to choose.",
    "Wizard: 2 prepared spell(s) still to choose.",
    "Wizard: spellbook holds 0 of 8 spells.",
  ]);
});

test("feats and the species' feat", () => {
  const nomad = race("Nomad", { traits: [{ name: "Versatile", text: "You gain an Origin feat." }] });
  const feats = (...held: string[]) => told("feats", { race: "Nomad", feats: held }, { races: [nomad] });
  expect(feats()).toEqual(["Your Nomad grants a feat and none is chosen."]);
  expect(feats("Skilled", "Magic Initiate")).toEqual([
    "Magic Initiate is a second feat at level 1, and your Nomad grants one.",
    "Skilled: 3 more skills or tools still to choose.",
    "Magic Initiate: no spell list chosen.",
  ]);
  const guard = { name: "Guard", feats: ["Alert"] };
  expect(
    told("feats", { race: "Nomad", background: "Guard", feats: ["Alert"] }, { races: [nomad], backgrounds: [guard] }),
  ).toEqual(["Alert is already yours from Guard, so the feat that your Nomad grants is wasted."]);
  const again = { name: "Magic Initiate", text: "You can take this feat more than once." };
  const acolyte = { name: "Acolyte", feats: ["Magic Initiate; Cleric"] };
  expect(
    told(
      "feats",
      { race: "Nomad", background: "Acolyte", feats: ["Magic Initiate"] },
      { races: [nomad], backgrounds: [acolyte], feats: [again] },
    ),
  ).not.toContainEqual(expect.stringContaining("wasted"));

  const background = { name: "Scout", skills: ["stealth"], tools: ["Thieves' Tools"] };
  const featSkills = { Skilled: ["stealth", "arcana", "Thieves' Tools"] };
  const scout = { race: "Nomad", background: "Scout", feats: ["Skilled"], featSkills };
  expect(told("feats", scout, { races: [nomad], backgrounds: [background] })).toEqual([
    "Skilled: Stealth is already known from Scout, so this pick is wasted.",
    "Skilled: Thieves' Tools is already known from Scout, so this pick is wasted.",
  ]);
});
