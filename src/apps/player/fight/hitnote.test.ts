import { expect, test } from "vitest";
import { newActId } from "./actid";
import {
  cancelText,
  chipText,
  cleanNote,
  type HitNote,
  healedText,
  healText,
  noteText,
  tempTakenText,
  tookText,
  verdictText,
} from "./hitnote";

const note = (given: object = {}): HitNote => {
  const clean = cleanNote({ id: "n:1", charId: "a", kind: "hit", n: 8, ...given });
  if (!clean) throw new Error("the test's note was refused");
  return clean;
};

test.each([
  [{ n: 1234.6 }, { n: 999 }],
  [{ n: -3 }, { n: 0 }],
  [{ n: "7" }, { n: 0 }],
  [
    { kind: "miss", n: 7, cond: "prone" },
    { n: 0, cond: "" },
  ],
  [{ kind: "heal", cond: "prone" }, { cond: "" }],
  [{ ability: "Dexterity" }, { ability: "dex" }],
  [{ ability: "luck" }, { ability: "" }],
  [
    { src: 5, from: "  Ogre ", crit: 1, saved: "yes" },
    { src: "", from: "Ogre", crit: false, saved: null },
  ],
])("a note with %j", (given, clean) => {
  expect(note(given)).toMatchObject(clean);
});

test("a note that names nobody, or nothing known, is no note", () => {
  const bad = [{ id: "a b" }, { id: "x".repeat(41) }, { charId: "" }, { kind: "boon" }];
  expect(
    [null, "hit", ...bad.map((given) => ({ id: "n", charId: "a", kind: "hit", ...given }))].map(cleanNote),
  ).toEqual(Array(6).fill(null));
});

const ogre = { from: "Ogre", src: "Club", type: "bludgeoning" };

test.each([
  [
    "a critical hit on the fallen",
    { ...ogre, crit: true },
    true,
    undefined,
    {
      card: true,
      title: "You were hit: 8 bludgeoning damage",
      take: 8,
      toast: "",
      lines: ["Critical hit", "Ogre - Club", "You are down: this counts as two failed death saves"],
    },
  ],
  [
    "a condition that lasts and one that ended",
    { n: 0, cond: "prone, frightened" },
    false,
    ["prone"],
    {
      card: true,
      title: "You were hit",
      take: 0,
      lines: ["Something attacks you", "You are now Prone", "Frightened - already over"],
    },
  ],
  [
    "without a token all of them last",
    { cond: "prone, frightened" },
    false,
    undefined,
    { lines: ["Something attacks you", "You are now Prone, Frightened"] },
  ],
  ["a hit without harm", { n: 0 }, false, undefined, { card: false, toast: "You were hit - no damage" }],
  [
    "a save for half",
    { kind: "save", ability: "dex", saved: true, half: true, cond: "prone" },
    false,
    undefined,
    { title: "DEX save: you saved", lines: ["Something attacks you", "Half damage: 8 damage"] },
  ],
  [
    "a save without harm",
    { kind: "save", saved: true, n: 0, cond: "prone" },
    false,
    undefined,
    { card: false, toast: "Saving throw: you saved - no damage" },
  ],
  ["a miss", { kind: "miss", ...ogre }, false, undefined, { card: false, toast: "Ogre missed you (Club)" }],
  [
    "help while dying",
    { kind: "stable", from: "Ansa" },
    true,
    undefined,
    { card: false, toast: "You are stable - Ansa: no more death saves" },
  ],
  [
    "one hit point",
    { kind: "heal", n: 1 },
    true,
    undefined,
    {
      title: "You were healed: 1 hit point",
      takeLabel: "Take 1 healing",
      lines: ["Something heals you", "You are at 0 HP: this gets you back up and clears your death saves"],
    },
  ],
  ["no healing", { kind: "heal", n: 0 }, false, undefined, { card: false, toast: "" }],
  [
    "temporary hit points",
    { kind: "temp", n: 5 },
    false,
    undefined,
    { title: "You gain 5 temporary hit points", takeLabel: "Take 5 temp HP", take: 5 },
  ],
] as const)("%s", (_, given, down, now, text) => {
  expect(noteText(note(given), down, now)).toMatchObject(text);
});

test("the dead are told why healing does nothing", () => {
  expect(healText(note({ kind: "heal" }), { dead: true })).toMatchObject({
    card: true,
    take: 0,
    lines: ["Something heals you", expect.stringContaining("revival")],
  });
});

test("notes put away, and what taking them did", () => {
  expect(chipText([note(), note({ kind: "heal", n: 5 })])).toBe("Damage to take: 8 - healing to take: 5");
  expect(chipText([note({ kind: "temp", n: 5 })])).toBe("Healing to take: 5");
  const taken = { took: 8, soaked: 0, cur: 0, massive: false, deathFails: 0, conc: "", dc: 0 } as const;
  const hero = (f: number) => ({ hp: { cur: 0, deathSaves: { s: 0, f } } }) as never;
  expect(tookText(8, taken, hero(0))).toBe("You took 8 damage - you are down (0 HP)");
  expect(tookText(8, { ...taken, deathFails: 2 }, hero(2))).toBe("You took 8 damage - two failed death saves");
  expect(tookText(8, { ...taken, deathFails: 1 }, hero(3))).toBe(
    "You took 8 damage - three failed death saves: you are dead",
  );
  expect(healedText(5, { dead: false, healed: 5, cur: 5, wasDown: true })).toBe(
    "You took 5 healing: 5 HP - you are back up",
  );
  expect(tempTakenText(5, { temp: 5, kept: true })).toBe("You have 5 temporary hit points");
  expect(tempTakenText(5, { temp: 7, kept: true })).toBe("You keep your 7 temporary hit points (more than 5)");
});

test("the DM's word on a roll", () => {
  expect([verdictText("save", true), verdictText("concentration", false), verdictText("attack", true)]).toEqual([
    "Saved",
    "Concentration lost",
    "",
  ]);
  expect(cancelText("entered", " DEX save ")).toBe("The DM entered your DEX save - no need to roll it");
  expect(cancelText("cancel", "")).toBe("The DM cancelled: the roll");
  expect(cancelText("rolled", undefined)).toBe("The DM rolled the roll for you");
});

test("ids of one page differ and fit the server's rule", () => {
  const [a, b] = [newActId(), newActId()];
  expect(a).not.toBe(b);
  expect(a).toMatch(/^act:[a-z0-9]+:[a-z0-9]{6,}$/);
});
