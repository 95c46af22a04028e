import { existsSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { FILES } from "./client";
import { scrubRecord, scrubText } from "./scrub";

const DATA = new URL("../../../data/", import.meta.url);

test.each([
  ["At will: Otto's irresistible dance, light", "At will: irresistible dance, light"],
  ["TASHA’S HIDEOUS LAUGHTER and melf's Acid Arrow", "Hideous Laughter and Acid Arrow"],
  ["Carrion Crawler Mucus", "Crawler Mucus"],
  ["A villain (such as Strahd von Zarovich) flees.", "A villain flees."],
  ["For more, look in the Monster Manual or elsewhere for stat blocks.", "For more, look for stat blocks."],
  ['You swim (see chapter 8, "Adventuring").', "You swim."],
  ["Cast it (see the Player’s Handbook).", "Cast it."],
  ["See the Dungeon Master's Guide for the rules on traps.", "See the rules on traps."],
  ["Dragons appear in the Monster Manual. Run.", "Dragons. Run."],
  [
    "It may not answer, as the Lady of Pain does in Sigil, and the wish fails.",
    "It may not answer and the wish fails.",
  ],
  ['Elves roam. In Eberron, they ride. "All hail Vecna!" Then they rest.', "Elves roam. Then they rest."],
  ["1 | Elf\n2 | Githyanki\n3 | Beholder\nSigils glow.", "1 | Elf\n3 | Beholder\nSigils glow."],
  ["Bigby", ""],
])("%s", (text, clean) => expect(scrubText(text)).toBe(clean));

test("a row is cleaned at every depth, its keys too, and stays as it is where it is clean", () => {
  const row = {
    name: "Lich",
    level: 3,
    lists: [{ "Otto's irresistible dance": null, text: ["Strahd laughs. He left."] }],
  };
  expect(scrubRecord(row)).toEqual({
    name: "Lich",
    level: 3,
    lists: [{ "irresistible dance": null, text: ["He left."] }],
  });
  expect(row.lists[0]?.text).toEqual(["Strahd laughs. He left."]);
  const clean = { name: "Lich", lists: [{ text: "An undead." }] };
  expect(scrubRecord(clean)).toBe(clean);
});

test("a long text is read once, whatever it holds", () => {
  for (const part of ["(such as Strahd ", "See the Monster Manual for ", "[A", "''s"])
    expect(typeof scrubText(part.repeat((1 << 20) / part.length))).toBe("string");
});

// Whatever ships is from the SRD: a name on the lists that stands in it is there by right, and has to leave the lists.
test.skipIf(!existsSync(new URL("spells.json", DATA)))("no row that ships is changed", () => {
  const changed: string[] = [];
  for (const file of FILES) {
    const lists: Record<string, unknown> = JSON.parse(readFileSync(new URL(`${file}.json`, DATA), "utf8"));
    for (const row of Object.values(lists).filter(Array.isArray).flat())
      if (JSON.stringify(scrubRecord(row)) !== JSON.stringify(row)) changed.push(`${file}: ${row.name}`);
  }
  expect(changed).toEqual([]);
});
