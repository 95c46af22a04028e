import { expect, test } from "vitest";
import type { SpellRow } from "../../../../catalogue/rows";
import { spellSecrets } from "../../../../rules/spellcasting";
import { listsFor, poolOf, type SpellPoolOptions } from "./pool";

const spell = (name: string, level: number, classes: string[], more: Partial<SpellRow> = {}): SpellRow => ({
  name,
  level,
  classes,
  ...more,
});

const ALL = [
  spell("Shield", 1, ["Wizard"]),
  spell("Shield", 1, ["Wizard"], { edition: "one" }),
  spell("Web", 2, ["Wizard"], { edition: "one" }),
  spell("Light", 0, ["Cleric", "Wizard (Optional)"]),
  spell("Bless", 1, ["Cleric"]),
  spell("Fly", 3, ["Wizard"]),
  spell("Odd Jinx", 1, ["Wizard"], { ua: true }),
  spell("Fire Shield", 4, ["Druid"]),
];

test.each<[what: string, names: string, opts: SpellPoolOptions]>([
  ["a class's list, cantrips first", "Light, Shield, Fly", { clsName: "wizard" }],
  ["two lists at once", "Light, Bless, Shield, Fly", { clsName: ["Wizard", "Cleric"] }],
  ["every printing", "Light, Shield, Web, Fly", { clsName: "Wizard", anyEdition: true }],
  ["the other printing", "Shield, Web", { clsName: "Wizard", edMode: "one" }],
  ["cantrips", "Light", { clsName: "Wizard", level: 0 }],
  ["no levelled spell yet", "", { clsName: "Wizard", level: "leveled", maxLevel: 0 }],
  ["playtest rows", "Odd Jinx, Shield", { clsName: "Wizard", level: "leveled", maxLevel: 1, ua: true }],
  ["a playtest spell that is held", "Light, Odd Jinx, Shield, Fly", { clsName: "Wizard", keep: ["Odd Jinx"] }],
  ["a book, held to the level", "Shield", { fromNames: ["Shield", "Fly"], level: "leveled", maxLevel: 2 }],
  ["an empty book", "", { fromNames: [], clsName: "Wizard" }],
  [
    "names as tables annotate them",
    "Light, Fly, Fire Shield",
    { clsName: "Wizard", extraNames: ["Fire Shield (Warm Shield Only)"], exclude: ["SHIELD*"] },
  ],
])("offers %s", (_, names, opts) => {
  const pool = poolOf(ALL, { ua: false, ...opts });
  expect(pool.map(({ name }) => name).join(", ")).toBe(names);
});

test("a name of both printings is the character's own row", () => {
  const shield = (opts: SpellPoolOptions) => poolOf(ALL, { ua: false, ...opts }).find(({ name }) => name === "Shield");
  expect(shield({ ed: "classic", edMode: "all" })).toBe(ALL[0]);
  expect(shield({ ed: "one", edMode: "all" })).toBe(ALL[1]);
});

test("Magical Secrets opens further lists to a Bard", () => {
  const bard = (...levels: number[]) => ({ features: levels.map((level) => ({ name: "Magical Secrets", level })) });
  const classic = bard(10, 14, 18);
  const one = { ...bard(10), edition: "one" as const };
  const lists = (def: typeof classic, level: number, newAt?: number) =>
    listsFor(def, spellSecrets(def, null, level), "Bard", newAt);
  expect([9, 10, 11].map((level) => lists(classic, level))).toEqual(["Bard", null, null]);
  expect([9, 10, 11, 14].map((level) => lists(classic, level, level))).toEqual(["Bard", null, "Bard", null]);
  const several = ["Bard", "Cleric", "Druid", "Wizard"];
  expect([9, 10, 11].map((level) => lists(one, level, level))).toEqual(["Bard", several, several]);
});
