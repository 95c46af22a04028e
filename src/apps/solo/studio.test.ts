import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { mulberry } from "../../core/chance";
import { EVERYTHING } from "./adventure.fixture";
import { readDraft } from "./adventurejson";
import { type Adventure, type AdventureChoice, emptyAdventure } from "./format";
import { parseCheck, parseEffects, parseRequires } from "./grammar";
import { validate } from "./lint";
import { exportLosses } from "./losses";
import { parseMarkdown, toMarkdown } from "./markdown";
import { monsterMarkdown } from "./monsterblock";
import { type ChoiceForm, formOf, NEW_SCENE, saveChoice } from "./studiochoice/form";
import {
  addMonster,
  addScene,
  leadingTo,
  putMonster,
  readMonsterText,
  readWhole,
  renameScene,
  saveFlag,
  saveItem,
} from "./studioedit";
import { SAMPLE } from "./studiohelp";
import { layoutScenes } from "./studiomap";

const probe = () => parseMarkdown(EVERYTHING).adventure!;
const anyMonster = () => true;

test("a scene gets a free id, and takes everything that leads to it along to another", () => {
  const adventure = probe();
  const titles = ["New scene", "New scene", "?!", "?!", "x".repeat(100), "x".repeat(100)];
  const ids = titles.map((title) => addScene(adventure, title));
  expect(ids).toEqual(["new-scene", "new-scene-2", "scene", "scene-2", "x".repeat(64), `${"x".repeat(62)}-2`]);

  const before = toMarkdown(adventure);
  expect(leadingTo(adventure, "gate")).toEqual(["gate"]);
  renameScene(adventure, "gate", "constructor");
  expect(toMarkdown(adventure)).toBe(
    before
      .replace("start: gate", "start: constructor")
      .replace("## gate", "## constructor")
      .replaceAll("#gate", "#constructor"),
  );
});

/** Saves the first choice of a scene from its sheet, with some of it changed. */
function refill(adventure: Adventure, scene: string, at: number, change: Partial<ChoiceForm>): string[] {
  const was = adventure.scenes[scene]!.choices[at] ?? null;
  return saveChoice(adventure, scene, was, { ...formOf(was, scene, "gate"), ...change }, (name) => name === "Wolf");
}

test("a choice keeps what its sheet does not show, and is not changed while anything is wrong", () => {
  const adventure = probe();
  const { choices } = adventure.scenes.gate!;
  choices[0]!.check!.ability = "cha"; // Charisma (Athletics)
  const before = structuredClone(choices);
  for (const at of choices.keys()) expect(refill(adventure, "gate", at, {})).toEqual([]);
  expect(choices).toEqual(before);

  expect(refill(adventure, "gate", 0, { skill: "Stealth" })).toEqual([]);
  expect(choices[0]!.check).toEqual({ dc: 12, skill: "Stealth", fail: "gate", disadvantage: true });
  expect(refill(adventure, "gate", 0, { kind: "go" })).toEqual([]);
  expect(choices[0]).toEqual({ label: "Climb", to: "yard", effects: [{ xp: 10 }] });

  const now = structuredClone(choices);
  const foes = [{ name: "Goblinoid", count: "1" }];
  expect(
    refill(adventure, "gate", 0, { kind: "fight", foes, label: " ", needs: "flag the boy", effects: null }),
  ).toEqual([
    "Write what the hero does.",
    'Needs: cannot read "boy" (try "item key", "!flag alarm", "gold 5")',
    'No monster called "Goblinoid" in the SRD bestiary or this adventure.',
    "The effects cannot be read: what is wrong stands under them.",
  ]);
  expect(refill(adventure, "gate", 0, { kind: "fight", foes: [{ name: " ", count: "" }] })).toEqual([
    "Name at least one monster.",
  ]);
  for (const dc of ["", "0", "31", "ten"]) {
    expect(refill(adventure, "gate", 0, { kind: "check", dc })).toEqual(["The DC is a number from 1 to 30."]);
  }
  expect(choices).toEqual(now);
});

test("a choice can bring its scenes along, as long as there is room", () => {
  const adventure = probe();
  const change: Partial<ChoiceForm> = { label: "Swim", kind: "check", to: NEW_SCENE, fail: NEW_SCENE };
  expect(refill(adventure, "gate", 9, change)).toEqual([]);
  expect(adventure.scenes.gate!.choices.at(-1)).toMatchObject({ to: "swim", check: { fail: "swim-2" } });
  while (Object.keys(adventure.scenes).length < 599) addScene(adventure, "More");
  expect(refill(adventure, "gate", 9, change)).toEqual(["An adventure holds at most 600 scenes."]);
});

test("a monster's block is exactly one monster", () => {
  const adventure = probe();
  addMonster(adventure);
  addMonster(adventure);
  expect(Object.keys(adventure.monsters)).toEqual(["Reed Eater", "New creature", "New creature 2"]);
  const block = monsterMarkdown(adventure.monsters["New creature"]!);
  const renamed = readMonsterText(block.replace("New creature", "Reed Eater")).monster!;
  putMonster(adventure, "New creature", renamed);
  expect(Object.keys(adventure.monsters)).toEqual(["New creature 2", "Reed Eater"]);

  const one = 'Write exactly one "## @monster Name" block.';
  for (const text of [
    "",
    `${block}\n${block.replace("creature", "beast")}`,
    `${block}\n## cellar: Lost\n{end: defeat}`,
  ]) {
    expect(readMonsterText(text).error).toBe(one);
  }
  expect(readMonsterText(block.replace("+3", "three")).error).toContain("write an attack as");
});

test("the map has a column for each step, and one for what nothing leads to", () => {
  const adventure = probe();
  addScene(adventure, "Lost");
  const { width, height, boxes, curves } = layoutScenes(adventure);
  expect([width, height]).toEqual([778, 104]);
  expect([...boxes]).toEqual([
    ["gate", { column: 0, x: 20, y: 20 }],
    ["yard", { column: 1, x: 266, y: 20 }],
    ["lost", { column: 2, x: 512, y: 20 }],
  ]);
  expect(curves.find(({ to }) => to === "yard")).toMatchObject({ back: false, path: "M196,43C231 43 231 43 266,43" });
  adventure.start = "";
  expect(layoutScenes(adventure)).toMatchObject({ width: 532, height: 232 });
  expect(layoutScenes(emptyAdventure())).toMatchObject({ width: 40, height: 40 });
});

// ---------------------------------------------------------------- what authors are shown

test("the help card and the grammar's page give examples that read without a fault", () => {
  const told = (text: string) => parseMarkdown(text).problems.map(({ msg }) => msg);
  const lines = (text: string) => text.split("\n").filter(Boolean);
  expect(told(SAMPLE)).toEqual([]);

  const head = "# T\nlevel: 1 | author: A\n";
  const readers: Readonly<Record<string, (text: string) => unknown[]>> = {
    adventure: (text) => [...told(text), ...validate(parseMarkdown(text).adventure!)],
    sections: (text) => told(`${head.replace("A", "A | start: a")}${text}`),
    choices: (text) => told(`${head.replace("A", "A | start: a")}## a: A\n${text}`),
    checks: (text) => lines(text).map((line) => parseCheck(line).error),
    requirements: (text) => lines(text).map((line) => parseRequires(line).error),
    effects: (text) => lines(text).flatMap((line) => parseEffects(line).errors),
  };
  const page = readFileSync("assets/adventures/how-to-write.html", "utf8");
  const examples = [...page.matchAll(/<pre data-reads="(\w+)">(.*?)<\/pre>/gs)];
  expect(new Set(examples.map(([, kind]) => kind))).toEqual(new Set(Object.keys(readers)));
  for (const [, kind = "", text = ""] of examples) {
    const written = text.replaceAll("&gt;", ">").replaceAll("&lt;", "<").replaceAll("&amp;", "&");
    expect(readers[kind]?.(written).filter(Boolean), written).toEqual([]);
  }
});

// ---------------------------------------------------------------- a long afternoon of writing

/** What authors write, and what the dialect has other plans for. */
const TEXTS = [
  ...[
    "A plain door",
    "Two words, a comma",
    "constructor",
    "10",
    "“Quoted” – and dashed",
    "A + B x2",
    "toString (again)",
  ],
  ...[
    "[brackets]",
    "a | bar",
    "{braces}",
    "# Not a title",
    "## id: Not a scene",
    "- [Not a choice](#x)",
    "> not an effect",
  ],
  ...["<!-- not a comment -->", "licence: none", "One.\n\nTwo.", "One\nline", "why: so"],
];
const EFFECTS = ["", "item +key", "flag +bell; hp -1d4 (cold, and dark)", "gold +5; xp +10", "cond +poisoned (a; b)"];
const NEEDS = ["", "item key", "(item key or gold 5) & !flag bell", "skill Stealth 2", "ability str 1 or flag bell"];

/** Blanks do not count. */
const plain = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value), (_key, part) =>
    typeof part === "string" ? part.replace(/\s+/g, " ").trim() : part,
  );

test.each([1, 2, 3, 4, 5, 6])(
  "nothing written in forms is lost in the text, or the other way round (seed %i)",
  (seed) => {
    const random = mulberry(seed);
    const pick = <One>(list: readonly One[]) => list[Math.floor(random() * list.length)]!;
    const text = () => pick(TEXTS);
    let adventure = emptyAdventure("A long afternoon");
    adventure.start = addScene(adventure, "Start");
    const scene = () => pick(Object.keys(adventure.scenes));
    const effects = () => parseEffects(pick(EFFECTS)).effects;
    const dangling = () => validate(adventure).filter(({ code }) => code === "missing-target").length;

    const forms: readonly (() => void)[] = [
      () => addScene(adventure, text().replace(/\s+/g, " ")),
      () => {
        const lost = dangling();
        const to = `scene-${Math.floor(random() * 1e6)}`;
        renameScene(adventure, scene(), to);
        expect(dangling()).toBe(lost);
      },
      () => {
        const one = adventure.scenes[scene()]!;
        const change = {
          text: text(),
          end: pick([null, null, "victory" as const]),
          rest: pick([null, "short" as const]),
        };
        Object.assign(one, change, { enter: effects() });
      },
      () => {
        const from = scene();
        const { choices } = adventure.scenes[from]!;
        const was: AdventureChoice | null = pick([null, ...choices]);
        const form: ChoiceForm = {
          ...formOf(was, from, adventure.start),
          label: text().replace(/\s+/g, " "),
          kind: pick(["go", "check", "fight"] as const),
          to: pick([NEW_SCENE, scene()]),
          roll: pick(["skill", "ability", "save"] as const),
          fail: scene(),
          lose: pick(["", scene()]),
          needs: pick(NEEDS),
          why: pick(["", text().replace(/\s+/g, " ")]),
          isHidden: random() < 0.2,
          effects: effects(),
        };
        expect(saveChoice(adventure, from, was, form, anyMonster)).toEqual([]);
      },
      () => void saveItem(adventure, null, { id: "", name: text(), text: text(), heal: pick(["", "2d4 + 2"]) }),
      () => void saveFlag(adventure, null, pick(["bell", "constructor", "10"]), text()),
      () => addMonster(adventure),
      () => {
        Object.assign(adventure, {
          title: text(),
          author: pick(["", text()]),
          version: pick(["", "2"]),
          hideDC: random() < 0.5,
        });
      },
    ];

    let applied = 0;
    for (let step = 0; step < 400; step++) {
      pick(forms)();
      // The device keeps all of it.
      expect(plain(readDraft(JSON.parse(JSON.stringify(adventure))))).toEqual(plain(adventure));

      const losses = exportLosses(adventure, "markdown");
      const { adventure: read } = readWhole(toMarkdown(adventure), adventure);
      if (losses.length) {
        // The author is told, and tidies up.
        if (step % 10 === 0) adventure = probe();
        continue;
      }
      expect(read, `${step}\n${toMarkdown(adventure)}`).not.toBeNull();
      expect(plain(read)).toEqual(plain(adventure));

      // Then the author goes on in the text.
      const id = `typed-${step}`;
      const typed = `${toMarkdown(read!)}\n## ${id}: Typed\n\nBy hand.\n\n- [On](#${read!.start})\n`;
      adventure = readWhole(typed, adventure).adventure!;
      expect(adventure.scenes[id]).toMatchObject({ text: "By hand.", choices: [{ label: "On" }] });
      expect(plain({ ...adventure, scenes: { ...adventure.scenes, [id]: undefined } })).toEqual(plain(read));
      applied++;
    }
    expect(applied).toBeGreaterThan(20);
  },
);
