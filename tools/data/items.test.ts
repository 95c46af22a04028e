import { expect, test } from "vitest";
import { parseCards } from "./cards";
import { gearRows, magicRows } from "./items";

test("a magic weapon has a row for each printing only where they differ", () => {
  const figures = "type: Melee Weapon\ncategory: martial\ndamage";
  const plain = `# Longsword\n${figures}: 1d8 slashing\n\n# Trident\n${figures} 2014: 1d6 piercing\ndamage 2024: 1d8 piercing\n`;
  const magic = "# +1 Weapon\nrarity: uncommon\nmade from: Longsword, Trident\nnamed: +1 {base}\n\nIt hits better.";
  const rows = magicRows(parseCards("magic.md", magic), gearRows(parseCards("items.md", plain), new Map()));
  expect(rows.filter((row) => row.base_item).map((row) => [row.name, row.dmg1, row.srd_editions])).toEqual([
    ["+1 Longsword", "1d8", ["5.1", "5.2.1"]],
    ["+1 Trident", "1d6", ["5.1"]],
    ["+1 Trident", "1d8", ["5.2.1"]],
  ]);
});
