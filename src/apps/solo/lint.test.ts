import { expect, test } from "vitest";
import { emptyAdventure } from "./format";
import { hookOf, links, reachable, stats, targetsOf, validate } from "./lint";
import { parseMarkdown } from "./markdown";
import { problemText, readAdventureText } from "./reading";

const HEAD = "# T\nlevel: 1 | author: A\n";

test("eight bad lines are told each in its place", () => {
  const text = `# T
level: 3-1 | author: A
## Bad: X
lost
## a: A
- [Go](#b) {check: Stealth, fail: #b}
## b: B
{end: win}`;
  const result = readAdventureText(text);
  const errors = result.problems.filter((problem) => problem.level === "error");
  expect(result).toMatchObject({ kind: "error", error: "That adventure has 6 problems." });
  expect(errors.map((problem) => problem.line)).toEqual([2, 3, 6, 8, 7, undefined]);
  expect(problemText(errors.at(-1)!)).toBe("The adventure has no ending - mark a scene as one.");
});

test.each([
  ["  ", "That is empty."],
  ["{", "That file is not valid JSON."],
  ['{"format":"x"}', "That is not a Kestrelon adventure."],
  ["#Title", 'That is not an adventure: Solo Markdown starts with a "# Title" line.'],
  [`\uFEFF<!-- x -->\n${HEAD}## a: A\nx\n{end: defeat}\n- [Go](#b)`, "That adventure has a problem."],
])("%s is no adventure", (text, error) => {
  expect(readAdventureText(text)).toMatchObject({ kind: "error", error });
});

test("a story is judged as a whole", () => {
  const { adventure } = parseMarkdown(`${HEAD}start: a
## @items
- rope: Rope
## @flags
- seen: Seen
- never: Never
## a: A
Text.
- [Go](#b) {requires: flag seen & item lamp, effects: flag +unknown}
- [Fight](#c) {fight: Yeti + constructor, lose: #d, flee: #a}
- [Try](#b) {check: Stealth DC 0}
## b: B
{end: neutral}
Text.
- [On](#a)
## c: C
## e: E
Text.
- [Back](#a)`);
  const found = validate(adventure!, { monsterExists: (name) => name === "Yeti" });
  expect(found.map(({ code, scene, choice }) => [code, scene, choice])).toEqual([
    ["unknown-item", "a", 0],
    ["unknown-flag", "a", 0],
    ["missing-target", "a", 1],
    ["unknown-monster", "a", 1],
    ["no-dc", "a", 2],
    ["no-fail", "a", 2],
    ["end-choices", "b", null],
    ["no-text", "c", null],
    ["dead-end", "c", null],
    ["unreachable", "e", null],
    ["unused-flag", null, null],
    ["unused-item", null, null],
  ]);
  expect(found[2]?.msg).toBe('The choice "Fight" loses to "d", which does not exist.');
  expect(targetsOf(adventure!.scenes.a!.choices[1]!).map(({ why }) => why)).toEqual(["win", "lose", "flee"]);
  expect([...links(adventure!)][0]).toEqual(["a", ["b", "c", "d", "a"]]);
  expect([...reachable(adventure!)]).toEqual([
    ["a", 0],
    ["b", 1],
    ["c", 1],
  ]);
  expect(stats(adventure!)).toEqual({ scenes: 4, endings: 1, checks: 1, fights: 1, words: 3 });
});

test("the hook is the first sentence", () => {
  const hook = (blurb: string) => hookOf({ ...emptyAdventure(), blurb });
  expect([hook("Ten gold, v1.5. More."), hook("No end\n\nOther."), hook("x".repeat(300)).length]).toEqual([
    "Ten gold, v1.5.",
    "No end",
    200,
  ]);
});
