/*
 * Runs small cards, written as text, through the parser and the readers, then compares the rows
 * and texts that come out. Problems are not thrown but gathered in the shared `findings`, so the
 * tests look there for faults and missing texts. That object outlives a single test and has to be
 * emptied before each one.
 */
import { beforeEach, expect, test } from "vitest";
import { checkFields, field, findings, parseCards, textOf } from "./cards";
import { spellRows } from "./spells";

beforeEach(() => {
  findings.faults = [];
  findings.missing = [];
});

const SPELL = `# Spark
school: Evocation
classes: Wizard
range 2014: 60 feet
range 2024: Touch
components: V, S
save: DEX, half
damage: 2d6 fire
higher: The damage increases by 1d6 {per slot}.

A {creature|target} makes a Dexterity saving throw, taking {damage} or half as much.

[2024]
It glows.
`;

test("one card gives a row for each printing, with its own figures, words and higher slots", () => {
  // The 2 is the spell's level, from which "3rd level or higher" and "above 2nd" below are worded.
  const [old, recent] = spellRows(parseCards("spells/2.md", SPELL), 2);
  expect([old?.range, recent?.range]).toEqual(["60 feet", "Touch"]);
  expect(old?.description).toBe(
    "A creature makes a Dexterity saving throw, taking 2d6 fire damage or half as much.\n\n" +
      "At Higher Levels. When you cast this spell using a spell slot of 3rd level or higher, the damage increases by 1d6 for each slot level above 2nd.",
  );
  expect(recent?.description).toContain("A target makes");
  expect(recent?.description).toContain(
    "It glows.\n\nUsing a Higher-Level Spell Slot. The damage increases by 1d6 for each spell slot level above 2.",
  );
  expect(recent?.cast).toEqual({ attack: false, save: "DEX", dmg: [{ dice: "2d6", type: "fire" }], halfOnSave: true });
  expect(findings).toEqual({ faults: [], missing: [] });
});

test("a wrong line is named with its place and reason", () => {
  const wrong = SPELL.replace("school: Evocation", "school: Evokation").replace(
    "saving throw, taking {damage}",
    "save, taking 1d6 fire damage",
  );
  const cards = parseCards("spells/2.md", `${wrong}\n# Other\nrnage: 5 feet\n`);
  // Must come before checkFields, which reports every field that no reader has asked for yet.
  spellRows(cards.slice(0, 1), 2);
  checkFields(cards);
  const said = findings.faults.map((f) => `${f.line} ${f.name}: ${f.reason}`).join("\n");
  expect(said).toContain('1 Spark: the school "Evokation" is not one of');
  expect(said).toContain("1 Spark: the 2014 text does not name its damage, 2d6");
  expect(said).toContain('17 Other: "rnage" is not known here');
});

test("a text still to write is no fault", () => {
  // The part before the first empty line is the heading with its fields. Both printings then lack
  // a text, yet one entry is expected, as textMissing keeps one a card.
  spellRows(parseCards("spells/2.md", SPELL.split("\n\n")[0]!), 2);
  expect(findings.faults).toEqual([]);
  expect(findings.missing.map((m) => m.name)).toEqual(["Spark"]);
});

test("tables and notes survive, quotes are made straight", () => {
  const [card] = parseCards(
    "x.md",
    "# A\nsize: big\n  and wide\n\nThe “dragon’s” table:\n// a note\nd4 | Result\n1 | {size}\n",
  );
  // An indented line continues the value of the field above it.
  expect(field(card!, "size", 2014)).toBe("big and wide");
  expect(textOf(card!, 2014)).toBe('The "dragon\'s" table:\nd4 | Result\n1 | big and wide');
});
