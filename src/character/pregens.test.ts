import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { CatalogueRow, DataFileName, ItemRow, SpellRow } from "../catalogue/rows";
import { buildSheet, validate } from "../rules/sheet";
import type { RulesRefs } from "../rules/types";
import { characterFile, parseCharacterFile } from "./file";
import { PREGENS } from "./pregens";

const DATA = join(import.meta.dirname, "../../data");
const isBuilt = existsSync(join(DATA, "classes.json"));
const rows = <Row extends CatalogueRow>(file: DataFileName, list: string): Row[] =>
  JSON.parse(readFileSync(join(DATA, file), "utf8"))[list];

test.each(PREGENS)("$role reads back from a file unchanged, and was never at a table", ({ sheet }) => {
  const file = characterFile(sheet);
  expect(parseCharacterFile(file.text).data).toEqual(JSON.parse(JSON.stringify(sheet)));
  expect(file.text).not.toContain("_rev");
});

test.skipIf(!isBuilt)("over the rules data as it ships, no hero owes anything or carries what there is not", () => {
  const refs = {
    classes: rows("classes.json", "classes"),
    races: rows("races.json", "races"),
    feats: rows("feats.json", "feats"),
    backgrounds: rows("backgrounds.json", "backgrounds"),
    optfeatures: rows("optionalfeatures.json", "features"),
  } as RulesRefs;
  const items = rows<ItemRow>("items.json", "items");
  const spells = new Set(rows<SpellRow>("spells.json", "spells").map((spell) => spell.name));
  const figures = ["type", "type_code", "weight", "value_gp", "ac"] as const;
  const attack = ["weapon_category", "dmg1", "dmg2", "dmg_type", "range"] as const;
  for (const { sheet } of PREGENS) {
    expect(validate(sheet, buildSheet(sheet, refs))).toEqual([]);
    for (const name of [...sheet.spells.cantrips, ...sheet.spells.prepared, ...sheet.spells.book])
      expect(spells).toContain(name);
    for (const { name, item } of sheet.inventory) {
      const row = items.find((each) => each.name === name && each.edition === item.edition);
      for (const figure of row ? [...figures, ...(row.weapon_category ? attack : [])] : [])
        expect([name, figure, item[figure] ?? null]).toEqual([name, figure, row?.[figure] || null]);
    }
  }
});
