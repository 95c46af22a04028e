import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { choiceRows } from "./choicecards";
import { nameMap } from "./tables";
import type { ChoiceRecord, Sheet } from "./types";

/** As much of an element as a card touches. */
interface Piece {
  tag: string;
  className: string;
  inside: (Piece | string)[];
  title?: string;
  disabled?: boolean;
  tap?: () => void;
}

function piece(tag: string): Piece {
  const made = {
    tag,
    className: "",
    inside: [] as (Piece | string)[],
    set textContent(text: string) {
      made.inside = [text];
    },
    append: (...more: (Piece | string)[]) => made.inside.push(...more),
    addEventListener: (_click: string, tap: () => void) => Object.assign(made, { tap }),
    setAttribute: () => {},
    classList: {
      add: (name: string) => made.classList.toggle(name, true),
      toggle: (name: string, on: boolean) => {
        if (on) made.className += ` ${name}`;
      },
    },
  };
  return made;
}

beforeAll(() => void vi.stubGlobal("document", { createElement: piece }));
afterAll(() => void vi.unstubAllGlobals());

const textOf = (at: Piece | string): string => (typeof at === "string" ? at : at.inside.map(textOf).join(""));
const all = (at: Piece): Piece[] => [
  at,
  ...at.inside.flatMap((child) => (typeof child === "string" ? [] : all(child))),
];

/** Draws one choice of a character that knows Insight from Acolyte, and tells what taps do. */
function draw(choice: Partial<ChoiceRecord>) {
  const told: unknown[] = [];
  const held = nameMap([["insight", "Acolyte"]]);
  const none = nameMap<never>();
  const sheet = {
    pendingChoices: [{ id: "x", step: "skills", sourceName: "High Elf", poolNote: "", chosen: [], ...choice }],
    profBefore: { skill: held, tool: none, language: none },
    profPickedBy: { skill: none, tool: none, language: none },
  } as unknown as Sheet;
  const change = (id: string, values: string[]) => told.push([id, values]);
  const cards = choiceRows({} as never, sheet, "skills", change, (why) => told.push(why)) as unknown as Piece[];
  const parts = cards.flatMap(all);
  return {
    told,
    tap: (text: string) => parts.find((part) => part.tag === "button" && textOf(part) === text)?.tap?.(),
    lines: parts.filter((part) => part.tag === "div" && part.className !== "chips").map(textOf),
    chips: parts.filter((part) => part.tag === "button"),
    folded: parts.filter((part) => part.tag === "details").map(textOf),
  };
}

const skills: Partial<ChoiceRecord> = { kind: "skill", count: 1, pool: ["insight", "sleight of hand", "stealth"] };

test("a chip that would add nothing is greyed, and says why", () => {
  const { chips, lines, tap, told } = draw(skills);
  expect(chips.map((chip) => [textOf(chip), chip.className, chip.disabled ?? false])).toEqual([
    ["Insight", "small choice-pick held", true],
    ["Sleight of Hand", "small choice-pick", false],
    ["Stealth", "small choice-pick", false],
  ]);
  expect(lines).toContain("Greyed out: Insight (already known from Acolyte).");
  tap("Stealth");
  expect(told).toEqual([["x", ["stealth"]]]);
});

test("a wasted pick can be taken back, and a full card says so", () => {
  const { chips, lines, tap, told } = draw({ ...skills, chosen: ["insight"] });
  expect(chips[0]).toMatchObject({ className: "small choice-pick active held", disabled: false });
  expect(lines).toContain("Choose 1 · 1 / 1");
  expect(lines).toContain("Wasted pick: Insight (already known from Acolyte). Untap it and choose another.");
  tap("Stealth");
  tap("Insight");
  expect(told).toEqual(["High Elf gives 1 skill proficiency, untap one first", ["x", []]]);
});

test("of a feature's options a tap takes the other one, and many texts are folded", () => {
  const pool = ["A", "B", "C", "D", "E"];
  const details = nameMap(pool.map((name) => [name, `About ${name}.`]));
  const options: Partial<ChoiceRecord> = { kind: "featureOption", count: 1, details, chosen: ["B"] };
  const { tap, told, folded, lines } = draw({ ...options, pool });
  tap("A");
  expect(told).toEqual([["x", ["A"]]]);
  expect(folded).toEqual(["What each option doesA. About A.C. About C.D. About D.E. About E."]);
  expect(lines.at(-1)).toBe("B. About B.");
  expect(draw({ ...options, pool: pool.slice(1) }).folded).toEqual([]);
});

test("what has its own picker gets no card", () => {
  expect(draw({ ...skills, pool: null }).lines).toEqual([]);
  expect(draw({ ...skills, id: "class:expertise:0" }).lines).toEqual([]);
  expect(draw({ ...skills, step: "class" }).lines).toEqual([]);
});
