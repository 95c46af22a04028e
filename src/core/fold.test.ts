import { expect, test } from "vitest";
import { fold, stem, tokens } from "./fold";

test("names are compared without case, accents, apostrophes and punctuation", () => {
  for (const text of ["Healer's Kit", "healers kit", "  HEALERS–KIT! ", "Héaler’s  kit"])
    expect(fold(text)).toBe("healers kit");
  expect([fold(null), fold("…"), fold(7), tokens("!?")]).toEqual(["", "", "7", []]);
});

test("a plain plural ending comes off a word", () => {
  const cases = `abilities ability, dies die, ties tie, wolves wolve, boxes box, torches torch, wishes wish, classes class,
    class class, bonus bonus, axis axis, spells spell, gas gas, prone prone`;
  for (const [word = "", stemmed] of cases.split(",").map((pair) => pair.trim().split(" ")))
    expect(stem(word), word).toBe(stemmed);
});
