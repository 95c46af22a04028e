import { expect, test } from "vitest";
import type { ClassRow, RaceRow, SubraceRow } from "../catalogue/rows";
import type { GrantContext } from "./grants";
import { andList, entryLevel, grantSourceName, kindWord, leadingInt, subclassDefOf, titleWords } from "./grants";

test("names from the data take the form that sheets store", () => {
  const cases = {
    "calligrapher's supplies": "Calligrapher's Supplies",
    " vehicles (land)": "Vehicles (Land)",
    "three-dragon ante set": "Three-Dragon Ante Set",
    "DEEP SPEECH": "Deep Speech",
  };
  for (const [text, name] of Object.entries(cases)) expect(titleWords(text)).toBe(name);
});

test("lists and kinds read as a sentence", () => {
  expect([[], ["A"], ["A", "B"], ["A", "B", "C"]].map(andList)).toEqual(["", "A", "A and B", "A, B and C"]);
  expect([0, 1, 2].map((n) => kindWord("skill", n))).toEqual([
    "skill proficiencies",
    "skill proficiency",
    "skill proficiencies",
  ]);
});

test("a species is named with its subrace only for what the subrace grants", () => {
  const elf: RaceRow = { name: "Elf" };
  const high: SubraceRow = { name: "High" };
  expect(grantSourceName(elf, high, "subrace")).toBe("High Elf");
  expect(grantSourceName(elf, high, "race")).toBe("Elf");
  expect(grantSourceName(elf, null, "subrace")).toBe("Elf");
  expect(grantSourceName(null, null, "race")).toBe("your species");
});

test("a class entry answers for its own level and subclass", () => {
  const lore = { name: "College of Lore", short_name: "Lore" };
  const bard: ClassRow = { name: "Bard", subclasses: [{ name: "Valor" }, lore] };
  const entry = (level: unknown, subclass: string) => ({ name: "Bard", def: bard, level, subclass });
  const ctx = {
    subclass: null,
    s: { classEntries: [entry("3rd", " lore "), entry(0, "")] },
  } as unknown as GrantContext;
  expect([entryLevel(ctx, 0), entryLevel(ctx, 1)]).toEqual([3, 1]);
  expect([subclassDefOf(ctx, 0), subclassDefOf(ctx, 1)]).toEqual([lore, null]);
  expect(subclassDefOf({ ...ctx, subclass: { name: "Valor" } }, 0)?.name).toBe("Valor");
});

test("whole numbers are what a value begins with", () => {
  expect([" 7th", 2.9, "-1", "any", null, undefined].map(leadingInt)).toEqual([7, 2, -1, 0, 0, 0]);
});
