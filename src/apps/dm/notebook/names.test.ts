import { expect, test } from "vitest";
import { cleanNote, cleanSession } from "../records";
import { entriesNamed, mentionsOf, namesIn, piecesOf } from "./names";

const link = (target: string, shown = target) => ({ target, shown });

test.each<[string, unknown[]]>([
  ["See [[ Abbot Hale ]] now", ["See ", link("Abbot Hale"), " now"]],
  ["[[Hale|the | abbot]][[Ashfen]]", [link("Hale", "the | abbot"), link("Ashfen")]],
  ["[[Hale| ]]", [link("Hale")]],
  ["[[ ]] [[]] [[open\nend]] [[a]", ["[[ ]] [[]] [[open\nend]] [[a]"]],
  [`[[${"x".repeat(121)}]]`, [`[[${"x".repeat(121)}]]`]],
])("the links in %j", (text, pieces) => expect(piecesOf(text)).toEqual(pieces));

test("a mention needs no closing brackets", () => {
  expect(namesIn("[[Hale and [[Ashfen|there]], [[ Bell ]\n[[")).toEqual(["Hale and [[Ashfen", "Bell"]);
});

const note = (name: string, body = "") => cleanNote({ name, body })!;

test("names with quotation marks are found in sessions, with either apostrophe", () => {
  const notes = [
    note('The "Old" Mill'),
    note("Hale's bell", "[[The “New” Mill]]"),
    note("Ashfen", "[[hale’s bell|it]]"),
  ];
  const [mill, bell, ashfen] = notes;
  const find = (name: string) => notes.find((one) => one.name === name) ?? null;
  const sections = {
    cast: [{ name: "Ashfen", wants: 'to see [[The "Old" Mill]]' }],
    cheat: "[[Hale’s bell tower]]",
  };
  const session = cleanSession({ sections })!;
  expect(mentionsOf(mill!.name, notes, [session])).toEqual({ notes: [], sessions: [session] });
  expect(mentionsOf(bell!.name, notes, [session])).toEqual({ notes: [ashfen], sessions: [session] });
  expect(mentionsOf("Bell", notes, [session])).toEqual({ notes: [], sessions: [] });
  expect(entriesNamed(session, find)).toEqual([mill, ashfen]);
});
