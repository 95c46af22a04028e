import { describe, expect, test } from "vitest";
import { begin, isBuilt, ordinary, refs } from "../../../../tests/simulation/choices";
import { findEntry } from "../../../catalogue/data";
import type { Edition } from "../../../catalogue/rows";
import { buildSheet } from "../../../rules/sheet";
import { castingAt, featuresAt, spellDeltaSummary } from "./levelread";
import { slotsOfMix } from "./levelspells/due";
import type { AdvancingClass } from "./levelup/plan";

const cls = (name: string, edition: Edition) => findEntry(refs.classes, name, edition)!;

describe.skipIf(!isBuilt)("a class at a level (skipped where data/ is not built)", () => {
  test.each([
    ["Wizard", "classic", 3, " · +1 prepared, +2 spellbook, 2nd-level slots"],
    ["Sorcerer", "classic", 4, " · +1 cantrip, +1 known"],
    ["Paladin", "classic", 2, ""], // which casts nothing before that
    ["Fighter", "one", 4, ""],
  ] as const)("what %s (%s) level %i changes in its spells", (name, edition, next, words) => {
    const who = ordinary(edition, [{ def: cls(name, edition), level: next - 1 }]);
    expect(spellDeltaSummary(buildSheet(begin(who), refs), next)).toBe(words);
  });

  test.each([
    ["Ranger", "classic", 1, { max: 0, knownMax: 0, maxLevel: 0 }],
    ["Warlock", "one", 1, { max: 2, knownMax: null, swap: false, listKey: "prepared", maxLevel: 1 }],
    ["Wizard", "one", 2, { book: true, bookMax: 8, prepares: true }],
  ] as const)("%s (%s) of level %i", (name, edition, level, casting) => {
    expect(castingAt(cls(name, edition), null, level, {}, null, {})).toMatchObject(casting);
  });

  test.each([
    ["Druid", 2, [4, 3, 2]], // shared with Cleric 3
    ["Paladin", 1, [4, 3, 0]],
    ["Warlock", 1, null], // whose slots are its own
  ] as const)("a Cleric 3 who reaches %s %i", (name, next, slots) => {
    const held = [
      { def: cls("Cleric", "one"), level: 3 },
      ...(next > 1 ? [{ def: cls(name, "one"), level: next - 1 }] : []),
    ];
    const s = buildSheet(begin(ordinary("one", held)), refs);
    const advancing = { name, def: cls(name, "one") } as AdvancingClass;
    const after = castingAt(advancing.def, null, next, {}, null, {})!;
    expect(slotsOfMix(s, advancing, after)?.slice(0, 3) ?? null).toEqual(slots);
  });
});

test("announcements of subclass features are left out, and the subclass's own follow", () => {
  const slot = (name: string, level: number, length: number) => ({
    name,
    level,
    text: "x".repeat(length),
    subclass_feature: true,
  });
  const barbarian = { name: "Barbarian", features: [slot("Primal Path", 3, 60), slot("Path Feature", 6, 59)] };
  const path = { name: "Berserker", features: [3, 6].map((level) => ({ name: `Rage ${level}`, level, text: "" })) };
  const gained = (level: number) => featuresAt(barbarian, path, level).map(({ name, src, slot }) => [name, src, slot]);
  expect(gained(3)).toEqual([
    ["Primal Path", "Barbarian", true],
    ["Rage 3", "Berserker", undefined],
  ]);
  expect(gained(6)).toEqual([["Rage 6", "Berserker", undefined]]);
});
