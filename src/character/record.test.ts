import { expect, test } from "vitest";
import { blankCharacter, displayName, isDead, migrate, normalizeStory, PROVISIONAL_RE } from "./record";
import type { CharacterRecord } from "./types";

const opened = (stored: object) => migrate(structuredClone({ id: "rook", ...stored }));

const carried = (fields: object) => ({
  name: "Rope",
  qty: 1,
  equipped: false,
  attuned: false,
  note: "",
  item: {},
  ...fields,
});

test("a new character is unnamed until it has a name", () => {
  const nobody = blankCharacter();
  expect([nobody.id, nobody.name, nobody.level]).toEqual(["unnamed", "", 1]);
  expect(Object.keys(nobody).join(" ")).toBe(
    "v id name player edition variantEncumbrance race subrace cls subclass background level classes scoreMode base asi " +
      "feats charOptions skills expertise armor shield acBonus weapons hp spells pickEd choices spellOptions inventory " +
      "coins slots res notes story inspiration",
  );
  const named = blankCharacter(" _Kira Moon! ");
  expect([named.id, named.name]).toEqual(["Kira_Moon", " _Kira Moon! "]);
  expect(PROVISIONAL_RE.test("unnamed_12") && !PROVISIONAL_RE.test("unnamed_x")).toBe(true);
});

test("a character out of reach is named by its id", () => {
  expect([displayName("Tova_of_the_Fen"), displayName(null)]).toEqual(["Tova of the Fen", ""]);
});

test("an old record opens with everything it lacked, and opening again changes nothing", () => {
  const rook = opened({ cls: "Wizard", level: 3, homebrew: { kept: true } });
  expect(rook).toMatchObject({ name: "rook", edition: "classic", cls: "Wizard", level: 3, homebrew: { kept: true } });
  for (const member of Object.keys(blankCharacter())) expect(rook).toHaveProperty(member);
  const once = JSON.stringify(rook);
  expect(JSON.stringify(migrate(rook))).toBe(once);
});

test.each([
  ["the picks settle the edition", { edition: "2014", pickEd: { cls: { ed: "one" } } }, { edition: "one" }],
  ["also against a valid one", { edition: "classic", pickEd: { race: { ed: "one" } } }, { edition: "one" }],
  ["no picks, no change", { edition: "one" }, { edition: "one" }],
  ["slots are nine", { slots: [1, 0, 0] }, { slots: [0, 0, 0, 0, 0, 0, 0, 0, 0] }],
  [
    "spent dice are counts by die",
    { hp: { hdSpentBy: { "8": 2.7, x: 1, "10": 0, "1000": 1 } } },
    { hp: { hdSpentBy: { "8": 2 }, rolls: [] } },
  ],
  ["spent dice without a die", { hp: { hdSpent: 3 } }, { hp: { hdSpent: 3, hdSpentBy: {}, rolls: [] } }],
  ["none spent", { hp: { hdSpent: 0 } }, { hp: { hdSpent: 0, rolls: [] } }],
  ["down is 0", { hp: { cur: -4, rolls: [5] } }, { hp: { cur: 0, rolls: [5] } }],
  [
    "gifts have a name",
    { charOptions: [{ name: " " }, "x", { name: "Boon", source: 5, type: "EB" }] },
    { charOptions: [{ name: "Boon", type: "EB" }] },
  ],
  [
    "coins are counts",
    { coins: { gp: -5, sp: "3", cp: 3.9, pp: 1e12 } },
    { coins: { gp: 0, sp: 0, cp: 3, ep: 0, pp: 9_999_999 } },
  ],
  [
    "what is carried has a name and counts",
    { inventory: [{ qty: 2 }, carried({ qty: 12000, chargesUsed: 2.7 }), carried({ qty: 0, chargesUsed: 0 })] },
    { inventory: [carried({ qty: 9999, chargesUsed: 2 }), carried({ qty: 1 })] },
  ],
  ["a pick of unknown source stays", { choices: { "feat:x:0": ["Odd"] } }, { choices: { "feat:x:0": ["Odd"] } }],
  [
    "maps that are lists would be lost on saving",
    { pickEd: [], choices: [], res: null },
    { pickEd: {}, choices: {}, res: {} },
  ],
  [
    "lists that are none",
    {
      feats: null,
      inventory: null,
      weapons: [null, { name: "Club" }, { props: "Finesse, Light" }, { name: {}, dmgType: 5, props: 3 }],
    },
    {
      feats: [],
      inventory: [],
      weapons: [{ name: "Club" }, { props: ["Finesse", "Light"] }, { name: "", dmgType: "", props: [] }],
    },
  ],
  [
    "odd values in what the sheet reads",
    { armor: {}, feats: ["Alert", null], skills: [["arcana"]], inventory: [null, { name: "Rope", qty: {}, item: 1 }] },
    { armor: "none", feats: ["Alert"], skills: [], inventory: [carried({})] },
  ],
])("%s", (_, stored, expected) => {
  expect(opened(stored)).toMatchObject(expected);
  for (const [member, value] of Object.entries(expected))
    expect(opened(stored)[member as keyof CharacterRecord]).toEqual(value);
});

test("notes and story keep to their limits", () => {
  const c = { notes: 7, story: { bonds: "b".repeat(2000), flaws: 3, diary: "x" }, inspiration: "yes" };
  expect(normalizeStory(c as unknown as CharacterRecord)).toEqual({
    notes: "7",
    story: { personality: "", ideals: "", bonds: "b".repeat(1500), flaws: "", backstory: "" },
    inspiration: false,
  });
});

test.each([
  [{ cur: 0, deathSaves: { s: 0, f: 3 } }, 0, true],
  [{ cur: -2, deathSaves: { s: 0, f: 3 } }, 0, true],
  [{ cur: null, deathSaves: { s: 0, f: 3 } }, 0, false],
  [{ cur: 0 }, 0, false],
  [{ cur: 9 }, 6, true],
])("hit points %j and exhaustion %i: dead is %s", (hp, exhaustion, dead) => {
  expect(isDead({ hp, exhaustion } as CharacterRecord)).toBe(dead);
});
