import { expect, test } from "vitest";
import { EVERYTHING } from "./adventure.fixture";
import { readAdventureJson, readDraft, toJson } from "./adventurejson";
import { exportLosses } from "./losses";
import { parseMarkdown } from "./markdown";
import { newMonster } from "./monsterblock";

const everything = () => parseMarkdown(EVERYTHING).adventure!;
const travelled = (value: unknown) => JSON.parse(JSON.stringify(value));
const BASE = { format: "kestrelon-adventure", v: 1, title: "T", start: "a", levels: [1.7, 3.2] };
const read = (more: object) => readAdventureJson({ ...BASE, scenes: {}, ...more });
const told = (more: object) => read(more).problems.map(({ scene, msg }) => (scene ? `${scene}: ${msg}` : msg));

test("an adventure comes back from a file, and as a draft, as it was", () => {
  expect(readAdventureJson(travelled(toJson(everything())))).toEqual({
    ok: true,
    adventure: everything(),
    problems: [],
  });
  expect(readDraft(travelled(everything()))).toEqual(everything());
  expect([exportLosses(everything(), "json"), exportLosses(everything(), "markdown")]).toEqual([[], []]);
});

test("what is no adventure of this version is refused", () => {
  const refused = [[], { v: 1 }, { ...BASE, v: 2 }].map(readAdventureJson);
  expect(refused.map(({ adventure, problems }) => [adventure, problems[0]?.msg])).toEqual([
    [null, "That is not an adventure."],
    [null, "That is not a Kestrelon adventure file."],
    [null, "That adventure was made by a newer Kestrelon Solo. Update the app, then import it again."],
  ]);
  expect(read({ v: 0.5 }).adventure?.levels).toEqual([1, 3]);
});

test("each damaged part is named and left out", () => {
  const go = { label: "Go", to: "a" };
  const choices = [
    ...[1, { label: " ", to: "a" }, { label: "x", to: "A" }],
    {
      ...go,
      check: { dc: 12, skill: "stealth" },
      requires: { all: [] },
      effects: [{ gold: "1" }, { gold: 1, extra: 1 }],
    },
    { label: "Go", to: "gate", fight: { monsters: [{ name: "Goblin", count: 30 }, {}], win: "yard", lose: "?" } },
    { ...go, requires: { all: null, any: [{ item: "key", other: 1 }] } },
    ...Array(45).fill(go),
  ];
  const given = {
    levels: [3, 1],
    items: { Key: { name: "x" }, key: { name: "Key", use: { heal: "much" } } },
    flags: { "no id": "x" },
    scenes: { a: { end: "win", rest: "nap", choices }, B: {}, c: 1 },
  };
  expect(told(given)).toEqual([
    "levels must be [low, high] between 1 and 20",
    'the item "Key" is damaged',
    'the flag "no id" has a bad id',
    "a: end must be victory, defeat, neutral or null",
    "a: rest must be short, long or null",
    "a: choice 1: it is damaged",
    "a: choice 2: it has no label",
    "a: choice 3: it has no target scene",
    "a: choice 4: all/any must be a non-empty list",
    "a: choice 4: a check needs a fail scene",
    "a: choice 4: gold must be a whole number",
    "a: choice 5: a fight monster has no name",
    "a: choice 5: lose must name a scene",
    '"B" is not a scene id (lowercase letters, digits, hyphens)',
    "c: the scene is damaged",
  ]);
  const { adventure } = read(given);
  expect(adventure?.items).toEqual({ key: { name: "Key", text: "" } });
  expect(adventure?.scenes.a?.choices).toHaveLength(37);
  expect(adventure?.scenes.a?.choices.slice(0, 3)).toEqual([
    { label: "Go", to: "a", check: { dc: 12, skill: "Stealth" }, effects: [{ gold: 1 }] },
    { label: "Go", to: "yard", fight: { monsters: [{ name: "Goblin", count: 12 }], win: "yard" } },
    { label: "Go", to: "a", requires: { any: [{ item: "key" }] } },
  ]);
});

test("a received monster keeps known fields within their bounds, and nothing else", () => {
  const bite = { name: "Bite", hit: 4, dmg: [{ dice: "1d6", type: "Piercing" }], evil: 1 };
  const breath = { name: "Breath", kind: "save", dc: { abil: "DEX", val: 13 }, dmg: [{ dice: "2 d6", type: "fire" }] };
  const scores = { str: 10, dex: 1e9, con: 10, int: 10, wis: 10, cha: 10 };
  const wyrm = { ...scores, ac: 12, hp: 30, multiattack: 1e9, attacks: [bite, breath], speed: {}, evil: { deep: 1 } };
  const { adventure, problems } = read({
    monsters: { Wyrm: wyrm, Giant: { ...wyrm, hp: 2500 }, Ghost: { ...wyrm, attacks: [] } },
  });
  expect(problems.map((problem) => problem.msg)).toEqual([
    "monster Giant needs a number ac and hp",
    "monster Ghost has no attacks",
  ]);
  const read1 = adventure!.monsters.Wyrm!;
  expect(read1).toMatchObject({ name: "Wyrm", multiattack: 9, dex: 99, speed: "30 ft." });
  expect(read1.attacks).toEqual([
    { name: "Bite", kind: "attack", hit: 4, dmg: [{ dice: "1d6", type: "piercing" }] },
    { name: "Breath", kind: "save", save: "dex", dc: 13, dmg: [{ dice: "2d6", type: "fire" }], halfOnSave: false },
  ]);
  expect(JSON.stringify(adventure)).not.toContain("evil");
});

test("a draft keeps what its author has not finished, and what only the dialect can say", () => {
  const long = "s".repeat(70);
  const draft = parseMarkdown(`# T
level: 1 | author: A
## ${long}: A
> effect: cond +sleepy
- [Go](#${long}) {requires: flag ${long}, check: Stealth DC 45}
## constructor: B`).adventure!;
  draft.scenes[long]!.choices.push({ label: "", to: "" });
  draft.monsters.Yeti = newMonster("Yeti");
  draft.title = "";
  expect(readDraft(structuredClone(draft))).toEqual(draft);
  expect([readDraft(null), readDraft({ format: "other" })]).toEqual([null, null]);
});

test("an export tells what its reader would miss", () => {
  const adventure = everything();
  adventure.scenes.gate!.text = "See:\n- [x](#yard)";
  adventure.scenes.gate!.choices[1]!.why = "locked, and wet";
  adventure.items.salve!.name = "Salve | old";
  adventure.scenes.yard!.choices.push({ label: "", to: "" });
  expect(exportLosses(adventure, "markdown")).toEqual([
    'The item "salve" would be lost or changed.',
    'The text of the scene "The gate" would be changed.',
    'The choice "Unlock" in the scene "The gate" would be lost or changed.',
    'The choice "" in the scene "The yard" would be lost or changed.',
  ]);
  expect(exportLosses(adventure, "json")).toEqual(['The choice "" in the scene "The yard" would be lost or changed.']);
});
