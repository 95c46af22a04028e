import { expect, test } from "vitest";
import { effortOf } from "../../tests/effort";
import { runIn, untag } from "./prose";

test("markup gives way to the words in it, and takes no time over a hostile text", () => {
  const cases = [
    ["Roll {@dice 1d3}, then {@item  Rope|PHB|ropes}.", "Roll 1d3, then Rope."],
    ["{@b} {@ x} {@i bold", "{@b} {@ x} {@i bold"],
    ["{@x {@item Rope}", "{@item Rope"],
  ] as const;
  for (const [written, shown] of cases) expect(untag(written)).toBe(shown);
  const effort = effortOf(() => {
    for (const bit of ["{@", "{@a ", "{@a b|", "{@a  "]) untag(bit.repeat(1_000_000));
    for (const bit of ["A ", "(", "A.", " "]) runIn(bit.repeat(1_000_000));
  });
  expect(effort).toBeLessThan(2000);
});

test("a line opens with a head only when its words are a name", () => {
  const heads = [
    "Cantrip Upgrade",
    "Using a Higher-Level Spell Slot",
    "Sap (mastery)",
    "Fire Breath (Recharge 5–6)",
    "Turns 5 to 10",
    "Will-o’-Wisp",
  ];
  for (const head of heads) expect(runIn(`${head}. The damage increases.`)).toBe(head);
  const sentences = [
    "The fire lights everything. Nobody sees it.",
    "Your AC is 16. Magic leaves it as it is.",
    "Carpet (3 ft. by 5 ft.) flies.",
    "One Two Three Four Five Six Seven Eight Nine. Go.",
    "cantrip. Go on.",
    "Cantrip Upgrade.",
  ];
  for (const sentence of sentences) expect(runIn(sentence)).toBe(null);
});
