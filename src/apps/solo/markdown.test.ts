import { expect, test } from "vitest";
import { effortOf } from "../../../tests/effort";
import { EVERYTHING } from "./adventure.fixture";
import { MAX_TEXT } from "./format";
import { parseMarkdown, toMarkdown } from "./markdown";
import { problemText } from "./reading";

const HEAD = "# T\nlevel: 1 | author: A | start: a\n";
const read = (text: string) => parseMarkdown(text);
const told = (text: string) => read(text).problems.map(problemText);
/** What the reader says about one line of a scene. */
const choice = (line: string) => {
  const { adventure, problems } = read(`${HEAD}## a: A\n${line}`);
  return { choice: adventure?.scenes.a?.choices[0], told: problems.map((problem) => problem.msg) };
};

test("everything that the dialect can say is read, written and read back the same", () => {
  const { ok, adventure, problems, lines } = read(EVERYTHING);
  expect([ok, problems]).toEqual([true, []]);
  expect(toMarkdown(adventure!)).toBe(EVERYTHING);
  expect(adventure).toMatchObject({
    levels: [1, 2],
    hideDC: true,
    rest: "anywhere",
    licence: "CC-BY-4.0 | with thanks",
  });
  expect(adventure!.monsters["Reed Eater"]).toMatchObject({ hp: 11, cr: 0.5, multiattack: 2, saves: "dex +4, con +2" });
  expect(adventure!.scenes.gate!.choices[1]!.requires).toEqual({
    all: [{ any: [{ item: "brass-key" }, { gold: 5 }] }, { notFlag: "bell" }],
  });
  expect(lines.get("gate")).toEqual({ line: 26, choices: [34, 35, 36, 37] });
});

test("a text that is no adventure is told everything that is missing", () => {
  expect(told("")).toEqual([
    'line 1: the adventure has no "# Title" line',
    'line 2: the metadata line needs "level: 1-3"',
    'line 2: the metadata line needs "author: ..."',
  ]);
  const prose = read("Once upon a time");
  expect([prose.adventure?.blurb, prose.problems.length]).toEqual(["Once upon a time", 4]);
  expect(read("x".repeat(MAX_TEXT + 1))).toMatchObject({ ok: false, adventure: null, problems: [{ line: 0 }] });
});

test("the scene after the last one that fits ends the reading", () => {
  const scenes = Array.from({ length: 602 }, (_, n) => `## s${n}: S`).join("\n");
  const { adventure, problems } = read(HEAD.replace("start: a", "start: s0") + scenes);
  expect([Object.keys(adventure!.scenes).length, problems.map(problemText)]).toEqual([
    600,
    ["line 603: too many scenes (the limit is 600)"],
  ]);
});

test.each([
  ["level: 0 | author: A", ["levels run from 1 to 20, low to high"]],
  ["level: one | author: A", ['level is "1" or "1-3"']],
  [
    "level: 1 | author: A | id: No | rest: never",
    ["the id must be lowercase letters, digits and hyphens", 'rest is "scene" or "anywhere"'],
  ],
  [
    "Prose first.\nlevel: 1 | author: A",
    ['the metadata line needs "level: 1-3"', 'the metadata line needs "author: ..."'],
  ],
])("metadata: %s", (line, expected) => {
  expect(read(`# T\n${line}`).problems.map((problem) => problem.msg)).toEqual(expected);
});

test("sections may hold mistakes without losing what stands around them", () => {
  const { adventure, problems } = read(`${HEAD}## @items
- key: Key | one {use: heal much}
nonsense
- key: Other key
## @flags
- constructor:
## Bad: heading
skipped
## a: First
two
lines
# Second title
> nothing
{end: Victory, mood: dark, what}
- [No target]
- [ ](#a)
## b: Middle
## a: Again
<!-- a remark -->
1 < 2`);
  expect(problems.map(problemText)).toEqual([
    'line 4: an item use is "{use: heal 2d4+2}"',
    'line 5: write an item as "- brass-key: Brass key | what it is"',
    'line 6: the item "key" is defined twice',
    'line 9: a scene heading is "## id: Title" with a lowercase id (letters, digits, hyphens)',
    'line 14, scene a: only the first line is a "# " title; scenes use "## "',
    'line 15, scene a: a "> " line in a scene is "> effect: ..."',
    'line 16, scene a: cannot read "what"',
    'line 16, scene a: a scene attribute is end or rest, not "mood"',
    'line 17, scene a: write a choice as "- [What you do](#scene-id) {attributes}"',
    'line 18, scene a: write a choice as "- [What you do](#scene-id) {attributes}"',
    'line 20: the scene id "a" is used twice',
  ]);
  expect(adventure!.items.key).toEqual({ name: "Other key", text: "" });
  expect(Object.entries(adventure!.flags)).toEqual([["constructor", ""]]);
  expect(Object.entries(adventure!.scenes).map(([id, scene]) => [id, scene.text])).toEqual([
    ["a", "1 < 2"],
    ["b", ""],
  ]);
});

test.each([
  ["{check: Stealth, fail: #b, adv: yes}", ['check: a check needs a DC: "Wisdom (Perception) DC 12"']],
  ["{check: Stealth DC 10}", ['a check needs "fail: #scene" for when it fails']],
  ["{check: Stealth DC 10, fail: b}", ['fail: write "#scene-id"']],
  ["{fail: #b}", ['"fail" belongs with a check']],
  ["{flee: #b}", ['"lose" and "flee" belong with a fight']],
  ["{fight: Wolf x13}", ["fight: between 1 and 12 of each monster"]],
  ["{fight: Wolf, xp: many}", ["xp is a whole number"]],
  ["{fight: Wolf, check: Stealth DC 9, fail: #a}", ["a choice is a check or a fight, not both"]],
  [
    `{fight: ${Array.from({ length: 14 }, (_, n) => `M${n}`).join(" + ")}}`,
    ["fight: only the first 12 kinds of monsters take part"],
  ],
  ["{why: no, thanks}", ['cannot read "thanks" in a choice']],
  ["{adv: yes, mood: dark}", ['"mood" is not a choice attribute']],
])("a choice with %s", (attributes, expected) => {
  expect(choice(`- [Go](#a) ${attributes}`).told).toEqual(expected);
});

test("no text of an adventure can pose as another line", () => {
  const adventure = read(EVERYTHING).adventure!;
  adventure.title = "T\n## x: X";
  adventure.items.salve!.text = "a\n## x: X";
  adventure.monsters["Reed Eater"]!.speed = "1 ft.\r## x: X";
  adventure.scenes.gate!.title = "G\n## x: X";
  adventure.scenes.gate!.choices[0]!.label = "L\n## x: X";
  expect(Object.keys(read(toMarkdown(adventure)).adventure!.scenes)).toEqual(["gate", "yard"]);
});

test("long nonsense takes no longer than long sense", () => {
  const scene = `${HEAD}## a: A\n`;
  for (const [start, part] of [
    ["", " x"],
    [`${HEAD}## @items\n- a: `, "  |"],
    [`${HEAD}## @monster M\nstats: `, "a \t"],
    [`${HEAD}## @monster M\n- attack: M | +1 | `, "1 + "],
    [`${scene}- [x](#a) {requires: `, "("],
    [`${scene}- [x](#a) {requires: skill a`, "  a"],
    [`${scene}- [x](#a) {requires: item a`, " & item a"],
    [`${scene}- [x](#a) {check: `, "DC  "],
    [`${scene}> effect: hp `, "1"],
    [`${scene}> effect: `, "(;"],
    ["", "## a: A\n"],
  ] as const) {
    const text = `${start}${part.repeat(2 ** 20 / part.length)}!}`;
    expect(
      effortOf(() => read(text)),
      text.slice(0, 60),
    ).toBeLessThan(5000);
  }
});
