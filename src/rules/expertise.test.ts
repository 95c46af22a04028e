import { expect, test } from "vitest";
import type { ClassRow } from "../catalogue/rows";
import { classExpertise, expertiseChoice } from "./expertise";
import { contextOf, type Someone } from "./grants.fixture";
import type { Sheet } from "./types";

const expert = (name: string, ...levels: number[]): ClassRow => ({
  name,
  features: levels.map((level) => ({ name: "Expertise", level })),
});
const rogue = expert("Rogue", 1, 6);
const bard = expert("Bard", 3, 10);
const fighter = expert("Fighter");
const wizard: ClassRow = { name: "Wizard", source: "SRD52", edition: "one", features: [{ name: "Scholar", level: 2 }] };

const skills = ["stealth", "perception", "insight", "athletics", "arcana"];
const owed = (who: Someone) => expertiseChoice(contextOf({ skills, ...who }));

test.each<[string, Someone, string | undefined, number | undefined]>([
  ["a Rogue 6", { classes: [[rogue, 6]] }, "Rogue", 4],
  ["one who chose two", { classes: [[rogue, 6]], ch: { expertise: ["Stealth", "stealth", "insight"] } }, "Rogue", 2],
  ["one who chose what they cannot do", { classes: [[rogue, 1]], ch: { expertise: ["history"] } }, "Rogue", 2],
  ["one who chose all", { classes: [[rogue, 1]], ch: { expertise: ["stealth", "insight"] } }, undefined, undefined],
  [
    "a Fighter 5 / Rogue 1",
    {
      classes: [
        [fighter, 5],
        [rogue, 1],
      ],
    },
    "Rogue",
    2,
  ],
  [
    "a Bard 3 / Rogue 1",
    {
      classes: [
        [bard, 3],
        [rogue, 1],
      ],
    },
    "Bard and Rogue",
    4,
  ],
  [
    "a Bard 2 / Fighter 1",
    {
      classes: [
        [bard, 2],
        [fighter, 1],
      ],
    },
    undefined,
    undefined,
  ],
])("%s owes %s expertise", (_, who, from, count) => {
  expect([owed(who)?.sourceName, owed(who)?.count]).toEqual([from, count]);
});

test("a Scholar chooses among learned skills until another class opens the rest", () => {
  const choice = owed({ classes: [[wizard, 2]], ch: { expertise: ["insight"] } });
  expect(choice).toMatchObject({ count: 1, pool: ["arcana"], poolNote: expect.stringMatching(/^Scholar: Arcana/) });
  expect(
    owed({
      classes: [
        [wizard, 2],
        [rogue, 1],
      ],
    })?.pool,
  ).toHaveLength(5);
  // Reported even where nothing can be chosen.
  expect(owed({ classes: [[wizard, 2]], skills: ["stealth"] })).toMatchObject({ count: 1, pool: [] });
});

const applied = (who: Someone) => {
  const { ch, s } = contextOf({ skills, ...who });
  return classExpertise(ch, s as Sheet);
};

test("picks that only the total level allowed wait for their own", () => {
  const expertise = ["stealth", "perception", "insight", "athletics"];
  const who: Someone = {
    classes: [
      [rogue, 1],
      [fighter, 5],
    ],
    ch: { expertise },
  };
  expect(applied(who)).toMatchObject({
    owed: 2,
    wasOwed: 4,
    dropped: ["insight", "athletics"],
    notice:
      "Insight and Athletics are not applied as expertise: Rogue's level-6 Expertise needs Rogue level 6, and this character is Rogue 1 (level 6 overall).",
  });
  expect(
    applied({
      ...who,
      classes: [
        [rogue, 6],
        [fighter, 5],
      ],
    }).dropped,
  ).toEqual([]);
  expect(applied({ ...who, ch: { expertise, expertiseOwnLevel: true } }).dropped).toEqual([]);
  // Older records kept picks among the choices, which count as far as there was room.
  const choices = { "class:expertise:0": ["insight", "arcana", "athletics"] };
  expect(applied({ ...who, ch: { expertise: ["stealth"], choices } }).dropped).toEqual(["arcana", "athletics"]);
});

test("rows of an odd shape grant nothing", () => {
  const odd = { name: "Tideweaver", features: "many" } as unknown as ClassRow;
  expect(applied({ classes: [[odd, 3]] })).toMatchObject({ owed: 0, dropped: [], notice: "" });
});
