import { resolve } from "node:path";
import { expect, test } from "vitest";
import { assemble } from "../../tools/data/files";
import { bestiaryRows, parseQuery, searchMonsters } from "./bestiary";

const { monsters } = JSON.parse(assemble(resolve(import.meta.dirname, "../../content")).get("monsters.json")!);

test.each([
  ["cr 1/2 goblin", { text: "goblin", cr: 0.5 }],
  ["Goblin CR: 0.25", { text: "goblin", cr: 0.25 }],
  ["cr2", { text: "", cr: 2 }],
  ["sacred 3", { text: "sacred 3", cr: null }],
])("the search %o is taken apart", (typed, parts) => {
  expect(parseQuery(typed)).toEqual(parts);
});

test("monsters are found by name and rating, one row a name", () => {
  const rows = bestiaryRows(monsters, false);
  const found = searchMonsters(rows, "dragon");
  expect(new Set(rows.map(({ hay }) => hay)).size).toBe(rows.length);
  expect(found).toHaveLength(30);
  const starts = found.map(({ hay }) => hay.startsWith("dragon"));
  expect(starts).toEqual([...starts].sort((a, b) => Number(b) - Number(a)));
  expect(searchMonsters(rows, "cr 1/2")).toEqual(searchMonsters(rows, "cr 0.5"));
  expect(searchMonsters(rows, " ")).toEqual([]);
});
