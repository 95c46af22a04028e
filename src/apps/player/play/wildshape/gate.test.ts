import { expect, test } from "vitest";
import type { ClassRow, Edition, MonsterRow } from "../../../../catalogue/rows";
import type { Sheet, SheetClassEntry } from "../../../../rules/types";
import { legalForms, wildShapeGate } from "./gate";

const druid = (edition: Edition, level: number, subclass: string) => {
  const def: ClassRow = { name: "Druid", edition };
  const wizard = { name: "Wizard", def: { name: "Wizard" }, level: 6 } as SheetClassEntry;
  return {
    level: level + 6,
    classEntries: [wizard, { name: "Druid", def, level, subclass } as SheetClassEntry],
  } as Sheet;
};

test.each([
  ["classic", 2, "Circle of the Land", 0.25, "no flying, no swimming"],
  ["one", 2, "", 0.25, "no flying"],
  ["classic", 4, "Circle of the Land", 0.5, "no flying"],
  ["one", 8, "", 1, ""],
  ["classic", 2, "Circle of the Moon", 1, "no flying, no swimming"],
  ["one", 3, "Moon", 1, "no flying"],
  ["classic", 6, "Circle of the Moon", 2, "no flying"],
  ["classic", 8, "Circle of the Moon", 2, ""],
  ["classic", 9, "Circle of the Moon", 3, ""],
] as const)("a druid (%s) of level %i, %s", (edition, level, circle, crMax, barred) => {
  const gate = wildShapeGate(druid(edition, level, circle));
  const words = [gate.noFly && "no flying", gate.noSwim && "no swimming"].filter(Boolean).join(", ");
  expect([gate.crMax, words]).toEqual([crMax, barred]);
});

test("forms are beasts within the limits, the strongest first", () => {
  const beast = (name: string, cr: number | null, more: Partial<MonsterRow> = {}) =>
    ({ name, cr, type: "Beast", speed: "30 ft.", ...more }) as MonsterRow;
  const all = [
    beast("Rat", 0),
    beast("Wolf", 0.25),
    beast("Boar", 0.25),
    beast("Bear", 1),
    beast("Hawk", 0, { speed: "10 ft., fly 60 ft." }),
    beast("Shark", 0.25, { speed: "swim 40 ft." }),
    beast("Poisonous Snake", 0),
    beast("Venomous Snake", 0),
    beast("Odd one", null),
    beast("Goblin", 0, { base_type: "humanoid" }),
  ];
  const names = (noSwim: boolean, printing: Edition) =>
    legalForms(all, { crMax: 0.25, noFly: true, noSwim, moon: false }, printing).map(({ name }) => name);
  expect(names(true, "classic")).toEqual(["Boar", "Wolf", "Poisonous Snake", "Rat"]);
  expect(names(false, "one")).toEqual(["Boar", "Shark", "Wolf", "Rat", "Venomous Snake"]);
});
