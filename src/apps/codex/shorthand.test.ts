import { expect, test } from "vitest";
import { prerequisiteWords } from "../../catalogue/data/abilities";
import { rangeOf } from "./render/rolltable";
import { abilityWords, countedWords, skillWords } from "./shorthand";

test("a row answers to the rolls in its first cell", () => {
  const cases: [cell: string, range: readonly [number, number] | null][] = [
    ["01–15", [1, 15]],
    [" 97 — 00 ", [97, 100]],
    ["00", [100, 100]],
    ["7", [7, 7]],
    ["0", [0, 0]],
    ["11-0", [11, 100]],
    ["Arctic", null],
    ["1d6", null],
  ];
  for (const [cell, range] of cases) expect(rangeOf(cell), cell).toEqual(range);
});

test("the data's shorthand is put into words", () => {
  const abilities = [
    ["+2 STR; +1 CHA", "+2 Strength, +1 Charisma"],
    ["+2 CHA; +1 to 2 of STR, DEX, CON", "+2 Charisma, +1 to two of Strength, Dexterity and Constitution"],
    ["+1 to 1 of STR, DEX; +30 MAX", "+1 to Strength or Dexterity, up to 30"],
    [
      "+2 to 1 of STR, DEX, CON, INT, WIS, CHA; +1 to 2 of STR, DEX, CON, INT, WIS, CHA; +1 HID",
      "+2 to one of your choice, or +1 to two of your choice",
    ],
    [
      "+2/+1 from INT, WIS, CHA; +1/+1/+1 from INT, WIS, CHA",
      "Intelligence, Wisdom, Charisma: +2 to one and +1 to another, or +1 to each",
    ],
    ["whatever you like", "whatever you like"],
  ] as const;
  for (const [shorthand, words] of abilities) expect(abilityWords(shorthand)).toBe(words);
  const prerequisites = [
    ["level 4+; STR 13+; level 4+; DEX 13+", "level 4+, Strength 13+ or Dexterity 13+"],
    ["level 19+; spellcasting feature", "level 19+, spellcasting feature"],
    ["Fighting Style feature", "Fighting Style feature"],
    ["", ""],
  ] as const;
  for (const [shorthand, words] of prerequisites) expect(prerequisiteWords(shorthand)).toBe(words);
  expect(skillWords("choose 2 from arcana, sleight of hand")).toBe("choose 2 from Arcana, Sleight of Hand");
  expect(countedWords("(a) 2 any martial weapon or (b) 5 Dart, 15 gp\nrations x7, rope (feet) x50, Arrows (20)")).toBe(
    "(a) any martial weapon ×2 or (b) Dart ×5, 15 gp\nrations ×7, rope (50 feet), Arrows (20)",
  );
});
