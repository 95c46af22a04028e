import { beforeEach, expect, test, vi } from "vitest";

/** What the server has, by path; anything else is missing. */
const files = new Map<string, string>();
let asked: string[] = [];

beforeEach(() => {
  vi.resetModules(); // each test is a page of its own
  vi.spyOn(console, "warn").mockImplementation(() => {});
  files.clear();
  asked = [];
  vi.stubGlobal("fetch", async (path: string) => {
    asked.push(path);
    const text = files.get(path);
    return text === undefined ? new Response("", { status: 404 }) : new Response(text);
  });
});

const STORY = "# One\nlevel: 1 | author: A | start: a\n## a: A\n{end: victory}\nText.";

test("shipped adventures come in their order, without those that are missing, and are asked for once", async () => {
  const { bundled } = await import("./content");
  expect(await bundled()).toEqual([]);
  files.set("assets/adventures/index.json", '{"adventures": ["b c.md", "gone.md", 5, "a.md"]}');
  files.set("assets/adventures/b%20c.md", STORY);
  files.set("assets/adventures/a.md", STORY);
  const [first, second] = await Promise.all([bundled(), bundled()]);
  expect(first.map(({ file, adventure, source }) => [file, adventure.title, source])).toEqual([
    ["b c.md", "One", "bundled"],
    ["a.md", "One", "bundled"],
  ]);
  expect([second, asked.filter((path) => path.endsWith("index.json")).length]).toEqual([first, 2]);
});

test("a bestiary or oracle that did not arrive is asked for again", async () => {
  const { monster, monsterExists, monsterNames, monsters, oracle } = await import("./content");
  expect([(await monsters()).size, monsterExists("Wolf"), await oracle()]).toEqual([0, false, null]);
  files.set("data/monsters.json", '{"monsters": [{"name": "Wolf", "cr": 1}, {"name": "Ape"}, {"name": "Wolf"}, {}]}');
  files.set("assets/oracle.json", '{"version": 1}');
  await monsters();
  expect([monster("Wolf")?.cr, monster("wolf"), monsterNames(), await oracle()]).toEqual([
    1,
    null,
    ["Ape", "Wolf"],
    { version: 1 },
  ]);
});
