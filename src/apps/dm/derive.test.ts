import { readFile } from "node:fs/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setClassEntries } from "../../character/charmodel";
import { PREGENS } from "../../character/pregens";
import type * as Derive from "./derive";

let derive: typeof Derive;

/** The modules are loaded anew: they keep the files that they fetched. */
beforeEach(async () => {
  vi.resetModules();
  vi.stubGlobal("fetch", async (path: string) => new Response(await readFile(path)));
  derive = await import("./derive");
}, 120_000); // loading takes long where the machine is busy
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const hero = (role: string) => structuredClone(PREGENS.find((one) => one.role === role)!.sheet);
const card = async (character: unknown) => {
  const made = await derive.cardFromCharacter(character);
  if (!made.ok) throw new Error(made.error);
  return made;
};

test("a hero of two classes, wounded, with what each number comes from", async () => {
  const cleric = hero("Cleric");
  setClassEntries(cleric, [
    { cls: "Cleric", subclass: "", level: 3, source: null },
    { cls: "Fighter", subclass: "", level: 2, source: null },
  ]);
  cleric.hp.cur = 4;
  const before = JSON.stringify(cleric);
  const { card: made, took } = await card(cleric);
  expect(made).toMatchObject({
    srcId: cleric.id,
    classes: [
      { name: "Cleric", level: 3 },
      { name: "Fighter", level: 2 },
    ],
    level: 5,
    hp: { cur: 4 },
    from: "player",
  });
  expect(made.spell?.dc).toBe(8 + made.spell!.atk);
  expect(took[1]).toBe(`Hit points 4 of ${made.hp.max}, the current number saved on the sheet.`);
  expect(JSON.stringify(cleric)).toBe(before);
});

test("without the rules the ability scores have to do, and it says so", async () => {
  vi.stubGlobal("fetch", async () => new Response("", { status: 502 }));
  vi.spyOn(console, "warn").mockReturnValue();
  const wizard = hero("Wizard");
  Object.assign(wizard.base, { dex: 14, con: 13 });
  Object.assign(wizard.asi, { con: 1 });
  const { card: made, took } = await card(wizard);
  expect(made).toMatchObject({ ac: 12, init: 2, hp: { max: 10, cur: 10 }, saves: { dex: 2, con: 2 }, spell: null });
  expect(took).toEqual([expect.stringMatching(/^The rules data did not load.*\(proficiency \+2\)/)]);
});

test("what is no character is refused with the reason", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  expect(await derive.cardFromCharacter({ name: 7 })).toEqual({ ok: false, error: expect.stringMatching(/\.$/) });
  expect(await derive.cardFromCharacter(undefined)).toMatchObject({ ok: false });
});
