import { readdirSync, readFileSync } from "node:fs";
import { beforeAll, expect, test, vi } from "vitest";
import { bundled, monster, monsterExists, monsterNames, monsters } from "../src/apps/solo/content";
import type { Adventure } from "../src/apps/solo/format";
import { validate } from "../src/apps/solo/lint";
import { parseMarkdown } from "../src/apps/solo/markdown";
import { fetchFromDisk } from "./adventures/files";
import { hintsFor } from "./adventures/hints";
import { playAll, report } from "./adventures/play";
import type { Played } from "./adventures/player";

beforeAll(async () => {
  fetchFromDisk();
  await monsters();
});

const HEAD = "# T\nlevel: 1 | author: A | start: a\n## @flags\n- never: Never\n";

const story = (scenes: string) => parseMarkdown(HEAD + scenes).adventure!;

/** What the tool says about a story, and whether it calls it sound. */
async function judge(adventure: Adventure): Promise<{ isSound: boolean; told: string[] }> {
  const told = vi.spyOn(console, "log").mockImplementation(() => {});
  const isSound = report(adventure, await playAll({ adventure, lookup: monster }, 20));
  const lines = told.mock.calls.map(([line]) => String(line));
  told.mockRestore();
  return { isSound, told: lines };
}

test("care pays where danger can be seen", async () => {
  const { isSound, told } = await judge(
    story(`## a: A
Text.
- [Charge](#won) {fight: Ogre}
- [Sneak](#won) {check: Stealth DC 8, fail: #caught}
## caught: Caught
{rest: short}
Text.
- [Talk](#won) {check: Persuasion DC 10, fail: #lost}
## won: Won
{end: victory}
Text.
## lost: Lost
{end: defeat}
Text.`),
  );
  const [careful, , careless] = told
    .find((line) => line.startsWith("  All"))!
    .match(/\d+(?= %)/g)!
    .map(Number);
  expect(isSound).toBe(true);
  expect(careful).toBeGreaterThan(careless! + 20);
});

test("the careful know a story equally well however often it is played", async () => {
  const { adventure } = (await bundled())[0]!;
  const [few, many] = await Promise.all([2, 10].map((runs) => playAll({ adventure, lookup: monster }, runs)));
  for (const [cls, runs] of few!.careful) {
    const taken = (played: readonly Played[]) => played.slice(0, 2).map((one) => one.taken);
    expect(taken(many!.careful.get(cls)!), cls).toEqual(taken(runs));
  }
});

test("a way that ends nowhere, or never, or that nobody finds is a fault", async () => {
  const { isSound, told } = await judge(
    story(`## a: A
Text.
- [Wait](#b)
- [Round](#a)
## b: B
Text.
- [Open](#c) {requires: flag never}
## c: C
{end: victory}
Text.`),
  );
  expect(isSound).toBe(false);
  expect(told.filter((line) => line.startsWith("FAULT"))).toEqual([
    'FAULT    No way on at "b", in 480 runs',
    'FAULT    Nobody came to "c"',
  ]);
});

test("what newcomers type gets a hint, and what is right gets none", () => {
  const cases = {
    "rest: short": "{rest: short}",
    "End: victory": "{End: victory}",
    "stats: size Small, type Beast, ac 12, hp 7": '" | "',
    "> effect: item +key, gold +5": '"; gold +5"',
    "- [Take both](#b) {requires: gold 5, effects: item +key (yours, now), xp +10}": '"; xp +10"',
    "- [Fight](#b) {fight: Ogre + 2 Giant Rats, lose: #c}": '"Giant Rat x2", not "2 Giant Rats"',
    "- [Fight](#b) {fight: 3 wolves}": '"Wolf x3"',
  };
  const hints = hintsFor(Object.keys(cases).join("\n"), monsterNames());
  expect(hints).toEqual(
    Object.values(cases).map((text, at) => ({ line: at + 1, text: expect.stringContaining(text) })),
  );
  for (const file of readdirSync("assets/adventures").filter((name) => name.endsWith(".md"))) {
    expect(hintsFor(readFileSync(`assets/adventures/${file}`, "utf8"), monsterNames()), file).toEqual([]);
  }
});

test("every shipped adventure is listed, clean, and holds for every class", async () => {
  const shipped = await bundled();
  const files = readdirSync("assets/adventures").filter((name) => name.endsWith(".md"));
  expect(shipped.map(({ file }) => file).sort()).toEqual(files.sort());
  for (const { adventure, file, problems } of shipped) {
    expect(problems, file).toEqual([]);
    expect(validate(adventure, { monsterExists }), file).toEqual([]);
    const { told } = await judge(adventure);
    expect(
      told.filter((line) => line.startsWith("FAULT")),
      file,
    ).toEqual([]);
  }
});
