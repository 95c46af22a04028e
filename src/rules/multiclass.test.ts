import { expect, test } from "vitest";
import type { ClassRow } from "../catalogue/rows";
import type { CharacterRecord } from "../character/types";
import {
  aggregateClassProfs,
  classProfSubset,
  multiclassCitation,
  multiclassIssues,
  multiclassPrereqRows,
  multiclassRowFor,
  prereqFromClassRow,
  prereqText,
} from "./multiclass";

const mix = (...classes: string[]) =>
  ({ classes: classes.map((cls) => ({ cls, subclass: "", level: 1, source: null })) }) as unknown as CharacterRecord;

test.each<[Partial<ClassRow>, string]>([
  [{ multiclassing: { str: 15 } }, "STR 15"],
  [{ multiclassing: { dex: 13, wis: 13 } }, "DEX 13 and WIS 13"],
  [{ multiclassing: { or: [{ str: 13, dex: 13 }] } }, "STR 13 or DEX 13"],
  [{ multiclassing: { int: 13, or: [{ str: 13 }] } as never, primary_ability: [["cha"]] }, "CHA 13"],
  [{ primary_ability: [["str"], ["dex"]] }, "STR 13 or DEX 13"],
  [{ primary_ability: [["str", "dex"], ["wis"]] }, ""],
  [{ multiclassing: null, primary_ability: null }, ""],
])("a class row with %j asks for %j", (row, text) => {
  expect(prereqText(prereqFromClassRow({ name: "Tideweaver", ...row }))).toBe(text);
});

test("minimums hold once there are two classes, and then for all of them", () => {
  const scores = { str: 8, int: 14 };
  expect(multiclassIssues(mix("Barbarian"), scores)).toEqual([]);
  expect(multiclassPrereqRows(mix("Barbarian"), scores)).toMatchObject([{ first: true, met: false, text: "STR 13" }]);
  expect(multiclassIssues(mix("Barbarian", "Wizard"), scores)).toMatchObject([
    { cls: "Barbarian", shortText: "STR 8" },
  ]);
  expect(multiclassIssues(mix("Monk", "Tideweaver"), { dex: 14 })).toMatchObject([
    { short: ["wis"], haveText: "DEX 14, WIS -" },
  ]);
  const fighters = mix("Fighter", "Wizard (Revised)");
  expect(multiclassIssues(fighters, { str: 12, dex: 13, int: 13 })).toEqual([]);
  expect(multiclassIssues(fighters, { str: 12, dex: 12, int: 13 })).toMatchObject([{ shortText: "STR 12, DEX 12" }]);
  // A row that is not the entry's own class says nothing about it.
  const defs = [{ name: "Fighter", primary_ability: [["cha" as const]] }, { name: "Bard" }];
  expect(multiclassPrereqRows(fighters, scores, defs).map((row) => row.text)).toEqual(["CHA 13", "INT 13"]);
});

const nothing = { armor: [], weapons: [], tools: [], skills: null, instruments: 0 };

test.each<[ClassRow, object, string]>([
  [{ name: "Monk", multiclass_profs: nothing }, { weapons: ["simple", "shortswords"], imported: false }, "PHB p.163"],
  [{ name: "Monk", edition: "one", multiclass_profs: nothing }, { empty: true, imported: true }, "2024 rules"],
  [{ name: "Ranger (Revised)" }, { skills: 1, skillFrom: "class", ruleSource: "literal" }, "PHB p.163"],
  [{ name: "Artificer" }, { tools: ["Thieves' Tools", "Tinker's Tools"] }, "TCE"],
  [
    { name: "Artificer", source: "TCE", page: 10, multiclass_profs: { armor: ["light"] } },
    { armor: ["light"] },
    "TCE p.10",
  ],
])("entering %j gives %j by %s", (def, grant, book) => {
  const row = multiclassRowFor(def);
  expect(row).toMatchObject(grant);
  expect(multiclassCitation(def, Boolean(row?.imported))).toBe(book);
});

test("later classes add what is new, behind the first class's own", () => {
  const entry = (def: ClassRow, first: boolean) => ({ cls: def.name, def, first });
  const fighter = { name: "Fighter", proficiencies: { armor: ["light", "heavy"], weapons: ["simple", "shortswords"] } };
  const pack = { name: "Tideweaver", proficiencies: { armor: ["Light"], weapons: ["Shortswords", "nets"] } };
  const mixed = [entry(fighter, true), entry({ name: "Rogue" }, false), entry(pack, false), entry(pack, false)];
  expect(aggregateClassProfs(mixed)).toEqual({
    armor: ["light", "heavy"],
    weapons: ["simple", "shortswords", "nets"],
    tools: ["Thieves' Tools"],
    unknown: ["Tideweaver"],
  });
  expect(classProfSubset(null, false)).toMatchObject({ armor: [], row: null, unknown: false });
  expect(aggregateClassProfs(null)).toEqual({ armor: [], weapons: [], tools: [], unknown: [] });
});
