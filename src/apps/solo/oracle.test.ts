import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { rigged } from "./hero.fixture";
import { ask, encounter, event, location, meaning, npc, type OracleTables, SETTINGS, setup } from "./oracle";

const read = (path: string) => JSON.parse(readFileSync(path, "utf8"));
const tables: OracleTables = read("assets/oracle.json");
const ratings = new Map<string, number | null>(
  read("data/monsters.json").monsters.map(({ name, cr }: { name: string; cr: number | null }) => [name, cr]),
);
const crOf = (name: string) => ratings.get(name) ?? null;

test.each([
  [
    "even",
    {
      10: "Yes, and",
      11: "Yes!",
      45: "Yes",
      46: "Yes, but",
      50: "Yes, but",
      51: "No, but",
      55: "No, but!",
      56: "No",
      90: "No",
      91: "No, and",
      99: "No, and!",
      100: "No, and",
    },
  ],
  ["impossible", { 2: "Yes, and", 3: "Yes", 6: "Yes, but", 15: "No, but", 82: "No", 83: "No, and" }],
  ["certain", { 18: "Yes, and", 85: "Yes", 98: "No", 99: "No, and!" }],
])("answers at %s odds, with an event on a double", (odds, answers) => {
  for (const [roll, expected] of Object.entries(answers)) {
    const { answer, event: happens, yes } = ask({ rng: rigged(`d100 ${roll}`) }, tables, odds);
    expect(`${roll} ${answer}${happens ? "!" : ""}`).toBe(`${roll} ${expected}`);
    expect(yes).toBe(answer.startsWith("Yes"));
  }
});

test("unknown odds are even, and scenes go as expected, differently, or not yet", () => {
  expect(ask({ rng: 1 }, tables, "toString").odds).toBe("Even odds");
  const kinds = [6, 7, 8, 9].map((face) => setup({ rng: rigged(`d10 ${face}`) }, tables));
  expect(kinds.map(({ kind }) => kind)).toEqual(["expected", "altered", "altered", "interrupted"]);
  expect(kinds[3]?.text).toBe(`Something else happens first: ${kinds[3]?.event?.focus.toLowerCase()}.`);
});

test("the same stream tells the same story", () => {
  const tell = (rng: number) => {
    const journal = { rng };
    const all = [event, npc, location].map((roll) => roll(journal, tables));
    return [...all, meaning(journal, tables, "description"), encounter(journal, tables, "road", 3, crOf), journal.rng];
  };
  expect(tell(7)).toEqual(tell(7));
});

test("encounters fit one hero", () => {
  const road = { ...tables, encounters: { ...tables.encounters, road: ["A", "B", "C", "D", "E", "F"] } };
  const cr: Record<string, number | null> = { A: 0, B: 0.125, C: 0.125, D: 0.25, E: 0.5, F: null };
  const met = new Set<string>();
  for (let rng = 1; rng < 50; rng++) {
    const found = encounter({ rng }, road, "road", 1, (name) => cr[name] ?? null);
    if (!("error" in found)) met.add(`${found.monsters[0]?.count} ${found.monsters[0]?.name} ${found.xp}`);
  }
  expect([...met].sort()).toEqual(["1 D 50", "2 C 50"]);
  const journal = { rng: 5 };
  expect(encounter(journal, tables, "constructor", 2, crOf)).toEqual({
    error: "Nothing in that setting suits a level 2 hero. Try another setting.",
  });
  expect(journal.rng).toBe(5);
});

test("the shipped tables are whole: no word twice, every creature in the bestiary, a fight at every level", () => {
  const { npc: people, locations, encounters } = tables;
  const lists = {
    ...{ odds: 7, eventFocus: 16, sceneAltered: 20, actions: 100, subjects: 100, descriptors: 100, nouns: 100 },
    ...{ roles: 50, traits: 50, wants: 50, names: 60, kinds: 50, features: 50, moods: 30 },
  };
  const all: Record<string, unknown[]> = { ...(tables as object), ...people, ...locations };
  for (const [name, size] of Object.entries(lists)) {
    expect(new Set(all[name]!.map((entry) => JSON.stringify(entry))).size, name).toBe(size);
  }
  expect(Object.keys(encounters)).toEqual(SETTINGS.map(({ id }) => id));
  for (const { id } of SETTINGS) {
    expect(
      encounters[id].filter((name) => !ratings.has(name)),
      id,
    ).toEqual([]);
    expect(new Set(encounters[id]).size, id).toBeGreaterThanOrEqual(18);
    for (let level = 1; level <= 20; level++)
      expect(encounter({ rng: level }, tables, id, level, crOf)).toHaveProperty("xp");
  }
});
