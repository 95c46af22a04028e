import { expect, test } from "vitest";
import type { ClassRow, SubclassRow } from "../catalogue/rows";
import { classEntryOf, featureOwner, findSubclass, levelDice, oneSources } from "./classes";
import { contextOf } from "./grants.fixture";
import { nameMap } from "./tables";

const cleric: ClassRow = { name: "Cleric", hit_die: "d8" };
const wizard: ClassRow = { name: "Wizard", hit_die: "d6" };
const { s } = contextOf({
  classes: [
    [cleric, 3, "Life Domain"],
    [wizard, 2, "Evoker"],
  ],
});

test("a feature belongs to the class that gave it", () => {
  expect(classEntryOf(s, " wizard ")?.level).toBe(2);
  expect(classEntryOf(s, "")).toBeNull();
  const owner = (kind: "class" | "subclass" | "feat", src: string) => featureOwner(s, { kind, src })?.name;
  expect([owner("subclass", "evoker"), owner("class", "Cleric"), owner("feat", "Cleric")]).toEqual([
    "Wizard",
    "Cleric",
    undefined,
  ]);
});

test("hit dice follow the record of level-ups, else the order of the classes", () => {
  const log = (...classes: string[]) => Object.fromEntries(classes.map((cls, i) => [i + 1, { cls }]));
  expect(levelDice({}, s.classEntries, 5)).toEqual([8, 8, 8, 6, 6]);
  const levelLog = log("Wizard", "Wizard", "wizard", "Cleric", "Bard");
  expect(levelDice({ levelLog }, s.classEntries, 5)).toEqual([8, 6, 6, 8, 6]);
  const blank = { ...s.classEntries[0]!, name: "", cls: "", def: null, level: 1 };
  expect(levelDice({}, [s.classEntries[1]!, blank], 4)).toEqual([6, 6, 8, 6]);
  expect(levelDice({}, [{ ...blank, level: 1e12 }, blank], 2)).toEqual([8, 8]); // a stranger's file may say so
});

test("of subclasses that share a name, the stamp decides, then the best match", () => {
  const row = (source: string, more: Partial<SubclassRow> = {}): SubclassRow => ({ name: "Evoker", source, ...more });
  const rows = [row("UA1", { ua: true }), row("OLD", { reprinted: true }), row("OLD"), row("NEW")];
  const def: ClassRow = { name: "Wizard", source: "NEW", edition: "one", subclasses: rows };
  const found = (pe: Parameters<typeof findSubclass>[2], name = "Evoker") =>
    findSubclass(def, name, pe, nameMap([["NEW", true]]));
  expect(found({ ed: "classic", source: "OLD" })).toBe(rows[1]);
  for (const stamp of [null, "classic" as const, { ed: "one" as const, source: "GONE" }])
    expect(found(stamp)).toBe(rows[3]);
  expect(found(null, "evoker")).toBeNull();
});

test("2024 books are known by any row of theirs, and looked up once a catalogue", () => {
  const refs = {
    races: [{ name: "Elf", source: "NEW", edition: "one" as const }],
    classes: [],
    backgrounds: [],
    feats: [],
  };
  const books = oneSources(refs);
  expect(Object.keys(books)).toEqual(["NEW"]);
  expect(oneSources({ ...refs, races: [] })).toBe(books);
  expect(oneSources({ ...refs, races: [], backgrounds: [] })).toEqual({});
});
