import { beforeAll, expect, test, vi } from "vitest";
import { monster, monsters } from "../src/apps/solo/content";
import { parseMarkdown } from "../src/apps/solo/markdown";
import { serveFiles } from "./adventures/files";
import { playAll, report } from "./adventures/play";

beforeAll(async () => {
  serveFiles();
  await monsters();
});

const HEAD = "# T\nlevel: 1 | author: A | start: a\n## @flags\n- never: Never\n";

/** What the tool says about a story, and whether it calls it sound. */
async function judge(story: string): Promise<{ isSound: boolean; told: string[] }> {
  const { adventure } = parseMarkdown(HEAD + story);
  const told = vi.spyOn(console, "log").mockImplementation(() => {});
  const isSound = report(adventure!, await playAll({ adventure: adventure!, lookup: monster }, 20));
  const lines = told.mock.calls.map(([line]) => String(line));
  told.mockRestore();
  return { isSound, told: lines };
}

test("care pays where danger can be seen", async () => {
  const { isSound, told } = await judge(`## a: A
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
Text.`);
  const [careful, , careless] = told
    .find((line) => line.startsWith("  All"))!
    .match(/\d+(?= %)/g)!
    .map(Number);
  expect(isSound).toBe(true);
  expect(careful).toBeGreaterThan(careless! + 20);
});

test("a way that ends nowhere, or never, or that nobody finds is a fault", async () => {
  const { isSound, told } = await judge(`## a: A
Text.
- [Wait](#b)
- [Round](#a)
## b: B
Text.
- [Open](#c) {requires: flag never}
## c: C
{end: victory}
Text.`);
  expect(isSound).toBe(false);
  expect(told.filter((line) => line.startsWith("FAULT"))).toEqual([
    'FAULT    No way on at "b", in 480 runs',
    'FAULT    Nobody came to "c"',
  ]);
});
