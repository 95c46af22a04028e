import { expect, test } from "vitest";
import {
  addClassLevel,
  attunementCap,
  classLevels,
  classLevelsLabel,
  classList,
  editionFromPicks,
  multiclassLabel,
  normalizeCharacterClasses,
  setClassEntries,
  totalLevel,
  unwindClassLevel,
} from "./charmodel";
import type { CharacterRecord } from "./types";

const open = (stored: object) => normalizeCharacterClasses(structuredClone(stored)) as CharacterRecord;
const of = (...classes: [string, unknown][]) => open({ classes: classes.map(([cls, level]) => ({ cls, level })) });
const levels = (c: CharacterRecord) => classList(c).map((entry) => [entry.cls, entry.level]);
const one = { ed: "one", source: "SRD52" } as const;
const classic = { ed: "classic", source: "SRD51" } as const;

test("a record from before the class list keeps its class, and its members stay in place", () => {
  const rook = open({ id: "rook", cls: "Wizard", subclass: "", level: 5, hp: {} });
  expect(rook.classes).toEqual([{ cls: "Wizard", subclass: "", level: 5, source: null }]);
  expect(Object.keys(rook)).toEqual(["id", "cls", "subclass", "level", "hp", "classes"]);
  expect(JSON.parse(JSON.stringify(rook))).toMatchObject({ cls: "Wizard", level: 5, classes: [{ level: 5 }] });
});

test.each([
  [
    "a plain name wins over the list",
    {
      cls: "Rogue",
      classes: [
        { cls: "Fighter", level: 3 },
        { cls: "Wizard", level: 2 },
      ],
    },
    [
      ["Rogue", 3],
      ["Wizard", 2],
    ],
  ],
  [
    "a plain total says nothing of several classes",
    {
      level: 9,
      classes: [
        { cls: "Fighter", level: 3 },
        { cls: "Wizard", level: 2 },
      ],
    },
    [
      ["Fighter", 3],
      ["Wizard", 2],
    ],
  ],
  ["a plain level of one class counts", { level: "6", classes: [{ cls: "Bard", level: 4 }] }, [["Bard", 6]]],
  ["a missing plain level does not", { level: null, classes: [{ cls: "Bard", level: 4 }] }, [["Bard", 4]]],
  [
    "only the first class keeps an odd level",
    {
      classes: [
        { cls: "A", level: "abc" },
        { cls: "B", level: "abc" },
        { cls: "C", level: 2.5 },
      ],
    },
    [
      ["A", "abc"],
      ["B", 1],
      ["C", 2.5],
    ],
  ],
  ["what is no entry goes", { classes: [null, 3, ["x"], { cls: 7 }] }, [["7", 1]]],
  ["no list at all", { classes: "Fighter", level: "" }, [["", 1]]],
  ["values that cannot be worded", { classes: [{ cls: { toString: 1 }, level: {} }] }, [["[object Object]", {}]]],
])("%s", (_, stored, expected) => {
  const c = open(stored);
  expect(levels(c)).toEqual(expected);
  const once = JSON.stringify(c);
  expect(JSON.stringify(normalizeCharacterClasses(c))).toBe(once);
});

test("the views write into the list", () => {
  const c = of(["Fighter", 3], ["Wizard", 2]);
  expect([c.cls, c.level]).toEqual(["Fighter", 5]);
  c.level = 3;
  c.subclass = "Champion";
  expect(levels(c)).toEqual([
    ["Fighter", 1],
    ["Wizard", 2],
  ]);
  expect(c.classes[0]?.subclass).toBe("Champion");
  c.level = 1;
  expect(c.level).toBe(3);
});

test("levels go to the class that is named, in any case", () => {
  const c = of(["Fighter", 1]);
  expect(addClassLevel(c, " wizard ", one)).toEqual({ cls: "wizard", subclass: "", level: 1, source: one });
  addClassLevel(c, "WIZARD", classic);
  addClassLevel(c, "");
  expect(levels(c)).toEqual([
    ["Fighter", 2],
    ["wizard", 2],
  ]);
  expect(c.classes[1]?.source).toEqual(one);
  unwindClassLevel(c, "Bard");
  unwindClassLevel(c, "Wizard");
  unwindClassLevel(c, "Wizard");
  unwindClassLevel(c, "Wizard");
  expect(levels(c)).toEqual([["Fighter", 1]]);

  const copy = structuredClone(of(["Bard", 4]));
  addClassLevel(copy, "Bard");
  expect(open(copy).level).toBe(5);

  const odd = of(["Bard", "abc"]);
  addClassLevel(odd, "");
  expect(odd.level).toBe(2);
});

test("when the first class goes, the next keeps its own printing", () => {
  const c = of(["Fighter", 1], ["Wizard", 2], ["Bard", 1]);
  c.pickEd = { cls: classic, subclass: classic, race: classic };
  c.classes[1]!.source = one;
  c.classes[1]!.subSource = one;
  unwindClassLevel(c, "Fighter");
  expect(open(c).classes[0]).toEqual({ cls: "Wizard", subclass: "", level: 2, source: one });
  expect(c.pickEd).toEqual({ cls: one, subclass: one, race: classic });
  unwindClassLevel(c, "Wizard");
  unwindClassLevel(c, "Wizard");
  expect([open(c).classes[0]?.source, c.pickEd]).toEqual([null, { race: classic }]);
});

test("a list set whole wins over what a copy still says", () => {
  const copy = structuredClone(of(["Fighter", 3]));
  const entries = [{ cls: "Wizard", subclass: "", level: 2, source: null }];
  expect(levels(setClassEntries(copy, entries))).toEqual([["Wizard", 2]]);
  expect(copy.classes[0]).not.toBe(entries[0]);
});

test("classes in words", () => {
  const mix = [
    { cls: " Fighter ", level: 3 },
    { cls: " ", level: 9 },
    { cls: "Wizard", level: 2 },
  ];
  expect(classLevelsLabel(mix, (entry) => (entry.level > 2 ? " (Champion)" : null))).toBe(
    "Fighter 3 (Champion) / Wizard 2",
  );
  expect(multiclassLabel(mix)).toBe("Fighter 3 / Wizard 2");
  expect(multiclassLabel(mix.slice(0, 2))).toBe("");
  expect(totalLevel(null)).toBe(0);
});

test("a listing names at most twenty classes, cut and in range", () => {
  const many = Array.from({ length: 21 }, (_, i) => ({ cls: `C${i}`.padEnd(70, "x"), level: i ? "3rd" : 40 }));
  const listed = classLevels({ classes: many });
  expect(listed).toHaveLength(20);
  expect(listed?.slice(0, 2).map((entry) => [entry.cls.length, entry.level])).toEqual([
    [64, 20],
    [64, 3],
  ]);
  expect(classLevels({ classes: [{ cls: "Bard", level: 1 }, { cls: " " }, null] })).toBeNull();
});

test.each([
  [9, 3],
  [10, 4],
  [14, 5],
  [18, 6],
])("level %i of Artificer attunes %i", (level, cap) => {
  expect(attunementCap(of(["Fighter", 5], ["artificer", level]))).toBe(cap);
});

test.each([
  [{ cls: classic, race: one }, "classic"],
  [{ race: classic, background: one }, "one"],
  [{ race: classic }, "classic"],
  [{ cls: { ed: "2014" } }, null],
  [{ cls: "one" }, null],
  [null, null],
])("the printing of picks %j is %s", (picks, edition) => {
  expect(editionFromPicks(picks)).toBe(edition);
});
