import { expect, test } from "vitest";
import type { ClassRow, FeatRow, RaceRow } from "../catalogue/rows";
import { owedBy } from "./grants.fixture";
import {
  backgroundToolLang,
  classFixedLanguages,
  classLanguageChoice,
  classToolChoice,
  featPool,
  featToolChoice,
  multiclassProfChoices,
  originLanguages,
  parseClassToolGrant,
  parseLanguageGrant,
  parseToolGrant,
  raceLanguageChoice,
  raceLanguageGrant,
  raceToolChoice,
  setFeatPool,
} from "./toolgrants";

/** A reading in one line: names given, then for each choice its kind, its count and the size of its pool. */
const inShort = ({ fixed, choices }: ReturnType<typeof parseToolGrant>) =>
  [...fixed, ...choices.map(({ kind, count, pool }) => `${count} ${kind} of ${pool.length}`)].join(", ");

test.each([
  ["calligrapher's supplies", "Calligrapher's Supplies"],
  ["gaming set", "1 tool of 4"],
  ["anyMusicalInstrument", "1 instrument of 10"],
  ["Any Three", "3 tool of 37"],
  ["choose 1 from smith's tools, brewer's supplies, mason's tools.", "1 tool of 3"],
  ["choose 2 from gaming set, musical instrument, thieves' tools", "2 tool of 15"],
  ["pick one from musical instrument, musical instruments", "1 instrument of 10"],
])("tools worded %j are read as %s", (phrase, meaning) => {
  expect(inShort(parseToolGrant([phrase]))).toBe(meaning);
});

test.each([
  ["common", "Common"],
  ["any 2 standard", "2 language of 7"],
  ["any one exotic", "1 language of 8"],
  ["any five", "5 language of 7"],
  ["choose 1 from elvish, other, sylvan", "1 language of 15"],
  ["choose 1 from elvish, sylvan", "1 language of 2"],
])("languages worded %j are read as %s", (phrase, meaning) => {
  expect(inShort(parseLanguageGrant([phrase]))).toBe(meaning);
});

test.each([
  ["thieves' tools", "Thieves' Tools"],
  ["three musical instruments of your choice", "3 instrument of 10"],
  ["Choose one type of Artisan's Tools or Musical Instrument", "1 tool of 27"],
  ["any one type of artisan's tools or any one musical instrument of your choice", "1 tool of 27"],
  ["a horse of your choice", ""],
])("class tools worded %j are read as %s", (phrase, meaning) => {
  expect(inShort(parseClassToolGrant([phrase]))).toBe(meaning);
});

test("backgrounds number their choices by kind", () => {
  const bg = {
    name: "Entertainer",
    tools: ["musical instrument", "gaming set", "any 1"],
    languages: ["any 2 standard"],
  };
  const owed = owedBy(backgroundToolLang, { bg });
  expect(Object.keys(owed)).toEqual([
    "background:instrument:0",
    "background:tool:0",
    "background:tool:1",
    "background:language:0",
  ]);
  expect(owed["background:language:0"]).toMatchObject({ count: 2, sourceName: "Entertainer", step: "background" });
});

test("a subrace's tools add to its race's, each under its own name", () => {
  const race: RaceRow = { name: "Dwarf", tools: ["choose 1 from smith's tools, mason's tools"] };
  const owed = owedBy(raceToolChoice, { race, subrace: { name: "Forge", tools: ["any 1", "tinker's tools"] } });
  expect(Object.values(owed).map(({ id, sourceName }) => [id, sourceName])).toEqual([
    ["race:tool:0", "Dwarf"],
    ["subrace:tool:0", "Forge Dwarf"],
  ]);
});

test("feats ask for the tools they list, and the live catalogue replaces the lists of those that list none", () => {
  const feats: FeatRow[] = [
    { name: "Artisan", tools: ["anyArtisansTool"] },
    { name: "Crafter", tools: ["any 3"] },
  ];
  expect(Object.keys(owedBy(featToolChoice, { feats }))).toEqual(["feat:Artisan:tool:0"]);
  const before = featPool("tool");
  setFeatPool("tool", []);
  expect(featPool("tool")).toEqual(before);
  setFeatPool("tool", ["Artisan's Tools", "Smith's Tools", "Clockmaker's Tools"]);
  expect(featPool("tool")).toEqual(["Smith's Tools", "Clockmaker's Tools"]);
  setFeatPool("tool", before);
});

const speaking = (languages: string[] | null, text = ""): RaceRow => ({
  name: "Sandwalker (Dunes)",
  languages,
  traits: [{ name: "Languages", text }],
});

test.each([
  ["a 2014 species that tells nothing", speaking(null), "Common, 1 language of 7"],
  ["a 2024 species that tells nothing", { ...speaking(null), edition: "one" as const }, ""],
  ["a tongue of its own", speaking(["common", "other"], "You speak Common and Sandwalker."), "Common, Sandwalker"],
  ["an open one", speaking(["common", "other"], "You speak Common."), "Common, 1 language of 15"],
])("species languages: %s", (_, race, meaning) => {
  expect(inShort(raceLanguageGrant(race, null))).toBe(meaning);
});

test("a subrace that repeats its race's languages is read once, another one names the choice", () => {
  const race: RaceRow = { name: "Elf", languages: ["common", "elvish"] };
  expect(inShort(raceLanguageGrant(race, { name: "Wood", languages: ["common", "elvish"] }))).toBe("Common, Elvish");
  const subrace = { name: "High", languages: ["common", "elvish", "any 1 standard"] };
  expect(inShort(raceLanguageGrant(race, subrace))).toBe("Common, Elvish, 1 language of 7");
  expect(owedBy(raceLanguageChoice, { race, subrace })["race:language:0"]?.sourceName).toBe("High Elf");
});

test("the 2024 origin teaches two languages that nothing else gives", () => {
  const bg = { name: "Sage", edition: "one" as const };
  const owed = owedBy(originLanguages, { bg, languages: ["Common", "Elvish"] })["origin:language:0"];
  expect(owed).toMatchObject({ count: 2, label: "Languages: you know Common and 2 more of your choice" });
  expect(owed?.pool).toHaveLength(8);
  expect(owedBy(originLanguages, { bg: { name: "Sage" }, ch: { edition: "one" } })).toEqual({});
  expect(owedBy(originLanguages, { ch: { edition: "one" } })).toHaveProperty(["origin:language:0"]);
});

test("only a 2024 first class adds a language to Thieves' Cant", () => {
  const rogue: ClassRow = { name: "Rogue", edition: "one", features: [{ name: "Thieves’ Cant", level: 1 }] };
  const fighter: ClassRow = { name: "Fighter" };
  expect(classFixedLanguages(rogue, 1)).toEqual(["Thieves' Cant"]);
  expect(owedBy(classLanguageChoice, { classes: [[rogue, 1]] })["class:language:0"]?.pool).toHaveLength(16);
  expect(
    owedBy(classLanguageChoice, {
      classes: [
        [fighter, 1],
        [rogue, 1],
      ],
    }),
  ).toEqual({});
  expect(owedBy(classLanguageChoice, { classes: [[{ ...rogue, edition: "classic" }, 1]] })).toEqual({});
});

test("a class owes its instruments when it is the first, else what multiclassing gives", () => {
  const bard: ClassRow = {
    name: "Bard",
    proficiencies: { tools: ["three musical instruments of your choice"] },
    multiclass_profs: { skills: { count: 1, from: ["Arcana", "history"] }, instruments: 1 },
  };
  const fighter: ClassRow = { name: "Fighter" };
  expect(owedBy(classToolChoice, { classes: [[bard, 1]] })["class:instrument:0"]?.count).toBe(3);
  expect(owedBy(multiclassProfChoices, { classes: [[bard, 1]] })).toEqual({});
  const later = owedBy(multiclassProfChoices, {
    classes: [
      [fighter, 1],
      [bard, 1],
    ],
  });
  expect(later["multiclass:bard:instrument:0"]).toMatchObject({ count: 1, sourceName: "Bard (multiclass)" });
  expect(later["multiclass:bard:skill:0"]).toMatchObject({
    pool: ["arcana", "history"],
    poolNote: "Entering Bard after your first class grants this one skill (PHB p.163), not the class's full list.",
  });
});
