/*
 * Checks magic items that build on plain ones: small cards are written as text, parsed, turned
 * into gear rows and then handed with the magic cards to `magicRows`. The plain rows must come
 * first because the magic ones copy their figures from them. The last test passes no gear, as its
 * item has no base.
 */
import { expect, test } from "vitest";
import { parseCards } from "./cards";
import { gearRows, magicRows } from "./items";

test("a magic weapon has a row for each printing only where they differ", () => {
  const figures = "type: Melee Weapon\ncategory: martial\ndamage";
  // `figures` ends in the bare word "damage", so a card can go on with a colon for both printings
  // or with a year for one.
  const plain = `# Longsword\n${figures}: 1d8 slashing\n\n# Trident\n${figures} 2014: 1d6 piercing\ndamage 2024: 1d8 piercing\n`;
  const magic = "# +1 Weapon\nrarity: uncommon\nmade from: Longsword, Trident\nnamed: +1 {base}\n\nIt hits better.";
  const rows = magicRows(parseCards("magic.md", magic), gearRows(parseCards("items.md", plain), new Map()));
  expect(rows.filter((row) => row.base_item).map((row) => [row.name, row.dmg1, row.srd_editions])).toEqual([
    ["+1 Longsword", "1d8", ["5.1", "5.2.1"]],
    ["+1 Trident", "1d6", ["5.1"]],
    ["+1 Trident", "1d8", ["5.2.1"]],
  ]);
});

test("a magic item has the figures of its plain one, but for those it changes", () => {
  const plain = "# Plate Armor\ntype: Heavy Armor\nac: 18\nstrength: 15\nnoisy: yes\n";
  const magic =
    "# Light Plate\nsrd: 2024\nbase: Plate Armor\nrarity: rare\nstrength:\nnoisy: no\neffect: It is light:\n  Size | Weight\n  Small | 5\n\n{effect}";
  const [row] = magicRows(parseCards("magic.md", magic), gearRows(parseCards("items.md", plain), new Map()));
  expect(row).toMatchObject({ type: "Heavy Armor", ac: 18, stealth_disadvantage: false });
  // A blank `strength:` line takes the plain item's 15 away, and `tidy` then drops the key.
  expect(row).not.toHaveProperty("strength");
  expect(row?.text).toBe("It is light:\nSize | Weight\nSmall | 5");
});

test("a magic item weighs what its text says, unless it has a figure of its own", () => {
  const weights = ["", "weight: 3\n"].map((own) => {
    const card = `# Odd Bag\nsrd: 2014\ntype: Wondrous Item\nrarity: rare\n${own}\nThe bag weighs 1/2 pound and holds 500 pounds.`;
    return magicRows(parseCards("magic.md", card), [])[0]?.weight;
  });
  expect(weights).toEqual([0.5, 3]);
});
