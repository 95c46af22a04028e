import { expect, test } from "vitest";
import type { CatalogueRow } from "../../../../catalogue/rows";
import { foldPrintings, rankByName } from "./match";

test("a search lists the best names first, and equal ones as the catalogue has them", () => {
  const names = [
    "Hobgoblin",
    "Goblin Warrior",
    "Forest Goblin",
    "Goblin",
    "Shadow Walker",
    "Half-Goblin",
    "Goblin Boss",
  ];
  const rank = (q: string) => rankByName(names, q, (name) => name);
  expect(rank(" goblin ")).toEqual([
    "Goblin",
    "Goblin Warrior",
    "Goblin Boss",
    "Forest Goblin",
    "Half-Goblin",
    "Hobgoblin",
    "Shadow Walker",
  ]);
  expect(rank("  ")).toBe(names);
});

test("the printings of a name are one line, headed by the character's own or the best", () => {
  const classic: CatalogueRow = { name: "Elf", source: "PHB" };
  const one: CatalogueRow = { name: "Elf", source: "XPHB", edition: "one" };
  const playtest: CatalogueRow = { name: "Elf", source: "XUA", edition: "one", ua: true };
  const orc: CatalogueRow = { name: "Orc", source: "PHB" };
  const list = [playtest, classic, orc, one];
  const lines = (...more: [groupOf?: (row: CatalogueRow) => string, isChosen?: (row: CatalogueRow) => boolean]) =>
    foldPrintings(list, ...more).map(({ group, rows, head }) => [group, head.source, rows.length]);
  expect(lines()).toEqual([
    ["", "XPHB", 3],
    ["", "PHB", 1],
  ]);
  expect(lines(undefined, (row) => row === classic)[0]).toEqual(["", "PHB", 3]);
  // A group stands behind what has none, and may hold the same name again.
  expect(lines((row) => (row.source === "XUA" ? "Other books" : ""))).toEqual([
    ["", "XPHB", 2],
    ["", "PHB", 1],
    ["Other books", "XUA", 1],
  ]);
});
