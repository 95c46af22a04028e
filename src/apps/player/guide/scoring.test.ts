import { expect, test } from "vitest";
import { begin, isBuilt, ofPrinting, refs } from "../../../../tests/simulation/choices";
import { findEntry } from "../../../catalogue/data";
import type { AbilityKey } from "../../../catalogue/rows";
import { blankCharacter } from "../../../character/record";
import type { CharacterRecord } from "../../../character/types";
import { buildSheet } from "../../../rules/sheet";
import { fillRest, isBadScore, type ScoreMode, setScore, setScoreMode, suggestOrder } from "./scoring";

const ABILS: readonly AbilityKey[] = ["str", "dex", "con", "int", "wis", "cha"];

function withScores(
  scoreMode: ScoreMode,
  scores: readonly (number | null)[],
  rolledScores?: number[],
): CharacterRecord {
  const base = Object.fromEntries(ABILS.map((abil, i) => [abil, scores[i] ?? null])) as CharacterRecord["base"];
  return { ...blankCharacter("Ilse"), scoreMode, base, ...(rolledScores && { rolledScores }) };
}

const scoresOf = ({ base }: CharacterRecord) => ABILS.map((abil) => base[abil]);

test("another method keeps the scores that it allows", () => {
  const tens = [10, 10, 10, 10, 10, 10];
  const cases: [from: ScoreMode, scores: (number | null)[], to: ScoreMode, after: (number | null)[], why?: string][] = [
    ["manual", [15, 15, 15, 15, 15, 15], "pointbuy", [8, 8, 8, 8, 8, 8], "54 of 27"],
    ["array", tens, "pointbuy", [8, 8, 8, 8, 8, 8]], // nothing was placed
    ["manual", [18, 14, 13, 12, 10, 8], "array", [null, 14, 13, 12, 10, 8]],
    ["array", [15, null, null, null, null, null], "manual", [15, 10, 10, 10, 10, 10]],
    ["manual", [15, 15, 15, 9, 12, 8], "roll", [15, 15, null, null, 12, null]],
  ];
  for (const [from, scores, to, after, why = ""] of cases) {
    const c = withScores(from, scores, [15, 15, 12, 11, 10, 7]);
    expect(setScoreMode(c, to)).toContain(why);
    expect([c.scoreMode, scoresOf(c)]).toEqual([to, after]);
  }
});

test("a score is set within the rules of its method, or not at all", () => {
  const eights = [8, 8, 8, 8, 8, 8];
  const cases: [ScoreMode, (number | null)[], AbilityKey, number | null, why: string][] = [
    ["array", [10, 10, 10, 10, 10, 10], "str", 10, ""],
    ["array", [15, null, null, null, null, null], "dex", 15, "15 is already assigned to STR"],
    ["pointbuy", eights, "str", 15, ""],
    ["pointbuy", eights, "str", 16, "point buy runs 8–15"],
    ["pointbuy", [15, 15, 15, 8, 8, 8], "int", 9, "INT 9 would cost 28 of 27 points"],
    ["pointbuy", [15, 15, 15, 15, 15, 15], "int", 14, ""], // still too much, and less than before
    ["manual", eights, "str", 21, "manual scores run 1–20"],
  ];
  for (const [mode, scores, abil, value, why] of cases) {
    const c = withScores(mode, scores);
    expect(setScore(c, abil, value)).toBe(why);
    expect(c.base[abil]).toBe(why ? (scores[ABILS.indexOf(abil)] ?? null) : value);
  }
  const first = withScores("array", [10, 10, 10, 10, 10, 10]);
  setScore(first, "str", 10);
  expect(scoresOf(first)).toEqual([10, null, null, null, null, null]);
});

test("a score half typed is no fault yet", () => {
  const cases: [string, number, number, boolean][] = [
    ["1", 8, 15, false],
    ["2", 8, 15, true],
    ["16", 8, 15, true],
    ["", 8, 15, false],
    ["12.5", 8, 15, true],
    ["0", 1, 20, true],
    ["25", 1, 20, true],
  ];
  for (const [typed, min, max, isBad] of cases) expect([typed, isBadScore(typed, min, max)]).toEqual([typed, isBad]);
});

test("a class that is not in the books is led by its spells, else by its first save", () => {
  expect(suggestOrder({ name: "Warden", saves: ["CON", "STR"] })).toEqual(["con", "str", "dex", "int", "wis", "cha"]);
  expect(suggestOrder({ name: "Seer", spellcasting: { ability: "wis" } })[0]).toBe("wis");
});

test.skipIf(!isBuilt)(
  "whatever can be chosen for anyone is filled in, for every class and species",
  () => {
    for (const edition of ["classic", "one"] as const)
      for (const def of ofPrinting(refs.classes, edition))
        for (const race of ofPrinting(refs.races, edition)) {
          const background = findEntry(refs.backgrounds, "Acolyte", edition)!;
          const classes = [{ def, level: 1 }];
          const ch = begin({ edition, classes, race, subrace: race.subraces?.[0], background });
          fillRest(ch, buildSheet(ch, refs), refs);
          const owed = buildSheet(ch, refs).issues.filter(({ msg }) => !/cantrip|spell|which option/.test(msg));
          expect(owed, `${race.name} ${def.name}`).toEqual([]);
        }
  },
  60_000,
);
