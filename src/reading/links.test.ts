import { expect, test } from "vitest";
import { diceSplit, type LinkDictRow, linkify, makeLinker } from "./links";

const linker = makeLinker([
  ["Prone", 1, "condition", "ci", ""],
  ["Light", 2, "spell", "title|suffix:spell", ""],
  ["Bright Light", 3, "rule", "ci", ""],
  ["Fireball", 4, "spell", "ci", ""],
  ["Hide", 5, "action", "suffix:action", ""],
  ["Search", 6, "action", "suffix:action", ""],
  ["Goblin", 7, "monster", "title", ""],
  ["Wall of Fire", 8, "spell", "ci", ""],
  ["Mage Hand", 9, "spell", "title", ""],
  ["Hunter's Mark", 10, "spell", "ci", ""],
  ["Channel Divinity", 11, "feature", "title", "Cleric"],
  ["Channel Divinity", 12, "feature", "title", "Paladin"],
  ["Aura of Protection", 13, "feature", "title", "Paladin"],
  ["Shield", 14, "item", "title", ""],
  ["Shield", 15, "spell", "title|suffix:spell", ""],
] satisfies LinkDictRow[]);

/** The links of a text in angle brackets, each with its id. */
function shown(text: string, context: Partial<Parameters<typeof linkify>[2]> = {}): string {
  const pieces = linkify(linker, text, { self: -1, group: "", seen: new Set(), ...context });
  expect(pieces.map((piece) => piece.s).join("")).toBe(text);
  return pieces.map((piece) => (piece.t === "link" ? `<${piece.s} ${piece.id}>` : piece.s)).join("");
}

test.each([
  ["It falls prone. Prone creatures crawl.", "It falls <prone 1>. Prone creatures crawl."],
  ["It stands in bright light.", "It stands in <bright light 3>."],
  ["Light fills the room. He casts Light on it.", "Light fills the room. He casts <Light 2> on it."],
  ["It needs light: a light spell or the light cantrip", "It needs light: a <light 2> spell or the light cantrip"],
  ["Two fireballs, a Fireball's heat", "Two fireballs, a <Fireball 4>'s heat"],
  ["Take the Hide or Search action. Hide!", "Take the <Hide 5> or <Search 6> action. Hide!"],
  ["A Goblin sees a goblin.", "A <Goblin 7> sees a goblin."],
  ['"Run." Goblin after Goblin came.', '"Run." Goblin after <Goblin 7> came.'],
  ["A wall of fire, a mage hand, a Mage Hand", "A <wall of fire 8>, a mage hand, a <Mage Hand 9>"],
  ["Cast Hunter’s Mark; the hunter's mark", "Cast <Hunter’s Mark 10>; the hunter's mark"],
  ["bright  light, bright\nlight", "bright  light, bright\nlight"],
  ["An Aura of Protection, a Channel Divinity", "An <Aura of Protection 13>, a <Channel Divinity 11>"],
  ["Raise a Shield", "Raise a <Shield 15>"],
  ["its Light Aura, the Umbral Goblin, a Shield of Dawn, the Light property", null],
])("names in %j", (text, expected) => expect(shown(text)).toBe(expected ?? text));

test("a list of things of one kind names nothing else", () => {
  expect(shown("Shield, Mace", { only: "item" })).toBe("<Shield 14>, Mace");
});

test("a record links to its own class first, and never to itself", () => {
  expect(shown("your Channel Divinity", { group: "Paladin" })).toBe("your <Channel Divinity 12>");
  expect(shown("your Channel Divinity", { group: "Paladin", self: 12 })).toBe("your Channel Divinity");
  expect(shown("casting Fireball", { self: 4 })).toBe("casting Fireball");
  expect(linkify(null, "Fireball", { self: -1, group: "", seen: new Set() })).toEqual([{ t: "text", s: "Fireball" }]);
  expect(linkify(makeLinker(null), null, { self: -1, group: "", seen: new Set() })).toEqual([{ t: "text", s: "" }]);
});

test.each([
  ["deals 2d6 + 3 fire", "deals [2d6 + 3=2d6+3] fire"],
  ["Roll a d20, 1d8 − 1 or d100.", "Roll a [d20=1d20], [1d8 − 1=1d8-1] or [d100=1d100]."],
  ["+5 to hit; Attack Roll: −1, reach", "[+5=1d20+5] to hit; Attack Roll: [−1=1d20-1], reach"],
  ["Breath (Recharge 5–6), Gaze (Recharge 6)", "Breath (Recharge [5–6=1d6]), Gaze (Recharge [6=1d6])"],
  ["2d6x 100d6 d7 2d6 + 3x", "2d6x 100d6 d7 [2d6=2d6] + 3x"],
])("dice in %j", (text, expected) => {
  const pieces = diceSplit(text);
  expect(pieces.map((piece) => piece.s).join("")).toBe(text);
  expect(pieces.map((piece) => (piece.t === "dice" ? `[${piece.s}=${piece.expr}]` : piece.s)).join("")).toBe(expected);
});

test("a long text is read once, whatever it holds", () => {
  const hostile = ["1d6 +         ", "+1         ", "Hide, or a, ", "''s", "[A"];
  for (const part of hostile) {
    const text = part.repeat((1 << 20) / part.length);
    expect(
      diceSplit(text).length + linkify(linker, text, { self: -1, group: "", seen: new Set() }).length,
    ).toBeGreaterThan(1);
  }
});
