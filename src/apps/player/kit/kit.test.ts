import { resolve } from "node:path";
import { beforeAll, expect, test, vi } from "vitest";
import { assemble } from "../../../../tools/data/files";
import type { FeatRow, MonsterRow, SpellRow } from "../../../catalogue/rows";
import { monsterEntries } from "./combatants";
import { isDown, type KitEncounter, normEnc, removeEntry, sorted, step } from "./encounter";
import { oracleWord } from "./fortune";
import { buildSlots, type CompendiumSlot, conditionSlots, editionsOf, metaOf, search } from "./lookup";

let monsters: MonsterRow[] = [];
let spells: SpellRow[] = [];
beforeAll(() => {
  const files = assemble(resolve(import.meta.dirname, "../../../../content"));
  ({ monsters } = JSON.parse(files.get("monsters.json")!));
  ({ spells } = JSON.parse(files.get("spells.json")!));
});

/** A fight of entries by name: initiative, bonus, and hit points of a monster. */
const fightOf = (...entries: [name: string, init: number | null, bonus?: number, hp?: number][]): KitEncounter =>
  normEnc({
    entries: entries.map(([name, init, initBonus = 0, hp]) => ({
      id: name,
      name,
      init,
      initBonus,
      ...(hp === undefined ? {} : { kind: "monster", maxHp: 10, hp }),
    })),
  });
const names = (fight: KitEncounter) => sorted(fight).map(({ name }) => name);

test("the order goes by initiative, bonus and who came first, and the unrolled wait at the end", () => {
  const fight = fightOf(["c", null, 1], ["d", null, 3], ["a", 12, 1], ["b", 12, 2], ["e", 12, 1], ["f", 20]);
  expect(names(fight)).toEqual(["f", "b", "a", "e", "d", "c"]);
});

test("turns pass over the fallen and count the rounds", () => {
  const fight = fightOf(["a", 20], ["down", 15, 0, 0], ["b", 10], ["late", null]);
  const turn = (dir: 1 | -1) => [step(fight, dir).say, fight.turn, fight.round];
  expect(step(fight, -1).moved).toBe(false);
  expect(turn(1)).toEqual(["some have no initiative yet - they go last", "a", 1]);
  expect(turn(-1)).toEqual(["", "late", 1]); // no round before the first
  expect(turn(1)).toEqual(["", "a", 2]);
  expect(turn(1)).toEqual(["", "b", 2]);
  removeEntry(fight, "b");
  expect([fight.turn, fight.round]).toEqual(["late", 2]);
  removeEntry(fight, "late");
  expect([fight.turn, fight.round]).toEqual(["a", 2]);
  expect(turn(1)).toEqual(["", "a", 3]); // nobody else is up
  removeEntry(fight, "a");
  expect(step(fight, 1)).toEqual({ moved: false, say: "everyone in the fight is down" });
  removeEntry(fight, "down");
  expect(fight).toEqual({ round: 1, turn: null, entries: [] });
});

test("a damaged fight is mended where it can be", () => {
  const entries = [
    null,
    7,
    { name: "x".repeat(99), kind: "king", hp: 7, maxHp: "5", conds: ["prone", "odd", "prone"] },
  ];
  const fight = normEnc({ round: -3, turn: "gone", entries });
  expect(fight).toMatchObject({ round: 1, turn: null });
  expect(fight.entries).toHaveLength(1);
  expect(fight.entries[0]).toMatchObject({ kind: "other", hp: 5, maxHp: 5, conds: ["prone"], init: null });
  expect(fight.entries[0]!.name).toHaveLength(60);
  expect(normEnc("text")).toEqual({ round: 1, turn: null, entries: [] });
});

test("monsters are numbered on from those in the fight", () => {
  const goblin = monsters.find(({ name }) => name === "Goblin Warrior" || name === "Goblin")!;
  const fight = normEnc(null);
  const add = (qty: number) => fight.entries.push(...monsterEntries(fight, goblin, qty, false));
  add(1);
  add(2);
  expect(fight.entries.map(({ name }) => name)).toEqual(["", " 2", " 3"].map((n) => goblin.name + n));
  expect(fight.entries[0]).toMatchObject({ hp: goblin.hp, maxHp: goblin.hp, mon: goblin.name, ac: goblin.ac });
  expect(isDown({ ...fight.entries[0]!, hp: 0 })).toBe(true);
  expect(monsterEntries(normEnc(null), { name: "Odd" } as MonsterRow, 99, true)).toHaveLength(12);
});

test("the oracle's far fifths are exceptional", () => {
  const edges = (t: number) => {
    const words = Array.from({ length: 100 }, (_, i) => oracleWord(t, i + 1));
    return ["Exceptional yes", "Yes", "No", "Exceptional no"].map((word) => words.lastIndexOf(word as "Yes") + 1);
  };
  expect([10, 25, 50, 75, 90].map(edges)).toEqual([
    [2, 10, 82, 100],
    [5, 25, 85, 100],
    [10, 50, 90, 100],
    [15, 75, 95, 100],
    [18, 90, 98, 100],
  ]);
});

test("the printings of one name are one entry of the compendium, and names come before texts", () => {
  const slots: CompendiumSlot[] = [...buildSlots("spells", spells, false), ...conditionSlots()];
  const [bolt] = search(slots, "fire bolt");
  expect([bolt!.name, bolt!.rows.length, editionsOf(bolt!)]).toEqual(["Fire Bolt", 2, "2024 · also 2014"]);
  expect(metaOf(bolt!)).toMatch(/^Evocation cantrip · .*Wizard/);
  expect(search(slots, "blinded")[0]!.cat).toBe("conditions");
  // What its prompts suggest.
  const feat: FeatRow = { name: "Alert", category: "O", text: "You are quick." };
  expect(search(buildSlots("feats", [feat], false), "origin")).toHaveLength(1);
  const rated = search([...slots, ...buildSlots("monsters", monsters, false)], "cr 5 giant");
  expect(new Set(rated.map((slot) => slot.cat === "monsters" && slot.head.cr))).toEqual(new Set([5]));
});

vi.mock("../app/device", () => ({ readKey: () => null, writeKey: () => true }));
