import { expect, test } from "vitest";
import { classText, parseClasses } from "./classes";

test.each([
  ["Fighter 3 / Wizard 2", "Fighter 3 / Wizard 2"],
  ["Rogue", "Rogue 1"],
  ["Fighter 123", "Fighter 1 20"],
  ["Bard 0 / / 1", "Bard 1"],
  ["a/b/c/d/e/f/g", "a 1 / b 1 / c 1 / d 1 / e 1 / f 1"],
  ["Level 2 wizard / 3 Rogue", "wizard 2 / Rogue 3"],
  ["Rogue level 2 / Bard, lvl. 4", "Rogue 2 / Bard 4"],
  ["", ""],
])("%j reads as %j", (typed, classes) => expect(classText(parseClasses(typed))).toBe(classes));
