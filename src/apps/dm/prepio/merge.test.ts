import { expect, test } from "vitest";
import { cleanEncounter, cleanNote, cleanSession } from "../records";
import { type Clash, mergePrep, type PrepLists } from "./merge";

const nothing = (): PrepLists => ({ sessions: [], encounters: [], notes: [] });

test("a session that is taken where it came from becomes a copy with its own encounters", () => {
  const arriving = () => ({
    ...nothing(),
    sessions: [cleanSession({ id: "s1", title: "Low tide", sections: { toolbox: ["e1", "other"] } })!],
    encounters: [cleanEncounter({ id: "e1", name: "Toll", monsters: [{ name: "Bandit", count: 2 }] })!],
  });
  const mine = nothing();
  mergePrep(mine, arriving(), "both");
  mergePrep(mine, arriving(), "both");
  expect(mine.sessions.map(({ title }) => title)).toEqual(["Low tide", "Low tide (copy)"]);
  expect(mine.sessions[0]!.id).not.toBe(mine.sessions[1]!.id);
  expect(mine.sessions.map(({ sections }) => sections.toolbox)).toEqual(mine.encounters.map(({ id }) => [id, "other"]));
});

test.each<[Clash, string[], string[]]>([
  ["both", ["Hale: mine", "Hale (2): one", "Hale (3): two"], ["Hale: one", "Hale (2): two"]],
  ["replace", ["Hale: two"], ["Hale: two"]],
  ["skip", ["Hale: mine"], ["Hale: one"]],
])("two arriving entries of one name, with %s", (clash, whereTaken, whereNew) => {
  const note = (body: string) => cleanNote({ id: "n1", name: "Hale", body })!;
  const merged = (notes: PrepLists["notes"]) => {
    const mine = { ...nothing(), notes };
    mergePrep(mine, { ...nothing(), notes: [note("one"), note("two")] }, clash);
    expect(new Set(mine.notes.map(({ id }) => id)).size).toBe(mine.notes.length);
    return mine.notes.map(({ name, body }) => `${name}: ${body}`);
  };
  expect(merged([note("mine")])).toEqual(whereTaken);
  expect(merged([])).toEqual(whereNew);
});
