import { expect, test } from "vitest";
import { exhaustionEffect } from "./exhaustion";

test.each([
  [0, "one", "Not exhausted. A long rest removes one level."],
  [3, "one", "−6 to every D20 Test (attacks, checks, saves); speed −15 ft. A long rest removes one level."],
  [
    3,
    "classic",
    "Disadvantage on ability checks. Speed halved. Disadvantage on attack rolls and saving throws. A long rest (with food and drink) removes one level.",
  ],
  [9, "classic", "Level 6: death."],
] as const)("exhaustion %i by the rules of %s", (level, edition, words) => {
  expect(exhaustionEffect(level, edition)).toBe(words);
});
