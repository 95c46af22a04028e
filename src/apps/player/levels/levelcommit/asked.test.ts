import { expect, test } from "vitest";
import { heroSheet } from "../../../../../tests/heroes";
import { newIssue } from "./asked";

/** The issues of a wizard whose book holds so many spells. */
const issues = (level: number, book: number) => {
  const names = Array.from({ length: book }, (_, i) => `Spell ${i}`);
  return heroSheet({ mix: `Wizard ${level}`, spells: { cantrips: [], known: [], prepared: [], book: names, swaps: 0 } })
    .issues;
};

test("a book with copied spells is no news at the next level, and one that lacks spells is", () => {
  expect(newIssue(issues(5, 18), issues(6, 20))).toBeUndefined();
  expect(newIssue(issues(5, 18), issues(6, 12))?.msg).toBe("Spellbook holds 12 of 16 spells.");
});
