/*
 * Checks that `kitOf` turns lines of equipment into both a sentence and structured options. The
 * helper `kit` parses one card with the given lines as its body and looks things up in a map of
 * five items.
 */
import { expect, test } from "vitest";
import type { ItemRow } from "../../src/catalogue/rows";
import { parseCards, type Year } from "./cards";
import { kitOf } from "./kits";

/**
 * Keys are in lower case because `entries` looks names up that way.
 */
const items = new Map(
  ["Dagger", "Quarterstaff", "Robe", "Arrows (20)", "Leather Armor"].map((name): [string, ItemRow[]] => [
    name.toLowerCase(),
    [{ name, source: "SRD52", edition: "one" }],
  ]),
);
const kit = (text: string, year: Year) => kitOf(parseCards("kit.md", `# Equipment\n\n${text}`)[0], year, null, items);

test("a kit reads like a sentence of its printing", () => {
  const line = 'A: 2 Dagger, Quarterstaff [arcane focus (quarterstaff)], Robe, "Spellbook", 5 gp | B: 55 gp';
  expect(kit(line, 2024)).toMatchObject({
    text: "Choose A or B: (A) 2 Daggers, Arcane Focus (Quarterstaff), Robe, Spellbook, and 5 GP; or (B) 55 GP",
    groups: [
      {
        options: {
          A: [
            { item: "Dagger", qty: 2 },
            { item: "Quarterstaff", label: "arcane focus (quarterstaff)" },
            { item: "Robe" },
            { special: "Spellbook", qty: 1 },
            { gp: 5 },
          ],
          B: [{ gp: 55 }],
        },
      },
    ],
  });
  // The second line has no letter, so it is given without a choice; "Arrows (20)" counts as 20.
  expect(kit("A: Dagger | B: 2 any martial weapon (if proficient)\nLeather Armor, Arrows (20)", 2014).text).toBe(
    "(a) a Dagger or (b) two martial weapons (if proficient)\nLeather Armor and 20 Arrows",
  );
});
